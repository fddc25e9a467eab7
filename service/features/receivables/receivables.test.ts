import { expect, test } from 'vitest'
import { Book, accountBook, auditSetting, balance, rightsFor } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { billSides } from '../../records/money/bills'
import { debtSides } from '../../records/money/debts'
import { outTask } from '../../records/production/tasks'
import { openShop } from '../trade/shop.testing'

// The names of actions and fields of both sides, as the app uses them.
const sides = {
  receivable: {
    type: 'receivabletype',
    save: 'SaveReceivable',
    id: 'receivableId',
    info: 'GetReceivableInfo',
    record: 'ReceivableInfo',
    list: 'GetReceivableList',
    rows: 'ReceivableList',
    parties: 'GetReceivableCustomerList',
    detail: 'GetReceivableDetail',
    lines: 'ReceivableDetail',
    bills: 'GetReceivableIncomeList',
    billRows: 'IncomeList',
    remove: 'DeleteReceivable',
    audit: 'AuditReceivable',
    settled: 'receivalbed_amount',
    title: '应收款',
    code: 16,
    bill: {
      save: 'SaveIncome',
      date: 'income_date',
      category: 'incometype',
      id: 'incomeId',
      remove: 'DeleteIncome',
    },
    transfer: 'transfer_income',
    view: 'view_income',
  },
  payable: {
    type: 'payabletype',
    save: 'SavePayable',
    id: 'payableId',
    info: 'GetPayableInfo',
    record: 'PayableInfo',
    list: 'GetPayableList',
    rows: 'PayableList',
    parties: 'GetPayableCustomerList',
    detail: 'GetPayableDetail',
    lines: 'PayableDetail',
    bills: 'GetPayableExpenditureList',
    billRows: 'ExpenditureList',
    remove: 'DeletePayable',
    audit: 'AuditPayable',
    settled: 'pabled_amount',
    title: '应付款',
    code: 17,
    bill: {
      save: 'SaveExpenditure',
      date: 'expenditure_date',
      category: 'expendituretype',
      id: 'expenditureId',
      remove: 'DeleteExpenditure',
    },
    transfer: 'transfer_expenditure',
    view: 'view_expenditure',
  },
}
type Name = keyof typeof sides
const sideNames = Object.keys(sides) as Name[]

function open(name: Name) {
  const side = sides[name]
  const company = openCompany()
  const { book } = company
  const ask = (action: string, fields: object = {}): Reply => company.ask(`FinanceService.${action}`, fields)
  const [party, other] = book.all(counterparty, { limit: 2 }).map(({ id }) => id) as [number, number]
  const category_id = book.first(category, { category_type: side.type })!.id
  const owe = (amount: number, more: object = {}): number =>
    ask(side.save, { payee_id: party, amount, category_id, date: '2026-03-01', ...more }).id
  /** Creates a bill from a debt. */
  const pay = (relation_id: number, money: number, more: object = {}): number =>
    ask(side.bill.save, {
      money,
      [side.bill.date]: '2026-03-10',
      category_id: book.first(category, { category_type: side.bill.category })!.id,
      paytype_id: book.first(account)!.id,
      payee_id: party,
      relation_id,
      relation_type: 1,
      ...more,
    }).id
  const info = (id: number, options: object = {}) =>
    ask(side.info, { [side.id]: id, ...options })[side.record]
  const sums = ({ total_amount, balance_amount, ...reply }: Reply) => [
    total_amount,
    reply[side.settled],
    balance_amount,
  ]
  return { ...company, side, ask, party, other, category_id, owe, pay, info, sums }
}

test.each(sideNames)('open, settled and written-off amounts match in all lists (%s)', (name) => {
  const { side, ask, party, other, owe, pay, info, sums, book } = open(name)
  const [first, second] = [owe(1000), owe(300.5, { payee_id: other, date: '2026-02-01' })]
  const credit = owe(-50)
  const bill = pay(first, 400, { bad_amount: 100 })

  const all = ask(side.list)
  expect(all[side.rows].map((row: Reply) => [row.id, row.amount, row.amount_balance, row.status])).toEqual([
    [credit, '-50.00', '-50.00', 1],
    [second, '300.50', '300.50', 1],
    [first, '1000.00', '600.00', 1],
  ])
  expect(sums(all)).toEqual(['1250.50', '300.00', '850.50'])
  expect(sums(ask(side.list, { payee_id: other }))).toEqual(['300.50', '0.00', '300.50'])
  expect(ask(side.list, { sort_order: 4 })[side.rows][0].id).toBe(second)

  const [owed, settled] =
    name === 'payable'
      ? ['total_payable_amount', 'total_paid_amount']
      : ['total_receivable_amount', 'total_received_amount']
  const parties = (fields: object = {}) => ask(side.parties, fields)
  expect(parties()).toMatchObject({
    RecordCount: 2,
    [owed]: '1250.50',
    [settled]: '300.00',
    total_final_balance: '850.50',
  })
  const ids = (reply: Reply) => reply.CustomerList.map((row: Reply) => row.payee_id)
  expect(ids(parties({ sort_order: 3 }))).toEqual([party, other])
  expect(ids(parties({ sort_order: 2 }))).toEqual([other, party])

  const statement = ask(side.detail, { payee_id: party })
  expect(statement).toMatchObject({
    RecordCount: 2,
    total_bad_amount: '100.00',
    total_final_balance: '550.00',
  })
  expect(Object.values(statement[side.lines][1]).slice(3)).toEqual(['1000.00', '300.00', '100.00'])

  const bills = ask(side.bills, { payee_id: party })
  expect(bills[side.billRows]).toMatchObject([{ id: bill, money: '300.00', status: 3 }])
  expect(ask(side.bills)[side.billRows]).toMatchObject([{ id: bill, status: 2 }])

  const bad = ask('GetAccountBadList', { bad_type: name === 'payable' ? 2 : 1, payee_id: party })
  expect(bad).toMatchObject({ RecordCount: 1, AccountBadList: [{ id: bill, amount: '100.00' }] })
  expect(sums(bad)).toEqual(['950.00', '300.00', '550.00'])

  // A project's write-offs are those of its debts, whatever project the bill belongs to.
  const { id: project_id } = book.first(project)!
  const own = owe(80, { project_id })
  pay(own, 60, { bad_amount: 20 })
  expect(
    ask('GetAccountBadList', { bad_type: name === 'payable' ? 2 : 1, project_id }).AccountBadList,
  ).toMatchObject([{ amount: '20.00' }])
  ask(side.bill.remove, { [side.bill.id]: ask(side.bills)[side.billRows][0].id })
  ask(side.remove, { [side.id]: own })

  // The balance is 0, so the counterparty is hidden if only open balances are requested.
  pay(second, 300.5, { payee_id: other })
  expect(info(second)).toMatchObject({ amount_balance: '0.00', status: 2 })
  expect(parties({ un_show_zero: 1 })).toMatchObject({ RecordCount: 1, [settled]: '600.50' })
  ask(side.remove, { [side.id]: credit })
  pay(first, 600)
  expect(parties({ un_show_zero: 1 })).toMatchObject({
    RecordCount: 0,
    CustomerList: [],
    [settled]: '1200.50',
  })
})

test.each(sideNames)("an offset credit doesn't count as a payment (%s)", (name) => {
  const { side, ask, party, owe, pay, sums } = open(name)
  const debt = owe(100)
  pay(debt, 30)
  const credit = owe(-50, { date: '2026-04-01' })
  const cancellation_type = name === 'payable' ? 2 : 1
  const chosen = { cancellation_ids: debt, cancellation_amount: 50 }
  ask('MinusHGCancellation', { data_id: credit, cancellation_type, ...chosen })
  expect(sums(ask(side.list, { end_time: '2026-03-31' }))).toEqual(['100.00', '30.00', '20.00'])
  expect(sums(ask(side.list))).toEqual(['50.00', '30.00', '20.00'])
  const lines: Reply[] = ask(side.detail, { payee_id: party })[side.lines]
  expect(lines.map((line) => Object.values(line).slice(3))).toEqual([
    ['-50.00', '0.00', '0.00'],
    ['100.00', '30.00', '0.00'],
  ])
})

test.each(sideNames)("a debt that is partly settled can't be deleted or reset (%s)", (name) => {
  const { side, ask, book, party, other, owe, pay, info } = open(name)
  const id = owe(1000)
  const can = () => info(id).action_list
  expect(can()).toMatchObject({
    edit: '1',
    correction: '0',
    delete: '1',
    [side.transfer]: '1',
    [side.view]: '0',
  })
  const bill = pay(id, 400)
  expect(can()).toMatchObject({
    edit: '0',
    correction: '1',
    delete: '0',
    [side.transfer]: '1',
    [side.view]: '1',
  })

  const settled = `该${side.title}已核销400.00,请先撤回核销记录`
  expect(() => owe(399, { [side.id]: id })).toThrow(settled)
  expect(() => owe(1000, { [side.id]: id, payee_id: other })).toThrow(settled)
  expect(() => ask(side.remove, { [side.id]: id })).toThrow(settled)
  expect(() => pay(id, 600.01)).toThrow(`金额不能大于${side.title}余额600.00`)
  owe(400, { [side.id]: id })
  expect(info(id)).toMatchObject({ amount: '400.00', amount_balance: '0.00', status: 2 })

  ask(side.bill.remove, { [side.bill.id]: bill })
  expect(balance(book, name, { party }).amount).toBe(400)
  ask(side.remove, { [side.id]: id })
  expect(balance(book, name, { party }).amount).toBe(0)
})

test.each(sideNames)("a debt that awaits approval isn't in any balance (%s)", (name) => {
  const { side, ask, company, book, owe, pay, info, sums } = open(name)
  const { id: user_id, name: user_name } = company.actor.user
  book.save(auditSetting, {
    workflow_type: side.code,
    is_one_approve: 1,
    audit_mode: 1,
    audit_type: 1,
    audit_user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
  })
  const id = owe(800)
  const waiting = ask(side.list)
  expect(sums(waiting)).toEqual(['0.00', '0.00', '0.00'])
  expect(waiting[side.rows][0]).toMatchObject({
    amount_balance: '800.00',
    audit_status_cn: '待审核',
    status: 1,
  })
  expect(info(id).action_list).toMatchObject({ audit: '1', [side.transfer]: '0' })
  expect(() => pay(id, 100)).toThrow(`${side.title}不存在或已撤回`)

  ask(side.audit, { [side.id]: id, auditType: 1 })
  expect(sums(ask(side.list))).toEqual(['800.00', '0.00', '800.00'])
  pay(id, 100)

  // A correction has to be approved, too. Until then the approved amount is owed, and can be paid.
  expect(info(id).action_list).toMatchObject({ edit: '0', correction: '1', change_status: '0' })
  expect(() => owe(90, { [side.id]: id })).toThrow('已核销100.00')
  expect(() => owe(900, { [side.id]: id, category_id: 0 })).toThrow(`请选择${side.title}类型`)
  owe(900, { [side.id]: id })
  expect(info(id)).toMatchObject({ amount: '900.00', audit_status_cn: '待审核', action_list: { audit: '1' } })
  expect(ask(side.list)[side.rows][0]).toMatchObject({ amount: '800.00', audit_status_cn: '待审核' })
  expect(info(id, { in_effect: 1 }).amount).toBe('800.00') // for the form that pays it
  pay(id, 50)
  expect(sums(ask(side.list))).toEqual(['800.00', '150.00', '650.00'])
  ask(side.audit, { [side.id]: id, auditType: 1 })
  expect(sums(ask(side.list))).toEqual(['900.00', '150.00', '750.00'])
})

test.each(sideNames)(
  "a debt shows payments that await approval, and doesn't offer them again (%s)",
  (name) => {
    const { book, company, side, owe, pay, info, other, ask, addUser } = open(name)
    const { module, billKind } = debtSides[name]
    const { id: user_id, name: user_name } = company.actor.user
    const id = owe(100)
    book.save(auditSetting, {
      workflow_type: billSides[billKind].kind.approvalCode,
      audit_mode: 1,
      audit_user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
    })
    const bill = pay(id, 60)
    const awaiting = { amount_balance: '100.00', amount_to_settle: '40.00' }
    const shown = {
      ...awaiting,
      [`${billKind}_list`]: [{ id: bill, amount: '60.00', is_pending: 1 }],
      action_list: { [side.transfer]: '1', [side.view]: '1' },
    }
    expect(info(id)).toMatchObject(shown)
    // The bill still pays this debt if it belongs to another counterparty.
    ask(side.bill.save, { [billSides[billKind].idField]: bill, payee_id: other })
    expect(info(id)).toMatchObject(shown)
    // Users who may not see the bill see its amount only.
    const clerk = addUser({ [module]: { view: 1 } })
    expect(clerk.ask(`FinanceService.${side.info}`, { [side.id]: id })[side.record]).toMatchObject({
      ...awaiting,
      [`${billKind}_list`]: [{ id: 0, amount: '60.00', is_pending: 1 }],
    })
    pay(id, 40)
    expect(info(id).action_list).toMatchObject({ [side.transfer]: '0' })
  },
)

test('a payable can be linked to an outsourcing task only, and needs a category', () => {
  const { owe, info, book } = open('payable')
  const { id: project_id } = book.first(project)!
  expect(() => owe(10, { category_id: 0 })).toThrow('请选择应付款类型')
  const payee_id = book.first(counterparty)!.id
  const { id } = book.save(outTask, { task_name: '刷漆', payee_id, planned_completion_date: '2026-04-01' })
  expect(info(owe(10, { relation_id: id, relation_type: 4, project_id }))).toMatchObject({ relation_type: 4 })
  expect(info(owe(10, { relation_id: id, relation_type: 1 }))).toMatchObject({ relation_type: 0 })
  book.patch(outTask, id, { ended: 4 })
  expect(() => owe(10, { relation_id: id, relation_type: 4 })).toThrow('该任务已完工')
})

test('a new debt is due after the credit period of its counterparty, unless the user changes or removes the date', () => {
  const { book, owe, info, party } = open('receivable')
  book.patch(counterparty, party, { receivable_account_period_rule1: 30 })
  const dueDate = (fields: object) => info(owe(5, fields)).account_period
  expect(dueDate({})).toBe('2026-03-31')
  expect(dueDate({ account_period: '2026-04-10' })).toBe('2026-04-10')
  expect(dueDate({ account_period: '' })).toBe('')
  expect(dueDate({ receivableId: owe(5), account_period: '' })).toBe('')
  new Book(book.db, book.companyId, book.actor).patch(accountBook, book.id, { is_account_period_required: 1 })
  expect(dueDate({ account_period: '' })).toBe('2026-03-31')
})

test('a due date is required only from forms that have the field', () => {
  const { ask, book, owe, info } = open('receivable')
  new Book(book.db, book.companyId, book.actor).patch(accountBook, book.id, { is_account_period_required: 1 })
  expect(info(owe(5))).toMatchObject({ account_period: '', relation_type: 0 })
  expect(() => owe(5, { account_period: '' })).toThrow('请选择账期')
  expect(ask('GetReceivableList').RecordCount).toBe(1)
})

test('a receivable of a sale links to the sale', () => {
  const { sell, sale, receive, ask, addUser } = openShop()
  const id = sell(4)
  receive(id, 10)
  const [{ id: receivableId }] = sale(id).receivable_list
  const { ReceivableInfo } = ask('FinanceService.GetReceivableInfo', { receivableId })
  expect(ReceivableInfo).toMatchObject({
    relation_type: 5,
    sales_list: [{ id, op_type: 1 }],
    purchase_list: [],
  })
  const clerk = addUser(rightsFor(['receivable_list'], ['view']))
  const seen = clerk.ask('FinanceService.GetReceivableInfo', { receivableId }).ReceivableInfo
  expect(seen).toMatchObject({ amount: ReceivableInfo.amount, sales_list: [] })
})

/** A company with an open amount for each kind of order or contract, and the right that is needed to settle it. */
const settled = {
  stock_sale_list: ({ sell, receive }: Shop) => receive(sell(4), 10),
  member_sale_list: ({ sell, receive, book }: Shop) => {
    const member = { customer_name: '小满', mobile: '13800000001' }
    const { id: payee_id } = book.create(counterparty, member, { serverOnly: { is_member: 1 } })
    receive(sell(4, { is_member_order: 1, payee_id }), 10)
  },
  stock_purchase_list: ({ buy, pay }: Shop) => pay(buy(5), 5),
  contract_list1: ({ ask, payee_id, line, paid }: Shop) => {
    const head = { contract_type: 1, status: 1, payee_id, date: '2026-03-10' }
    const contract = { ...head, product_data: [line(4)] }
    const { id: contractId } = ask('ContractInvoiceService.SaveContract', contract)
    ask('ContractInvoiceService.ContractPayment', {
      contractId,
      ...paid(0),
      pay_amount: 10,
      unpay_amount: 30,
    })
  },
}
type Shop = ReturnType<typeof openShop>

test.each(Object.keys(settled) as (keyof typeof settled)[])(
  'a user who may settle orders (%s) can collect their open amounts, but enter no other bills',
  (module) => {
    // The company lets payments exceed the open amount.
    const shop = openShop({ receivable_payable_balance_minus: 1 })
    const { book, paytype_id, typed, addUser } = shop
    settled[module](shop)
    const name = module === 'stock_purchase_list' ? 'payable' : 'receivable'
    const { id, info, record, save, bill, transfer } = sides[name]
    const { kind } = debtSides[name]
    const [debt] = book.all(kind)
    const { payee_id } = debt!
    const own = { payee_id, category_id: typed(`${name}type`), date: '2026-03-10', amount: 30 }
    const other = shop.ask(`FinanceService.${save}`, own).id
    const clerk = addUser(rightsFor([module], [module === 'member_sale_list' ? 'add' : 'payment']))
    const ask = (action: string, fields: object): Reply => clerk.ask(`FinanceService.${action}`, fields)
    const open = () => ask(info, { [id]: debt!.id })[record]
    const collect = (fields: object = {}) =>
      ask(bill.save, {
        money: 30,
        [bill.date]: '2026-03-10',
        category_id: typed(bill.category),
        paytype_id,
        payee_id,
        relation_id: debt!.id,
        relation_type: 1,
        ...fields,
      }).id
    expect(open()).toMatchObject({ amount_balance: '30.00', action_list: { [transfer]: '1', edit: '0' } })

    expect(() => ask(info, { [id]: other })).toThrow('暂无该权限')
    const strange = book.save(counterparty, { customer_name: '别人' }).id
    for (const more of [{ relation_id: other }, { relation_type: 0 }, { payee_id: strange }, { payee_id: 0 }])
      expect(() => collect(more)).toThrow('暂无该权限')
    expect(() => collect({ money: 30.01 })).toThrow(`金额不能大于${sides[name].title}余额30.00`)
    // The user can't write off any of it either.
    expect(() => collect({ money: 30, bad_amount: 29 })).toThrow(`暂无处理${sides[name].title}坏账权限`)
    // A handling charge would also take money out of the account.
    const charged = { paytype_id, money: 15, charge_amount: 16 }
    for (const more of [{ charge_amount: 31 }, { paytype_list: [charged, { ...charged, charge_amount: 0 }] }])
      expect(() => collect({ is_duplicate_bill_judgment: 0, ...more })).toThrow('输入金额不能小于手续费')
    const made = collect({ money: 20, charge_amount: 2 })
    expect(() => collect({ [bill.id]: made, money: 10 })).toThrow('暂无该权限')
    expect(open()).toMatchObject({ amount_balance: '10.00', action_list: { [sides[name].view]: '1' } })
    collect({ money: 10 })
    expect(open()).toMatchObject({ amount_balance: '0.00', action_list: { [transfer]: '0' } })
    expect(book.get(kind, other).amount_balance).toBe(30)
  },
)

test.each(sideNames)(
  'a debt lists its bills for users who may see bills, and links to those they may open (%s)',
  (name) => {
    const { side, addUser, owe, pay } = open(name)
    const debt = owe(100)
    const bill = pay(debt, 40)
    const list = name === 'payable' ? 'expenditure_list' : 'income_list'
    const read = (rights: object) => {
      const reader = addUser({ [debtSides[name].module]: { view: 1 }, [list]: rights })
      const told = reader.ask(`FinanceService.${side.info}`, { [side.id]: debt })[side.record]
      return [told[list]?.map(({ id }: Reply) => id), told.action_list[side.view]]
    }
    expect([read({ view: 1 }), read({ show: 1 }), read({})]).toEqual([
      [[bill], '1'],
      [[0], '0'],
      [undefined, '0'],
    ])
  },
)

test("the right to see receivables doesn't include payables", () => {
  const { addUser } = open('payable')
  const { ask } = addUser(rightsFor(['receivable_list'], ['show']))
  expect(ask('FinanceService.GetReceivableCustomerList').RecordCount).toBe(0)
  expect(() => ask('FinanceService.GetPayableCustomerList')).toThrow()
  expect(() => ask('FinanceService.SaveReceivable', { amount: 5 })).toThrow()
})
