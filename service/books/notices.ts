import { mayDecide, mayDecideRevocation, peopleOf, statusText, type Approval } from './approvals'
import type { Book } from './book'
import { code, longText, text, yuan } from './fields'
import { inColumn, kind, titleOf, type Kind, type Standing } from './kind'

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

/** A record in a few words: what it comes to, or what it is called. */
function gist(kind: Kind, record: Record<string, unknown>) {
  const [amount, date] = [inColumn(kind, record, 'amount'), inColumn(kind, record, 'date')]
  const detail = noted(record)
  const party = record.payee_name || record.employee_name
  const number = inColumn(kind, record, 'number')
  const name = amount === undefined ? String(record[kind.called ?? ''] ?? '') : `${yuan(Number(amount))}元`
  return {
    name,
    text: [
      ...(number ? [`单号：${number}`] : []),
      ...(date ? [`日期：${String(date).slice(0, 10)}`] : []),
      ...(name && name !== number ? [amount === undefined ? `名称：${name}` : `金额：${name}`] : []),
      ...(party ? [`${record.payee_name ? '往来单位' : '员工'}：${party}`] : []),
      ...(detail ? [`备注：${detail}`] : []),
    ],
  }
}

/** After a record was saved, decided or deleted: tells those who have to decide on it now, or else its maker how it ended. */
export function tellOf(
  book: Book,
  kind: Kind,
  record: Standing,
  approval: Approval | undefined,
  { remark = '', decided = '' } = {},
): void {
  const { user } = book.actor
  const { id } = record
  const { name, text } = gist(kind, record as unknown as Record<string, unknown>)
  const type = opened[kind.name]
  const relation_id = type ? id : 0
  const waits = type?.waits ?? concerns.nothing
  const subject = name && `：${name}`
  const revocation = record.audit_status === 3 ? approval?.revocation : undefined
  const awaited = !record.is_recyclebin && (record.audit_status === 1 || !!revocation)
  settleNotices(book, id, waits, awaited ? user.id : undefined)
  if (record.is_recyclebin || !approval) return

  if (awaited) {
    const told = book
      .all(message, { where: { about_id: id, type: waits, is_read: 0 } })
      .map(({ reader_id }) => reader_id)
    const waiting = revocation ? (revocation.approvers ?? approval.approvers) : approval.waiting
    const may = revocation ? mayDecideRevocation : mayDecide
    const maker = peopleOf(book)?.find(({ id }) => id === record.user_id)?.name
    for (const { user_id } of waiting)
      if (may(approval, user_id) && !told.includes(user_id))
        notify(book, user_id, {
          title: `${titleOf(kind, record)}${revocation ? '申请撤销,待您审核' : '待您审核'}${subject}`,
          text: [
            ...text,
            ...(maker ? [`录入人员：${maker}`] : []),
            ...(waits === concerns.nothing ? ['请到“审批中心”处理'] : []),
          ],
          type: waits,
          relation_id,
          about_id: id,
        })
    if (!decided) return
  }
  if (record.user_id === user.id || record.audit_status === 0) return
  notify(book, record.user_id, {
    title: `${titleOf(kind, record)}${decided || statusText(record)}${subject}`,
    text: [...text, `审核人：${user.name}`, ...(remark ? [`审核意见：${remark}`] : [])],
    type: type?.decided ?? concerns.nothing,
    relation_id,
    about_id: id,
  })
}
