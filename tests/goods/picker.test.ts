import { type App, expect, test } from '../app'
import { addMember } from '../members/member'
import { addGoods, boxed } from '../products/goods'

/** Opens a goods picker for a form that already has these lines. */
async function pickFor(app: App, comeType: number, key: string, lines: object[] | '' = '', query = {}) {
  await app.open('me')
  await app.store(key, lines)
  await app.open('erpCommonSelectGoods', { comeType, ...query })
}
const quantities = async (app: App, key: string) =>
  ((await app.stored(key)) as Record<string, unknown>[]).map((line) => [
    line.product_name,
    line.unit,
    line.value_num,
  ])

test('selected products and quantities survive a search, and can’t exceed the stock', async ({
  app,
  page,
}) => {
  const { ids, warehouse } = await addGoods(app, { 花盆: { stock: 2 }, 营养土: { stock: 30, ...boxed } })
  await app.ask('UserService', 'SaveCompanyInfo', { sales_minus: 2, select_product_repeat: 2 })
  await app.store('erpSetInfo', { sales_minus: 2, select_product_repeat: 2 })
  const stored = {
    id: ids.花盆,
    unit: '个',
    value_num: 1,
    stock_count: 2,
    product_name: '花盆',
    product_type: 1,
  }
  await pickFor(app, 5, 'sales_order_select_goods', [stored], {
    warehouse_id: warehouse,
    warehouse_name: '默认仓库',
  })
  await expect(page.getByText('当前仓库: 默认仓库')).toBeVisible()

  await page.getByRole('checkbox', { name: '花盆' }).click()
  const pot = page.locator('.goods', { hasText: '花盆' }).first()
  await pot.getByRole('button', { name: '增加' }).click()
  await pot.getByRole('button', { name: '增加' }).click()
  await expect(app.toast).toHaveText('出货数不能超过库存数')
  await page.getByPlaceholder('请输入搜索关键词').fill('土')
  await page.getByPlaceholder('请输入搜索关键词').press('Enter')
  await expect(pot).toBeHidden()
  await page.getByRole('checkbox', { name: '营养土' }).click()
  await page.getByRole('radio', { name: '箱' }).click()
  await expect(page.getByText('￥100')).toBeVisible()
  await page.getByRole('button', { name: '加入购物车' }).click()
  await expect(page.getByText('总数合计: 3')).toBeVisible()

  await page.getByRole('button', { name: '选好了' }).click()
  await expect(app.toast).toHaveText('[花盆]出货数不能大于库存')
  expect(await quantities(app, 'sales_order_select_goods')).toEqual([['花盆', '个', 1]])
})

test('a typed quantity can’t exceed the stock, and loses its decimals if the unit allows none', async ({
  app,
  page,
}) => {
  const { warehouse } = await addGoods(app, { 花盆: { stock: 2 } })
  await pickFor(app, 5, 'sales_order_select_goods', '', { warehouse_id: warehouse })
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await page.getByRole('button', { name: '已选1件' }).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await panel.getByRole('button', { name: '出货数 1' }).click()
  const typed = page.getByRole('textbox', { name: '请输入数量' })
  await expect(typed).toBeFocused()
  await typed.fill('3')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('数量不能大于库存')
  await typed.fill('1.7')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(panel.getByRole('button', { name: '出货数 1' })).toBeVisible()
  await expect(page.locator('.van-dialog')).toBeHidden()
  await page.goBack()
  await page.getByRole('button', { name: '选好了' }).click()
  expect(await quantities(app, 'sales_order_select_goods')).toEqual([['花盆', '个', 1]])
})

test('a stocktake starts with the quantity in the books, and accepts 0', async ({ app, page }) => {
  await addGoods(app, { 花盆: { stock: 7 }, 花架: {} })
  await pickFor(app, 1, 'take_select_goods')
  await page.getByRole('button', { name: '选好了' }).click()
  await expect(app.toast).toHaveText('商品数量不能为空')
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await page.getByRole('checkbox', { name: '花架' }).click()
  await page.getByRole('button', { name: '选好了' }).click()
  expect(await quantities(app, 'take_select_goods')).toEqual([
    ['花盆', '个', 7],
    ['花架', '个', 0],
  ])
})

test('a member gets his discount once, also after an attempt with an invalid quantity', async ({
  app,
  page,
}) => {
  const { ids, warehouse: warehouse_id } = await addGoods(app, { 花盆: { sale_price: 100 }, 花架: {} })
  const { payee_id } = await addMember(app)
  // The discount is deducted from the normal price, not from the last one.
  const product_data = [{ id: 0, product_id: ids.花盆, unit: '个', quantity: 1, sale_price: 85 }]
  const lastSale = { op_type: 1, payee_id, date: '2026-03-18', warehouse_id, product_data }
  await app.ask('StockService', 'SaveSales', lastSale)
  await pickFor(app, 12, 'sales_order_select_goods', '', { payee_id, discount_rate: 8.5 })
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await page.getByRole('checkbox', { name: '花架' }).click()
  const stand = page.locator('.goods', { hasText: '花架' }).first()
  await stand.getByRole('button', { name: '减少' }).click()
  await page.getByRole('button', { name: '选好了' }).click()
  await expect(app.toast).toHaveText('[花架]出货数不能为0')
  await stand.getByRole('checkbox').click()
  await page.getByRole('button', { name: '选好了' }).click()
  expect(await app.stored('sales_order_select_goods')).toMatchObject([
    { sale_price: 85, tax_rate: 15, tax_rate_price: 15 },
  ])
})

test('a customer gets a box at the last price, with the tax rate of that sale', async ({ app, page }) => {
  const soil = { ...boxed, sale_tax_rate: 13 }
  const { ids, warehouse: warehouse_id } = await addGoods(app, { 营养土: soil })
  const customer = { customer_name: '拾光', status: 1 }
  const { id: payee_id } = await app.ask('CustomerService', 'SaveCustomer', customer)
  const product_data = [{ id: 0, product_id: ids.营养土, unit: '箱', quantity: 1, sale_price: 90 }]
  const lastSale = { op_type: 1, payee_id, date: '2026-03-18', warehouse_id, product_data }
  await app.ask('StockService', 'SaveSales', lastSale)
  await pickFor(app, 5, 'sales_order_select_goods', '', { payee_id })
  await page.getByRole('checkbox', { name: '营养土' }).click()
  await page.getByRole('radio', { name: '箱' }).click()
  await page.getByRole('button', { name: '加入购物车' }).click()
  await page.getByRole('button', { name: '选好了' }).click()
  expect(await app.stored('sales_order_select_goods')).toMatchObject([
    { unit: '箱', sale_price: '90', sale_tax_rate: '0' },
  ])
})

test('adds products by one barcode or by several in a row', async ({ app, page }) => {
  await addGoods(app, { 花盆: { bar_code: '69&#1', stock: 9 }, 花架: { bar_code: '692' } })
  await app.store('purchase_order_select_goods', '')
  await app.open('me')
  await app.open('erpGoodsInfoBarcode', { comeType: 3, bar_code: '69&#1', warehouse_id: 0 })
  await page.getByRole('button', { name: '选好了' }).click()
  await expect(app.toast).toHaveText('数量不能为0')
  await page.getByLabel('采购数').fill('2.5')
  await page.getByRole('button', { name: '选好了' }).click()
  expect(await quantities(app, 'purchase_order_select_goods')).toEqual([['花盆', '个', 2.5]])

  await app.open('erpCommonGoodsBarcode', { comeType: 3, warehouse_id: 0 })
  const code = page.getByRole('textbox', { name: '编码' })
  for (const typed of ['69&#1', '692', '69&#1', '693']) {
    await code.fill(typed)
    await code.press('Enter')
    await expect.poll(() => app.sent('SelectProductByBarcode').at(-1)?.bar_code).toBe(typed)
  }
  await expect(app.toast).toHaveText('未找到该产品')
  await expect(page.getByText('产品总数: 3')).toBeVisible()
  await page.getByRole('checkbox', { name: '花架' }).click()
  await page.getByRole('button', { name: '扫好了' }).click()
  expect(await quantities(app, 'purchase_order_select_goods')).toEqual([['花盆', '个', 4.5]])

  // If the company allows negative stock, products without stock can be scanned, too.
  await app.store('erpSetInfo', { sales_minus: 1, select_product_repeat: 2 })
  await app.store('sales_order_select_goods', [])
  await app.open('erpCommonGoodsBarcode', { comeType: 5, warehouse_id: 0 })
  await code.fill('692')
  await code.press('Enter')
  await page.getByRole('button', { name: '增加' }).click()
  await page.getByRole('button', { name: '扫好了' }).click()
  expect(await quantities(app, 'sales_order_select_goods')).toEqual([['花架', '个', 2]])
})

test('in a stocktake, + adds one to the stock of the selected unit, also if the panel is then cancelled', async ({
  app,
  page,
}) => {
  const { warehouse: warehouse_id } = await addGoods(app, {
    营养土: { bar_code: '691', stock: 30, ...boxed },
  })
  const countOneMoreBox = async (close: string) => {
    await page.getByRole('radio', { name: '箱' }).click()
    await page.getByRole('dialog').getByRole('button', { name: '增加' }).click()
    await page.getByRole('button', { name: close }).click()
    await page.getByRole('button', { name: '选好了' }).click()
    expect(await quantities(app, 'take_select_goods')).toEqual([['营养土', '箱', 3.5]])
  }
  await pickFor(app, 1, 'take_select_goods', '', { warehouse_id })
  await page.getByRole('checkbox', { name: '营养土' }).click()
  await page.getByRole('button', { name: '增加' }).click()
  await countOneMoreBox('加入购物车')
  await app.store('take_select_goods', '')
  await app.open('erpGoodsInfoBarcode', { comeType: 1, bar_code: '691', warehouse_id })
  await countOneMoreBox('取 消')
})

test('all trade settings are saved, also from a page that shows only some of them', async ({ app, page }) => {
  await app.open('erpSetManage', { isProject: 1 })
  await expect(page.getByText('开单模式')).toBeHidden()
  await page.getByRole('radiogroup', { name: '成本利润核算是否含税' }).getByText('不含税').click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveCompanyInfo')[0]).toMatchObject({
    order_mode: '1',
    profit_include_tax: '2',
    project_include_inoutbound: '0',
  })

  await app.store('UserInfo', await app.signIn('clerk'))
  await app.open('erpSetManage')
  await expect(page.getByText('只有管理员可以修改这些设置。')).toBeVisible()
  await expect(page.getByRole('radio', { name: '简易模式' })).toBeDisabled()
})

test('marks a quantity without a tick, and drops the initial quantity of the unit panel if it is closed', async ({
  app,
  page,
}) => {
  await addGoods(app, { 花盆: { stock: 2 }, 营养土: boxed })
  await pickFor(app, 5, 'sales_order_select_goods')
  const pot = page.locator('.goods', { hasText: '花盆' }).first()
  await pot.getByRole('button', { name: '增加' }).click()
  await expect(pot).toHaveAttribute('data-lacks', 'tick')
  await page.getByRole('button', { name: '选好了' }).click()
  await expect(app.toast).toHaveText('商品数量不能为空')

  await page.getByRole('checkbox', { name: '营养土' }).click()
  await page.getByRole('button', { name: '取 消' }).click()
  await expect(page.getByText('总数合计: 0')).toBeVisible()
  await page.locator('.goods', { hasText: '营养土' }).getByRole('button', { name: '增加' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '增加' }).click()
  await page.getByRole('button', { name: '取 消' }).click()
  await expect(page.getByText('总数合计: 1')).toBeVisible()
})

test('a production form selects a single product, whatever its stock', async ({ app, page }) => {
  await addGoods(app, { 花盆: { stock: 2 }, 花架: {} })
  await app.open('mrpTaskSelectGoods', { comeType: 30, warehouse_id: 0 })
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await page.getByRole('checkbox', { name: '花架' }).click()
  await expect(page.getByRole('checkbox', { checked: true })).toHaveCount(1)
  await page.getByRole('button', { name: '已选1件' }).click()
  await expect(page.getByRole('dialog').getByRole('checkbox')).toHaveText(/花架.*单位: 个/)
})
