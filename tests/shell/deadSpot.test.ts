import type { Page } from '@playwright/test'
import type { PageName } from '../../src/shell/pages'
import { button, expect, test } from '../app'

// Where the phone has no network, no more of the app comes. Back in reach, everything opens that did not.

/** Nothing more of the app's own comes, until the result is called. */
async function loseNetwork(page: Page) {
  await page.route('**/assets/**', (route) => route.abort())
  return () => page.unroute('**/assets/**')
}

test('a page that did not come is loaded again', async ({ app, page }) => {
  await app.open('index')
  await expect(page.getByText('今日收入')).toBeVisible()
  const preloads = page.locator('link[rel="modulepreload"]')
  const find = await loseNetwork(page)
  await page.getByText('我的', { exact: true }).click()
  await expect(page.getByText('页面加载失败,请检查网络')).toBeVisible()
  await find()
  await button(page, '重新加载').click()
  await expect(page.getByText('子账号管理')).toBeVisible()
  await expect(preloads, 'some browsers never ask again for what they have preloaded in vain').toHaveCount(0)
})

for (const [name, tapped, opened] of [
  ['index', '快速记账', '快速记账'],
  ['addIncomeBill', '计算器', '计算器'],
] satisfies [PageName, string, string][])
  test(`a panel that did not come says so, and opens at the next tap: ${tapped}`, async ({ app, page }) => {
    await app.open(name)
    const opener = button(page, tapped)
    await expect(opener).toBeVisible()
    const find = await loseNetwork(page)
    await opener.click()
    await expect(app.toast).toHaveText('加载失败,请检查网络,或重新打开应用')
    await expect(page.getByRole('dialog', { name: opened })).toBeHidden()
    await find()
    await opener.click()
    await expect(page.getByRole('dialog', { name: opened })).toBeVisible()
  })
