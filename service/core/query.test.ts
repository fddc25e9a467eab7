import { expect, test } from 'vitest'
import { date, defineKind, money, openDatabase } from './'
import { buildQuery } from './query'

const bill = defineKind('query.bill', { date, money }, { amount: 'money' })

test('totals use the small index, in whatever order the indexes were created', () => {
  const db = openDatabase()
  const { text, values } = buildQuery({ id: 1, isRestricted: false }, bill, {}).totals(['money'])
  const plan = () => JSON.stringify(db.prepare(`explain query plan ${text}`).all(...values))
  expect(plan()).toContain('COVERING INDEX records_in_brief')
  const largeIndex = db.prepare("select sql from sqlite_master where name = 'records_in_lists'").pluck().get()
  db.exec(`drop index records_in_lists; ${largeIndex as string}`)
  expect(plan()).toContain('COVERING INDEX records_in_brief')
})
