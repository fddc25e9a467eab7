import { approvalStatusText, canDecide, canDecideRevocation, companyUsers, type Approval } from './approvals'
import type { Book } from './book'
import { sql } from './database'
import { int, formatAmount, longText, text } from './fields'
import { columnValue, defineKind, titleOf, type BaseRecord, type Kind } from './kind'
import { allRights, operationsOf, type Rights } from './rights'

/** A message to one user. It's stored in the book that it's about. */
export const message = defineKind(
  'message',
  {
    reader_id: int,
    title: text,
    /** HTML. */
    content: longText,
    /** What the app opens from the message: see `messageTypes`. */
    type: int,
    /** Id of the record that the app opens. */
    relation_id: int,
    /** Id of the record that the message is about, also if the app can't open it. */
    about_id: int,
    is_read: int,
  },
  { dataset: false, employee_id: 'reader_id', status: 'is_read', relation_id: 'about_id' },
)

/** The values of a message's `type`, which tell the app what to open. `general` opens nothing. */
export const messageTypes = {
  general: 1,
  waitingIncome: 2,
  waitingExpense: 3,
  decidedIncome: 4,
  decidedExpense: 5,
  feedback: 6,
  reminder: 7,
}
const messageTypesByKind: Record<string, { request: number; outcome: number }> = {
  income: { request: messageTypes.waitingIncome, outcome: messageTypes.decidedIncome },
  expenditure: { request: messageTypes.waitingExpense, outcome: messageTypes.decidedExpense },
}

export interface NewMessage {
  title: string
  /** Paragraphs of plain text. */
  text: string[]
  type?: number
  relation_id?: number
  about_id?: number
}

/** Sends a message to the inbox of the user `reader_id`. */
export function notify(book: Book, reader_id: number, newMessage: NewMessage): void {
  const { title, text, type = messageTypes.general, relation_id = 0, about_id = relation_id } = newMessage
  const content = text.map((paragraph) => `<p>${escapeHtml(paragraph)}</p>`).join('')
  book.save(message, { reader_id, title, content, type, relation_id, about_id })
}
const escapeHtml = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** Marks messages about a record as read, by default those of all users. `type` is one of `messageTypes`. */
export function markMessagesRead(book: Book, about_id: number, type: number, reader_id?: number): void {
  for (const { id } of book.all(message, { where: { about_id, type, reader_id, is_read: 0 } }))
    book.patch(message, id, { is_read: 1 })
}

/** Part of the title of all messages that ask for a decision. They are found by it. */
const requestTitle = '待您审核'

/**
 * Deletes the messages about records that are being cleared. Call it before these records are deleted. `clearedIds` is an
 * SQL query for the ids of the records.
 */
export function deleteMessages(book: Book, clearedIds: string): void {
  sql(
    book.db,
    `delete from records where book = @book and kind = 'message' and (relation_id in (${clearedIds})
       or relation_id = 0 and fields ->> 'title' like '%' || @requestTitle
         and employee_id not in (select user_id from awaited where book = @book and record not in (${clearedIds})))`,
  ).run({ book: book.id, requestTitle })
}

/** Returns the remark on a record. For a production task it begins with the goods, without which nobody could approve it. */
export const remarkOf = ({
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

/** Shown in place of an amount that the user has no right to see. */
export const maskedAmount = '****'
/** Returns whether a user can see the amount of a record. `getRights` returns the rights of this user. */
export function canSeeAmount(book: Book, kind: Kind, record: object, getRights: () => Rights): boolean {
  const module = book.moduleOf(kind, record)
  return (
    !module || !operationsOf(module).includes('viewfinanceinfo') || getRights()[module]?.viewfinanceinfo === 1
  )
}
const rightsOf = (book: Book, userId: number): Rights => {
  const user = companyUsers(book, [userId])?.find(({ id }) => id === userId)
  return user?.user_type === 1 ? allRights : JSON.parse(user?.rights ?? '{}')
}

/** Describes a record for a message: the end of the title, and the text. The amount is masked if the reader can't see it. */
function summarize(book: Book, kind: Kind, record: Record<string, unknown>, reader: number) {
  const [amount, date] = [columnValue(kind, record, 'amount'), columnValue(kind, record, 'date')]
  const remark = remarkOf(record)
  const party = record.payee_name || record.employee_name
  const number = columnValue(kind, record, 'number')
  const shownAmount = canSeeAmount(book, kind, record, () => rightsOf(book, reader))
    ? `${formatAmount(Number(amount))}元`
    : maskedAmount
  const name = amount === undefined ? String(record[kind.nameField ?? ''] ?? '') : shownAmount
  return {
    subject: name && `：${name}`,
    text: [
      ...(number ? [`单号：${number}`] : []),
      ...(date ? [`日期：${String(date).slice(0, 10)}`] : []),
      ...(name && name !== number ? [amount === undefined ? `名称：${name}` : `金额：${name}`] : []),
      ...(party ? [`${record.payee_name ? '来往单位' : '员工'}：${party}`] : []),
      ...(remark ? [`备注：${remark}`] : []),
    ],
  }
}

export interface NotificationOptions {
  /** The approver's remark. */
  remark?: string
  /** What was done with a record after its approval, such as '撤销通过'. Without it, the message shows its status. */
  outcome?: string
  /** The users who learn the outcome. By default the creator of the record. */
  recipients?: number[]
  /** The users whose turn it was before. They have been asked already. Leave it out if the record has changed since. */
  previousApprovers?: number[]
  /** Gets each new approver of a record that another approver knows already, and a function that sends the message. */
  defer?(reader: number, send: () => void): void
}

/** Returns how many records of a book are waiting for a user's decision. */
export const countPendingDecisions = (book: Book, userId: number): number =>
  book.query<{ count: number }>(
    'select count(*) as count from awaited where user_id = @userId and book = @book and now = 1',
    { userId },
  )[0]!.count

/**
 * Sends a user one message with the number of records that he has to decide on, even if this number is 0. Marks earlier
 * messages with such a number as read.
 */
export function sendPendingSummary(book: Book, readerId: number): void {
  markSummariesRead(book, readerId)
  notify(book, readerId, {
    title: `${countPendingDecisions(book, readerId)}条单据${requestTitle}`,
    text: ['请到“审批中心”处理'],
  })
}
function markSummariesRead(book: Book, reader_id: number): void {
  for (const { id, title } of book.all(message, { where: { reader_id, about_id: 0, is_read: 0 } }))
    if (title.endsWith(requestTitle)) book.patch(message, id, { is_read: 1 })
}

/**
 * Notifies the users concerned after a record was saved, decided on, revoked or deleted. If a decision is pending, these are
 * the approvers whose turn it is, otherwise the creator. Requests that are no longer open are marked as read.
 */
export function notifyAboutApproval(
  book: Book,
  kind: Kind,
  record: BaseRecord,
  approval: Approval | undefined,
  {
    remark = '',
    outcome = '',
    recipients = [record.user_id],
    previousApprovers,
    defer,
  }: NotificationOptions = {},
): void {
  const { user } = book.actor
  const { id } = record
  const summaryFor = (reader: number) => summarize(book, kind, record as never, reader)
  const types = messageTypesByKind[kind.name]
  const relation_id = types ? id : 0
  const requestType = types?.request ?? messageTypes.general
  const revocation = record.audit_status === 3 ? approval?.revocation : undefined
  const isPending = !record.is_recyclebin && (record.audit_status === 1 || !!revocation)
  const hasTurn = revocation ? canDecideRevocation : canDecide
  // A request is obsolete for the user who has just saved the record, and for approvers who no longer have to decide.
  const unread = book.all(message, { where: { about_id: id, type: requestType, is_read: 0 } })
  const isOpen = ({ reader_id, title }: (typeof unread)[number]) =>
    isPending &&
    (!!previousApprovers || reader_id !== user.id) &&
    (hasTurn(approval, reader_id) || !title.includes(requestTitle))
  for (const each of unread) if (!isOpen(each)) book.patch(message, each.id, { is_read: 1 })
  // So is a summary, once its reader has nothing left to decide.
  for (const reader of previousApprovers ?? [])
    if (!countPendingDecisions(book, reader)) markSummariesRead(book, reader)
  if (record.is_recyclebin || !approval) return

  if (isPending) {
    const asked = unread
      .filter((each) => each.title.includes(requestTitle) && isOpen(each))
      .map(({ reader_id }) => reader_id)
    const approvers = revocation ? approval.approvers : approval.pendingApprovers
    const newApprovers = approvers.filter(
      ({ user_id }) =>
        hasTurn(approval, user_id) && !asked.includes(user_id) && !previousApprovers?.includes(user_id),
    )
    const creator =
      newApprovers.length &&
      companyUsers(book, [record.user_id])?.find(({ id }) => id === record.user_id)?.name
    const sendRequest = (user_id: number) => {
      const { subject, text } = summaryFor(user_id)
      notify(book, user_id, {
        title: `${titleOf(kind, record)}${revocation ? `申请撤销,${requestTitle}` : requestTitle}${subject}`,
        text: [
          ...text,
          ...(creator ? [`录入人员：${creator}`] : []),
          ...(requestType === messageTypes.general ? ['请到“审批中心”处理'] : []),
        ],
        type: requestType,
        relation_id,
        about_id: id,
      })
    }
    const isKnown = defer && previousApprovers?.some((user) => hasTurn(approval, user))
    for (const user_id of new Set(newApprovers.map((each) => each.user_id)))
      if (isKnown) defer(user_id, () => sendRequest(user_id))
      else sendRequest(user_id)
    if (!outcome) return
  }
  if (record.audit_status === 0) return
  for (const recipient of new Set(recipients)) {
    if (recipient === user.id) continue
    const { subject, text } = summaryFor(recipient)
    notify(book, recipient, {
      title: `${titleOf(kind, record)}${outcome || approvalStatusText(record)}${subject}`,
      text: [...text, `审核人：${user.name}`, ...(remark ? [`审核意见：${remark}`] : [])],
      type: types?.outcome ?? messageTypes.general,
      relation_id,
      about_id: id,
    })
  }
}
