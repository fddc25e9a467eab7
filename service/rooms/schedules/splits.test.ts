import { expect, test } from 'vitest'
import type { Kind } from '../../books'
import { openCompany } from '../../testing'
import { account } from '../../records/basics/accounts'
import { expenditure, income } from '../../records/money/bills'
import { counterparty } from '../../records/basics/counterparties'
import { payable, receivable } from '../../records/money/debts'

const company = openCompany()
const { book } = company
const paytype_id = book.first(account)!.id
const payee_id = book.first(counterparty)!.id

test.each<[string, Kind, string, string, object, string[]]>([
  ['SaveDivideIncome', income, 'money', '分摊', { paytype_id }, ['income_date']],
  ['SaveDivideExpenditure', expenditure, 'money', '分摊', { paytype_id }, ['expenditure_date']],
  ['SaveDivideReceivable', receivable, 'amount', '分期', { payee_id }, ['date', 'account_period']],
  ['SaveDividePayable', payable, 'amount', '分期', { payee_id }, ['date', 'account_period']],
])('%s enters all parts, to the cent, or none', (action, kind, total, word, common, dates) => {
  const before = book.total(kind, {}).count
  const days = ['2026-01-31', '2026-02-28', '2026-03-31']
  const of = (amounts: number[]) =>
    amounts.map((amount, index) => ({
      [total]: index ? `${amount}` : amount,
      ...Object.fromEntries(dates.map((name) => [name, days[index]])),
      detail: `第${index + 1}期`,
      remark: `第${index + 1}期`,
    }))
  const save = (amounts: number[]) =>
    company.ask(`FinanceService.${action}`, { ...common, [total]: '100.00', divide_list: of(amounts) })

  expect(() => save([33.33, 33.33])).toThrow(`${word}总额不相等`)
  expect(() => save([50, 0, 50])).toThrow('第2期金额为0')
  expect(book.total(kind, {}).count).toBe(before)

  save([33.33, 33.33, 33.34])
  const made = book.all(kind, { order: '-id', limit: 3 }).toReversed()
  expect(made.map((each) => each[total])).toEqual([33.33, 33.33, 33.34])
  for (const name of dates)
    expect(made.map((each) => each[name === 'account_period' ? name : 'date'])).toEqual(days)
})
