import {
  copyFileSync,
  cpSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Book, type Db, user } from '.'
import { openFile } from './identity'
import { tend } from './sign'

const enter = (db: Db, user_name: string) =>
  void new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' }).save(user, { user_name })
const names = (db: Db) => db.prepare("select fields ->> '$.user_name' from records order by id").pluck().all()
const replaced = () => {
  throw new Error('replaced')
}
/** Serves the books of a file; with `much` 0 each look brings in what was saved since the last one. */
function serve(file: string, much?: number) {
  const db = openFile(file, (empty) => enter(empty, '林青'))
  onTestFinished(() => void db.close())
  return { db, close: tend(db, replaced, much) }
}

let folder: string
let file: string
/** The folder of the books under another name, as it is or with another file in the place of its books. */
function copied(name: string, copy?: string) {
  cpSync(dirname(file), join(folder, name), { recursive: true })
  const books = join(folder, name, 'books.db')
  if (copy) copyFileSync(join(folder, copy), books)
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

test('what a crash has left opens with all saves; a copy in its place is neither mixed with them nor undone', () => {
  serve(file).close()
  expect(readdirSync(dirname(file))).toEqual(['books.db'])
  copyFileSync(file, join(folder, 'stopped.db'))

  const { db } = serve(file, 0)
  enter(db, '周禾')
  copyFileSync(file, join(folder, 'running.db'))
  vi.advanceTimersByTime(5000)
  enter(db, '陆远')
  const after = serve(copied('crashed'))
  expect(names(after.db)).toEqual(['林青', '周禾', '陆远'])
  after.close()

  const restored = copied('restored', 'stopped.db')
  const missing = copied('missing')
  rmSync(missing)
  for (const [books, why] of [
    [restored, 'was put in the place of other books'],
    [copied('of the same day', 'running.db'), 'was put in the place of other books'],
    [missing, 'is missing'],
  ] as const) {
    const kept = () =>
      readdirSync(dirname(books)).map((name) => readFileSync(join(dirname(books), name), 'latin1'))
    const before = kept()
    expect(() => serve(books)).toThrow(why)
    expect(kept()).toEqual(before)
  }
  rmSync(`${restored}-wal`)
  const copy = serve(restored)
  expect(names(copy.db)).toEqual(['林青'])
  copy.close()
})

test('a service notices that its books were exchanged or taken away, and stays while others read and serve them', () => {
  serve(file).close()
  copied('stopped')
  const look = () => vi.advanceTimersByTime(5000)
  const { db } = serve(file, 0)
  enter(db, '周禾')
  copied('running')

  // Nobody waits for somebody who reads: it is brought in later.
  const reader = new Database(file)
  const reading = reader.prepare('select * from records').iterate()
  reading.next()
  const second = serve(file, 0)
  enter(second.db, '陆远')
  look()
  reading.return!()
  reader.close()
  look()
  second.close()
  enter(db, '沈安')
  look()

  const data = dirname(file)
  renameSync(data, join(folder, 'away'))
  expect(look).toThrow('replaced')
  for (const other of ['stopped', 'running']) {
    cpSync(join(folder, other), data, { recursive: true })
    expect(look, other).toThrow('replaced')
    rmSync(data, { recursive: true })
  }
  renameSync(join(folder, 'away'), data)
  look()
  expect(names(db)).toEqual(['林青', '周禾', '陆远', '沈安'])
  copyFileSync(join(folder, 'stopped', 'books.db'), file)
  expect(look).toThrow('replaced')
})

test.each(['file', 'link'])('a night after the last save the file alone holds all of them: a %s', (named) => {
  const link = join(folder, 'link.db')
  serve(file).close()
  symlinkSync(file, link)
  const { db } = serve(named === 'link' ? link : file)
  enter(db, '周禾')
  vi.advanceTimersByTime(3_700_000)
  copyFileSync(file, join(folder, 'night.db'))
  const copy = new Database(join(folder, 'night.db'))
  expect(names(copy)).toEqual(['林青', '周禾'])
  copy.close()
})
