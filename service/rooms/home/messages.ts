import type { Actions } from '../../actions'
import { type Book, type Kind, mayDecide, refuse, statusText } from '../../books'
import type { Bill } from '../bills/kinds'
import { message } from './kinds'

/** What a message concerns; the app opens it from there. */
export const concerns = {
  nothing: 1,
  waitingIncome: 2,
  waitingExpense: 3,
  decidedIncome: 4,
  decidedExpense: 5,
  feedback: 6,
}

interface Subject {
  type?: number
  relation_id?: number
}
interface News extends Subject {
  title: string
  /** Its paragraphs, in plain text. */
  text: string[]
}

/** Puts a message among a user's notices. */
export function notify(book: Book, reader_id: number, news: News) {
  const { title, text, type = concerns.nothing, relation_id = 0 } = news
  const content = text.map((paragraph) => `<p>${escape(paragraph)}</p>`).join('')
  book.save(message, { reader_id, title, content, type, relation_id })
}
const escape = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** Marks what tells of a subject as read, when nobody (or the one reader named) needs to be told any more. */
export function settle(book: Book, subject: Required<Subject>, reader_id?: number) {
  for (const { id } of book.all(message, { where: { ...subject, reader_id, is_read: 0 } }))
    book.patch(message, id, { is_read: 1 })
}

const bills: Record<string, { name: string; waits: number; decided: number }> = {
  income: { name: '收入账单', waits: concerns.waitingIncome, decided: concerns.decidedIncome },
  expenditure: { name: '支出账单', waits: concerns.waitingExpense, decided: concerns.decidedExpense },
}

/** After a bill was saved, decided or deleted: tells those who have to approve it now, or else its maker how it ended. */
export function tellOfBill(book: Book, kind: Kind, bill: Bill, remark = '') {
  const approval = book.approval(kind, bill.id)
  const { name, waits, decided } = bills[kind.name]!
  const { user } = book.actor
  const money = `${bill.money.toFixed(2)}元`
  const text = [
    `日期：${bill.date.slice(0, 10)}`,
    `金额：${money}`,
    ...(bill.detail ? [`备注：${bill.detail}`] : []),
  ]
  const waiting = { type: waits, relation_id: bill.id }
  const awaited = bill.audit_status === 1 && !bill.is_recyclebin
  settle(book, waiting, awaited ? user.id : undefined)
  if (bill.is_recyclebin) return
  if (awaited) {
    const told = book.all(message, { where: { ...waiting, is_read: 0 } }).map(({ reader_id }) => reader_id)
    for (const { user_id } of approval?.waiting ?? [])
      if (mayDecide(approval, user_id) && !told.includes(user_id))
        notify(book, user_id, { title: `${name}待您审核：${money}`, text, ...waiting })
    return
  }
  if (!approval || bill.user_id === user.id) return
  text.push(`审核人：${user.name}`, ...(remark ? [`审核意见：${remark}`] : []))
  notify(book, bill.user_id, {
    title: `${name}${statusText(bill)}：${money}`,
    text,
    type: decided,
    relation_id: bill.id,
  })
}

export const unreadMessages = (book: Book, reader_id: number) =>
  book.total(message, { where: { reader_id, is_read: 0 } }).count

export const UserService: Actions = {
  GetMessageList: ({ is_read, ...page }, { book, user }) => {
    const where = { reader_id: user.id, is_read: is_read === '99' ? undefined : is_read }
    const { rows, count } = book.list(message, { where, page })
    return { MessageList: rows.map((row) => ({ ...row, post_time: row.add_time })), RecordCount: count }
  },

  /** Whoever opens a message has read it. */
  GetMessageInfo: ({ messageId }, { book, user }) => {
    const found = book.first(message, { id: Number(messageId) || 0, reader_id: user.id })
    if (!found) refuse('消息不存在或已删除')
    const { add_time: post_time, ...read } = found.is_read
      ? found
      : book.patch(message, found.id, { is_read: 1 })
    return { MessageInfo: { ...read, post_time } }
  },
}
