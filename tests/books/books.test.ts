import { type App, button, expect, test } from '../app'
import type { Page } from '@playwright/test'

/** Adds a second book, in which bills need a project. */
async function addShop(app: App) {
  await app.ask('UserService', 'SaveBook', { book_id: 0, book_name: '城西门店' })
  const { BookList } = await app.ask('UserService', 'GetBookList')
  const { book_id } = BookList.find(({ book_name }: any) => book_name === '城西门店')
  await app.ask('UserService', 'SaveBook', { book_id, is_project_required: 1 })
  return book_id as number
}
const expectPage = (app: App, name: string) => expect(app.top).toHaveAttribute('data-page', name)

test('switching books from the home tab loads the data and settings of the new book', async ({
  app,
  page,
}) => {
  const book_id = await addShop(app)
  await app.open('index')
  await app.store('accountList', [
    { userId: 1, encryptKey: 'x', loginName: '其他', company_name: '其他公司' },
  ])
  await page.getByTitle('切换账本').click()
  await expect(page.getByText('我参与的账本 (共2个)')).toBeVisible()
  const started = app.sent('StartLogin').length
  await app.top.getByText('默认账本').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('当前已为该账本')
  expect(app.sent('StartLogin')).toHaveLength(started)
  await app.skip()

  await app.top.getByText('城西门店').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('切换成功')
  await app.skip(1000)
  await expectPage(app, 'index')
  await expect(page.getByRole('heading', { name: '城西门店' })).toBeVisible()
  expect((await app.stored('UserInfo')).book_id).toBe(book_id)
  expect(await app.stored('accountList')).toHaveLength(1)
  await expect.poll(async () => (await app.stored('customDataInfo'))?.is_project_required).toBe(1)
})

test('the list of books works after the current book was deleted', async ({ app, page }) => {
  const book_id = await addShop(app)
  await app.open('bookManage')
  const session = await app.stored('UserInfo')
  await app.store('UserInfo', { ...session, book_id, book_name: '城西门店' })
  await app.open('bookManage')
  await expect(app.top.getByText('城西门店')).toBeVisible()
  await app.ask('UserService', 'DeleteBook', { book_id })
  await app.top.getByText('默认账本').click()
  await button(page, '切换到该账本').click()
  await expect(app.toast).toHaveText('切换成功')
})

test('a sub-account can only switch between books', async ({ app, page }) => {
  await app.open('bookManage', {}, { as: 'clerk' })
  await button(page, '添加账本').click()
  await expect(app.toast).toHaveText('该账号为子账号,暂无添加账本权限')
  await app.top.getByText('默认账本').click()
  await expect(page.locator('.van-action-sheet__item')).toHaveText(['切换到该账本'])
})

test('renaming the current book updates the home tab; the current book can’t be deleted', async ({
  app,
  page,
}) => {
  await addShop(app)
  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByText('账本管理').click()
  await app.top.getByText('默认账本').click()
  await button(page, '编辑账本信息').click()
  await page.getByPlaceholder('请填写账本名称').fill('总店')
  await button(page, '删除').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('不能删除当前选中账本')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(page.getByText('总店')).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: '首页' }).click()
  await expect(page.getByRole('heading', { name: '总店' })).toBeVisible()
})

async function enterCodes(app: App, page: Page) {
  const { latestPictureCode } = await import('../../service/records/office/verifyCodes')
  await expect(page.getByAltText('').first()).toBeVisible()
  await page.getByPlaceholder('请输入图形验证码').fill(latestPictureCode(app.db))
  await button(page, '获取验证码').click()
  await expect(button(page, /^倒计时/)).toBeVisible()
  await page.getByPlaceholder('请输入验证码').fill(app.smsCode('13800000001'))
}

test('clearing the current book needs a countdown, a selection and a code, and reloads the tabs', async ({
  app,
  page,
}) => {
  await app.open('bookManage')
  await app.top.getByText('默认账本').click()
  await button(page, '清除账本数据').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('请仔细阅读,倒计时结束后可操作')
  await page.clock.runFor(15_000)
  await button(page, '确定').click()

  // Nothing is selected at first.
  const accounts = page.getByRole('checkbox', { name: '支付账户' })
  await button(page, '基础数据').click()
  await accounts.click()
  await button(page, '下一步').click()
  const why = page.getByRole('dialog').filter({ hasText: '暂不能清除' })
  await expect(why).toContainText(/清除“支付账户”时.*还需清除“收入账单”.*请一并勾选/)
  await why.getByRole('button').click()
  await accounts.click()
  await button(page, '账单').click()
  await page.getByRole('checkbox', { name: '收入账单' }).click()
  await button(page, '下一步').click()
  await expect(app.top.getByText('收入账单')).toHaveText('收入账单')
  await enterCodes(app, page)
  await button(page, '提交').click()
  await expect(app.toast).toHaveText('清除数据成功')
  await app.skip()
  await expectPage(app, 'index')
  await expect(page.getByRole('button', { name: /^收入\s*0\.00/ })).toBeVisible()
})

test('a second account is added with its password, and later selected without', async ({ app, page }) => {
  const { createCompany } = await import('../../service/features/session/newCompany')
  const { sessions } = await import('../../service/core')
  const password = sessions.digest('123456')
  const registration = { company_name: '青禾花艺', user_name: '13800000011', password }
  createCompany(app.db, registration, '2026-03-18 09:00:00')

  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByText('账号管理与切换').click()
  await expect(page.getByText('关联账号 (共1个)')).toBeVisible()
  await button(page, '添加账户').click()
  await page.getByPlaceholder('请输入手机号码或账号').fill('13800000011')
  await page.getByPlaceholder('请输入密码').fill('123456')
  await page.getByText('我已阅读并同意').click()
  await button(page, '登 录').click()
  await app.skip(1000)
  await page.getByRole('button', { name: '我的' }).click()
  await expect(page.getByText('青禾花艺')).toBeVisible()

  await page.getByText('账号管理与切换').click()
  await page.getByText('青禾商贸有限公司').click()
  await button(page, '切换到该账号').click()
  await expect(app.toast).toHaveText('登录成功')
  await app.skip(1000)
  await expectPage(app, 'index')
  await expect.poll(async () => (await app.stored('vip_info'))?.company_name).toBe('青禾商贸有限公司')
  expect(await app.stored('accountList')).toHaveLength(2)
})

test('switching to another account needs its start code, and the session doesn’t change before', async ({
  app,
  page,
}) => {
  const { createCompany } = await import('../../service/features/session/newCompany')
  const { sessions } = await import('../../service/core')
  const now = '2026-03-18 09:00:00'
  const registration = { company_name: '青禾花艺', user_name: '13800000011', password: 'x' }
  const { user } = createCompany(app.db, registration, now)
  const other = { userId: user.id, encryptKey: sessions.createSession(app.db, user.id, now) }
  await app.ask('UserService', 'SaveSecureSetting', {
    ...other,
    book_id: '',
    is_command_password: 1,
    login_command_password: '246810',
  })
  await app.open('me')
  await app.store('accountList', [{ ...other, loginName: '13800000011', company_name: '青禾花艺' }])
  await button(page, '切换账号').click()
  const change = async () => {
    await app.top.getByText('青禾花艺').click()
    await button(page, '切换到该账号').click()
    await expectPage(app, 'digitalPasswordLogin')
  }
  const type = async (code: string) => {
    for (const digit of code) await button(page, digit).click()
  }
  const company = async () => (await app.stored('UserInfo')).CompanyName

  await change()
  await app.top.getByRole('button', { name: '返回' }).last().click()
  await expectPage(app, 'switchAccount')
  await change()
  await type('000000')
  await expect(app.top.getByText('密码验证失败,请重新输入密码')).toBeVisible()
  expect(await company()).toBe('青禾商贸有限公司')
  await page.reload()
  await expectPage(app, 'digitalPasswordLogin')
  expect(await company()).toBe('青禾商贸有限公司')
  await type('246810')
  await expect(app.toast).toHaveText('验证成功')
  await app.skip(1000)
  await expectPage(app, 'index')
  expect(await company()).toBe('青禾花艺')
})

test('a period lock needs a date, and can be revoked', async ({ app, page }) => {
  await app.open('closeAccountManage')
  await button(page, '保存日期封账').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('请选择封账日期')
  await button(page, /^本次封账截止日期/).click()
  await button(page, '确认').click()
  await page.getByPlaceholder('请输入备注信息').fill('三月')
  await button(page, '保存日期封账').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('保存成功')

  await app.open('closeAccountList')
  await expect(page.getByText('封账日期: 2026-03-18')).toBeVisible()
  await button(page, '撤销').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('撤销成功')
  await expect(page.getByText('封账日期: 2026-03-18')).toBeHidden()
})
