import { expect, test } from '../app'

// Layout on different screens.

test('the status bar has the colour of the page’s head', async ({ app, page }) => {
  const colour = () => page.locator('meta[name="theme-color"]').getAttribute('content')
  await app.open('login', {}, { as: null })
  await expect(app.top).toBeVisible()
  expect(await colour()).toBe('#ffe9e4')
  await app.open('index')
  const head = app.top.locator('header').first()
  await expect(head).toHaveCSS('background-color', 'rgb(217, 58, 43)')
  await expect.poll(colour).toBe('#d93a2b')
  await page.getByRole('button', { name: '消息通知' }).click()
  await expect.poll(colour).toBe('#fff')
  await page.goBack()
  await expect.poll(colour).toBe('#d93a2b')
})

test('the app fills the screen of a phone in landscape, and has the width of a phone on a desktop', async ({
  app,
  page,
}) => {
  await page.setViewportSize({ width: 844, height: 390 })
  await app.open('index')
  const width = async () => (await page.locator('#app').boundingBox())?.width
  expect(await width()).toBe(844)
  await page.setViewportSize({ width: 1280, height: 800 })
  expect(await width()).toBe(414)
})

test('the focused input stays visible above the keyboard, also in landscape', async ({ app, page }) => {
  await page.setViewportSize({ width: 800, height: 280 })
  await app.open('editorDepartment', { id: 0 })
  const name = page.getByLabel('名 称')
  await name.click()
  await page.setViewportSize({ width: 800, height: 90 })
  await expect(page.getByRole('button', { name: '保存' })).toBeHidden()
  await name.click()
  await expect(name).toBeInViewport({ ratio: 1 })
})

test('a save shows its progress on the button, and an overlay if it takes long', async ({ app, page }) => {
  await app.open('editorDepartment', { id: 0 })
  await page.getByLabel('名 称').fill('仓储部')
  const release = app.hold('SaveDepartment')
  const save = page.getByRole('button', { name: '保存' })
  const overlay = page.getByText('加载中...')
  await page.clock.pauseAt(new Date('2026-03-18T10:10:00+08:00'))
  await save.click()
  await expect(save.locator('.van-loading')).toBeVisible()
  await page.clock.runFor(1000)
  await expect(overlay).toBeHidden()
  await expect(save.click({ timeout: 500 })).rejects.toThrow()
  await page.clock.runFor(1000)
  await expect(overlay).toBeVisible()
  release()
  await page.clock.resume()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveDepartment')).toHaveLength(1)
})
