import { beforeEach, expect, test } from 'vitest'
import { Book, type Kind, accountBook, auditSetting, balance, rightsFor, user } from '../../core'
import { startApproval } from '../../core/approvals'
import { rebuildAll } from '../../core/rebuild'
import { purchase, sales } from '../../records/deals/documents'
import { type Ask, type Reply, type TestCompany, openCompany } from '../../testing'
import { income } from '../../records/money/bills'
import { debtSides, receivable } from '../../records/money/debts'
import { findPendingSettlements } from '../../records/money/pendingSettlements'
import { sumFigures } from '../../records/money/profitFigures'
import { profitBases } from '../../records/money/profitTerms'
import { pettyCash } from '../../records/money/loans'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import type { Operation } from '../../../src/shared/rights'
import { openShop } from '../trade/shop.testing'
import { project } from '../../records/masterData/projects'
import { department, employee } from '../../records/masterData/staff'
import { workflowInstance } from '../../records/office/approvals'

let company: TestCompany
let ask: Ask
let clerk: ReturnType<TestCompany['addUser']>
const bills = rightsFor(['income_list', 'expenditure_list'], ['show', 'view', 'add', 'edit', 'delete'])

beforeEach(() => {
  company = openCompany()
  // The tests expect no other pending approvals than their own.
  for (const { id } of company.book.all(income, { where: { audit_status: 1 } }))
    company.book.remove(income, id)
  ask = company.ask
  clerk = company.addUser(bills)
})
const approvers = (...ids: number[]) => ids.map((user_id) => ({ user_id, user_name: `${user_id}` }))
const saveSetting = (fields: object) =>
  ask('UserService.SaveAuditSettingWithDeptProject', { audit_setting_list: [fields] })
const saveBill = (money: number) => {
  const { CategoryList } = ask('CategoryService.GetCategoryList', { category_type: 'paytype' })
  const bill = { money, income_date: '2026-03-15', paytype_id: CategoryList[0].category_id }
  return ask('FinanceService.SaveIncome', bill).id as number
}

test('an approver sees all pending approvals in one list, and decides several at once or none', () => {
  saveSetting({ workflow_type: 1, is_one_approve: 1, audit_mode: 1, audit_user_list: approvers(clerk.id) })
  const [one, two, three] = [saveBill(10), saveBill(20), saveBill(30)] as [number, number, number]
  const nav = () => {
    const { AuditTypeNav, total_todo_count } = clerk.ask('UserService.GetAuditCenterNav')
    const type = AuditTypeNav.find((each: any) => each.audit_type_id === 1)
    expect(total_todo_count).toBe(type.todo_count)
    return [type.audit_type_name, type.todo_count]
  }
  expect(nav()).toEqual(['收入账单', 3])
  const { TodoList, RecordCount } = clerk.ask('UserService.GetTodoList', { pageSize: 2 })
  expect([RecordCount, TodoList.map((row: any) => [row.target_id, row.amount])]).toEqual([
    3,
    [
      [three, '30.00'],
      [two, '20.00'],
    ],
  ])
  const decide = (op_type: number, ...ids: number[]) =>
    clerk.ask('FinanceService.AccountBatchAudit', {
      op_type,
      remark: '核对无误',
      todo_list: ids.map((target_id) => ({ audit_type: 1, target_id })),
    })
  // If one was decided meanwhile, all are refused, and the message names it.
  decide(2, three)
  expect(() => decide(1, one, three)).toThrow('收入账单 2026-03-15：该数据已审核')
  expect(nav()).toEqual(['收入账单', 2])
  decide(1, one, two)
  expect(nav()).toEqual(['收入账单', 0])
  const done = (status?: number) =>
    clerk
      .ask('UserService.GetDoneList', { status })
      .DoneList.map((row: any) => [row.target_id, row.operate_command])
  expect(done()).toEqual([
    [three, '驳回'],
    [two, '通过'],
    [one, '通过'],
  ])
  expect([1, 2, 3].map((status) => done(status).length)).toEqual([2, 1, 0])

  // A request for revocation is listed under its own type.
  ask('FinanceService.ApplyRevokeIncome', { incomeId: one })
  const [revocation] = clerk.ask('UserService.GetTodoList', { audit_type: 43 }).TodoList
  expect(revocation).toMatchObject({ target_id: one, audit_type_cn: '收入账单撤销' })
  clerk.ask('FinanceService.AccountBatchAudit', { op_type: 1, todo_list: [revocation] })
  expect(company.book.get(income, one).audit_status).toBe(2)
})

test('the creator, the approvers and the administrator see a pending record, and who has to decide', () => {
  const other = company.addUser(bills)
  const in_order = { workflow_type: 1, is_one_approve: 2, audit_in_order: 1, audit_mode: 1 }
  saveSetting({ ...in_order, audit_user_list: approvers(clerk.id, other.id) })
  const id = saveBill(10)
  const pendingRows = (who: Ask) =>
    who('UserService.GetAllTodoList', { audit_type: 1 }).TodoList.filter((row: any) => row.target_id === id)
  for (const who of [ask, clerk.ask, other.ask])
    expect(pendingRows(who)).toMatchObject([{ status_cn: '待测试审核' }])
  expect(pendingRows(company.addUser(bills).ask)).toEqual([])
  expect(other.ask('UserService.GetTodoList').RecordCount).toBe(0)
  const approveAs = (who: Ask) => {
    who('FinanceService.AuditIncome', { incomeId: id, auditType: 1 })
    const { audithistory_list, unaudit_list } = ask('FinanceService.GetIncomeInfo', {
      incomeId: id,
    }).IncomeInfo
    return [audithistory_list, unaudit_list].map((list) => list.map((each: any) => each.user_id))
  }
  expect(approveAs(clerk.ask)).toEqual([[clerk.id], [other.id]])
  expect(approveAs(other.ask)).toEqual([[clerk.id, other.id], []])
})

test('an approved bill stays in effect until its correction is approved, and isn’t deleted meanwhile', () => {
  const { book } = company
  saveSetting({ workflow_type: 1, audit_mode: 1, audit_user_list: approvers(clerk.id) })
  const payee_id = book.first(counterparty)!.id
  const debt = book.save(receivable, { payee_id, amount: 70, date: '2026-03-01' }).id
  const { id: paytype_id } = book.first(account)!
  const fields = { payee_id, paytype_id, income_date: '2026-03-15', is_receivablepayable_offset: 1 }
  const incomeId: number = ask('FinanceService.SaveIncome', { ...fields, money: 70, detail: '货款' }).id
  const audit = (auditType: number) => clerk.ask('FinanceService.AuditIncome', { incomeId, auditType })
  const correct = (more: object) => ask('FinanceService.SaveIncome', { incomeId, ...fields, ...more })
  const state = () => {
    const { money, detail, audit_status, action_list } = ask('FinanceService.GetIncomeInfo', {
      incomeId,
    }).IncomeInfo
    const balances = [balance(book, 'account').amount, balance(book, 'receivable', { item: debt }).amount]
    return [...balances, money, detail, audit_status, action_list.correction]
  }
  audit(1)
  const approved = state()
  expect(approved.slice(1)).toEqual([0, '70.00', '货款', 3, '1'])
  correct({ money: 70, detail: '货款' }) // without a change
  expect(state()).toEqual(approved)

  const [otherAccount] = book.all(account, { where: { id: { not: paytype_id } } })
  correct({ money: 50, detail: '尾款', paytype_id: otherAccount!.id })
  expect(state()).toEqual([approved[0], 0, '50.00', '尾款', 1, '0'])
  expect(() => ask('FinanceService.DeleteIncome', { incomeId })).toThrow('请先申请撤销')
  audit(2)
  expect(state()).toEqual(approved)
  // The message contains the correction, which is stored nowhere else.
  const [{ title, content }] = ask('UserService.GetMessageList', { is_read: 0 }).MessageList
  expect(title).toBe('收入账单更正驳回：50.00元')
  expect(content).toContain(`<p>备注：尾款</p><p>支付账户：${otherAccount!.paytype_name}</p><p>审核人`)
  correct({ money: 50 })
  audit(1)
  expect(state().slice(1, 3)).toEqual([20, '50.00'])

  // Petty cash can be corrected after it was spent.
  const cash = { loan_type: 2, employee_id: book.first(employee)!.id, paytype_id, date: '2026-03-10' }
  const loanId = ask('FinanceService.SaveLoan', { ...cash, op_type: 1, money: 100 }).id
  ask('FinanceService.SaveLoan', { ...cash, op_type: 2, money: 60 })
  saveSetting({ workflow_type: 2102, audit_mode: 1, audit_user_list: approvers(clerk.id) })
  ask('FinanceService.SaveLoan', { ...cash, loanId, money: 100, remark: '市内交通' })
  clerk.ask('FinanceService.AuditLoan', { loanId, loan_type: 2, auditType: 1 })
  expect(book.get(pettyCash, loanId)).toMatchObject({ remark: '市内交通', audit_status: 3 })
})

test('everything counts the approved version of a bill while its correction waits', () => {
  const { book } = company
  saveSetting({ workflow_type: 1, audit_mode: 1, audit_user_list: approvers(clerk.id) })
  const payee_id = book.save(counterparty, { customer_name: '王五' }).id
  const debt = book.save(receivable, { payee_id, amount: 70, date: '2026-01-01' })
  const { id: paytype_id } = book.first(account)!
  const project_id = book.save(project, { project_name: '花园' }).id
  const ownCategories = { category_type: 'incometype', is_sys: 0, parent_id: 0 }
  const [category_id, to_category_id] = book.ids(category, { where: ownCategories })
  const fields = { payee_id, project_id, category_id, paytype_id, income_date: '2026-01-15', money: 50 }
  const incomeId: number = ask('FinanceService.SaveIncome', { ...fields, is_receivablepayable_offset: 1 }).id
  const audit = (auditType: number) => clerk.ask('FinanceService.AuditIncome', { incomeId, auditType })
  const listed = (status: number) =>
    ask('FinanceService.GetIncomeList', { payee_id, status }).IncomeList.map(({ id }: Reply) => id)
  const listedAmounts = () => {
    const { IncomeList, TotalMoney } = ask('FinanceService.GetIncomeList', { payee_id })
    return [TotalMoney, IncomeList.map((bill: Reply) => [bill.money, bill.payee_name, bill.income_date])]
  }
  const figures = () => [
    listedAmounts(),
    ask('FinanceService.GetReceivableInfo', { receivableId: debt.id }).ReceivableInfo.income_list,
    ...Object.values(profitBases).map((basis) => sumFigures(book, { basis }, 'category_id')),
    ask('UserService.GetStatisticSummary').StatisticSummary.total_income,
    ask('FinanceService.GetIncomeList', { payee_id: '', start_time: '2026-02-01' }).TotalMoney,
    findPendingSettlements(book, debtSides.receivable, debt),
    ask('UserService.GetSharedRecord', { share_key }).SharedInfo,
  ]
  const { share_key } = ask('UserService.CreateShare', { share_type: 1, data_id: incomeId })
  audit(1)
  const approved = figures()
  const other = { payee_id: book.first(counterparty, { customer_name: { not: '王五' } })!.id, project_id: 0 }
  const colleague = company.addUser(bills)
  const correction = { incomeId, ...fields, ...other, money: 60, income_date: '2026-03-15' }
  colleague.ask('FinanceService.SaveIncome', correction)
  expect(figures()).toEqual(approved)
  rebuildAll(book.db)
  expect(figures()).toEqual(approved)
  expect(book.get(income, incomeId)).toMatchObject({ money: 50, audit_status: 3 })
  const withCorrection = { withCorrection: true }
  expect(book.get(income, incomeId, withCorrection)).toMatchObject({ money: 60, audit_status: 1 })
  expect([1, 3].map(listed)).toEqual([[incomeId], []])
  expect(clerk.ask('UserService.GetTodoList').TodoList).toMatchObject([{ amount: '60.00' }])
  expect(() => book.remove(project, project_id)).toThrow('该项目已被使用')

  // What the approved version references can be renamed or merged.
  ask('CategoryService.MergeCategory', { category_type: 'incometype', category_id, to_category_id })
  book.save(project, { project_name: '后花园' }, project_id)

  // The correction would take the bill out of a month that was closed meanwhile.
  ask('FinanceService.SaveAccountSealDate', { date: '2026-01-31' })
  expect(() => audit(1)).toThrow('2026-01-31之前的账单已封账')
  audit(2)
  expect(book.get(income, incomeId)).toMatchObject({ project_name: '后花园', category_id: to_category_id })
  expect([1, 3].map(listed)).toEqual([[], [incomeId]])
  for (const { ask } of [company, colleague])
    expect(ask('UserService.GetMessageList').MessageList[0].title).toBe('收入账单更正驳回：60.00元')
})

test('reports count the approved accounts of a split bill while its correction waits', () => {
  const { book } = company
  const [cash, bank] = book.ids(account, { limit: 2 })
  saveSetting({ workflow_type: 1, audit_mode: 1, audit_user_list: approvers(clerk.id) })
  const parts = [cash, bank].map((paytype_id) => ({ paytype_id, money: 50 }))
  const { id: incomeId } = book.save(income, { date: '2020-03-15', money: 100, paytype_list: parts })
  clerk.ask('FinanceService.AuditIncome', { incomeId, auditType: 1 })
  const sums = () => book.sumApprovedBy(income, 'paytype_id', { where: { date: '2020-03-15' } }, 'money')
  const approved = sums()
  expect(approved).toMatchObject([{ money: 50 }, { money: 50 }])
  book.save(income, { paytype_list: [{ paytype_id: cash, money: 100 }] }, incomeId)
  expect(sums()).toEqual(approved)
})

test('pending approvals follow the settings, and users get messages about them', () => {
  const [other, third] = [company.addUser(bills), company.addUser(bills)]
  const one = { workflow_type: 1, is_one_approve: 1, audit_mode: 1 }
  const pendingCounts = () =>
    [clerk, other, third, { ask }].map(
      (who) => who.ask('UserService.GetTodoList', { audit_type: 1 }).RecordCount,
    )
  const messageTitles = (who: Ask) =>
    who('UserService.GetMessageList', { is_read: 0 }).MessageList.map(
      ({ title }: any) => title.split('：')[0],
    )
  saveSetting({ ...one, audit_user_list: approvers(clerk.id, other.id) })
  const id = saveBill(10)
  expect(pendingCounts()).toEqual([1, 1, 0, 0])
  saveSetting({ ...one, audit_user_list: approvers(other.id, third.id) })
  expect(pendingCounts()).toEqual([0, 1, 1, 0])
  saveSetting({ ...one, audit_user_list: approvers(third.id, clerk.id) })
  expect(pendingCounts()).toEqual([1, 0, 1, 0])
  // Once one approver has decided, the message to the other is marked as read.
  const pendingTitle = '收入账单待您审核'
  expect([clerk, other, third].map((who) => messageTitles(who.ask).includes(pendingTitle))).toEqual([
    true,
    false,
    true,
  ])
  clerk.ask('FinanceService.AuditIncome', { incomeId: id, auditType: 1 })
  expect(messageTitles(third.ask)).not.toContain(pendingTitle)
  // The user who has requested a revocation gets the decision.
  other.ask('FinanceService.ApplyRevokeIncome', { incomeId: id })
  clerk.ask('FinanceService.AuditRevokeIncome', { incomeId: id, auditType: 2 })
  expect(messageTitles(other.ask)).toContain('收入账单撤销驳回')
  clerk.ask('FinanceService.IncomeChangeStatus', { incomeId: id })
  expect(messageTitles(ask)).toContain('收入账单变更为待审核')
  // The administrator takes the place of an approver who can't open this book any more.
  saveSetting({ ...one, audit_user_list: approvers(third.id) })
  expect(pendingCounts()).toEqual([0, 0, 1, 0])
  ask('UserService.SaveBook', { book_id: undefined, book_name: '门店' })
  const elsewhere = company.company.first(accountBook, { book_name: '门店' })!.id
  const book_list = [{ book_id: elsewhere, is_checked: 1 }]
  ask('UserService.SaveUser_Step2', { id: third.id, book_list })
  expect(ask('UserService.GetTodoList', { audit_type: 1 }).RecordCount).toBe(1)
})

test('people learn what became of their records, and subscribers of approved claims, without a flood of messages', () => {
  const claims = rightsFor(['reimbursement_list'])
  const [author, subscriber, stranger] = [claims, claims, bills].map((rights) => company.addUser(rights))
  for (const { id } of [subscriber!, stranger!])
    ask('UserService.SaveUserWxSetting', { id, is_subscribe_reimbursement_audited: 1 })
  saveSetting({ workflow_type: 51, audit_mode: 1, audit_user_list: approvers(clerk.id) })
  const file = (money: number, reimbursementId?: number): number =>
    author!.ask('EmployeeService.SaveReimbursementByUserId', {
      reimbursementId,
      employee_id: company.book.first(employee)!.id,
      category_id: company.book.first(category, { category_type: 'expendituretype' })!.id,
      money,
      date: '2026-03-15',
    }).id
  const decide = (op_type: number, ...ids: number[]) =>
    clerk.ask('FinanceService.AccountBatchAudit', {
      op_type,
      todo_list: ids.map((target_id) => ({ audit_type: 51, target_id })),
    })
  const read = (who: { ask: Ask } = author!) => {
    const { MessageList } = who.ask('UserService.GetMessageList', { is_read: 0 })
    for (const { id } of MessageList) who.ask('UserService.GetMessageInfo', { messageId: id })
    return MessageList.map(({ title }: any) => title)
  }
  const [first, second, third, wrong] = [file(10), file(20), file(30), file(4)]
  // A request that nobody has read yet is replaced when the claim changes.
  file(40, wrong)
  expect(read(clerk)).toEqual(['40', '30', '20', '10'].map((amount) => `报销单待您审核：${amount}.00元`))
  decide(2, wrong!)
  decide(1, first!, second!, third!)
  expect(read()).toEqual(['3条单据已审核', '报销单审核驳回：40.00元'])
  const each = ['30', '20', '10'].map((amount) => `报销单已审核：${amount}.00元`)
  expect([read(subscriber), read(stranger)]).toEqual([each, []])
  ask('EmployeeService.DeleteReimbursement', { reimbursementId: first })
  expect(read()).toEqual(['报销单已删除：10.00元'])
  // The administrator gets the messages for a user who was deleted.
  const last = file(50)
  company.company.remove(user, author!.id)
  read(company)
  decide(2, last)
  expect(read(company)).toEqual(['报销单审核驳回：50.00元'])
})

test('saving the approvers of departments keeps those of projects, and the other way round', () => {
  const load = () => ask('UserService.GetAuditSetting', { workflow_type: 1 }).AuditSettingList[0]
  const { dept_audit_user_list: departments, project_audit_user_list: projects } = load()
  expect(Math.min(departments.length, projects.length)).toBeGreaterThan(0)
  const withApprover = (list: any[]) => list.map((entry) => ({ ...entry, user_list: approvers(clerk.id) }))
  const scoped = { workflow_type: 1, audit_mode: 2 }
  saveSetting({ ...scoped, audit_type: 1, deptproject_audit_user_list: withApprover(departments) })
  saveSetting({ ...scoped, audit_type: 2, deptproject_audit_user_list: withApprover(projects) })
  const after = load()
  expect(after.dept_audit_user_list[0].user_list).toHaveLength(1)
  expect(after.project_audit_user_list[0].user_list).toHaveLength(1)
  const settingRow = () =>
    ask('UserService.GetAuditSettingWithDeptProject').AuditSettingList[0].workflow_list[0]
  expect(settingRow()).toMatchObject({ workflow_type: 1, audit_mode: 2, audit_user_count: 1 })

  // The approvers of a deleted department don't count.
  const { id: item_id } = company.book.save(department, { department_name: '仓库' })
  const store = { item_id, item_name: '仓库', user_list: approvers(company.addUser(bills).id) }
  const both = [...withApprover(departments), store]
  saveSetting({ ...scoped, audit_type: 1, deptproject_audit_user_list: both })
  expect(settingRow().audit_user_count).toBe(2)
  company.book.remove(department, item_id)
  expect(settingRow().audit_user_count).toBe(1)
  // A new department with the same name gets them back.
  saveSetting({ ...scoped, audit_type: 1, deptproject_audit_user_list: load().dept_audit_user_list })
  company.book.save(department, { department_name: '仓库' })
  expect(settingRow().audit_user_count).toBe(2)

  // An inactive project keeps its approvers. If the last one was deleted, the administrator takes his place.
  const [{ item_id: projectId }] = after.project_audit_user_list
  ask('ProjectService.SaveProject', { projectId, is_enabled: 0 })
  saveSetting({ ...scoped, audit_type: 2, deptproject_audit_user_list: load().project_audit_user_list })
  ask('ProjectService.SaveProject', { projectId, is_enabled: 1 })
  const users = () =>
    load().project_audit_user_list.find(({ item_id }: any) => item_id === projectId).user_list
  expect(users()).toHaveLength(1)
  ask('UserService.DeleteUser', { id: clerk.id })
  expect([users(), settingRow().audit_user_count]).toMatchObject([[{ user_name: '林青' }], 1])
  clerk = company.addUser(bills)
  expect(() => clerk.ask('UserService.GetAuditSetting', { workflow_type: 1 })).toThrow('本账号暂无权限')
})

test('where each department has an approver, no expense takes effect without approval', () => {
  const head = company.addUser(bills).id
  const chief = company.book.actor.user.id
  const categoryId = (category_type: string) =>
    ask('CategoryService.GetCategoryList', { category_type }).CategoryList[0].category_id
  const bill = { money: 9000, expenditure_date: '2026-03-15', paytype_id: categoryId('paytype') }
  const category_id = categoryId('expendituretype')
  const spend = (who: Ask, department_id: number, expenditureId = 0): number =>
    who('FinanceService.SaveExpenditure', { ...bill, category_id, department_id, expenditureId }).id
  const approversOf = (expenditureId: number) =>
    ask('FinanceService.GetExpenditureInfo', { expenditureId }).ExpenditureInfo.unaudit_list.map(
      ({ user_id }: any) => user_id,
    )
  const load = () => ask('UserService.GetAuditSetting', { workflow_type: 2 }).AuditSettingList[0]
  /** Saves the page as it has opened, with some changes. */
  const saveDepartments = (approversOfEach: (index: number) => number[], change: object = {}) => {
    const { dept_audit_user_list, ...setting } = load()
    const deptproject_audit_user_list = dept_audit_user_list.map((entry: any, index: number) => ({
      ...entry,
      user_list: approvers(...approversOfEach(index)),
    }))
    saveSetting({ ...setting, audit_mode: 2, audit_type: 1, deptproject_audit_user_list, ...change })
  }
  saveDepartments(() => [head])
  for (const workflow_type of [11, 12])
    saveSetting({ ...load(), workflow_type, deptproject_audit_user_list: load().dept_audit_user_list })
  const existing = load().dept_audit_user_list[0].item_id
  const added = company.book.save(department, { department_name: '二店' }).id
  const approversByDepartment = () => [existing, added, 0].map((id) => approversOf(spend(clerk.ask, id)))

  expect(approversByDepartment()).toEqual([[head], [chief], [chief]])
  // Purchases spend money as well. A new shop can sell without waiting for an approver.
  const asClerk = new Book(company.db, company.book.id, {
    ...company.book.actor,
    user: { ...clerk, name: '' },
  })
  const needApproval = (kind: Kind) =>
    [existing, added, 0].map((department_id) => !!startApproval(asClerk, kind, { department_id }))
  expect([needApproval(purchase), needApproval(sales)]).toEqual([
    [true, true, true],
    [true, false, false],
  ])
  // The administrator needn't approve his own expenses, unless he was chosen to.
  expect(approversOf(spend(ask, 0))).toEqual([])
  // The settings show who approves for the new department, and keep this when they are saved.
  const { dept_audit_user_list } = load()
  expect(dept_audit_user_list.at(-1)).toMatchObject({ item_id: added, user_list: [{ user_id: chief }] })
  saveSetting({ ...load(), deptproject_audit_user_list: dept_audit_user_list })
  expect(approversByDepartment()).toEqual([[head], [chief], [chief]])

  // Here, other departments need no approval on purpose. Still, no pending expense avoids its approver by moving there.
  saveDepartments((index) => (index ? [] : [head]))
  expect(approversByDepartment()).toEqual([[head], [], []])
  const pending = spend(clerk.ask, existing)
  for (const department_id of [0, added])
    expect(approversOf(spend(clerk.ask, department_id, pending))).toEqual([head])

  // The rent belongs to no project. So it needs no approval if only projects have approvers.
  const { project_audit_user_list, ...setting } = load()
  const deptproject_audit_user_list = project_audit_user_list.map((entry: object) => ({
    ...entry,
    user_list: approvers(head),
  }))
  saveSetting({ ...setting, audit_type: 2, deptproject_audit_user_list })
  expect([deptproject_audit_user_list.length > 0, approversOf(spend(clerk.ask, 0))]).toEqual([true, []])
})

test('who leaves a group of approvers no longer approves, and who joins it does', () => {
  const add = () => company.addUser(bills)
  const [ann, ben, cat, dan, eve] = [add(), add(), add(), add(), add()]
  const saveGroup = (group_id: number, ...members: (typeof clerk)[]) => {
    const audit_user_list = approvers(...members.map(({ id }) => id))
    ask('UserService.SaveAuditUserGroup', { group_id, group_name: '二店店长', audit_user_list })
  }
  saveGroup(0, ann, ben, eve)
  const [{ id: group }] = ask('UserService.GetAuditUserGroupList').GroupList
  const grouped = (...members: (typeof clerk)[]) =>
    approvers(...members.map(({ id }) => id)).map((each) => ({ ...each, audit_user_group_id: group }))
  const load = (workflow_type: number) =>
    ask('UserService.GetAuditSetting', { workflow_type }).AuditSettingList[0]
  const setting = { is_one_approve: 2, is_audit_by_group: 1, audit_mode: 1 }
  const [last] = approvers(dan.id)
  // The administrator has removed Eve from this list.
  saveSetting({ ...setting, workflow_type: 1, audit_user_list: [...grouped(ann, ben), last] })
  // Of this list, only Ann approves for the group.
  const byDepartment = load(2).dept_audit_user_list.map((entry: object) => ({
    ...entry,
    user_list: grouped(ann),
  }))
  const separate = { audit_mode: 2, audit_type: 1, deptproject_audit_user_list: byDepartment }
  saveSetting({ ...setting, ...separate, workflow_type: 2 })
  const approverIds = () =>
    [load(1).audit_user_list, load(2).dept_audit_user_list[0].user_list].map((list) =>
      list.map(({ user_id }: any) => user_id),
    )

  const incomeId = saveBill(10)
  saveGroup(group, ben, cat, eve)
  expect(approverIds()).toEqual([
    [cat.id, ben.id, dan.id],
    [ben.id, cat.id, eve.id],
  ])
  const listPending = ({ ask }: typeof clerk) => ask('UserService.GetTodoList').TodoList
  expect([listPending(ann), listPending(cat)[0]]).toMatchObject([[], { target_id: incomeId }])
  expect(() => ann.ask('FinanceService.AuditIncome', { incomeId, auditType: 1 })).toThrow('您不是当前审核人')
  cat.ask('FinanceService.AuditIncome', { incomeId, auditType: 1 })
  dan.ask('FinanceService.AuditIncome', { incomeId, auditType: 1 })
  expect(company.book.get(income, incomeId).audit_status).toBe(3)
})

test('a submitted form keeps its fields when the template changes, and can be approved with pictures', () => {
  const template = ask('WorkflowService.GetWorkflowModuleInfo', {
    module_id: 1,
    is_sys: 1,
  }).WorkflowModuleInfo
  const audit_setting_list = { is_one_approve: 1, audit_mode: 1, audit_user_list: approvers(clerk.id) }
  const save = (fields: object) =>
    ask('WorkflowService.SaveWorkflowModule', {
      status: 1,
      module_name: '请假',
      audit_setting_list,
      ...fields,
    })
  const { id: module_id } = save({ module_id: 0, field_list: template.field_list })
  const menu = () => ask('WorkflowService.GetWorkflowModuleMenu', { status: 1 }).WorkflowModuleList
  expect(menu()).toMatchObject([{ id: module_id, module_name: '请假' }])

  const fields = ask('WorkflowService.GetWorkflowFieldList', { module_id }).WorkflowFieldList
  expect(fields).toHaveLength(template.field_list.length)
  // A copy has its own fields.
  expect(fields[0].field_id).not.toBe(template.field_list[0].field_id)
  // A form shows the enabled fields, sorted by `sort_id`. The editor shows all fields in the stored order.
  const [first, second] = fields
  const changed = [{ ...first, is_enabled: 0 }, { ...second, sort_id: 99 }, ...fields.slice(2)]
  save({ module_id, field_list: changed })
  const ids = (list: any[]) => list.map(({ field_id }) => field_id)
  expect(ids(ask('WorkflowService.GetWorkflowFieldList', { module_id }).WorkflowFieldList)).toEqual(
    ids([...fields.slice(2), second]),
  )
  const { WorkflowModuleInfo } = ask('WorkflowService.GetWorkflowModuleInfo', { module_id })
  expect(ids(WorkflowModuleInfo.field_list)).toEqual(ids(fields))
  save({ module_id, field_list: fields })
  const field_list = fields.map((field: any) => ({ ...field, field_value: field.field_title }))
  field_list[4].field_value = [{ name: 'a.png', size: 3, url: '/files/a.png' }]
  const { id: instance_id } = ask('WorkflowService.SaveWorkflowInstance', {
    instance_id: 0,
    module_id,
    field_list,
  })

  save({
    module_id,
    field_list: fields.map((field: any, index: number) => ({ ...field, is_delete: index ? 1 : 0 })),
  })
  expect(ask('WorkflowService.GetWorkflowFieldList', { module_id }).WorkflowFieldList).toEqual([fields[0]])
  expect(() => ask('WorkflowService.DeleteWorkflowModule', { module_id })).toThrow('该模板已有审批单')

  const attach = {
    attach_id: '0',
    attach_filename: 'b.png',
    attach_filepath: '/files/b.png',
    attach_filesize: '5',
  }
  clerk.ask('WorkflowService.AuditWorkflowInstance', {
    instance_id,
    auditType: 1,
    remark: '好好休息',
    ...attach,
  })
  const { WorkflowInstanceInfo: form } = clerk.ask('WorkflowService.GetWorkflowInstanceInfo', { instance_id })
  expect(form).toMatchObject({ status: 3, employee_name: '林青', module_name: '请假' })
  expect(JSON.parse(form.field_list[4].field_value)[0].url).toBe('/files/a.png')
  expect(form.audithistory_list).toMatchObject([
    { remark: '好好休息', attach_list: [{ file_path: '/files/b.png' }] },
  ])
  // A template without approvers isn't in the menu.
  company.book.remove(auditSetting, company.book.first(auditSetting, { module_id })!.id)
  expect(menu()).toEqual([])
})

test('an edited form keeps the values of disabled fields, and loses those of deleted fields', () => {
  const saveTemplate = (field_list: object[], module_id = 0) =>
    ask('WorkflowService.SaveWorkflowModule', { module_id, module_name: '外出', status: 1, field_list }).id
  const titles = ['事由', '地点', '车辆', '同行']
  const module_id = saveTemplate(titles.map((field_title, index) => ({ field_title, sort_id: index + 1 })))
  const enabledFields = () => ask('WorkflowService.GetWorkflowFieldList', { module_id }).WorkflowFieldList
  const save = (fields: any[], field_value: string, instance_id = 0) =>
    ask('WorkflowService.SaveWorkflowInstance', {
      instance_id,
      module_id,
      field_list: fields.map((field) => ({ ...field, field_value })),
    }).id
  const all = enabledFields()
  const id = save(all, '旧')
  const storedValues = () =>
    company.book
      .get(workflowInstance, id)
      .field_list.map(({ field_title, field_value }) => field_title + field_value)

  const [reason, place, car, others] = all
  saveTemplate([reason, { ...place, is_enabled: 0 }, car, others], module_id)
  const openedFields = enabledFields()
  save(openedFields, '新', id)
  expect(storedValues()).toEqual(['事由新', '地点旧', '车辆新', '同行新'])
  // The form was opened before the template changed.
  saveTemplate([reason, place, { ...car, is_delete: 1 }, { ...others, is_enabled: 0 }], module_id)
  save(openedFields, '改', id)
  expect(storedValues()).toEqual(['事由改', '地点旧', '同行改'])
})

test('the approvers of the creator’s department decide on a form, or else the administrator', () => {
  const { department_id: item_id } = company.book.first(employee, { real_name: '林青' })!
  const audit_setting_list = {
    audit_mode: 2,
    audit_type: 1,
    is_one_approve: 1,
    dept_audit_user_list: [{ item_id, item_name: '', user_list: approvers(clerk.id) }],
  }
  const { id: module_id } = ask('WorkflowService.SaveWorkflowModule', {
    module_id: 0,
    status: 1,
    module_name: '外出',
    field_list: [{ field_title: '事由', control_type: 'single-text' }],
    audit_setting_list,
  })
  const [field] = ask('WorkflowService.GetWorkflowFieldList', { module_id }).WorkflowFieldList
  const form = { module_id, instance_id: 0, field_list: [{ ...field, field_value: '送样品' }] }
  const pendingForms = (who: Ask) => who('UserService.GetTodoList', { audit_type: 21 }).TodoList
  ask('WorkflowService.SaveWorkflowInstance', form)
  expect(pendingForms(clerk.ask)).toMatchObject([{ audit_type_cn: '外出', remark: '送样品' }])
  expect(pendingForms(ask)).toEqual([])
  // A dash instead of a phone number matches no employee.
  company.book.save(employee, { real_name: '临时工', mobile: '-', department_id: item_id, status: 1 })
  company.addUser(rightsFor(['workflow_instance_list'])).ask('WorkflowService.SaveWorkflowInstance', form)
  expect(pendingForms(ask)).toHaveLength(1)
})

test('an approver who can’t see the amounts of a record gets no amount in lists and messages either', () => {
  const shop = openShop()
  const buyer = (...operations: Operation[]) =>
    shop.addUser(rightsFor(['stock_purchase_list'], ['view', ...operations]))
  const [clerk, chief] = [buyer(), buyer('viewfinanceinfo')]
  const audit_setting_list = [
    { workflow_type: 12, audit_mode: 1, audit_user_list: approvers(clerk.id, chief.id) },
  ]
  shop.ask('UserService.SaveAuditSettingWithDeptProject', { audit_setting_list })
  shop.buy(3)
  const shownAmounts = (who: Ask) => [
    who('UserService.GetTodoList').TodoList[0].amount,
    who('UserService.GetMessageList', { is_read: 0 }).MessageList[0].title.split('：')[1],
  ]
  expect(shownAmounts(clerk.ask)).toEqual(['****', '****'])
  expect(shownAmounts(chief.ask)).toEqual(['21.00', '21.00元'])
})
