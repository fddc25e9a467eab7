import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Book, type Db, user } from '.'
import { openFile } from './identity'
import { bringInSaves } from './lastSaves'

let folder: string
let file: string
beforeEach(() => {
  vi.useFakeTimers()
  folder = mkdtempSync(join(tmpdir(), 'books-'))
  file = join(folder, 'books.db')
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

const enter = (db: Db, user_name: string) =>
  void new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' }).save(user, { user_name })
const names = (db: Db) => db.prepare("select fields ->> '$.user_name' from records order by id").pluck().all()
const replaced = () => {
  throw new Error('replaced')
}

/** A service that has the books open. */
function serve() {
  const db = openFile(file, (db) => enter(db, '林青'))
  onTestFinished(() => void db.close())
  return { db, close: bringInSaves(db, replaced) }
}

/** A folder of books, with what lies in this one by now. */
function lay(place: string, books?: string, saves?: string) {
  const path = join(folder, place, 'books.db')
  mkdirSync(join(folder, place))
  if (books) copyFileSync(join(folder, books), path)
  if (saves) copyFileSync(join(folder, saves), `${path}-wal`)
  return path
}

test('what a crash has left opens with all saves; a copy in its place is neither mixed with them nor undone', () => {
  serve().close()
  copyFileSync(file, join(folder, 'copy.db'))
  const { db } = serve()
  enter(db, '周禾')
  copyFileSync(file, join(folder, 'early.db')) // lacks what was saved last

  const saves = 'books.db-wal'
  const open = (path: string) => {
    const db = openFile(path, (db) => enter(db, '新'))
    const found = names(db)
    db.close()
    return found
  }
  const refused = (path: string, why: string) => {
    const kept = () => readdirSync(dirname(path)).map((name) => readFileSync(join(dirname(path), name)))
    const before = kept()
    expect(() => open(path)).toThrow(why)
    expect(kept()).toEqual(before)
  }
  expect(open(lay('crashed', 'books.db', saves))).toEqual(['林青', '周禾'])
  refused(lay('copy', 'copy.db', saves), 'was put in the place of other books')
  refused(lay('missing', undefined, saves), 'is missing')

  // At rest all is in the file itself: a copy takes its place without a word, and loses nothing.
  vi.advanceTimersByTime(70_000)
  expect(open(lay('whole', 'books.db'))).toEqual(['林青', '周禾'])
  expect(open(lay('whole copy', 'copy.db', saves))).toEqual(['林青'])
  expect(open(lay('gone', undefined, saves))).toEqual(['新'])
  enter(db, '苏禾')
  refused(lay('early copy', 'early.db', saves), 'was put in the place of other books')
  expect(open(lay('crashed again', 'books.db', saves))).toEqual(['林青', '周禾', '苏禾'])
})

test('a service whose file was replaced leaves the new one alone', () => {
  serve().close()
  copyFileSync(file, join(folder, 'copy.db'))
  const { db, close } = serve()
  enter(db, '周禾')
  renameSync(join(folder, 'copy.db'), file)
  const before = readFileSync(file)
  expect(() => vi.advanceTimersByTime(70_000)).toThrow('replaced')
  expect(close).toThrow('replaced')
  expect(readFileSync(file)).toEqual(before)
})

test('whoever only reads holds up no saves', () => {
  const { db } = serve()
  enter(db, '周禾')
  db.exec('create temp table seen (one)')
  for (let look = 0; look < 20; look++) {
    db.exec('insert into seen values (1)')
    vi.advanceTimersByTime(5000)
  }
  copyFileSync(file, join(folder, 'copy.db'))
  const copy = new Database(join(folder, 'copy.db'))
  expect(names(copy)).toEqual(['林青', '周禾'])
  copy.close()
})

test.each([
  ['with larger pages', 'pragma page_size = 8192'],
  ['compacted while they are served', ''],
])('books that another program has written anew are served on: %s', (_, before) => {
  serve().close()
  const other = new Database(file)
  other.exec('pragma journal_mode = delete')
  if (before) other.exec(`${before}; vacuum`)
  const { db } = serve()
  enter(db, '周禾')
  if (!before) {
    db.exec('create table gone (one); insert into gone values (zeroblob(90000)); drop table gone')
    other.exec('vacuum')
  }
  other.close()
  for (const name of ['苏禾', '林禾']) {
    vi.advanceTimersByTime(70_000)
    enter(db, name)
  }
  vi.advanceTimersByTime(70_000)
  expect(names(db)).toEqual(['林青', '周禾', '苏禾', '林禾'])
})
