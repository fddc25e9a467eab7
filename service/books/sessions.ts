import { createHash, randomBytes } from 'node:crypto'
import { Book } from './book'
import { accountBook, company, role, user, type User } from './company'
import { sql, type Db } from './database'
import { path, type Stored } from './kind'
import { refuse } from './refusal'
import { everyRight, type Rights } from './rights'
import { hashSecret, secretFits } from './secrets'
import { meant, spelled } from './words'

export { hashSecret, secretFits }

/** A user with the company that it belongs to. */
export interface Person {
  user: User
  company: Book
}

/** Passwords arrive as the lower-case MD5 digest that the app sends; plain ones are digested first. */
export const digest = (plain: string) => createHash('md5').update(plain, 'utf8').digest('hex')

export const setPassword = (db: Db, userId: number, digest: string) =>
  void sql(db, 'insert or replace into passwords values (?, ?)').run(userId, hashSecret(digest))

export const passwordFits = (db: Db, userId: number, digest: string, name = '') =>
  secretFits(
    digest,
    sql(db, 'select hash from passwords where user_id = ?').pluck().get(userId) as string | undefined,
    name,
  )

const hashed = (key: string) => createHash('sha256').update(key).digest('hex')

/** Gives the key of a new session. */
export function openSession(db: Db, userId: number, now: string): string {
  const key = randomBytes(16).toString('hex')
  sql(db, 'insert into sessions values (?, ?, ?)').run(hashed(key), userId, now)
  return key
}

/** Signs a user out everywhere, but for the session of a key. */
export const endSessions = (db: Db, userId: number, but = '') =>
  void sql(db, 'delete from sessions where user_id = ? and hash <> ?').run(userId, hashed(but))

const sessionFits = (db: Db, userId: string | undefined, key: string | undefined) =>
  !!sql(db, 'select 1 from sessions where hash = ? and user_id = ?').get(
    hashed(key ?? ''),
    Number(userId) || 0,
  )

/** Where the company works with roles, a user has the rights of its own. */
function withRole(books: Book, id: number): User {
  const found = books.get(user, id)
  const { user_manage_mode } = new Book(books.db, 0, books.actor).get(company, books.id)
  if (user_manage_mode === 1 || found.user_type === 1) return found
  const rights = sql(
    books.db,
    `select fields ->> ${path(role, 'rights')} from records where id = ? and kind = 'role'`,
  )
    .pluck()
    .get(found.role_id) as string | undefined
  return { ...found, rights: JSON.parse(rights ?? '{}') }
}

export function personById(db: Db, id: number, now: string): Person | undefined {
  const where = "select book from records where id = ? and kind = 'user' and deleted = 0"
  const owner = sql(db, where).pluck().get(id) as number | undefined
  if (owner === undefined) return
  const found = withRole(new Book(db, owner, { user: { id, name: '' }, now }), id)
  const name = found.real_name || found.user_name
  return { user: found, company: new Book(db, owner, { user: { id, name }, now }) }
}

/** Accounts whose names differ from this one by nothing but how they are typed. */
const namedLike = (db: Db, name: string) =>
  sql(
    db,
    `select id, fields ->> ${path(user, 'user_name')} as name from records
     where kind = 'user' and deleted = 0 and meant(fields ->> ${path(user, 'user_name')}) = ?`,
  ).all(meant(name)) as { id: number; name: string }[]

/** Phones write a name's first letter large, and blanks behind it or in a number. So no new account is named like another one. */
export const isTaken = (db: Db, name: string) => namedLike(db, name).length > 0

/** The account of this very name, or else the only one that is named like it, but for a dash if need be. */
export function personByName(db: Db, name: string, now: string): Person | undefined {
  const alike = namedLike(db, name)
  const theOnly = (found: typeof alike) => (found.length === 1 ? found[0] : undefined)
  const found =
    alike.find((each) => each.name === name) ??
    alike.find((each) => each.name === name.trim()) ??
    theOnly(alike.filter((each) => spelled(each.name) === spelled(name))) ??
    theOnly(alike)
  return found && personById(db, found.id, now)
}

/** Refuses a closed account, whichever way it comes. */
export function needOpen({ user }: Person): void {
  if (user.is_lock === 1) refuse('该账号已停用,请联系管理员')
}

/** Whose session this is. */
export function signedIn(db: Db, userId: string | undefined, key: string | undefined, now: string): Person {
  const person = sessionFits(db, userId, key) ? personById(db, Number(userId), now) : undefined
  if (!person) refuse('登录已失效,请重新登录')
  needOpen(person)
  return person
}

export const rightsIn = (user: User, book: number): Rights =>
  user.user_type === 1 ? everyRight : (user.rights[book] ?? {})

/** The account books that a user may work in. */
export const booksOf = ({ user, company }: Person) =>
  company
    .all(accountBook, { order: 'id' })
    .filter((book) => user.user_type === 1 || user.rights[book.id] !== undefined)

/** The book asked for, or without one the book last worked in. */
export function bookOf(person: Person, asked?: number | string): Stored<(typeof accountBook)['shape']> {
  const books = booksOf(person)
  const wanted = Number(asked) || 0
  const book =
    books.find(({ id }) => id === (wanted || person.user.book_id)) ?? (wanted ? undefined : books[0])
  return (
    book ?? refuse(books.length ? '暂无该账本权限,请在账本管理中切换账本' : '暂无该账本权限,请联系管理员分配')
  )
}

/** The session record that the app keeps, whoever replies with it. */
export function userInfo(person: Person, encryptKey: string, book_id?: number | string) {
  const {
    user,
    company: { db, id, actor },
  } = person
  const book = bookOf(person, book_id)
  const { is_command_password, is_fingerprint_password } = user
  return {
    UserId: user.id,
    encryptKey,
    book_id: book.id,
    book_name: book.book_name,
    UserName: user.user_name,
    UserType: user.user_type,
    CompanyName: new Book(db, 0, actor).get(company, id).company_name,
    RoleName: user.role_name,
    RoleValueList: [rightsIn(user, book.id)],
    secure_login_mode:
      is_fingerprint_password === 1 ? (is_command_password === 1 ? 3 : 2) : is_command_password,
  }
}
