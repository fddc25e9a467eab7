import { expect, test } from 'vitest'
import type { Context } from '../../actions'
import { FinanceService } from './bills'
import { Book, defineLedger, openDatabase, user } from '../../core'
import { customField } from '../../records/masterData/customFields'
import { income } from '../../records/money/bills'

// The accounts are only numbers here.
defineLedger('account')

/** Bills by the letter in their remark. Dates are days of March 2026, unless the month is given. */
function open() {
  const db = openDatabase()
  const on = (day: string) => new Book(db, 7, { user: { id: 1, name: '林青' }, now: `2026-${day} 09:00:00` })
  const book = on('03-18')
  const pieces = book.save(customField, {
    field_title: '件数',
    control_type: 'single-text',
    is_num: 1,
    is_showlist: 1,
  })
  const cf = `cf_${pieces.id}`
  const add = (detail: string, day: string, entered: string, fields: object) =>
    on(entered).save(income, { detail, date: `2026-${day}`, ...fields } as object).id
  add('a', '02-27', '03-02', { money: 100, category_id: 1, category_id2: 2, paytype_id: 5, [cf]: '3' })
  add('b', '03-01', '03-03', { money: 20.5, category_id: 3, paytype_id: 7, payee_id: 9, [cf]: '4' })
  const part = { category_id: 1, category_id2: 0, charge_amount: 0 }
  const paytype_list = [
    { ...part, paytype_id: 5, money: 30 },
    { ...part, paytype_id: 6, money: 10 },
  ]
  add('c', '03-10', '03-10', { money: 40, charge_amount: 1.2, paytype_list, is_need_invoice: 1 })
  const waiting = add('d', '03-10', '03-01', { money: -5, paytype_id: 6, project_id: 8, department_id: 4 })
  // Puts the bill into the state of one that needs approval.
  db.prepare('update records set audit_status = 1 where id = ?').run(waiting)

  const list = (fields: object = {}) =>
    FinanceService.GetIncomeList!(
      fields as Record<string, string>,
      { book, today: '2026-03-18', requireRight: () => {}, user: user.defaults } as unknown as Context,
    ) as any
  const findLetters = (fields: object) =>
    list(fields)
      .IncomeList.map(({ detail }: { detail: string }) => detail)
      .join('')
  return { list, findLetters }
}

test('filters find bills by each criterion, including the accounts of split bills', () => {
  const { findLetters } = open()
  const cases: [object, string][] = [
    [{}, 'cbad'],
    [{ sort_order: '1' }, 'cbad'],
    [{ sort_order: '3' }, 'cbad'],
    [{ sort: '2' }, 'abcd'],
    [{ pageSize: '3', pageIndex: '2' }, 'd'],
    [{ category_id: '1' }, 'ca'],
    [{ category_id: '1', category_id2: '2' }, 'a'],
    [{ paytype_id: '5' }, 'ca'],
    [{ paytype_id: '6' }, 'cd'],
    [{ paytype_id: '7' }, 'b'],
    [{ status: '1' }, 'd'],
    [{ status: '3' }, 'cba'],
    [{ status: '12' }, 'd'],
    [{ payee_id: '9' }, 'b'],
    [{ project_id: '8', department_id: '4' }, 'd'],
    [{ is_need_invoice: '0' }, 'bad'],
    [{ start_amount: '20.5', end_amount: '40' }, 'cb'],
    [{ start_amount: '', end_amount: '0' }, 'd'],
    [{ time_type: '1', start_time: '2026-02-27', end_time: '2026-03-01' }, 'ba'],
    [{ time_type: '2', start_time: '2026-03-01', end_time: '2026-03-02' }, 'ad'],
    [{ start_time: '2026-03-01', start_time1: '2026-03-03', end_time1: '2026-03-03' }, 'b'],
    [{ keyword: 'C' }, 'c'],
    [{ keyword: ' ４' }, 'b'],
  ]
  expect(cases.map(([fields]) => [fields, findLetters(fields)])).toEqual(cases)
})

test('totals include all pages of the result', () => {
  const { list } = open()
  const page = { pageSize: '1' }
  expect(list(page)).toMatchObject({
    RecordCount: 4,
    TotalMoney: '155.50',
    TotalMoney_Month: '55.50',
    TotalChargeAmount: '1.20',
    UnAuditCount: 1,
    NumberAttributeTotal: '件数合计:7',
  })
  expect(list({ ...page, start_time: '2026-02-01', end_time: '2026-03-01' })).toMatchObject({
    TotalMoney: '120.50',
    TotalMoney_Month: '20.50',
    NumberAttributeTotal: '件数合计:7',
  })
  expect(list({ payee_id: '9' }).IncomeList[0]).toMatchObject({
    income_date: '2026-03-01',
    status_cn: '已审核',
    attribute: '件数:4',
  })
})
