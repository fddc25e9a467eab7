import type { Book } from './book'
import { sql } from './database'
import { type Kind, type Standing, isBill } from './kind'

const switches = { account: 'account_modify_only_self', reminder: 'memorandum_modify_only_self' } as const

/** Whether the company leaves a record to whoever has entered it, and that is somebody else. Administrators always may. */
export function isOthers({ db, company, settings, actor }: Book, kind: Kind, record: Standing): boolean {
  const { id } = actor.user
  if (!company || !id || !record.user_id || record.user_id === id) return false
  const other = isBill(kind) ? 'bill_modify_only_self' : 'other_module_modify_only_self'
  if (settings[switches[kind.name as keyof typeof switches] ?? other] !== 1) return false
  const type = sql(db, "select fields ->> '$.user_type' from records where id = ? and kind = 'user'")
  return type.pluck().get(id) !== 1
}
