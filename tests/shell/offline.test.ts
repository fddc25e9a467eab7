import type { Page, Route } from '@playwright/test'
import { button, expect, test } from '../app'

// Code that can't be loaded without a network, and how it is loaded later.

/** Makes further loading of code fail until the returned function is called. */
async function goOffline(page: Page) {
  await page.waitForLoadState('networkidle')
  await page.route('**/assets/**', (route) => route.abort())
  return () => page.unroute('**/assets/**')
}

test('offers to load a page again', async ({ app, page }) => {
  await app.open('index')
  await expect(page.getByText('今日收入')).toBeVisible()
  const preloads = page.locator('link[rel="modulepreload"]')
  const goOnline = await goOffline(page)
  await page.getByText('我的', { exact: true }).click()
  await expect(page.getByText('页面加载失败,请检查网络')).toBeVisible()
  await goOnline()
  await button(page, '重新加载').click()
  await expect(page.getByText('子账号管理')).toBeVisible()
  await expect(preloads, 'some browsers never retry a failed preload').toHaveCount(0)
})

test('loading a picker again keeps what was entered in the form below', async ({ app, page }) => {
  await app.open('addIncomeBill')
  const amount = page.getByLabel('收入金额')
  await amount.fill('12.5')
  const goOnline = await goOffline(page)
  await button(page, /^来往单位/).click()
  await expect(page.getByText('页面加载失败,请检查网络')).toBeVisible()
  await goOnline()
  await page.route('**/assets/**', (route) => route.abort(), { times: 1 }) // the network isn't stable yet
  await button(page, '重新加载').click()
  await expect(page.getByText('海棠花艺')).toBeVisible()
  await page.goBack()
  await expect(amount).toHaveValue('12.5')
})

test('going back from a page that an update has removed keeps what was entered', async ({ app, page }) => {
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

test('a panel that could not be loaded opens at the next tap', async ({ app, page }) => {
  await app.open('index')
  const opener = button(page, '快速记账')
  const panel = page.getByRole('dialog', { name: '快速记账' })
  await expect(opener).toBeVisible()
  const goOnline = await goOffline(page)
  await opener.click()
  await expect(app.toast).toHaveText('加载失败,请检查网络,或重新打开应用')
  await expect(panel).toBeHidden()
  await goOnline()
  await opener.click()
  await expect(panel).toBeVisible()
})

test('the calculator works offline', async ({ app, page }) => {
  await app.open('addIncomeBill')
  await expect(button(page, '计算器')).toBeVisible()
  await goOffline(page)
  await button(page, '计算器').click()
  await expect(page.getByRole('dialog', { name: '计算器' })).toBeVisible()
})

test('Back cancels loading over a form and keeps what was entered', async ({ app, page }) => {
  await app.open('editorErpGoods')
  const name = page.getByPlaceholder('请输入产品名称')
  await name.fill('不锈钢保温杯')
  await page.route('**/assets/**', () => {}) // neither loads nor fails
  await button(page, '扫描条码').click()
  await expect(page.getByText('加载中...')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('加载中...')).toBeHidden()
  await expect(name).toHaveValue('不锈钢保温杯')
  await page.goBack()
  await expect(name).toBeHidden()
})
