import { expect, test } from 'vitest'
import { approvalCodes, auditModes, auditStatuses } from '../../../src/shared/approvals'
import { auditSetting, balance } from '../../core'
import { eraseBook } from '../../core/erase'
import { rebuildAll } from '../../core/rebuild'
import { findBlockingReferences } from '../../core/references'
import type { Ask } from '../../testing'
import { openShop } from '../trade/shop.testing'
import { income, expenditure } from '../../records/money/bills'
import { payable, receivable } from '../../records/money/debts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { department } from '../../records/masterData/staff'

// While the correction of an approved bill awaits approval, the approved version counts.

const verdicts = { approved: 1, rejected: 2 }

/** Opens a shop whose administrator has to approve income and expenses. */
function open() {
  const shop = openShop()
  const { ask, book, paytype_id, payee_id, typed } = shop
  const finance: Ask = (action, fields) => ask(`FinanceService.${action}`, fields)
  const requireApproval = () => {
    const { id: user_id, name: user_name } = book.actor.user
    for (const workflow_type of [approvalCodes.income, approvalCodes.expense])
      book.save(auditSetting, { workflow_type, audit_user_list: [{ user_id, user_name }] })
  }
  const bill = {
    income: { payee_id, paytype_id, category_id: typed('incometype'), income_date: '2026-03-12' },
    expense: { paytype_id, category_id: typed('expendituretype'), expenditure_date: '2026-03-12' },
  }
  return { ...shop, finance, requireApproval, bill }
}

test('a bill whose correction waits settles no further debts, since it may get another counterparty', () => {
  const { finance, requireApproval, bill, book } = open()
  const { id: other } = book.save(counterparty, { customer_name: '赵六' })
  const debts = [bill.income.payee_id, other].map(
    (payee_id) => book.save(receivable, { payee_id, amount: 100, date: '2026-01-01' }).id,
  )
  requireApproval()
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, money: 50 })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  finance('SaveIncome', { ...bill.income, incomeId, payee_id: other, money: 100 })
  for (const debt of debts) {
    const settle = { income_id: incomeId, cancellation_ids: debt, cancellation_amount: 50 }
    expect(() => finance('ReceiveDebtByIncome', settle)).toThrow('该账单的更正待审核')
  }
  finance('AuditIncome', { incomeId, auditType: verdicts.rejected })
  expect(debts.map((item) => balance(book, 'receivable', { item }).amount)).toEqual([100, 100])
})

test('profits and contracts contain the approved amount of a bill while its correction waits', () => {
  const { ask, finance, requireApproval, bill, sell, receive, stock, line, payee_id, book } = open()
  const salesId = sell(4)
  receive(salesId, 0)
  const signed = { contract_type: 1, status: 1, payee_id, date: '2026-03-10', product_data: [line(10)] }
  const contractId = ask('ContractInvoiceService.SaveContract', signed).id
  requireApproval()

  const { id: expenditureId } = finance('SaveExpenditure', { ...bill.expense, money: 8 })
  const payment = { ...bill.income, contractId, pay_amount: 40, date: '2026-03-10' }
  ask('ContractInvoiceService.ContractPayment', payment)
  const incomeId = book.first(income, { contract_id: contractId })!.id
  finance('AuditExpenditure', { expenditureId, auditType: verdicts.approved })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  const relation_data = [{ relation_id: expenditureId }]
  stock('SaveSalesRelation', { salesId, relation_type: 1, relation_data })

  const amounts = () => [
    stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.other_expenditure,
    ask('ContractInvoiceService.GetContractInfo', { contractId }).ContactInfo.amount,
  ]
  finance('SaveExpenditure', { ...bill.expense, expenditureId, money: 9 })
  finance('SaveIncome', { incomeId, money: 41 })
  expect(amounts()).toEqual(['8.00', '40.00'])
  finance('AuditExpenditure', { expenditureId, auditType: verdicts.approved })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  expect(amounts()).toEqual(['9.00', '41.00'])
})

test('the second bill of an offset keeps its merged category if the correction of the first is rejected', () => {
  const { ask, finance, requireApproval, bill, book, payee_id } = open()
  const [claim, debt] = [receivable, payable].map(
    (kind) => book.save(kind, { payee_id, amount: 70, date: '2026-01-01' }).id,
  )
  const [category_id, to_category_id] = ['旧类', '新类'].map(
    (category_name) => book.save(category, { category_type: 'expendituretype', category_name }).id,
  )
  requireApproval()
  const { id: incomeId } = finance('Receivable_HG_Payable', {
    date: '2026-03-12',
    payee_id,
    amount: 70,
    paytype_id: bill.income.paytype_id,
    income_category_id: bill.income.category_id,
    expenditure_category_id: category_id,
    cancellation_ids: claim,
    cancellation_amount: 70,
    cancellation_ids2: debt,
    cancellation_amount2: 70,
  })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  finance('SaveIncome', { incomeId, detail: '更正' })
  ask('CategoryService.MergeCategory', { category_type: 'expendituretype', category_id, to_category_id })
  const categoryOfSecond = () => book.first(expenditure, { owner_id: incomeId })!.category_id
  expect(categoryOfSecond()).toBe(to_category_id)
  finance('AuditIncome', { incomeId, auditType: verdicts.rejected })
  expect(categoryOfSecond()).toBe(to_category_id)
})

test("a project of an approved bill can't be cleared, although a correction without it waits", () => {
  const { finance, requireApproval, bill, book } = open()
  const project_id = book.save(project, { project_name: '花园' }).id
  requireApproval()
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, money: 50, project_id })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  finance('SaveIncome', { ...bill.income, incomeId, project_id: 0 })
  const blocking = findBlockingReferences(book, `select id from records where id = ${project_id}`)
  expect([...blocking]).toEqual([[incomeId, project_id]])
})

test('a bill that is corrected back to its approved version needs no approval, and nor do later changes', () => {
  const { finance, bill, book } = open()
  const department_id = book.save(department, { department_name: '销售部' }).id
  const { id: user_id, name: user_name } = book.actor.user
  book.save(auditSetting, {
    workflow_type: approvalCodes.income,
    audit_mode: auditModes.separate,
    dept_audit_user_list: [{ item_id: department_id, user_list: [{ user_id, user_name }] }],
  })
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, money: 50 })
  const statusAfter = (fields: object) => {
    finance('SaveIncome', { incomeId, ...fields })
    return finance('GetIncomeInfo', { incomeId }).IncomeInfo.status_cn
  }
  const changes = [{ department_id }, { department_id: 0 }, { money: 60 }]
  expect(changes.map(statusAfter)).toEqual(['待审核', '已审核', '已审核'])
})

test('a corrected bill has the current name of its counterparty, also if the former one had the same', () => {
  const { finance, requireApproval, bill, book } = open()
  const [payee_id, other] = [1, 2].map(() => book.save(counterparty, { customer_name: '张三' }).id)
  requireApproval()
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, payee_id, money: 50 })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  finance('SaveIncome', { incomeId, payee_id: other })
  book.save(counterparty, { customer_name: '张三丰' }, other)
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  expect(book.get(income, incomeId).payee_name).toBe('张三丰')
})

test('the pictures of a correction and of its approvers are deleted with the data of the book', () => {
  const { finance, requireApproval, bill, book } = open()
  requireApproval()
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, money: 50 })
  const attach_list = [{ file_path: '/files/a.png' }]
  finance('AuditIncome', { incomeId, auditType: verdicts.approved, attach_list })
  finance('SaveIncome', { incomeId, attach_filepath: '/files/b.png' })
  expect(eraseBook(book)).toEqual(['/files/a.png', '/files/b.png'])
})

test('an update of the service removes former fields from both versions of a bill', () => {
  const { finance, requireApproval, bill, book, db } = open()
  requireApproval()
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, money: 50 })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  db.prepare("update records set fields = json_set(fields, '$.former_field', 7) where id = ?").run(incomeId)
  finance('SaveIncome', { ...bill.income, incomeId, money: 100 })
  rebuildAll(db)
  const versions = [book.get(income, incomeId, { withCorrection: true }), book.get(income, incomeId)]
  expect(versions).toMatchObject([{ money: 100 }, { money: 50 }])
  for (const version of versions) expect(version).not.toHaveProperty('former_field')
})

test('an update of the service keeps both versions of a bill, also if an older version has stored them', () => {
  const { finance, requireApproval, bill, payee_id, book, db } = open()
  requireApproval()
  const { id: incomeId } = finance('SaveIncome', { ...bill.income, money: 50 })
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  finance('SaveIncome', { ...bill.income, incomeId, money: 100 })
  const read = () => [
    book.get(income, incomeId),
    book.get(income, incomeId, { withCorrection: true }),
    db.prepare('select * from awaited where record = ?').all(incomeId),
    finance('GetIncomeList', { payee_id, status: auditStatuses.pending }).IncomeList,
  ]
  const before = read()
  expect(before).toMatchObject([{ money: 50 }, { money: 100 }, [{ now: 1 }], [{ money: '50.00' }]])
  db.prepare(
    `update records set
       fields = json_set(fields, '$.audit_status', 1, '$.correction', json_patch(fields, approval -> '$.correction')),
       approval = json_set(json_remove(approval, '$.correction'), '$.approved', json_array(json_object('id', id)))
     where id = ?`,
  ).run(incomeId)
  rebuildAll(db)
  expect(read()).toEqual(before)
  finance('AuditIncome', { incomeId, auditType: verdicts.approved })
  expect(book.get(income, incomeId).money).toBe(100)
})
