import { Book, grant, openBooks, sessions, user, type Db } from '../books'
import { createCompany } from '../newCompany'
import { bills } from './bills'
import { categories } from './categories'
import { counterparties } from './counterparties'
import { notices } from './notices'
import { projects } from './projects'
import { staff } from './staff'

/** How to sign in to the company that the service starts with. */
export const signIn = {
  administrator: { name: '13800000001', password: '123456' },
  clerk: { name: '13800000002', password: '123456' },
}

/** What the parts of the demonstration build on. */
export interface Demo {
  administrator: sessions.Person
  /** Today, or so many days before it. */
  day: (ago?: number) => string
  /** The book as somebody used it on a day. */
  on: (day: string) => Book
}

const parts = [staff, counterparties, bills, projects, notices, categories]

/** Fills empty books with a small company that has been at work for some months. */
export function fillDemo(db: Db, today: string): void {
  db.transaction(() => {
    const day = (ago = 0) => new Date(Date.parse(today) - ago * 86_400_000).toISOString().slice(0, 10)
    const now = `${day(150)} 08:00:00`
    const { name: user_name, password } = signIn.administrator
    const administrator = createCompany(
      db,
      { company_name: '青禾商贸有限公司', user_name, real_name: '林青', password: sessions.digest(password) },
      now,
    )
    const { company, user: person } = administrator
    const clerk = company.save(user, {
      user_name: signIn.clerk.name,
      real_name: '周禾',
      role_name: '出纳',
      book_id: person.book_id,
      is_date_today: 1,
      sponsor_id: person.sponsor_id,
      rights: {
        [person.book_id]: {
          ...grant(['income_list', 'expenditure_list'], ['show', 'view', 'add', 'edit']),
          ...grant(['customer_list', 'payment_account', 'project_list'], ['show', 'view']),
        },
      },
    })
    sessions.setPassword(db, clerk.id, sessions.digest(signIn.clerk.password))

    const on = (day: string) => new Book(db, person.book_id, { ...company.actor, now: `${day} 10:30:00` })
    for (const part of parts) part({ administrator, day, on })
  })()
}

const copies = new Map<string, Buffer>()

/** Books of one's own with the demonstration in them: filled once a day asked for, then copied in milliseconds. */
export function demoBooks(today: string): Db {
  let copy = copies.get(today)
  if (!copy) {
    const db = openBooks()
    fillDemo(db, today)
    copies.set(today, (copy = db.serialize()))
    db.close()
  }
  return openBooks(copy)
}
