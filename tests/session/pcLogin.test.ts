import { expect, test } from '../app'

test('a desktop sign-in can be confirmed, or cancelled even if the request fails', async ({ app, page }) => {
  await app.open('pcLogin', { codeValue: 'a+b' })
  const confirm = page.getByRole('button', { name: '确认登录' })
  await confirm.click()
  await expect(app.toast).toHaveText('二维码已失效,请刷新后重新扫描')
  await app.ask('UserService', 'OnScanLoginQRCode', { unique_id: 'a+b' })
  await confirm.click()
  await expect(app.toast).toHaveText('登录成功')
  await app.skip(1000)
  await expect(app.top).toHaveAttribute('data-page', 'index')

  app.fail('ScanAuthorizedLogin')
  await app.open('pcLogin', { codeValue: 'a+b' })
  await page.getByRole('button', { name: '取消登录' }).click()
  await app.skip(1000)
  await expect(app.top).toHaveAttribute('data-page', 'index')
  expect(app.sent('ScanAuthorizedLogin').map(({ unique_id, is_login }) => [unique_id, is_login])).toEqual([
    ['a+b', '1'],
    ['a+b', '1'],
    ['a+b', '0'],
  ])
})
