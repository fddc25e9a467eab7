import { expect, test } from '../app'

const pages = [
  {
    name: 'registerTel',
    code_type: '1',
    idSuffix: 'r',
    emptyPictureMessage: '请先输入图形验证码~',
    showsPictureErrors: true,
  },
  {
    name: 'forgetPassword',
    code_type: '2',
    idSuffix: 'f',
    emptyPictureMessage: undefined,
    showsPictureErrors: true,
  },
  {
    name: 'cancellationAccount',
    code_type: '3',
    idSuffix: 'f',
    emptyPictureMessage: '请先输入图形验证码',
    showsPictureErrors: false,
  },
  {
    name: 'changeBindTel',
    code_type: '4',
    idSuffix: 'c',
    emptyPictureMessage: '请先输入图形验证码~',
    showsPictureErrors: false,
  },
] as const

for (const { name, code_type, idSuffix, emptyPictureMessage, showsPictureErrors } of pages)
  test(`${name} requires a picture code, then sends a text message`, async ({ app, page }) => {
    const send = page.getByRole('button', { name: '获取验证码' })
    const action = 'SendSMSVerificationCodeWithGraphic'

    app.fail('GetGraphicVerificationCode')
    await app.open(name)
    await expect(send).toBeVisible()
    if (showsPictureErrors) await expect(app.toast).toHaveText('图形验证码获取失败,请检查网络并重试')
    await expect(page.getByPlaceholder('请输入图形验证码')).toBeHidden()

    app.restore('GetGraphicVerificationCode')
    await app.open(name)
    await expect(page.getByPlaceholder('请输入图形验证码')).toBeVisible()
    if (emptyPictureMessage) {
      await send.click()
      await expect(app.toast).toHaveText(emptyPictureMessage)
      await page.getByPlaceholder('请输入图形验证码').fill('0000')
    }
    const number = page.getByPlaceholder(/手机/)
    await number.fill('1390000000')
    await send.click()
    await expect(app.toast).toHaveText('手机号不正确')
    expect(app.sent(action)).toEqual([])

    await number.fill('+86 139 0000 0001')
    await expect(number).toHaveValue('13900000001')
    app.refuse(action, '图形验证码错误')
    await send.click()
    await expect(app.toast).toHaveText('图形验证码错误')
    app.fail(action)
    await send.click()
    await expect(app.toast).toHaveText('发送异常,请重试')

    app.answer(action, {})
    await send.click()
    await page.clock.runFor(1000)
    const waiting = page.getByRole('button', { name: /^倒计时: 8\d$/ })
    await waiting.click()
    await expect(app.toast).toHaveText('短信已发送')
    await page.clock.runFor(90_000)
    await expect(send).toBeVisible()

    expect(app.sent(action)).toHaveLength(3)
    const sent = app.sent(action)[2]!
    expect(sent).toMatchObject({
      mobile: '13900000001',
      code_type,
      graphic_code: emptyPictureMessage ? '0000' : '',
    })
    expect(sent.verifyinstanceid).toMatch(new RegExp(`^13900000001\\d{10}000${idSuffix}$`))
    expect(sent.gcode_instanceid).not.toBe('')
    expect([sent.userId, sent.apptype, sent.version]).toEqual([undefined, undefined, undefined])
  })

for (const { name } of pages)
  test(`${name} loads the picture again after a failed request`, async ({ app, page }) => {
    app.fail('GetGraphicVerificationCode')
    await app.open(name)
    await expect(page.getByPlaceholder(/手机/)).toBeVisible()
    await expect(page.getByPlaceholder('请输入图形验证码')).toBeHidden()
    app.restore('GetGraphicVerificationCode')
    await page.getByPlaceholder(/手机/).fill('13900000001')
    await page.getByRole('button', { name: '获取验证码' }).click()
    await expect(app.toast).toHaveText('图形验证码错误或已失效,可点击图片换一张')
    await expect(page.getByPlaceholder('请输入图形验证码')).toBeVisible()
  })

test('registration loads a missing picture again when the user requests a message', async ({ app, page }) => {
  app.refuse('GetGraphicVerificationCode', '服务繁忙')
  await app.open('registerTel', {}, { as: null })
  await expect(app.toast).toHaveText('服务繁忙')
  app.restore('GetGraphicVerificationCode')
  await page.getByRole('button', { name: '获取验证码' }).click()
  await expect(app.toast).toHaveText('手机号不正确')
  await expect(page.getByPlaceholder('请输入图形验证码')).toBeVisible()
  const picture = page.getByRole('button', { name: '换一张图形验证码' })
  const before = await picture.locator('img').getAttribute('src')
  await picture.click()
  await expect(picture.locator('img')).not.toHaveAttribute('src', before!)
})
