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
    // An unknown name must take as long as a wrong password and give the same message.
    const isCorrect = sessions.verifyPassword(
      db,
      person?.user.id ?? 0,
      password,
      normalizePhoneOrName(loginName),
    )
    if (!person || !isCorrect) refuse('账号或密码错误')
    sessions.requireActiveUser(person)
    return { UserInfo: sessions.userInfo(person, sessions.createSession(db, person.user.id, now)) }
  }),

  /** Refreshes a session and selects an account book. If the user can't open the requested one, another is selected. */
  StartLogin: publicAction(({ userId, encryptKey = '', book_id }, { db, now }) => {
    const person = sessions.authenticate(db, userId, encryptKey, now)
    const canOpenBook = sessions.accessibleBooks(person).some(({ id }) => id === Number(book_id))
    const book = sessions.selectBook(person, canOpenBook ? book_id : undefined)
    if (person.user.book_id !== book.id) person.company.patch(user, person.user.id, { book_id: book.id })
    return { UserInfo: sessions.userInfo(person, encryptKey, book.id) }
  }),

  /** Returns whether a save was done whose reply the app has lost. If not, the save is cancelled. */
  GetSaveResult: signedInAction(({ asked_key = '' }, context) => ({
    is_saved: confirmOrCancelSave(context, asked_key) ? 1 : 0,
  })),
} satisfies Actions
