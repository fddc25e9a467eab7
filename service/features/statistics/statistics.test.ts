import { expect, test } from 'vitest'
import { Book, rightsFor } from '../../core'
import { account, transfer } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { addMonths } from '../../records/masterData/recurringDays'
import { department, employee } from '../../records/masterData/staff'
import { expenditure, income } from '../../records/money/bills'
import { product } from '../../records/goods/products'
import { receivable } from '../../records/money/debts'
import { payroll } from '../../records/production/wages'
import { type Reply, openCompany } from '../../testing'
import { openShop } from '../trade/shop.testing'

/** A day on which the sample data has no bills. */
const day = '2025-06-10'

function open() {
  const company = openCompany()
  const { book, ask } = company
  const [cash, bank] = book.all(account, { order: 'id' }).map(({ id }) => id) as [number, number]
  const typed = (category_type: string, category_name: string) =>
    book.first(category, { category_type, category_name })!.id
  const payee_id = book.first(counterparty)!.id
  const finance = (action: string, fields: object = {}): Reply => ask(`FinanceService.${action}`, fields)
  return { ...company, cash, bank, typed, payee_id, finance }
}

test('a bill that is split over accounts counts only with the parts in the requested categories', () => {
  const { book, ask, cash, bank, typed, finance } = open()
  const [sold, served] = [typed('incometype', '销售收入'), typed('incometype', '服务收入')]
  const project_id = book.save(project, { project_name: '花房' }).id
  const department_id = book.save(department, { department_name: '园艺部' }).id
  book.save(income, {
    date: day,
    money: 100,
    project_id,
    department_id,
    paytype_list: [
      { paytype_id: cash, money: 60, category_id: sold, charge_amount: 0 },
      { paytype_id: bank, money: 40, category_id: served, charge_amount: 1 },
    ],
    charge_amount: 1,
  })
  book.save(income, { date: day, money: 5, paytype_id: cash })
  const range = { start_time: day, end_time: day }
  const offered = (status?: number) =>
    ask('CategoryService.GetCategoryList', { category_type: 'incometype', status })
      .CategoryList.map((each: Reply) => each.category_id)
      .join()
  const sums = (incometype_ids: number | string) => {
    const bills = finance('AdvanceStatistic', { ...range, stat_type: 1, incometype_ids })
    const profit = finance('ProfitStatistic2', {
      ...range,
      profit_statistics_mode: 1,
      incometype_ids: incometype_ids || -1,
    })
    const [billRows, profitRows] = [bills.IncomeTypeStatisticList, profit.income_list]
    expect(billRows).toEqual(profitRows)
    expect(bills.TotalSum_Income).toBe(profit.total_income_amount)
    return billRows.map((each: Reply) => `${each.category_name} ${each.amount}`)
  }
  const all = ['销售收入 60.00', '服务收入 40.00', '未分类 5.00']
  expect(sums('')).toEqual(all)
  expect(sums(offered(1))).toEqual(all)
  expect(sums(served)).toEqual(['服务收入 40.00'])
  // The parts count only in the project and the department of their bill.
  const chosen = { ...range, profit_statistics_mode: 1, incometype_ids: served }
  const places = ['ProjectStatistic', 'DepartmentStatistic'].flatMap((action) =>
    finance(action, chosen).data_list.map((each: Reply) => [
      each.project_name ?? each.department_name,
      each.amount_1,
    ]),
  )
  expect(places).toEqual([
    ['花房', '40.00'],
    ['园艺部', '40.00'],
  ])
  // A kind of record without a selected category doesn't count.
  const none = finance('ProfitStatistic2', { ...range, profit_statistics_mode: 1 })
  expect([none.total_profit, none.income_list, none.charge_amount]).toEqual(['0.00', [], 0])
})

test('wages stay with the department in which the employee worked at that time', () => {
  const { book, finance } = open()
  const [shop, office] = ['门市部', '办公室'].map(
    (name) => book.save(department, { department_name: name }).id,
  )
  const worker = book.save(employee, { real_name: '周禾', department_id: shop })
  const { id } = book.save(payroll, { employee_id: worker.id, date: day, amount: 80 })
  book.save(employee, { department_id: office }, worker.id)
  book.save(payroll, { paid_amount: 30 }, id)
  book.save(payroll, { employee_id: worker.id, date: day, amount: 7 })
  const criteria = { start_time: day, end_time: day, profit_statistics_mode: 1, payroll: 1 }
  const wages = () =>
    finance('DepartmentStatistic', criteria).data_list.map((each: Reply) => [
      each.department_name,
      each.amount_7,
    ])
  expect(wages()).toEqual([
    ['办公室', '7.00'],
    ['门市部', '50.00'],
  ])

  // The department can be closed. Its wages keep its name, and can still be paid.
  book.remove(department, shop)
  book.save(payroll, { paid_amount: 60 }, id)
  expect(wages()).toContainEqual(['门市部', '20.00'])
})

test.each([
  [{ stat_type: 1, start_time: '2024-6-10', end_time: '2024-6-10', sponsor_id: 0 }, '1.00'],
  [{ stat_type: 2, start_time: '2024-6-10', end_time: '2024-6-10', sponsor_id: 0 }, '3.00'],
  [{ stat_type: 2, start_time: '2024-6', end_time: '2024-6', sponsor_id: 0 }, '3.00'],
  [{ stat_type: 3, start_time: '2024-01-01', end_time: '2024-01-01', sponsor_id: 0 }, '7.00'],
  // A request for a single day without a handler selects this day, whatever the grouping.
  [{ stat_type: 2, start_time: '2024-06-10', end_time: '2024-06-10' }, '1.00'],
  [{ stat_type: 3, start_time: '2024-06-30', end_time: '2024-06-30' }, '2.00'],
  [{ stat_type: 2, start_time: '2024-06-10', end_time: '2024-06-30' }, '3.00'],
  [{ stat_type: 1, start_time: '2024-06-11', end_time: '2024-07-31' }, '6.00'],
])('%o selects its day, month, year or range', (criteria, sum) => {
  const { book, cash, finance } = open()
  for (const [date, money] of [
    ['2024-06-10', 1],
    ['2024-06-30', 2],
    ['2024-07-31', 4],
  ] as const)
    book.save(income, { date, money, paytype_id: cash })
  expect(finance('AdvanceStatistic', criteria).TotalSum_Income).toBe(sum)
})

test('a payment that settles a debt adds nothing to turnover or profit', () => {
  const { book, cash, typed, payee_id, finance } = open()
  const { id } = book.save(receivable, { amount: 80, date: day, payee_id })
  const receipt = { money: 50, paytype_id: cash, payee_id, relation_id: id, relation_type: 1 }
  book.save(income, { ...receipt, date: '2025-06-20', bad_amount: 10 })
  const june = { start_time: '2025-06-01', end_time: '2025-06-30' }
  expect(finance('TurnoverStatistic', june)).toMatchObject({
    Total_Turnover: '80.00',
    Total_Income: '0.00',
    received_amount: '50.00',
    IncomeTypeStatisticList: [],
  })
  const profit = (profit_statistics_mode: 1 | 2, range: object = june) =>
    finance('ProfitStatistic2', {
      ...range,
      profit_statistics_mode,
      incometype_ids: -1,
      receivabletype_ids: -1,
    })
  expect(profit(1)).toMatchObject({ total_profit: '70.00', receivable_bad_amount: '10.00' })
  expect(profit(2)).toMatchObject({ total_profit: '50.00', total_income_amount: '50.00' })
  expect(profit(2)).not.toHaveProperty('receivable_list')
  // Nor does the payment of an invoice that was written before the company kept its books here.
  book.save(income, {
    money: 500,
    paytype_id: cash,
    date: day,
    category_id: typed('incometype', '收回应收款'),
  })
  expect(profit(1)).toMatchObject({ total_profit: '70.00', total_income_amount_received: '550.00' })
  // The report of the debt's date doesn't change: a write-off counts on its own date.
  expect(profit(1, { start_time: day, end_time: day }).total_profit).toBe('80.00')
  // The report on debts shows what was still open at the end of the period.
  const debts = (end_time: string) => {
    const period = { start_time: day, end_time }
    const { ReceivableStatisticList, RecordCount } = finance('DebtStatistic2', { debt_type: 1, ...period })
    const { payee_name: _, ...amounts } = ReceivableStatisticList[0]
    return [RecordCount, ...Object.values(amounts)]
  }
  expect(debts('2025-06-19')).toEqual([1, '80.00', '0.00', '80.00', '0.00'])
  expect(debts('2025-06-20')).toEqual([1, '80.00', '50.00', '20.00', '10.00'])
  expect(
    finance('DebtStatistic2', { debt_type: 1, start_time: '2025-06-11', end_time: '2025-06-30' }),
  ).toMatchObject({ RecordCount: 0, TotalSum_Receivable: '0.00' })
})

test('open debts are filtered by calendar months overdue; debts without a due date are never overdue', () => {
  const { book, payee_id, finance } = open()
  expect([addMonths('2026-03-31', -1), addMonths('2026-01-15', -3)]).toEqual(['2026-02-28', '2025-10-15'])
  const owe = (remark: string, account_period: string) =>
    book.save(receivable, { amount: 10, remark, account_period, date: day, payee_id })
  owe('今天到期', '2026-03-15')
  owe('满一个月', '2026-02-15')
  owe('超过一个月', '2026-02-14')
  owe('超过半年', '2025-09-14')
  owe('未约定', '')
  const aging = (fields: object = {}) =>
    finance('GetReceivableAging', fields).ReceivableAgingList.map(
      (row: Reply) => `${row.remark} ${row.overdue_days}`,
    )
  expect(aging()).toEqual(['超过半年 182', '超过一个月 29', '满一个月 28', '今天到期 0', '未约定 0'])
  const bands = [1, 2, 3, 4].map((overdue_days_type) => aging({ overdue_days_type }).join())
  expect(bands).toEqual(['满一个月 28', '超过一个月 29', '', '超过半年 182'])
  expect(aging({ keyword: '未约定' })).toEqual(['未约定 0'])
})

test('the ageing report agrees with the balance of each counterparty, whose credits cover the oldest debts', () => {
  const { book, finance } = open()
  const owe = (customer_name: string, ...debts: [amount: number, dueDate?: string][]) => {
    const { id: payee_id } = book.save(counterparty, { customer_name })
    for (const [amount, account_period] of debts)
      book.save(receivable, { amount, date: day, payee_id, account_period })
  }
  owe('王五', [10, '2025-01-01'], [10, '2025-01-02'], [20], [-14])
  owe('赵六', [0.3], [-0.1], [-0.2])
  owe('孙七', [10], [-14])
  const rows = (fields: object = {}) =>
    finance('GetReceivableAging', fields).ReceivableAgingList.map(
      (row: Reply) => `${row.payee_name} ${row.amount_balance}`,
    )
  expect(rows()).toEqual(['王五 6.00', '王五 20.00'])
  expect(rows({ overdue_days_type: 4 })).toEqual(['王五 6.00'])
})

test('the money flow has a row for each record, and its totals follow the settings', () => {
  const { book, cash, bank, payee_id, finance } = open()
  const parts = [cash, bank].map((paytype_id) => ({
    paytype_id,
    money: 50,
    charge_amount: 0,
    category_id: 0,
  }))
  book.save(income, { date: day, money: 100, paytype_list: parts })
  book.save(income, { date: day, money: -20, paytype_id: cash, detail: '退款' })
  book.save(expenditure, { date: day, money: 30, paytype_id: bank })
  book.save(transfer, { date: day, amount: 7, charge_amount: 1, paytype_id: cash, transfer_paytype_id: bank })
  book.save(receivable, { date: day, amount: 500, payee_id })
  const flow = (fields: object = {}) => {
    const criteria = { time_type: 1, start_time: '2025-6', end_time: '2025-6', ...fields }
    const { FinanceFlow, ...reply } = finance('GetFinanceFlow', criteria)
    const totals = [reply.total_amount_income, reply.total_amount_expenditure, reply.amount_balance]
    return [FinanceFlow.map((row: Reply) => `${row.flow_type} ${row.amount}`), totals]
  }
  const rows = ['收入 100.00', '收入 -20.00', '支出 -30.00', '转入 7.00', '转出 -8.00']
  expect(flow({ sort: 2 })).toEqual([rows, ['100.00', '51.00', '49.00']])
  finance('SaveFinanceFlowSetting', { show_expenditure: 0, show_receivable: 1 })
  expect(flow({ sort: 2 })).toEqual([
    rows.filter((row) => !row.startsWith('支出')),
    ['600.00', '21.00', '579.00'],
  ])
  expect(flow({ start_time: '2025-5', end_time: '2025-5' })).toEqual([[], ['0.00', '0.00', '0.00']])
})

test('stock movements are valued at the price of their document, even if prices have changed since', () => {
  const { stock, book, db, pot, sell, buy, receive, pay, line, head } = openShop()
  receive(sell(3, { discount_amount: 3 }), 27)
  pay(buy(4), 28)
  stock('SaveInbound', { ...head, product_data: [line(2, { purchase_price: 5 })] })
  const readFigures = () =>
    ['Inbound', 'Outbound'].map((way) => {
      const { total_quantity, total_price } = stock(`${way}Summary`)
      return [total_quantity, total_price]
    })
  const before = readFigures()
  expect(before).toEqual([
    [46, '278.00'], // 40 at 6 were there at first, 4 were bought at 7, 2 came in at 5
    [3, '27.00'],
  ])
  const later = new Book(db, book.id, { ...book.actor, now: '2026-04-02 10:00:00' })
  later.save(product, { purchase_price: 60 }, pot)
  expect(readFigures()).toEqual(before)
  later.patch(product, pot, { purchase_price: 6 })
})

test('transfers count only in reports of a single warehouse, and prices are hidden from users without the right', () => {
  const { addUser, stock, pot, warehouse_id, sell, receive } = openShop()
  stock('SaveWarehouse', { warehouse_name: '门店' })
  const places = stock('GetWarehouseList').WarehouseList as Reply[]
  const shop = places.find(({ warehouse_name }) => warehouse_name === '门店')!.id
  stock('SaveAllocation', {
    warehouse_id,
    to_warehouse_id: shop,
    date: '2026-03-11',
    product_data: [{ product_id: pot, unit: '个', quantity: 5 }],
  })
  receive(sell(3), 30)
  const moved = (action: 'Inbound' | 'Outbound', fields: object = {}) =>
    stock(`${action}Summary`, { start_time: '2026-03-10', end_time: '2026-03-15', ...fields })
  // Opening stock counts as goods that came in, as in the stock journal.
  expect([moved('Inbound').total_quantity, moved('Outbound').total_quantity]).toEqual([40, 3])
  expect(moved('Inbound', { warehouse_id: shop }).InboundSummaryList).toEqual([
    { product_name: '花盆', spec: '', unit: '个', inbound_count: 5, cost_price: '30.00' },
  ])
  expect(moved('Outbound', { warehouse_id }).total_quantity).toBe(8)

  const clerk = addUser(rightsFor(['stock_statistics_outbound', 'stock_sale_list'], ['show'])).ask
  const summary = clerk('StockService.OutboundSummary', { warehouse_id })
  expect([summary.total_quantity, summary.total_price]).toEqual([8, ''])
  expect(clerk('StockService.GetSalesProductList', { op_type: 1 })).toMatchObject({
    total_quantity: 3,
    total_amount: '',
  })
  expect(() => clerk('StockService.CustomerRanking')).toThrow('暂无该权限')
})
