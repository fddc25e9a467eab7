import { Book, sessions, user, type Db, type Rights } from './core'
import { createTestBooks, signIn, toFormFields } from './sampleData'
import { answer } from './server'

// Calls the service's actions in tests, on a copy of the small test company.

export type Reply = Record<string, any>
/**
 * Calls an action as the app does: `ask('FinanceService.SaveIncome', { money: 5 })`. Returns its reply. A refusal is thrown
 * as an error with the text for the user.
 */
export type Ask = (action: string, fields?: object) => Reply

export interface TestCompany {
  db: Db
  /** The first account book, as the administrator sees it. */
  book: Book
  /** The records that the company's books share. */
  company: Book
  /** Calls an action as the administrator. */
  ask: Ask
  /** Adds a user who has only these rights, and calls actions as him: `addUser(rightsFor(['income_list'], ['show'])).ask`. */
  addUser: (rights?: Rights) => { ask: Ask; id: number }
}

/** Opens a fresh copy of the test company, in memory. */
export function openCompany(today = '2026-03-15', db = createTestBooks(today)): TestCompany {
  const now = `${today} 12:00:00`
  const { user: administrator, company } = sessions.personByName(db, signIn.administrator.name, now)!
  const askAs = (userId: number): Ask => {
    const session = {
      userId,
      encryptKey: sessions.createSession(db, userId, now),
      book_id: administrator.book_id,
    }
    return (action, fields = {}) => {
      const [service = '', name = ''] = action.split('.')
      const sent = toFormFields({ ...session, ...fields, action: name })
      const reply = answer(db, service, sent, { db, today, now, log: () => {} })
      if (reply.ReturnValue !== 'true') throw Object.assign(new Error(`${reply.ReturnMessage}`), reply)
      return JSON.parse(JSON.stringify(reply))
    }
  }
  return {
    db,
    company,
    book: new Book(db, administrator.book_id, company.actor),
    ask: askAs(administrator.id),
    addUser: (rights = {}) => {
      const { id } = company.save(user, {
        user_name: `1380000${company.nextId()}`,
        real_name: '测试',
        book_id: administrator.book_id,
        rights: { [administrator.book_id]: rights },
      })
      return { id, ask: askAs(id) }
    },
  }
}
