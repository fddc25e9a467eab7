import { expect, test } from 'vitest'
import type { Context } from '../../actions'
import {
  Book,
  type RequestFields,
  auditSetting,
  int,
  rightsFor,
  defineKind,
  money,
  openDatabase,
  sessions,
  text,
  user,
} from '../../core'
import { openCompany } from '../../testing'
import { CustomerService, FinanceService } from './counterparties'
import { expenditure, income } from '../../records/money/bills'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { createBook } from '../../records/goods/newBook'

/** A test kind that changes the ledger named in its field. */
const movement = defineKind(
  'test movement',
  { payee_id: int, money, item: int, ledger: text },
  {
    approvalCode: 99,
    effects: ({ payee_id: party, money: amount, item, ledger }) => [{ ledger, item, party, amount }],
  },
)

function open(rights = ['show', 'view']) {
  const actor = { user: { id: 1, name: '林青' }, now: '2026-03-18 09:00:00' }
  const db = openDatabase()
  const book = createBook(new Book(db, 3, actor), '账本')
  const hasRight = (right: string) => rights.includes(right.split('.')[1]!)
  const requireRight = () => {}
  const ask = (service: object, action: string, fields: RequestFields = {}): any =>
    (service as any)[action](fields, { db, book, hasRight, requireRight } as unknown as Context)
  const customer = (action: string, fields?: RequestFields) => ask(CustomerService, action, fields)
  const finance = (action: string, fields?: RequestFields) => ask(FinanceService, action, fields)
  const add = (customer_name: string, more: RequestFields = {}): number =>
    customer('SaveCustomer', { customerId: '0', customer_name, status: '1', ...more }).id
  return { db, book, customer, finance, add }
}

test('counterparties are listed with the requested balance and its pending deductions', () => {
  const { book, customer, finance, add } = open()
  const [one, other] = [add('甲', { sort_id: '1' }), add('乙')]
  const move = (ledger: string, amount: number, item = 0, payee_id = one) =>
    book.save(movement, { ledger, money: amount, item, payee_id })
  move('receivable', 100, 11)
  move('receivable', -30.5, 11)
  move('receivable', 7, 12, other)
  move('payable', 40)
  move('prereceivable', 20, 5)
  move('prereceivable', 9, 1)
  move('prepayable', 3, 5, other)
  const audit_user_list = [{ user_id: 2, user_name: '周禾', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 99, is_one_approve: 1, audit_mode: 1, audit_user_list })
  move('receivable', 8, 13)
  move('receivable', -5, 11)

  const balances = (add_type: string) =>
    finance('GetCustomerList', { add_type }).CustomerList.map((row: any) => Number(row.balance))
  expect(balances('receive_debt')).toEqual([69.5, 7])
  expect(balances('refund_pre_receive')).toEqual([20, 0])
  expect(balances('pay_loan')).toEqual([9, 0])
  expect(balances('prereceivable_hg_receivable')).toEqual([20, 0])
  expect(balances('receivable_hg_payable')).toEqual([40, 0])
  expect(balances('')).toEqual([0, 0])
  // If the picker is about using a balance, counterparties with a balance come first.
  expect(balances('pre_pay')).toEqual([0, 3])
  expect(balances('refund_pre_pay')).toEqual([3, 0])
  expect(finance('GetCustomerList', { add_type: 'receive_debt' }).CustomerList[0].balance_toaudit).toBe(
    '5.00',
  )
  // Disabled counterparties with a balance are included.
  customer('SaveCustomer', { customerId: `${other}`, status: '2' })
  expect(balances('refund_pre_pay')).toEqual([3, 0])
  expect(balances('refund_pre_receive')).toEqual([20])
  expect(balances('pre_pay')).toEqual([0])
})

test('new counterparties come first among those without a sort number', () => {
  const { customer, finance, add } = open()
  for (const name of ['甲', '乙', '丙']) add(name, { sort_id: name === '甲' ? '1' : '' })
  const names = (ask: typeof finance) =>
    ask('GetCustomerList')
      .CustomerList.map((row: any) => row.customer_name)
      .join('')
  expect([names(customer), names(finance)]).toEqual(['甲丙乙', '甲丙乙'])
})

test('lists omit disabled counterparties and filter by tag, group and keyword', () => {
  const { book, customer, finance, add } = open()
  const tag = (category_name: string) =>
    book.first(category, { category_type: 'customertype', category_name })!
  const [buyer, seller] = [tag('客户'), tag('供应商')]
  add('丙', { sort_id: '', customer_type: `${buyer.id}`, mobile: '13900000001' })
  add('甲', { sort_id: '3', customer_type: `${seller.id}` })
  add('乙', { sort_id: '2', customer_type: `${buyer.id}`, status: '2' })
  const names = (fields: RequestFields, ask = finance) =>
    ask('GetCustomerList', fields).CustomerList.map((row: any) => row.customer_name)

  expect(names({})).toEqual(['甲', '丙'])
  expect(names({}, customer)).toEqual(['甲', '丙'])
  expect(names({ status: '2' })).toEqual(['乙'])
  expect(names({ customer_type: `${buyer.id}` })).toEqual(['丙'])
  expect(names({ default_customer_type: '供应商' })).toEqual(['甲'])
  expect(names({ default_customer_type: '经销商' })).toEqual(['甲', '丙'])
  expect(names({ keyword: '0001' })).toEqual(['丙'])

  // Tags are shown with their current names.
  book.save(category, { category_name: '买家' }, buyer.id)
  expect(finance('GetCustomerList').CustomerList[1].customer_type_name).toBe('买家')
})

test("a counterparty with bills can't be deleted; others are deleted with their sub-units", () => {
  const { book, customer, add } = open()
  const [busy, idle] = [add('甲'), add('乙')]
  const unit = (payee_id: number) => {
    customer('SaveProject', { project_name: '分店', payee_id: `${payee_id}`, status: '', sort_id: '' })
    return customer('GetProjectList', { payee_id: `${payee_id}` }).ProjectList[0]
  }
  const [shop, other] = [unit(busy), unit(idle)]
  expect(shop).toMatchObject({ status: 0, sort_id: 99 })
  const bill = book.save(income, { payee_id: busy, payee_project_id: shop.id, date: '2026-03-01' })

  expect(() => customer('DeleteCustomer', { customerId: `${busy}` })).toThrow('该来往单位已有账单记录')
  expect(() => customer('DeleteProject', { projectId: `${shop.id}` })).toThrow('已有账单记录')
  customer('DeleteCustomer', { customerId: `${idle}` })
  expect(() => customer('GetProjectInfo', { projectId: `${other.id}` })).toThrow('数据不存在')

  book.remove(income, bill.id)
  customer('DeleteCustomer', { customerId: `${busy}` })
  expect(() => customer('GetCustomerInfo', { customerId: `${busy}` })).toThrow('数据不存在')
})

test('the totals of a counterparty can be limited by bill date and by entry date', () => {
  const { book, customer, add } = open()
  const id = add('甲')
  const bill = { payee_id: id, paytype_id: book.first(account)!.id }
  book.save(income, { ...bill, money: 100, charge_amount: 0.6, date: '2026-02-28' })
  book.save(income, { ...bill, money: 50, date: '2026-03-02' })
  book.save(expenditure, { ...bill, money: 30, date: '2026-03-03' })
  book.save(movement, { payee_id: id, ledger: 'receivable', money: 8 })
  book.save(movement, { payee_id: id, ledger: 'prepayable', item: 5, money: 3 })
  const ask = (fields: RequestFields) => customer('GetCustomerInfo', { customerId: `${id}`, ...fields })

  expect(ask({})).toMatchObject({
    income_sum: '158.00',
    expenditure_sum: '33.00',
    profit_sum: '124.40',
    total_profit: '120.00',
    total_receivablepayable: '8.00',
    total_charge_amount: '0.60',
  })
  expect(ask({ start_time: '2026-03-01', end_time: '2026-03-02' })).toMatchObject({
    total_income: '50.00',
    total_expense: '0.00',
    total_receivable: '0.00',
  })
  expect(ask({ start_time1: '2026-03-18', end_time1: '2026-03-18' }).income_sum).toBe('158.00')
  expect(ask({ end_time1: '2026-03-17' }).income_sum).toBe('0.00')
  // A sum of 0 isn't formatted as -0.00.
  const even = { ...bill, date: '2025-01-01' }
  book.save(income, { ...even, money: 0.3, charge_amount: 0.1 })
  book.save(expenditure, { ...even, money: 0.2 })
  expect(ask({ start_time: '2025-01-01', end_time: '2025-01-01' }).profit_sum).toBe('0.00')
})

test("totals count all settlements, and are hidden from users who can't see all of their parts", () => {
  const { ask, addUser, book, company } = openCompany()
  const payee_id = book.save(counterparty, { customer_name: '甲' }).id
  const paytype_id = book.first(account)!.id
  const filed = (category_type: string) => book.first(category, { category_type })!.id
  const save = (action: string, fields: object) =>
    ask(`FinanceService.${action}`, { payee_id, paytype_id, date: '2026-03-10', ...fields }).id
  const debt = save('SaveReceivable', { amount: 100, category_id: filed('receivabletype') })
  save('ReceiveDebt', {
    money: 60,
    income_date: '2026-03-11',
    category_id: filed('incometype'),
    cancellation_ids: debt,
    cancellation_amount: 60,
  })
  save('SavePreReceivable', { add_type: 'pre_receive', amount: 30 })
  save('SavePreReceivable', { add_type: 'refund_pre_receive', amount: 10 })

  const totals = (modules: Parameters<typeof rightsFor>[0], hidden: number[] = []) => {
    const clerk = addUser({ ...rightsFor(['customer_list'], ['view']), ...rightsFor(modules, ['show']) })
    const items = hidden.map((data_id) => ({ data_id, data_name: '' }))
    const classes = { paytype: { mode: 2, items } }
    const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
    company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
    const entered = { start_time1: '2026-03-15', end_time1: '2026-03-15' }
    return clerk.ask('CustomerService.GetCustomerInfo', { customerId: payee_id, ...entered })
  }
  const none = totals([])
  for (const name of Object.keys(none).filter((each) => /_sum$|^total_/.test(each)))
    expect([name, none[name]]).toEqual([name, '****'])
  expect(totals(['income_list', 'expenditure_list'])).toMatchObject({
    total_income: '60.00',
    total_profit: '60.00',
    total_receivable: '****',
    total_charge_amount: '****',
    income_sum: '****',
  })
  const inflow = ['income_list', 'receivable_list', 'prereceivable_list'] as const
  expect(totals([...inflow])).toMatchObject({ income_sum: '120.00', profit_sum: '****' })
  // Bills of hidden accounts are left out, but still reduce the open amounts.
  expect(totals([...inflow], [paytype_id])).toMatchObject({
    total_income: '0.00',
    total_receivable: '40.00',
    total_prereceivable: '20.00',
  })
})

test('validates the login name and password of the portal', () => {
  const { db, customer, add } = open()
  const [one, other] = [add('甲', { login_name: 'sneaky', has_bind_wx: '1' }), add('乙')]
  const info = (id: number) => customer('GetCustomerInfo', { customerId: `${id}` }).CustomerInfo
  expect(info(one)).toMatchObject({ login_name: '', has_bind_wx: 0 })

  const set = (id: number, login_name: string, password = 'secret1') =>
    customer('SetCustomerPassword', { customerId: `${id}`, login_name, password })
  set(one, 'shop_1')
  expect(info(one).login_name).toBe('shop_1')
  expect(sessions.verifyPassword(db, one, sessions.digest('secret1'))).toBe(true)
  expect(() => set(other, 'shop_1')).toThrow('已被使用')
  expect(() => set(other, '店 2')).toThrow('登录账号')
  expect(() => set(other, 'shop_2', '12345')).toThrow('密码')
})

test('users without the right to see a counterparty still get the fields for bills', () => {
  const info = (rights: string[]) => {
    const { customer, add } = open(rights)
    const id = add('甲', { mobile: '13900000001', tax_number: 'T1' })
    return customer('GetCustomerInfo', { customerId: `${id}` }).CustomerInfo
  }
  expect(info([])).toEqual({
    id: expect.any(Number),
    customer_name: '甲',
    invoice_title: '',
    tax_number: 'T1',
    have_payee_project: 0,
  })
  // Saving these few fields would clear the others.
  expect(info(['edit']).mobile).toBe('13900000001')
})
