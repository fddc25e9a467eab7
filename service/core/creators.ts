import { userTypes } from '../../src/shared/users'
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
  const { id: userId } = actor.user
  const isCreator = record.user_id === userId
  // Without a company, the record is one that all books share. Without a user id, the service itself acts.
  if (!companyId || !userId || !record.user_id || isCreator) return false
  const generalSetting = isBill(kind) ? 'bill_modify_only_self' : 'other_module_modify_only_self'
  const setting = settingsByKind[kind.name as keyof typeof settingsByKind] ?? generalSetting
  if (settings[setting] !== 1) return false
  const findUserType = sql(
    db,
    `select fields ->> ${jsonPath(user, 'user_type')} from records where id = ? and kind = 'user'`,
  )
  return findUserType.pluck().get(userId) !== userTypes.administrator
}

/**
 * Throws a refusal if the acting user may not change a record because another user created it. The company's settings
 * decide whether this applies. Administrators are never refused. `operation` is the verb in the message, such as '删除'.
 */
export function requireCreator(book: Book, kind: Kind, record: BaseRecord, operation = '修改'): void {
  if (isReservedForCreator(book, kind, record))
    refuse(`该${kind.title || '数据'}只有录入人和管理员可以${operation}`)
}
