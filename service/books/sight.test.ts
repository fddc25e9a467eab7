import { beforeEach, expect, test } from 'vitest'
import {
  Book,
  type Db,
  type Kind,
  type Scope,
  accountBook,
  auditSetting,
  balance,
  company,
  date,
  flows,
  idOf,
  kind,
  money,
  openBooks,
  rows,
  text,
  user,
  applyRevoke,
  audit,
  auditRevoke,
  releaseGone,
} from './'
import { account, transfer } from '../records/basics/accounts'
import { category } from '../records/basics/categories'
import { department, employee } from '../records/basics/staff'
import { payroll } from '../records/making/wages'
import { reimbursement } from '../records/money/claims'
import { prereceivable } from '../records/money/advances'
import { income } from '../records/money/bills'
import { receivable } from '../records/money/debts'
import { loan } from '../records/money/loans'
import { counterparty } from '../records/basics/counterparties'
import { project } from '../records/basics/projects'

// What a sub-account gets to see of a book, by what the administrator has chosen for it.

const bill = kind(
  'sightBill',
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
    approval: 961,
    revocation: 962,
    amount: 'money',
    effects: ({ paytype_id, money }) =>
      paytype_id ? [{ ledger: 'account', item: paytype_id, amount: money, flow: 1 }] : [],
  },
)

let db: Db
let book: Book
let [clerk, chief] = [0, 0]
const nobody: Scope = { classes: {}, is_restrict_project_data: 0, is_restrict_department_data: 0 }
const by = (id: number, scope?: Partial<Scope>) =>
  new Book(
    db,
    book.id,
    { user: { id, name: `${id}` }, now: '2026-03-15 09:00:00' },
    scope && { ...nobody, ...scope },
  )
const chosen = (mode: number, ...ids: number[]) => ({
  mode,
  items: ids.map((data_id) => ({ data_id, data_name: '' })),
})

beforeEach(() => {
  db = openBooks()
  const actor = { user: { id: 0, name: '' }, now: '2026-03-15 09:00:00' }
  const { id } = new Book(db, 0, actor).save(company, { company_name: '青禾', user_manage_mode: 1 })
  const owner = new Book(db, id, actor)
  chief = owner.save(user, { user_name: 'chief', user_type: 1 }).id
  clerk = owner.save(user, { user_name: 'clerk' }).id
  const { id: own } = owner.save(accountBook, { book_name: '账本' })
  owner.patch(user, clerk, { rights: { [own]: {} } })
  book = new Book(db, own, { ...actor, user: { id: chief, name: 'chief' } })
})

test('each sees his own part, also after what somebody else did was undone', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id)
  for (const payee_id of [one, other]) book.save(bill, { money: 10, date: '2026-03-01', payee_id })
  const seen = (payee: number) =>
    by(clerk, { classes: { payee: chosen(2, payee) } })
      .all(bill)
      .map(({ payee_id }) => payee_id)
  expect([seen(one!), seen(other!)]).toEqual([[other], [one]])
  const undone = db.transaction(() => {
    expect(seen(one!)).toEqual([other])
    throw new Error('undone')
  })
  expect(undone).toThrow('undone')
  expect([seen(one!), seen(other!)]).toEqual([[other], [one]])
})

test('records that name what is not for a user are hidden: in lists, sums, balances and questions of one’s own', () => {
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
  const seen = (scope: Partial<Scope>) => {
    const narrow = by(clerk, scope)
    const { rows, count, money } = narrow.list(bill, { order: 'id', page: {}, sum: ['money'] })
    const found = rows.map(({ detail }) => detail).join('')
    expect([count, money]).toEqual([rows.length, rows.length * 10])
    const asked = narrow.ask<{ detail: string }>(
      "select r.fields ->> 'detail' as detail from records r where r.book = @book and r.kind = 'sightBill' order by r.id",
    )
    expect(asked.map(({ detail }) => detail).join('')).toBe(found)
    return found
  }
  expect(seen({})).toBe('abcd')
  expect(seen({ classes: { payee: chosen(1, one) } })).toBe('acd')
  expect(seen({ classes: { payee: chosen(2, one) } })).toBe('bcd')
  expect(seen({ classes: { paytype: chosen(1, cash) } })).toBe('ab')
  expect(seen({ classes: { payee: chosen(1, one), paytype: chosen(2, cash) } })).toBe('cd')
  expect(seen({ is_restrict_project_data: 1 })).toBe('c')
  expect(seen({ classes: { project: chosen(2, fair) }, is_restrict_project_data: 1 })).toBe('')

  const narrow = by(clerk, { classes: { payee: chosen(1, one), paytype: chosen(1, cash) } })
  expect(narrow.all(counterparty).map(({ id }) => id)).toEqual([one])
  expect(() => narrow.get(counterparty, other)).toThrow('数据不存在')
  // The balance of an account that a user sees is whole; a total adds up only what the user sees.
  expect([balance(narrow, 'account', { item: cash }).amount, balance(narrow, 'account').amount]).toEqual([
    20, 20,
  ])
  expect(balance(narrow.whole, 'account').amount).toBe(30)
  expect(flows(narrow, 'account', { page: {} }).rows.map(({ amount }) => amount)).toEqual([10])
})

test('a category brings those below and above it along', () => {
  const add = (category_name: string, branch_id: number, parent_id = 0) =>
    book.save(category, { category_type: 'incometype', category_name, branch_id, parent_id }).id
  const [sales, shop, web, rent] = [add('销售', 1), add('门店', 2, 1), add('网络', 3, 1), add('租金', 4)]
  const seen = (mode: number, id: number) =>
    by(clerk, { classes: { incometype: chosen(mode, id) } })
      .all(category, { order: 'id' })
      .map((each) => each.id)
  expect(seen(1, sales)).toEqual([sales, shop, web])
  expect(seen(1, shop)).toEqual([sales, shop])
  expect(seen(2, sales)).toEqual([rent])
  expect(seen(2, shop)).toEqual([sales, web, rent])
})

test('what somebody has entered or has to approve stays open, whatever it names', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id) as [
    number,
    number,
  ]
  const audit_user_list = [{ user_id: clerk, user_name: '', audit_user_group_id: 0 }]
  const own = by(clerk).save(bill, { date: '2026-03-01', payee_id: other })
  book.save(bill, { date: '2026-03-01', payee_id: other })
  book.save(auditSetting, { workflow_type: 961, audit_mode: 1, audit_user_list })
  const waits = book.save(bill, { date: '2026-03-01', payee_id: other })
  const narrow = by(clerk, { classes: { payee: chosen(1, one) } })
  const ids = () => narrow.all(bill, { order: 'id' }).map(({ id }) => id)
  expect(ids()).toEqual([own.id, waits.id])
  audit(narrow, bill, waits.id, { auditType: '1' })
  expect(ids()).toEqual([own.id, waits.id])
})

test('what approvers have passed changes only with their word', () => {
  const { id: shop } = book.save(project, { project_name: '门店' })
  const user_list = [{ user_id: chief, user_name: '', audit_user_group_id: 0 }]
  const apart = { workflow_type: 961, audit_mode: 2, audit_type: 2 }
  const { id: setting } = book.save(auditSetting, {
    ...apart,
    project_audit_user_list: [{ item_id: shop, user_list }],
  })
  const mine = by(clerk)
  const { id } = mine.save(bill, { date: '2026-03-01', money: 5, project_id: shop })
  audit(by(chief), bill, id, { auditType: '1' })
  // Without its project nobody would have to approve it: it still goes to whoever has passed it.
  const corrected = mine.save(bill, { money: 99_999, project_id: 0 }, id)
  expect(corrected.audit_status).toBe(1)
  expect(mine.save(bill, { money: 99_999 }, id).audit_status).toBe(1)
  expect(() => audit(mine, bill, id, { auditType: '1' })).toThrow('您不是当前审核人')
  audit(by(chief), bill, id, { auditType: '1' })
  expect(() => mine.remove(bill, id)).toThrow('请先申请撤销')
  // Where nobody is set to approve any more, the administrator decides.
  book.remove(auditSetting, setting)
  applyRevoke(mine, bill, id, {})
  auditRevoke(by(chief), bill, id, { auditType: '1' })
  const steps = book.approval(bill, id)?.steps.map((step) => step.operate_command)
  expect(steps?.join()).toBe('审核通过,审核通过,申请撤销,撤销通过')
})

test('nobody overwrites what he has not seen', () => {
  const { id, revision } = book.save(bill, { date: '2026-03-01', money: 5 })
  by(clerk).save(bill, { money: 6 }, id)
  const late = () => new Book(db, book.id, { ...book.actor, seen: new Map([[id, revision]]) })
  const changes: ((book: Book) => unknown)[] = [
    (book) => book.save(bill, { detail: '旧' }, id),
    (book) => book.patch(bill, id, { detail: '旧' }),
    (book) => book.own(book.get(bill, id), bill, []),
    (book) => book.ownMore(book.get(bill, id), bill, {}),
    (book) => book.remove(bill, id),
  ]
  for (const change of changes) expect(() => change(late())).toThrow('该数据已被修改')
  expect(book.save(bill, { detail: '照旧' }, id).money).toBe(6)
})

test('nothing waits for an approver who has gone', () => {
  const audit_user_list = [{ user_id: clerk, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 961, audit_mode: 1, audit_user_list })
  const { id } = book.save(bill, { date: '2026-03-01' })
  new Book(db, book.company, book.actor).patch(user, clerk, { is_lock: 1 })
  releaseGone(book)
  expect(audit(by(chief), bill, id, { auditType: '1' }).audit_status).toBe(3)
})

test('the log tells who did what, and no secret', () => {
  const { id } = by(clerk).save(bill, { date: '2026-03-01', money: 12.5, detail: '门店销售' })
  by(clerk).remove(bill, id)
  expect(
    book.ask('select user_id, action_type, remark from operations where book = @book order by id'),
  ).toEqual([
    { user_id: clerk, action_type: '添加账单', remark: '2026-03-01 12.50元 门店销售' },
    { user_id: clerk, action_type: '删除账单', remark: '2026-03-01 12.50元 门店销售' },
  ])
})

test('a request names only what its user sees; what stands in a record already may stay', () => {
  const [one, other] = ['甲', '乙'].map((customer_name) => book.save(counterparty, { customer_name }).id) as [
    number,
    number,
  ]
  const { id: cash } = book.save(account, { paytype_name: '现金' })
  const { id: owed } = book.save(receivable, { payee_id: other, amount: 50, date: '2026-03-01' })
  const narrow = by(clerk, { classes: { payee: chosen(1, one) } })
  const earn = (fields: object, id = 0) =>
    narrow.save(income, { money: 5, paytype_id: cash, date: '2026-03-01', ...fields }, id)
  expect(() => earn({ payee_id: other })).toThrow('所选来往单位不存在或已被删除')
  expect(() => earn({ relation_type: 1, relation_id: owed })).toThrow('所选数据不存在或已被删除')
  const own = earn({ payee_id: one })
  book.patch(income, own.id, { payee_id: other })
  expect(earn({ money: 6, payee_id: other }, own.id).money).toBe(6)
  // What the service chooses by itself is no question of sight.
  narrow.actor.asked = new Set([one])
  expect(earn({ payee_id: other }).payee_name).toBe('乙')
})

test('sight narrows which records somebody sees, never what is left of one that he sees', () => {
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
  const narrow = by(clerk, { classes: { project: chosen(2, fair), paytype: chosen(1, paytype_id) } })
  const sums = (of: Book) =>
    ['receivable', 'prereceivable', 'loan', 'account'].map((name) => balance(of, name).amount)
  expect(sums(book)).toEqual([530, 600, 30, 570])
  // Debts are records of their own, of which one is hidden; what 甲 has paid in advance is one figure.
  expect(sums(narrow)).toEqual([30, 600, 30, 530])
  expect(narrow.ids(prereceivable).length).toBe(1)

  // What he adds is his, whatever else he was given to work with.
  const own = narrow.save(account, { paytype_name: '抽屉', initial_balance: 40 })
  const other = by(clerk, { classes: { payee: chosen(1, payee_id) } })
  const customer = other.save(counterparty, { customer_name: '乙' }).id
  const debt = other.save(receivable, { ...common, payee_id: customer, amount: 8 })
  expect(balance(narrow, 'account', { item: own.id }).amount).toBe(40)
  expect(other.get(receivable, debt.id).amount_balance).toBe(8)
  expect(balance(other, 'receivable', { party: customer }).amount).toBe(8)
})

test('whatever names an item belongs to its sort of data, and what staff is paid to their department', () => {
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
    // Whoever has sold something, or handles it, is no reason to hide it.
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
    const narrow = by(clerk, scope)
    return [payroll, reimbursement, receivable, income, transfer].map(
      (each) => narrow.total(each as Kind, {}).count,
    )
  }
  const all = sees({})
  expect(all).toEqual([3, 4, 3, 5, 2])
  const departments = { classes: { department: chosen(1, shop) } }
  expect(sees(departments)).toEqual([2, 2, 3, 5, 2])
  expect(sees({ classes: { department: chosen(2, shop) } })).toEqual([2, 3, 3, 5, 2])
  expect(sees({ ...departments, is_restrict_department_data: 1 }).slice(0, 2)).toEqual([1, 1])
  // Somebody who goes to another department takes along what he earns.
  book.save(employee, { department_id: office }, employees[0])
  expect(sees(departments).slice(0, 2)).toEqual([1, 1])
  expect(sees({ classes: { sponsor: chosen(1, lin) } })).toEqual([3, 4, 3, 4, 2])
  expect(by(clerk, { classes: { sponsor: chosen(1, lin) } }).all(employee).length).toBe(3)
  // Somebody of the staff may be chosen among the handlers, and is hidden as nothing else.
  expect(sees({ classes: { sponsor: chosen(1, lin, employees[0]) } })).toEqual([3, 4, 3, 5, 2])
  expect(sees({ classes: { sponsor: chosen(2, employees[0]) } })).toEqual([3, 4, 3, 4, 2])
  expect(sees({ classes: { incometype: chosen(2, secret) } })).toEqual([3, 4, 3, 4, 2])
  // A transfer belongs to both of its accounts.
  expect(sees({ classes: { paytype: chosen(2, safe) } })).toEqual([3, 4, 3, 5, 2])
  expect(sees({ classes: { paytype: chosen(2, safe, cash) } })).toEqual([3, 4, 3, 0, 0])
})

test('rows of any name hide what names something hidden, and a question may begin as it likes', () => {
  const shared = kind(
    'sightShares',
    { paytype_id: idOf('account'), share_list: rows({ paytype_id: idOf('account'), money }) },
    { parts: ['share_list', 'paytype_id'] },
  )
  const { id } = book.save(account, { paytype_name: '保险柜' })
  book.save(shared, { share_list: [{ paytype_id: id, money: 5 }] })
  const narrow = by(clerk, { classes: { paytype: chosen(2, id) } })
  const count = `-- those of all names
    with recursive up (n) as (select 1 union all select n + 1 from up where n < 2)
    select count(*) as count from up, records where kind = 'sightShares'`
  expect([book, narrow].map((each) => each.ask(count))).toEqual([[{ count: 2 }], [{ count: 0 }]])
})
