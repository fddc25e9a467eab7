import { beforeEach, expect, test } from 'vitest'
import { approvalCodes } from '../../../src/shared/approvals'
import {
  Book,
  type Dataset,
  accountBook,
  auditSetting,
  balance,
  datasets,
  allRights,
  rightsFor,
  role,
  periodLock,
  user,
} from '../../core'
import { expectConsistentBalances } from '../../core/consistency.testing'
import { account } from '../../records/masterData/accounts'
import { customField } from '../../records/masterData/customFields'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { department, employee } from '../../records/masterData/staff'
import { getUserBookDefaults } from '../../records/masterData/userBookDefaults'
import { product, unit, warehouse } from '../../records/goods/products'
import { advanceTypes, prereceivable } from '../../records/money/advances'
import { expenditure, income } from '../../records/money/bills'
import { receivable } from '../../records/money/debts'
import { openWorkshop } from '../production/workshop.testing'
import { openShop } from '../trade/shop.testing'
import { verifyCodes } from '../session/verifyCodes'
import { latestPictureCode } from '../../records/office/verifyCodes'
import { type Ask, type TestCompany, openCompany } from '../../testing'

let company: TestCompany
let ask: Ask
beforeEach(() => {
  company = openCompany()
  ask = company.ask
})

/** Adds a book and returns it. */
function addBook(book_name = '门店', who = ask): Book {
  who('UserService.SaveBook', { book_id: undefined, book_name })
  const { id } = company.company.first(accountBook, { book_name })!
  return new Book(company.db, id, company.book.actor)
}
const names = (who = ask, fields = {}) =>
  who('UserService.GetBookList', fields).BookList.map(({ book_name }: any) => book_name)

/** Returns the request fields with a valid message code for the administrator's number. */
function verifiedFields() {
  let code = ''
  const around = { db: company.db, today: '', now: '', log: (line: string) => void (code = line.slice(-6)) }
  const { GraphicVerificationCodeInfo: picture } = verifyCodes.GetGraphicVerificationCode({}, around as never)
  const [mobile, verifyinstanceid] = ['13800000001', `${Math.random()}`]
  verifyCodes.SendSMSVerificationCodeWithGraphic(
    {
      mobile,
      code_type: '5',
      verifyinstanceid,
      graphic_code: latestPictureCode(company.db),
      gcode_instanceid: picture.instance_id,
    },
    around as never,
  )
  return { loginName: mobile, verifyinstanceid, verifycode: code }
}
const clear = (selected: Dataset[], fields: object = verifiedFields()) => {
  const { module_list } = ask('UserService.GetBookModuleList')
  for (const { child } of module_list)
    for (const item of child) item.is_checked = selected.includes(item.data) ? 1 : 0
  return ask('UserService.ClearBookModuleData', { module_list, ...fields })
}
const all = Object.keys(datasets) as Dataset[]

test('a new book has default records, and its creator gets the same rights as in the current book', () => {
  const rights = { ...rightsFor(['book_list'], ['add']), ...rightsFor(['income_list'], ['show']) }
  const clerk = company.addUser(rights)
  const shop = addBook('门店', clerk.ask)
  expect(names(clerk.ask)).toEqual(['默认账本', '门店'])
  expect(company.company.get(user, clerk.id).rights[shop.id]).toEqual(rights)
  expect(clerk.ask('FinanceService.GetIncomeList', { book_id: shop.id }).RecordCount).toBe(0)
  expect(getUserBookDefaults(shop, clerk.id).sponsor_id).toBe(
    shop.first(category, { category_type: 'sponsor' })!.id,
  )

  expect(() => company.addUser().ask('UserService.SaveBook', { book_id: undefined, book_name: 'A' })).toThrow(
    '暂无该权限',
  )
  expect(() => clerk.ask('UserService.SaveBook', { book_id: shop.id, book_name: 'A' })).toThrow(
    '本账号暂无权限',
  )
  expect(() => addBook('')).toThrow('请输入账本名称')
  ask('UserService.SaveBook', { book_id: shop.id, is_project_required: 1 })
  expect(ask('UserService.GetBookInfo', { book_id: shop.id }).BookInfo).toMatchObject({
    book_name: '门店',
    is_project_required: 1,
  })
})

test('deleting a book removes all its data and rights, and its users can still sign in', () => {
  const shop = addBook()
  const clerk = company.addUser()
  const kept = { ...company.company.get(user, clerk.id).rights, [shop.id]: {} }
  company.company.patch(user, clerk.id, { rights: kept, book_id: shop.id })
  const { id } = company.company.save(role, { role_name: '店员', rights: { [shop.id]: {} } })
  shop.save(counterparty, { customer_name: '老王' })

  ask('UserService.DeleteBook', { book_id: shop.id })
  expect(() => clerk.ask('UserService.GetBookInfo', { book_id: shop.id })).toThrow('请在账本管理中切换账本')
  expect(names(clerk.ask, { book_id: shop.id })).toEqual(['默认账本'])
  expect(clerk.ask('UserService.StartLogin', { book_id: shop.id }).UserInfo.book_id).toBe(company.book.id)
  expect(Object.keys(company.company.get(user, clerk.id).rights)).toEqual([`${company.book.id}`])
  expect(company.company.get(role, id).rights).toEqual({})
  expect(shop.query('select 1 from records where book = @book')).toEqual([])
  expect(ask('UserService.GetLogList').LogList[0]).toMatchObject({ action_type: '删除账本', remark: '门店' })
  expect(() => ask('UserService.DeleteBook', { book_id: company.book.id })).toThrow('至少要保留一个账本')
})

test('refuses to clear datasets that others need or that are locked; balances stay consistent', () => {
  const { book } = company
  expect(() => clear([])).toThrow('请选择要清除的数据')
  expect(ask('UserService.GetBookModuleList', { module_list: [] }).in_the_way).toBe('请选择要清除的数据')
  expect(() => clear(['account'])).toThrow(
    '清除“支付账户”时,还需清除“收入账单”、“支出账单”、“账户转账”,请一并勾选',
  )
  const [payee] = book.all(counterparty)
  const debt = book.save(receivable, { amount: 90, date: '2026-03-02', payee_id: payee!.id })
  const settled_list = [{ id: debt.id, payee_id: payee!.id, money: 40, bad_amount: 0 }]
  book.create(
    income,
    { date: '2026-03-03', money: 40, payee_id: payee!.id },
    {
      serverOnly: { settled_list },
    },
  )
  expect(() => clear(['receivable'])).toThrow('清除“应收款”时,还需清除“收入账单”')
  const sealed = book.save(periodLock, { type: 1, date: '2026-03-01' })
  expect(() => clear(['income'])).toThrow('2026-03-01之前的账单已封账,请先在“我的-封账-封账记录”中撤销')
  book.remove(periodLock, sealed.id)

  const cash = book.first(account, { paytype_name: '现金' })!.id
  const spent =
    balance(book, 'account', { item: cash }).amount -
    book.totals(income, { where: { paytype_id: cash, audit_status: 3 } }, 'money').money
  clear(['income'])
  expect(book.totals(income, {}).count).toBe(0)
  expect(balance(book, 'account', { item: cash }).amount).toBeCloseTo(spent)
  expectConsistentBalances(book)
  // The account's entries continue from the new balance.
  const bill = { date: '2026-03-15', money: 5, paytype_id: cash }
  const { id } = book.save(income, bill)
  const [last] = book.query<{ left: number }>(
    'select yuan(balance) as left from movements where record = @id',
    { id },
  )
  expect(last!.left).toBeCloseTo(balance(book, 'account', { item: cash }).amount)
})

test('work can be paid again after its wage sheets were cleared', () => {
  const workshop = openWorkshop()
  ;({ ask } = company = workshop)
  const unpaid = () =>
    workshop.make('get_process_execution_employee', { charging_type: 1, status: 1 }).EmployeeList as any[]
  workshop.report(workshop.begin(), 0, 7)
  const employee_data = unpaid().map(({ id }) => ({ id, piece_quantity: 7, unit_price: 2 }))
  workshop.make('piecework_save', { piecework_date: '2026-03-15', employee_data })
  expect(unpaid()).toEqual([])
  clear(['wages'])
  expect(unpaid()).toMatchObject([{ qualified_quantity: 7, related_payroll: '未关联' }])
})

test('clearing a book needs a message code and restores the default records', () => {
  const { book } = company
  const before = book.totals(category, {}).count
  expect(() => clear(all, {})).toThrow('请使用当前账号的手机号验证')
  expect(() => clear(all, { ...verifiedFields(), verifycode: 'no' })).toThrow('验证码错误或已失效')
  expect(book.totals(category, {}).count).toBe(before)

  const kinds = [category, account, warehouse, unit, counterparty, income]
  const fresh = addBook()
  const counts = (of: Book) => kinds.map((kind) => of.totals(kind as typeof category, {}).count)
  clear(all)
  expect(counts(book)).toEqual(counts(fresh))
  fresh.save(counterparty, { customer_name: '老王' })
  ask('UserService.ClearData', { book_id: fresh.id, ...verifiedFields() })
  expect(counts(fresh)).toEqual(counts(book))
  expect(ask('UserService.GetLogList').LogList[0]).toMatchObject({
    action_type: '清除账本数据',
    remark: '门店: 全部数据',
  })
  ask('UserService.DeleteBookWithVerificationCode', { book_id: fresh.id, ...verifiedFields() })
  expect(names()).toEqual(['默认账本'])
})

test('visibility and approvers apply again to records that are re-entered under the same name', () => {
  const { book } = company
  const clerk = company.addUser(
    rightsFor(['income_list', 'payment_account', 'project_list'], ['show', 'add']),
  )
  const seen = () => {
    const { CategoryList } = clerk.ask('CategoryService.GetCategoryList', { category_type: 'paytype' })
    const { ProjectList } = clerk.ask('ProjectService.GetProjectList')
    return [
      ...CategoryList.map((each: any) => each.category_name),
      ...ProjectList.map((each: any) => each.project_name),
    ]
  }
  const bank = book.save(account, { paytype_name: '老账户' })
  const secret = book.save(project, { project_name: '保密项目（二期）' })
  const item = (data_id: number, data_name: string) => [{ data_id, data_name }]
  const id = clerk.id
  ask('UserService.SaveUser_Step5', { id, paytype_data: item(bank.id, '老账户') })
  ask('UserService.SaveUser_Step5', {
    id,
    user_select_data_mode_project: 2,
    project_data: item(secret.id, '保密项目（二期）'),
  })
  book.save(account, { paytype_name: '对公账户' }, bank.id)
  const sales = book.save(department, { department_name: '销售部' })
  const user_list = [{ user_id: id, user_name: '', audit_user_group_id: 0 }]
  const departmentApprovers = [{ item_id: sales.id, item_name: '销售部', user_list }]
  book.save(auditSetting, {
    workflow_type: income.approvalCode,
    audit_mode: 2,
    dept_audit_user_list: departmentApprovers,
  })
  const approvers = () =>
    ask('UserService.GetAuditSettingWithDeptProject')
      .AuditSettingList.flatMap(({ workflow_list }: any) => workflow_list)
      .find(({ workflow_type }: any) => workflow_type === income.approvalCode).audit_user_count

  clear(all)
  expect([seen(), approvers()]).toEqual([[], 0])
  for (const paytype_name of ['银行', '对公账户']) book.save(account, { paytype_name })
  // Full-width and half-width brackets count as the same name.
  for (const project_name of ['保密项目(二期) ', '展会']) book.save(project, { project_name })
  const { id: department_id } = book.save(department, { department_name: '销售部' })
  expect([seen(), approvers()]).toEqual([['对公账户', '展会'], 1])
  const paytype_id = book.first(account, { paytype_name: '银行' })!.id
  const bill = { date: '2026-03-15', money: 5, paytype_id, department_id }
  expect(book.save(income, bill).audit_status).toBe(1)

  // This also applies to a single deleted account, and to the accounts assigned to an employee.
  const { id: employeeId } = book.first(employee) ?? book.save(employee, { real_name: '周禾' })
  const [place] = book.all(account, { where: { paytype_name: '对公账户' } })
  ask('EmployeeService.SaveEmployeeSelectData', { employeeId, paytype_data: item(place!.id, '对公账户') })
  book.remove(account, book.first(account, { paytype_name: '对公账户' })!.id)
  expect(seen()).toEqual(['展会'])
  // Renaming another account to that name doesn't make it visible.
  book.save(account, { paytype_name: '对公账户' }, paytype_id)
  expect(seen()).toEqual(['展会'])
  const { id: next } = book.save(account, { paytype_name: '对公账户' })
  expect(seen()).toEqual(['对公账户', '展会'])
  expect(book.get(employee, employeeId).paytype_data_list).toEqual(item(next, '对公账户'))
  // Employees can be among the visible handlers.
  const hire = () => book.save(employee, { real_name: '江晚' }).id
  const left = hire()
  ask('UserService.SaveUser_Step5', { id, sponsor_data: item(left, '江晚') })
  book.remove(employee, left)
  const back = hire()
  expect(company.company.get(user, id).scopes[book.id]!.classes.sponsor!.items).toEqual(item(back, '江晚'))
})

const copy = (to: Book, modules: string) =>
  ask('UserService.CopyBookData', { target_books: `${to.id}`, copy_modules: modules }).ReturnMessage

test('copies bills once, with the records that they reference', () => {
  const { book } = company
  const shop = addBook()
  const field = book.save(customField, {
    field_title: '单号',
    control_type: 'single-text',
    show_in_income: 1,
  })
  const filed = book.all(category, { where: { category_type: 'incometype' } }).find((each) => each.parent_id)!
  const parent = book.first(category, { branch_id: filed.parent_id })!
  const [payee] = book.all(counterparty)
  const { id: owed } = book.save(receivable, { amount: 90, date: '2026-03-02', payee_id: payee!.id })
  const bill = {
    date: '2026-03-03',
    money: 40,
    paytype_id: book.first(account)!.id,
    payee_id: payee!.id,
    category_id: parent.id,
    category_id2: filed.id,
    [`cf_${field.id}`]: 'A-1',
  }
  const settled_list = [{ id: owed, payee_id: payee!.id, money: 40, bad_amount: 0 }]
  book.create(income, bill, { serverOnly: { settled_list } })
  const approved = book.totals(income, { where: { audit_status: 3 } }, 'money')
  const open = balance(book, 'receivable').amount

  expect(copy(shop, '6,8')).toMatch(/^门店: .*收入账单\d+条/)
  const copied = shop.first(income, { date: '2026-03-03', money: 40 })!
  expect(copied).toMatchObject({
    settled_list: [],
    payee_name: payee!.customer_name,
    category_name2: filed.category_name,
  })
  const [second, first] = [copied.category_id2, copied.category_id].map((id) => shop.get(category, id))
  expect([first!.category_name, second!.parent_id]).toEqual([parent.category_name, first!.branch_id])
  expect(Object.entries(copied.answers)).toEqual([
    [`cf_${shop.first(customField, { field_title: '单号' })!.id}`, 'A-1'],
  ])
  expect(shop.totals(income, {}, 'money')).toMatchObject({ count: approved.count, money: approved.money })
  expect(balance(shop, 'receivable').amount).toBeCloseTo(open)
  expectConsistentBalances(shop)
  // Default records exist in every book and aren't copied.
  expect(
    shop.all(category, { where: { category_type: 'incometype', category_name: '销售收入' } }),
  ).toHaveLength(1)

  expect(copy(shop, '6,8')).toBe('门店: 没有新的数据')
  book.save(expenditure, { date: '2026-03-04', money: 7, paytype_id: bill.paytype_id })
  shop.remove(income, copied.id)
  expect(copy(shop, '6,7')).toMatch(/支出账单/)
  expect(shop.find(income, copied.id)).toBeUndefined()
})

test('copies a record only once, also through a third book', () => {
  const { book } = company
  const [shop, branch] = [addBook(), addBook('分店')]
  const from = (source: Book, to: Book, modules = '3,5,6') =>
    ask('UserService.CopyBookData', {
      book_id: source.id,
      target_books: `${to.id}`,
      copy_modules: modules,
    }).ReturnMessage
  const counts = (of: Book) =>
    [income, category, counterparty, account].map((kind) => of.totals(kind as any, {}).count)
  const before = counts(book)
  from(book, shop)
  expect(from(shop, book)).toBe('默认账本: 没有新的数据')
  expect(counts(book)).toEqual(before)
  shop.save(counterparty, { customer_name: '只在门店' })
  from(shop, branch)
  expect(from(book, branch)).toBe('分店: 没有新的数据')
  expect(counts(branch)).toEqual(counts(shop))

  // Default records, and records with the same name in both books, aren't copied twice.
  const third = addBook('总店')
  for (const each of [book, third]) each.save(counterparty, { customer_name: '老顾客' })
  from(third, branch, '3,5')
  from(book, branch, '3,5')
  for (const [kind, where] of [
    [counterparty, { customer_name: '老顾客' }],
    [category, { category_type: 'incometype', category_name: '销售收入' }],
    [account, { paytype_name: '现金' }],
  ] as const)
    expect(branch.totals(kind as any, { where } as any).count, kind.name).toBe(1)
})

test('a copied payment settles the copied debt, and a payment by advance changes no account', () => {
  const { book } = company
  const shop = addBook()
  const { id: payee_id } = book.save(counterparty, { customer_name: '新客' })
  const owed = { amount: 100, date: '2026-03-02', payee_id }
  const bill = { date: '2026-03-03', paytype_id: book.first(account)!.id, payee_id }
  const pay = (debt: number, money: number, bad_amount = 0) =>
    book.create(
      income,
      { ...bill, money },
      {
        serverOnly: { settled_list: [{ id: debt, payee_id, money, bad_amount }] },
      },
    )
  const open = () =>
    balance(shop, 'receivable', { party: shop.first(counterparty, { customer_name: '新客' })!.id }).amount
  const [one, other] = [book.save(receivable, owed), book.save(receivable, owed)]
  pay(one.id, 30)
  copy(shop, '8')
  expect(open()).toBe(170)
  pay(one.id, 60, 10)
  pay(other.id, 25)
  book.save(prereceivable, { ...owed, advance_type: advanceTypes.goods })
  book.save(income, { ...bill, paytype_id: -1, money: 7 })
  copy(shop, '6')
  expect(open()).toBe(75)
  expect(
    shop.first(income, { payee_id: shop.first(counterparty, { customer_name: '新客' })!.id, money: 7 }),
  ).toMatchObject({
    paytype_id: 0,
    advance_type: 0,
  })
  expectConsistentBalances(shop)
})

test('copied sub-accounts have the same visibility in both books', () => {
  const { book } = company
  const shop = addBook()
  const clerk = company.addUser(rightsFor(['income_list', 'payment_account'], ['show']))
  const cash = book.first(account, { paytype_name: '微信' })!
  const chosen = [{ data_id: cash.id, data_name: cash.paytype_name }]
  ask('UserService.SaveUser_Step5', { id: clerk.id, paytype_data: chosen })
  const old = book.save(project, { project_name: '旧项目' })
  const hidden = {
    user_select_data_mode_project: 2,
    project_data: [{ data_id: old.id, data_name: '旧项目' }],
  }
  ask('UserService.SaveUser_Step5', { id: clerk.id, ...hidden })
  book.remove(project, old.id)
  expect(copy(shop, '1')).toContain('子账号权限')
  const { CategoryList } = clerk.ask('CategoryService.GetCategoryList', {
    book_id: shop.id,
    category_type: 'paytype',
  })
  expect(CategoryList.map(({ category_name }: any) => category_name)).toEqual(['微信'])
  // A restriction to a project that wasn't copied doesn't hide bills without a project.
  const paytype_id = shop.first(account, { paytype_name: '微信' })!.id
  const { id: free } = shop.save(income, { date: '2026-03-15', money: 5, paytype_id })
  const { IncomeList } = clerk.ask('FinanceService.GetIncomeList', { book_id: shop.id })
  expect(IncomeList.map(({ id }: any) => id)).toEqual([free])
  shop.remove(income, free)
  expect(balance(shop, 'account').amount).toBe(0)
})

test('copying rights restricts nobody who could already open the other book', () => {
  const { book, company: records } = company
  const shop = addBook()
  const clerk = company.addUser(rightsFor(['income_list'], ['show']))
  const { rights } = records.get(user, clerk.id)
  records.patch(user, clerk.id, { rights: { ...rights, [shop.id]: rights[book.id]! } })
  const { id: data_id } = book.first(account, { paytype_name: '微信' })!
  ask('UserService.SaveUser_Step5', { id: clerk.id, paytype_data: [{ data_id, data_name: '微信' }] })
  shop.save(income, {
    date: '2026-03-15',
    money: 5,
    paytype_id: shop.first(account, { paytype_name: '现金' })!.id,
  })
  copy(shop, '1')
  expect(clerk.ask('FinanceService.GetIncomeList', { book_id: shop.id }).RecordCount).toBe(1)
})

test('copied sub-accounts have the same approvers in both books', () => {
  const { book } = company
  const shop = addBook()
  const clerk = company.addUser(rightsFor(['income_list', 'expenditure_list']))
  const user_list = [{ user_id: clerk.id, user_name: '', audit_user_group_id: 0 }]
  const dept_audit_user_list = book.all(department).map(({ id: item_id }) => ({ item_id, user_list }))
  book.save(auditSetting, { workflow_type: approvalCodes.expense, audit_mode: 2, dept_audit_user_list })
  ask('UserService.GetAuditSetting', { workflow_type: approvalCodes.expense, book_id: shop.id }) // creates an empty setting
  copy(shop, '1')
  const { id: department_id, department_name } = shop.first(department)!
  expect(book.first(department, { department_name })).toBeDefined()
  const { id } = shop.save(expenditure, { date: '2026-03-15', money: 5, department_id })
  expect(shop.approval(expenditure, id)!.approvers).toMatchObject([{ user_id: clerk.id }])
  // The list of books shows where records wait for him.
  const { BookList } = clerk.ask('UserService.GetBookList')
  expect(BookList.map(({ todo_count }: any) => todo_count)).toEqual([0, 1])

  // Approvers that were set in the other book stay, also if this book has separate approvers for projects.
  const setting = (of: Book) => of.first(auditSetting, { workflow_type: approvalCodes.expense })!
  const own = {
    dept_audit_user_list: [{ item_id: department_id, user_list: [{ user_id: company.addUser().id }] }],
  }
  const kept = shop.save(auditSetting, own, setting(shop).id).dept_audit_user_list
  const project_audit_user_list = [{ item_id: book.first(project)!.id, user_list }]
  book.save(auditSetting, { audit_type: 2, project_audit_user_list }, setting(book).id)
  copy(shop, '1')
  expect(setting(shop).dept_audit_user_list).toEqual(kept)
})

test('copies products with units and categories, but without opening stock', () => {
  const { book } = company
  const shop = addBook()
  const { id: category_id } = book.first(category, { category_type: 'producttype' })!
  const { id: warehouse_id } = book.first(warehouse)!
  const goods = {
    product_name: '杯子',
    category_id,
    unit: '个',
    spec: '大',
    opening: [{ warehouse_id, count: 5 }],
  }
  book.save(product, { ...goods, bar_code: '6901' })
  book.save(product, { ...goods, spec: '小', bar_code: '6902' })
  // A barcode belongs to one product only. That of the other book keeps it.
  const { id: shopCategory } = shop.first(category, { category_type: 'producttype' })!
  shop.save(product, { product_name: '马克杯', category_id: shopCategory, unit: '只', bar_code: '6902' })
  copy(shop, '2')
  expect(shop.all(product).map((each) => [each.spec, each.stock_count, each.bar_code])).toEqual([
    ['小', 0, ''],
    ['大', 0, '6901'],
    ['', 0, '6902'],
  ])
  expect(shop.totals(unit, {}).count).toBe(book.totals(unit, {}).count)
})

test('with the setting, only creators and administrators can change records, and others see no buttons for it', () => {
  const { book } = company
  const rights = rightsFor(['income_list', 'customer_list'], ['view', 'add', 'edit', 'delete'])
  const [maker, other] = [company.addUser(rights), company.addUser(rights)]
  const bill = { date: '2026-03-15', money: 5, paytype_id: book.first(account)!.id }
  const { id } = new Book(book.db, book.id, { ...book.actor, user: { id: maker.id, name: '' } }).save(
    income,
    bill,
  )
  const save = (who: Ask) =>
    who('FinanceService.SaveIncome', { incomeId: id, ...bill, income_date: bill.date })
  const flags = (who: Ask) => {
    const { edit, delete: remove } = who('FinanceService.GetIncomeInfo', { incomeId: id }).IncomeInfo
      .action_list
    return edit + remove
  }
  expect(flags(other.ask)).toBe('11')
  ask('UserService.SaveCompanyInfo', { bill_modify_only_self: 1 })
  expect([maker.ask, other.ask, ask].map(flags)).toEqual(['11', '00', '11'])
  const back = () => other.ask('FinanceService.ApplyRevokeIncome', { incomeId: id })
  for (const change of [() => save(other.ask), back]) expect(change).toThrow('只有录入人和管理员可以修改')
  save(maker.ask)
  save(ask)
  const { id: party } = book.first(counterparty)!
  other.ask('CustomerService.SaveCustomer', { customerId: party, customer_name: '新名' }) // another module
})

test('the creator setting applies to all actions that change a record, but others can still enter payments', () => {
  const shop = openShop({
    bill_modify_only_self: 1,
    account_modify_only_self: 1,
    other_module_modify_only_self: 1,
  })
  const { ask, stock, head, line, paid, pot: productId, warehouse_id, paytype_id } = shop
  const colleague = shop.addUser(allRights)
  const [salesId, purchaseId, open] = [shop.sell(2), shop.buy(3), shop.sell(1)]
  shop.receive(salesId, 20)
  shop.pay(purchaseId, 21)
  const product_data = [line(1)]
  const { id: outboundId } = stock('SaveOutbound', { ...head, outbound_type: 1, product_data })
  const { id: checkId } = stock('SaveCheck', { warehouse_id, date: head.date, product_data: [line(5)] })
  const asked: [string, object][] = [
    ['StockService.SaveSalesProfit', { salesId, profit_include_tax: 2 }],
    ['StockService.RevokeSales', { salesId }],
    ['StockService.RevokePurchase', { purchaseId }],
    ['StockService.RevokeOutbound', { outboundId }],
    ['StockService.SaveRemark', { data_id: salesId, date: '2026-03-01' }],
    ['StockService.CheckPosting', { checkId }],
    ['StockService.UpdateProductStatus', { productId, status: 2 }],
    ['FinanceService.SavePayTypeBalance', { paytype_id, op_type: 1, amount: 9 }],
  ]
  for (const [action, fields] of asked)
    expect(() => colleague.ask(action, fields), action).toThrow('只有录入人和管理员可以修改')
  for (const [action, fields] of asked) ask(action, fields)
  colleague.ask('StockService.SalesPayment', { salesId: open, ...paid(10) })
})

test('settings of a book have no creator', () => {
  const { addUser } = company
  ask('UserService.SaveCompanyInfo', { other_module_modify_only_self: 1 })
  const [first, second] = [addUser(allRights), addUser(allRights)]
  const { FieldPunchRule } = first.ask('EmployeeService.GetFieldPunchRule')
  second.ask('EmployeeService.SaveFieldPunchRule', FieldPunchRule)
})

test('new document numbers follow the company’s settings', () => {
  const { book } = company
  const next = (day: string) => new Book(book.db, book.id, { ...book.actor, now: day }).nextNumber('XS')
  expect(next('2026-03-15')).toBe('XS260315-0001')
  const rule = { order_voucher_rule: 2, order_voucher_year_length: 4, order_voucher_id_length: 3 }
  ask('UserService.SaveCompanyInfo', rule)
  expect(next('2026-03-16')).toBe('XS202603-001')
  ask('UserService.SaveCompanyInfo', { order_voucher_rule: 3 })
  expect(next('2026-03-16')).toBe('XS2026-001')
})

test('refuses to add or delete bills in a locked period or project until the lock is revoked', () => {
  const { book } = company
  const bill = { money: 5, paytype_id: book.first(account)!.id, income_date: '2026-03-10' }
  const { id: incomeId } = ask('FinanceService.SaveIncome', bill)
  const { id: project_id } = book.first(project)!
  ask('FinanceService.SaveAccountSealDate', { date: '2026-03-11', remark: '三月上旬' })
  ask('FinanceService.SaveAccountSealProject', { project_id })
  expect(() => ask('FinanceService.SaveAccountSealProject', { project_id })).toThrow('该项目已封账')
  expect(() => ask('FinanceService.DeleteIncome', { incomeId })).toThrow('2026-03-11之前的账单已封账')
  expect(() => ask('FinanceService.SaveIncome', { ...bill, income_date: '2026-03-12', project_id })).toThrow(
    '已封账',
  )
  const [sealed] = ask('FinanceService.GetAccountSealDateList').SealList
  expect(sealed).toMatchObject({ date: '2026-03-11', remark: '三月上旬', user_name: '林青' })
  ask('FinanceService.DeleteAccountSealDate', { seal_id: sealed.id })
  ask('FinanceService.DeleteIncome', { incomeId })
})

test('a pending record of a locked month can be rejected, deleted or moved to an open month, but not approved', () => {
  const { stock, ask, head, line, book } = openShop()
  const { user } = book.actor
  for (const workflow_type of [approvalCodes.income, approvalCodes.sales])
    book.save(auditSetting, {
      workflow_type,
      audit_mode: 1,
      audit_user_list: [{ user_id: user.id, user_name: user.name, audit_user_group_id: 0 }],
    })
  const bill = { money: 5, paytype_id: book.first(account)!.id, income_date: '2026-03-10' }
  const [incomeId, otherId] = [1, 2].map(() => ask('FinanceService.SaveIncome', bill).id)
  const { id: salesId } = stock('SaveSales', { ...head, date: '2026-03-10', product_data: [line(1)] })
  ask('FinanceService.SaveAccountSealDate', { date: '2026-03-11' })
  const audit = (auditType: number) => ask('FinanceService.AuditIncome', { incomeId, auditType })
  const locked = '2026-03-11之前的账单已封账,请先在“我的-封账-封账记录”中撤销'
  expect(() => audit(1)).toThrow(locked)
  audit(2)
  expect(() => ask('FinanceService.SaveIncome', { incomeId, money: 6 })).toThrow(locked)
  ask('FinanceService.SaveIncome', { incomeId, income_date: '2026-03-11' })
  audit(1)
  ask('FinanceService.DeleteIncome', { incomeId: otherId })
  stock('AuditSales', { salesId, auditType: 2 })
  stock('DeleteSales', { salesId })
})

test('a correction that awaits approval can’t take its bill out of a locked month', () => {
  const { ask, book } = openShop()
  const { user } = book.actor
  const audit_user_list = [{ user_id: user.id, user_name: user.name, audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: approvalCodes.income, audit_mode: 1, audit_user_list })
  const [moved, other] = [1, 2].map(() => {
    const bill = { money: 5, paytype_id: book.first(account)!.id, income_date: '2026-02-10' }
    const { id: incomeId } = ask('FinanceService.SaveIncome', bill)
    ask('FinanceService.AuditIncome', { incomeId, auditType: 1 })
    return incomeId
  })
  const correct = (incomeId: number, income_date: string) =>
    ask('FinanceService.SaveIncome', { incomeId, income_date })
  correct(moved, '2026-03-10')
  correct(other, '2026-02-11')
  ask('FinanceService.SaveAccountSealDate', { date: '2026-03-01' })
  const approve = () => ask('FinanceService.AuditIncome', { incomeId: moved, auditType: 1 })
  for (const change of [approve, () => correct(other, '2026-03-10')])
    expect(change).toThrow('2026-03-01之前的账单已封账')
  ask('FinanceService.AuditIncome', { incomeId: moved, auditType: 2 })
  expect(book.get(income, moved).date).toBe('2026-02-10')
})

test('refuses changes that would affect the profit of a locked month', () => {
  const { stock, ask, head, line, sell, receive } = openShop({ inventory_in_out: 1 })
  const goods = { ...head, date: '2026-02-10', product_data: [line(1)] }
  const { id: inboundId } = stock('SaveInbound', { ...goods, inbound_type: 1 })
  const salesId = sell(1, { date: '2026-02-10' })
  receive(salesId, 10)
  ask('FinanceService.SaveAccountSealDate', { date: '2026-03-01' })
  const employee_id = ask('EmployeeService.GetEmployeeList').EmployeeList[0].id
  const commission_data = [{ employee_id, amount: 5, date: '2026-02-10' }]
  for (const change of [
    () => stock('SaveInbound', { ...goods, inboundId }),
    () => stock('DeleteInbound', { inboundId }),
    () => stock('SaveOutbound', { ...goods, outbound_type: 1 }),
    () => stock('SaveSalesOtherCommission', { salesId, commission_data }),
  ])
    expect(change).toThrow('已封账')
})

test('applies the settings of the book and the company to new bills', () => {
  const { book } = company
  const { id: payee_id } = book.first(counterparty)!
  const paytype_id = book.first(account)!.id
  const bill = { money: 5, paytype_id, income_date: '2026-03-15' }
  const debt = {
    amount: 30,
    payee_id,
    date: '2026-03-01',
    category_id: book.first(category, { category_type: 'receivabletype' })!.id,
  }
  ask('UserService.SaveBook', { is_payee_required: 1, is_account_period_required: 1 })
  expect(() => ask('FinanceService.SaveIncome', bill)).toThrow('来往单位不能为空')
  expect(() => ask('FinanceService.SaveReceivable', { ...debt, account_period: '' })).toThrow('请选择账期')
  ask('FinanceService.SaveReceivable', { ...debt, account_period: '2026-04-01' })

  const settles = () => {
    const { id } = ask('FinanceService.SaveIncome', { ...bill, payee_id, is_receivablepayable_offset: 1 })
    return book.get(income, id).settled_list.length
  }
  expect(settles()).toBe(1)
  ask('UserService.SaveCompanyInfo', { income_expenditure_offset_receivable_payable: 0 })
  expect(settles()).toBe(0)

  // Lists have the sort order that the user has set.
  const first = () => ask('FinanceService.GetIncomeList', { pageSize: 1 }).IncomeList[0].id
  const { id: oldest } = ask('FinanceService.SaveIncome', { ...bill, payee_id, income_date: '2020-01-01' })
  expect(first()).toBe(oldest)
  ask('UserService.SaveUserSetting', { account_sort_field: 2, account_sort_type: 2 })
  expect(first()).toBe(oldest)
  ask('UserService.SaveUserSetting', { account_sort_type: 1 })
  expect(first()).not.toBe(oldest)
})
