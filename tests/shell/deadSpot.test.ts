import type { Page, Route } from '@playwright/test'
import { button, expect, test } from '../app'

// Where the phone has no network, no more of the app comes. Back in reach, everything opens that did not.

/** Nothing more of the app's own comes, until the result is called. What has been asked for is there. */
async function loseNetwork(page: Page) {
  await page.waitForLoadState('networkidle')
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

test('a picker that did not come is loaded again, and what was entered below stays', async ({
  app,
  page,
}) => {
  await app.open('addIncomeBill')
  const amount = page.getByLabel('收入金额')
  await amount.fill('12.5')
  const find = await loseNetwork(page)
  await button(page, /^来往单位/).click()
  await expect(page.getByText('页面加载失败,请检查网络')).toBeVisible()
  await find()
  await page.route('**/assets/**', (route) => route.abort(), { times: 1 }) // the network still comes and goes
  await button(page, '重新加载').click()
  await expect(page.getByText('海棠花艺')).toBeVisible()
  await page.goBack()
  await expect(amount).toHaveValue('12.5')
})

test('who goes back from a page that a renewed app has lost keeps what was entered', async ({
  app,
  page,
}) => {
  await app.open('addIncomeBill')
  const amount = page.getByLabel('收入金额')
  await amount.fill('12.5')
  await page.waitForLoadState('networkidle')
  await page.route('**/assets/**', (route) => route.fulfill({ status: 404, body: '' }))
  await button(page, /^来往单位/).click()
  const backMeanwhile = (route: Route) => page.goBack().then(() => route.continue())
  await page.route('**/pages/**', backMeanwhile, { times: 1 })
  await button(page, '重新加载').click()
  await expect(amount).toBeVisible()
  await page.waitForTimeout(500)
  await expect(amount).toHaveValue('12.5')
})

test('a panel that did not come says so, and opens at the next tap', async ({ app, page }) => {
  await app.open('index')
  const opener = button(page, '快速记账')
  const panel = page.getByRole('dialog', { name: '快速记账' })
  await expect(opener).toBeVisible()
  const find = await loseNetwork(page)
  await opener.click()
  await expect(app.toast).toHaveText('加载失败,请检查网络,或重新打开应用')
  await expect(panel).toBeHidden()
  await find()
  await opener.click()
  await expect(panel).toBeVisible()
})

test('the calculator comes with its form', async ({ app, page }) => {
  await app.open('addIncomeBill')
  await expect(button(page, '计算器')).toBeVisible()
  await loseNetwork(page)
  await button(page, '计算器').click()
  await expect(page.getByRole('dialog', { name: '计算器' })).toBeVisible()
})

test('Back ends the waiting for what a form asks for, and leaves what was entered', async ({ app, page }) => {
  await app.open('editorErpGoods')
  const name = page.getByPlaceholder('请输入产品名称')
  await name.fill('不锈钢保温杯')
  await page.route('**/assets/**', () => {}) // neither comes nor fails
  await button(page, '扫描条码').click()
  await expect(page.getByText('加载中...')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('加载中...')).toBeHidden()
  await expect(name).toHaveValue('不锈钢保温杯')
  await page.goBack()
  await expect(name).toBeHidden()
})
