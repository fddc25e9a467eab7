import { randomInt } from 'node:crypto'
import { type Db, path, sessions, transact, user } from '../books'
import { signIn } from './signIn'

const letters = 'abcdefghjkmnpqrstuvwxyz23456789'
const newPassword = () => Array.from({ length: 10 }, () => letters[randomInt(letters.length)]).join('')

/** Everybody knows the demonstration's password. Whoever still has it gets one of his own, and signs in anew. */
export function giveOwnPasswords(db: Db): { name: string; password: string }[] {
  const known = sessions.digest(signIn.administrator.password)
  const users = db
    .prepare(
      `select id, fields ->> ${path(user, 'user_name')} as name from records where kind = 'user' and deleted = 0`,
    )
    .all() as { id: number; name: string }[]
  return transact(db, () =>
    users
      .filter(({ id }) => sessions.passwordFits(db, id, known))
      .map(({ id, name }) => {
        const password = newPassword()
        sessions.setPassword(db, id, sessions.digest(password))
        sessions.endSessions(db, id)
        return { name, password }
      }),
  )
}
