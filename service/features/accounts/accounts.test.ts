import { expect, test } from 'vitest'
import { FinanceService } from './accounts'
import type { Actions, Context } from '../../actions'
import { Book, type RequestFields, auditSetting, openDatabase } from '../../core'
import { CategoryService } from '../categories/categories'
import { category } from '../../records/masterData/categories'
import { account, transfer } from '../../records/masterData/accounts'
import { expenditure, income } from '../../records/money/bills'

const actions: Actions = { ...CategoryService, ...FinanceService }

function open() {
  const actor = { user: { id: 1, name: '林青' }, now: '2026-01-01 09:00:00' }
  const db = openDatabase()
  const [book, company] = [new Book(db, 7, actor), new Book(db, 3, actor)]
  const context = {
    book,
    company,
    user: { paytype_id: 0 },
    hasRight: () => true,
    requireRight: () => {},
  } as unknown as Context
  const ask = (action: string, fields: RequestFields = {}): any => actions[action]!(fields, context)
  const add = (category_name: string, more: RequestFields = {}): number =>
    ask('SavePayType', { category_id: '0', category_type: 'paytype', category_name, balance: '0', ...more })
      .id
  const remove = (id: number) => () =>
    ask('DeleteCategory', { category_type: 'paytype', category_id: `${id}` })
  return { book, ask, add, remove }
}

test('the balances equal income less expenses, and negative bills count on the other side', () => {
  const { book, ask, add } = open()
  const [cash, bank] = [add('现金', { balance: '100' }), add('银行', { sort_id: '1' })]
  const { id: sponsor_id } = book.save(category, { category_type: 'sponsor', category_name: '公司' })
  const bill = (kind: typeof income, money: number, paytype_id: number, date: string, more = {}) =>
    book.save(kind, { money, paytype_id, date, ...more })
  bill(income, 1000, bank, '2026-03-01', { charge_amount: 6, sponsor_id })
  bill(income, -30, bank, '2026-03-31')
  bill(expenditure, 200.1, cash, '2026-04-01', { sponsor_id })
  bill(expenditure, -0.2, cash, '2026-04-01')
  book.save(transfer, {
    paytype_id: bank,
    transfer_paytype_id: cash,
    amount: 300,
    charge_amount: 2,
    date: '2026-04-02',
  })

  const balances = (fields?: RequestFields) => {
    const { PayTypeList, total_balance, total_in_amount, total_out_amount, ...rest } = ask(
      'GetPayTypeList',
      fields,
    )
    expect(total_in_amount - total_out_amount).toBeCloseTo(Number(total_balance))
    return { rows: PayTypeList.map((row: any) => [row.paytype_name, row.balance]), total_balance, ...rest }
  }
  expect(balances()).toMatchObject({
    rows: [
      ['银行', '662.00'],
      ['现金', '200.10'],
    ],
    total_balance: '862.10',
    total_balance_init: '100.00',
    total_income_amount: '970.00',
    income_amount_plus: '1000.00',
    income_amount_minus: '-30.00',
    total_expense_amount: '199.90',
    total_charge_amount: '8.00',
    has_minus_bill: 1,
  })
  expect(balances({ start_time: '2026-03-01', end_time: '2026-03-31' }).total_balance).toBe('964.00')
  expect(balances({ sponsor_id: `${sponsor_id}` }).total_balance).toBe('793.90')
  expect(ask('GetPayTypeList', { pageSize: '1', pageIndex: '2' })).toMatchObject({
    PayTypeList: [{ paytype_name: '现金' }],
    RecordCount: 2,
    total_balance: '862.10',
  })
})

test('editing an account keeps its initial balance and renames it in its records', () => {
  const { book, ask, add } = open()
  const id = add('现金', { balance: '100' })
  const parts = [{ paytype_id: id, paytype_name: '现金', money: id }]
  const bill = book.save(income, { date: '2026-03-01', paytype_list: parts })
  book.patch(account, id, { initial_balance: '250.00' })
  ask('SavePayType', {
    category_id: `${id}`,
    category_name: '备用',
    balance: '100',
    bank: '工商银行',
    sort_id: '',
  })
  expect(ask('GetPayTypeInfo', { paytype_id: `${id}` }).PayTypeInfo).toMatchObject({
    paytype_name: '备用',
    balance: '250.00',
    bank: '工商银行',
    sort_id: 99,
  })
  expect(book.get(income, bill.id).paytype_list).toMatchObject([{ paytype_name: '备用', money: id }])
})

test("an account with bills or a balance can't be deleted", () => {
  const { book, add, remove } = open()
  const [used, split, free] = [add('现金'), add('银行'), add('旧卡', { balance: '5' })]
  book.save(income, { money: 5, paytype_id: used, date: '2026-03-01' })
  book.save(auditSetting, {
    workflow_type: 1,
    audit_user_list: [{ user_id: 1, user_name: '林青', audit_user_group_id: 0 }],
  })
  const waiting = book.save(income, {
    date: '2026-03-01',
    paytype_list: [{ paytype_id: split, money: 5 }],
  })
  expect(waiting.audit_status).toBe(1)

  for (const id of [used, split]) expect(remove(id)).toThrow('该支付账户已有账单,不能删除')
  expect(remove(free)).toThrow('该支付账户还有余额5.00,不能删除')
  book.patch(account, free, { initial_balance: 0 })
  remove(free)()
  expect(book.all(account).map(({ id }) => id)).toEqual([split, used])
})

test('an account returns its default charge rule until one of them is deleted', () => {
  const { ask, add } = open()
  const paytype_id = `${add('现金')}`
  const charge_id = `${ask('SavePayTypeCharge', { charge_name: '刷卡', charge_rate: '0.38', cumulative_amount: '' }).id}`
  ask('SavePayTypeChargeSetting', { paytype_id, charge_id })
  const rule = { charge_id: Number(charge_id), charge_info: { charge_name: '刷卡', charge_rate: 0.38 } }
  expect(ask('GetPayTypeChargeId', { paytype_id })).toMatchObject(rule)
  expect(ask('GetCategoryList', { category_type: 'paytype' }).CategoryList).toMatchObject([rule])
  expect(ask('GetPayTypeList').PayTypeList[0].charge_name).toBe('刷卡')

  ask('DeletePayTypeCharge', { charge_id })
  expect(ask('GetPayTypeChargeId', { paytype_id }).charge_id).toBe(0)
  expect(ask('GetCategoryList', { category_type: 'paytype' }).CategoryList[0].charge_id).toBe(0)
  expect(ask('GetPayTypeChargeId', { paytype_id: '-1' }).charge_id).toBe(0)
})
