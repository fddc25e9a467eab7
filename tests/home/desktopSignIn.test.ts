import { BarcodeFormat, QRCodeWriter } from '@zxing/library'
import { expect, test } from '../app'

function qrCode(text: string) {
  const code = new QRCodeWriter().encode(text, BarcodeFormat.QR_CODE, 40, 40, new Map())
  const points = Array.from({ length: 1600 }, (_, index) => [index % 40, Math.floor(index / 40)] as const)
  const path = points.filter(([x, y]) => code.get(x, y)).map(([x, y]) => `M${x} ${y}h1v1h-1z`)
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400" viewBox="0 0 40 40">
      <path fill="#fff" d="M0 0h40v40H0z"/><path d="${path.join('')}"/></svg>`,
  )
}

test('without a camera, a sign-in code can be typed or read from a picture', async ({ app, page }) => {
  app.answer('OnScanLoginQRCode', {})
  await app.open('index')
  const scan = async () => {
    await page.getByRole('button', { name: '快速记账' }).click()
    await page.getByRole('button', { name: '扫码登录' }).click()
    await expect(page.getByText('无法使用摄像头')).toBeVisible()
  }

  await scan()
  await page.getByRole('button', { name: '取消' }).click()
  await expect(page.getByRole('dialog', { name: '扫码' })).toBeHidden()
  expect(app.sent('OnScanLoginQRCode')).toEqual([])

  await scan()
  await page.getByLabel('编码').fill('a+b&c=1')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'pcLogin')
  expect(app.sent('OnScanLoginQRCode')).toMatchObject([{ unique_id: 'a+b&c=1' }])

  await page.goBack()
  await scan()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '相册' }).click()
  await (
    await chooser
  ).setFiles({ name: 'code.svg', mimeType: 'image/svg+xml', buffer: qrCode('desktop-42') })
  await expect(app.top).toHaveAttribute('data-page', 'pcLogin')
  expect(app.sent('OnScanLoginQRCode')[1]).toMatchObject({ unique_id: 'desktop-42' })
})
