import { spawnSync } from 'node:child_process'
import {
  copyFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Book, type Db, user } from './'
import { openDatabaseFile } from './databaseFile'
import { guardDatabaseFile } from './walGuard'

const addUser = (db: Db, user_name: string) =>
  void new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' }).save(user, { user_name })
const names = (db: Db) => db.prepare("select fields ->> '$.user_name' from records order by id").pluck().all()
const onReplaced = () => {
  throw new Error('replaced')
}
/** Opens and guards a database file. With a `maxWalSize` of 0 each check makes a checkpoint if there are changes. */
function serve(file: string, maxWalSize?: number) {
  const db = openDatabaseFile(file, (empty) => addUser(empty, '林青'))
  onTestFinished(() => void db.close())
  return { db, close: guardDatabaseFile(db, onReplaced, { maxWalSize }) }
}

let folder: string
let file: string
/** Copies the data folder. With `backup`, that file replaces the database in the copy. Returns the path of the database. */
function copyFolder(name: string, backup?: string) {
  cpSync(dirname(file), join(folder, name), { recursive: true })
  const books = join(folder, name, 'books.db')
  if (backup) copyFileSync(join(folder, backup), books)
  return books
}
beforeEach(() => {
  vi.useFakeTimers()
  folder = mkdtempSync(join(tmpdir(), 'books-'))
  file = join(folder, 'data', 'books.db')
  return () => {
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  }
})

test('after a crash, the database opens with all changes, and a backup in its place isn’t mixed with them', () => {
  serve(file).close()
  expect(readdirSync(dirname(file))).toEqual(['books.db'])
  copyFileSync(file, join(folder, 'stopped.db'))

  vi.setSystemTime(Date.now() + 30 * 86_400_000)
  const { db } = serve(file, 0)
  addUser(db, '周禾')
  copyFileSync(file, join(folder, 'running.db'))
  vi.advanceTimersByTime(5000)
  addUser(db, '陆远')
  const after = serve(copyFolder('crashed'))
  expect(names(after.db)).toEqual(['林青', '周禾', '陆远'])
  after.close()

  const restored = copyFolder('restored', 'stopped.db')
  const missing = copyFolder('missing')
  rmSync(missing)
  for (const [books, message] of [
    [restored, "don't belong together"],
    [copyFolder('of the same day', 'running.db'), "don't belong together"],
    [missing, 'is missing'],
  ] as const) {
    const readFiles = () =>
      readdirSync(dirname(books)).map((name) => readFileSync(join(dirname(books), name), 'latin1'))
    const before = readFiles()
    expect(() => serve(books)).toThrow(message)
    expect(readFiles()).toEqual(before)
  }
  // The backup can be used without the log. The log still doesn't belong to it after that.
  renameSync(`${restored}-wal`, join(folder, 'newest-wal'))
  const copy = serve(restored)
  expect(names(copy.db)).toEqual(['林青'])
  copy.close()
  renameSync(join(folder, 'newest-wal'), `${restored}-wal`)
  expect(() => serve(restored)).toThrow("don't belong together")
})

test('of the folders that were copied during a checkpoint, the complete ones open with all changes', () => {
  const { db } = serve(file, 0)
  addUser(db, '周禾')
  const before = copyFolder('before')
  addUser(db, '陆远')
  vi.advanceTimersByTime(5000)
  const withoutFile = copyFolder('the file was copied before', 'before/books.db')
  copyFileSync(file, before)
  expect(() => serve(withoutFile)).toThrow('the copy is incomplete')
  const complete = serve(before)
  expect(names(complete.db)).toEqual(['林青', '周禾', '陆远'])
  complete.close()
})

test('notices that the file was replaced or moved, but accepts other processes that read and serve it', () => {
  serve(file).close()
  copyFolder('stopped')
  const check = () => vi.advanceTimersByTime(5000)
  const { db } = serve(file, 0)
  addUser(db, '周禾')
  copyFolder('running')

  // A reader only delays the checkpoint.
  const reader = new Database(file)
  const reading = reader.prepare('select * from records').iterate()
  reading.next()
  const second = serve(file, 0)
  addUser(second.db, '陆远')
  check()
  reading.return!()
  reader.close()
  check()
  second.close()
  addUser(db, '沈安')
  check()

  const data = dirname(file)
  renameSync(data, join(folder, 'away'))
  expect(check).toThrow('replaced')
  for (const other of ['stopped', 'running']) {
    cpSync(join(folder, other), data, { recursive: true })
    expect(check, other).toThrow('replaced')
    rmSync(data, { recursive: true })
  }
  renameSync(join(folder, 'away'), data)
  check()
  expect(names(db)).toEqual(['林青', '周禾', '陆远', '沈安'])
  copyFileSync(join(folder, 'stopped', 'books.db'), file)
  expect(check).toThrow('replaced')
})

test.each(['file', 'link'])(
  'an hour after the last change, a copy of the file alone is complete: opened by a %s',
  (kind) => {
    const link = join(folder, 'link.db')
    serve(file).close()
    symlinkSync(file, link)
    const { db } = serve(kind === 'link' ? link : file)
    addUser(db, '周禾')
    vi.advanceTimersByTime(3_700_000)
    copyFileSync(file, join(folder, 'night.db'))
    const copy = new Database(join(folder, 'night.db'))
    expect(names(copy)).toEqual(['林青', '周禾'])
    copy.close()
  },
)

test('a backup contains all changes and files while the service runs, and replaces no other one', () => {
  const { db } = serve(file)
  addUser(db, '周禾')
  mkdirSync(join(dirname(file), 'files'))
  writeFileSync(join(dirname(file), 'files', '0a1b.png'), '')
  const target = join(folder, 'backup')
  const backUp = () =>
    spawnSync(process.execPath, ['scripts/backup.mjs', target], { env: { ...process.env, DATA: file } })
  expect(`${backUp().stdout}`).toContain(target)
  expect(readdirSync(target, { recursive: true })).toEqual(['books.db', 'files', 'files/0a1b.png'])
  const copy = serve(join(target, 'books.db'))
  expect(names(copy.db)).toEqual(['林青', '周禾'])
  copy.close()
  expect(`${backUp().stderr}`).toContain('exists already')
  // After a crash, the log contains later changes than the backup.
  addUser(db, '陆远')
  expect(() => serve(copyFolder('crashed', 'backup/books.db'))).toThrow("don't belong together")
})
