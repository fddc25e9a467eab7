import type { Book } from './book'
import { sql } from './database'
import { yuan } from './fields'
import { inColumn, titleOf, type Kind } from './kind'

/** The clients that requests come from, by `apptype`. */
const clients: Record<string, string> = { 3: '安卓手机', 5: '苹果手机' }

/** Writes a line of the operation log: what the acting user has done, in a few words that hold no secret. */
export function log(book: Book, action_type: string, remark: string): void {
  const { user, now, client = '' } = book.actor
  sql(
    book.db,
    `insert into operations (book, user_id, user_name, action_type, app_type, remark, add_time)
     values (?, ?, ?, ?, ?, ?, ?)`,
  ).run(book.id, user.id, user.name, action_type, clients[client] ?? '本地服务', remark, now)
}

/** What was done to a record. Records that people have no word for are not worth a line. */
export function logRecord(book: Book, kind: Kind, record: Record<string, unknown>, operation: string): void {
  if (!kind.title || !book.actor.user.id) return
  const [amount, date] = [inColumn(kind, record, 'amount'), inColumn(kind, record, 'date')]
  const told = [
    kind.called && record[kind.called],
    date && String(date).slice(0, 10),
    amount !== undefined && `${yuan(Number(amount))}元`,
    record.payee_name,
    record.detail ?? record.remark,
  ]
  log(book, `${operation}${titleOf(kind, record)}`, told.filter(Boolean).join(' ').slice(0, 200))
}
