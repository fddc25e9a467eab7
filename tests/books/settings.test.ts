import { button, expect, test } from '../app'

test('tiles can be dragged, removed and added, and show on the home tab', async ({ app, page }) => {
  await app.open('index')
  await button(page, '编辑').click()
  const tiles = page.locator('[data-tile]')
  await expect(tiles).toHaveCount(16)
  const names = async () => (await tiles.allInnerTexts()).map((text) => text.trim())
  const before = await names()
  const [from, to] = [(await tiles.nth(0).boundingBox())!, (await tiles.nth(5).boundingBox())!]
  await page.mouse.move(from.x + 30, from.y + 30)
  await page.mouse.down()
  await page.mouse.move(to.x + 30, to.y + 30, { steps: 4 })
  await page.mouse.move(to.x + 30, 800, { steps: 4 }) // outside of the grid, the tile moves to the last place
  await page.mouse.up()
  const after = await names()
  const last = after.indexOf(before[0]!)
  expect(last).toBeGreaterThan(0)
  expect(after.with(0, before[0]!).with(last, before[last]!)).toEqual(before)

  await button(page, `删除${after[1]}`).click()
  await button(page, '添加').click()
  await button(page, /^员工/).click()
  await page.getByRole('checkbox', { name: '工资管理' }).click()
  await expect(page.getByText('已选择 16 个')).toBeVisible()
  await button(page, '保存').click()
  await expect(tiles).toHaveText([...after.toSpliced(1, 1), '工资管理'])
  await button(page, '保 存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(page.getByRole('region', { name: '常用功能' }).getByText('工资管理')).toBeVisible()
})

test('an area that is switched off disappears from the function menu', async ({ app, page }) => {
  await app.open('index')
  await page.getByRole('button', { name: '功能' }).click()
  const menu = page.getByRole('navigation', { name: '功能分类' })
  await menu.getByText('系统设置').click()
  await page.getByText('导航栏设置').click()
  await page.getByRole('switch', { name: '进销存' }).click()
  await button(page, '保 存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip(1000)
  await expect(menu).toBeVisible()
  await expect(menu.getByText('进销存')).toBeHidden()
})

test('sets and clears the default values of new bills', async ({ app, page }) => {
  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByText('默认数据设置').click()
  await button(page, /^默认支付账户/).click()
  await app.top.getByText('微信').click()
  await page.getByRole('switch', { name: '是否需要开票' }).click()
  await button(page, '清除默认经手人').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('设置成功')
  expect(app.sent('SaveUserSetting')[0]).toMatchObject({
    sponsor_id: '0',
    is_need_invoice: '1',
    project_id: '0',
  })
  await app.open('defaultSet')
  await expect(button(page, /^默认支付账户 微信/)).toBeVisible()
  await expect(button(page, /^默认经手人 请选择/)).toBeVisible()
})

test('saves the company’s settings, with unchanged fields and the criteria for duplicate bills', async ({
  app,
  page,
}) => {
  await app.ask('UserService', 'SaveCompanyInfo', { duplicate_bill_judgment: '0,2,7', tel: '0571-1' })
  await app.open('role')
  for (const name of ['金额', '往来单位', '类别'])
    await expect(page.getByRole('checkbox', { name, exact: true })).toBeChecked()
  await page.getByRole('checkbox', { name: '金额' }).click()
  await page.getByRole('checkbox', { name: '账单日期' }).click()
  await page.getByRole('tab', { name: '统计' }).click()
  await page.getByRole('switch', { name: '项目统计包含其它出入库' }).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveCompanyInfo')[0]).toMatchObject({ duplicate_bill_judgment: '0,1,2,7', tel: '0571-1' })
  await expect(app.top).toHaveAttribute('data-page', 'role')
})

test('renames the company', async ({ app, page }) => {
  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await page.getByText('更改公司名称').click()
  const box = page.getByPlaceholder('请输入新的公司名称')
  await expect(box).toHaveValue('青禾商贸有限公司')
  await box.fill('')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('公司名称不能为空')
  await box.fill('青禾集团')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(page.getByText('青禾集团')).toBeVisible()
})
