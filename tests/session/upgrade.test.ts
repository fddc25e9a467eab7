import { type App, expect, test } from '../app'

const offer = (app: App, more: object = {}) =>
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

test('a new version is offered at sign-in where the service wants it so', async ({ app, page }) => {
  const dialog = page.getByRole('dialog', { name: '发现新版本' })
  const close = page.getByRole('button', { name: '关闭' })
  const cases = [
    [{ IsLoginShowDialog: 'false' }, false, false],
    [{ NeedUpdate: 'false' }, false, false],
    [{ IsForceUpdate: 'true' }, true, false],
    [{ IsForceUpdate: undefined }, true, false],
    [{}, true, true],
  ] as const
  for (const [more, shows, closes] of cases) {
    offer(app, more)
    const asked = page.waitForResponse(/UpdateApp/)
    await app.open('login', {}, null)
    await asked
    await expect(dialog).toBeVisible({ visible: shows })
    await expect(close).toBeVisible({ visible: closes })
  }
  await expect(dialog).toContainText('更快\n更稳', { useInnerText: true })
  await close.click()
  await expect(dialog).toBeHidden()
  expect(app.sent('UpdateApp')[0]).toMatchObject({ version: '2.79', apptype: '1', appAccount: 'rdq-mp' })

  offer(app, { DownloadUrl: '' })
  await app.open('login', {}, null)
  await expect(app.toast).toHaveText('请检查更新地址')
})

test('whoever is still signed in is offered it at home', async ({ app, page }) => {
  offer(app)
  await app.open('index')
  const dialog = page.getByRole('dialog', { name: '发现新版本' })
  await expect(dialog).toBeVisible()
  await page.goBack()
  await expect(dialog).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'index')
})

test('a download that fails says so and can be started again', async ({ app, page }) => {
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
  offer(app)
  await app.open('login', {}, null)
  await page.getByRole('button', { name: '马上升级' }).click()
  await expect(page.getByRole('button', { name: '正在更新中 (45%)' })).toBeVisible()
  await app.skip(1000)
  await expect(app.toast).toHaveText('下载失败,请重试或手动下载安装包')
  await page.getByRole('button', { name: '马上升级' }).click()
  await app.skip(1000)
  await expect(app.toast).toHaveText('更新失败')
  await expect(page.getByRole('dialog', { name: '发现新版本' })).toBeHidden()
})
