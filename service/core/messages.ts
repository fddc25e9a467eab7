import { auditStatuses, isApproved, isPending } from '../../src/shared/approvals'
import { messageTypes } from '../../src/shared/messages'
import { userTypes } from '../../src/shared/users'
import { approvalStatusText, canDecide, canDecideRevocation, companyUsers, type Approval } from './approvals'
import type { Book } from './book'
import { isAdministrator } from './company'
import { sql } from './database'
import { int, formatAmount, longText, text } from './fields'
import { columnValue, defineKind, titleOf, type BaseRecord, type Kind, type StoredRecord } from './kind'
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

/** The kinds whose records the app opens from a message. Approval messages about all others are `general`. */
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

/** Sends a message to the creator of a record, or to the administrator if the creator can't open the book any more. */
export const notifyCreator = (
  book: Book,
  { user_id }: Pick<BaseRecord, 'user_id'>,
  newMessage: NewMessage,
): void => notify(book, findReader(book, user_id), newMessage)

/** Returns whether the user who gets the messages for the creator of a record has already got one about it. */
export const wasCreatorNotified = (
  book: Book,
  { id, user_id }: Pick<BaseRecord, 'id' | 'user_id'>,
): boolean => !!book.withHiddenRecords.first(message, { about_id: id, reader_id: findReader(book, user_id) })

/**
 * Returns the id of the user who gets the messages for a user. It is the administrator if the account of the user was paused
 * or deleted, or has lost its rights.
 */
function findReader(book: Book, userId: number): number {
  const users = companyUsers(book) ?? []
  const reader = users.find(({ id, opens }) => id === userId && opens) ?? users.find(isAdministrator)
  return reader?.id ?? userId
}

/** Marks messages about a record as read, by default those of all users. `type` is one of `messageTypes`. */
export function markMessagesRead(book: Book, about_id: number, type: number, reader_id?: number): void {
  for (const { id } of book.all(message, { where: { about_id, type, reader_id, is_read: 0 } }))
    book.patch(message, id, { is_read: 1 })
}

/** Part of the title of all messages that ask for a decision. They are found by it. */
const requestTitle = '待您审核'

/**
 * Deletes the messages about records that are being cleared, and the summaries of users who have no other record to decide
 * on. Call it before these records are deleted. `clearedIds` is an SQL query for the ids of the records.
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
  return user?.user_type === userTypes.administrator ? allRights : JSON.parse(user?.rights ?? '{}')
}

/** Describes a record for a message: the end of the title, and the text. The amount is masked if the reader can't see it. */
function summarize(book: Book, kind: Kind, record: Record<string, unknown>, reader: number) {
  const amount = columnValue(kind, record, 'amount')
  const date = columnValue(kind, record, 'date')
  const number = columnValue(kind, record, 'number')
  const remark = remarkOf(record)
  const party = record.payee_name || record.employee_name
  const shownAmount = canSeeAmount(book, kind, record, () => rightsOf(book, reader))
    ? `${formatAmount(Number(amount))}元`
    : maskedAmount
  // Records without an amount are described by their name.
  const hasAmount = amount !== undefined
  const amountOrName = hasAmount ? shownAmount : String(record[kind.nameField ?? ''] ?? '')
  return {
    subject: amountOrName && `：${amountOrName}`,
    text: [
      ...(number ? [`单号：${number}`] : []),
      ...(date ? [`日期：${String(date).slice(0, 10)}`] : []),
      ...(amountOrName && amountOrName !== number ? [`${hasAmount ? '金额' : '名称'}：${amountOrName}`] : []),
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
  /** The correction that was rejected. The message describes it, so that the user can enter it again. */
  rejectedCorrection?: StoredRecord<any>
  /** The users who learn the outcome. By default the creator of the record. */
  recipients?: number[]
  /** The users whose turn it was before. They have been asked already. Leave it out if the record has changed since. */
  previousApprovers?: number[]
  /** Gets the requests to new approvers of records that other approvers know already, see `sendSummaries`. */
  deferRequest?: DeferMessage
  /** Gets the messages about approved records, see `sendSummaries`. */
  deferApproval?: DeferMessage
}
/** Gets the reader of a message, and a function that sends it. */
export type DeferMessage = (reader: number, send: () => void) => void

/**
 * Calls `run` with a function that defers messages, and sends them afterwards. A reader of several messages gets a summary in
 * their place: `sendSummary` is called with the number of messages.
 */
export function sendSummaries(
  run: (defer: DeferMessage) => void,
  sendSummary: (reader: number, count: number) => void,
): void {
  const deferred = new Map<number, (() => void)[]>()
  run((reader, send) => void deferred.set(reader, [...(deferred.get(reader) ?? []), send]))
  for (const [reader, [send, ...others]] of deferred)
    if (others.length) sendSummary(reader, others.length + 1)
    else send!()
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
 * the approvers whose turn it is, otherwise the creator and the subscribers of approved records. Requests that are no longer
 * open are marked as read.
 */
export function notifyAboutApproval(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  approval: Approval | undefined,
  options: NotificationOptions = {},
): void {
  const { outcome, recipients = [record.user_id], previousApprovers, deferRequest, deferApproval } = options
  const { user } = book.actor
  const revocation = isApproved(record) ? approval?.revocation : undefined
  const awaitsDecision = !record.is_recyclebin && (isPending(record) || !!revocation)
  const hasTurn = (userId: number) =>
    revocation ? canDecideRevocation(approval, userId) : canDecide(approval, userId)

  const type = messageTypesByKind[kind.name]?.request ?? messageTypes.general
  const unread = book.all(message, { where: { about_id: record.id, type, is_read: 0 } })
  const isRequest = ({ title }: (typeof unread)[number]) => title.includes(requestTitle)
  // A request is obsolete once the record has changed, and for approvers who no longer have to decide.
  const isObsolete = (each: (typeof unread)[number]) =>
    !awaitsDecision ||
    (!previousApprovers && (isRequest(each) || each.reader_id === user.id)) ||
    (isRequest(each) && !hasTurn(each.reader_id))
  for (const each of unread) if (isObsolete(each)) book.patch(message, each.id, { is_read: 1 })
  // So is a summary, once its reader has nothing left to decide.
  for (const reader of previousApprovers ?? [])
    if (!countPendingDecisions(book, reader)) markSummariesRead(book, reader)
  if (!approval) return

  if (awaitsDecision) {
    const openRequests = unread.filter((each) => isRequest(each) && !isObsolete(each))
    const askedUsers = [...openRequests.map(({ reader_id }) => reader_id), ...(previousApprovers ?? [])]
    const approvers = revocation ? approval.approvers : approval.pendingApprovers
    const newApprovers = approvers
      .map(({ user_id }) => user_id)
      .filter((userId) => hasTurn(userId) && !askedUsers.includes(userId))
    const isKnownToOthers = previousApprovers?.some(hasTurn)
    for (const approver of new Set(newApprovers)) {
      const send = () => requestDecision(book, kind, record, approver, { isRevocation: !!revocation })
      if (deferRequest && isKnownToOthers) deferRequest(approver, send)
      else send()
    }
    if (!outcome) return
  }
  if (record.audit_status === auditStatuses.draft) return
  const hasPassed = isApproved(record) && !record.is_recyclebin && !outcome
  const readers = recipients.map((recipient) => findReader(book, recipient))
  const subscribers = hasPassed ? findSubscribers(book, kind, record) : []
  for (const reader of new Set([...readers, ...subscribers])) {
    if (reader === user.id) continue
    const send = () => sendOutcome(book, kind, record, reader, options)
    // Subscribers want a message about each record.
    if (deferApproval && hasPassed && !subscribers.includes(reader)) deferApproval(reader, send)
    else send()
  }
}

/** Returns the users who want to know when a record of this kind is approved, and who may see this one. */
function findSubscribers(book: Book, kind: Kind, record: StoredRecord<any>): number[] {
  if (!kind.subscription) return []
  const subscribers = book.query<{ id: number }>(
    "select id from records where book = @company and kind = 'user' and fields ->> @subscription = 1",
    { company: book.companyId, subscription: kind.subscription },
  )
  const module = book.moduleOf(kind, record)
  const canOpen = (userId: number) =>
    companyUsers(book, [userId])?.some(({ id, opens }) => id === userId && opens) &&
    rightsOf(book, userId)[module]?.view === 1 &&
    book.seenBy(userId).find(kind, record.id)
  return subscribers.map(({ id }) => id).filter(canOpen)
}

/** Asks an approver to decide on a record, or on a request to revoke its approval. */
function requestDecision(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  approver: number,
  { isRevocation }: { isRevocation: boolean },
): void {
  const { subject, text } = summarize(book, kind, record, approver)
  const creator = companyUsers(book, [record.user_id])?.find(({ id }) => id === record.user_id)?.name
  const types = messageTypesByKind[kind.name]
  notify(book, approver, {
    title: `${titleOf(kind, record)}${isRevocation ? '申请撤销,' : ''}${requestTitle}${subject}`,
    text: [
      ...text,
      ...(creator ? [`录入人员：${creator}`] : []),
      // The app can't open the record from a general message.
      ...(types ? [] : ['请到“审批中心”处理']),
    ],
    type: types?.request,
    relation_id: types ? record.id : 0,
    about_id: record.id,
  })
}

const nameLabels = {
  payee_project_name: '子单位',
  paytype_name: '支付账户',
  sponsor_name: '经手人',
  project_name: '项目',
  department_name: '部门',
}
/** Lists the names that a correction would have changed and that `summarize` leaves out, such as that of the account. */
const listChangedNames = (approved: Record<string, unknown>, correction: Record<string, unknown>) =>
  Object.entries(nameLabels)
    .filter(([field]) => correction[field] !== approved[field])
    .map(([field, label]) => `${label}：${correction[field] || '无'}`)

/** Notifies a user of the approvers' decision on a record, or that it was deleted, revoked or reopened after its approval. */
function sendOutcome(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  recipient: number,
  { outcome, remark, rejectedCorrection }: NotificationOptions,
): void {
  const { subject, text } = summarize(book, kind, rejectedCorrection ?? record, recipient)
  const types = messageTypesByKind[kind.name]
  notify(book, recipient, {
    title: `${titleOf(kind, record)}${record.is_recyclebin ? '已删除' : outcome || approvalStatusText(record)}${subject}`,
    text: [
      ...text,
      ...(rejectedCorrection ? listChangedNames(record, rejectedCorrection) : []),
      `${record.is_recyclebin ? '删除人' : '审核人'}：${book.actor.user.name}`,
      ...(remark ? [`审核意见：${remark}`] : []),
    ],
    type: types?.outcome,
    relation_id: types ? record.id : 0,
    about_id: record.id,
  })
}
