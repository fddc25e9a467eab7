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

test('the app fills the screen of a phone in landscape, and the height of a tablet', async ({
  app,
  page,
}) => {
  await page.setViewportSize({ width: 844, height: 390 })
  await app.open('index')
  const size = () => page.locator('#app').boundingBox()
  expect(await size()).toMatchObject({ width: 844, height: 390 })
  await page.setViewportSize({ width: 820, height: 1180 })
  expect(await size()).toMatchObject({ width: 600, height: 1180 })
})

test.describe('with a mouse', () => {
  test.use({ isMobile: false, hasTouch: false, viewport: { width: 1280, height: 1000 } })

  test('the app has the size of a phone', async ({ app, page }) => {
    await app.open('index')
    expect(await page.locator('#app').boundingBox()).toMatchObject({ width: 414, height: 896 })
  })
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
