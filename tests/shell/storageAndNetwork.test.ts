import { sessions } from '../../service/core'
import { createCompany } from '../../service/features/session/newCompany'
import type { PageName } from '../../src/shell/pages'
import { type App, expect, signInByHand, test, today } from '../app'

// A storage that fails, replies that get lost, and changes in other windows.

/** Opens a page in another window, which shares the storage. */
async function otherWindow(app: App, name: PageName) {
  const window = await app.page.context().newPage()
  await window.goto(`${app.origin}/pages/${name}/${name}`)
  return window
}
async function saveDepartment(app: App, name: string) {
  await app.page.getByLabel('名 称').fill(name)
  await app.page.getByRole('button', { name: '保存' }).click()
}

test('saving and signing out work with a full storage', async ({ app, page }) => {
  await app.store('UserInfo', await app.signIn())
  await page.addInitScript(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })
  await app.open('editorDepartment', { id: 0 })
  await saveDepartment(app, '仓储部')
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'index')

  await app.open('me_center')
  await page.getByText('退出当前账号').click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('button', { name: '登 录' })).toBeVisible()
  expect(await app.stored('UserInfo')).toBeNull()
})

test('works if the storage is switched off', async ({ app, page }) => {
  await page.addInitScript(() =>
    Object.defineProperty(window, 'localStorage', {
      get() {
        throw new Error('switched off')
      },
    }),
  )
  await page.goto(app.origin)
  await signInByHand(app)
  await app.skip(1000)
  await expect(page.getByText('默认账本')).toBeVisible()
})

test('treats damaged values in the storage as missing', async ({ app, page }) => {
  await app.open('index')
  await page.evaluate(() => {
    for (const key of ['accountList', 'incometype', 'open_saves', 'erpSetInfo'])
      localStorage.setItem(key, '7')
    localStorage.setItem('vip_info', '{"company')
  })
  await app.open('editorDepartment', { id: 0 })
  await saveDepartment(app, '仓储部')
  await expect(app.toast).toHaveText('保存成功')
})

/** Saves a department, but no reply of the service arrives. */
async function saveWithoutReply(app: App, name: string) {
  app.lose('SaveDepartment')
  app.fail('GetSaveResult')
  await saveDepartment(app, name)
  await expect(app.toast).toHaveText('网络连接失败,请检查网络')
  app.restore('SaveDepartment')
  app.restore('GetSaveResult')
}

test('tells the user the result of a save whose reply got lost', async ({ app, page }) => {
  const dialog = page.locator('.van-dialog')
  const open = () => page.getByRole('button', { name: '新增部门' }).click()
  await app.open('department')
  await open()
  await saveWithoutReply(app, '仓储部')
  await page.goBack()
  await expect(dialog).toContainText('“新增部门”提交的内容已经保存成功,请勿重复提交')
  await dialog.getByRole('button').click()
  await expect(page.getByRole('button', { name: '仓储部' })).toBeVisible()

  await open()
  await saveWithoutReply(app, '质检部')
  await page.reload()
  await expect(dialog).toContainText('已经保存成功')
  await dialog.getByRole('button').click()

  // The app doesn't ask for the result as long as the reply may still arrive.
  const release = app.hold('SaveDepartment')
  await saveDepartment(app, '采购部')
  await page.goBack()
  await open()
  await expect(page.getByLabel('名 称')).toHaveValue('')
  release()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('GetSaveResult')).toHaveLength(2)
  expect(await app.stored('open_saves')).toBeNull()
})

test('remembers a save without a reply even if the storage is full', async ({ app, page }) => {
  await app.store('incomeList', [{ detail: '上次看到的账单'.repeat(20) }])
  await app.open('editorDepartment', { id: 0 })
  await page.evaluate(() => {
    for (let size = 2 ** 22; size >= 1; size = Math.floor(size / 2))
      for (let count = 0; ; count++)
        try {
          localStorage.setItem(`full${size}-${count}`, 'x'.repeat(size))
        } catch {
          break
        }
  })
  await saveWithoutReply(app, '仓储部')
  await page.reload()
  await expect(page.locator('.van-dialog')).toContainText('已经保存成功')
})

test('asks the user whether to save again if the service can’t tell the result', async ({ app, page }) => {
  await app.open('editorDepartment', { id: 0 })
  await saveWithoutReply(app, '仓储部')
  app.refuse('GetSaveResult', '不支持该操作')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page.locator('.van-dialog')).toContainText('可能已经保存')
  expect(app.sent('SaveDepartment')).toHaveLength(1)
  await page.getByRole('button', { name: '仍要提交' }).click()
  await expect(app.toast).toHaveText('保存成功')
})

test('doesn’t save a form for another user who has signed in in a second window', async ({ app, page }) => {
  const now = `${today} 10:00:00`
  const other = createCompany(
    app.db,
    { company_name: '邻居商行', user_name: '13900000005', password: sessions.digest('123456') },
    now,
  )
  const record = sessions.userInfo(other, sessions.createSession(app.db, other.user.id, now))
  await app.open('department')
  await page.getByRole('button', { name: '新增部门' }).click()
  await page.getByLabel('名 称').fill('仓储部')

  const window = await otherWindow(app, 'me')
  await expect(window.getByText('青禾商贸有限公司')).toBeVisible()
  const first = await app.stored('UserInfo')
  const choose = (session: object) =>
    window.evaluate((text) => localStorage.setItem('UserInfo', text), JSON.stringify(session))
  await choose(record)
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toContainText('其他窗口已切换账号或账本')
  expect(app.sent('SaveDepartment')).toEqual([])

  // On a new day, the settings are loaded again as soon as the form may load anything.
  await app.skip(24 * 3600_000)
  const refreshes = app.sent('StartLogin').length
  await choose(first)
  await expect.poll(async () => (await app.stored('UserInfo')).UserId).toBe(first.UserId)
  await app.skip(60_000)
  await expect.poll(() => app.sent('StartLogin').length).toBe(refreshes + 1)
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
})

test('a change in one window appears in the others', async ({ app, page }) => {
  await app.open('department')
  await expect(page.getByRole('button', { name: '行政部' })).toBeVisible()
  const window = await otherWindow(app, 'department')
  for (const name of ['仓储部', '质检部']) {
    await window.getByRole('button', { name: '新增部门' }).click()
    await window.getByLabel('名 称').fill(name)
    await window.getByRole('button', { name: '保存' }).click()
    await expect(page.getByRole('button', { name })).toBeVisible()
    await expect(window.getByRole('button', { name })).toBeVisible()
  }

  // A flag also works if it was written directly to the storage.
  const requestCount = app.sent('GetDepartmentList').length
  await page.getByRole('button', { name: '新增部门' }).click()
  await app.store('sync_department', 1)
  await page.goBack()
  await expect.poll(() => app.sent('GetDepartmentList').length).toBe(requestCount + 1)
  expect(await app.stored('sync_department')).toBe(0)
})
