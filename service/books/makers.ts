import type { Book } from './book'
import { user } from './company'
import { sql } from './database'
import { type Kind, type Standing, isBill, path } from './kind'
import { refuse } from './refusal'

const switches = { account: 'account_modify_only_self', reminder: 'memorandum_modify_only_self' } as const

/** Whether the company leaves a record to whoever has entered it, and that is somebody else. Administrators always may. */
export function isOthers({ db, company, settings, actor }: Book, kind: Kind, record: Standing): boolean {
  const { id } = actor.user
  if (!company || !id || !record.user_id || record.user_id === id) return false
  const other = isBill(kind) ? 'bill_modify_only_self' : 'other_module_modify_only_self'
  if (settings[switches[kind.name as keyof typeof switches] ?? other] !== 1) return false
  const type = sql(
    db,
    `select fields ->> ${path(user, 'user_type')} from records where id = ? and kind = 'user'`,
  )
  return type.pluck().get(id) !== 1
}

/** Refuses what a user asks to do with such a record, whichever way he asks for it. */
export function respectMaker(book: Book, kind: Kind, record: Standing, how = '修改'): void {
  if (isOthers(book, kind, record)) refuse(`该${kind.title || '数据'}只有录入人和管理员可以${how}`)
}
