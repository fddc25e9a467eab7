import type { Context } from '../actions'
import {
  Book,
  company as companies,
  grant,
  openBooks,
  sessions,
  transact,
  user,
  type Db,
  type Request,
} from '../books'
import { inNameOf } from '../context'
import { rooms } from '../rooms'
import { createCompany } from '../rooms/session/newCompany'
import { bills } from './bills'
import { categories, categoryLevels } from './categories'
import { counterparties } from './counterparties'
import { notices } from './notices'
import { projects } from './projects'
import { signIn } from './signIn'
import { staff } from './staff'

// Two companies that have been at work for some months. The small one is what tests stand on: it stays as it is. The
// demonstration is the same company with what each room adds in its `demo.ts`.

export { signIn }

/** What a part of the company builds on. */
export interface Demo {
  administrator: sessions.Person
  /** Today, or so many days before it. */
  day: (ago?: number) => string
  /** An hour of such a day, such as '17:30:00': now, where it still lies ahead. */
  time: (ago: number, hour: string) => string
  /** The book as somebody used it on a day. */
  on: (day: string) => Book
  /** What an action found at hand that the administrator asked for on a day. */
  at: (day: string) => Context
  /** Asks as one of his pages did, so many days ago. */
  ask: <Reply extends object | void>(
    ago: number,
    action: (fields: Request, context: Context) => Reply,
    fields: object,
  ) => Reply
}

/** Fields as a page sends them. */
export const asSent = (fields: object): Record<string, string> =>
  Object.fromEntries(
    Object.entries(fields)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, typeof value === 'object' ? JSON.stringify(value) : `${value}`]),
  )

/** What a room adds to the demonstration: `demo.ts` exports it as `demo`, and as `after` the rooms it builds on. */
export type Part = (demo: Demo) => void

const small: Part[] = [staff, counterparties, categoryLevels, bills, projects, notices, categories]

/** The parts of the demonstration, each after those that it builds on. */
function demonstration(): Part[] {
  const parts = new Map(
    Object.entries(rooms).flatMap(([path, { demo, after = [] }]) =>
      demo ? [[path.split('/')[0]!, { demo: demo as Part, after: after as string[] }] as const] : [],
    ),
  )
  const inOrder = new Set<Part>()
  const add = (room: string) => {
    const part = parts.get(room)
    if (!part || inOrder.has(part.demo)) return
    part.after.forEach(add)
    inOrder.add(part.demo)
  }
  for (const room of parts.keys()) add(room)
  return [...inOrder]
}

/**
 * Fills empty books with the demonstration, or with the small company and what a test adds to it. Nothing in them lies ahead
 * of `now`; of a day without an hour that is its beginning.
 */
export function fillBooks(db: Db, now: string, parts: Part[] = demonstration()): void {
  transact(db, () => {
    const [today = '', hour = '00:00:00'] = now.split(' ')
    const day = (ago = 0) => new Date(Date.parse(today) - ago * 86_400_000).toISOString().slice(0, 10)
    const past = (time: string) => [time, `${today} ${hour}`].toSorted()[0]!
    const { name: user_name, password } = signIn.administrator
    const administrator = createCompany(
      db,
      { company_name: '青禾商贸有限公司', user_name, real_name: '林青', password: sessions.digest(password) },
      `${day(150)} 08:00:00`,
    )
    const { company, user: person } = administrator
    // It has a stockroom of its own: goods leave it after the sale, and come in after the purchase.
    new Book(db, 0, company.actor).patch(companies, company.id, { inventory_in_out: 1 })
    const clerk = company.save(user, {
      user_name: signIn.clerk.name,
      real_name: '周禾',
      role_name: '出纳',
      book_id: person.book_id,
      is_date_today: 1,
      rights: {
        [person.book_id]: {
          ...grant(['income_list', 'expenditure_list'], ['show', 'view', 'add', 'edit']),
          ...grant(['customer_list', 'payment_account', 'project_list'], ['show', 'view']),
        },
      },
    })
    sessions.setPassword(db, clerk.id, sessions.digest(signIn.clerk.password))

    const on = (day: string) =>
      new Book(db, person.book_id, { ...company.actor, now: past(`${day} 10:30:00`) })
    const time: Demo['time'] = (ago, hour) => past(`${day(ago)} ${hour}`)
    const at = (today: string) =>
      inNameOf(administrator.user.id, on(today), { db, today, now: on(today).actor.now, log: console.error })
    const ask: Demo['ask'] = (ago, action, fields) => action(asSent(fields), at(day(ago)))
    for (const part of [...small, ...parts]) part({ administrator, day, time, on, at, ask })
  })
}

const copies = new Map<string, Buffer>()

/** The small company in books of one's own: filled once a day asked for, then copied in milliseconds. */
export function testBooks(today: string): Db {
  let copy = copies.get(today)
  if (!copy) {
    const db = openBooks()
    fillBooks(db, today, [])
    copies.set(today, (copy = db.serialize()))
    db.close()
  }
  return openBooks(copy)
}
