import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Book, openDatabase, periodLock, sessions } from './'
import { fillBooks, signIn } from '../sampleData'
import { project } from '../records/masterData/projects'

test('an update of the service reports the months whose figures it changes, the locked ones first', () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'books.db')
  let db = openDatabase(file)
  onTestFinished(() => void db.close())
  fillBooks(db, '2026-03-15')
  const { user, company } = sessions.personByName(db, signIn.administrator.name, '2026-03-15')!
  const own = new Book(db, user.book_id, company.actor)
  const { id: project_id } = own.first(project, { status: 2 })! // its bills are from December
  own.save(periodLock, { type: 2, project_id })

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
  const expenses = "update effects set amount = amount - 1 where ledger = 'account' and flow > 0"
  const [first, second] = reportAfter(expenses)
  expect(first).toContain('2025-12 in the book 默认账本, though it is locked')
  expect(second).not.toContain('locked')
  expect(reportAfter('')).toEqual([])
  expect(reportAfter("update effects set amount = amount - 1 where date like '2026-02-%'")).toEqual([
    'This version of the service calculates other figures for 2026-02 in the book 默认账本.',
  ])
  const many = reportAfter('update records set amount = amount - 1 where amount > 0')
  expect(many).toHaveLength(6)
  expect(many[5]).toMatch(/\d more months/)
})
