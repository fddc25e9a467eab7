import { type App, expect, test } from '../app'

async function typeCode(app: App, code: string) {
  for (const digit of code) await app.page.getByRole('button', { name: digit, exact: true }).click()
}
const prompt = (app: App) => app.page.locator('.display')

/** Simulates a fingerprint reader with these results. After them, attempts never end. */
const mockFingerprintReader = (
  app: App,
  results: string[],
  able = { supported: true, secured: true, enrolled: true },
) =>
  app.page.addInitScript(
    ([results, able]) => {
      const remaining = [...results]
      window.deviceFingerprint = {
        supported: async () => able.supported,
        secured: async () => able.secured,
        enrolled: async () => able.enrolled,
        authenticate: async () => (remaining.shift() as 'success' | undefined) ?? new Promise(() => {}),
      }
    },
    [results, able] as const,
  )

test('a start code is set and requested at the next start', async ({ app, page }) => {
  const code = page.getByRole('switch', { name: '口令密码登录' })
  await app.open('secureLoginManage')
  await expect(page.getByText('修改口令密码')).toBeHidden()
  await code.click()

  await typeCode(app, '123456')
  await expect(prompt(app)).toHaveText('请再次输入6位口令密码')
  await typeCode(app, '123457')
  await expect(prompt(app)).toHaveText('两次密码不一致,请重新输入')
  await typeCode(app, '123456')
  await typeCode(app, '12345')
  await page.getByRole('button', { name: '删除' }).click()
  await expect(prompt(app)).toHaveText('****')
  await typeCode(app, '56')
  await expect(app.toast).toHaveText('设置成功')
  await app.skip()
  await expect(code).toBeChecked()

  await page.goto(`${app.origin}/pages/login/login`)
  await expect(app.top).toHaveAttribute('data-page', 'digitalPasswordLogin')
  await typeCode(app, '000000')
  await expect(prompt(app)).toHaveText('密码验证失败,请重新输入密码')
  await typeCode(app, '123456')
  await expect(app.toast).toHaveText('验证成功')
  await app.skip(1000)
  await expect(app.top).toHaveAttribute('data-page', 'index')
})

test('no page opens without the start code, and the requested page opens after it', async ({ app, page }) => {
  await app.ask('UserService', 'SaveSecureSetting', {
    is_command_password: 1,
    login_command_password: '123456',
  })
  const top = (name: string) => expect(app.top).toHaveAttribute('data-page', name)
  await app.open('index')
  await top('digitalPasswordLogin')
  await page.reload()
  await top('digitalPasswordLogin')
  expect(app.sent('GetStatisticSummary')).toEqual([])

  await app.open('department')
  await top('digitalPasswordLogin')
  await page.goBack()
  await expect(page.getByRole('button', { name: '登 录' })).toBeVisible()
  await page.goForward()
  await expect(page.getByRole('button', { name: '登 录' })).toBeVisible()
  await page.reload()
  await typeCode(app, '123456')
  await app.skip(1000)
  await top('department')
  await page.getByRole('button', { name: '行政部' }).click()
  await page.reload()
  await typeCode(app, '123456')
  await app.skip(1000)
  await top('editorDepartment')
  for (const below of ['department', 'index']) {
    await page.goBack()
    await top(below)
  }
})

test('a wrong code shows a message, also if the service requires a pause', async ({ app }) => {
  await app.open('digitalPasswordLogin', { digital_type: 0 })
  app.refuse('CheckLoginCommandPassword', '口令密码错误')
  await typeCode(app, '000000')
  await expect(prompt(app)).toHaveText('密码验证失败,请重新输入密码')
  expect(await app.toast.count()).toBe(0)
  app.refuse('CheckLoginCommandPassword', '密码错误次数过多,请8秒后再试', { is_paused: 1 })
  await typeCode(app, '000000')
  await expect(app.toast).toHaveText('密码错误次数过多,请8秒后再试')
  await expect(prompt(app)).toHaveText('密码验证失败,请重新输入密码')
})

test('changing the start code requires the old one, and the code can be switched off', async ({
  app,
  page,
}) => {
  const code = page.getByRole('switch', { name: '口令密码登录' })
  await app.ask('UserService', 'SaveSecureSetting', {
    is_command_password: 1,
    login_command_password: '123456',
  })
  await app.open('secureLoginManage')
  await typeCode(app, '123456')
  await app.skip(1000)
  await page.getByText('修改口令密码').click()
  const steps = [
    ['请输入原6位口令密码', '000000'],
    ['密码验证失败,请重新输入原密码', '123456'],
    ['请输入新6位口令密码', '246810'],
    ['再次输入', '246811'],
    ['两次密码不一致,请重新输入', '246810'],
    ['再次输入', '246810'],
  ] as const
  for (const [text, digits] of steps) {
    await expect(prompt(app)).toHaveText(text)
    await typeCode(app, digits)
  }
  await expect(app.toast).toHaveText('重置成功')
  await app.skip()

  await code.click()
  await page.getByRole('button', { name: '取消' }).click()
  await expect(code).toBeChecked()
  await code.click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('设置成功')
  await expect(code).not.toBeChecked()
})

test('a code can be sent again if the request fails', async ({ app, page }) => {
  app.fail('CheckLoginCommandPassword')
  await app.open('digitalPasswordLogin', { digital_type: 0 })
  await typeCode(app, '123456')
  await expect(app.toast).toBeVisible()
  await expect(prompt(app)).toHaveText('******')
  app.answer('CheckLoginCommandPassword', {})
  await page.getByRole('button', { name: '1', exact: true }).click()
  await expect(app.toast).toHaveText('验证成功')
  expect(app.sent('CheckLoginCommandPassword').map((sent) => sent.login_command_password)).toEqual([
    '123456',
    '123456',
  ])
})

test('fingerprint sign-in requires a reader and a start code, and has to be switched off before the code', async ({
  app,
  page,
}) => {
  const finger = page.getByRole('switch', { name: '指纹密码登录' })
  const missing = [
    [{ supported: false, secured: false, enrolled: false }, '此设备不支持指纹识别'],
    [{ supported: true, secured: false, enrolled: false }, '此设备未设置密码锁屏，无法使用指纹识别'],
    [{ supported: true, secured: true, enrolled: false }, '此设备未录入指纹，请到设置中开启'],
    [{ supported: true, secured: true, enrolled: true }, '请先设置口令密码'],
  ] as const
  for (const [able, text] of missing) {
    await mockFingerprintReader(app, [], able)
    await app.open('secureLoginManage')
    await finger.click()
    await expect(app.toast).toHaveText(text)
  }
  expect(app.sent('SaveSecureSetting')).toEqual([])

  await app.ask('UserService', 'SaveSecureSetting', {
    is_command_password: 1,
    login_command_password: '123456',
  })
  await page.reload()
  await typeCode(app, '123456')
  await app.skip(1000)
  app.refuse('SaveSecureSetting', '设置失败')
  await finger.click()
  await expect(app.toast).toHaveText('设置失败')
  await expect(finger).not.toBeChecked()
  app.restore('SaveSecureSetting')
  await finger.click()
  await expect(finger).toBeChecked()
  await page.getByRole('switch', { name: '口令密码登录' }).click()
  await expect(app.toast).toHaveText('请先关闭指纹密码登录')
})

test('a fingerprint signs the user in, and the first cancelled attempt is repeated', async ({
  app,
  page,
}) => {
  await app.ask('UserService', 'SaveSecureSetting', {
    is_command_password: 1,
    login_command_password: '123456',
    is_fingerprint_password: 1,
  })
  await mockFingerprintReader(app, ['cancel', 'cancel', 'limit', 'mismatch', 'cancel', 'success'])
  await app.open('login')
  await expect(app.top).toHaveAttribute('data-page', 'fingerprintLogin')
  await expect(app.toast).toHaveText('已取消识别')
  const again = page.getByRole('button', { name: '点击进行指纹验证' })
  await again.click()
  await expect(page.getByText('指纹识别失败次数超出限制，请使用其它方式进行认证')).toBeVisible()
  await page.getByRole('button', { name: '确定' }).click()
  for (const text of ['指纹匹配失败，请重新输入', '已取消识别', '识别成功']) {
    await again.click()
    await expect(app.toast).toHaveText(text)
  }
  await app.skip(1000)
  await expect(app.top).toHaveAttribute('data-page', 'index')
  expect(app.sent('OnFingerprintLoginSuccess')).toHaveLength(1)
})

test('the pages for code and fingerprint open each other, and both return to the sign-in page', async ({
  app,
  page,
}) => {
  app.answer('GetSecureSetting', {
    SecureSetting: { is_command_password: '1', is_fingerprint_password: '1' },
  })
  await mockFingerprintReader(app, [])
  const session = await app.signIn()
  app.answer('StartLogin', { UserInfo: { ...session, secure_login_mode: 1 } })
  await app.open('login')
  await page.getByRole('button', { name: '指纹密码登录' }).click()
  await page.getByRole('button', { name: '口令密码' }).click()
  await page.getByRole('button', { name: '账号 登录' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'login')
})
