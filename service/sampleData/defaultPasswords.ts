import { randomInt } from 'node:crypto'
import { type Db, jsonPath, sessions, transact, user } from '../core'
import { maxSeedId } from '../core/database'
import { signIn } from './signIn'

/** Without letters and digits that look alike. */
const characters = 'abcdefghjkmnpqrstuvwxyz23456789'
const newPassword = () => Array.from({ length: 10 }, () => characters[randomInt(characters.length)]).join('')

/**
 * Gives a new random password to each user of the example company who still has the default password, and signs him out.
 * Returns the login names and new passwords. Show them to the administrator, because they aren't stored in plain text.
 */
export function replaceDefaultPasswords(db: Db): { name: string; password: string }[] {
  const defaultPassword = sessions.digest(signIn.administrator.password)
  const users = db
    .prepare(
      `select id, fields ->> ${jsonPath(user, 'user_name')} as name from records
       where kind = 'user' and deleted = 0 and id < ${maxSeedId}`,
    )
    .all() as { id: number; name: string }[]
  return transact(db, () =>
    users
      .filter(({ id }) => sessions.verifyPassword(db, id, defaultPassword))
      .map(({ id, name }) => {
        const password = newPassword()
        sessions.setPassword(db, id, sessions.digest(password))
        sessions.endSessions(db, id)
        return { name, password }
      }),
  )
}
