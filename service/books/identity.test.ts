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
import { afterEach, expect, test } from 'vitest'
import { Book, type Db, user } from '.'
import { openFile, whyClosed } from './identity'
import { tend } from './sign'

const folder = mkdtempSync(join(tmpdir(), 'books-'))
const file = join(folder, 'books.db')
afterEach(() => readdirSync(folder).forEach((name) => rmSync(join(folder, name))))

const fill = (db: Db) =>
  void new Book(db, 1, { user: { id: 0, name: '' }, now: '2026-03-15' }).save(user, { user_name: '林青' })
const names = (db: Db) => db.prepare("select fields ->> '$.user_name' from records").pluck().all()

test('books are made only where there are none, and whole', () => {
  expect(() =>
    openFile(file, (db) => {
      fill(db)
      throw new Error('ended')
    }),
  ).toThrow('ended')
  const db = openFile(file, fill)
  expect(names(db)).toEqual(['林青'])
  db.pragma('application_id = 0') // as older ones are
  db.close()
  const again = openFile(file, fill)
  expect(names(again)).toEqual(['林青'])
  again.close()
})

test('no books are made in the place of a link to a disk that is away', () => {
  symlinkSync(join(folder, 'away', 'books.db'), file)
  expect(() => openFile(file, fill)).toThrow('its disk may be away')
  expect(readdirSync(folder)).toEqual(['books.db'])
})

test('a disk that fills while books are made is told in a sentence, and nothing half made stays', () => {
  const why = (place: string, full = false) => {
    try {
      openFile(place, (db) => {
        if (full) db.pragma(`max_page_count = ${db.pragma('page_count', { simple: true })}`)
        for (let n = 0; n < 99; n++) db.prepare('insert into passwords values (?, ?)').run(n, '-'.repeat(999))
      }).close()
    } catch (error) {
      return whyClosed(error, place)
    }
  }
  expect(why(file, true)).toContain('The disk is full')
  expect(readdirSync(folder)).toEqual([])
  expect(why(folder)).toContain('is no place for a file of books')
  symlinkSync(join(folder, 'away'), join(folder, 'data'))
  expect(why(join(folder, 'data', 'books.db'))).toContain('its disk may be away')
  rmSync(join(folder, 'data'))
  // What can't be brought into one file, here for another reader, is no file of books.
  let reader: Db | undefined
  expect(() =>
    openFile(file, (db) => {
      fill(db)
      reader = new Database(db.name)
      names(reader)
    }),
  ).toThrow('locked')
  reader!.close()
  expect(readdirSync(folder)).toEqual([])
  expect(why(file)).toBe(undefined)
  expect(readdirSync(folder)).toEqual(['books.db'])
})

test('what is no whole file of books is told apart and stays as it was', () => {
  tend(openFile(file, fill), () => expect.unreachable())()
  const good = join(folder, 'good.db')
  copyFileSync(file, good)
  const cases: [told: string, make: () => void][] = [
    ['is empty', () => writeFileSync(file, '')],
    ['is empty', () => new Database(file).exec('create table a (b); drop table a').close()],
    ['is no file of books', () => writeFileSync(file, 'The diary of a shopkeeper'.repeat(99))],
    ['is no file of books', () => new Database(file).exec('create table records (title)').close()],
    ['is damaged', () => writeFileSync(file, readFileSync(good).subarray(0, 20_000))],
    ['is damaged', () => writeFileSync(file, readFileSync(good).fill(7, 9000, 60_000))],
  ]
  for (const [told, make] of cases) {
    rmSync(file)
    make()
    const before = readFileSync(file)
    expect(() => openFile(file, fill)).toThrow(told)
    expect(readFileSync(file).equals(before), told).toBe(true)
  }
})
