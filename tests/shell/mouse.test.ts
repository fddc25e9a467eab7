import { button, expect, test } from '../app'

// A laptop with a touch screen.
test.use({ isMobile: false })

test('a mouse can clear a search field, close a menu and drag the columns of a date picker', async ({
  app,
  page,
}) => {
  await app.open('commonSelectProject')
  const search = page.getByPlaceholder('请输入搜索关键词')
  await search.fill('花艺')
  await page.locator('.van-field__clear').click()
  await expect(search).toHaveValue('')

  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { pageSize: 1, pageIndex: 1 })
  await app.open('billDetail', { bill_type: 0, id: IncomeList[0].id })
  const menu = page.getByRole('menu')
  await button(page, '分享').click()
  await expect(menu).toBeVisible()
  await page.mouse.click(190, 700)
  await expect(menu).toBeHidden()

  await app.open('addReceivableBill', { id: 0 })
  await button(page, /^账单日期/).click()
  await button(page, '确认').hover() // waits until the panel has opened
  const day = page.locator('.van-picker-column').last()
  const { x, y, width, height } = (await day.boundingBox())!
  const before = await day.locator('.van-picker-column__item--selected').textContent()
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 2 + 88, { steps: 5 })
  await page.mouse.up()
  await expect(day.locator('.van-picker-column__item--selected')).not.toHaveText(before!)
})

test.describe('without a touch screen', () => {
  test.use({ hasTouch: false })

  test('dragging the mouse selects an amount and doesn’t swipe to the next tab', async ({ app, page }) => {
    await app.open('addBill')
    const amount = page.getByLabel('应收款:')
    await amount.fill('123456.78')
    const { width } = (await amount.boundingBox())!
    await amount.dragTo(amount, {
      sourcePosition: { x: width - 1, y: 9 },
      targetPosition: { x: 1, y: 9 },
      steps: 5,
    })
    await page.keyboard.type('5')
    await expect(amount).toHaveValue('5')
  })
})
