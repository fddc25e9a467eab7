import { expect, signInByHand, test } from '../app'

test('signing in checks the form, shows refusals, and opens the home tab', async ({ app, page }) => {
  await app.open('login', {}, { as: null })
  const name = page.getByPlaceholder('请输入手机号码或账号')
  const signIn = page.getByRole('button', { name: '登 录' })

  const missing = [
    ['请输入手机号或账号', () => name.fill('13800000001')],
    ['请输入密码', () => page.getByPlaceholder('请输入密码').fill('wrong')],
    ['请选择已阅读服务条款和隐私政策', () => page.getByText('我已阅读并同意').click()],
  ] as const
  for (const [text, fill] of missing) {
    await signIn.click()
    await expect(app.toast).toHaveText(text)
    await fill()
  }
  expect(app.sent('Login')).toEqual([])

  await signIn.click()
  await expect(app.toast).toContainText('密码')
  app.fail('Login', 500)
  await signIn.click()
  await expect(app.toast).toHaveText('登录异常,请检查网络并重试')
  app.restore('Login')

  await page.getByPlaceholder('请输入密码').fill('123456')
  await signIn.click()
  await expect(app.toast).toHaveText('登录成功')
  await app.skip(1000)
  await expect(app.top).toHaveAttribute('data-page', 'index')
  expect(app.sent('Login')[0]).not.toMatchObject({ password: 'wrong' })
})

test('an account is stored once if requested, and its session key is updated', async ({ app }) => {
  const signIn = async (query = {}) => {
    await app.open('login', query, { as: null })
    await signInByHand(app)
    const { encryptKey } = await app.stored('UserInfo')
    await app.store('UserInfo', '')
    return encryptKey
  }
  await signIn()
  expect(await app.stored('accountList')).toBeNull()
  await signIn({ is_save: 1 })
  const encryptKey = await signIn()
  expect(await app.stored('accountList')).toEqual([
    expect.objectContaining({ encryptKey, loginName: '13800000001', company_name: '青禾商贸有限公司' }),
  ])
})

test('a user can sign in with another spelling of his name, and the stored account has the correct one', async ({
  app,
  page,
}) => {
  await app.ask('UserService', 'SaveUser_Step1', {
    user_name: 'xiaohe',
    real_name: '小禾',
    password: '123456',
    role_id: 3,
  })
  await app.open('login', { is_save: 1 }, { as: null })
  const name = page.getByPlaceholder('请输入手机号码或账号')
  const password = page.getByPlaceholder('请输入密码')
  for (const input of [name, password]) await expect(input).toHaveJSProperty('autocapitalize', 'none')
  await name.fill('Xiaohe ')
  await password.fill('123456')
  await page.getByText('我已阅读并同意').click()
  await page.getByRole('button', { name: '登 录' }).click()
  await expect(app.toast).toHaveText('登录成功')
  expect(await app.stored('accountList')).toMatchObject([{ loginName: 'xiaohe' }])
})

test('a stored session opens the home tab, the secure sign-in or the sign-in form', async ({ app, page }) => {
  const session = await app.signIn()
  const refresh = (mode: number) =>
    app.answer('StartLogin', { UserInfo: { ...session, secure_login_mode: mode } })
  for (const [mode, name] of [
    [0, 'index'],
    [1, 'digitalPasswordLogin'],
    [2, 'fingerprintLogin'],
    [3, 'digitalPasswordLogin'],
  ] as const) {
    refresh(mode)
    await app.open('login')
    await expect(app.top).toHaveAttribute('data-page', name)
  }

  app.refuse('StartLogin', '50001', { ReturnData: '系统升级中,请十点后再来' })
  await app.open('login')
  await expect(page.getByText('系统升级中,请十点后再来')).toBeVisible()
  expect(await app.stored('UserInfo')).toMatchObject({ UserId: session.UserId })

  app.refuse('StartLogin', '登录已过期')
  await app.open('login')
  await expect(app.toast).toHaveText('登录已过期')
  expect(await app.stored('UserInfo')).toBeNull()
})

test('signing in deletes the cached data of another user', async ({ app, page }) => {
  await app.open('incomeBill', {}, { as: 'clerk' })
  await expect.poll(() => app.stored('incomeList')).not.toBeNull()
  const session = await app.stored('UserInfo')
  app.answer('StartLogin', { UserInfo: { ...session, secure_login_mode: 1 } })
  await page.reload()
  await page.getByRole('button', { name: '账号 登录' }).click()
  await signInByHand(app)
  expect(await app.stored('incomeList')).toBeNull()
})

test('a link to a page opens it above the home tab after signing in', async ({ app, page }) => {
  const ended = await app.signIn()
  await app.store('UserInfo', { ...ended, encryptKey: 'ended' })
  await app.open('department')
  await expect(app.toast).toHaveText('登录已失效,请重新登录')
  expect(await app.stored('UserInfo')).toBeNull()
  await page.reload()
  await signInByHand(app)
  await app.skip(1000)
  await expect(page.getByRole('button', { name: '行政部' })).toBeVisible()
  await page.goBack()
  await expect(app.top).toHaveAttribute('data-page', 'index')
  await page.goForward()
  await expect(app.top).toHaveAttribute('data-page', 'department')
})

test('signing out keeps other stored accounts', async ({ app, page }) => {
  const other = { userId: 9, encryptKey: 'k', loginName: 'other', company_name: '乙公司' }
  const own = { userId: 1, encryptKey: 'k', loginName: '13800000001', company_name: '甲公司' }
  await app.store('accountList', [own, other])
  await app.open('me_center')
  await page.getByRole('button', { name: '退出当前账号' }).click()
  await page.getByRole('button', { name: '取消' }).click()
  await page.getByRole('button', { name: '退出当前账号' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('button', { name: '登 录' })).toBeVisible()
  expect(await app.stored('accountList')).toEqual([other])
  expect(await app.stored('UserInfo')).toBeNull()
  expect(await app.stored('sync_index_type')).toBe(1)
})
