import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { type Db, skipUsedIds } from './database'
import { codeVersion, copyDatabase, openDatabase } from './openDatabase'
import { compareWithWal, hasBooksMark } from './walGuard'

/**
 * Thrown if a database file can't be opened safely. The message tells the user why and what to do; the file is unchanged.
 */
export class DatabaseFileError extends Error {}

/**
 * Opens the database file of the service. If there is no file, creates one and calls `fill` to add the first records.
 *
 * Throws a `DatabaseFileError` if the file can't be used safely, for example if it's damaged. Other problems, such as a
 * missing permission, throw the error of Node.js or SQLite. Pass any of these errors to `explainOpenError` to get a message
 * for the user.
 */
export function openDatabaseFile(file: string, fill: (db: Db) => void): Db {
  if (file === ':memory:') {
    const db = openDatabase()
    fill(db)
    return db
  }
  const realFile = followLink(file)
  checkWal(realFile)
  if (existsSync(realFile)) {
    accessSync(realFile, constants.R_OK | constants.W_OK) // SQLite would report missing permissions as a disk error
    checkDatabaseFile(realFile)
  } else createDatabaseFile(realFile, fill)
  const db = openDatabase(realFile)
  skipUsedIds(db)
  return db
}

/** Returns the real path of a file, because SQLite keeps the write-ahead log there, not beside a link. */
function followLink(file: string): string {
  if (existsSync(file)) return realpathSync(file)
  const isBrokenLink = !!lstatSync(file, { throwIfNoEntry: false })
  if (isBrokenLink)
    throw new DatabaseFileError(
      `${file} is a link to a file that doesn't exist. Connect the disk that contains the file. Or delete the link to start with an example company.`,
    )
  return file
}

/**
 * Throws a `DatabaseFileError` if the write-ahead log doesn't continue the file. Moves a log away whose changes the file already
 * contains.
 */
function checkWal(file: string): void {
  const wal = `${file}-wal`
  if (!existsSync(file)) {
    if (!statSync(wal, { throwIfNoEntry: false })?.size) return
    throw new DatabaseFileError(
      `${file} is missing, but ${wal} still contains its latest changes. Put ${file} back. Or move ${wal} to another folder to start without them.`,
    )
  }
  const state = compareWithWal(file)
  if (state === 'foreign') throw new DatabaseFileError(describeForeignWal(file))
  if (state === 'newer') renameSync(wal, `${wal}-old`)
}

const describeForeignWal = (file: string) =>
  `${file} and ${file}-wal don't belong together. If the folder was copied while the service was running, the copy is incomplete: use another one. If ${file} was replaced by a backup, move ${file}-wal to another folder. To keep the changes in it, put the previous file back.`

function createDatabaseFile(file: string, fill: (db: Db) => void): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 }) // hidden from other accounts of this machine
  const db = openDatabase()
  fill(db)
  db.pragma(`user_version = ${codeVersion}`)
  copyDatabase(db, file)
  db.close()
}

/** Errors that users can fix themselves, by the codes of Node.js and SQLite. */
const knownErrors: [codes: RegExp, describe: (file: string) => string][] = [
  [
    /^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)/,
    (file) => `Can't open ${file}: the disk is full. Free some space and start again.`,
  ],
  [
    /^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/,
    (file) =>
      `No permission to write ${file} and its folder. They may belong to another user. Change the permissions, or set DATA to another file.`,
  ],
  [
    /^(EISDIR|ENOTDIR|EEXIST)/,
    (file) =>
      `${file} can't be the database file: it is a folder, or its folder is a file. Set DATA to another file.`,
  ],
  [
    /^ENOENT/,
    (file) =>
      `The folder of ${file}, or a file in it, is a link to something that doesn't exist. Connect the disk that contains it.`,
  ],
  [
    /^SQLITE_BUSY/,
    (file) => `Another program is using ${file}, such as another version of this service. Stop it first.`,
  ],
  [/^SQLITE_(CORRUPT|NOTADB)/, describeDamage],
  [
    /^(EIO|SQLITE_IOERR)/,
    (file) => `Can't read and write ${file}: check whether its disk is full or defective.`,
  ],
]

/**
 * Returns a message that says why the database file can't be opened, and what to do. Returns undefined for an unexpected
 * error.
 */
export function explainOpenError(error: unknown, file: string): string | undefined {
  if (error instanceof DatabaseFileError) return error.message
  const { code = '' } = error as { code?: string }
  return knownErrors.find(([codes]) => codes.test(code))?.[1](file)
}

const restoreHint = 'Replace it with a backup'
function describeDamage(file: string): string {
  const wal = existsSync(`${file}-wal`) ? `, and move ${file}-wal to another folder` : ''
  return `${file} is damaged. ${restoreHint}${wal}.`
}

/** Throws a `DatabaseFileError` unless the file is a complete database of this service. */
function checkDatabaseFile(file: string): void {
  const isEmpty = !statSync(file).size
  const content = isEmpty ? 'nothing' : hasBooksMark(file) ? 'books' : detectContentByTables(file)
  if (content === 'nothing')
    throw new DatabaseFileError(
      `${file} is empty. ${restoreHint}, or delete it to start with an example company.`,
    )
  if (content === 'something else')
    throw new DatabaseFileError(
      `${file} isn't a database of this service, and was left unchanged. Set DATA to another file.`,
    )
  const isIntact = (db: Db) => db.pragma('quick_check(1)', { simple: true }) === 'ok'
  if (queryFile(file, isIntact)) return
  // If the file is intact without its write-ahead log, the log belongs to another file.
  const isWalForeign = queryCopy(file, isIntact)
  throw new DatabaseFileError(isWalForeign ? describeForeignWal(file) : describeDamage(file))
}

/** Returns what a file without our mark contains. A database has none if it was never served, or restored from a dump. */
function detectContentByTables(file: string) {
  const content = queryCopyWithWal(file, (db) => {
    const tables = db.prepare("select name from sqlite_schema where type = 'table'").pluck().all()
    if (!tables.length) return 'nothing'
    if (!['records', 'effects', 'movements', 'sequence'].every((name) => tables.includes(name))) return
    return db.prepare('select 1 from records').get() ? 'books' : 'nothing'
  })
  return content ?? 'something else'
}

/** Queries a temporary copy of a file, because opening the file itself may change it. Ignores the write-ahead log. */
const queryCopy = <T>(file: string, query: (db: Db) => T) => queryCopies(file, [''], query)
const queryCopyWithWal = <T>(file: string, query: (db: Db) => T) => queryCopies(file, ['', '-wal'], query)
function queryCopies<T>(file: string, suffixes: string[], query: (db: Db) => T): T | undefined {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  const copy = join(folder, 'copy')
  try {
    for (const suffix of suffixes) if (existsSync(file + suffix)) copyFileSync(file + suffix, copy + suffix)
    return queryFile(copy, query)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Queries a file of unknown content. Returns nothing if it is no database, or a damaged one. */
function queryFile<T>(file: string, query: (db: Db) => T): T | undefined {
  let db: Db | undefined
  try {
    db = new Database(file, { readonly: true })
    return query(db)
  } catch (error) {
    if (/^SQLITE_(ERROR|NOTADB|CORRUPT)/.test((error as { code?: string }).code ?? '')) return undefined
    throw error
  } finally {
    db?.close()
  }
}
