import { beforeEach, expect, test } from 'vitest'
import {
  Book,
  accountBook,
  auditSetting,
  company as companies,
  rightsFor,
  logOperation,
  canDecide,
  message,
  role,
  sessions,
  user,
} from '../../core'
import { type Ask, type TestCompany, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { department, employee } from '../../records/masterData/staff'
import { income } from '../../records/money/bills'
import { buildRightsTree } from './rightsTree'

let company: TestCompany
let ask: Ask
beforeEach(() => {
  company = openCompany()
  ask = company.ask
})
const addUser = (user_name = 'xiaohe', more: object = {}) =>
  ask('UserService.SaveUser_Step1', {
    id: 0,
    user_name,
    real_name: '小禾',
    password: 'secret1',
    is_lock: 0,
    ...more,
  }).UserInfo
const login = (loginName: string, password: string) =>
  ask('UserService.Login', { loginName, password: sessions.digest(password) }).UserInfo
const askAs =
  (user: any): Ask =>
  (action, fields) =>
    ask(action, { userId: user.UserId, encryptKey: user.encryptKey, ...fields })

/** Checks rights such as 'income_list.show' in a tree of rights. */
function checkRights(tree: any[], ...rights: string[]) {
  for (const { child } of tree)
    for (const module of child)
      for (const operation of module.child)
        if (rights.includes(`${module.type}.${operation.type}`)) operation.is_checked = 1
  return tree
}

test('the reply of a user contains the default values of new records', () => {
  expect(addUser()).toMatchObject({
    project_id: 0,
    is_need_invoice: 0,
    account_sort_type: 1,
    payee_selector_type: 1,
  })
})

test('a user is created in four steps, and changed rights and locks apply at once', () => {
  const { id, book_list, is_date_today } = addUser()
  expect([is_date_today, book_list[0].is_checked]).toEqual([1, 1])
  expect(() => addUser()).toThrow('该登录账号已被使用')
  expect(() => login('xiaohe', 'secret1')).toThrow('暂无该账本权限')
  ask('UserService.SaveUser_Step2', {
    id,
    book_list: book_list.map((book: any) => ({ ...book, is_checked: 1 })),
  })
  const user = login('xiaohe', 'secret1')
  const list = () => askAs(user)('FinanceService.GetIncomeList').RecordCount
  expect(list).toThrow('暂无该权限')
  const { role_value_list } = ask('UserService.GetRoleValueList', { currentUserId: id })
  // Approvers are only chosen in the fourth step.
  expect(JSON.stringify(role_value_list)).not.toContain('"审核"')
  ask('UserService.SaveUser_Step3', { id, role_values: checkRights(role_value_list, 'income_list.show') })
  expect(list()).toBeGreaterThan(0)

  const flows = () => ask('UserService.GetAuditList', { currentUserId: id }).audit_list
  const checked = () =>
    flows()
      .filter((flow: any) => flow.is_checked)
      .map((flow: any) => flow.workflow_type)
  expect(checked()).toEqual([])
  const audit_list = flows().map((flow: any) => ({ ...flow, is_checked: flow.workflow_type < 3 ? 1 : 0 }))
  ask('UserService.SaveUser_Step4', { id, audit_list })
  expect(checked()).toEqual([1, 2])
  // This also works if approvers are set for each department, and none has any yet.
  company.book.save(auditSetting, { workflow_type: 51, audit_mode: 2, audit_type: 1 })
  const all = flows().map((flow: any) => ({ ...flow, is_checked: flow.workflow_type === 51 ? 1 : 0 }))
  ask('UserService.SaveUser_Step4', { id, audit_list: all })
  expect(checked()).toEqual([51])

  const fields = { id, user_name: 'xiaohe', real_name: '小禾', telephone: '' }
  ask('UserService.SaveUser_Step1', { ...fields, is_lock: 1 })
  expect(list).toThrow('该账号已停用')
  ask('UserService.SaveUser_Step1', { ...fields, is_lock: 0 })
  ask('UserService.ResetPassword', { resetUserId: id, password: 'another' })
  expect(list).toThrow('登录已失效')
  expect(login('xiaohe', 'another').UserId).toBe(id)
  ask('UserService.DeleteUser', { id })
  expect(() => login('xiaohe', 'another')).toThrow('账号或密码错误')
  expect(addUser('xiaohe').id).not.toBe(id)
})

test('checking an approver applies to the listed departments, and to pending approvals', () => {
  const { book, addUser } = company
  const [sales, marketing, office] = book.all(department, { order: 'id' }).map(({ id }) => id)
  const rights = rightsFor(['income_list'], ['show'])
  const [ann, ben, cat] = [addUser(rights).id, addUser(rights).id, addUser(rights).id]
  const setting = book.getOrCreate(auditSetting, { workflow_type: 1, module_id: 0 }).id
  const by = (item_id: number, ...ids: number[]) => ({
    item_id,
    item_name: '',
    is_one_approve: 1,
    is_audit_by_group: 0,
    audit_in_order: 0,
    user_list: ids.map((user_id) => ({ user_id, user_name: '', audit_user_group_id: 0 })),
  })
  book.save(
    auditSetting,
    {
      is_one_approve: 2,
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: [by(sales!, ann), by(marketing!, ben), by(office!)],
    },
    setting,
  )
  const { id } = book.save(income, { money: 5, date: '2026-03-15', department_id: marketing })
  const flow = (currentUserId: number) => ask('UserService.GetAuditList', { currentUserId }).audit_list[0]
  const setApprover = (user: number, is_checked: number, option = flow(user)) =>
    ask('UserService.SaveUser_Step4', { id: user, audit_list: [{ ...option, is_checked }] })
  const approvers = () =>
    book
      .get(auditSetting, setting)
      .dept_audit_user_list.map(({ user_list }) => user_list.map(({ user_id }) => user_id))
  const messageCounts = () =>
    [ann, ben, cat].map((reader_id) => book.totals(message, { where: { reader_id, about_id: id } }).count)

  const annOption = flow(ann)
  expect(annOption).toMatchObject({ workflow_name: '收入账单(销售部)', is_checked: 1 })
  setApprover(ann, 1)
  expect([approvers().slice(0, 2), messageCounts()]).toEqual([
    [[ann], [ben]],
    [0, 1, 0],
  ])
  // The founder takes the place of the last approver. Otherwise, this department would need no approval.
  const founder = company.book.actor.user.id
  setApprover(ann, 0)
  expect(approvers()).toEqual([[founder], [ben], []])
  // An approver who is unchecked by mistake and checked again gets back the listed departments, and no others.
  setApprover(ann, 1, annOption)
  setApprover(founder, 0)
  expect(approvers()).toEqual([[ann], [ben], []])

  expect(flow(cat)).toMatchObject({ workflow_name: '收入账单(销售部、市场部)', is_checked: 0 })
  // She gets a summary of the pending bills, no message about a single one.
  setApprover(cat, 1)
  setApprover(cat, 1)
  expect([approvers(), messageCounts()]).toEqual([
    [[ann, cat], [ben, cat], []],
    [0, 1, 0],
  ])
  setApprover(ben, 0)
  expect(canDecide(book.approval(income, id), cat)).toBe(true)
  expect(messageCounts()).toEqual([0, 1, 0])
  // Without any approvers, a new one gets all departments.
  book.save(auditSetting, { dept_audit_user_list: [] }, setting)
  book.save(department, { department_name: '仓库' })
  expect(flow(ann).workflow_name).toBe('收入账单(销售部、市场部、行政部等4个部门)')
})

test('administrators change other users, each user changes his own name, and nobody locks the founder', () => {
  const clerk = company.addUser()
  const founder = company.book.actor.user.id
  const save = (who: Ask, id: number, more: object = {}) =>
    who('UserService.SaveUser_Step1', { id, user_name: 'x', real_name: '新名', is_lock: 1, ...more }).UserInfo
  expect(() => save(clerk.ask, founder)).toThrow('本账号暂无权限')
  // Users can't change their own login name, and can't lock themselves.
  expect(() => save(clerk.ask, clerk.id)).toThrow('不能停用正在使用的账号')
  const own = save(clerk.ask, clerk.id, { is_lock: 0 })
  expect(own.real_name).toBe('新名')
  expect(own.user_name).not.toBe('x')
  expect(() => clerk.ask('UserService.GetUserInfo', { id: founder })).toThrow('本账号暂无权限')
  const cards = (who: Ask) =>
    who('UserService.GetUserList').UserList.map(({ id, role_type }: any) => [id, role_type])
  expect(cards(clerk.ask)).toContainEqual([founder, 2])
  expect(cards(clerk.ask)).toContainEqual([clerk.id, 1])
  expect(() => ask('UserService.DeleteUser', { id: founder })).toThrow('主账号不能删除')
  expect(() => save(ask, founder)).toThrow('主账号不能停用')
  company.company.patch(user, clerk.id, { user_type: 1 }) // another administrator
  const reset = { resetUserId: founder, password: 'stolen1' }
  expect(() => clerk.ask('UserService.ResetPassword', reset)).toThrow('主账号密码不能重置')
  expect(JSON.stringify(ask('UserService.GetLogList').LogList)).not.toContain('secret')
  // A short number finds the serial number of a document, but no digits that continue from its date.
  logOperation(company.book, '删除销售单', 'XS260317-9042')
  const lines = (keyword: string) => ask('UserService.GetLogList', { keyword }).RecordCount
  expect(['9042', '7904', 'xs2603179042', '9042 销售单', '9042 采购单'].map(lines)).toEqual([1, 0, 1, 1, 0])
})

test('switching between rights of users and rights of roles keeps both', () => {
  const { db, book } = company
  const { id } = addUser()
  const rights = rightsFor(['income_list'], ['show'])
  const { RoleInfo } = ask('UserService.SaveRole_Step1', { role_id: 0, role_name: '会计', remark: '' })
  const role_id = RoleInfo.id
  ask('UserService.SaveRole_Step2', { role_id, book_list: [{ book_id: book.id, is_checked: 1 }] })
  const { role_value_list } = ask('UserService.GetRoleValueList2', { currentRoleId: role_id })
  ask('UserService.SaveRole_Step3', {
    role_id,
    role_values: checkRights(role_value_list, 'payable_list.show'),
  })
  ask('UserService.SaveUser_Step1', { id, user_name: 'xiaohe', real_name: '小禾', role_id })
  ask('UserService.SaveUser_Step2', { id, book_list: [{ book_id: book.id, is_checked: 1 }] })
  ask('UserService.SaveUser_Step3', {
    id,
    role_values: checkRights(
      ask('UserService.GetRoleValueList', { currentUserId: id }).role_value_list,
      'income_list.show',
    ),
  })

  const granted = () => login('xiaohe', 'secret1').RoleValueList[0]
  const mode = (user_manage_mode: number) =>
    new Book(db, 0, book.actor).patch(companies, company.company.id, { user_manage_mode })
  expect(granted()).toEqual(rights)
  mode(2)
  expect(granted()).toEqual(rightsFor(['payable_list'], ['show']))
  company.company.save(accountBook, { book_name: '门店' })
  expect(addUser('xiaomi', { role_id }).book_list).toMatchObject([{ is_checked: 1 }, { is_checked: 0 }])
  expect(() => ask('UserService.DeleteRole2', { role_id })).toThrow('该角色已被使用')
  ask('UserService.SaveUser_Step1', { id, user_name: 'xiaohe', real_name: '小禾', role_id: 3 })
  expect(login('xiaohe', 'secret1').UserType).toBe(1)
  ask('UserService.SaveUser_Step1', { id, user_name: 'xiaohe', real_name: '小禾', role_id })
  mode(1)
  expect(granted()).toEqual(rights)
})

test.each([
  ['User', 'id', 'GetRoleValueList', 'currentUserId'],
  ['Role', 'role_id', 'GetRoleValueList2', 'currentRoleId'],
])('who loses a book and gets it back has the same rights there: %s', (name, idField, load, loadedId) => {
  const { book } = company
  const other = company.company.save(accountBook, { book_name: '门店' }).id
  const addRole = () =>
    ask('UserService.SaveRole_Step1', { role_id: 0, role_name: '会计', remark: '' }).RoleInfo
  const { id } = name === 'User' ? addUser() : addRole()
  const open = (...ids: number[]) =>
    ask(`UserService.Save${name}_Step2`, {
      [idField]: id,
      book_list: ids.map((book_id) => ({ book_id, is_checked: 1 })),
    })
  const loadTree = () => ask(`UserService.${load}`, { [loadedId]: id, book_id: book.id }).role_value_list
  open(book.id, other)
  const granted = checkRights(loadTree(), 'income_list.show')
  ask(`UserService.Save${name}_Step3`, { [idField]: id, role_values: granted })
  const { company: records } = company
  const rights = () => (name === 'User' ? records.get(user, id) : records.get(role, id)).rights
  open(other)
  expect(rights()).toEqual({ [other]: {} })
  // The form may load the rights before the book is given back.
  expect(loadTree()).toEqual(granted)
  open(other)
  open(book.id)
  expect(rights()).toEqual({ [book.id]: rightsFor(['income_list'], ['show']) })
})

test('data permissions restrict the lists and totals of a user', () => {
  const clerk = company.addUser(rightsFor(['income_list', 'payment_account'], ['show']))
  const [cash] = company.book.all(account, { order: 'sort_id' })
  const info = () => ask('UserService.GetUserInfo', { id: clerk.id, book_id: company.book.id }).UserInfo
  const save = (fields: object) => ask('UserService.SaveUser_Step5', { id: clerk.id, ...fields })
  const names = () =>
    clerk.ask('CategoryService.GetCategoryList', { category_type: 'paytype' }).CategoryList.length
  const before = names()
  save({ paytype_data: [{ data_id: cash!.id, data_name: cash!.paytype_name }] })
  expect([names(), info().paytype_data_list]).toEqual([1, [{ data_id: cash!.id, data_name: '现金' }]])
  company.book.save(account, { paytype_name: '门店现金' }, cash!.id)
  expect(info().paytype_data_list[0].data_name).toBe('门店现金')
  const { RecordCount } = clerk.ask('FinanceService.GetIncomeList')
  expect(RecordCount).toBe(company.book.totals(income, { where: { paytype_id: cash!.id } }).count)
  // Saving the modes keeps the selected items.
  save({ user_select_data_mode_paytype: 2, is_restrict_project_data: 1 })
  expect([names(), info().user_select_data_mode_paytype, info().is_restrict_project_data]).toEqual([
    before - 1,
    2,
    1,
  ])
  const own = { id: clerk.id, book_id: company.book.id }
  expect(clerk.ask('UserService.GetUserInfo', own).UserInfo.paytype_data_list).toEqual([])
  // Optimistic locking ignores changes that the user makes to his own settings.
  const seen = `${clerk.id}:${info().revision}`
  clerk.ask('UserService.SaveUserSetting', { is_date_today: 1 })
  save({ paytype_data: [], seen })
  expect(names()).toBe(before)
  for (const step of [
    ['SaveUser_Step1', { user_name: '小禾', real_name: '小禾' }],
    ['SaveUser_Step2', { book_list: [{ book_id: company.book.id, is_checked: 1 }] }],
    ['SaveUser_Step3', { role_values: [] }],
    ['SaveUser_Step5', { is_restrict_project_data: 0 }],
  ] as const)
    expect(() => ask(`UserService.${step[0]}`, { id: clerk.id, ...step[1], seen }), step[0]).toThrow(
      '已被修改',
    )
  expect(ask('UserService.GetUserInfo', { id: clerk.id, book_id: 0 }).UserInfo.is_restrict_project_data).toBe(
    0,
  )
})

test('hiding a handler also hides the employee of the same name', () => {
  const { book } = company
  const [handler, other] = ['林青', '周禾'].map(
    (category_name) => book.save(category, { category_type: 'sponsor', category_name }).id,
  )
  const staff = book.save(employee, { real_name: '林青', status: 1 }).id
  const clerk = company.addUser(rightsFor(['income_list'], ['show']))
  const bills = () => clerk.ask('FinanceService.GetIncomeList').RecordCount
  const before = bills()
  for (const sponsor_id of [handler, other, staff])
    book.save(income, { money: 5, date: '2026-03-15', paytype_id: book.first(account)!.id, sponsor_id })
  const hideHandlers = (...ids: unknown[]) => {
    const sponsor_data = ids.map((data_id) => ({ data_id, data_name: '' }))
    ask('UserService.SaveUser_Step5', { id: clerk.id, user_select_data_mode_sponsor: 2, sponsor_data })
    return bills() - before
  }
  expect([hideHandlers(), hideHandlers(handler), hideHandlers(staff), hideHandlers(other)]).toEqual([
    3, 1, 1, 2,
  ])
  // Another employee with the same name stays visible, also when the selection is saved again.
  const namesake = book.save(employee, { real_name: '林青', status: 1 }).id
  book.save(income, { money: 5, date: '2026-03-15', sponsor_id: namesake })
  expect([hideHandlers(staff), hideHandlers(staff, handler)]).toEqual([2, 2])
})

test('an approver has pending approvals only in the books that he can open', () => {
  const { db, book } = company
  const shop = new Book(db, company.company.save(accountBook, { book_name: '门店' }).id, book.actor)
  const role_id = ask('UserService.SaveRole_Step1', { role_id: 0, role_name: '会计', remark: '' }).RoleInfo.id
  const { id } = addUser()
  const audit_user_list = [{ user_id: id, user_name: '小禾', audit_user_group_id: 0 }]
  const bills = [book, shop].map((of) => {
    const rule = { workflow_type: 1, audit_mode: 1, is_one_approve: 1, audit_user_list }
    of.save(auditSetting, rule, of.first(auditSetting, { workflow_type: 1 })?.id)
    return of.save(income, { money: 5, date: '2026-03-15' }).id
  })
  const isPending = () =>
    bills.map((bill) => db.prepare('select user_id from awaited where record = ?').pluck().get(bill) === id)
  const account = { id, user_name: 'xiaohe', real_name: '小禾' }
  const opens = (...books: Book[]) => books.map((each) => ({ book_id: each.id, is_checked: 1 }))
  const mode = (user_manage_mode: number) => ['SaveCompanyInfo', { user_manage_mode }] as const
  expect(isPending()).toEqual([false, false])
  for (const [[step, fields], ...expected] of [
    [['SaveUser_Step2', { id, book_list: opens(shop) }], false, true],
    [['SaveUser_Step3', { id, role_values: [] }], true, true],
    [['SaveUser_Step1', { ...account, is_lock: 1 }], false, false],
    [['SaveUser_Step1', { ...account, is_lock: 0 }], true, true],
    [['SaveUser_Step2', { id, book_list: opens(book) }], true, false],
    [
      ['SaveUser_Step3', { id, role_values: checkRights(buildRightsTree(), 'income_list.show') }],
      true,
      false,
    ],
    [['CopyBookData', { target_books: `${shop.id}`, copy_modules: '1' }], true, true],
    [mode(2), false, false],
    // An administrator needs no role.
    [['SaveUser_Step1', { ...account, role_id: 3 }], true, true],
    [['SaveUser_Step1', { ...account, role_id }], false, false],
    [['SaveRole_Step2', { role_id, book_list: opens(shop) }], false, true],
    [['SaveRole_Step3', { role_id, role_values: [] }], true, true],
    [['DeleteUser', { id }], false, false],
  ] as const) {
    ask(`UserService.${step}`, fields)
    expect(isPending(), `${step} ${JSON.stringify(fields)}`).toEqual(expected)
  }
})

test('a hidden record can’t be used by writing its id in another form', () => {
  const { book } = company
  const [cash, bank] = ['抽屉', '账外'].map((paytype_name) => book.save(account, { paytype_name }).id) as [
    number,
    number,
  ]
  const clerk = company.addUser(rightsFor(['income_list'], ['add', 'view']))
  const classes = { paytype: { mode: 1, items: [{ data_id: cash, data_name: '' }] } }
  const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  const earn = (fields: object) =>
    clerk.ask('FinanceService.SaveIncome', { money: 5, income_date: '2026-03-15', ...fields })
  expect(earn({ paytype_id: cash }).id).toBeGreaterThan(0)
  const written = [`${bank}`, `0x${bank.toString(16)}`, `${bank}0e-1`, `${bank}.2`, ` +${bank}`]
  for (const paytype_id of written) expect(() => earn({ paytype_id }), paytype_id).toThrow(/不存在|不是有效/)
  const escaped = `\\u003${`${bank}`[0]}${`${bank}`.slice(1)}`
  for (const id of [`"${escaped}"`, `${bank}0e-1`])
    expect(() => earn({ paytype_id: 0, paytype_list: `[{"paytype_id":${id},"money":5}]` }), id).toThrow(
      '不存在',
    )
})

test('without the last approver for records without a department, the administrator decides on them', () => {
  const { book, addUser } = company
  const { id } = addUser(rightsFor(['income_list'], ['show']))
  const { id: setting } = book.getOrCreate(auditSetting, { workflow_type: 1, module_id: 0 })
  const user_list = [{ user_id: id, user_name: '', audit_user_group_id: 0 }]
  const [item_id = 0] = book.ids(department, { order: 'id' })
  const dept_audit_user_list = [{ item_id, user_list }]
  book.save(
    auditSetting,
    { audit_mode: 2, audit_type: 1, audit_user_list: user_list, dept_audit_user_list },
    setting,
  )
  const shown = ask('UserService.GetAuditList', { currentUserId: id }).audit_list[0]
  for (const is_checked of [0, 1]) {
    ask('UserService.SaveUser_Step4', { id, audit_list: [{ ...shown, is_checked }] })
    expect(book.save(income, { money: 5, date: '2026-03-15' }).audit_status).toBe(1)
  }
})
