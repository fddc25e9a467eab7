import { clientTypes } from '../../src/shared/services'
import type { Book } from './book'
import { sql } from './database'
import { formatAmount } from './fields'
import { columnValue, titleOf, type Kind } from './kind'

/** Names of the clients by `apptype` of the request. */
const clients: Record<string, string> = {
  [clientTypes.android]: '安卓手机',
  [clientTypes.iphone]: '苹果手机',
}

/**
 * Adds an entry to the operation log of a book. `action_type` is what the acting user has done, such as '删除套餐'. `remark`
 * contains details, but never secrets.
 */
export function logOperation(book: Book, action_type: string, remark: string): void {
  const { user, now, client = '' } = book.actor
  sql(
    book.db,
    `insert into operations (book, user_id, user_name, action_type, app_type, remark, add_time)
     values (?, ?, ?, ?, ?, ?, ?)`,
  ).run(book.id, user.id, user.name, action_type, clients[client] ?? '本地服务', remark, now)
}

/**
 * Logs what the acting user has done with a record. `operation` is a verb such as '修改'. Logs nothing if the service itself
 * has acted, or if the kind has no `title`.
 */
export function logRecordOperation(
  book: Book,
  kind: Kind,
  record: Record<string, unknown>,
  operation: string,
): void {
  if (!kind.title || !book.actor.user.id) return
  const [amount, date] = [columnValue(kind, record, 'amount'), columnValue(kind, record, 'date')]
  const details = [
    kind.nameField && record[kind.nameField],
    date && String(date).slice(0, 10),
    amount !== undefined && `${formatAmount(Number(amount))}元`,
    record.payee_name,
    record.detail ?? record.remark,
  ]
  logOperation(book, `${operation}${titleOf(kind, record)}`, details.filter(Boolean).join(' ').slice(0, 200))
}
