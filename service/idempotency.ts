import { createHmac } from 'node:crypto'
import type { Context } from './actions'
import { refuse, sessions, type RequestFields } from './core'
import { sql } from './core/database'

/**
 * Calls `run` and returns its reply, but only once for each idempotency key (`request.save_key`). Without a key, always
 * calls `run`. For a repeated key:
 * - Same fields: returns the `id` from the first reply, and the current `UserInfo`.
 * - Other fields, or a cancelled key: refuses the request.
 */
export function runOnce(context: Context, request: RequestFields, run: () => object | void): object | void {
  const { save_key, encryptKey = '', seen: _, ...fields } = request
  if (!save_key) return run()
  // Keyed with the session key, because the fields may contain a password that a plain hash would let somebody guess.
  const hash = createHmac('sha256', encryptKey).update(JSON.stringify(fields)).digest('hex')
  const earlier = findSave(context, save_key)
  if (earlier) {
    const { id } = earlier
    if (earlier.hash === cancelled) refuse('这次提交已失效,请重新保存')
    if (earlier.hash !== hash) refuse('刚才的操作其实已经成功,请返回核对')
    // These are the only fields that the app reads from the reply to a save.
    return { ...(id && { id }), UserInfo: sessions.userInfo(context, encryptKey, context.book.id) }
  }
  const reply = run() as { id?: number } | undefined
  storeSave(context, save_key, hash, reply?.id)
  return reply
}

/**
 * Returns whether the save with this idempotency key was done. If not, the key is cancelled: should the request still
 * arrive, it is refused.
 */
export function confirmOrCancelSave(context: Context, save_key: string): boolean {
  const save = findSave(context, save_key)
  if (!save) storeSave(context, save_key, cancelled)
  return !!save && save.hash !== cancelled
}

/** Stored in place of the hash for a cancelled key. */
const cancelled = ''
const findSave = ({ db, user }: Context, save_key: string) =>
  sql(db, 'select hash, id from saves where user_id = ? and save_key = ?').get(user.id, save_key) as
    { hash: string; id: number | null } | undefined

/** Also deletes keys older than 30 days. A phone may be off for weeks before it asks for the result of a save. */
function storeSave({ db, user, now }: Context, save_key: string, hash: string, id?: number): void {
  sql(db, 'delete from saves where user_id = ? and time < date(?, ?)').run(user.id, now, '-30 days')
  sql(db, 'insert into saves values (?, ?, ?, ?, ?)').run(user.id, save_key, hash, id ?? null, now)
}
