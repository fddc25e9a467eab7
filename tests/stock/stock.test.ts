import type { Page } from '@playwright/test'
import { type App, expect, test } from '../app'
import { addGoods, boxed } from '../products/goods'
import { saveDocuments } from '../sales/documents'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const today = async (page: Page, label: string) => {
  await button(page, new RegExp(`^${label}`)).click()
  await button(page, '确认').click()
}
/** Finds a button in the bar at the bottom of the page. A panel that is closing may have one with the same name. */
const foot = ({ page }: App, name: string) =>
  page.locator('[id^=foot-]:visible').getByRole('button', { name, exact: true })
const save = async (app: App, name = '保存') => {
  await foot(app, name).click()
  await app.skip()
}
const stock = async (app: App, productId: number | undefined) =>
  (await app.ask('StockService', 'UpdateProductStockCount', { productId, warehouse_id: 0 })).stock_count

test('goods with serial numbers are received, shipped and traced', async ({ app, page }) => {
  const { ids } = await addGoods(app, { 冰箱: { is_serial_number: 1 }, 插座: { stock: 5 } })
  await app.open('erpOtherOrder', { op_type: 1 })
  await button(page, '新增其它入库').first().click()
  await expect(page.getByText('默认仓库')).toBeVisible()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('请选择来往单位')
  await button(page, /^来往单位/).click()
  await page.getByText('恒信纸业').first().click()
  await today(page, '时间')
  await button(page, /添加其它入库产品/).click()
  for (const name of ['冰箱', '插座']) {
    const goods = page.locator('.goods', { hasText: name }).first()
    await page.getByRole('checkbox', { name }).click()
    await goods.getByRole('button', { name: '增加' }).click()
    await goods.getByRole('button', { name: '增加' }).click()
  }
  await button(page, '选好了').click()
  await expect(page.getByText('其它入库产品列表 (2)')).toBeVisible()
  await save(app, '保存订单')
  await page.getByRole('link', { name: '恒信纸业' }).click()

  // Sockets have no serial numbers, so they move completely. Refrigerators move only with theirs.
  await button(page, '入库').click()
  await expect(page.getByText('本次入库: 0')).toBeVisible()
  await button(page, /选择序列号/).click()
  await button(page, '批量添加').click()
  await page.getByRole('textbox', { name: '序列号' }).fill('R1,,')
  await button(page, '确认').click()
  await button(page, '添加一行').click()
  await page.keyboard.type('R2\n')
  await expect(page.getByRole('textbox', { name: '5', exact: true })).toBeFocused()
  await button(page, '保存').click()
  await expect(page.getByText('本次入库: 2')).toHaveCount(2)
  await save(app)
  await expect(page.getByText('已成交')).toBeVisible()
  await expect(page.getByText('序列号: R2')).toBeVisible()
  expect([await stock(app, ids.冰箱), await stock(app, ids.插座)]).toEqual([2, 7])

  // One is shipped. No more serial numbers can be selected than the order needs.
  const { WarehouseList } = await app.ask('StockService', 'GetWarehouseList')
  const { CustomerList } = await app.ask('FinanceService', 'GetCustomerList', { pageSize: 1, pageIndex: 1 })
  const { id: boundId } = await app.ask('StockService', 'SaveOutbound', {
    warehouse_id: WarehouseList[0].id,
    payee_id: CustomerList[0].id,
    date: '2026-03-18',
    product_data: [{ product_id: ids.冰箱, unit: '个', quantity: 1 }],
  })
  await app.open('erpOtherOrderStockInOut', { boundId, op_type: 2 })
  await button(page, /选择序列号/).click()
  await page.getByRole('checkbox', { name: 'R1' }).click()
  await page.getByRole('checkbox', { name: 'R2' }).click()
  await expect(app.toast).toHaveText('最多可以选择1个序列号')
  await button(page, '选好了').click()
  await save(app)
  expect(await stock(app, ids.冰箱)).toBe(1)

  // Replaces the shipped serial number by the other one.
  await app.open('erpGoodsProductSNList', { productId: ids.冰箱! })
  const row = (serial: string) => page.locator('.list-item', { hasText: serial })
  await expect(row('R1').getByRole('button', { name: '删除' })).toBeHidden()
  await row('R1').getByRole('button', { name: '编辑' }).click()
  await button(page, '序列号 R1').click()
  await page.getByRole('checkbox', { name: 'R2' }).click()
  await button(page, '选好了').click()
  await save(app)
  await expect(row('R2')).toContainText('已使用')
  await expect(row('R1')).toContainText('未使用')
  await app.open('erpGoodsSNFlow')
  await expect(page.locator('.list-item').first()).toContainText('R2')
})

test('finds a scanned serial number that isn’t on the first page of the list', async ({ app, page }) => {
  const { ids, warehouse } = await addGoods(app, { 冰箱: { is_serial_number: 1 } })
  const { CustomerList } = await app.ask('FinanceService', 'GetCustomerList', { pageSize: 1, pageIndex: 1 })
  const order = (quantity: number) => ({
    warehouse_id: warehouse,
    payee_id: CustomerList[0].id,
    date: '2026-03-18',
    product_data: [{ product_id: ids.冰箱, unit: '个', quantity }],
  })
  const serials = Array.from({ length: 60 }, (_, index) => `S-${index + 100}`)
  const { id: inboundId } = await app.ask('StockService', 'SaveInbound', order(60))
  const { inboundInfo } = await app.ask('StockService', 'GetInboundInfo', { inboundId })
  const key = `stock_inout_sn_${inboundInfo.product_list[0].id}_${ids.冰箱}`
  await app.ask('StockService', 'StockInOut', { op_type: 5, data_id: inboundId, [key]: serials.join() })

  const { id: boundId } = await app.ask('StockService', 'SaveOutbound', order(2))
  await app.open('erpOtherOrderStockInOut', { boundId, op_type: 2 })
  await button(page, /选择序列号/).click()
  const scan = async (code: string) => {
    await button(page, '扫码添加').click()
    await page.getByLabel('编码').fill(code)
    await button(page, '确定').click()
  }
  await scan('S-159')
  await expect(app.toast).toHaveText('添加序列号成功')
  await scan('S-100')
  await page.getByRole('checkbox', { name: 'S-100' }).click()
  await scan('S-999')
  await expect(app.toast).toHaveText('暂未找到该序列号')
  await button(page, '选好了').click()
  await expect(page.getByText('本次出库: 2')).toBeVisible()
})

test('a stocktake compares what is counted with the stock of that moment, and corrects it when it is posted', async ({
  app,
  page,
}) => {
  const { ids, warehouse } = await addGoods(app, { 花盆: { stock: 10 }, 花铲: { stock: 5 } })
  const shop = await app.ask('StockService', 'SaveWarehouse', { warehouse_name: '门店', sort_id: 9 })
  const moveOneOfEach = () =>
    app.ask('StockService', 'SaveAllocation', {
      warehouse_id: warehouse,
      to_warehouse_id: shop.id,
      date: '2026-03-18',
      product_data: Object.values(ids).map((product_id) => ({ product_id, unit: '个', quantity: 1 })),
    })
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await app.open('erpGoodsStockTake')
  await button(page, '新增盘点').first().click()
  await today(page, '日期')
  await button(page, /添加盘点产品/).click()
  for (const name of ['花盆', '花铲']) await page.getByRole('checkbox', { name }).click()
  await expect(page.getByText('总数合计: 15')).toBeVisible()
  await moveOneOfEach()
  await button(page, '实盘数 5').click()
  await page.getByRole('dialog').getByRole('textbox').fill('4')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await button(page, '选好了').click()
  await expect(page.getByRole('button', { name: /^2\. 花铲/ })).toContainText('盈亏: 0')
  await page.getByRole('button', { name: /^1\. 花盆/ }).click()
  await expect(panel).toContainText('账面数: 9')
  await panel.getByRole('button', { name: '取消' }).click()
  // In a cellar with a bad connection, the user can go on counting.
  const reconnect = app.hold('UpdateProductStockCount')
  await page.getByRole('button', { name: /^1\. 花盆/ }).click()
  await panel.getByRole('button', { name: '取消' }).click()
  reconnect()
  await save(app)
  await moveOneOfEach()
  await page.getByRole('link', { name: '默认仓库' }).click()
  await button(page, '编辑').click()
  await page.getByRole('button', { name: /^1\. 花盆/ }).click()
  await panel.getByLabel('实盘数').fill('6.5')
  await panel.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText('盈亏: -1.5')).toBeVisible()
  await save(app)
  await expect(app.top.getByText('未过账')).toBeVisible()
  await button(page, '过账').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.top.getByText('已过账')).toBeVisible()
  expect(await stock(app, ids.花盆)).toBe(6.5 + 2)
  await expect(button(page, '编辑')).toBeHidden()
})

test('an unchanged quantity in a stocktake is no difference, in any unit and warehouse', async ({
  app,
  page,
}) => {
  await addGoods(app, { 花盆: { stock: 30, ...boxed } })
  await app.ask('StockService', 'SaveWarehouse', { warehouse_name: '门店', sort_id: 9 })
  await app.open('editorGoodsStockTake', { id: 0 })
  await today(page, '日期')
  const pick = async (unit: string) => {
    await button(page, /添加盘点产品/).click()
    await page.getByRole('checkbox', { name: '花盆' }).click()
    await page.locator('.goods', { hasText: '花盆' }).first().getByRole('button', { name: '增加' }).click()
    await page.getByRole('radio', { name: unit }).click()
    await button(page, '加入购物车').click()
    await button(page, '选好了').click()
  }
  const line = (index: number) => page.getByRole('button', { name: new RegExp(`^${index}\\. 花盆`) })
  await pick('箱')
  await expect(line(1)).toContainText('账面数: 2.5 实盘数: 2.5')
  await pick('箱')
  await expect(line(1)).toContainText('盈亏: 0')
  await pick('个')
  await expect(line(2)).toContainText('账面数: 0 实盘数: 0')
  await save(app)

  // The saved stocktake shows the same quantities when it is edited. The shop has no stock.
  await app.open('erpGoodsStockTake')
  await page.getByRole('link', { name: '默认仓库' }).click()
  await button(page, '编辑').click()
  await expect(line(1)).toContainText('账面数: 2.5 实盘数: 2.5')
  await line(2).click()
  await page.getByLabel('实盘数').fill('3')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await button(page, /^仓库/).click()
  await button(page, '门店').click()
  await expect(line(1)).toContainText('账面数: 0 实盘数: 0')
  await expect(line(2)).toContainText('盈亏: 3')
})

test('a transfer can’t exceed the stock, and appears in the stock movements', async ({ app, page }) => {
  await addGoods(app, { 花盆: { stock: 7.99998 } })
  await app.ask('StockService', 'SaveWarehouse', { warehouse_name: '门店', sort_id: 9 })
  await app.open('editorGoodsStockTransfer', { id: 0 })
  await today(page, '日期')
  await button(page, /添加调拨产品/).click()
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await button(page, '选好了').click()
  await page.getByRole('button', { name: /^1\. 花盆/ }).click()
  await page.getByLabel('调拨数').fill('9')
  await expect(page.getByLabel('调拨数')).toHaveValue('8')
  await page.getByRole('dialog').getByRole('button', { name: '增加' }).click()
  await expect(app.toast).toHaveText('调拨数量不能大于库存')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await page.getByRole('button', { name: /^1\. 花盆.*调拨数: 8/ }).click()
  await page.getByLabel('调拨数').fill('3')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await foot(app, '保存').click()
  await expect(app.toast).toHaveText('请选择调入仓库')
  await button(page, /^调入仓库/).click()
  await button(page, '门店').click()
  await save(app)

  await app.open('erpGoodsStockWater')
  await expect(page.getByText('入库: 3 个')).toBeVisible()
  await button(page, /^筛选/).click()
  await page.getByLabel('起始数量').fill('7')
  await button(page, '开始统计').click()
  await expect(page.locator('.list-item')).toHaveCount(1)
  expect(app.sent('GetStockInventory').at(-1)).toMatchObject({ start_count: '7', end_count: '' })
  await page.getByRole('link', { name: /花盆/ }).click()
  await expect(app.top).toHaveAttribute('aria-label', '产品详情')
})

test('a storekeeper ships open orders without seeing prices', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'sales')
  await app.ask('StockService', 'SalesPayment', { salesId: ids[0], amount: 0 })
  await app.restrictClerk({
    stock_sale_list: { show: 1, view: 1 },
    stock_outbound_list: { show: 1, edit: 1 },
  })

  await app.open('erpManage', {}, { as: 'clerk' })
  await button(page, '销售出货').click()
  await page.getByRole('link', { name: /晨光文具店.*待出库/s }).click()
  await expect(app.top).toContainText('静音键盘')
  await expect(app.top).not.toContainText('.00')
  await button(page, '出库').click()
  await expect(page.getByText('本次出库: 2')).toBeVisible()
  await save(app)
  await expect(app.top).toHaveAttribute('data-page', 'erpSalesOrderDetail')
  await expect(button(page, '出库')).toHaveCount(0)
  await page.goBack()
  await expect(page.getByRole('link', { name: /晨光文具店/ })).not.toContainText('待出库')
})
