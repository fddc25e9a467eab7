import type { Book } from './book'
import { user } from './company'
import { sql } from './database'
import { type BaseRecord, type Kind, isBill, jsonPath } from './kind'
import { refuse } from './refusal'

/** Company settings that reserve records of some kinds for their creators. Other kinds share two general settings. */
const settingsByKind = {
  account: 'account_modify_only_self',
  reminder: 'memorandum_modify_only_self',
} as const

/**
 * Returns true if the acting user may not change a record because another user created it. The company's settings decide
 * whether this applies. Administrators may change all records.
 */
export function isReservedForCreator(
  { db, companyId, settings, actor }: Book,
  kind: Kind,
  record: BaseRecord,
): boolean {
  const { id } = actor.user
  if (!companyId || !id || !record.user_id || record.user_id === id) return false
  const general = isBill(kind) ? 'bill_modify_only_self' : 'other_module_modify_only_self'
  if (settings[settingsByKind[kind.name as keyof typeof settingsByKind] ?? general] !== 1) return false
  const type = sql(
    db,
    `select fields ->> ${jsonPath(user, 'user_type')} from records where id = ? and kind = 'user'`,
  )
  return type.pluck().get(id) !== 1
}

/**
 * Throws a refusal if the acting user may not change a record because another user created it. The company's settings
 * decide whether this applies. Administrators are never refused. `operation` is the verb in the message, such as '删除'.
 */
export function requireCreator(book: Book, kind: Kind, record: BaseRecord, operation = '修改'): void {
  if (isReservedForCreator(book, kind, record))
    refuse(`该${kind.title || '数据'}只有录入人和管理员可以${operation}`)
}
