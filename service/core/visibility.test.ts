import { beforeEach, expect, test } from 'vitest'
import {
  Book,
  type Db,
  type Kind,
  type Scope,
  accountBook,
  approveOrReject,
  auditSetting,
  balance,
  company,
  date,
  decideRevocation,
  defineKind,
  idOf,
  listEffects,
  money,
  openDatabase,
  reassignPendingDecisions,
  requestRevocation,
  rows,
  text,
  user,
} from './'
import { account, transfer } from '../records/masterData/accounts'
import { category } from '../records/masterData/categories'
import { department, employee } from '../records/masterData/staff'
import { payroll } from '../records/production/wages'
import { reimbursement } from '../records/money/expenseClaims'
import { prereceivable } from '../records/money/advances'
import { income } from '../records/money/bills'
import { receivable } from '../records/money/debts'
import { loan } from '../records/money/loans'
import { counterparty } from '../records/masterData/counterparties'
import { project } from '../records/masterData/projects'

// What a sub-account can see in a book that the administrator has restricted for it.

const bill = defineKind(
  'visibilityBill',
  {
    money,
    date,
    payee_id: idOf('counterparty'),
    paytype_id: idOf('account'),
    project_id: idOf('project'),
    category_id: idOf('category.incometype'),
    category_id2: idOf('category.incometype'),
    paytype_list: rows({ paytype_id: idOf('account'), money }),
    detail: text,
  },
  {
    title: '账单',
    approvalCode: 961,
    revocationCode: 962,
    amount: 'money',
    effects: ({ paytype_id, money }) =>
      paytype_id ? [{ ledger: 'account', item: paytype_id, amount: money, flow: 1 }] : [],
  },
)

let db: Db
let book: Book
let [clerk, chief] = [0, 0]
const noScope: Scope = { classes: {}, is_restrict_project_data: 0, is_restrict_department_data: 0 }
const bookAs = (id: number, scope?: Partial<Scope>) =>
  new Book(
    db,
    book.id,
    { user: { id, name: `${id}` }, now: '2026-03-15 09:00:00' },
    scope && { ...noScope, ...scope },
  )
const toItems = (ids: number[]) => ids.map((data_id) => ({ data_id, data_name: '' }))
const only = (...ids: number[]) => ({ mode: 1, items: toItems(ids) })
const allBut = (...ids: number[]) => ({ mode: 2, items: toItems(ids) })

beforeEach(() => {
  db = openDatabase()
  const actor = { user: { id: 0, name: '' }, now: '2026-03-15 09:00:00' }
  const { id } = new Book(db, 0, actor).save(company, { company_name: '青禾', user_manage_mode: 1 })
  const owner = new Book(db, id, actor)
  chief = owner.save(user, { user_name: 'chief', user_type: 1 }).id
  clerk = owner.save(user, { user_name: 'clerk' }).id
  const { id: own } = owner.save(accountBook, { book_name: '账本' })
  owner.patch(user, clerk, { rights: { [own]: {} } })
  book = new Book(db, own, { ...actor, user: { id: chief, name: 'chief' } })
})

test('each user sees his own part of the records, also after a rollback', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id)
  for (const payee_id of [one, other]) book.save(bill, { money: 10, date: '2026-03-01', payee_id })
  const visible = (payee: number) =>
    bookAs(clerk, { classes: { payee: allBut(payee) } })
      .all(bill)
      .map(({ payee_id }) => payee_id)
  expect([visible(one!), visible(other!)]).toEqual([[other], [one]])
  const failing = db.transaction(() => {
    expect(visible(one!)).toEqual([other])
    throw new Error('rolled back')
  })
  expect(failing).toThrow('rolled back')
  expect([visible(one!), visible(other!)]).toEqual([[other], [one]])
})

test('a user with customers of his own also sees what those owe whom he has added', () => {
  const [his, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id)
  const asClerk = () => bookAs(clerk, { classes: { payee: only(his!) } })
  const added = asClerk().save(counterparty, { customer_name: '丙' }).id
  for (const payee_id of [his, other, added]) book.save(bill, { money: 10, date: '2026-03-01', payee_id })
  const visible = asClerk().all(bill, { order: 'id' })
  expect(visible.map(({ payee_id }) => payee_id)).toEqual([his, added])
})

test('records that reference hidden items are hidden in lists, sums, balances and custom queries', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id) as [
    number,
    number,
  ]
  const [cash, bank] = ['现金', '银行'].map((paytype_name) => book.save(account, { paytype_name }).id) as [
    number,
    number,
  ]
  const { id: fair } = book.save(project, { project_name: '展会' })
  const add = (detail: string, fields: object) =>
    book.save(bill, { money: 10, date: '2026-03-01', detail, ...fields })
  add('a', { payee_id: one, paytype_id: cash })
  add('b', { payee_id: other, paytype_id: cash })
  add('c', { paytype_id: bank, project_id: fair })
  add('d', { paytype_list: [{ paytype_id: bank, money: 10 }] })
  const visible = (scope: Partial<Scope>) => {
    const restricted = bookAs(clerk, scope)
    const { rows, count, money } = restricted.list(bill, { order: 'id', page: {}, sum: ['money'] })
    const found = rows.map(({ detail }) => detail).join('')
    expect([count, money]).toEqual([rows.length, rows.length * 10])
    const queried = restricted.query<{ detail: string }>(
      "select r.fields ->> 'detail' as detail from records r where r.book = @book and r.kind = 'visibilityBill' order by r.id",
    )
    expect(queried.map(({ detail }) => detail).join('')).toBe(found)
    return found
  }
  expect(visible({})).toBe('abcd')
  expect(visible({ classes: { payee: only(one) } })).toBe('acd')
  expect(visible({ classes: { payee: allBut(one) } })).toBe('bcd')
  expect(visible({ classes: { paytype: only(cash) } })).toBe('ab')
  expect(visible({ classes: { payee: only(one), paytype: allBut(cash) } })).toBe('cd')
  expect(visible({ is_restrict_project_data: 1 })).toBe('c')
  expect(visible({ classes: { project: allBut(fair) }, is_restrict_project_data: 1 })).toBe('')

  const restricted = bookAs(clerk, { classes: { payee: only(one), paytype: only(cash) } })
  expect(restricted.all(counterparty).map(({ id }) => id)).toEqual([one])
  expect(() => restricted.get(counterparty, other)).toThrow('数据不存在')
  // The balance of a visible account is complete. A total adds up only the visible accounts.
  expect([
    balance(restricted, 'account', { item: cash }).amount,
    balance(restricted, 'account').amount,
  ]).toEqual([20, 20])
  expect(balance(restricted.withHiddenRecords, 'account').amount).toBe(30)
  expect(listEffects(restricted, 'account', { page: {} }).rows.map(({ amount }) => amount)).toEqual([10])
})

test('a category is shown or hidden with those below it, and shown with the one above it', () => {
  const add = (category_name: string, branch_id: number, parent_id = 0) =>
    book.save(category, { category_type: 'incometype', category_name, branch_id, parent_id }).id
  const [sales, shop, web, rent] = [add('销售', 1), add('门店', 2, 1), add('网络', 3, 1), add('租金', 4)]
  const visible = (incometype: ReturnType<typeof only>) =>
    bookAs(clerk, { classes: { incometype } })
      .all(category, { order: 'id' })
      .map((each) => each.id)
  expect(visible(only(sales))).toEqual([sales, shop, web])
  expect(visible(only(shop))).toEqual([sales, shop])
  expect(visible(allBut(sales))).toEqual([rent])
  expect(visible(allBut(shop))).toEqual([sales, web, rent])
})

test('users always see records that they have created, approved or have to approve', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id) as [
    number,
    number,
  ]
  const audit_user_list = [{ user_id: clerk, user_name: '', audit_user_group_id: 0 }]
  const own = bookAs(clerk).save(bill, { date: '2026-03-01', payee_id: other })
  book.save(bill, { date: '2026-03-01', payee_id: other })
  book.save(auditSetting, { workflow_type: 961, audit_mode: 1, audit_user_list })
  const pending = book.save(bill, { date: '2026-03-01', payee_id: other })
  const restricted = bookAs(clerk, { classes: { payee: only(one) } })
  const ids = () => restricted.all(bill, { order: 'id' }).map(({ id }) => id)
  expect(ids()).toEqual([own.id, pending.id])
  approveOrReject(restricted, bill, pending.id, { auditType: '1' })
  expect(ids()).toEqual([own.id, pending.id])
})

test('an approved record can be changed or deleted only with its approvers’ consent', () => {
  const { id: shop } = book.save(project, { project_name: '门店' })
  const user_list = [{ user_id: chief, user_name: '', audit_user_group_id: 0 }]
  const byProject = { workflow_type: 961, audit_mode: 2, audit_type: 2 }
  const { id: setting } = book.save(auditSetting, {
    ...byProject,
    project_audit_user_list: [{ item_id: shop, user_list }],
  })
  const mine = bookAs(clerk)
  const { id } = mine.save(bill, { date: '2026-03-01', money: 5, project_id: shop })
  approveOrReject(bookAs(chief), bill, id, { auditType: '1' })
  // Without the project it needs no approver, but those who have approved it before have to do so again.
  const corrected = mine.save(bill, { money: 99_999, project_id: 0 }, id)
  expect(corrected.audit_status).toBe(1)
  expect(mine.save(bill, { money: 99_999 }, id).audit_status).toBe(1)
  expect(() => approveOrReject(mine, bill, id, { auditType: '1' })).toThrow('您不是当前审核人')
  approveOrReject(bookAs(chief), bill, id, { auditType: '1' })
  expect(() => mine.remove(bill, id)).toThrow('请先申请撤销')
  // Without any approvers in the settings, the administrator decides.
  book.remove(auditSetting, setting)
  requestRevocation(mine, bill, id, {})
  decideRevocation(bookAs(chief), bill, id, { auditType: '1' })
  const steps = book.approval(bill, id)?.steps.map((step) => step.operate_command)
  expect(steps?.join()).toBe('审核通过,审核通过,申请撤销,撤销通过')
})

test('rejects changes of a record that has changed since the user opened it', () => {
  const { id, revision } = book.save(bill, { date: '2026-03-01', money: 5 })
  bookAs(clerk).save(bill, { money: 6 }, id)
  const stale = () => new Book(db, book.id, { ...book.actor, seenRevisions: new Map([[id, revision]]) })
  const changes: ((book: Book) => unknown)[] = [
    (book) => book.save(bill, { detail: '旧' }, id),
    (book) => book.patch(bill, id, { detail: '旧' }),
    (book) => book.replaceOwned(book.get(bill, id), bill, []),
    (book) => book.addOwned(book.get(bill, id), bill, {}),
    (book) => book.remove(bill, id),
  ]
  for (const change of changes) expect(() => change(stale())).toThrow('该数据已被修改')
  expect(book.save(bill, { detail: '照旧' }, id).money).toBe(6)
})

test('the administrator takes over from an approver who is locked out', () => {
  const audit_user_list = [{ user_id: clerk, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 961, audit_mode: 1, audit_user_list })
  const { id } = book.save(bill, { date: '2026-03-01' })
  new Book(db, book.companyId, book.actor).patch(user, clerk, { is_lock: 1 })
  reassignPendingDecisions(book)
  expect(approveOrReject(bookAs(chief), bill, id, { auditType: '1' }).audit_status).toBe(3)
})

test('the operation log shows who did what', () => {
  const { id } = bookAs(clerk).save(bill, { date: '2026-03-01', money: 12.5, detail: '门店销售' })
  bookAs(clerk).remove(bill, id)
  expect(
    book.query('select user_id, action_type, remark from operations where book = @book order by id'),
  ).toEqual([
    { user_id: clerk, action_type: '添加账单', remark: '2026-03-01 12.50元 门店销售' },
    { user_id: clerk, action_type: '删除账单', remark: '2026-03-01 12.50元 门店销售' },
  ])
})

test('a request can reference only visible records, or what the record references already', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id) as [
    number,
    number,
  ]
  const { id: cash } = book.save(account, { paytype_name: '现金' })
  const { id: owed } = book.save(receivable, { payee_id: other, amount: 50, date: '2026-03-01' })
  const restricted = bookAs(clerk, { classes: { payee: only(one) } })
  const earn = (fields: object, id = 0) =>
    restricted.save(income, { money: 5, paytype_id: cash, date: '2026-03-01', ...fields }, id)
  expect(() => earn({ payee_id: other })).toThrow('所选来往单位不存在或已被删除')
  expect(() => earn({ relation_type: 1, relation_id: owed })).toThrow('所选数据不存在或已被删除')
  const own = earn({ payee_id: one })
  book.patch(income, own.id, { payee_id: other })
  expect(earn({ money: 6, payee_id: other }, own.id).money).toBe(6)
  // References that aren't from the request, but set by the service, aren't restricted.
  restricted.actor.requestNumbers = new Set([one])
  expect(earn({ payee_id: other }).payee_name).toBe('乙')
})

test('the balance of a visible record counts hidden records, too', () => {
  const { id: fair } = book.save(project, { project_name: '展会' })
  const { id: payee_id } = book.save(counterparty, { customer_name: '甲' })
  const [paytype_id, bank] = ['现金', '银行'].map(
    (paytype_name) => book.save(account, { paytype_name }).id,
  ) as [number, number]
  const { id: employee_id } = book.save(employee, { real_name: '周禾' })
  const common = { payee_id, paytype_id, employee_id, date: '2026-03-01' }
  const advance = { ...common, add_type: 'goods', advance_type: 1 }
  for (const [amount, project_id] of [
    [30, 0],
    [500, fair],
  ] as const) {
    book.save(receivable, { ...common, amount, project_id })
    book.save(prereceivable, { ...advance, amount, project_id })
  }
  book.save(prereceivable, { ...advance, amount: 70, paytype_id: bank })
  book.save(loan, { ...common, category_id: 1, money: 30, paytype_id: bank })
  const restricted = bookAs(clerk, {
    classes: { project: allBut(fair), paytype: only(paytype_id) },
  })
  const sums = (of: Book) =>
    ['receivable', 'prereceivable', 'loan', 'account'].map((name) => balance(of, name).amount)
  expect(sums(book)).toEqual([530, 600, 30, 570])
  // One of the two debts is hidden. The advances of 甲 are a single balance, which is complete.
  expect(sums(restricted)).toEqual([30, 600, 30, 530])
  expect(restricted.ids(prereceivable).length).toBe(1)

  // Users see the items that they add themselves, whatever the restrictions.
  const own = restricted.save(account, { paytype_name: '抽屉', initial_balance: 40 })
  const other = bookAs(clerk, { classes: { payee: only(payee_id) } })
  const customer = other.save(counterparty, { customer_name: '乙' }).id
  const debt = other.save(receivable, { ...common, payee_id: customer, amount: 8 })
  expect(balance(restricted, 'account', { item: own.id }).amount).toBe(40)
  expect(other.get(receivable, debt.id).amount_balance).toBe(8)
  expect(balance(other, 'receivable', { party: customer }).amount).toBe(8)
})

test('all references to an item count, and staff records belong to the employee’s department', () => {
  const [shop, office] = ['门店', '办公室'].map(
    (department_name) => book.save(department, { department_name }).id,
  ) as [number, number]
  const employees = [shop, office, 0].map(
    (department_id) => book.save(employee, { real_name: `员工${department_id}`, department_id }).id,
  ) as [number, number, number]
  const [cash, safe] = ['现金', '账外'].map((paytype_name) => book.save(account, { paytype_name }).id) as [
    number,
    number,
  ]
  const add = (category_type: string, category_name: string) =>
    book.save(category, { category_type, category_name }).id
  const [sold, secret, lin] = [add('incometype', '销售'), add('incometype', '机密'), add('sponsor', '小林')]
  const { id: payee_id } = book.save(counterparty, { customer_name: '甲' })
  const date = '2026-03-01'
  for (const employee_id of employees) {
    book.save(payroll, { employee_id, amount: 5, date })
    book.save(reimbursement, { employee_id, money: 5, date })
    // The salesperson of a debt doesn't decide who sees it.
    book.save(receivable, { employee_id, payee_id, amount: 5, date })
  }
  book.save(reimbursement, { employee_id: employees[0], department_id: office, money: 5, date })
  for (const sponsor_id of [lin, employees[0], 0])
    book.save(income, { sponsor_id, money: 5, date, paytype_id: cash })
  const parts = (category_id: number) => ({
    money: 9,
    date,
    paytype_list: [
      { paytype_id: cash, money: 5, category_id: sold },
      { paytype_id: cash, money: 4, category_id },
    ],
  })
  for (const category_id of [sold, secret]) book.save(income, parts(category_id) as object)
  for (const [from, to] of [
    [cash, safe],
    [safe, cash],
  ])
    book.save(transfer, { paytype_id: from, transfer_paytype_id: to, amount: 5, date })

  const sees = (scope: Partial<Scope>) => {
    const restricted = bookAs(clerk, scope)
    return [payroll, reimbursement, receivable, income, transfer].map(
      (each) => restricted.totals(each as Kind, {}).count,
    )
  }
  const all = sees({})
  expect(all).toEqual([3, 4, 3, 5, 2])
  const departments = { classes: { department: only(shop) } }
  expect(sees(departments)).toEqual([2, 2, 3, 5, 2])
  expect(sees({ classes: { department: allBut(shop) } })).toEqual([2, 3, 3, 5, 2])
  expect(sees({ ...departments, is_restrict_department_data: 1 }).slice(0, 2)).toEqual([1, 1])
  // When an employee changes departments, his payroll moves with him.
  book.save(employee, { department_id: office }, employees[0])
  expect(sees(departments).slice(0, 2)).toEqual([1, 1])
  expect(sees({ classes: { sponsor: only(lin) } })).toEqual([3, 4, 3, 4, 2])
  expect(bookAs(clerk, { classes: { sponsor: only(lin) } }).all(employee).length).toBe(3)
  // An employee can be a handler, too. That restriction hides only the bills that he handles.
  expect(sees({ classes: { sponsor: only(lin, employees[0]) } })).toEqual([3, 4, 3, 5, 2])
  expect(sees({ classes: { sponsor: allBut(employees[0]) } })).toEqual([3, 4, 3, 4, 2])
  expect(sees({ classes: { incometype: allBut(secret) } })).toEqual([3, 4, 3, 4, 2])
  // A transfer is visible if one of its accounts is.
  expect(sees({ classes: { paytype: allBut(safe) } })).toEqual([3, 4, 3, 5, 2])
  expect(sees({ classes: { paytype: allBut(safe, cash) } })).toEqual([3, 4, 3, 0, 0])
})

test('references in rows of any name count, and queries may begin with comments or common table expressions', () => {
  const shared = defineKind(
    'visibilityShares',
    { paytype_id: idOf('account'), share_list: rows({ paytype_id: idOf('account'), money }) },
    { splitFields: ['share_list', 'paytype_id'] },
  )
  const { id } = book.save(account, { paytype_name: '保险柜' })
  book.save(shared, { share_list: [{ paytype_id: id, money: 5 }] })
  const restricted = bookAs(clerk, { classes: { paytype: allBut(id) } })
  const count = `-- a comment
    with recursive up (n) as (select 1 union all select n + 1 from up where n < 2)
    select count(*) as count from up, records where kind = 'visibilityShares'`
  expect([book, restricted].map((each) => each.query(count))).toEqual([[{ count: 2 }], [{ count: 0 }]])
})
