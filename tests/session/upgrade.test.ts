import { type App, expect, test } from '../app'

const stubUpdate = (app: App, more: object = {}) =>
  app.answer('UpdateApp', {
    VersionInfo: {
      NeedUpdate: 'true',
      IsLoginShowDialog: 'true',
      IsForceUpdate: 'false',
      UpdateLog: '更快\\n更稳',
      DownloadUrl: '/app.apk',
      ...more,
    },
  })

test('the sign-in page offers a new version if the service says so', async ({ app, page }) => {
  const dialog = page.getByRole('dialog', { name: '发现新版本' })
  const close = page.getByRole('button', { name: '关闭' })
  const cases = [
    [{ IsLoginShowDialog: 'false' }, false, false],
    [{ NeedUpdate: 'false' }, false, false],
    [{ IsForceUpdate: 'true' }, true, false],
    [{ IsForceUpdate: undefined }, true, false],
    [{}, true, true],
  ] as const
  for (const [info, isShown, canClose] of cases) {
    stubUpdate(app, info)
    const response = page.waitForResponse(/UpdateApp/)
    await app.open('login', {}, { as: null })
    await response
    await expect(dialog).toBeVisible({ visible: isShown })
    await expect(close).toBeVisible({ visible: canClose })
  }
  await expect(dialog).toContainText('更快\n更稳', { useInnerText: true })
  await close.click()
  await expect(dialog).toBeHidden()
  expect(app.sent('UpdateApp')[0]).toMatchObject({ version: '2.79', apptype: '1', appAccount: 'rdq-mp' })

  stubUpdate(app, { DownloadUrl: '' })
  await app.open('login', {}, { as: null })
  await expect(app.toast).toHaveText('请检查更新地址')
})

test('the home tab offers a new version to a signed-in user', async ({ app, page }) => {
  stubUpdate(app)
  await app.open('index')
  const dialog = page.getByRole('dialog', { name: '发现新版本' })
  await expect(dialog).toBeVisible()
  await page.goBack()
  await expect(dialog).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'index')
})

test('a failed download shows a message and can be started again', async ({ app, page }) => {
  await page.addInitScript(() => {
    const ends = [null, new Blob(['new'])]
    window.devicePackage = {
      download: async (_, progress) => {
        progress(45)
        await new Promise((done) => setTimeout(done, 1000))
        return ends.shift() ?? null
      },
      install: async () => {
        throw new Error('damaged')
      },
    }
  })
  stubUpdate(app)
  await app.open('login', {}, { as: null })
  await page.getByRole('button', { name: '马上升级' }).click()
  await expect(page.getByRole('button', { name: '正在更新中 (45%)' })).toBeVisible()
  await app.skip(1000)
  await expect(app.toast).toHaveText('下载失败,请重试或手动下载安装包')
  await page.getByRole('button', { name: '马上升级' }).click()
  await app.skip(1000)
  await expect(app.toast).toHaveText('更新失败')
  await expect(page.getByRole('dialog', { name: '发现新版本' })).toBeHidden()
})
