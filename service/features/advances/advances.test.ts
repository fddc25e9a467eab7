import { expect, test } from 'vitest'
import type { Context } from '../../actions'
import { auditSetting, balance, rightsFor, transact, user } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { billSides } from '../../records/money/bills'
import { debtSides } from '../../records/money/debts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { offsetAdvances } from '../../records/money/advanceSides'

// The names of actions and fields of both sides, as the app uses them.
const sides = {
  prereceivable: {
    save: 'SavePreReceivable',
    id: 'prereceivableId',
    types: ['pre_receive', 'refund_pre_receive', 'refund_pre_receive_consume', 'borrow', 'pay_loan_consume'],
    bill: 'incometype',
    into: 1,
    list: 'GetPreReceivableList',
    rows: 'PreReceivableList',
    parties: 'GetPreReceivableCustomerList',
    balance: 'prereceivable_balance',
    goods: 'pre_receive_balance',
    get: 'GetPreReceivableInfo',
    info: 'PreReceivableInfo',
    audit: 'AuditPreReceivable',
    apply: 'ApplyRevokePreReceivable',
    revoke: 'AuditRevokePreReceivable',
    remove: 'DeletePreReceivable',
    code: 71,
    bills: ['GetIncomeList', 'IncomeList', 'income_list'],
    module: 'prereceivable_list',
  },
  prepayable: {
    save: 'SavePrePayable',
    id: 'prepayableId',
    types: ['pre_pay', 'refund_pre_pay', 'refund_pre_pay_consume', 'lend', 'receive_loan_consume'],
    bill: 'expendituretype',
    into: -1,
    list: 'GetPrePayableList',
    rows: 'PrePayableList',
    parties: 'GetPrePayableCustomerList',
    balance: 'prepayable_balance',
    goods: 'pre_pay_balance',
    get: 'GetPrePayableInfo',
    info: 'PrePayableInfo',
    audit: 'AuditPrePayable',
    apply: 'ApplyRevokePrePayable',
    revoke: 'AuditRevokePrePayable',
    remove: 'DeletePrePayable',
    code: 81,
    bills: ['GetExpenditureList', 'ExpenditureList', 'expenditure_list'],
    module: 'prepayable_list',
  },
} as const

function open(name: keyof typeof sides) {
  const opened = openCompany()
  const { book, ask } = opened
  const side = sides[name]
  const party = book.first(counterparty)!.id
  const paytype_id = book.save(account, { paytype_name: '现金', initial_balance: 1000 }).id
  const category_id = book.first(category, { category_type: side.bill })!.id
  const save = (add_type: string, amount: number, more = {}) =>
    ask(`FinanceService.${side.save}`, {
      add_type,
      amount,
      date: '2026-03-10',
      payee_id: party,
      paytype_id,
      ...more,
    })
  return {
    ...opened,
    side,
    party,
    paytype_id,
    category_id,
    save,
    advanceBalance: (item = 5) => balance(book, name, { item, party }).amount,
    cash: () => balance(book, 'account', { item: paytype_id }).amount - 1000,
  }
}

const sideNames = Object.keys(sides) as (keyof typeof sides)[]

test.each(sideNames)('%s: advances are added, refunded and used, up to their balance', (name) => {
  const { side, save, advanceBalance, cash, category_id, paytype_id, party, book } = open(name)
  const [add, refund, consume, borrow, consumeLoan] = side.types
  const { id } = save(add, 500, { charge_amount: 3 })
  expect([advanceBalance(), cash()]).toEqual([500, side.into * 500 - 3])

  save(refund, 120)
  expect([advanceBalance(), cash()]).toEqual([380, side.into * 380 - 3])
  expect(() => save(refund, 381)).toThrow('余额不足,该单位当前')

  // Using an advance changes no account and settles no debt, even if the request contains one.
  const { kind: debts, ledger } = debtSides[name === 'prereceivable' ? 'receivable' : 'payable']
  const debt = book.save(debts, { amount: 90, date: '2026-03-01', payee_id: party })
  save(consume, 80, { category_id, relation_id: debt.id, relation_type: 1 })
  expect([advanceBalance(), cash()]).toEqual([300, side.into * 380 - 3])
  expect(balance(book, ledger, { item: debt.id }).amount).toBe(90)
  expect(() => save(consume, 300.01, { category_id })).toThrow('余额300.00')
  expect(() => save(consume, 10)).toThrow('分类不能为空')
  // The right to edit advances doesn't include bills that an account has paid.
  const { kind } = name === 'prereceivable' ? billSides.income : billSides.expenditure
  const bill = book.save(kind, { money: 9, date: '2026-03-10', paytype_id, category_id })
  expect(() => save(consume, 9, { category_id, [side.id]: bill.id })).toThrow('不存在')
  book.remove(kind, bill.id)

  // Each type of advance has its own balance.
  save(borrow, 50, { interest: 2 })
  expect([advanceBalance(), advanceBalance(1)]).toEqual([300, 50])
  save(consumeLoan, 50, { category_id })
  expect([advanceBalance(), advanceBalance(1)]).toEqual([300, 0])

  // An advance that was already used can't be deleted.
  expect(() => save(add, 199, { [side.id]: id })).toThrow('余额不足')
  expect(() => save(refund, 500, { [side.id]: id })).toThrow('记账类型不能修改')
  save(add, 200, { [side.id]: id })
  expect([advanceBalance(), cash()]).toEqual([0, side.into * 130])
})

test.each(sideNames)(
  '%s: a use of an advance is listed twice, and is returned when it is deleted',
  (name) => {
    const { side, save, advanceBalance, party, category_id, ask, book } = open(name)
    const [add, , consume, borrow] = side.types
    const askFinance = (action: string, fields = {}) => ask(`FinanceService.${action}`, fields)
    save(add, 500)
    save(borrow, 40)
    const { id } = save(consume, 80, { category_id, detail: '抵扣运费', date: '2026-03-12' })

    const listed = askFinance(side.list, { payee_id: party, category_id: 5, sort_order: 2 })
    expect(listed[side.rows]).toMatchObject([
      { id, amount: '-80.00', category_name: expect.stringContaining('消费'), remark: '抵扣运费' },
      { amount: '500.00' },
    ])
    expect(listed).toMatchObject({
      RecordCount: 2,
      [`total_${side.balance}`]: '460.00',
      total_loan_balance: '40.00',
    })
    expect(askFinance(side.list, { keyword: '运费' })).toMatchObject({ RecordCount: 1 })
    expect(askFinance(side.bills[0], { sort_order: 1 })[side.bills[1]][0]).toMatchObject({
      id,
      money: '80.00',
    })

    expect(askFinance(side.parties, { un_show_zero: 1 }).CustomerList).toMatchObject([
      { payee_id: party, [side.balance]: '460.00', [side.goods]: '420.00', loan_balance: '40.00' },
    ])

    const other = book.save(counterparty, { customer_name: '小户' }).id
    save(add, 10, { payee_id: other })
    const sorted = (sort_order: number) =>
      askFinance(side.parties, { sort_order }).CustomerList.map(({ payee_id }: any) => payee_id)
    expect([sorted(2), sorted(3)]).toEqual([
      [other, party],
      [party, other],
    ])

    const info = askFinance(side.get, { [side.id]: id })[side.info]
    expect(info).toMatchObject({ add_type: consume, category_id, [side.bills[2]]: [{ id }] })
    expect(info.action_list).toMatchObject({ edit: '1', delete: '1' })
    askFinance(side.remove, { [side.id]: id })
    expect(advanceBalance()).toBe(500)
    expect(askFinance(side.get, { [side.id]: id })[side.info]).toMatchObject({ is_recyclebin: 1 })
    // A restored record counts again.
    save(consume, 70, { category_id, [side.id]: id })
    expect(advanceBalance()).toBe(430)
  },
)

test.each(sideNames)(
  '%s: an advance counts only when it is approved, and its approvers can revoke it',
  (name) => {
    const { side, save, advanceBalance, book, addUser, category_id } = open(name)
    const [add, refund, consume] = side.types
    const approver = addUser(rightsFor([side.module], ['show', 'view', 'edit', 'delete']))
    const approve = (code: number) =>
      book.save(auditSetting, {
        workflow_type: code,
        audit_user_list: [{ user_id: approver.id, user_name: '测试', audit_user_group_id: 0 }],
      })
    approve(side.code)
    const { id } = save(add, 500)
    const decide = (action: string, fields = {}) =>
      approver.ask(`FinanceService.${action}`, { [side.id]: id, auditType: 1, ...fields })
    const can = () => decide(side.get)[side.info].action_list

    expect(advanceBalance()).toBe(0)
    expect(() => save(consume, 1, { category_id })).toThrow('余额0.00')
    expect(can()).toMatchObject({ audit: '1', revoke_apply: '0' })
    decide(side.audit)
    expect(advanceBalance()).toBe(500)
    expect(can()).toMatchObject({ audit: '0', edit: '0', delete: '0', revoke_apply: '1' })

    const used = save(consume, 100, { category_id })
    decide(side.apply)
    expect(() => decide(side.revoke)).toThrow('余额不足')
    // Users who may delete advances may delete the bills that these have paid, but no other bills.
    expect(() =>
      addUser(rightsFor([side.module], ['show'])).ask(`FinanceService.${side.remove}`, {
        [side.id]: used.id,
      }),
    ).toThrow()
    decide(side.remove, { [side.id]: used.id })
    decide(side.revoke)
    expect(advanceBalance()).toBe(0)
    expect(() => save(refund, 1)).not.toThrow() // only requested so far
  },
)

test.each(sideNames)('%s: a record keeps its number when the numbering rule changes', (name) => {
  const { side, save, category_id, ask } = open(name)
  const [add, , consume] = side.types
  const paid = save(add, 500)
  const used = save(consume, 80, { category_id })
  const numbers = () =>
    [paid, used].map(({ id }) => ask(`FinanceService.${side.get}`, { [side.id]: id })[side.info].voucher_no)
  const numbersBefore = numbers()
  expect(numbersBefore).toEqual([paid, used].map(({ id }) => expect.stringMatching(`^Y[SF]\\d{6}-${id}$`)))
  ask('UserService.SaveCompanyInfo', { finance_voucher_rule: 3, finance_voucher_year_length: 4 })
  save(add, 600, { [side.id]: paid.id })
  expect(numbers()).toEqual(numbersBefore)
})

test('two advances of a counterparty are offset against each other, and restored together', () => {
  const { save, advanceBalance, party, book, ask, addUser } = open('prereceivable')
  const paid = () => balance(book, 'prepayable', { party }).amount
  save('pre_receive', 300)
  ask('FinanceService.SavePrePayable', {
    add_type: 'pre_pay',
    amount: 200,
    date: '2026-03-10',
    payee_id: party,
    paytype_id: book.first(account)!.id,
  })
  const less = (amount: number) =>
    offsetAdvances({ book } as Context, { payee_id: party, amount, date: '2026-03-11' })
  const { id } = transact(book.db, () => less(150))
  expect([advanceBalance(), paid()]).toEqual([150, 50])
  expect(() => transact(book.db, () => less(60))).toThrow('预付货款余额不足')

  const info = ask('FinanceService.GetPreReceivableInfo', { prereceivableId: id }).PreReceivableInfo
  expect(info).toMatchObject({
    amount: '-150.00',
    category_name: '预收款对冲预付款',
    action_list: { edit: '0', delete: '1' },
  })
  const other = ask('FinanceService.GetPrePayableInfo', {
    prepayableId: info.prepayable_list[0].id,
  }).PrePayableInfo
  expect(other).toMatchObject({ prereceivable_list: [{ id }], action_list: { delete: '0' } })
  // Users who may only see the list of the other side get the row without a link.
  const reader = addUser({ prereceivable_list: { view: 1 }, prepayable_list: { show: 1 } })
  const read = reader.ask('FinanceService.GetPreReceivableInfo', { prereceivableId: id }).PreReceivableInfo
  expect(read.prepayable_list).toMatchObject([{ id: 0, amount: '150.00' }])
  ask('FinanceService.DeletePreReceivable', { prereceivableId: id })
  expect([advanceBalance(), paid()]).toEqual([300, 200])
})

test.each(sideNames)("%s: balances are complete for users who can't see all accounts", (name) => {
  const { side, save, ask, addUser, book, company, party, paytype_id } = open(name)
  const hidden = book.save(counterparty, { customer_name: '机密客户' }).id
  const [adds, refunds] = side.types
  const [seen, unseen] = [
    book.save(project, { project_name: '一' }).id,
    book.save(project, { project_name: '二' }).id,
  ]
  save(adds, 100, { project_id: seen, detail: '定金' })
  const other = book.save(account, { paytype_name: '备用' }).id
  const clerk = addUser(rightsFor([side.module], ['show', 'view', 'add']))
  const items = [{ data_id: paytype_id, data_name: '' }]
  const scope = {
    classes: {
      paytype: { mode: 2, items },
      project: { mode: 2, items: [{ data_id: unseen, data_name: '' }] },
      payee: { mode: 2, items: [{ data_id: hidden, data_name: '' }] },
    },
    is_restrict_project_data: 0,
    is_restrict_department_data: 0,
  }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  const message = (by: typeof ask) => [
    by(`FinanceService.${side.parties}`).CustomerList.map((row: Reply) => row[side.balance]),
    by(`FinanceService.${side.list}`, { payee_id: party })[`total_${side.balance}`],
    by('FinanceService.GetCustomerList', { add_type: refunds }).CustomerList[0].balance,
  ]
  expect(message(clerk.ask)).toEqual([['100.00'], '100.00', '100.00'])
  const giveBack = (amount: number) =>
    clerk.ask(`FinanceService.${side.save}`, {
      add_type: refunds,
      amount,
      payee_id: party,
      paytype_id: other,
      date: '2026-03-12',
    })
  expect(() => giveBack(101)).toThrow('余额为100.00元')
  giveBack(60)
  expect(message(clerk.ask)).toEqual([['40.00'], '40.00', '40.00'])
  expect(message(ask)).toEqual(message(clerk.ask))

  // The same holds for the balance of a project. Hidden projects and keywords in hidden records reveal no amounts.
  save(adds, 7, { project_id: unseen })
  const total = (askFinance: object) =>
    clerk.ask(`FinanceService.${side.list}`, askFinance)[`total_${side.balance}`]
  expect(total({ project_id: seen, start_time1: '2026-03-15' })).toBe('100.00')
  expect([total({ project_id: unseen }), total({ keyword: '定金' })]).toEqual(['0.00', '0.00'])

  // Hidden counterparties are neither listed nor part of the total.
  save(adds, 5000, { payee_id: hidden })
  const { CustomerList, [`total_${side.balance}`]: sum } = clerk.ask(`FinanceService.${side.parties}`)
  expect([CustomerList, sum]).toMatchObject([[{ payee_id: party }], '47.00'])
})
