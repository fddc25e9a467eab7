import { expect, test } from 'vitest'
import { date, kind, money, openBooks } from '.'
import { select } from './query'

const bill = kind('query.bill', { date, money }, { amount: 'money' })

test('lists are added up by the index that is read fastest, whichever was made last', () => {
  const db = openBooks()
  const { text, values } = select({ id: 1, isNarrow: false }, bill, {}).totals(['money'])
  const plan = () => JSON.stringify(db.prepare(`explain query plan ${text}`).all(...values))
  expect(plan()).toContain('COVERING INDEX records_in_brief')
  const wide = db.prepare("select sql from sqlite_master where name = 'records_in_lists'").pluck().get()
  db.exec(`drop index records_in_lists; ${wide as string}`)
  expect(plan()).toContain('COVERING INDEX records_in_brief')
})
