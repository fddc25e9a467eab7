import { md5 } from 'js-md5'
import { type App, button, expect, test } from '../app'

const tap = (app: App, name: string | RegExp) =>
  app.top.getByRole('button', { name, exact: typeof name === 'string' }).click()

/** Fills in the first step for a new user. */
async function fillFirstStep(app: App, password: string) {
  await app.open('employees')
  await tap(app, '新增子账号')
  await app.top.getByLabel('登录帐号').fill('xiaohe')
  await app.top.getByLabel('登录密码').fill(password)
  await app.top.getByLabel('姓名').fill('小禾')
  await tap(app, '下一步')
}

test('a user is created in four steps and has only the selected rights', async ({ app }) => {
  await fillFirstStep(app, '12345')
  await expect(app.toast).toHaveText('登录密码不能小于6位')
  await app.top.getByLabel('登录密码').fill('secret1')
  await tap(app, '下一步')
  const bookCheckbox = app.top.getByRole('checkbox', { name: '默认账本' })
  await expect(bookCheckbox).toBeChecked()
  await bookCheckbox.click()
  await tap(app, '下一步')
  await expect(app.toast).toHaveText('最少请选择一个账本')
  await bookCheckbox.click()
  await tap(app, '下一步')
  await app.top.getByRole('checkbox', { name: '收入账单显示' }).click()
  await tap(app, '下一步')
  await app.top.getByRole('checkbox', { name: '收入账单(市场部)' }).click()
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(app.top.getByText('登录账号: xiaohe')).toBeVisible()

  const { UserInfo } = await app.ask('UserService', 'Login', {
    loginName: 'xiaohe',
    password: md5('secret1'),
  })
  expect(UserInfo.RoleValueList).toEqual([{ income_list: { show: 1 } }])
})

test('a role is created and edited in three steps', async ({ app }) => {
  await app.ask('UserService', 'SaveCompanyInfo', { user_manage_mode: 2 })
  await app.open('employees')
  await app.top.getByRole('tab', { name: '角色管理' }).click()
  await tap(app, '新增角色')
  await app.top.getByLabel('角色名称').fill('店员')
  for (const right of ['收入账单显示', '支出账单显示']) {
    await tap(app, '下一步')
    const book = app.top.getByRole('checkbox', { name: '默认账本' })
    if (!(await book.isChecked())) await book.click()
    await tap(app, '下一步')
    await app.top.getByRole('checkbox', { name: right }).click()
    await tap(app, '保存')
    await expect(app.toast).toHaveText('保存成功')
    await app.skip()
    if (right === '收入账单显示') await app.top.getByText('角色名称: 店员').click()
  }
})

test('the wizard saves all steps, also those that were refused or got lost before', async ({ app }) => {
  await fillFirstStep(app, 'secret1')
  await expect(app.top.getByRole('checkbox', { name: '默认账本' })).toBeChecked()
  app.lose('SaveUser_Step2')
  await tap(app, '下一步')
  await expect(app.toast).toHaveText('网络连接失败,请检查网络')
  await app.top.getByRole('checkbox', { name: '收入账单显示' }).click()
  app.restore('SaveUser_Step2')
  app.refuse('SaveUser_Step3', '网络繁忙')
  await tap(app, '下一步')
  await expect(app.toast).toHaveText('网络繁忙')
  await app.skip()
  await tap(app, '保存')
  await expect(app.toast).toHaveText('网络繁忙')
  expect(app.sent('SaveUser_Step4')).toEqual([])
  app.restore('SaveUser_Step3')
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存成功')
  const { UserInfo } = await app.ask('UserService', 'Login', {
    loginName: 'xiaohe',
    password: md5('secret1'),
  })
  expect(UserInfo.RoleValueList).toEqual([{ income_list: { show: 1 } }])
})

test('“上一步” keeps the template and the group that were selected', async ({ app }) => {
  await app.ask('UserService', 'SaveRole_Step1', { role_id: 0, role_name: '收银', is_template: 1 })
  const { UserList } = await app.ask('UserService', 'GetUserList')
  await app.open('editorEmployees', { child_user_id: UserList[1].id, selectStep: 2 })
  await tap(app, /^权限模板/)
  await app.page.getByRole('button', { name: '收银' }).click()
  await app.top.getByText('会员', { exact: true }).click()
  const heading = app.top.locator('section h2').first()
  const title = await heading.textContent()
  await tap(app, '下一步')
  await expect(app.top.getByText('选择审核流程')).toBeVisible()
  await tap(app, '上一步')
  await expect(app.top.getByRole('button', { name: /^权限模板/ })).toContainText('收银')
  await expect(heading).toHaveText(title!)
})

test('in a company with roles, both lists of users open the form with a role', async ({ app }) => {
  await app.ask('UserService', 'SaveCompanyInfo', { user_manage_mode: 2 })
  await app.open('checkEmployeesList')
  await tap(app, '新增子账号')
  await expect(app.top).toHaveAttribute('data-page', 'editorEmployeesBase')
  await app.page.goBack()
  await app.top.getByText('周禾').click()
  await expect(app.top.getByRole('button', { name: /^所属角色/ })).toBeVisible()
})

test('a user that was changed by others can’t be overwritten', async ({ app }) => {
  const { UserList } = await app.ask('UserService', 'GetUserList')
  const { id } = UserList[1]
  const expectConflictAndReload = async () => {
    await expect(app.page.getByText('该数据已被修改,请返回刷新后再操作')).toBeVisible()
    await app.page.getByRole('button', { name: '重新加载' }).click()
  }
  await app.open('editorMyEmployees', { child_user_id: id, selectStep: 0 })
  await expect(app.top.getByLabel('姓名')).toHaveValue('周禾')
  await app.ask('UserService', 'SaveUser_Step1', { id, user_name: 'x', real_name: '周小禾' })
  await tap(app, '保存')
  await expectConflictAndReload()
  await expect(app.top.getByLabel('姓名')).toHaveValue('周小禾')

  await app.open('employeDataSet', { child_user_id: id, user_name: '周禾' })
  await tap(app, /^支付账户/)
  await tap(app, /选择支付账户/)
  const [cash] = (await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' }))
    .CategoryList
  const selected = [{ data_id: cash.category_id, data_name: cash.category_name }]
  await app.ask('UserService', 'SaveUser_Step5', { id, paytype_data: JSON.stringify(selected) })
  await tap(app, '保存')
  await expectConflictAndReload()
  await expect(app.top.getByText(cash.category_name)).toBeVisible()
  await tap(app, /选择支付账户/)
  await tap(app, '保存')
  await expect(app.toast).toHaveText('成功')

  // The same applies to the login of a customer.
  const { CustomerList } = await app.ask('FinanceService', 'GetCustomerList', { pageSize: 1 })
  const [{ id: customerId }] = CustomerList
  await app.open('customerDetail', { id: customerId })
  await tap(app, '设置账号密码')
  await app.top.getByLabel('登录账号').fill('lan')
  await app.top.getByLabel('登录密码').fill('secret1')
  await app.ask('CustomerService', 'SetCustomerPassword', {
    customerId,
    login_name: 'lanwan',
    password: 'secret2',
  })
  await tap(app, '保存')
  await expectConflictAndReload()
  await tap(app, '设置账号密码')
  await expect(app.top.getByLabel('登录账号')).toHaveValue('lanwan')
  await app.top.getByLabel('登录密码').fill('secret1')
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存成功')
})

test('a user that can’t be loaded can’t be saved, and a refused setting is reset', async ({ app }) => {
  const { UserList } = await app.ask('UserService', 'GetUserList')
  const { id: child_user_id } = UserList[1]
  app.refuse('GetUserInfo', '网络繁忙')
  await app.open('editorMyEmployees', { child_user_id, selectStep: 0 })
  await expect(app.top.getByText('网络繁忙')).toBeVisible()
  await expect(app.top.getByRole('button', { name: '保存' })).toHaveCount(0)
  app.restore('GetUserInfo')

  await app.open('employeDataSet', { child_user_id, user_name: '周禾' })
  app.refuse('SaveUser_Step5', '暂不能修改')
  const restrictionSwitch = app.top.getByRole('switch', { name: '是否限制项目关联数据' })
  await restrictionSwitch.click()
  await expect(app.toast).toHaveText('暂不能修改')
  await expect(restrictionSwitch).not.toBeChecked()
})

test('selected data permissions are saved, and kept if the list can’t be loaded', async ({ app }) => {
  const { UserList } = await app.ask('UserService', 'GetUserList')
  const { id: child_user_id } = UserList[1]
  await app.open('employeDataSet', { child_user_id, user_name: '周禾' })
  await tap(app, /^支付账户/)
  await tap(app, /选择支付账户/)
  await app.top.getByRole('checkbox', { name: '现金' }).first().click()
  await tap(app, '保存')
  await app.skip()
  await expect(app.top.getByText('现金')).toBeVisible()
  // The selection is kept if the list of accounts can't be loaded.
  app.refuse('GetCategoryList', '网络繁忙')
  await tap(app, /选择支付账户/)
  await tap(app, '保存')
  await app.skip()
  await expect(app.top.getByText('现金')).toBeVisible()
  await app.page.goBack()
  await expect(app.top.getByRole('button', { name: /^支付账户/ })).toContainText('已设置1个')
})

test('a selected handler stays selected until the user removes it, also an inactive one', async ({ app }) => {
  const { UserList } = await app.ask('UserService', 'GetUserList')
  const { id } = UserList[1]
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { keyword: '江晚' })
  const sponsor = { category_type: 'sponsor', category_id: 0 }
  for (const category_name of ['江晚', '林青'])
    await app.ask('CategoryService', 'SaveCategory', { ...sponsor, category_name })
  const sponsor_data = [
    { data_id: EmployeeList[0].id, data_name: '江晚' },
    { data_id: 999_999, data_name: '周禾' },
  ]
  await app.ask('UserService', 'SaveUser_Step5', { id, sponsor_data })

  await app.open('employeDataSet', { child_user_id: id, user_name: '周禾' })
  await expect(app.top.getByRole('button', { name: /^经 手 人/ })).toContainText('已设置2个')
  await tap(app, /^经 手 人/)
  const toggleHandler = async (name: string) => {
    await tap(app, /选择经手人/)
    await app.top.getByRole('checkbox', { name }).click()
    await tap(app, '保存')
    await app.skip()
    return expect(app.top.locator('.item'))
  }
  await (await toggleHandler('林青')).toHaveText([/江晚/, /林青/, /周禾/])
  await (await toggleHandler('周禾 已停用或移除')).toHaveText([/江晚/, /林青/])
  await (await toggleHandler('江晚')).toHaveText([/林青/])
})

test('a user without the right to manage users sees only his own rights', async ({ app }) => {
  await app.open('employees', {}, { as: 'clerk' })
  await expect(app.top.getByRole('button', { name: '我的操作权限' })).toHaveCount(1)
  await expect(app.top.getByRole('button', { name: /删除账号|新增子账号/ })).toHaveCount(0)
  await tap(app, '我的操作权限')
  await expect(app.top.getByRole('checkbox', { name: '收入账单添加' })).toBeChecked()
  await expect(app.top.getByRole('checkbox', { name: '收入账单删除' })).toBeDisabled()
})

for (const [name, list, add, refusal, module, form] of [
  [
    'by the form',
    'handlingChargeManage',
    '新增手续费',
    '暂无该权限',
    'payment_account',
    'editorHandlingCharge',
  ],
  ['by the list', 'receivableBill', '添加应收款', '暂无添应收款权限', 'receivable_list', 'addReceivableBill'],
] as const)
  test(`a right that was granted meanwhile works at the tap after a refusal ${name}`, async ({
    app,
    page,
  }) => {
    await app.restrictClerk({ [module]: { show: 1 } })
    await app.open(list, {}, { as: 'clerk' })
    await expect(button(page, add)).toBeVisible()
    await app.restrictClerk({ [module]: { show: 1, add: 1 } })
    await button(page, add).click()
    await expect(app.toast).toHaveText(refusal)
    await expect(app.top).toHaveAttribute('data-page', list)
    await expect.poll(async () => (await app.stored('UserInfo')).RoleValueList[0][module].add).toBe(1)
    await button(page, add).click()
    await expect(app.top).toHaveAttribute('data-page', form)
  })
