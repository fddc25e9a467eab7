import { expect, test } from 'vitest'
import { auditSetting, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { employee } from '../../records/masterData/staff'
import { expenditure } from '../../records/money/bills'
import { fundApply } from '../../records/money/loans'

// Random loans, expenses and claims are saved, changed, rejected and deleted. After each step the balances of employees must
// match the records, and all lists must show the same status of a claim.

const fromPettyCash = -3

function openStaff(seed: number, approved: boolean) {
  const { upTo, one } = seededRandom(seed)
  const { ask, book } = openCompany()
  const askFinance = (action: string, fields: object = {}): Reply => ask(`FinanceService.${action}`, fields)
  const askEmployees = (action: string, fields: object = {}): Reply =>
    ask(`EmployeeService.${action}`, fields)
  const staff = book.all(employee, { limit: 3 }).map(({ id }) => id)
  const accounts = book.all(account, { limit: 2 }).map(({ id }) => id)
  const category_id = book.first(category, { category_type: 'expendituretype' })!.id
  const audit_user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  for (const workflow_type of approved ? [2, 51, 2002, 2102] : [])
    book.save(auditSetting, { workflow_type, audit_mode: 1, audit_user_list })

  const createdIds = { loan1: [0], loan2: [0], apply: [0], claim: [0], bill: [0] }
  type RecordName = keyof typeof createdIds
  const storeId = (name: RecordName, { id }: Reply) =>
    createdIds[name].includes(id) || createdIds[name].push(id)
  const randomId = (name: RecordName) => one(createdIds[name].slice(-6))
  const money = (most = 100) => upTo(most * 100 + 1) / 100
  const day = () => `2026-03-${10 + upTo(9)}`
  const auditType = () => one([1, 1, 1, 2])
  const changes = () => one<object>([{ money: money() }, { employee_id: one(staff) }])
  const randomExpense = () => {
    const date = day()
    const paid = { paytype_id: one([...accounts, fromPettyCash]), is_petty_cash_offset: upTo(2) }
    return {
      money: 1 + money(),
      date,
      expenditure_date: date,
      employee_id: one(staff),
      category_id,
      ...paid,
    }
  }
  /** Returns a random employee loan or petty cash record. */
  const loan = () => {
    const loan_type = one([1, 2] as const)
    const name = `loan${loan_type}` as const
    return { name, loan_type, loanId: randomId(name) }
  }

  const lend = () => {
    const { name, loan_type } = loan()
    const relation_id = upTo(4) ? 0 : randomId('apply')
    const payout = { money: money(), employee_id: one(staff), paytype_id: one(accounts), date: day() }
    storeId(name, askFinance('SaveLoan', { loan_type, op_type: one([1, 1, 2]), relation_id, ...payout }))
  }
  const claim = () => storeId('claim', askEmployees('SaveReimbursementByUserId', randomExpense()))
  const pay = () => {
    const relation_id = randomId('claim')
    const { money: fullAmount } = askEmployees('GetReimbursementInfo', {
      reimbursementId: relation_id,
    }).reimbursementInfo
    const payment = { money: one([fullAmount, money(fullAmount)]), relation_id, relation_type: 2 }
    storeId('bill', askFinance('SaveExpenditure', { ...randomExpense(), ...payment }))
  }
  const decisions = [
    () => askFinance('AuditLoan', { ...loan(), auditType: auditType() }),
    () => askEmployees('AuditReimbursement', { reimbursementId: randomId('claim'), auditType: auditType() }),
    () => askFinance('AuditExpenditure', { expenditureId: randomId('bill'), auditType: auditType() }),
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
    () =>
      storeId('apply', book.save(fundApply, { fund_type: one([1, 2]), employee_id: one(staff), money: 50 })),
    () => storeId('bill', askFinance('SaveExpenditure', randomExpense())),
    () => askFinance('SaveLoan', { ...loan(), ...changes() }),
    () => askEmployees('SaveReimbursementByUserId', { reimbursementId: randomId('claim'), ...changes() }),
    () =>
      askFinance('SaveExpenditure', {
        expenditureId: randomId('bill'),
        ...one([changes(), randomExpense()]),
      }),
    () => askEmployees('ReimbursementChangeStatus', { reimbursementId: randomId('claim') }),
    () => askFinance('ExpenditureChangeStatus', { expenditureId: randomId('bill') }),
    () => askFinance('DeleteLoan', loan()),
    () => askFinance('DeleteFundApply', { applyId: randomId('apply') }),
    () => askEmployees('DeleteReimbursement', { reimbursementId: randomId('claim') }),
    () => askFinance('DeleteExpenditure', { expenditureId: randomId('bill') }),
  ]

  const allRows = { pageSize: 999 }
  const sum = (rows: Reply[], field: string) => round(rows.reduce((to, row) => to + Number(row[field]), 0))
  /** Saving a bill with only a new remark must leave its postings as they are, whatever the balance is now. */
  function checkRemark(id: number) {
    if (approved || !book.find(expenditure, id)) return
    const postings = () =>
      book.query('select * from effects where record = @id order by ledger, item, flow', { id })
    const before = postings()
    askFinance('SaveExpenditure', { expenditureId: id, detail: '补记' })
    expect(postings(), `bill ${id}`).toEqual(before)
  }

  function check() {
    createdIds.bill.slice(-8).forEach(checkRemark)
    for (const loan_type of [1, 2]) {
      const { EmployeeList } = askFinance('GetLoanEmployeeList', { loan_type, ...allRows })
      for (const employee_id of [0, ...staff]) {
        const debtors = EmployeeList.filter((row: Reply) => !employee_id || row.employee_id === employee_id)
        const balance = sum(debtors, 'torepaid_amount')
        const { LoanList, ...totals } = askFinance('GetLoanList', { loan_type, employee_id, ...allRows })
        const effective = LoanList.filter(({ status }: Reply) => status === 3)
        const payouts = effective.filter(({ category_id }: Reply) => [1, 3].includes(category_id))
        const paidOut = sum(payouts, 'money')
        const paidBack = round(sum(effective, 'money') - paidOut)
        expect(balance).toBeGreaterThanOrEqual(0)
        expect(totals, `${loan_type} of ${employee_id}`).toMatchObject({
          total_loan_amount: paidOut.toFixed(2),
          total_repayment_amount: paidBack.toFixed(2),
          total_torepaid_amount: balance.toFixed(2),
        })
        expect(balance).toBe(round(paidOut - paidBack))
      }
    }
    const { reimbursementList, ...totals } = askEmployees('GetReimbursementList', allRows)
    const states = [0, 1, 2, 3].map((status) => askEmployees('GetReimbursementList', { status, ...allRows }))
    const statusById = states.flatMap((state, status) =>
      state.reimbursementList.map(({ id }: Reply) => [id, status]),
    )
    expect(new Map(statusById)).toEqual(
      new Map(reimbursementList.map(({ id, status }: Reply) => [id, status])),
    )
    expect(statusById).toHaveLength(reimbursementList.length)
    for (const { id, money, billed } of reimbursementList)
      expect(Number(billed), `paid of claim ${id}`).toBeLessThanOrEqual(Number(money))
    const { total_audited_amount, total_unaudit_amount } = askEmployees('GetReimbursementEmployeeList')
    expect(totals).toMatchObject({ total_audited_amount, total_unaudit_amount })
  }
  return { book, step: () => one(steps)(), check }
}

test.each([
  [1, false],
  [2, true],
])('loans, petty cash and expense claims stay consistent through random changes (%i)', (seed, approved) =>
  runRandomSteps(openStaff(seed, approved)),
)
