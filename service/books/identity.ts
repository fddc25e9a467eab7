import {
  closeSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import type { Db } from './database'
import { openBooks } from './open'

/** Stands in the head of each file of books, so that it is known without being opened. */
const mark = 0x42_4f_4f_4b

/** Why a file isn't opened. It stays as it is. */
export class NoBooks extends Error {}

/** Opens the books of a file. Only where there is none they are made, and get their name once they are filled. */
export function openFile(file: string, fill: (db: Db) => void): Db {
  if (file === ':memory:') {
    const db = openBooks()
    fill(db)
    return db
  }
  if (existsSync(file)) examine(file)
  else make(file, fill)
  const db = openBooks(file)
  if (db.pragma('application_id', { simple: true }) !== mark) db.pragma(`application_id = ${mark}`)
  return db
}

function make(file: string, fill: (db: Db) => void): void {
  const made = `${file}.${process.pid}`
  const drop = (...paths: string[]) => paths.forEach((path) => rmSync(path, { force: true }))
  mkdirSync(dirname(file), { recursive: true })
  drop(made, `${file}-wal`, `${file}-shm`)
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
      `${file} can't be opened, or its folder can't be written. Allow it, or name another file in DATA.`,
  ],
  [
    /^(EISDIR|ENOTDIR|EEXIST)/,
    (file) => `${file} is no place for a file of books. Name another one in DATA.`,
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
  return `${file} is damaged. ${restore}, and delete the ${file}-wal beside it.`
}

function examine(file: string): void {
  const head = headOf(file)
  const marked = head.length === 100 && head.readInt32BE(68) === mark
  const found = marked ? 'books' : head.length ? lookInto(file) : 'nothing'
  if (found === 'nothing')
    throw new NoBooks(`${file} is empty. ${restore}, or delete it to start with an example.`)
  if (found === 'something else')
    throw new NoBooks(`${file} is no file of books. It was left as it is: name another one in DATA.`)
  const whole = ask(file, (db) => db.pragma('quick_check(1)', { simple: true }) === 'ok')
  if (!whole) throw new NoBooks(damaged(file))
}

function headOf(file: string): Buffer {
  const head = Buffer.alloc(100)
  const handle = openSync(file, 'r')
  try {
    return head.subarray(0, readSync(handle, head, 0, 100, 0))
  } finally {
    closeSync(handle)
  }
}

/** What a file without our mark holds: books from before there was one, or anything. Looking into it may change it. */
function lookInto(file: string) {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  const copy = join(folder, 'copy')
  try {
    for (const end of ['', '-wal']) if (existsSync(file + end)) copyFileSync(file + end, copy + end)
    return (
      ask(copy, (db) => {
        const tables = db.prepare("select name from sqlite_schema where type = 'table'").pluck().all()
        if (!tables.length) return 'nothing'
        if (!['records', 'effects', 'movements', 'sequence'].every((name) => tables.includes(name))) return
        return db.prepare('select 1 from records').get() ? 'books' : 'nothing'
      }) ?? 'something else'
    )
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
