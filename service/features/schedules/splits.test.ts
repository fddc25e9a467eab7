import { expect, test } from 'vitest'
import type { Kind } from '../../core'
import { createContextForUser } from '../../context'
import { timingDetail } from '../../records/money/schedules'
import { openCompany } from '../../testing'
import { bookOccurrence } from './bookOccurrences'
import { account } from '../../records/masterData/accounts'
import { expenditure, income } from '../../records/money/bills'
import { counterparty } from '../../records/masterData/counterparties'
import { payable, receivable } from '../../records/money/debts'
import { customField } from '../../records/masterData/customFields'

const company = openCompany()
const { book } = company
const paytype_id = book.first(account)!.id
const payee_id = book.first(counterparty)!.id

test.each<[string, Kind, string, string, object, string[]]>([
  ['SaveDivideIncome', income, 'money', '分摊', { paytype_id }, ['income_date']],
  ['SaveDivideExpenditure', expenditure, 'money', '分摊', { paytype_id }, ['expenditure_date']],
  ['SaveDivideReceivable', receivable, 'amount', '分期', { payee_id }, ['date', 'account_period']],
  ['SaveDividePayable', payable, 'amount', '分期', { payee_id }, ['date', 'account_period']],
])('%s saves all parts if they add up exactly, or none', (action, kind, total, word, common, dates) => {
  const before = book.totals(kind, {}).count
  const days = ['2026-01-31', '2026-02-28', '2026-03-31']
  const toParts = (amounts: number[]) =>
    amounts.map((amount, index) => ({
      [total]: index ? `${amount}` : amount,
      ...Object.fromEntries(dates.map((name) => [name, days[index]])),
      detail: `第${index + 1}期`,
      remark: `第${index + 1}期`,
    }))
  const save = (amounts: number[]) =>
    company.ask(`FinanceService.${action}`, { ...common, [total]: '100.00', divide_list: toParts(amounts) })

  expect(() => save([33.33, 33.33])).toThrow(`${word}总额不相等`)
  expect(() => save([50, 0, 50])).toThrow('第2期金额为0')
  expect(book.totals(kind, {}).count).toBe(before)

  save([33.33, 33.33, 33.34])
  const savedRecords = book.all(kind, { order: '-id', limit: 3 }).toReversed()
  expect(savedRecords.map((record) => record[total])).toEqual([33.33, 33.33, 33.34])
  for (const name of dates)
    expect(savedRecords.map((record) => record[name === 'account_period' ? name : 'date'])).toEqual(days)
})

test('the parts of a split and the occurrences of a schedule share a value that must be unique', () => {
  const unique = { field_title: '合同号', control_type: 'single-text', is_unique: 1, is_income: 1 }
  const { id } = book.save(customField, unique as object)
  const bill = { paytype_id, money: '60.00', [`cf_${id}`]: 'A1' }
  const divide_list = [1, 2, 3].map((month) => ({ money: 20, income_date: `2026-0${month}-01` }))
  const split = () => company.ask('FinanceService.SaveDivideIncome', { ...bill, divide_list })
  split()
  expect(split).toThrow('合同号不能重复')

  const rule = {
    timing_type: 1,
    rule_mode: 1,
    frequency: 1,
    start_time: '2026-03-16',
    end_time: '2026-03-18',
  }
  const schedule = { ...bill, [`cf_${id}`]: 'B1', amount: 60, submit_type: 2, ...rule }
  const { id: timing_id } = company.ask('FinanceService.SaveTiming', schedule)
  const baseContext = { db: company.db, today: '2026-03-18', now: '2026-03-18 09:00:00', log: () => {} }
  const context = createContextForUser(company.company.actor.user.id, book, baseContext)
  for (const occurrence of book.all(timingDetail, { where: { timing_id } }))
    bookOccurrence(occurrence, context)
  expect(book.all(income, { where: { date: { from: '2026-03-16' }, money: 60 } })).toHaveLength(3)
})
