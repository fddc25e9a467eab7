import { signedInAction, publicAction, type Actions } from '../../actions'
import { normalizePhoneOrName, refuse, sessions, user } from '../../core'
import { confirmOrCancelSave } from '../../idempotency'
import { registration } from './registration'
import { secureSignIn } from './secureSignIn'
import { verifyCodes } from './verifyCodes'

export const UserService = {
  ...registration,
  ...secureSignIn,
  ...verifyCodes,

  Login: publicAction(({ loginName = '', password = '' }, { db, now }) => {
    const person = sessions.personByName(db, loginName, now)
    // An unknown name takes as long as a wrong password and reads the same.
    const fits = sessions.verifyPassword(db, person?.user.id ?? 0, password, normalizePhoneOrName(loginName))
    if (!person || !fits) refuse('账号或密码错误')
    sessions.requireActiveUser(person)
    return { UserInfo: sessions.userInfo(person, sessions.createSession(db, person.user.id, now)) }
  }),

  /** Refreshes a session, and selects the book that it names; another one where that has gone. */
  StartLogin: publicAction(({ userId, encryptKey = '', book_id }, { db, now }) => {
    const person = sessions.authenticate(db, userId, encryptKey, now)
    const isThere = sessions.accessibleBooks(person).some(({ id }) => id === Number(book_id))
    const book = sessions.selectBook(person, isThere ? book_id : undefined)
    if (person.user.book_id !== book.id) person.company.patch(user, person.user.id, { book_id: book.id })
    return { UserInfo: sessions.userInfo(person, encryptKey, book.id) }
  }),

  /** What became of a save whose reply was lost. */
  GetSaveResult: signedInAction(({ asked_key = '' }, context) => ({
    is_saved: confirmOrCancelSave(context, asked_key) ? 1 : 0,
  })),
} satisfies Actions
