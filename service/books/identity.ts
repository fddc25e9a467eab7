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
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import type { Db } from './database'
import { openBooks } from './open'
import { hasOthersSaves, headOf, mark } from './sign'

/** Why a file isn't opened. It stays as it is. */
export class NoBooks extends Error {}

/** Opens the books of a file. Only where there is none they are made, and get their name once they are filled. */
export function openFile(file: string, fill: (db: Db) => void): Db {
  if (file === ':memory:') {
    const db = openBooks()
    fill(db)
    return db
  }
  // The last saves lie beside the file itself, and not beside a link to it.
  if (existsSync(file)) {
    const itself = realpathSync(file)
    // An older service noted its signs beside the link: what is noted beside the file is from before.
    if (lstatSync(file).isSymbolicLink() && existsSync(`${file}-sign`))
      for (const each of [itself, file]) rmSync(`${each}-sign`, { force: true })
    file = itself
  } else if (lstatSync(file, { throwIfNoEntry: false }))
    throw new NoBooks(
      `${file} is a link to a file that isn't there: its disk may be away. Bring it back; or delete the link, to start with an example.`,
    )
  partFromOthers(file)
  if (existsSync(file)) {
    accessSync(file, constants.R_OK | constants.W_OK) // else the first lock would fail as if by the disk
    examine(file)
  } else make(file, fill)
  return openBooks(file)
}

/** Saves of other books are neither mixed into a file nor lost. */
function partFromOthers(file: string): void {
  if (!hasOthersSaves(file)) return
  throw new NoBooks(
    existsSync(file)
      ? ofOthers(file)
      : `${file} is missing, but ${file}-wal still holds its last saves. Put it back; or move that file to another folder, to start without them.`,
  )
}

const ofOthers = (file: string) =>
  `${file} was put in the place of other books, and ${file}-wal still holds their last saves. To go on with this copy, move that file to another folder; to have those saves, put the former books.db back.`

function make(file: string, fill: (db: Db) => void): void {
  const made = `${file}.${process.pid}`
  const drop = (...paths: string[]) => paths.forEach((path) => rmSync(path, { force: true }))
  mkdirSync(dirname(file), { recursive: true })
  drop(made)
  let db: Db | undefined
  try {
    db = openBooks(made)
    fill(db)
    // From here on one file holds it all. Where the disk has no room for that, closing alone would tell nobody.
    db.pragma('journal_mode = delete')
    db.close()
    if (!existsSync(file)) renameSync(made, file) // else another start was quicker
  } finally {
    db?.close()
    drop(...['', '-wal', '-shm', '-journal'].map((end) => made + end))
  }
}

/** What people can mend themselves, by the codes of the faults that it causes. */
const mendable: [codes: RegExp, why: (file: string) => string][] = [
  [
    /^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)/,
    (file) => `The disk is full: there is no room to open ${file}.`,
  ],
  [
    /^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/,
    (file) =>
      `${file} can't be opened, or its folder can't be written: they may be another user's. Allow it, or name another file in DATA.`,
  ],
  [
    /^(EISDIR|ENOTDIR|EEXIST)/,
    (file) => `${file} is no place for a file of books. Name another one in DATA.`,
  ],
  [
    /^ENOENT/,
    (file) =>
      `The folder of ${file}, or files in it, is a link to one that isn't there: its disk may be away. Bring it back.`,
  ],
  [
    /^SQLITE_BUSY/,
    (file) => `Another program uses ${file}, such as an older version of this service. End it first.`,
  ],
  [/^SQLITE_(CORRUPT|NOTADB)/, damaged],
  [/^(EIO|SQLITE_IOERR)/, (file) => `The disk fails, or is full: ${file} can't be read and written.`],
]

/** Why the books of a file can't be opened, in a sentence; nothing where the fault is our own. */
export function whyClosed(error: unknown, file: string): string | undefined {
  if (error instanceof NoBooks) return error.message
  const { code = '' } = error as { code?: string }
  return mendable.find(([codes]) => codes.test(code))?.[1](file)
}

const restore = 'Put a copy of your books in its place'
function damaged(file: string): string {
  const saves = existsSync(`${file}-wal`) ? `, and move the ${file}-wal beside it to another folder` : ''
  return `${file} is damaged. ${restore}${saves}.`
}

function examine(file: string): void {
  const head = headOf(file)
  const marked = head.length === 100 && head.readInt16BE(68) === mark
  const found = marked ? 'books' : head.length ? lookInto(file) : 'nothing'
  if (found === 'nothing')
    throw new NoBooks(`${file} is empty. ${restore}, or delete it to start with an example.`)
  if (found === 'something else')
    throw new NoBooks(`${file} is no file of books. It was left as it is: name another one in DATA.`)
  const isWhole = (db: Db) => db.pragma('quick_check(1)', { simple: true }) === 'ok'
  if (ask(file, isWhole)) return
  throw new NoBooks(inCopy(file, [''], isWhole) ? ofOthers(file) : damaged(file))
}

/** What a file without our mark holds: books from before there was one, or anything. */
function lookInto(file: string) {
  const found = inCopy(file, ['', '-wal'], (db) => {
    const tables = db.prepare("select name from sqlite_schema where type = 'table'").pluck().all()
    if (!tables.length) return 'nothing'
    if (!['records', 'effects', 'movements', 'sequence'].every((name) => tables.includes(name))) return
    return db.prepare('select 1 from records').get() ? 'books' : 'nothing'
  })
  return found ?? 'something else'
}

/** Asks a copy of a file, with or without what lies beside it: looking into the file itself may change it. */
function inCopy<T>(file: string, ends: string[], question: (db: Db) => T): T | undefined {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  const copy = join(folder, 'copy')
  try {
    for (const end of ends) if (existsSync(file + end)) copyFileSync(file + end, copy + end)
    return ask(copy, question)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Asks a file that may be anything. What can't be read as a database gives no answer. */
function ask<T>(file: string, question: (db: Db) => T): T | undefined {
  let db: Db | undefined
  try {
    db = new Database(file, { readonly: true })
    return question(db)
  } catch (error) {
    if (/^SQLITE_(ERROR|NOTADB|CORRUPT)/.test((error as { code?: string }).code ?? '')) return undefined
    throw error
  } finally {
    db?.close()
  }
}
