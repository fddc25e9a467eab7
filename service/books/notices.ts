import { mayDecide, mayDecideRevocation, peopleOf, statusText, type Approval } from './approvals'
import type { Book } from './book'
import { sql } from './database'
import { code, longText, text, yuan } from './fields'
import { inColumn, kind, titleOf, type Kind, type Standing } from './kind'
import { everyRight, operationsOf, type Rights } from './rights'

/** A notice for one user, kept in the book that it speaks of. */
export const message = kind(
  'message',
  {
    reader_id: code,
    title: text,
    /** Markup. */
    content: longText,
    /** What it concerns, for the app to open it from there: see `concerns`. */
    type: code,
    relation_id: code,
    /** The record that it speaks of, also where the app opens nothing. */
    about_id: code,
    is_read: code,
  },
  { data: false, employee_id: 'reader_id', status: 'is_read', relation_id: 'about_id' },
)

/** What the app can open out of a message. */
export const concerns = {
  nothing: 1,
  waitingIncome: 2,
  waitingExpense: 3,
  decidedIncome: 4,
  decidedExpense: 5,
  feedback: 6,
  reminder: 7,
}
const opened: Record<string, { waits: number; decided: number }> = {
  income: { waits: concerns.waitingIncome, decided: concerns.decidedIncome },
  expenditure: { waits: concerns.waitingExpense, decided: concerns.decidedExpense },
}

export interface News {
  title: string
  /** Its paragraphs, in plain text. */
  text: string[]
  type?: number
  relation_id?: number
  about_id?: number
}

/** What stands in the title of a notice that asks for a decision. */
const asks = '待您审核'

/** Puts a message among a user's notices. */
export function notify(book: Book, reader_id: number, news: News): void {
  const { title, text, type = concerns.nothing, relation_id = 0, about_id = relation_id } = news
  const content = text.map((paragraph) => `<p>${escape(paragraph)}</p>`).join('')
  book.save(message, { reader_id, title, content, type, relation_id, about_id })
}
const escape = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** Marks what tells of a record as read, when nobody (or the one reader named) needs to be told any more. */
export function settleNotices(book: Book, about_id: number, type: number, reader_id?: number): void {
  for (const { id } of book.all(message, { where: { about_id, type, reader_id, is_read: 0 } }))
    book.patch(message, id, { is_read: 1 })
}

/** Deletes what tells of records that are to go, whose ids a question gives, and what asks for decisions where none is left. */
export function dropNotices(book: Book, going: string): void {
  sql(
    book.db,
    `delete from records where book = @book and kind = 'message' and (relation_id in (${going})
       or relation_id = 0 and fields ->> 'title' like '%' || @asks
         and employee_id not in (select user_id from awaited where book = @book and record not in (${going})))`,
  ).run({ book: book.id, asks })
}

/** What was noted on a record. A task says first what it is to make: nobody approves a mere number. */
export const noted = ({
  product_name,
  quantity,
  unit = '',
  task_name,
  detail,
  remark,
}: Record<string, unknown>): string =>
  [product_name && `${product_name} ${quantity}${unit}`, task_name, detail ?? remark]
    .filter(Boolean)
    .join('；')

/** What stands in the place of a sum that somebody may not see. */
export const hiddenSum = '****'
/** Whether a record tells what it comes to, by the rights of whoever reads it. */
export function seesSum(book: Book, kind: Kind, record: object, rights: () => Rights): boolean {
  const module = book.moduleOf(kind, record)
  return (
    !module || !operationsOf(module).includes('viewfinanceinfo') || rights()[module]?.viewfinanceinfo === 1
  )
}
const rightsOf = (book: Book, reader: number): Rights => {
  const person = peopleOf(book, [reader])?.find(({ id }) => id === reader)
  return person?.user_type === 1 ? everyRight : JSON.parse(person?.rights ?? '{}')
}

/** A record in a few words for a reader: what it comes to, or what it is called. */
function gist(book: Book, kind: Kind, record: Record<string, unknown>, reader: number) {
  const [amount, date] = [inColumn(kind, record, 'amount'), inColumn(kind, record, 'date')]
  const detail = noted(record)
  const party = record.payee_name || record.employee_name
  const number = inColumn(kind, record, 'number')
  const sum = seesSum(book, kind, record, () => rightsOf(book, reader))
    ? `${yuan(Number(amount))}元`
    : hiddenSum
  const name = amount === undefined ? String(record[kind.called ?? ''] ?? '') : sum
  return {
    subject: name && `：${name}`,
    text: [
      ...(number ? [`单号：${number}`] : []),
      ...(date ? [`日期：${String(date).slice(0, 10)}`] : []),
      ...(name && name !== number ? [amount === undefined ? `名称：${name}` : `金额：${name}`] : []),
      ...(party ? [`${record.payee_name ? '来往单位' : '员工'}：${party}`] : []),
      ...(detail ? [`备注：${detail}`] : []),
    ],
  }
}

/** What a notice tells besides the record. */
export interface Telling {
  remark?: string
  /** What was decided about a record that had been approved. */
  decided?: string
  /** Whom the decision answers, if not the record's maker. */
  askers?: number[]
  /** Whose turn it was before, where the record itself has stayed as it was: they aren't told again. */
  had?: number[]
  /** Takes those who needn't be told of it by itself, as somebody else who may decide has been, and how they would be. */
  besides?(reader: number, tellHim: () => void): void
}

/** How many records somebody may decide on now. */
export const waitingFor = (book: Book, reader: number): number =>
  book.ask<{ count: number }>(
    'select count(*) as count from awaited where user_id = @reader and book = @book and now = 1',
    { reader },
  )[0]!.count

/** Tells somebody of all records that wait for him, in the place of what he was told so before. */
export function askAtOnce(book: Book, reader: number): void {
  settleAtOnce(book, reader)
  notify(book, reader, { title: `${waitingFor(book, reader)}条单据${asks}`, text: ['请到“审批中心”处理'] })
}
function settleAtOnce(book: Book, reader_id: number): void {
  for (const { id, title } of book.all(message, { where: { reader_id, about_id: 0, is_read: 0 } }))
    if (title.endsWith(asks)) book.patch(message, id, { is_read: 1 })
}

/**
 * After a record was saved, decided or deleted: tells those who have to decide on it now, or else how it ended to its
 * maker, or whoever has asked to take it back.
 */
export function tellOf(
  book: Book,
  kind: Kind,
  record: Standing,
  approval: Approval | undefined,
  { remark = '', decided = '', askers = [record.user_id], had, besides }: Telling = {},
): void {
  const { user } = book.actor
  const { id } = record
  const gistFor = (reader: number) => gist(book, kind, record as never, reader)
  const type = opened[kind.name]
  const relation_id = type ? id : 0
  const waits = type?.waits ?? concerns.nothing
  const revocation = record.audit_status === 3 ? approval?.revocation : undefined
  const awaited = !record.is_recyclebin && (record.audit_status === 1 || !!revocation)
  const may = revocation ? mayDecideRevocation : mayDecide
  // Whoever has it before him has read of it, and so has, in the end, whoever's word it needs no more.
  const unread = book.all(message, { where: { about_id: id, type: waits, is_read: 0 } })
  const isOpen = ({ reader_id, title }: (typeof unread)[number]) =>
    awaited && (!!had || reader_id !== user.id) && (may(approval, reader_id) || !title.includes(asks))
  for (const notice of unread) if (!isOpen(notice)) book.patch(message, notice.id, { is_read: 1 })
  // So has whoever was told of several at once, when none of them waits for him any more.
  for (const reader of had ?? []) if (!waitingFor(book, reader)) settleAtOnce(book, reader)
  if (record.is_recyclebin || !approval) return

  if (awaited) {
    const told = unread
      .filter((notice) => notice.title.includes(asks) && isOpen(notice))
      .map(({ reader_id }) => reader_id)
    const waiting = revocation ? approval.approvers : approval.waiting
    const news = waiting.filter(
      ({ user_id }) => may(approval, user_id) && !told.includes(user_id) && !had?.includes(user_id),
    )
    const maker =
      news.length && peopleOf(book, [record.user_id])?.find(({ id }) => id === record.user_id)?.name
    const ask = (user_id: number) => {
      const { subject, text } = gistFor(user_id)
      notify(book, user_id, {
        title: `${titleOf(kind, record)}${revocation ? `申请撤销,${asks}` : asks}${subject}`,
        text: [
          ...text,
          ...(maker ? [`录入人员：${maker}`] : []),
          ...(waits === concerns.nothing ? ['请到“审批中心”处理'] : []),
        ],
        type: waits,
        relation_id,
        about_id: id,
      })
    }
    const isKnown = besides && had?.some((user) => may(approval, user))
    for (const user_id of new Set(news.map((each) => each.user_id)))
      if (isKnown) besides(user_id, () => ask(user_id))
      else ask(user_id)
    if (!decided) return
  }
  if (record.audit_status === 0) return
  for (const asker of new Set(askers)) {
    if (asker === user.id) continue
    const { subject, text } = gistFor(asker)
    notify(book, asker, {
      title: `${titleOf(kind, record)}${decided || statusText(record)}${subject}`,
      text: [...text, `审核人：${user.name}`, ...(remark ? [`审核意见：${remark}`] : [])],
      type: type?.decided ?? concerns.nothing,
      relation_id,
      about_id: id,
    })
  }
}
