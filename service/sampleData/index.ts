import type { Context } from '../actions'
import {
  Book,
  companiesBookId,
  company as companies,
  rightsFor,
  openDatabase,
  sessions,
  transact,
  user,
  type Db,
  type RequestFields,
} from '../core'
import { createContextForUser } from '../context'
import { featureModules } from '../featureModules'
import { createCompany } from '../features/session/newCompany'
import { seedBills } from './bills'
import { seedCategories, seedCategoryLevels } from './categories'
import { seedCounterparties } from './counterparties'
import { seedFeedback } from './feedback'
import { seedProjects } from './projects'
import { signIn } from './signIn'
import { seedStaff } from './staff'

// Seed data. Tests run on a small company with some months of records, which shouldn't change. The demo, with which a new
// database starts, is the same company with the records that each feature adds in its `demo.ts`.

export { signIn }

/** What the functions get that add seed data. */
export interface SeedContext {
  administrator: sessions.Person
  /** Returns a date such as '2026-03-15': today, or a number of days ago. */
  daysAgo: (days?: number) => string
  /**
   * Returns a date and time: `pastTime(2, '17:30:00')` is half past five, two days ago. Never returns a time in the future.
   */
  pastTime: (days: number, time: string) => string
  /** Returns the account book for saving records as if they were entered on this date. */
  bookOn: (date: string) => Book
  /** Returns the context of an action that the administrator called on a date. */
  contextOn: (date: string) => Context
  /** Calls an action as the administrator did a number of days ago, with fields as a page sends them. */
  callAction: <Reply extends object | void>(
    days: number,
    action: (fields: RequestFields, context: Context) => Reply,
    fields: object,
  ) => Reply
}

/**
 * Converts fields to the texts that the app sends in a request. Lists and objects become JSON, and undefined values are left
 * out.
 */
export const toFormFields = (fields: object): Record<string, string> =>
  Object.fromEntries(
    Object.entries(fields)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, typeof value === 'object' ? JSON.stringify(value) : `${value}`]),
  )

/**
 * Adds seed data. The file `demo.ts` of a feature exports such a function as `seedDemo`. It may also export `dependsOn`, the
 * features whose demo data has to be there before.
 */
export type Seeder = (context: SeedContext) => void

const companySeeders: Seeder[] = [
  seedStaff,
  seedCounterparties,
  seedCategoryLevels,
  seedBills,
  seedProjects,
  seedFeedback,
  seedCategories,
]

/** Returns the `seedDemo` of all features, each after those that it depends on. */
function getDemoSeeders(): Seeder[] {
  const demos = new Map(
    Object.entries(featureModules).flatMap(([path, { seedDemo, dependsOn = [] }]) =>
      seedDemo
        ? [[path.split('/')[0]!, { seed: seedDemo as Seeder, dependsOn: dependsOn as string[] }] as const]
        : [],
    ),
  )
  const ordered = new Set<Seeder>()
  const add = (feature: string) => {
    const demo = demos.get(feature)
    if (!demo || ordered.has(demo.seed)) return
    demo.dependsOn.forEach(add)
    ordered.add(demo.seed)
  }
  for (const feature of demos.keys()) add(feature)
  return [...ordered]
}

/**
 * Fills an empty database with a small sample company, and then runs `seeders` to add more. By default, these add everything
 * that the demo shows. No record is later than `now`, a date with or without a time.
 */
export function fillBooks(db: Db, now: string, seeders: Seeder[] = getDemoSeeders()): void {
  transact(db, () => {
    const [today = '', currentTime = '00:00:00'] = now.split(' ')
    const daysAgo = (days = 0) => new Date(Date.parse(today) - days * 86_400_000).toISOString().slice(0, 10)
    /** Returns `now` instead of a later time. */
    const limitToNow = (time: string) => [time, `${today} ${currentTime}`].toSorted()[0]!
    const { name: user_name, password } = signIn.administrator
    const administrator = createCompany(
      db,
      {
        company_name: '青禾商贸有限公司',
        user_name,
        real_name: '林青',
        password: sessions.digest(password),
      },
      `${daysAgo(150)} 08:00:00`,
    )
    const { company, user: person } = administrator
    // Goods are delivered and received in steps of their own, after the sale or purchase.
    new Book(db, companiesBookId, company.actor).patch(companies, company.id, { inventory_in_out: 1 })
    addClerk(company, person.book_id)

    const bookOn = (date: string) =>
      new Book(db, person.book_id, { ...company.actor, now: limitToNow(`${date} 10:30:00`) })
    const pastTime: SeedContext['pastTime'] = (days, time) => limitToNow(`${daysAgo(days)} ${time}`)
    const contextOn = (date: string) => {
      const base = { db, today: date, now: bookOn(date).actor.now, log: console.error }
      return createContextForUser(administrator.user.id, bookOn(date), base)
    }
    const callAction: SeedContext['callAction'] = (days, action, fields) =>
      action(toFormFields(fields), contextOn(daysAgo(days)))
    const context = { administrator, daysAgo, pastTime, bookOn, contextOn, callAction }
    for (const seed of [...companySeeders, ...seeders]) seed(context)
  })
}

/** Adds the user `signIn.clerk`, who may enter bills in one account book. */
function addClerk(company: Book, book_id: number): void {
  const clerk = company.save(user, {
    user_name: signIn.clerk.name,
    real_name: '周禾',
    role_name: '出纳',
    book_id,
    is_date_today: 1,
    rights: {
      [book_id]: {
        ...rightsFor(['income_list', 'expenditure_list'], ['show', 'view', 'add', 'edit']),
        ...rightsFor(['customer_list', 'payment_account', 'project_list'], ['show', 'view']),
      },
    },
  })
  sessions.setPassword(company.db, clerk.id, sessions.digest(signIn.clerk.password))
}

const copies = new Map<string, Buffer>()

/** Returns a new database in memory with the small sample company, for tests. No record is later than `today`. */
export function createTestBooks(today: string): Db {
  let copy = copies.get(today)
  if (!copy) {
    const db = openDatabase()
    fillBooks(db, today, [])
    copies.set(today, (copy = db.serialize()))
    db.close()
  }
  return openDatabase(copy)
}
