import { type App, button, enter, expect, pickDay, test } from '../app'
import { addGoods } from '../products/goods'

const sent = (app: App, action: 'SavePurchase' | 'BatchPurchase', field: string) =>
  JSON.parse(app.sent(action).at(-1)![field]!) as Record<string, unknown>[]

async function pick(page: Parameters<typeof button>[0], name: string) {
  await page.getByRole('checkbox', { name }).click()
  await page.locator('.goods', { hasText: name }).first().getByRole('button', { name: '增加' }).click()
  await button(page, '选好了').click()
}

test('lines of the purchase list are added to a purchase without merging them with its other lines @remote', async ({
  app,
  page,
}) => {
  const { ids } = await addGoods(app, { 花盆: { purchase_price: 6 }, 营养土: { purchase_price: 4 } })
  const want = (product_id: number, quantity: number) => ({
    product_id,
    unit: '个',
    quantity,
    purchase_price: 5,
  })
  await app.ask('StockService', 'BatchSavePurchaseBill', {
    product_data: [want(ids.花盆!, 8), want(ids.花盆!, 2)],
  })
  await enter(app, 'editorPurchaseOrder', { purchaseId: 0, op_type: 1 })
  await button(page, '添加产品').click()
  await pick(page, '花盆')

  // The page that adds to the purchase list has its own lines.
  await button(page, '采购清单').click()
  await button(page, '新增采购清单').click()
  await expect(page.getByText('采购清单列表', { exact: true })).toBeVisible()
  await button(page, '提交').click()
  await expect(app.toast).toHaveText('请添加产品')
  await button(page, '添加采购清单产品').click()
  await pick(page, '营养土')
  await button(page, '提交').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()

  await page.getByRole('checkbox', { name: '营养土' }).click()
  await page.getByRole('checkbox', { name: '花盆' }).last().click()
  await button(page, '已选2件').click()
  await button(page, /清空/).click()
  // With animations, the dialog is still fading out when the user goes back.
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await button(page, '确定').click()
  await page.goBack()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.getByRole('checkbox', { name: '花盆' }).last().click()
  await expect(page.getByText('总数合计: 8')).toBeVisible()
  await button(page, '选好了').click()
  await expect(page.getByText('采购进货产品列表 (2)')).toBeVisible()

  await button(page, /^来往单位/).click()
  await page.getByText('晨光文具店').click()
  await pickDay(page, '时间')
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  const { PurchaseBillList } = await app.ask('StockService', 'GetPurchaseBillList', { status: 2 })
  expect(PurchaseBillList).toMatchObject([{ product_name: '花盆', quantity: 8 }])
  expect(sent(app, 'SavePurchase', 'product_data')).toMatchObject([
    { quantity: 1, purchase_price: '6', bill_id: 0 },
    { quantity: 8, purchase_price: 5, bill_id: PurchaseBillList[0].id, id: 0 },
  ])
})

test('each line of a batch has a supplier, and one purchase per supplier is created', async ({
  app,
  page,
}) => {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList')
  const [first, second] = CustomerList
  await addGoods(app, { 花盆: { purchase_price: 6, payee_id: first.id }, 营养土: { purchase_price: 4 } })
  await enter(app, 'editorPurchaseOrderBatch', { purchaseId: 0, op_type: 1 })
  await pickDay(page, '时间')
  await button(page, '添加产品').click()
  await page.getByRole('checkbox', { name: '花盆' }).click()
  await page.locator('.goods', { hasText: '花盆' }).getByRole('button', { name: '增加' }).click()
  await pick(page, '营养土')
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('默认供应商不能为空')

  await button(page, /^2\. 营养土/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await panel.getByRole('button', { name: /^来往单位/ }).click()
  await page.getByText(second.customer_name).click()
  await panel.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText(`默认供应商: ${second.customer_name}`)).toBeVisible()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(sent(app, 'BatchPurchase', 'payee_summary_list')).toEqual([
    { payee_id: first.id, quantity: 1, amount: 6 },
    { payee_id: second.id, quantity: 1, amount: 4 },
  ])
  const { PurchaseList } = await app.ask('StockService', 'GetPurchaseList', { op_type: 1 })
  expect(PurchaseList.map((each: Record<string, unknown>) => each.payee_name)).toEqual([
    second.customer_name,
    first.customer_name,
  ])
})

test('a line of the purchase list can be changed and deleted until it is bought', async ({ app, page }) => {
  const { ids } = await addGoods(app, { 花盆: {} })
  const { id } = await app.ask('StockService', 'BatchSavePurchaseBill', {
    product_data: [{ product_id: ids.花盆, unit: '个', quantity: 8, purchase_price: 5 }],
  })
  await enter(app, 'erpPurchaseCar')
  await page.getByText('花盆').click()
  await page.getByLabel('采购数量').fill('3')
  await page.getByLabel('采购价').fill('2.5')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SavePurchaseBill')[0]).toMatchObject({ bill_id: `${id}`, quantity: '3', amount: '7.5' })
  await app.skip()
  await page.getByText('采购数量:3').click()
  await button(page, '删除').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(page.getByText('暂无数据')).toBeVisible()
})
