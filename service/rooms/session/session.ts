import { everybody, open, type Actions } from '../../actions'
import { meant, refuse, sessions, user } from '../../books'
import { wasSaved } from '../../saves'
import { registration } from './registration'
import { secureSignIn } from './secureSignIn'
import { verifyCodes } from './verifyCodes'

export const UserService = {
  ...registration,
  ...secureSignIn,
  ...verifyCodes,

  Login: open(({ loginName = '', password = '' }, { db, now }) => {
    const person = sessions.personByName(db, loginName, now)
    // An unknown name takes as long as a wrong password and reads the same.
    const fits = sessions.passwordFits(db, person?.user.id ?? 0, password, meant(loginName))
    if (!person || !fits) refuse('账号或密码错误')
    sessions.needOpen(person)
    return { UserInfo: sessions.userInfo(person, sessions.openSession(db, person.user.id, now)) }
  }),

  /** Refreshes a session, and selects the book that it names; another one where that has gone. */
  StartLogin: open(({ userId, encryptKey = '', book_id }, { db, now }) => {
    const person = sessions.signedIn(db, userId, encryptKey, now)
    const isThere = sessions.booksOf(person).some(({ id }) => id === Number(book_id))
    const book = sessions.bookOf(person, isThere ? book_id : undefined)
    if (person.user.book_id !== book.id) person.company.patch(user, person.user.id, { book_id: book.id })
    return { UserInfo: sessions.userInfo(person, encryptKey, book.id) }
  }),

  /** What became of a save whose reply was lost. */
  GetSaveResult: everybody(({ asked_key = '' }, context) => ({
    is_saved: wasSaved(context, asked_key) ? 1 : 0,
  })),
} satisfies Actions
