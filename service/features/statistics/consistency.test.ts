import { expect, test } from 'vitest'
import { balance, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { department, employee } from '../../records/masterData/staff'
import { commission } from '../../records/deals/commissions'
import { payroll } from '../../records/production/wages'
import { debtFlows } from '../../records/money/debts'
import { reimbursement } from '../../records/money/expenseClaims'
import type { Reply } from '../../testing'
import { openShop } from '../trade/shop.testing'
import { allFigures } from './allFigures.testing'

// Runs random trades, payments and deletions for several projects and departments. Afterwards, a figure has the same value
// in all reports, and the parts of each total add up to it.

const sum = <Row extends object>(rows: Row[] = [], of: keyof Row & string) =>
  round(rows.reduce((total, row) => total + Number(row[of]), 0))
const april = { start_time: '2026-03-05', end_time: '2026-03-12' }

function openBooks(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const { ask, stock, book, ...shop } = openShop()
  const { payee_id, paytype_id, typed, sell, buy, paid } = shop
  const parties = [payee_id, book.save(counterparty, { customer_name: '恒信' }).id]
  const accounts = [paytype_id, book.save(account, { paytype_name: '微信' }).id]
  const projects = [0, 0, book.first(project)!.id, book.save(project, { project_name: '花房' }).id]
  const departments = [0, 0, book.save(department, { department_name: '门市部' }).id]
  const staff = [0, book.save(employee, { real_name: '周禾', department_id: departments[2]! }).id]
  const types = (type: string) => [0, ...book.ids(category, { where: { category_type: type, parent_id: 0 } })]
  const money = (most = 300) => (1 + upTo(most * 100)) / 100
  const date = () => `2026-03-${String(1 + upTo(15)).padStart(2, '0')}`
  const about = () => ({
    payee_id: one(parties),
    project_id: one(projects),
    department_id: one(departments),
  })
  const finance = (action: string, fields: object = {}): Reply => ask(`FinanceService.${action}`, fields)
  const made: (() => unknown)[] = []

  function bill(side: 'Income' | 'Expenditure', more: object = {}) {
    const type = side === 'Income' ? 'incometype' : 'expendituretype'
    const day = date()
    const part = () => ({ paytype_id: one(accounts), money: money(), category_id: one(types(type)) })
    const parts = [part(), { ...part(), charge_amount: 0.4 }]
    const whole = upTo(4)
      ? { ...part(), charge_amount: one([0, 0.6]) }
      : { money: sum(parts, 'money'), charge_amount: 0.4, paytype_list: parts }
    const { id } = finance(`Save${side}`, {
      ...about(),
      ...whole,
      is_receivablepayable_offset: upTo(2),
      is_duplicate_bill_judgment: 0,
      income_date: day,
      expenditure_date: day,
      ...more,
    })
    const key = side === 'Income' ? 'incomeId' : 'expenditureId'
    made.push(() => finance(`Delete${side}`, { [key]: id }))
  }
  function debt(side: 'Receivable' | 'Payable') {
    const category_id = one(types(`${side.toLowerCase()}type`))
    const { id } = finance(`Save${side}`, { ...about(), amount: money(), date: date(), category_id })
    const amount = 0.5
    const bad_type = side === 'Receivable' ? 1 : 2
    const off = {
      bad_type,
      payee_id: one(parties),
      amount,
      cancellation_ids: id,
      cancellation_amount: amount,
    }
    made.push(() => finance('SaveAccountBad', { ...off, date: date() }))
  }
  function advance() {
    const [action, add_type] = one([
      ['SavePreReceivable', 'pre_receive'],
      ['SavePrePayable', 'pre_pay'],
    ])
    const charge_amount = one([0, 0.2])
    const paid = { amount: money(), charge_amount, paytype_id: one(accounts), date: date() }
    finance(action!, { ...about(), add_type, ...paid })
  }
  function deal() {
    const [sells, amount, op_type] = [upTo(2), one(['0', '1.5', '4']), one([1, 1, 2])]
    const more = { op_type, date: date(), employee_id: one(staff), ...about(), discount_amount: one([0, 1]) }
    const terms = { ...paid(amount), is_pre_amount_offset: upTo(2), category_id: typed('incometype') }
    const [name, key] = sells ? ['Sales', 'salesId'] : ['Purchase', 'purchaseId']
    const id = (sells ? sell : buy)(1 + upTo(3), more)
    const category_id = typed(sells ? 'incometype' : 'expendituretype')
    stock(`${name}Payment`, { [key]: id, ...terms, category_id })
    made.push(() => stock(`Revoke${name}`, { [key]: id }))
  }
  const owed = () => {
    const owing = { employee_id: staff[1]!, date: date(), project_id: one(projects), amount: money() }
    if (upTo(2)) book.save(one([payroll, commission]) as typeof commission, owing)
    else {
      const category_id = one(types('expendituretype'))
      const claim = book.save(reimbursement, { ...owing, ...about(), money: money(), category_id })
      made.push(() => bill('Expenditure', { relation_id: claim.id, relation_type: 2, money: 1 + upTo(9) }))
    }
  }
  const steps = [
    () => bill('Income'),
    () => bill('Income'),
    () => bill('Income', { paytype_id: -1, paytype_list: '', charge_amount: 0 }),
    () => bill('Expenditure'),
    () => bill('Expenditure'),
    () => debt('Receivable'),
    () => debt('Payable'),
    advance,
    deal,
    deal,
    owed,
    () => made.length && one(made)(),
  ]

  /** Sums what bills have settled of the debts in a ledger. */
  const sumSettled = (ledger: string, kind: string, range: { start_time?: string; end_time?: string }) =>
    book.query<{ amount: number }>(
      `select yuan(total(-amount)) as amount from effects
       where book = @book and ledger = @ledger and flow = ${debtFlows.paid} and date between @from and @to
         and record in (select id from records where kind = @kind)`,
      { ledger, kind, from: range.start_time ?? '', to: range.end_time ?? '~' },
    )[0]!.amount

  function check() {
    for (const range of [{}, april]) {
      for (const profit_statistics_mode of [1, 2]) {
        const criteria = { ...allFigures, ...range, profit_statistics_mode, pageSize: 999 }
        const whole = finance('ProfitStatistic2', criteria)
        const [byProject, byDepartment] = ['ProjectStatistic', 'DepartmentStatistic'].map((each) =>
          finance(each, criteria),
        )
        expect([byProject!.total_profit, byDepartment!.total_profit]).toEqual([
          whole.total_profit,
          whole.total_profit,
        ])
        for (const id of new Set(projects.slice(2))) {
          const own = { ...criteria, project_id: id }
          const [found, inside] = ['ProjectStatistic', 'DepartmentStatistic'].map((each) =>
            finance(each, own),
          )
          const { total_profit } = finance('ProfitStatistic2', own)
          expect([found!.total_profit, inside!.total_profit]).toEqual([total_profit, total_profit])
          expect(found!.data_list.length).toBeLessThan(2)
        }
        const amounts = (rows: Reply[]) => sum(rows, 'amount')
        expect(amounts(whole.income_list)).toBe(Number(whole.total_income_amount))
        expect(amounts(whole.expenditure_list)).toBe(Number(whole.total_expenditure_amount))
      }
      // The report by project matches the projects' own figures.
      const { data_list } = finance('ProjectStatistic', {
        ...allFigures,
        ...range,
        profit_statistics_mode: 1,
        inbound: 0,
        outbound: 0,
      })
      for (const { id, project_name } of book.all(project)) {
        const { profit_sum } = ask('ProjectService.GetProjectInfo', {
          projectId: id,
          ...range,
          project_detail_show_type: 1,
        })
        const found = data_list.find((row: Reply) => row.project_name === project_name)
        expect([project_name, found?.profit ?? '0.00']).toEqual([project_name, profit_sum])
      }

      const period = finance('AdvanceStatistic', { ...range, stat_type: 1 })
      // Without the amounts owed to staff, the profit equals that of the period report.
      const money = {
        ...allFigures,
        reimbursement_ids: '',
        payroll: 0,
        commission: 0,
        inbound: 0,
        outbound: 0,
      }
      const left = finance('ProfitStatistic2', { ...money, ...range, profit_statistics_mode: 1 })
      // It leaves out all bills that only pay debts, the period report only those whose debts were entered.
      const ofUnknownDebts =
        left.total_income_amount_received -
        sumSettled('receivable', 'income', range) -
        (left.total_expenditure_amount_paid - sumSettled('payable', 'expenditure', range))
      expect(Number(period.Profit)).toBe(round(Number(left.total_profit) + ofUnknownDebts))
      const turnover = finance('TurnoverStatistic', range)
      const lists = {
        1: finance('GetIncomeList', { ...range, status: 3 }),
        2: finance('GetExpenditureList', { ...range, status: 3 }),
      }
      expect([period.TotalSum_Income, period.TotalSum_Expenditure]).toEqual([
        lists[1].TotalMoney,
        lists[2].TotalMoney,
      ])
      expect(sum(period.IncomeTypeStatisticList, 'amount')).toBe(Number(period.TotalSum_Income))
      expect(sum(period.ExpenditureSponsorStatisticList, 'amount')).toBe(Number(period.TotalSum_Expenditure))
      expect(sum(period.RecevableStatisticList, 'amount')).toBe(Number(period.Total_Receivable))
      expect(sum(turnover.PayTypeStatisticList, 'amount')).toBe(Number(turnover.Total_Income))
      expect(round(Number(turnover.Total_Income) + Number(turnover.received_amount))).toBe(
        Number(period.TotalSum_Income),
      )

      const gross = stock('SalesGrossProfit', range)
      for (const by of ['CustomerRanking', 'EmployeeRanking', 'ProductRanking']) {
        const { total_quantity, total_amount, total_profit } = stock(by, range)
        expect([total_quantity, total_amount, total_profit]).toEqual([
          gross.total_quantity,
          gross.total_amount,
          gross.total_profit,
        ])
      }
      for (const op_type of [1, 2]) {
        const [products, lines] = ['GetSalesProductList', 'GetSalesProductFlow'].map((each) =>
          stock(each, { ...range, op_type, pageSize: 999 }),
        )
        expect([products!.total_amount, products!.total_quantity]).toEqual([
          lines!.total_amount,
          lines!.total_quantity,
        ])
        expect(sum(lines!.GetSalesProductFlow, 'amount')).toBe(Number(lines!.total_amount))
        expect(lines!.GetSalesProductFlow).toHaveLength(lines!.RecordCount)
      }
    }
    // Goods that left the stock are valued at the prices of their orders.
    const traded = (side: string, op_type: 1 | 2) =>
      Number(stock(`Get${side}ProductList`, { op_type, order_status: 2 }).total_amount)
    expect(Number(stock('OutboundSummary').total_price)).toBeCloseTo(
      traded('Sales', 1) + traded('Purchase', 2),
    )
    // The used budget of a project equals the sum of its listed records, which have the same amounts in other lists.
    for (const { project_id, ...used } of ask('ProjectService.GetBudgetList', { pageSize: 999 })
      .BudgetList as Reply[]) {
      const its = (action: string, fields: object = {}): Reply =>
        ask(action, { project_id, pageSize: 999, ...fields })
      const flow = its('ProjectService.GetBudgetFinanceFlow').FinanceFlow
      const unpaid = { pay_status: 1 }
      const wages = [
        its('EmployeeService.GetPayrollDetailList', unpaid),
        its('StockService.GetCommissionToPayList', unpaid),
      ]
      expect(used).toMatchObject({
        total_paid: sum(flow, 'amount').toFixed(2),
        payable_amount: its('FinanceService.GetPayableList').balance_amount,
        reimbursement_amount: its('EmployeeService.GetReimbursementList', { status: 10 }).total_amount,
        payroll_commission_amount: sum(wages, 'total_amount').toFixed(2),
      })
    }
    // The balances of the accounts equal income minus expenses.
    const flow = finance('GetFinanceFlow', { time_type: 2, start_time: 2026, end_time: 2026, pageSize: 9999 })
    const opened = book.all(account).reduce((total, each) => total + each.initial_balance, 0)
    const before = finance('GetFinanceFlow', { time_type: 2, start_time: 2025, end_time: 2025 })
    expect(round(opened + Number(flow.amount_balance) + Number(before.amount_balance))).toBe(
      balance(book, 'account').amount,
    )
    const period = finance('AdvanceStatistic', { ...april, stat_type: 1 })
    for (const customerId of parties) {
      const party = ask('CustomerService.GetCustomerInfo', { customerId, ...april })
      const named = ({ name }: Reply) => name === party.CustomerInfo.customer_name
      const bills = period.PayeeIncomeExpenditureList.find(named)
      const moved = ['RecevableStatisticList', 'PrePayableStatisticList'].map(
        (list) => period[list].find(named)?.amount ?? '0.00',
      )
      expect([bills?.income_amount ?? '0.00', ...moved]).toEqual([
        party.total_income,
        party.total_receivable,
        party.total_prepayable,
      ])
    }
    const debts = finance('DebtStatistic2', { debt_type: 1 })
    expect(Number(debts.TotalSum_UnReceive)).toBe(balance(book, 'receivable').amount)
    expect(
      round(
        Number(debts.TotalSum_Received) +
          Number(debts.TotalSum_UnReceive) +
          Number(debts.TotalSum_ReceivableBad),
      ),
    ).toBe(Number(debts.TotalSum_Receivable))
  }
  return { book, step: () => one(steps)(), check }
}

test.each([1, 2, 3])('reports match each other and the lists (seed %i)', (seed) =>
  runRandomSteps(openBooks(seed)),
)
