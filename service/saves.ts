import { createHmac } from 'node:crypto'
import type { Context } from './actions'
import { refuse, sessions, type Request } from './books'
import { sql } from './books/database'

/**
 * A phone that has lost the reply to a save sends it again, under the same `save_key`. What stands already is not done
 * a second time; what the user has changed since is not taken for it either.
 */
export function once(context: Context, request: Request, run: () => object | void): object | void {
  const { db, user, now, book } = context
  const { save_key, encryptKey = '', ...fields } = request
  if (!save_key) return run()
  // Keyed, for the fields may hold a password that nobody should find out by trying.
  const hash = createHmac('sha256', encryptKey).update(JSON.stringify(fields)).digest('hex')
  const done = sql(db, 'select hash, id from saves where user_id = ? and save_key = ?').get(user.id, save_key)
  if (done) {
    const { id, ...saved } = done as { hash: string; id: number | null }
    if (saved.hash !== hash) refuse('刚才的操作其实已经成功,请返回核对')
    // Besides the id, an app takes only its session record from what a save replies.
    return { ...(id && { id }), UserInfo: sessions.userInfo(context, encryptKey, book.id) }
  }
  const reply = run() as { id?: number } | undefined
  sql(db, 'delete from saves where time < date(?, ?)').run(now, '-1 day')
  sql(db, 'insert into saves values (?, ?, ?, ?, ?)').run(user.id, save_key, hash, reply?.id ?? null, now)
  return reply
}
