import type { PageName } from '../../src/shell/pages'
import { expect, test } from '../app'

test('Back closes one page, and a reload keeps the current page', async ({ app, page }) => {
  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await page.getByText('更改密码').click()
  await expect(app.top).toHaveAttribute('data-page', 'changePassword')

  await page.reload()
  await expect(app.top).toHaveAttribute('data-page', 'changePassword')
  await page.goBack()
  await expect(app.top).toHaveAttribute('data-page', 'me_center')
  await expect(page.getByText('当前登录账号')).toBeVisible()
  await page.goBack()
  await expect(app.top).toHaveAttribute('data-page', 'me')

  await page.goForward()
  await expect(app.top).toHaveAttribute('data-page', 'me_center')
  await page.getByRole('button', { name: '返回' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'me')
  await expect(page).toHaveURL(/\/pages\/me\/me$/)
})

test('Back first closes panels and dialogs over the page', async ({ app, page }) => {
  await app.open('index')
  const panel = page.getByRole('dialog', { name: '快速记账' })
  await page.getByRole('button', { name: '快速记账' }).click()
  await expect(panel).toBeVisible()
  await page.goBack()
  await expect(panel).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'index')

  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await page.getByText('退出当前账号').click()
  await expect(page.getByText('确定要退出登录吗？')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('确定要退出登录吗？')).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'me_center')
})

test('Back closes one thing at a time, also if the phone skips history entries that were added without a tap', async ({
  app,
  page,
}) => {
  await page.addInitScript(() => {
    const untapped = new Set<string>()
    const push = history.pushState.bind(history)
    const { navigation: visited } = window as any
    const here = () => visited.currentEntry
    history.pushState = (...entry) => {
      push(...entry)
      if (!navigator.userActivation.isActive) untapped.add(here().key)
    }
    const made = ({ key }: { key: string }) => untapped.has(key)
    Object.assign(window, {
      phoneBack() {
        let to = here().index - 1
        if (made(here()))
          to =
            visited.entries().findLastIndex((each: { key: string }, at: number) => at <= to && !made(each)) -
            1
        history.go(to - here().index)
      },
    })
  })
  const back = () => page.evaluate('phoneBack()')
  const question = page.getByText('确定要退出登录吗？')
  const panel = page.getByRole('dialog', { name: '快速记账' })
  await app.open('index')
  await page.getByRole('button', { name: '快速记账' }).click()
  await expect(panel).toBeVisible()
  await back()
  await expect(panel).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'index')

  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await page.getByText('退出当前账号').click()
  await expect(question).toBeVisible()
  await page.waitForTimeout(6000) // until the browser no longer counts the tap
  await back()
  await expect(question).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'me_center')
  await back()
  await expect(app.top).toHaveAttribute('data-page', 'me')
})

test('Back still works after the browser has refused a history entry', async ({ app, page }) => {
  await app.open('incomeBill')
  const bill = page.getByRole('link').first()
  await expect(bill).toBeVisible()
  const refuse = () => {
    history.pushState = () => {
      Reflect.deleteProperty(history, 'pushState')
      throw new DOMException('more than 100 times per 30 seconds', 'SecurityError')
    }
  }
  for (const round of ['before', 'refused', 'after']) {
    if (round === 'refused') await page.evaluate(refuse)
    await bill.click()
    await expect(app.top, round).toHaveAttribute('data-page', 'billDetail')
    await page.goBack()
    await expect(app.top, round).toHaveAttribute('data-page', 'incomeBill')
    await expect(page, round).toHaveURL(/incomeBill$/)
  }
})

test('the first tap doesn’t leave the app if the history is full', async ({ app, page }) => {
  await app.open('index')
  await page.evaluate(() => {
    for (let n = 0; n < 60; n++) history.pushState(null, '')
  })
  for (const name of ['payBill', 'receivableBill', 'me_center'] as const) {
    await app.open(name)
    await expect(app.top).toHaveAttribute('data-page', name)
  }
  await page.getByText('更改密码').click()
  await page.waitForTimeout(500)
  await expect(app.top).toHaveAttribute('data-page', 'changePassword')
})

test('a page below keeps its scroll position, and Back from the first page leads to the home tab', async ({
  app,
  page,
}) => {
  const departments = Array.from({ length: 60 }, (_, index) => ({
    id: index + 1,
    department_name: `部门${index + 1}`,
  }))
  app.answer('GetDepartmentList', { DepartmentList: departments, RecordCount: 60 })
  await app.open('department')
  await page.getByRole('button', { name: '部门50' }).click()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(page.getByRole('button', { name: '部门50' })).toBeInViewport()

  await page.getByRole('button', { name: '返回' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'index')
})

test('passes any characters in a query, and reports unknown pages', async ({ app, page }) => {
  const name = '甲&乙=50% #1?/丙 "丁"'
  await app.open('editorDepartment', { id: 0, name })
  expect(new URL(page.url()).searchParams.get('name')).toBe(name)
  await app.open('noSuchPage' as PageName)
  await expect(page.getByText('没有这个页面,请返回后重试')).toBeVisible()
})

test('a long message stays until it is read', async ({ app, page }) => {
  const message =
    '该合同已交付或已处理财务,不能改为草稿。增加金额或更换来往单位须由审核人修改,需多人审核时请另建合同'
  app.refuse('SaveDepartment', message)
  await app.open('editorDepartment')
  await page.getByLabel('名 称').fill('仓库')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText(message)
  await app.skip(3000)
  await page.getByLabel('备 注').fill('在城东')
  expect(await app.toast.count()).toBe(1)
  await app.skip(3000)
  await expect(app.toast).toBeHidden()
})

test('runs no script that isn’t part of the app', async ({ app, page }) => {
  await app.open('index')
  await expect(page.getByText('今日收入')).toBeVisible()
  const injected = () =>
    new Promise((done) => {
      const image = document.createElement('img')
      image.setAttribute('onerror', "this.alt = 'has run'")
      image.addEventListener('error', () => done(image.alt))
      image.src = 'data:,'
    })
  expect(await page.evaluate(injected)).toBe('')
})
