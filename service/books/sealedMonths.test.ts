import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Book, openBooks, seal, sessions } from '.'
import { fillBooks, signIn } from '../company'
import { project } from '../records/basics/projects'

test('a start by new code names the sealed months that it reckons otherwise, and only these', () => {
  const folder = mkdtempSync(join(tmpdir(), 'books-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'books.db')
  let db = openBooks(file)
  onTestFinished(() => void db.close())
  fillBooks(db, '2026-03-15')
  const { user, company } = sessions.personByName(db, signIn.administrator.name, '2026-03-15')!
  const own = new Book(db, user.book_id, company.actor)
  const { id: project_id } = own.first(project, { status: 2 })! // its bills are of December
  own.save(seal, { type: 2, project_id })

  /** What is told when older code has left something else. */
  const toldOf = (older: string) => {
    db.exec(`${older}; pragma user_version = 0`)
    db.close()
    const told = vi.spyOn(console, 'error').mockImplementation(() => {})
    db = openBooks(file)
    const lines = told.mock.calls.map(([line]) => String(line))
    told.mockRestore()
    return lines
  }
  const expenses = "update effects set amount = amount - 1 where ledger = 'account' and flow > 0"
  expect(toldOf(expenses)).toEqual([expect.stringContaining('2025-12 of the book 默认账本 is sealed')])
  new Book(db, own.id, company.actor).save(seal, { type: 1, date: '2026-02-01' })
  expect(toldOf('')).toEqual([])
  expect(toldOf("update effects set amount = amount - 1 where date > '2026-02-01'")).toEqual([])
  const many = toldOf('update records set amount = amount - 1 where amount > 0')
  expect(many).toHaveLength(6)
  expect(many[5]).toMatch(/\d more sealed months/)
})
