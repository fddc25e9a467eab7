import { createHmac } from 'node:crypto'
import type { Context } from './actions'
import { refuse, sessions, type Request } from './books'
import { sql } from './books/database'

/**
 * A phone that has lost the reply to a save sends it again, under the same `save_key`. What stands already is not done
 * a second time; what the user has changed since is not taken for it either.
 */
export function once(context: Context, request: Request, run: () => object | void): object | void {
  const { save_key, encryptKey = '', seen: _, ...fields } = request
  if (!save_key) return run()
  // Keyed, for the fields may hold a password that nobody should find out by trying.
  const hash = createHmac('sha256', encryptKey).update(JSON.stringify(fields)).digest('hex')
  const done = find(context, save_key)
  if (done) {
    const { id } = done
    if (done.hash === closed) refuse('这次提交已失效,请重新保存')
    if (done.hash !== hash) refuse('刚才的操作其实已经成功,请返回核对')
    // Besides the id, an app takes only its session record from what a save replies.
    return { ...(id && { id }), UserInfo: sessions.userInfo(context, encryptKey, context.book.id) }
  }
  const reply = run() as { id?: number } | undefined
  keep(context, save_key, hash, reply?.id)
  return reply
}

/**
 * Whether a save has been done whose reply the phone never got. One that hasn't will not be either, should it still
 * come: the user has been told by then.
 */
export function wasSaved(context: Context, save_key: string): boolean {
  const done = find(context, save_key)
  if (!done) keep(context, save_key, closed)
  return !!done && done.hash !== closed
}

const closed = ''
const find = ({ db, user }: Context, save_key: string) =>
  sql(db, 'select hash, id from saves where user_id = ? and save_key = ?').get(user.id, save_key) as
    { hash: string; id: number | null } | undefined

/** A phone may be switched off for weeks before it asks. */
function keep({ db, user, now }: Context, save_key: string, hash: string, id?: number): void {
  sql(db, 'delete from saves where user_id = ? and time < date(?, ?)').run(user.id, now, '-30 days')
  sql(db, 'insert into saves values (?, ?, ?, ?, ?)').run(user.id, save_key, hash, id ?? null, now)
}
