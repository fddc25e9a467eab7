import { expect, test } from 'vitest'
import { balance, rightsFor } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { employee } from '../../records/masterData/staff'
import { fundApply } from '../../records/money/loans'

function open(loan_type: 1 | 2) {
  const { ask, addUser, book } = openCompany()
  const { id: paytype_id } = book.first(account)!
  const { id: employee_id } = book.first(employee, { real_name: '周禾' })!
  const before = balance(book, 'account').amount
  const common = { loan_type, employee_id, paytype_id, date: '2026-03-10' }
  const save = (op_type: number, money: number, more: object = {}): number =>
    ask('FinanceService.SaveLoan', { ...common, op_type, money, ...more }).id
  const remove = (loanId: number) => ask('FinanceService.DeleteLoan', { loanId, loan_type })
  const list = (fields: object = {}): Reply => ask('FinanceService.GetLoanList', { loan_type, ...fields })
  /** Returns the totals of the list, and the change of the account balances. */
  const state = () => {
    const { total_loan_amount, total_repayment_amount, total_torepaid_amount } = list()
    const moved = balance(book, 'account').amount - before
    return [total_loan_amount, total_repayment_amount, total_torepaid_amount, moved]
  }
  return { ask, addUser, book, save, remove, list, state, employee_id }
}

test.each([
  [1 as const, '借款', ['还款', '借款']],
  [2 as const, '备用金', ['归还备用金', '取用备用金']],
])('a repayment can’t exceed the balance (%s %s)', (loan_type, name, kinds) => {
  const { ask, save, remove, list, state, employee_id } = open(loan_type)
  const payoutId = save(1, 500)
  const repaymentId = save(2, 200)
  expect(state()).toEqual(['500.00', '200.00', '300.00', -300])
  expect(list().LoanList.map((row: Reply) => row.category_name)).toEqual(kinds)
  expect(list({ category_id: loan_type === 1 ? 2 : 5 })).toMatchObject({
    total_loan_amount: '0.00',
    total_repayment_amount: '200.00',
    total_torepaid_amount: '300.00',
  })

  expect(() => save(2, 300.01)).toThrow(`${name}余额不足,该员工当前余额为300.00元`)
  expect(() => remove(payoutId)).toThrow('余额不足')
  // An existing record keeps its category, whatever `op_type` says.
  save(3, 450, { loanId: payoutId })
  save(5, 450, { loanId: repaymentId })
  expect(state()).toEqual(['450.00', '450.00', '0.00', 0])

  const staff = (fields: object = {}): Reply =>
    ask('FinanceService.GetLoanEmployeeList', { loan_type, un_show_zero: 1, ...fields })
  expect(staff().RecordCount).toBe(0)
  remove(repaymentId)
  expect(staff()).toMatchObject({
    EmployeeList: [
      { employee_id, employee_name: '周禾', torepaid_amount: '450.00', department_name: '销售部' },
    ],
    total_torepaid_amount: '450.00',
  })
  expect(staff({ un_show_zero: 0 }).RecordCount).toBe(12)
  expect(staff({ un_show_zero: 0, status: 2, keyword: '若' }).EmployeeList).toHaveLength(1)
})

test('petty cash that paid a claim is listed, and is restored when the bill is deleted', () => {
  const { ask, addUser, book, save, list, state, employee_id } = open(2)
  save(1, 300)
  const category_id = book.first(category, { category_name: '差旅费' })!.id
  const spent = { employee_id, category_id, money: 200, date: '2026-03-10' }
  const relation_id = ask('EmployeeService.SaveReimbursementByUserId', spent).id
  const bill = { ...spent, expenditure_date: spent.date, paytype_id: -3, relation_type: 2, relation_id }
  const expenditureId = ask('FinanceService.SaveExpenditure', bill).id
  expect(state()).toEqual(['300.00', '200.00', '100.00', -300])

  const { id: loanId } = list({ category_id: 4 }).LoanList[0]
  const show = (): Reply => ask('FinanceService.GetLoanInfo', { loanId, loan_type: 2 }).LoanInfo
  expect(show()).toMatchObject({
    category_name: '报销备用金',
    expenditure_list: [{ id: expenditureId }],
    action_list: { edit: '0', delete: '0' },
  })
  // Only users who can open the bill see it here.
  const clerk = addUser(rightsFor(['petty_cash_list'], ['view']))
  ask('UserService.SaveUser_Step5', { id: clerk.id, is_restrict_project_data: 1 })
  const seen = clerk.ask('FinanceService.GetLoanInfo', { loanId, loan_type: 2 }).LoanInfo
  expect([seen.money, seen.expenditure_list]).toEqual(['200.00', []])
  // The bill shows the petty cash amount to every user who can open it. Otherwise its form would remove it.
  const payer = addUser(rightsFor(['expenditure_list'], ['view']))
  const { ExpenditureInfo } = payer.ask('FinanceService.GetExpenditureInfo', { expenditureId })
  expect(ExpenditureInfo.petty_cash_list).toMatchObject([{ id: 0, money: '200.00' }])
  ask('FinanceService.DeleteExpenditure', { expenditureId })
  expect(show()).toMatchObject({ status_cn: '已删除', is_recyclebin: 0, expenditure_list: [] })
  expect(state()).toEqual(['300.00', '0.00', '300.00', -300])
})

test('income never uses petty cash', () => {
  const { ask, book, save, state, employee_id } = open(2)
  save(1, 300)
  const category_id = book.first(category, { category_type: 'incometype' })!.id
  const earned = { employee_id, category_id, money: 60, income_date: '2026-03-10', is_petty_cash_offset: 1 }
  ask('FinanceService.SaveIncome', { ...earned, paytype_id: book.first(account)!.id })
  expect(state()).toEqual(['300.00', '0.00', '300.00', -240])
})

test('users who may only add expenses see the petty cash balance of an employee, but no records', () => {
  const { addUser, save, employee_id } = open(2)
  save(1, 300)
  const payer = addUser(rightsFor(['expenditure_list'], ['add']))
  const list = (fields: object) => payer.ask('FinanceService.GetLoanList', fields)
  expect(list({ loan_type: 2, employee_id })).toMatchObject({ LoanList: [], total_torepaid_amount: '300.00' })
  expect(() => list({ loan_type: 2 })).toThrow('暂无该权限')
  expect(() => list({ loan_type: 1, employee_id })).toThrow('暂无该权限')
})

test('a fund request is paid out once, and is open again when that record is deleted', () => {
  const { ask, book, save, remove, employee_id } = open(2)
  const apply = (fund_type: number) => book.save(fundApply, { fund_type, employee_id, money: 300 }).id
  const [applyId, other] = [apply(2), apply(1)]
  const show = (): Reply => ask('FinanceService.GetFundApplyInfo', { applyId }).FundApplyInfo
  const waiting = () =>
    ask('FinanceService.GetFundApplyList', { fund_type: 2, receive_status: 1 }).RecordCount
  expect([show().receive_status_cn, show().action_list.transfer, waiting()]).toEqual(['待转账', '1', 1])

  // It pays no more than was approved, and no other employee.
  const { id: colleague } = book.first(employee, { real_name: '陆远' })!
  const requireRequested = (money: number, fields: object) => {
    expect(() => save(1, 300.01, fields)).toThrow('金额不能大于申请金额300.00')
    expect(() => save(1, money, { ...fields, employee_id: colleague })).toThrow('只能支付给申请人周禾')
  }
  requireRequested(300, { relation_id: applyId })
  const loanId = save(1, 200, { relation_id: applyId })
  requireRequested(200, { loanId })
  save(1, 300, { loanId })
  expect(show()).toMatchObject({
    receive_status_cn: '待确认接收',
    loan_id: loanId,
    action_list: { transfer: '0' },
  })
  expect(waiting()).toBe(0)
  expect(() => save(1, 300, { relation_id: applyId })).toThrow('该申请已转为借款或备用金')
  expect(() => save(1, 300, { relation_id: other })).toThrow('该申请未通过审核')
  expect(() => ask('FinanceService.DeleteFundApply', { applyId })).toThrow('不能删除')

  remove(loanId)
  expect(show()).toMatchObject({ receive_status_cn: '待转账', loan_id: 0 })
  ask('FinanceService.DeleteFundApply', { applyId })
  expect(show().action_list).toMatchObject({ audit: '0', delete: '0', transfer: '0' })
})
