import { Book, sessions, user, type Db, type Rights } from './books'
import { asSent, signIn, testBooks } from './company'
import { answer } from './server'

// How tests ask the services, in the small company that stays as it is.

export type Reply = Record<string, any>
/** Asks as the app does: `ask('FinanceService.SaveIncome', { money: 5 })`. A refusal is thrown with its text. */
export type Ask = (action: string, fields?: object) => Reply

export interface Opened {
  db: Db
  /** The company's first book, as the administrator works in it. */
  book: Book
  company: Book
  ask: Ask
  /** Another user of the book, with these rights and no others: `as(grant(['income_list'], ['show']))`. */
  as: (rights?: Rights) => { ask: Ask; id: number }
}

export function openCompany(today = '2026-03-15', db = testBooks(today)): Opened {
  const now = `${today} 12:00:00`
  const { user: administrator, company } = sessions.personByName(db, signIn.administrator.name, now)!
  const asker = (userId: number): Ask => {
    const session = {
      userId,
      encryptKey: sessions.openSession(db, userId, now),
      book_id: administrator.book_id,
    }
    return (action, fields = {}) => {
      const [service = '', name = ''] = action.split('.')
      const sent = asSent({ ...session, ...fields, action: name })
      const reply = answer(db, service, sent, { db, today, now, log: () => {} })
      if (reply.ReturnValue !== 'true') throw Object.assign(new Error(`${reply.ReturnMessage}`), reply)
      return JSON.parse(JSON.stringify(reply))
    }
  }
  return {
    db,
    company,
    book: new Book(db, administrator.book_id, company.actor),
    ask: asker(administrator.id),
    as: (rights = {}) => {
      const { id } = company.save(user, {
        user_name: `1380000${company.nextId()}`,
        real_name: '测试',
        book_id: administrator.book_id,
        rights: { [administrator.book_id]: rights },
      })
      return { id, ask: asker(id) }
    },
  }
}
