import { md5 } from 'js-md5'
import { signIn } from '../../service/sampleData'
import { type App, expect, test } from '../app'
import { proveNumber } from './codes'

const { name: mobile, password } = signIn.administrator
const submit = (app: App) => app.page.getByRole('button', { name: '提交' }).click()

/** Submits, and goes on by what the form then says is missing. */
async function fillAsTold(app: App, steps: [text: string, fill: () => Promise<unknown>][]) {
  for (const [text, fill] of steps) {
    await submit(app)
    await expect(app.toast).toHaveText(text)
    await fill()
  }
}

test('a company registers and finds its home ready', async ({ app, page }) => {
  const number = '13900000001'
  await app.open('registerTel', {}, null)
  const fill = (placeholder: RegExp, text: string) => page.getByPlaceholder(placeholder).fill(text)
  await fillAsTold(app, [
    ['公司名不能为空', () => fill(/企业名称/, '新禾商行')],
    ['电话号码不能为空', () => fill(/手机号/, number)],
    ['验证码不能为空', () => proveNumber(app, number)],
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

test('a forgotten password is replaced, and the new one signs in', async ({ app, page }) => {
  await app.open('login', {}, null)
  await page.getByRole('button', { name: '忘记密码?' }).click()
  await fillAsTold(app, [
    ['电话号码不能为空', () => page.getByPlaceholder('请输入您的手机号').fill(mobile)],
    ['验证码不能为空', () => proveNumber(app, mobile)],
    ['新密码不能小于6位', () => page.getByPlaceholder('请输入新密码').fill('secret1')],
  ])
  await submit(app)
  await expect(app.toast).toHaveText('修改成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'login')
  await app.ask('UserService', 'Login', { loginName: mobile, password: md5('secret1') })
})

test('a password is changed by whoever knows the old one', async ({ app, page }) => {
  await app.open('changePassword')
  const fill = (label: string, text: string) => page.getByLabel(label).fill(text)
  await fillAsTold(app, [
    ['请输入旧密码', () => fill('旧 密 码', 'x')],
    ['新密码不能小于6位', () => fill('新 密 码', 'secret1')],
    ['两次密码不一致', () => fill('密码确认', 'secret1')],
    ['旧密码错误', () => fill('旧 密 码', password)],
  ])
  await submit(app)
  await expect(app.toast).toHaveText('更改密码成功')
  await page.goto(`${app.origin}/pages/login/login`)
  await expect(app.top).toHaveAttribute('data-page', 'index') // the session goes on
})

/** The phone has forgotten the account and asks who signs in. */
async function expectFreshStart(app: App) {
  await expect(app.page.getByRole('button', { name: '登 录' })).toBeVisible()
  const left = await app.page.evaluate(() => Object.keys(localStorage))
  expect(left).toContain('sync_company_vip_info')
  expect(left.filter((key) => !/^(sync|update)_/.test(key))).toEqual([]) // nothing but what the tabs are told
}

test('another number is bound, and signs in from then on', async ({ app, page }) => {
  const number = '13900000002'
  await app.store('accountList', [{ loginName: 'other' }])
  await app.open('changeBindTel')
  await fillAsTold(app, [
    ['电话号码不能为空', () => page.getByPlaceholder('请输入新绑定的手机号码').fill(number)],
    ['验证码不能为空', () => proveNumber(app, number)],
    ['请输入登录密码', () => page.getByPlaceholder('请输入登录密码').fill('wrong')],
    ['登录密码错误', () => page.getByPlaceholder('请输入登录密码').fill(password)],
  ])
  await submit(app)
  await expect(app.toast).toHaveText('成功,请重新登录')
  await expectFreshStart(app)
  await app.ask('UserService', 'Login', { loginName: number, password: md5(password) })
})

test('an account is cancelled after a second confirmation', async ({ app, page }) => {
  await app.open('cancellationAccount')
  const confirm = page.getByRole('button', { name: '确定' })
  await submit(app)
  await confirm.click()
  await expect(app.toast).toHaveText('电话号码不能为空')
  await expect(confirm).toBeHidden()
  await page.getByPlaceholder('请输入当前账号绑定的手机号').fill(mobile)
  await proveNumber(app, mobile)
  await submit(app)
  await page.getByRole('button', { name: '取消' }).click()
  expect(app.sent('CancellationAccount')).toEqual([])

  await submit(app)
  await confirm.click()
  await expect(app.toast).toHaveText('注销账户成功')
  await expectFreshStart(app)
  const login = app.ask('UserService', 'Login', { loginName: mobile, password: md5(password) })
  await expect(login).rejects.toThrow('账号或密码错误')
})
