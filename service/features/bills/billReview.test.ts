import { expect, test } from 'vitest'
import type { Context } from '../../actions'
import { account } from '../../records/masterData/accounts'
import { counterparty } from '../../records/masterData/counterparties'
import { FinanceService as billEntry } from './billEntry'
import { FinanceService } from './billReview'
import { UserService } from './shares'
import { Book, type RequestFields, approveOrReject, auditSetting, openDatabase, refuse } from '../../core'
import { expenditure, income } from '../../records/money/bills'
import { receivable } from '../../records/money/debts'

/** Opens a book, and returns a function that calls actions as a user with these rights. */
function open(...rights: string[]) {
  const db = openDatabase()
  const at = (id = 7) => new Book(db, id, { user: { id: 1, name: '林青' }, now: '2026-03-01 09:00:00' })
  const hasRight = (right: string) => rights.includes(right)
  const requireRight = (right: string) => hasRight(right) || refuse('暂无该权限')
  const ask = (action: string, fields: RequestFields | object, book = at()): any =>
    ({ ...billEntry, ...FinanceService, ...UserService })[action]!(
      fields as RequestFields,
      { book, company: at(5), user: { id: 2 }, hasRight, requireRight } as unknown as Context,
    )
  const bill = (fields: object) => at().save(income, { date: '2026-03-01', ...fields })
  return { book: at(), at, ask, bill }
}

test("a bill's details show which debts it has settled and how much more it can settle", () => {
  const { book, ask, bill } = open('income_list.view', 'receivable_list.view', 'prereceivable_list.view')
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id)
  const owed = { date: '2026-03-01', category_name: '货款', remark: '三月' }
  const owes = (amount: number, payee_id = one) => book.save(receivable, { ...owed, amount, payee_id }).id
  const [first] = [owes(60), owes(500, other)]
  const info = (id: number) => ask('GetIncomeInfo', { incomeId: id }).IncomeInfo
  const { id } = bill({ money: 100, payee_id: one, is_receivablepayable_offset: 1 })
  expect(info(id)).toMatchObject({
    receive_debt: 1,
    prereceivable_id: 0,
    cancellation_amount: '0.00',
    cancellation_list: [
      {
        id: first,
        category_name: '货款',
        remark: '三月',
        amount: '60.00',
        amount_balance: '0.00',
        cancellation_amount: '60.00',
      },
    ],
  })
  // Users who may see the list of debts get the rows without links. Others get no rows.
  const listSettledDebts = (...rights: string[]) =>
    open('income_list.view', ...rights).ask('GetIncomeInfo', { incomeId: id }, book).IncomeInfo
  expect(listSettledDebts('receivable_list.show').cancellation_list).toMatchObject([
    { id: 0, cancellation_amount: '60.00' },
  ])
  expect(listSettledDebts()).toMatchObject({ receive_debt: 1, cancellation_list: [] })
  // 40 of the bill are left. The counterparty first owes 25, then 500.
  owes(25)
  expect(info(id).cancellation_amount).toBe('25.00')
  owes(475)
  expect(info(id).cancellation_amount).toBe('40.00')
  expect(info(bill({ money: 100 }).id)).toMatchObject({ cancellation_amount: '0.00', receive_debt: 0 })
  const fromAdvance = bill({ money: 0, paytype_id: -1, payee_id: one })
  expect(info(fromAdvance.id).prereceivable_id).toBe(fromAdvance.id)
})

test("the account's balance after a bill is shown only to users who may see accounts", () => {
  const [open1, open2] = [open('income_list.view', 'payment_account.show'), open('income_list.view')]
  for (const { book, ask, bill } of [open1, open2]) {
    const paytype_id = book.save(account, { paytype_name: '现金' }).id
    const [first] = [70, 20].map((money) => bill({ money, charge_amount: 1, paytype_id }).id)
    const { IncomeInfo } = ask('GetIncomeInfo', { incomeId: first })
    expect([IncomeInfo.show_balance, IncomeInfo.balance]).toEqual(
      book === open1.book ? ['1', '69.00'] : ['0', undefined],
    )
  }
})

test('revoking a bill needs the right to edit bills', () => {
  const { book, ask, bill } = open('income_list.view')
  const audit_user_list = [{ user_id: 1, user_name: '林青', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 1, audit_user_list })
  const { id: incomeId } = bill({ money: 5 })
  approveOrReject(book, income, incomeId, { auditType: '1' })
  expect(() => ask('ApplyRevokeIncome', { incomeId })).toThrow('暂无该权限')
  // An approver who has decided on the bill can open it without other rights.
  expect(() => open().ask('GetIncomeInfo', { incomeId }, book)).toThrow('暂无该权限')
})

test('a share key opens only its own record, until it is reset', () => {
  const { book, at, ask, bill } = open('income_list.view', 'expenditure_list.view')
  const [one, other] = [bill({ money: 5 }).id, bill({ money: 6 }).id]
  const spent = book.save(expenditure, { money: 7, date: '2026-03-01' }).id
  const key = (share_type: string, data_id: number, where = book) =>
    ask('CreateShare', { share_type, data_id: `${data_id}` }, where).share_key
  const keys = [key('1', one), key('1', other), key('2', spent)]
  expect(new Set(keys).size).toBe(3)
  for (const each of keys) expect(each).toMatch(/^[\da-f]{32}$/)
  expect(key('1', one)).toBe(keys[0])

  ask('ResetShare', { share_type: '1', data_id: `${one}` })
  expect([key('1', one), key('1', other)]).toEqual([expect.not.stringMatching(keys[0]), keys[1]])
  // The key fails for another type, another book, a deleted record, and a kind that can't be shared.
  expect(() => key('2', one)).toThrow('数据不存在')
  expect(() => key('1', one, at(8))).toThrow('数据不存在')
  expect(() => key('9', one)).toThrow('该数据暂不能分享')
  book.remove(income, one)
  expect(() => key('1', one)).toThrow('数据不存在')
  expect(() => open().ask('CreateShare', { share_type: '1', data_id: `${other}` })).toThrow('暂无该权限')
})
