import { md5 } from 'js-md5'
import { signIn } from '../../service/sampleData'
import { type App, expect, test } from '../app'
import { enterMessageCode } from './codes'

const { name: mobile, password } = signIn.administrator
const submit = (app: App) => app.page.getByRole('button', { name: '提交' }).click()

/** Submits the form before each step, expects the message, and then corrects the field. */
async function submitAndCorrect(app: App, steps: [text: string, fill: () => Promise<unknown>][]) {
  for (const [text, fill] of steps) {
    await submit(app)
    await expect(app.toast).toHaveText(text)
    await fill()
  }
}

test('a company registers and gets to the home tab', async ({ app, page }) => {
  const number = '13900000001'
  await app.open('registerTel', {}, { as: null })
  const fill = (placeholder: RegExp, text: string) => page.getByPlaceholder(placeholder).fill(text)
  await submitAndCorrect(app, [
    ['公司名不能为空', () => fill(/企业名称/, '新禾商行')],
    ['电话号码不能为空', () => fill(/手机号/, number)],
    ['验证码不能为空', () => enterMessageCode(app, number)],
    ['新密码不能小于6位', () => fill(/密码/, 'abc12')],
    ['新密码不能小于6位', () => fill(/密码/, 'abc123')],
    ['请选择已阅读服务条款和隐私政策', () => page.getByText('我已阅读并同意').click()],
  ])
  expect(app.sent('RegisterCompany')).toEqual([])

  await submit(app)
  await expect(app.toast).toHaveText('注册成功')
  expect(await app.stored('UserInfo')).toMatchObject({ UserName: number, CompanyName: '新禾商行' })
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'index')
  await expect(page.getByText('默认账本')).toBeVisible()
  expect(app.sent('RegisterCompany')[0]!.userId).toBeUndefined()
})

test('a user can sign in with a new password after forgetting the old one', async ({ app, page }) => {
  await app.open('login', {}, { as: null })
  await page.getByRole('button', { name: '忘记密码?' }).click()
  await submitAndCorrect(app, [
    ['电话号码不能为空', () => page.getByPlaceholder('请输入您的手机号').fill(mobile)],
    ['验证码不能为空', () => enterMessageCode(app, mobile)],
    ['新密码不能小于6位', () => page.getByPlaceholder('请输入新密码').fill('secret1')],
  ])
  await submit(app)
  await expect(app.toast).toHaveText('修改成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'login')
  await app.ask('UserService', 'Login', { loginName: mobile, password: md5('secret1') })
})

test('changing a password requires the old one', async ({ app, page }) => {
  await app.open('changePassword')
  const fill = (label: string, text: string) => page.getByLabel(label).fill(text)
  await submitAndCorrect(app, [
    ['请输入旧密码', () => fill('旧 密 码', 'x')],
    ['新密码不能小于6位', () => fill('新 密 码', 'secret1')],
    ['两次密码不一致', () => fill('密码确认', 'secret1')],
    ['旧密码错误', () => fill('旧 密 码', password)],
  ])
  await submit(app)
  await expect(app.toast).toHaveText('更改密码成功')
  await page.goto(`${app.origin}/pages/login/login`)
  await expect(app.top).toHaveAttribute('data-page', 'index') // the session continues
})

/** Expects the sign-in form and no stored data of an account. */
async function expectSignedOut(app: App) {
  await expect(app.page.getByRole('button', { name: '登 录' })).toBeVisible()
  const storedKeys = await app.page.evaluate(() => Object.keys(localStorage))
  expect(storedKeys).toContain('sync_company_vip_info')
  expect(storedKeys.filter((key) => !/^(sync|update)_/.test(key))).toEqual([]) // only reload flags remain
}

test('a user can sign in with a new mobile number after changing it', async ({ app, page }) => {
  const number = '13900000002'
  await app.store('accountList', [{ loginName: 'other' }])
  await app.open('changeBindTel')
  await submitAndCorrect(app, [
    ['电话号码不能为空', () => page.getByPlaceholder('请输入新绑定的手机号码').fill(number)],
    ['验证码不能为空', () => enterMessageCode(app, number)],
    ['请输入登录密码', () => page.getByPlaceholder('请输入登录密码').fill('wrong')],
    ['登录密码错误', () => page.getByPlaceholder('请输入登录密码').fill(password)],
  ])
  await submit(app)
  await expect(app.toast).toHaveText('成功,请重新登录')
  await expectSignedOut(app)
  await app.ask('UserService', 'Login', { loginName: number, password: md5(password) })
})

test('an account is deleted after a second confirmation', async ({ app, page }) => {
  await app.open('cancellationAccount')
  const confirm = page.getByRole('button', { name: '确定' })
  await submit(app)
  await confirm.click()
  await expect(app.toast).toHaveText('电话号码不能为空')
  await expect(confirm).toBeHidden()
  await page.getByPlaceholder('请输入当前账号绑定的手机号').fill(mobile)
  await enterMessageCode(app, mobile)
  await submit(app)
  await page.getByRole('button', { name: '取消' }).click()
  expect(app.sent('CancellationAccount')).toEqual([])

  await submit(app)
  await confirm.click()
  await expect(app.toast).toHaveText('注销账户成功')
  await expectSignedOut(app)
  const login = app.ask('UserService', 'Login', { loginName: mobile, password: md5(password) })
  await expect(login).rejects.toThrow('账号或密码错误')
})
