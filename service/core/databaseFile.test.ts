import {
  copyFileSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { Book, type Db, user } from './'
import { openDatabaseFile, explainOpenError } from './databaseFile'
import { guardDatabaseFile } from './walGuard'

const folder = mkdtempSync(join(tmpdir(), 'books-'))
const file = join(folder, 'books.db')
afterEach(() => readdirSync(folder).forEach((name) => rmSync(join(folder, name))))

const fill = (db: Db) =>
  void new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' }).save(user, { user_name: '林青' })
const names = (db: Db) => db.prepare("select fields ->> '$.user_name' from records").pluck().all()

test('creates a complete database, and only if there is none', () => {
  expect(() =>
    openDatabaseFile(file, (db) => {
      fill(db)
      throw new Error('ended')
    }),
  ).toThrow('ended')
  const db = openDatabaseFile(file, fill)
  expect(names(db)).toEqual(['林青'])
  db.close()
  const again = openDatabaseFile(file, fill)
  expect(names(again)).toEqual(['林青'])
  again.close()
})

test('after a restore, records get other ids and revisions than before', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  openDatabaseFile(file, fill).close()
  const backup = join(folder, 'backup.db')
  copyFileSync(file, backup)
  /** Changes the existing user, and adds another one. */
  const saveUsers = (path: string) => {
    const db = openDatabaseFile(path, fill)
    const book = new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' })
    const { revision } = book.patch(user, book.first(user)!.id, { real_name: '林' })
    const { id } = book.save(user, { user_name: '周禾' })
    db.close()
    return { id, revision }
  }
  const before = saveUsers(file)
  vi.setSystemTime(Date.now() + 60_000)
  const after = saveUsers(backup)
  expect(after.revision).toBeGreaterThan(before.revision)
  expect(after.id).toBeGreaterThan(before.id)
})

test('creates no database in place of a link to a disconnected disk', () => {
  symlinkSync(join(folder, 'away', 'books.db'), file)
  expect(() => openDatabaseFile(file, fill)).toThrow('Connect the disk')
  expect(readdirSync(folder)).toEqual(['books.db'])
})

test('explains a full disk, and leaves no incomplete database', () => {
  const explain = (path: string, isFull = false) => {
    try {
      openDatabaseFile(path, (db) => {
        if (isFull) db.pragma(`max_page_count = ${db.pragma('page_count', { simple: true })}`)
        for (let n = 0; n < 99; n++) db.prepare('insert into passwords values (?, ?)').run(n, '-'.repeat(999))
      }).close()
    } catch (error) {
      return explainOpenError(error, path)
    }
  }
  expect(explain(file, true)).toContain('the disk is full')
  expect(readdirSync(folder)).toEqual([])
  expect(explain(folder)).toContain("can't be the database file")
  symlinkSync(join(folder, 'away'), join(folder, 'data'))
  expect(explain(join(folder, 'data', 'books.db'))).toContain('Connect the disk')
  rmSync(join(folder, 'data'))
  expect(explain(file)).toBe(undefined)
  expect(readdirSync(folder)).toEqual(['books.db'])
})

test('rejects files that are empty, foreign or damaged, and leaves them unchanged', () => {
  guardDatabaseFile(openDatabaseFile(file, fill), () => expect.unreachable())()
  const good = join(folder, 'good.db')
  copyFileSync(file, good)
  const cases: [message: string, make: () => void][] = [
    ['is empty', () => writeFileSync(file, '')],
    ['is empty', () => new Database(file).exec('create table a (b); drop table a').close()],
    ["isn't a database of this service", () => writeFileSync(file, 'The diary of a shopkeeper'.repeat(99))],
    [
      "isn't a database of this service",
      () => new Database(file).exec('create table records (title)').close(),
    ],
    ['is damaged', () => writeFileSync(file, readFileSync(good).subarray(0, 20_000))],
    ['is damaged', () => writeFileSync(file, readFileSync(good).fill(7, 9000, 60_000))],
  ]
  for (const [message, make] of cases) {
    rmSync(file)
    make()
    const before = readFileSync(file)
    expect(() => openDatabaseFile(file, fill)).toThrow(message)
    expect(readFileSync(file).equals(before), message).toBe(true)
  }
})
