import { expect, test } from 'vitest'
import { rightsFor } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { counterparty } from '../../records/masterData/counterparties'
import { payable, receivable } from '../../records/money/debts'
import { reimbursement } from '../../records/money/expenseClaims'
import { employee } from '../../records/masterData/staff'
import { payroll, piecework } from '../../records/production/wages'
import { project } from '../../records/masterData/projects'
import { openShop } from '../trade/shop.testing'

function open() {
  const { ask, book, addUser } = openCompany()
  const { id: paytype_id } = book.first(account)!
  const { id: employee_id } = book.first(employee)!
  const make = (project_name: string, more: object = {}): number =>
    ask('ProjectService.SaveProject', { project_name, position: 1, ...more }).id
  const id = make('花房')
  const bill = (action: 'SaveIncome' | 'SaveExpenditure', money: number, more: object = {}): number =>
    ask(`FinanceService.${action}`, {
      money,
      income_date: '2026-03-10',
      expenditure_date: '2026-03-10',
      paytype_id,
      project_id: id,
      ...more,
    }).id
  const owe = { employee_id, project_id: id, date: '2026-03-10' }
  const show = (fields: object = {}): Reply =>
    ask('ProjectService.GetProjectInfo', { projectId: id, ...fields })
  const budget = (fields: object = {}): Reply[] => ask('ProjectService.GetBudgetList', fields).BudgetList
  return { ask, addUser, book, id, make, bill, owe, show, budget }
}

test('a project’s profit follows from its records, and its costs use up its budget', () => {
  const { ask, addUser, book, id, bill, owe, show, budget } = open()
  bill('SaveIncome', 1000, { charge_amount: 6, is_duplicate_bill_judgment: 0 })
  const spent = bill('SaveExpenditure', 300)
  const claim = book.save(reimbursement, { ...owe, money: 50 })
  book.save(payroll, { ...owe, amount: 200, paid_amount: 80 })
  book.save(piecework, { ...owe, amount: 40, status: 2 })
  book.save(piecework, { ...owe, amount: 70, status: 1 }) // on a payroll sheet, which counts itself
  const all = {
    income_sum: '1000.00',
    expenditure_sum: '306.00',
    profit_sum: '484.00',
    topay_sum: '170.00',
    total_payroll: '120.00',
    total_payroll_peicework: '40.00',
    total_reimbursement: '50.00',
  }
  expect(show()).toMatchObject(all)
  expect(show({ start_time: '2026-03-11' })).toMatchObject({ profit_sum: '0.00', income_sum: '0.00' })
  const listed = ask('ProjectService.GetProjectList', { is_list: 1, keyword: '花房' }).ProjectList[0]
  expect(listed).toMatchObject({ profit_sum: '484.00', begin_date: '1900-01-01' })

  // The bill that pays an expense claim counts instead of the claim.
  bill('SaveExpenditure', 50, { relation_id: claim.id, relation_type: 2 })
  expect(show()).toMatchObject({
    ...all,
    expenditure_sum: '356.00',
    total_reimbursement: '0.00',
    topay_sum: '120.00',
  })

  ask('ProjectService.SaveBudget', { project_id: id, amount: '500' })
  expect(budget({ sort_order: 2 })[0]).toMatchObject({
    project_name: '花房',
    amount: '500.00',
    total_paid: '510.00',
    balance: '-10.00',
    paid_amount: '350.00',
    payroll_commission_amount: '160.00',
    percent: 102,
  })
  const flow = ask('ProjectService.GetBudgetFinanceFlow', { project_id: id, pageSize: 2 })
  expect([flow.RecordCount, flow.FinanceFlow.length]).toEqual([4, 2])
  // The totals of a budget need no further right, but the records behind them do.
  const clerk = addUser(rightsFor(['budget_list', 'project_list', 'expenditure_list'], ['show', 'view']))
  for (const action of ['GetBudgetFinanceFlow', 'GetProjectFinanceFlow']) {
    const { FinanceFlow } = clerk.ask(`ProjectService.${action}`, { project_id: id })
    expect(new Set(FinanceFlow.map((row: Reply) => row.data_type))).toEqual(new Set(['expenditure']))
  }
  expect(() => ask('ProjectService.SaveBudget', { project_id: id, amount: '-1' })).toThrow('不能小于0')

  ask('FinanceService.DeleteExpenditure', { expenditureId: spent })
  expect(show().profit_sum).toBe('784.00')
  expect(() => ask('ProjectService.DeleteProject', { projectId: id })).toThrow('不能删除')
  const { FinanceFlow } = ask('ProjectService.GetProjectFinanceFlow', { project_id: id })
  expect(FinanceFlow.map((row: Reply) => [row.flow_type, row.amount])).toEqual([
    ['支出', '50.00'],
    ['收入', '1000.00'],
  ])
})

test.each([
  [1, '80.00'],
  [2, '0.00'],
])('material from the stock uses up a budget if projects include stock movements (%i)', (setting, used) => {
  const { ask, stock, head, line } = openShop({ project_include_inoutbound: setting })
  const project_id = ask('ProjectService.SaveProject', { project_name: '花房', position: 1 }).id
  const move = (action: string, quantity: number) =>
    stock(action, { ...head, project_id, product_data: [line(quantity, { purchase_price: 10 })] })
  move('SaveOutbound', 10)
  move('SaveInbound', 2) // what was left over
  const [budget] = ask('ProjectService.GetBudgetList', { keyword: '花房' }).BudgetList
  const { FinanceFlow } = ask('ProjectService.GetBudgetFinanceFlow', { project_id })
  const listed = FinanceFlow.reduce((sum: number, row: Reply) => sum + Number(row.amount), 0)
  expect([budget.total_paid, listed.toFixed(2)]).toEqual([used, used])
})

test('a payment that settles a debt of a project counts once, even if the bill belongs to another project', () => {
  const { ask, book, id, bill, show } = open()
  const payee_id = book.first(counterparty)!.id
  const debt = book.save(receivable, { amount: 500, date: '2026-03-02', payee_id, project_id: id })
  bill('SaveIncome', 300, {
    income_date: '2026-03-12',
    payee_id,
    project_id: 0,
    relation_id: debt.id,
    relation_type: 1,
  })
  const figures = (project_detail_show_type: 1 | 2, fields: object = {}) => {
    const info = show({ project_detail_show_type, ...fields })
    return [info.total_income, info.total_receivable, info.profit_sum]
  }
  expect(figures(1)).toEqual(['0.00', '500.00', '500.00'])
  expect(figures(2)).toEqual(['300.00', '200.00', '500.00'])
  // By the date of payment.
  expect(figures(2, { start_time: '2026-03-10' })).toEqual(['300.00', '0.00', '300.00'])
  // By the date of entry, which is the 15th.
  expect(figures(1, { start_time1: '2026-03-14', end_time1: '2026-03-16' })).toEqual(figures(1))
  expect(figures(1, { end_time1: '2026-03-14' })).toEqual(['0.00', '0.00', '0.00'])
  const incomes = (project_detail_show_type: 1 | 2) => {
    const fields = { project_id: id, project_detail_show_type }
    const { RecordCount, TotalMoney } = ask('FinanceService.GetIncomeList', fields)
    return [RecordCount, TotalMoney]
  }
  expect([incomes(1), incomes(2)]).toEqual([
    [0, '0.00'],
    [1, '300.00'],
  ])
})

test('a credit of one project that settles the debt of another is listed in both', () => {
  const { ask, book, id, make, bill } = open()
  const payee_id = book.first(counterparty)!.id
  const owe = (amount: number, project_id: number) =>
    book.save(payable, { amount, date: '2026-03-02', payee_id, project_id }).id
  const other = make('花店')
  const [debt, credit] = [owe(100, id), owe(-30, other)]
  ask('FinanceService.MinusHGCancellation', {
    data_id: credit,
    cancellation_type: 2,
    cancellation_ids: debt,
    cancellation_amount: 30,
  })
  bill('SaveExpenditure', 5, { expenditure_date: '2026-03-12' })
  const listed = (project_id: number, page: object = {}) => {
    const fields = { project_id, project_detail_show_type: 2, ...page }
    const { ExpenditureList, ...reply } = ask('FinanceService.GetExpenditureList', fields)
    const rows = ExpenditureList.map((row: Reply) => [row.money, row.credit_id ?? 0])
    return [rows, reply.RecordCount, reply.TotalMoney]
  }
  expect(listed(id)).toEqual([[['5.00', 0], ['30.00', credit]], 2, '35.00']) // prettier-ignore
  expect(listed(id, { pageSize: 1, pageIndex: 2 })[0]).toEqual([['30.00', credit]])
  expect(listed(other)).toEqual([[['-30.00', credit]], 1, '-30.00'])
})

test('a new project is added first, last or at the given position', () => {
  const { ask, book, make } = open()
  const places = () =>
    book.all(project, { order: 'sort_id' }).map(({ project_name, sort_id }) => `${sort_id} ${project_name}`)
  make('最前', { position: 2 })
  make('中间', { position: 3, sort_id: 50 })
  make('最后', { position: 1 })
  const [first, second, ...rest] = places()
  expect([first, second, ...rest.slice(-3)]).toEqual([
    '1 最前',
    '2 云杉咖啡新店布置',
    '50 中间',
    '99 花房',
    '100 最后',
  ])
  const { id } = book.first(project, { project_name: '中间' })!
  ask('ProjectService.SaveProject', { projectId: id, project_name: '中间', position: 3, sort_id: 40 })
  expect(places().at(-3)).toBe('40 中间')
})

test('a shop is a project with a few more fields', () => {
  const { ask, make, bill } = open()
  const facts = {
    project_name_short: '花房',
    contact_number: '0871',
    business_hours: '9-18',
    address: '翠湖',
  }
  const shop = make('翠湖店', { is_shop: 1, ...facts })
  expect(ask('ProjectService.GetProjectList', { is_shop: 1 }).ProjectList).toMatchObject([{ id: shop }])
  expect(ask('ProjectService.GetProjectInfo', { projectId: shop }).ProjectInfo).toMatchObject(facts)
  // Shops can't be disabled, so the message doesn't suggest it.
  bill('SaveIncome', 5, { project_id: shop })
  expect(() => ask('ProjectService.DeleteProject', { projectId: shop })).toThrow(/不能删除$/)
})
