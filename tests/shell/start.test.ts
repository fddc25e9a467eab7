import { expect, test } from '../app'

test('a browser that is too old for the app says so, where the page would stay white', async ({
  app,
  page,
}) => {
  await page.addInitScript(() => Reflect.deleteProperty(Array.prototype, 'findLast'))
  await app.open('login', {}, null)
  await page.waitForLoadState('networkidle')
  await expect(page.getByText('iPhone 和 iPad 需要 iOS 15.4 或更高版本')).toBeVisible()
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT })
})
