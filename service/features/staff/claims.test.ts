import { expect, test } from 'vitest'
import { auditSetting, periodLock } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { department, employee } from '../../records/masterData/staff'
import { allFigures } from '../statistics/allFigures.testing'

function open({ approved = false } = {}) {
  const { ask, book, company, addUser } = openCompany()
  const { id: user_id } = company.actor.user
  if (approved)
    book.save(auditSetting, {
      workflow_type: 51,
      audit_mode: 1,
      audit_user_list: [{ user_id, user_name: '林青', audit_user_group_id: 0 }],
    })
  const employeeId = (real_name: string) => book.first(employee, { real_name })!.id
  const [zhou, han] = [employeeId('周禾'), employeeId('韩冬')]
  const travel = book.first(category, { category_name: '差旅费' })!.id
  const claim = { employee_id: zhou, money: 300, date: '2026-03-10', category_id: travel }
  const saveClaim = (fields: object): number =>
    ask('EmployeeService.SaveReimbursementByUserId', { ...claim, ...fields }).id
  const accounts = ask('CategoryService.GetCategoryList', { category_type: 'paytype' }).CategoryList
  const pay = (relation_id: number, money: number, more: object = {}): number =>
    ask('FinanceService.SaveExpenditure', {
      money,
      expenditure_date: '2026-03-11',
      paytype_id: accounts[0].category_id,
      category_id: travel,
      relation_id,
      relation_type: 2,
      ...more,
    }).id
  const show = (reimbursementId: number): Reply =>
    ask('EmployeeService.GetReimbursementInfo', { reimbursementId }).reimbursementInfo
  const list = (fields: object = {}): Reply => {
    const { reimbursementList, ...totals } = ask('EmployeeService.GetReimbursementList', fields)
    const { total_amount, total_audited_amount, total_unaudit_amount } = totals
    const ids = reimbursementList.map(({ id }: Reply) => id)
    return [ids, total_amount, total_audited_amount, total_unaudit_amount]
  }
  return { ask, book, addUser, claim, saveClaim, pay, show, list, han }
}

test('a claim is approved, paid by a bill, and open again when the bill is deleted', () => {
  const { ask, saveClaim, pay, show, list, han } = open({ approved: true })
  const [id, other, refused] = [
    saveClaim({}),
    saveClaim({ employee_id: han, money: 80 }),
    saveClaim({ money: 20 }),
  ]
  expect(show(id)).toMatchObject({
    money: '300.00',
    status_cn: '待报销',
    audit_status_cn: '待审核',
    action_list: { audit: '1', edit: '1', transfer_expenditure: '0', view_expenditure: '0' },
  })
  expect(() => pay(id, 300)).toThrow('该报销单未通过审核')
  const decide = (reimbursementId: number, auditType: 1 | 2) =>
    ask('EmployeeService.AuditReimbursement', { reimbursementId, auditType })
  decide(id, 1)
  decide(refused, 2)

  const bill = pay(id, 300)
  expect(show(id)).toMatchObject({
    status_cn: '已报销',
    expenditure_id: bill,
    expenditure_list: [{ id: bill, category_name: '差旅费', amount: '300.00' }],
    action_list: {
      edit: '0',
      delete: '0',
      change_status: '0',
      transfer_expenditure: '0',
      view_expenditure: '1',
    },
  })
  // A paid claim can't be deleted or reopened before its bill.
  const reimbursementId = id
  for (const action of ['DeleteReimbursement', 'ReimbursementChangeStatus'])
    expect(() => ask(`EmployeeService.${action}`, { reimbursementId })).toThrow('请先删除关联的支出账单')

  const all = [refused, other, id]
  expect(list()).toEqual([all, '400.00', '300.00', '80.00'])
  expect(list({ status: 0 })).toEqual([[other], '80.00', '0.00', '80.00'])
  expect(list({ status: 2 })).toEqual([[refused], '20.00', '0.00', '0.00'])
  expect(list({ status: 3, audit_status: 3 })).toEqual([[id], '300.00', '300.00', '0.00'])
  expect(list({ status: 10 })).toEqual([[], '0.00', '0.00', '0.00'])
  const { EmployeeList } = ask('EmployeeService.GetReimbursementEmployeeList')
  expect(EmployeeList.map((row: Reply) => Object.values(row).slice(1))).toEqual([
    ['韩冬', '0.00', '80.00'],
    ['周禾', '300.00', '0.00'],
  ])

  ask('FinanceService.DeleteExpenditure', { expenditureId: bill })
  expect(show(id)).toMatchObject({ status_cn: '待报销', action_list: { transfer_expenditure: '1' } })
  expect(list({ status: 10 })[0]).toEqual([id])
})

test('claims can use only the petty cash that no pending bill uses', () => {
  const { ask, book, claim, saveClaim, pay, show } = open()
  const { id: user_id } = book.actor.user
  const audit_user_list = [{ user_id, user_name: '', audit_user_group_id: 0 }]
  const { id: setting } = book.getOrCreate(auditSetting, { workflow_type: 2, module_id: 0 })
  book.save(auditSetting, { audit_mode: 1, audit_user_list }, setting)
  const { id: paytype_id } = book.first(account)!
  const payout = { loan_type: 2, op_type: 1, employee_id: claim.employee_id, paytype_id, date: '2026-03-10' }
  ask('FinanceService.SaveLoan', { ...payout, money: 1400 })
  const [first, second] = [saveClaim({ money: 1000 }), saveClaim({ money: 1000 })]
  const available = () => show(second).petty_cash_amount
  expect(available()).toBe('1400.00')
  const bills = [pay(first, 1000, { paytype_id: -3 })]
  expect(available()).toBe('400.00')
  // The form now uses petty cash for a part of the second claim.
  bills.push(pay(second, 1000, { is_petty_cash_offset: 1, petty_cash_amount: 400 }))
  for (const expenditureId of bills) ask('FinanceService.AuditExpenditure', { expenditureId, auditType: 1 })
  expect([show(first).status_cn, show(second).status_cn, available()]).toEqual(['已报销', '已报销', '0.00'])
})

test('claims of a locked period can be neither approved nor reopened', () => {
  const { ask, book, saveClaim } = open({ approved: true })
  const [approved, pending] = [saveClaim({}), saveClaim({})]
  const approve = (reimbursementId: number) =>
    ask('EmployeeService.AuditReimbursement', { reimbursementId, auditType: 1 })
  approve(approved)
  book.save(periodLock, { type: 1, date: '2026-03-11' })
  expect(() => approve(pending)).toThrow('已封账')
  expect(() => ask('EmployeeService.ReimbursementChangeStatus', { reimbursementId: approved })).toThrow(
    '已封账',
  )
})

test('a paid claim is an expense of its own month in all reports, and its bill is listed by the date of payment', () => {
  const { ask, book, saveClaim, pay } = open()
  const expenditure_date = '2024-03-11'
  const office = book.first(category, { category_name: '办公费' })!.id
  const place = { project_id: book.first(project)!.id, department_id: book.first(department)!.id }
  const report = (action: string, month: string, more: object = {}): Reply =>
    ask(`FinanceService.${action}`, {
      ...allFigures,
      profit_statistics_mode: 1,
      start_time: `${month}-01`,
      end_time: `${month}-29`,
      ...more,
    })
  const sums = (rows: Reply[]) => rows.map(({ category_name, amount }) => [category_name, Number(amount)])
  const view = (month: string) => {
    const { total_profit, expenditure_list, reimbursement_list } = report('ProfitStatistic2', month)
    const parts = ['ProjectStatistic', 'DepartmentStatistic'].flatMap(
      (action) => report(action, month).data_list,
    )
    const bills = report('GetExpenditureList', month, { ...place, project_detail_show_type: 1 })
    return {
      profit: total_profit,
      expenses: sums(expenditure_list),
      openClaims: sums(reimbursement_list),
      // Expenses and open claims of the project and the department.
      parts: parts.map((row: Reply) => [Number(row.amount_2), Number(row.amount_8)]),
      bills: bills.ExpenditureList.map(({ id }: Reply) => id),
      billTotal: bills.TotalMoney,
    }
  }
  const nothing = { profit: '0.00', expenses: [], openClaims: [], parts: [], bills: [], billTotal: '0.00' }
  const unpaid = {
    ...nothing,
    profit: '-300.00',
    openClaims: [['差旅费', 300]],
    parts: [
      [0, 300],
      [0, 300],
    ],
  }

  const claim = saveClaim({ date: '2024-02-10', ...place })
  expect(['2024-02', '2024-03'].map(view)).toEqual([unpaid, nothing])
  const first = pay(claim, 100, { ...place, expenditure_date })
  expect(['2024-02', '2024-03'].map(view)).toEqual([
    {
      profit: '-300.00',
      expenses: [['差旅费', 100]],
      openClaims: [['差旅费', 200]],
      parts: [
        [100, 200],
        [100, 200],
      ],
      bills: [],
      billTotal: '0.00',
    },
    { ...nothing, bills: [first], billTotal: '100.00' },
  ])
  const second = pay(claim, 200, { ...place, expenditure_date, category_id: office })
  expect(['2024-02', '2024-03'].map(view)).toEqual([
    {
      profit: '-300.00',
      expenses: [
        ['办公费', 200],
        ['差旅费', 100],
      ],
      openClaims: [],
      parts: [
        [300, 0],
        [300, 0],
      ],
      bills: [],
      billTotal: '0.00',
    },
    { ...nothing, bills: [second, first], billTotal: '300.00' },
  ])
  // Reports that leave out claims, or count only money that was paid, show the payment.
  for (const criteria of [{ reimbursement_ids: '' }, { profit_statistics_mode: 2 }])
    expect(report('ProfitStatistic2', '2024-03', criteria).total_profit).toBe('-300.00')

  for (const expenditureId of [first, second]) ask('FinanceService.DeleteExpenditure', { expenditureId })
  expect(['2024-02', '2024-03'].map(view)).toEqual([unpaid, nothing])
})

test('a claim for an invoice that was already a payable counts only once', () => {
  const { ask, book, saveClaim, pay } = open()
  const payee_id = book.first(counterparty)!.id
  const category_id = book.first(category, { category_type: 'payabletype' })!.id
  ask('FinanceService.SavePayable', { payee_id, category_id, amount: 60, date: '2024-01-05' })
  pay(saveClaim({ date: '2024-02-10', money: 100 }), 100, {
    payee_id,
    expenditure_date: '2024-03-11',
    is_receivablepayable_offset: 1,
  })
  const profits = ['2024-01', '2024-02', '2024-03'].map(
    (month) =>
      ask('FinanceService.ProfitStatistic2', {
        ...allFigures,
        profit_statistics_mode: 1,
        start_time: `${month}-01`,
        end_time: `${month}-31`,
      }).total_profit,
  )
  expect(profits).toEqual(['-60.00', '-40.00', '0.00'])
})

test('users without the right to see claims see their own', () => {
  const { addUser, saveClaim, claim } = open()
  const clerk = addUser({ reimbursement_list: { add: 1 } })
  const getClaimAsClerk = (reimbursementId: number) =>
    clerk.ask('EmployeeService.GetReimbursementInfo', { reimbursementId }).reimbursementInfo
  const other = saveClaim({})
  expect(() => getClaimAsClerk(other)).toThrow('暂无该权限')
  expect(() => clerk.ask('EmployeeService.GetReimbursementList')).toThrow('暂无该权限')
  const own = clerk.ask('EmployeeService.SaveReimbursementByUserId', claim).id
  expect(getClaimAsClerk(own)).toMatchObject({
    money: '300.00',
    action_list: { edit: '0', transfer_expenditure: '0' },
  })
})

test('a partly paid claim stays open for the remaining amount', () => {
  const { ask, saveClaim, pay, show, list } = open()
  const id = saveClaim({ money: 342 })
  const first = pay(id, 100)
  expect(show(id)).toMatchObject({ status_cn: '待报销', action_list: { transfer_expenditure: '1' } })
  expect(list({ status: 10 })).toEqual([[id], '242.00', '100.00', '242.00'])
  pay(id, 242)
  expect(show(id)).toMatchObject({ status_cn: '已报销' })
  expect([list({ status: 10 })[0], list({ status: 3 })[0]]).toEqual([[], [id]])
  ask('FinanceService.DeleteExpenditure', { expenditureId: first })
  expect(show(id)).toMatchObject({ status_cn: '待报销' })
})

test('a partly paid claim can be reduced to what was paid, if the company refuses one of the receipts', () => {
  const { ask, saveClaim, pay, show } = open()
  const reimbursementId = saveClaim({ money: 500 })
  pay(reimbursementId, 480)
  const remove = () => ask('EmployeeService.DeleteReimbursement', { reimbursementId })
  for (const change of [remove, () => saveClaim({ reimbursementId, money: 479 })])
    expect(change).toThrow('已转为支出480.00,请先删除关联的支出账单')
  saveClaim({ reimbursementId, money: 480 })
  expect(show(reimbursementId)).toMatchObject({ status_cn: '已报销', action_list: { edit: '0' } })
})
