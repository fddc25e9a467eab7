import { expect, test } from '../app'

// Unexpected steps of users, and unexpected replies.

test('a choice reaches the form below its picker, also after a reload', async ({ app, page }) => {
  await app.open('index')
  await app.open('allWaterBillSearch', { searchType: 1 })
  await page.getByRole('button', { name: '关联项目' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'commonSelectProject')
  await page.reload()
  await page.getByText('花艺市集').first().click()
  await expect(app.top).toHaveAttribute('data-page', 'allWaterBillSearch')
  await expect(page.getByRole('button', { name: '关联项目 花艺市集' })).toBeVisible()
})

test('after Back the user doesn’t wait for a request of the closed page', async ({ app, page }) => {
  let arrive = () => {}
  await app.open('department')
  await page.route('**/EmployeeService.ashx', async (route) => {
    if (!route.request().postData()?.includes('action=SaveDepartment')) return route.fallback()
    await new Promise<void>((done) => (arrive = done))
    await route.fallback()
  })
  await page.getByRole('button', { name: '新增部门' }).click()
  await page.getByLabel('名 称').fill('仓储部')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText('加载中...')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('加载中...')).toBeHidden()
  await page.getByRole('button', { name: '行政部' }).click()
  await page.goBack()

  arrive()
  await expect(app.toast).toHaveText('保存成功')
  await expect(page.getByRole('button', { name: '仓储部' })).toBeVisible()
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'department')
})

test('controls work with the keyboard', async ({ app, page }) => {
  await app.open('allWaterBillSearch', { searchType: 1 })
  await page.getByRole('button', { name: '关联项目' }).press('Enter')
  await expect(app.top).toHaveAttribute('data-page', 'commonSelectProject')
})

test('number inputs accept full-width digits, and save what they show', async ({ app, page }) => {
  const keyboard = await page.context().newCDPSession(page)
  /** Types like a Chinese keyboard: first as a composition, which is then confirmed. */
  const compose = async (text: string) => {
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: text.length })
    await keyboard.send('Input.insertText', { text })
  }
  await app.open('editorHandlingCharge', { charge_id: 0 })
  await page.getByRole('textbox', { name: '手续费名称' }).fill('刷卡')
  const rate = page.getByRole('textbox', { name: '手续费率' })
  await rate.fill('0')
  await rate.blur()
  await rate.click() // in the middle of the 0
  await compose('１２。５')
  await page.keyboard.press('Home')
  await page.keyboard.type('3x4')
  await expect(rate).toHaveValue('3412.5')
  await rate.fill('-5') // rates can't be negative
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SavePayTypeCharge')).toMatchObject([{ charge_rate: '0' }])

  await app.open('addIncomeBill')
  await page.getByRole('textbox', { name: '收入金额' }).click()
  await compose('－８')
  await page.getByRole('button', { name: '负号' }).click()
  await page.getByRole('button', { name: '5', exact: true }).click()
  await expect(page.getByRole('textbox', { name: '收入金额' })).toHaveValue('85')

  await app.open('editorPayType', { paytype_id: 0 })
  await page.getByRole('textbox', { name: '排 序' }).click()
  await compose('１２')
  await expect(page.getByRole('textbox', { name: '排 序' })).toHaveValue(/12/)
})

test('a list shows each row once, also if several rows have the same id', async ({ app, page }) => {
  const answer = (...rows: [id: number, name: string][]) =>
    app.answer('GetProjectList', {
      ProjectList: rows.map(([id, project_name]) => ({ id, project_name })),
      RecordCount: rows.length,
    })
  answer([1, '甲'], [2, '乙'], [1, '丙'], [2, '丁'])
  await app.open('commonSelectProject')
  await expect(page.locator('.title')).toHaveText(['甲', '乙', '丙', '丁'])
  answer([2, '乙'], [3, '戊'], [1, '己'], [1, '庚'], [1, '辛'])
  await page.getByPlaceholder('请输入搜索关键词').press('Enter')
  await expect(page.locator('.title')).toHaveText(['乙', '戊', '己', '庚', '辛'])
})

test('a page that loads slowly shows an indicator', async ({ app, page }) => {
  await app.open('me')
  await page.route('**/assets/me_center*', () => {})
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await expect(app.top).toHaveAttribute('data-page', 'me_center')
  await expect(app.top.locator('.van-loading')).toBeVisible()
})

test('pages still open after the app was updated on the server', async ({ app, page }) => {
  await app.open('me')
  await page.route('**/assets/me_center*', (route) => route.fulfill({ status: 404, body: '' }))
  page.on('request', (request) => request.isNavigationRequest() && void page.unroute('**/assets/me_center*'))
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(page.getByText('当前登录账号')).toBeVisible()
})

test('offers a retry if a reply doesn’t come from the service', async ({ app, page }) => {
  await page.route('**/EmployeeService.ashx', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<h1>Please sign in to the network</h1>' }),
  )
  await app.open('department')
  const retry = page.getByRole('button', { name: '加载失败,点此重试' })
  await expect(retry).toBeVisible()
  await page.unroute('**/EmployeeService.ashx')
  await retry.click()
  await expect(page.getByRole('button', { name: '行政部' })).toBeVisible()
})
