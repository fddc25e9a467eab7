import { type App, button, expect, test, today } from '../app'
import { addGoods, boxed } from './goods'

test('a new product gets a category, units, prices and opening stock', async ({ app, page }) => {
  await app.open('erpGoodsManage', { product_type: 1 })
  await expect(app.top).toHaveAttribute('aria-label', '产品列表 (0)')
  await page.getByRole('button', { name: '新增' }).click()
  const save = app.top.locator('..').getByRole('button', { name: '保存', exact: true })
  await save.click()
  await expect(app.toast).toHaveText('请填写产品名称')
  await page.getByLabel('产品名称').fill('花盆')

  // Adds a category from the picker and selects it.
  await page.getByRole('button', { name: /^产品分类/ }).click()
  await page.getByRole('button', { name: '新增分类' }).click()
  await page.getByRole('button', { name: '添加一级分类' }).click()
  await page.getByLabel('一级分类名称').fill('花卉')
  await page.getByRole('button', { name: '在花卉下添加二级分类' }).click()
  await save.click()
  await expect(app.toast).toHaveText('二级分类名称不能为空')
  await page.getByLabel('二级分类名称').fill('盆栽')
  await save.click()
  await app.skip()
  await page.getByRole('button', { name: '展开花卉' }).click()
  await page.getByRole('button', { name: '选择盆栽' }).click()
  await expect(page.getByRole('button', { name: '产品分类 花卉->盆栽' })).toBeVisible()

  await page.getByRole('button', { name: /^单位/ }).click()
  await page.getByRole('switch', { name: '多单位' }).click()
  await expect(app.toast).toHaveText('请先选择基本单位')
  await page.getByRole('button', { name: /^基本单位/ }).click()
  await page.getByRole('button', { name: '个', exact: true }).click()
  await page.getByRole('switch', { name: '多单位' }).click()
  await page.getByLabel('副单位1').fill('50%箱')
  await page.getByLabel('换算倍数').fill('12')
  await save.click()
  await expect(page.getByRole('button', { name: '单位 个:50%箱' })).toBeVisible()

  await page.getByLabel('销售价').fill('19.9')
  await page.getByLabel('默认仓库').fill('8')
  await save.click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveProduct')).toHaveLength(1)
  expect(app.sent('SaveProduct')[0]).toMatchObject({
    category_name: '花卉->盆栽',
    sale_price: '19.9',
    vice_unit1: '50%箱',
    vice_unit_ratio1: '12',
    vice_unit2: '',
    payee_id: '0',
  })
  expect(app.sent('SaveProduct')[0]).not.toHaveProperty('productId')
  await app.skip()
  await expect(page.getByRole('link', { name: '花盆' })).toContainText('规格: 无')
  await page.getByRole('button', { name: '产品分类' }).click()
  await expect(page.getByRole('option', { name: '花卉' })).toBeVisible()
})

test('filters products by category, stock and keyword with one request each', async ({ app, page }) => {
  await addGoods(app, { 花架: {} })
  const category_list = [{ category_name: '花卉', child_data: [{ category_name: '盆栽' }] }]
  await app.ask('CategoryService', 'SaveMultiCategory', { category_type: 'producttype', category_list })
  const tree = await app.ask('CategoryService', 'GetMultiCategoryList', { category_type: 'producttype' })
  const [flowers] = tree.MultiCategoryList
  await addGoods(app, { 绿萝: { stock: 3, category_id: flowers.child_data[0].category_id } })
  await app.open('erpGoodsManage', { product_type: 1 })
  await page.getByRole('button', { name: '产品分类' }).click()
  await page.getByRole('option', { name: '花卉' }).click()
  await page.getByRole('option', { name: '全部', exact: true }).click()
  await expect(app.top).toHaveAttribute('aria-label', '产品列表 (1)')
  for (let time = 0; time < 2; time++) {
    await page.getByRole('button', { name: /库存.*商品/ }).click()
    await page.getByRole('option', { name: '库存为零商品' }).click()
    await expect(app.top).toHaveAttribute('aria-label', '产品列表 (0)')
  }
  await page.getByPlaceholder('请输入搜索关键词').fill('架')
  await page.getByPlaceholder('请输入搜索关键词').press('Enter')
  await expect.poll(() => app.sent('GetProductList')).toHaveLength(4)
  expect(app.sent('GetProductList').at(-1)).toMatchObject({
    category_id: String(flowers.category_id),
    stock_state: '3',
    keyword: '架',
  })
})

test('products are edited, withdrawn from sale, deleted and restored', async ({ app, page }) => {
  await addGoods(app, { 花盆: { stock: 8 } })
  await app.open('erpGoodsManage', { product_type: 1 })
  await page.getByRole('link', { name: '花盆' }).click()
  await expect(page.getByText('剩余库存: 8')).toBeVisible()
  await page.getByRole('button', { name: '编辑' }).click()
  await expect(page.getByRole('button', { name: '默认仓库' })).toBeHidden() // what lies there is no longer typed
  await page.getByLabel('销售价').fill('21')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await app.skip()
  await expect(page.getByText('21 (元)')).toBeVisible()
  const take = async (name: string) => {
    await page.getByRole('button', { name, exact: true }).click()
    await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
    await app.skip()
  }
  await take('下架')
  await expect(page.getByText('已下架')).toBeVisible()
  await take('删除')
  await expect(app.top).toHaveAttribute('aria-label', '产品列表 (0)')
  await page.getByRole('button', { name: '回收站' }).click()
  await page.getByRole('link', { name: '花盆' }).click()
  await expect(page.getByRole('button', { name: '编辑' })).toBeHidden()
  await take('恢复')
  await page.getByRole('button', { name: '返回' }).click()
  await expect(page.getByRole('link', { name: '花盆' })).toBeVisible()
})

test('switching on serial numbers later doesn’t change the stock', async ({ app, page }) => {
  const { ids } = await addGoods(app, { 冰箱: { stock: 8 } })
  await app.open('editorErpGoods', { productId: ids.冰箱! })
  const numbered = page.getByRole('switch', { name: '序列号管理' })
  await numbered.click()
  await expect(page.getByText('已有的库存保持不变')).toBeVisible()
  await numbered.click()
  await expect(page.getByText('已有的库存保持不变')).toBeHidden()
  await numbered.click()
  await page.getByRole('button', { name: '默认仓库 0' }).click()
  await page.getByRole('button', { name: '批量添加' }).click()
  await page.getByPlaceholder('序列号之间请用逗号隔开').fill('F1,F2')
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(page.getByRole('button', { name: '默认仓库 2' })).toBeVisible()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('成功')
  const { ProductInfo } = await app.ask('StockService', 'GetProductInfo', { productId: ids.冰箱 })
  expect(ProductInfo.warehouse_list).toMatchObject([{ stock_count_init: 8, stock_count: 8 }])
})

test('picked products are added to the parts of an assembled product, also after a reload', async ({
  app,
  page,
}) => {
  await addGoods(app, { 花盆: { stock: 5 }, 营养土: { stock: 9, ...boxed } })
  await app.open('editorErpGroupGoods')
  await page.getByRole('button', { name: '快速选择分类' }).click()
  await page.getByRole('dialog').getByRole('button').first().click()
  await expect(page.getByRole('button', { name: '产品分类 请选择产品分类' })).toBeHidden()
  await page.getByRole('button', { name: '添加产品' }).click()
  await page.getByRole('checkbox', { name: '花盆' }).click()

  // After a reload, the form below isn't loaded yet. It gets the picked products when it is.
  await page.reload()
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await page.getByRole('button', { name: '选好了' }).click()
  await expect(page.getByRole('button', { name: '1. 花盆' })).toContainText('1 个')
  await page.getByRole('button', { name: '添加产品' }).click()
  await page.getByRole('checkbox', { name: '营养土' }).click()
  await page.getByRole('button', { name: '加入购物车' }).click()
  await page.getByRole('button', { name: '选好了' }).click()
  await expect(page.getByText('组装产品列表 (2)')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  expect(await app.stored('group_goods_select_goods')).toBe('')
})

/** Adds an assembled product that consists of two flower pots, with five pots in stock. */
async function addSet(app: App) {
  const { ids } = await addGoods(app, { 花盆: { stock: 5 } })
  const { MultiCategoryList } = await app.ask('CategoryService', 'GetMultiCategoryList', {
    category_type: 'producttype',
    unclassified: 1,
  })
  const { id } = await app.ask('StockService', 'SaveProductAssemble', {
    product_name: '种花套装',
    category_id: MultiCategoryList[0].category_id,
    unit: '套',
    product_data: [{ product_id: ids.花盆, unit: '个', quantity: 2 }],
  })
  return id as number
}

test('changes and deletes single parts of an assembled product', async ({ app, page }) => {
  await app.open('editorErpGroupGoods', { productId: await addSet(app) })
  await page.getByRole('button', { name: '1. 花盆' }).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await panel.getByLabel('组装数量').fill('0')
  await panel.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('组装数量不能为0')
  await panel.getByLabel('组装数量').fill('1.5')
  await panel.getByRole('button', { name: '保存' }).click()
  await expect(page.getByRole('button', { name: '1. 花盆' })).toContainText('1.5 个')
  await expect(panel).toBeHidden()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('成功')
  expect(JSON.parse(app.sent('SaveProductAssemble')[0]!.product_data!)).toMatchObject([
    { product_name: '花盆', quantity: 1.5, amount: 15 },
  ])
})

test('assembles no more than the stock of the parts allows', async ({ app, page }) => {
  await addSet(app)
  await app.open('erpGoodsManage', { product_type: 2 })
  await page.getByRole('link', { name: '种花套装' }).click()
  await page.getByRole('button', { name: '更多' }).click()
  await page.getByRole('button', { name: '组装入库' }).click()
  await expect(page.getByText('可组装的最大数量: 2')).toBeVisible()
  const save = page.getByRole('button', { name: '保存' })
  await save.click()
  await expect(app.toast).toHaveText('请输入库存操作数量')
  await page.getByLabel('默认仓库').fill('3')
  await save.click()
  await expect(app.toast).toHaveText('默认仓库操作库存数量不能大于2')
  await page.getByLabel('默认仓库').fill('2')
  await save.click()
  await app.skip()
  await expect(page.getByText('剩余库存: 2')).toBeVisible()
})

test('units and warehouses are added, deactivated and merged', async ({ app, page }) => {
  await app.open('erpUnit')
  await page.getByRole('button', { name: '新增单位' }).click()
  const save = page.getByRole('button', { name: '保存' })
  await save.click()
  await expect(app.toast).toHaveText('名称不能为空')
  await page.getByLabel('名 称').fill('打')
  await page.getByRole('switch', { name: '允许小数' }).click()
  await save.click()
  await app.skip()
  await expect(page.getByRole('button', { name: '打 不允许' })).toBeVisible()

  const { ids, warehouse } = await addGoods(app, { 花盆: { stock: 5 } })
  await app.ask('StockService', 'SaveWarehouse', { warehouse_name: '门店', sort_id: 2 })
  await app.open('erpWarehouse')
  await page.getByRole('button', { name: '默认仓库' }).click()
  await page.getByRole('button', { name: '合并' }).click()
  await save.click()
  await expect(app.toast).toHaveText('请选择目标仓库')
  await page.getByRole('button', { name: '目标仓库' }).click()
  await page.getByRole('button', { name: '默认仓库', exact: true }).click()
  await save.click()
  await expect(app.toast).toHaveText('合并仓库不能一致')
  const merge = async () => {
    await page.getByRole('button', { name: '目标仓库' }).click()
    await page.getByRole('button', { name: '门店', exact: true }).click()
    await save.click()
  }
  // If another user has changed the warehouse meanwhile, it has to be reloaded before it can be merged.
  await app.ask('StockService', 'SaveWarehouse', { warehouseId: warehouse, warehouse_name: '总仓' })
  await merge()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(page.getByLabel('名 称')).toHaveValue('总仓')
  await page.getByRole('button', { name: '合并' }).click()
  await merge()
  await app.skip()
  // A form that is still open can't restore the deleted warehouse.
  await save.click()
  await expect(app.toast).toHaveText('数据不存在或已被删除')
  const { ProductInfo } = await app.ask('StockService', 'GetProductInfo', { productId: ids.花盆 })
  expect(ProductInfo.warehouse_list).toMatchObject([{ warehouse_name: '门店', stock_count: 5 }])
  expect(warehouse).toBeGreaterThan(0)
})

test('a price with recurring decimals is shortened, and a save doesn’t round it', async ({ app, page }) => {
  const box = { is_multi_unit: 1, vice_unit1: '盒', vice_unit_ratio1: 7 }
  const { ids, warehouse } = await addGoods(app, { 铅笔: box })
  const { CustomerList } = await app.ask('FinanceService', 'GetCustomerList')
  const line = { id: 0, product_id: ids.铅笔, unit: '盒', quantity: 1, purchase_price: 100 }
  const order = { warehouse_id: warehouse, payee_id: CustomerList[0].id, date: today, product_data: [line] }
  const { id: purchaseId } = await app.ask('StockService', 'SavePurchase', {
    ...order,
    op_type: 1,
    order_status: 1,
  })
  await app.ask('StockService', 'PurchasePayment', { purchaseId, op_type: 1, money: 0 })

  await app.open('erpGoodsDetail', { productId: ids.铅笔! })
  await expect(page.getByText('14.2857 (元)')).toBeVisible()
  await page.getByRole('button', { name: '编辑' }).click()
  await expect(page.getByRole('textbox', { name: '采购价' })).toHaveValue('14.2857')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveProduct')[0]!.purchase_price).toBe('14.28571429')
})

test('the book’s settings decide which product fields are shown and required', async ({ app, page }) => {
  await app.open('editorGoodsCustomData', { custom_type: 2 })
  const rate = page.locator('.van-cell-group__title', { hasText: '销售税率' }).locator('+ *')
  await rate.getByRole('switch', { name: '是否显示' }).click()
  await rate.getByRole('switch', { name: '是否必填' }).click()
  await page.getByRole('button', { name: '保 存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveBook')[0]).toMatchObject({
    book_name: '默认账本',
    is_product_sale_tax_rate_show: '1',
    is_product_sale_tax_rate_required: '1',
    is_project_show: '1',
  })
  // The next form uses the new settings, even if the home tab wasn't shown in between.
  await expect.poll(() => app.stored('customDataInfo')).toMatchObject({ is_product_sale_tax_rate_show: 1 })

  const { ids } = await addGoods(app, { 花盆: {} })
  await app.open('editorErpGoods', { productId: ids.花盆! })
  await expect(page.getByRole('textbox', { name: '销售税率' })).toBeVisible()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('销售税率不能为空')
})

test('reloading a product form shows changes by other users, including custom fields and opening stock', async ({
  app,
  page,
}) => {
  const { ids } = await addGoods(app, { 花盆: {} })
  const productId = ids.花盆!
  await app.ask('FinanceService', 'SaveAttribute', {
    channel_id: 8,
    field_title: '窑口',
    control_type: 'single-text',
  })
  const { AttributeList } = await app.ask('FinanceService', 'GetAttributeList', { keyword: '窑口' })
  const { WarehouseList } = await app.ask('StockService', 'GetWarehouseList', { status: 1 })
  const [{ id: warehouse, warehouse_name }] = WarehouseList

  await app.open('editorErpGoods', { productId })
  await page.getByLabel('窑口').fill('景德镇')
  await app.ask('StockService', 'SaveProduct', {
    productId,
    [`cf_${AttributeList[0].id}`]: '宜兴',
    [`warehouse_stock_${warehouse}`]: 7,
  })
  const save = page.getByRole('button', { name: '保存', exact: true })
  await save.click()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(page.getByLabel('窑口')).toHaveValue('宜兴')
  await expect(page.locator('.van-cell', { hasText: warehouse_name })).toContainText('7')
  await save.click()
  await expect(app.toast).toHaveText(/成功/)
})

test('hides the prices of further units from users who may not see prices, and keeps them', async ({
  app,
  page,
}) => {
  const { ids } = await addGoods(app, { 花盆: { ...boxed, vice_unit_purchase_price1: 60 } })
  await app.restrictClerk({ stock_product_list: { show: 1, view: 1, edit: 1, viewsaleprice: 1 } })
  await app.open('editorErpGoods', { productId: ids.花盆! }, { as: 'clerk' })
  await button(page, /^单位/).click()
  await expect(page.getByPlaceholder('输入副单位销售价')).toHaveValue('100')
  await expect(page.getByPlaceholder('输入副单位采购价')).toHaveCount(0)
  await button(page, '保存').click()
  await expect(app.top).toHaveAttribute('data-page', 'editorErpGoods')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveProduct')).toMatchObject([{ vice_unit_purchase_price1: '60' }])
})
