import { copyFileSync, cpSync, mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Book, type Db, user } from '.'
import { openFile } from './identity'
import { close, isSame } from './sign'

const enter = (db: Db, user_name: string) =>
  void new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' }).save(user, { user_name })
const names = (db: Db) => db.prepare("select fields ->> '$.user_name' from records order by id").pluck().all()
const open = (file: string) => openFile(file, (db) => enter(db, '林青'))

test('what a crash has left opens with all saves; a copy in its place is neither mixed with them nor undone', () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'data', 'books.db')
  close(open(file))
  expect(readdirSync(dirname(file))).toEqual(['books.db'])
  copyFileSync(file, join(folder, 'copy.db'))

  const db = open(file)
  onTestFinished(() => void db.close())
  enter(db, '周禾')
  expect(isSame(file)).toBe(true)
  /** The folder as a crash leaves it, with another file in the place of its books. */
  const crashed = (name: string, copy?: string) => {
    cpSync(dirname(file), join(folder, name), { recursive: true })
    const books = join(folder, name, 'books.db')
    if (copy) copyFileSync(join(folder, copy), books)
    return books
  }
  const after = open(crashed('crashed'))
  expect(names(after)).toEqual(['林青', '周禾'])
  close(after)

  const restored = crashed('restored', 'copy.db')
  const missing = crashed('missing')
  rmSync(missing)
  for (const [books, why] of [
    [restored, 'was put in the place of other books'],
    [missing, 'is missing'],
  ] as const) {
    const kept = () => readdirSync(dirname(books)).map((name) => readFileSync(join(dirname(books), name)))
    const before = kept()
    expect(() => open(books)).toThrow(why)
    expect(kept()).toEqual(before)
  }
  rmSync(`${restored}-wal`)
  const copy = open(restored)
  expect(names(copy)).toEqual(['林青'])
  close(copy)
})
