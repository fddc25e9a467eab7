import { createHash, randomBytes } from 'node:crypto'
import { secureLoginModes, rightsModes } from '../../src/shared/users'
import { Book, companiesBookId } from './book'
import { accountBook, company, role, user, type User, isAdministrator } from './company'
import { sql, type Db } from './database'
import { jsonPath, type StoredRecord } from './kind'
import { hashSecret, verifySecret } from './passwordHashing'
import { refuse } from './refusal'
import { allRights, type Rights } from './rights'
import { normalizePhoneOrName, normalizeSpelling } from './searchText'

export { hashSecret, verifySecret }

/** A user, and the records that the books of his company share. */
export interface Person {
  user: User
  company: Book
}

/** Returns the MD5 digest of a password. The app signs in with this digest; the service stores a salted hash of it. */
export const digest = (plain: string) => createHash('md5').update(plain, 'utf8').digest('hex')

/** Stores a password, given as its `digest`. */
export const setPassword = (db: Db, userId: number, digest: string) =>
  void sql(db, 'insert or replace into passwords values (?, ?)').run(userId, hashSecret(digest))

/**
 * Returns whether a user's password is right. After several wrong passwords, throws a refusal for up to a minute, even if
 * the password is right.
 * - `userId`: 0 if no user has the login name that was entered
 * - `digest`: the MD5 digest of the entered password
 * - `loginName`: the entered login name. Needed only at a sign-in, to count failed attempts with unknown names.
 */
export const verifyPassword = (db: Db, userId: number, digest: string, loginName = '') =>
  verifySecret(
    digest,
    sql(db, 'select hash from passwords where user_id = ?').pluck().get(userId) as string | undefined,
    loginName,
  )

const hashSessionKey = (key: string) => createHash('sha256').update(key).digest('hex')

/** Signs a user in, and returns the session key. Requests contain this key as `encryptKey`. */
export function createSession(db: Db, userId: number, now: string): string {
  const key = randomBytes(16).toString('hex')
  sql(db, 'insert into sessions values (?, ?, ?)').run(hashSessionKey(key), userId, now)
  return key
}

/** Signs a user out on all devices, except for the session with the key `exceptKey`. */
export const endSessions = (db: Db, userId: number, exceptKey = '') =>
  void sql(db, 'delete from sessions where user_id = ? and hash <> ?').run(userId, hashSessionKey(exceptKey))

/** Returns whether a session is valid, and stores on which day it was used. It ends after half a year without use. */
function useSession(db: Db, userId: string | undefined, key = '', now: string): boolean {
  const session = { hash: hashSessionKey(key), user: Number(userId) || 0, today: now.slice(0, 10) }
  sql(
    db,
    `update sessions set last_used = @today
     where hash = @hash and last_used < @today and last_used > date(@today, '-6 months')`,
  ).run(session)
  const find = 'select 1 from sessions where hash = @hash and user_id = @user and last_used >= @today'
  return !!sql(db, find).get(session)
}

/** Returns a user with his effective rights: those of his role, if the company manages rights by role. */
function getUserWithRights(companyRecords: Book, id: number): User {
  const found = companyRecords.get(user, id)
  const { db, actor } = companyRecords
  const { user_manage_mode } = new Book(db, companiesBookId, actor).get(company, companyRecords.id)
  if (user_manage_mode === rightsModes.perUser || isAdministrator(found)) return found
  const rights = sql(
    db,
    `select fields ->> ${jsonPath(role, 'rights')} from records where id = ? and kind = 'role'`,
  )
    .pluck()
    .get(found.role_id) as string | undefined
  return { ...found, rights: JSON.parse(rights ?? '{}') }
}

/**
 * Returns a user and his company, or undefined if the user doesn't exist or is deleted.
 * - `now`: the current time. It is stored with all changes that are made through `company`.
 */
export function personById(db: Db, id: number, now: string): Person | undefined {
  const query = "select book from records where id = ? and kind = 'user' and deleted = 0"
  const companyId = sql(db, query).pluck().get(id) as number | undefined
  if (companyId === undefined) return
  // The user's name is in his record, so the company has to be opened without it first.
  const found = getUserWithRights(new Book(db, companyId, { user: { id, name: '' }, now }), id)
  const name = found.real_name || found.user_name
  return { user: found, company: new Book(db, companyId, { user: { id, name }, now }) }
}

/** Returns the users whose login names differ from `name` at most in case, spaces, dashes or a country code. */
const findSimilarNames = (db: Db, name: string) =>
  sql(
    db,
    `select id, fields ->> ${jsonPath(user, 'user_name')} as name from records
     where kind = 'user' and deleted = 0 and normalizePhoneOrName(fields ->> ${jsonPath(user, 'user_name')}) = ?`,
  ).all(normalizePhoneOrName(name)) as { id: number; name: string }[]

/**
 * Returns whether a user already has this login name, or a similar one. Phone keyboards change the case and add spaces, so
 * similar names can't belong to two users.
 */
export const isLoginNameTaken = (db: Db, name: string) => findSimilarNames(db, name).length > 0

/**
 * Returns the user with this login name, or undefined. Case, spaces, dashes and country code may differ. If several users
 * match equally well, returns undefined.
 */
export function personByName(db: Db, name: string, now: string): Person | undefined {
  const similar = findSimilarNames(db, name)
  const onlyOne = (users: typeof similar) => (users.length === 1 ? users[0] : undefined)
  const found =
    similar.find((each) => each.name === name) ??
    similar.find((each) => each.name === name.trim()) ??
    onlyOne(similar.filter((each) => normalizeSpelling(each.name) === normalizeSpelling(name))) ??
    onlyOne(similar)
  return found && personById(db, found.id, now)
}

/** Refuses a user who was disabled by the administrator. Every way to sign in or to prove an identity has to call this. */
export function requireActiveUser({ user }: Person): void {
  if (user.is_lock === 1) refuse('该账号已停用,请联系管理员')
}

/**
 * Returns the user of a session, and his company. Throws a refusal if the session is invalid or the user is disabled.
 * - `now`: the current time. It is stored with all changes that are made through `company`.
 */
export function authenticate(
  db: Db,
  userId: string | undefined,
  sessionKey: string | undefined,
  now: string,
): Person {
  const person = useSession(db, userId, sessionKey, now) ? personById(db, Number(userId), now) : undefined
  if (!person) refuse('登录已失效,请重新登录')
  requireActiveUser(person)
  return person
}

export const rightsInBook = (user: User, bookId: number): Rights =>
  isAdministrator(user) ? allRights : (user.rights[bookId] ?? {})

/** Returns the account books that a user may open. */
export const accessibleBooks = ({ user, company }: Person) =>
  company
    .all(accountBook, { order: 'id' })
    .filter((book) => isAdministrator(user) || user.rights[book.id] !== undefined)

/**
 * Returns the account book with the id `bookId`. Throws a refusal if the user may not open this book. Without `bookId`,
 * returns the book that he opened last, or another one if he may no longer open that book.
 */
export function selectBook(
  person: Person,
  bookId?: number | string,
): StoredRecord<(typeof accountBook)['shape']> {
  const books = accessibleBooks(person)
  const requestedId = Number(bookId) || 0
  const wantedId = requestedId || person.user.book_id
  const fallback = requestedId ? undefined : books[0]
  return (
    books.find(({ id }) => id === wantedId) ??
    fallback ??
    refuse(books.length ? '暂无该账本权限,请在账本管理中切换账本' : '暂无该账本权限,请联系管理员分配')
  )
}

/**
 * Returns the field `UserInfo` of a reply: the user, his account book and his rights in this book.
 * - `encryptKey`: the user's session key. `UserInfo` contains it unchanged.
 * - `book_id`: by default the book that the user opened last.
 */
export function userInfo(person: Person, encryptKey: string, book_id?: number | string) {
  const {
    user,
    company: { db, id, actor },
  } = person
  const book = selectBook(person, book_id)
  return {
    UserId: user.id,
    encryptKey,
    book_id: book.id,
    book_name: book.book_name,
    UserName: user.user_name,
    UserType: user.user_type,
    CompanyName: new Book(db, companiesBookId, actor).get(company, id).company_name,
    RoleName: user.role_name,
    RoleValueList: [rightsInBook(user, book.id)],
    secure_login_mode: secureLoginMode(user),
  }
}

function secureLoginMode({ is_command_password, is_fingerprint_password }: User): number {
  const usesCode = is_command_password === 1
  if (is_fingerprint_password === 1) return usesCode ? secureLoginModes.both : secureLoginModes.fingerprint
  return is_command_password
}
