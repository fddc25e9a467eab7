import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Book, openDatabase, periodLock, sessions } from './'
import { fillBooks, signIn } from '../sampleData'

test('an update of the service changes no figures of locked months, and reports the others that it changes', () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'books.db')
  let db = openDatabase(file)
  onTestFinished(() => void db.close())
  fillBooks(db, '2026-03-15')
  const { user, company } = sessions.personByName(db, signIn.administrator.name, '2026-03-15')!
  new Book(db, user.book_id, company.actor).save(periodLock, { type: 1, date: '2026-02-01' })

  /** Opens the file as after an update, with figures that an older version has left. Returns the reported lines. */
  const reportAfter = (olderFigures: string) => {
    db.exec(`${olderFigures}; pragma user_version = 0`)
    db.close()
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    db = openDatabase(file)
    const lines = log.mock.calls.map(([line]) => String(line))
    log.mockRestore()
    return lines
  }
  const accountFlow = (month: string) => {
    const query =
      "select sum(amount) from effects where book = ? and ledger = 'account' and date like ? || '%'"
    return db.prepare(query).pluck().get(user.book_id, month) as number
  }
  const [january, february] = ['2026-01', '2026-02'].map(accountFlow)
  const copy = `The former figures are in ${file}-before-update.`
  expect(
    reportAfter(
      `update effects set amount = amount - 1 where ledger = 'account' and date like '2026-0%' and book = ${user.book_id}`,
    ),
  ).toEqual([
    'This version of the service calculates other figures for the book 默认账本 in 2026-02,2026-03.',
    copy,
  ])
  expect(accountFlow('2026-01')).toBeLessThan(january!)
  expect(accountFlow('2026-02')).toBe(february)
  // A renamed ledger also contains the records in locked months.
  expect(reportAfter("update effects set ledger = 'money' where ledger = 'account'")).toEqual([])
  expect(accountFlow('2026-01')).toBe(january)
  expect(reportAfter('update records set amount = amount - 1 where amount > 0')).toContain(copy)
})
