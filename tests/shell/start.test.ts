import { expect, test } from '../app'

// Messages that appear if the app can't start.

test('says that the browser is too old', async ({ app, page }) => {
  await page.addInitScript(() => Reflect.deleteProperty(Array.prototype, 'findLast'))
  await app.open('login', {}, { as: null })
  await page.waitForLoadState('networkidle')
  await expect(page.getByText('iPhone 和 iPad 需要 iOS 15.4 或更高版本')).toBeVisible()
})

test('offers to reload if the code of the app could not be loaded', async ({ app, page }) => {
  await page.route('**/assets/**', (route) => route.abort())
  await app.open('login', {}, { as: null })
  await expect(page.getByText('加载失败,请检查网络')).toBeVisible()
  await page.unroute('**/assets/**')
  await page.getByRole('link', { name: '重新加载' }).click()
  await expect(page.getByRole('button', { name: '登 录' })).toBeVisible()
})
