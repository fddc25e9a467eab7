import { expect, test } from 'vitest'
import { auditSetting, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { employee } from '../../records/basics/staff'
import { expenditure } from '../../records/money/bills'
import { fundApply } from '../../records/money/loans'

// Whatever the staff borrow, spend and claim, and however much of it is changed, refused or taken back: what an employee
// holds follows from the records, and each claim stands in one state, everywhere the same.

const fromPettyCash = -3

function openStaff(seed: number, approved: boolean) {
  const { upTo, one } = seededRandom(seed)
  const { ask, book } = openCompany()
  const finance = (action: string, fields: object = {}): Reply => ask(`FinanceService.${action}`, fields)
  const claims = (action: string, fields: object = {}): Reply => ask(`EmployeeService.${action}`, fields)
  const staff = book.all(employee, { limit: 3 }).map(({ id }) => id)
  const accounts = book.all(account, { limit: 2 }).map(({ id }) => id)
  const category_id = book.first(category, { category_type: 'expendituretype' })!.id
  const audit_user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  for (const workflow_type of approved ? [2, 51, 2002, 2102] : [])
    book.save(auditSetting, { workflow_type, audit_mode: 1, audit_user_list })

  const made = { loan1: [0], loan2: [0], apply: [0], claim: [0], bill: [0] }
  type Made = keyof typeof made
  const keep = (name: Made, { id }: Reply) => made[name].includes(id) || made[name].push(id)
  const any = (name: Made) => one(made[name].slice(-6))
  const money = (most = 100) => upTo(most * 100 + 1) / 100
  const day = () => `2026-03-${10 + upTo(9)}`
  const auditType = () => one([1, 1, 1, 2])
  const changes = () => one<object>([{ money: money() }, { employee_id: one(staff) }])
  const spent = () => {
    const date = day()
    const paid = { paytype_id: one([...accounts, fromPettyCash]), is_petty_cash_offset: upTo(2) }
    return { money: 1 + money(), date, expenditure_date: date, employee_id: one(staff), category_id, ...paid }
  }
  /** One of the loans, or of the petty cash. */
  const loan = () => {
    const loan_type = one([1, 2] as const)
    const name = `loan${loan_type}` as const
    return { name, loan_type, loanId: any(name) }
  }

  const lend = () => {
    const { name, loan_type } = loan()
    const relation_id = upTo(4) ? 0 : any('apply')
    const lent = { money: money(), employee_id: one(staff), paytype_id: one(accounts), date: day() }
    keep(name, finance('SaveLoan', { loan_type, op_type: one([1, 1, 2]), relation_id, ...lent }))
  }
  const claim = () => keep('claim', claims('SaveReimbursementByUserId', spent()))
  const pay = () => {
    const relation_id = any('claim')
    const { money: whole } = claims('GetReimbursementInfo', {
      reimbursementId: relation_id,
    }).reimbursementInfo
    const part = { money: one([whole, money(whole)]), relation_id, relation_type: 2 }
    keep('bill', finance('SaveExpenditure', { ...spent(), ...part }))
  }
  const decisions = [
    () => finance('AuditLoan', { ...loan(), auditType: auditType() }),
    () => claims('AuditReimbursement', { reimbursementId: any('claim'), auditType: auditType() }),
    () => finance('AuditExpenditure', { expenditureId: any('bill'), auditType: auditType() }),
  ]
  const steps = [
    lend,
    lend,
    claim,
    claim,
    pay,
    pay,
    pay,
    ...(approved ? [...decisions, ...decisions, ...decisions] : []),
    () => keep('apply', book.save(fundApply, { fund_type: one([1, 2]), employee_id: one(staff), money: 50 })),
    () => keep('bill', finance('SaveExpenditure', spent())),
    () => finance('SaveLoan', { ...loan(), ...changes() }),
    () => claims('SaveReimbursementByUserId', { reimbursementId: any('claim'), ...changes() }),
    () => finance('SaveExpenditure', { expenditureId: any('bill'), ...one([changes(), spent()]) }),
    () => claims('ReimbursementChangeStatus', { reimbursementId: any('claim') }),
    () => finance('ExpenditureChangeStatus', { expenditureId: any('bill') }),
    () => finance('DeleteLoan', loan()),
    () => finance('DeleteFundApply', { applyId: any('apply') }),
    () => claims('DeleteReimbursement', { reimbursementId: any('claim') }),
    () => finance('DeleteExpenditure', { expenditureId: any('bill') }),
  ]

  const all = { pageSize: 999 }
  const sum = (rows: Reply[], field: string) => round(rows.reduce((to, row) => to + Number(row[field]), 0))
  /** Whatever is held by now, a bill that stands moves nothing when somebody only adds a word to it. */
  function remark(id: number) {
    if (approved || !book.find(expenditure, id)) return
    const moved = () =>
      book.query('select * from effects where record = @id order by ledger, item, flow', { id })
    const before = moved()
    finance('SaveExpenditure', { expenditureId: id, detail: '补记' })
    expect(moved(), `bill ${id}`).toEqual(before)
  }

  function check() {
    made.bill.slice(-8).forEach(remark)
    for (const loan_type of [1, 2]) {
      const { EmployeeList } = finance('GetLoanEmployeeList', { loan_type, ...all })
      for (const employee_id of [0, ...staff]) {
        const holders = EmployeeList.filter((row: Reply) => !employee_id || row.employee_id === employee_id)
        const held = sum(holders, 'torepaid_amount')
        const { LoanList, ...told } = finance('GetLoanList', { loan_type, employee_id, ...all })
        const moved = LoanList.filter(({ status }: Reply) => status === 3)
        const out = moved.filter(({ category_id }: Reply) => [1, 3].includes(category_id))
        const lent = sum(out, 'money')
        const back = round(sum(moved, 'money') - lent)
        expect(held).toBeGreaterThanOrEqual(0)
        expect(told, `${loan_type} of ${employee_id}`).toMatchObject({
          total_loan_amount: lent.toFixed(2),
          total_repayment_amount: back.toFixed(2),
          total_torepaid_amount: held.toFixed(2),
        })
        expect(held).toBe(round(lent - back))
      }
    }
    const { reimbursementList, ...told } = claims('GetReimbursementList', all)
    const states = [0, 1, 2, 3].map((status) => claims('GetReimbursementList', { status, ...all }))
    const found = states.flatMap((state, status) =>
      state.reimbursementList.map(({ id }: Reply) => [id, status]),
    )
    expect(new Map(found)).toEqual(new Map(reimbursementList.map(({ id, status }: Reply) => [id, status])))
    expect(found).toHaveLength(reimbursementList.length)
    for (const { id, money, billed } of reimbursementList)
      expect(Number(billed), `paid of claim ${id}`).toBeLessThanOrEqual(Number(money))
    const { total_audited_amount, total_unaudit_amount } = claims('GetReimbursementEmployeeList')
    expect(told).toMatchObject({ total_audited_amount, total_unaudit_amount })
  }
  return { book, step: () => one(steps)(), check }
}

test.each([
  [1, false],
  [2, true],
])('what the staff hold and claim agrees, whatever happened to it (%i)', (seed, approved) =>
  runRandomSteps(openStaff(seed, approved)),
)
