import { expect, test } from 'vitest'
import { rightsFor, user } from '../../core'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { project } from '../../records/masterData/projects'
import { department, employee } from '../../records/masterData/staff'
import { commission } from '../../records/deals/commissions'
import { payroll, piecework, timework } from '../../records/production/wages'
import { receivable } from '../../records/money/debts'
import { reimbursement } from '../../records/money/expenseClaims'
import { loan } from '../../records/money/loans'
import type { Ask, Reply } from '../../testing'
import { openShop } from '../trade/shop.testing'
import { allFigures } from './allFigures.testing'

const year = { time_type: 2, start_time: 2026, end_time: 2026 }

test('reports ignore the records that are hidden from the user', () => {
  const { ask, addUser, book, company, payee_id, paytype_id, sell, receive, typed } = openShop()
  const add = (category_type: string, category_name: string) =>
    book.save(category, { category_type, category_name }).id
  const hidden = {
    paytype: book.save(account, { paytype_name: '账外' }).id,
    incometype: add('incometype', '机密收入'),
    expendituretype: add('expendituretype', '机密支出'),
    department: book.save(department, { department_name: '外场' }).id,
  }
  const [retail, rent] = [add('incometype', '零售'), add('expendituretype', '房租')]
  const date = '2026-03-10'
  const common = { date, payee_id, paytype_id, is_duplicate_bill_judgment: 0 }
  const enter = (action: string, fields: object): number =>
    ask(`FinanceService.${action}`, { ...common, ...fields }).id
  const earn = (fields: object = {}) =>
    enter('SaveIncome', { money: 10, category_id: retail, income_date: date, ...fields })
  const spend = (fields: object = {}) =>
    enter('SaveExpenditure', { money: 7, category_id: rent, expenditure_date: date, ...fields })
  const lend = (fields: object = {}) =>
    enter('SaveReceivable', { amount: 30, category_id: typed('receivabletype'), ...fields })
  earn()
  spend()
  receive(sell(2), 5)
  const debt = lend()
  // A transfer is visible with either of its accounts.
  const moved = { amount: 3, charge_amount: 1, transfer_paytype_id: hidden.paytype }
  enter('SavePayTypeTransfer', { ...moved, add_time: date })

  const reports = ['statistics_turnover', 'statistics_project_profit', 'statistics_advanced'] as const
  const clerk = addUser(
    rightsFor([...reports, 'finance_report', 'income_list', 'expenditure_list'], ['show']),
  )
  const classes = Object.fromEntries(
    Object.entries(hidden).map(([name, id]) => [name, { mode: 2, items: [{ data_id: id, data_name: '' }] }]),
  )
  const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  const readFigures = () => {
    const report = (name: string, fields: object = {}) => clerk.ask(`FinanceService.${name}`, fields)
    const profits = ['ProfitStatistic2', 'ProjectStatistic', 'DepartmentStatistic'].flatMap((name) =>
      [1, 2].map((profit_statistics_mode) => report(name, { ...allFigures, profit_statistics_mode })),
    )
    const turnover = report('TurnoverStatistic')
    return { turnover, profits, period: report('AdvanceStatistic'), flow: report('GetFinanceFlow', year) }
  }
  const before = readFigures()

  earn({ paytype_id: hidden.paytype })
  earn({ category_id: hidden.incometype })
  earn({ department_id: hidden.department })
  spend({ category_id: hidden.expendituretype, charge_amount: 1 })
  for (const part of [{ paytype_id: hidden.paytype }, { category_id: hidden.incometype }]) {
    const open = { paytype_id, category_id: retail }
    const paytype_list = [
      { ...open, money: 5 },
      { ...open, money: 4, ...part },
    ]
    earn({ money: 9, paytype_list })
  }
  lend({ department_id: hidden.department })
  const { id: employee_id } = book.save(employee, { real_name: '周禾', department_id: hidden.department })
  const owed = { employee_id, date, amount: 8 }
  book.save(payroll, owed)
  book.save(commission, owed)
  book.save(piecework, owed)
  book.save(timework, owed)
  book.save(reimbursement, { employee_id, date, money: 8 })
  book.save(loan, { employee_id, date, money: 8, category_id: 1, paytype_id })
  expect(readFigures()).toEqual(before)
  // The home tab shows the same figures as the report of the month.
  const month = clerk.ask('FinanceService.AdvanceStatistic', {
    start_time: '2026-3-18',
    end_time: '2026-3-18',
    stat_type: 2,
    sponsor_id: 0,
  })
  const { month_profit } = clerk.ask('UserService.GetStatisticSummary').StatisticSummary
  expect(month_profit).toBe(month.TotalSum_Profit)
  const { data_list } = ask('FinanceService.DepartmentStatistic', {
    ...allFigures,
    profit_statistics_mode: 1,
  })
  expect(data_list).toContainEqual(expect.objectContaining({ department_name: '外场', amount_7: '24.00' }))

  // Open amounts of debts and advances include payments through hidden accounts.
  const open = ({ period }: typeof before) =>
    [period.Total_Receivable, period.Total_PreReceivable].map(Number)
  const [owing, ahead] = open(before) as [number, number]
  earn({ money: 12, paytype_id: hidden.paytype, relation_type: 1, relation_id: debt })
  enter('SavePreReceivable', { add_type: 'pre_receive', amount: 6, paytype_id: hidden.paytype })
  expect(open(readFigures())).toEqual([owing - 12, ahead + 6])
})

test.each([
  { name: 'project', kind: project, report: 'ProjectStatistic' },
  { name: 'department', kind: department, report: 'DepartmentStatistic' },
])('who sees only one $name sees its whole profit, whichever bills have paid its debts', (only) => {
  const { ask, addUser, book, company, payee_id, paytype_id, typed, sell, receive } = openShop()
  const [fair, wedding] = ['展会', '婚礼'].map(
    (title) => book.save<any>(only.kind, { [`${only.name}_name`]: title }).id,
  )
  const leader = addUser(
    rightsFor(['project_list', 'budget_list', 'statistics_project_profit'], ['show', 'view']),
  )
  const classes = { [only.name]: { mode: 1, items: [{ data_id: fair!, data_name: '' }] } }
  const hidesOthers = { is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, leader.id, {
    scopes: { [book.id]: { classes, ...hidesOthers, [`is_restrict_${only.name}_data`]: 1 } },
  })
  const ofFair = (list: Reply[]) => list.filter((row) => row[`${only.name}_name`] === '展会')
  const readFigures = (who: Ask) =>
    [1, 2].map((basis) => {
      const fields = { ...allFigures, profit_statistics_mode: basis }
      const figures = [ofFair(who(`FinanceService.${only.report}`, fields).data_list)]
      if (only.kind !== project) return figures
      const page = { projectId: fair, project_detail_show_type: basis }
      const { ProjectInfo: _, ...sums } = who('ProjectService.GetProjectInfo', page)
      return [...figures, sums, ofFair(who('ProjectService.GetBudgetList').BudgetList)]
    })

  const date = '2026-03-10'
  const owe = (id: number | undefined, amount: number) => {
    const category_id = typed('receivabletype')
    ask('FinanceService.SaveReceivable', { payee_id, [`${only.name}_id`]: id, amount, date, category_id })
  }
  // An employee of another department gets a commission.
  const sold = sell(1, { [`${only.name}_id`]: fair })
  receive(sold, 10)
  const department_id = only.kind === department ? wedding : undefined
  const { id: employee_id } = book.save(employee, { real_name: '周禾', department_id })
  const commission_data = [{ id: 0, employee_id, amount: 2, date, category_name: '其他' }]
  ask('StockService.SaveSalesOtherCommission', { salesId: sold, commission_data })
  // Each payment belongs to another project or department than one of its debts, or to none.
  for (const [paidFor, ...owedFor] of [
    [fair, fair, wedding],
    [fair, undefined],
    [undefined, fair],
    [wedding, fair],
  ]) {
    for (const id of owedFor) owe(id, 30)
    const bill = { payee_id, paytype_id, category_id: typed('incometype'), is_receivablepayable_offset: 1 }
    const money = 30 * owedFor.length
    ask('FinanceService.SaveIncome', { ...bill, [`${only.name}_id`]: paidFor, money, income_date: date })
    expect(readFigures(leader.ask)).toEqual(readFigures(ask))
    for (const profit_statistics_mode of [1, 2]) {
      const totals = ['ProjectStatistic', 'DepartmentStatistic', 'ProfitStatistic2'].map(
        (report) =>
          leader.ask(`FinanceService.${report}`, { ...allFigures, profit_statistics_mode }).total_profit,
      )
      expect(new Set(totals).size, totals.join()).toBe(1)
    }
  }
})

/** Returns the profit that a user sees, by deal and by payment. */
const readProfits = ({ ask }: { ask: (action: string, fields: object) => Reply }) =>
  [1, 2].map((profit_statistics_mode) =>
    Number(ask('FinanceService.ProfitStatistic2', { ...allFigures, profit_statistics_mode }).total_profit),
  )

test('a payment into a hidden account changes no profit, whichever projects it and its debt belong to', () => {
  const { ask, addUser, book, company, payee_id, typed } = openShop()
  const fair = book.save(project, { project_name: '展会' }).id
  const paytype_id = book.save(account, { paytype_name: '账外' }).id
  const clerk = addUser(rightsFor(['statistics_project_profit'], ['show']))
  const classes = { paytype: { mode: 2, items: [{ data_id: paytype_id, data_name: '' }] } }
  const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  for (const [paidFor, owedFor] of [
    [fair, undefined],
    [undefined, fair],
  ]) {
    const debt = { payee_id, project_id: owedFor, amount: 30, category_id: typed('receivabletype') }
    ask('FinanceService.SaveReceivable', { ...debt, date: '2026-03-10' })
    const profits = readProfits(clerk)
    const bill = { payee_id, paytype_id, category_id: typed('incometype'), is_receivablepayable_offset: 1 }
    ask('FinanceService.SaveIncome', { ...bill, project_id: paidFor, money: 30, income_date: '2026-03-10' })
    expect(readProfits(clerk)).toEqual(profits)
  }
})

test('a payment that the leader of a project enters counts in his profit, although he can’t see its debt', () => {
  const { ask, addUser, book, company, payee_id, paytype_id, typed } = openShop()
  const project_id = book.save(project, { project_name: '展会' }).id
  const leader = addUser(rightsFor(['income_list', 'statistics_project_profit'], ['show', 'add']))
  const classes = { project: { mode: 1, items: [{ data_id: project_id, data_name: '' }] } }
  const scope = { classes, is_restrict_project_data: 1, is_restrict_department_data: 0 }
  company.patch(user, leader.id, { scopes: { [book.id]: scope } })
  const profits = readProfits(leader)
  const date = '2026-03-10'
  const debt = { payee_id, amount: 30, date, category_id: typed('receivabletype') }
  const { id } = ask('FinanceService.SaveReceivable', debt)
  const bill = { payee_id, paytype_id, category_id: typed('incometype'), is_receivablepayable_offset: 1 }
  leader.ask('FinanceService.SaveIncome', { ...bill, project_id, money: 30, income_date: date })
  expect(book.get(receivable, id).amount_balance).toBe(0)
  expect(readProfits(leader)).toEqual(profits.map((profit) => profit + 30))
})
