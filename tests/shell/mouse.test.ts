import { button, expect, test } from '../app'

test.use({ hasTouch: false, isMobile: false })

test('a mouse empties a search box, closes a menu and drags the columns of a date', async ({ app, page }) => {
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
  await button(page, '确认').hover() // the panel has arrived
  const day = page.locator('.van-picker-column').last()
  const { x, y, width, height } = (await day.boundingBox())!
  const before = await day.locator('.van-picker-column__item--selected').textContent()
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 2 + 88, { steps: 5 })
  await page.mouse.up()
  await expect(day.locator('.van-picker-column__item--selected')).not.toHaveText(before!)
})
