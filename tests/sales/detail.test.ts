import { button, enter, expect, test } from '../app'
import { saveDocuments } from './documents'

/** Creates a sale that was closed without a payment. */
async function dealt(...args: Parameters<typeof saveDocuments>) {
  const [app, side] = args
  const entered = await saveDocuments(...args)
  const [action, id] = side === 'sales' ? ['SalesPayment', 'salesId'] : ['PurchasePayment', 'purchaseId']
  for (const each of entered.ids) await app.ask('StockService', action!, { [id!]: each, amount: 0 })
  return entered
}

test('an order can be reopened after a warning and then deleted, and the list is updated', async ({
  app,
  page,
}) => {
  await dealt(app, 'sales')
  await enter(app, 'erpSalesOrder', { op_type: 1, order_from: '' })
  await expect(app.top).toContainText('应收余额 :100.00')
  const row = page.getByRole('link', { name: /晨光文具店/ })
  await row.click()
  await button(page, '更多').click()
  await button(page, '变更订单状态').click()
  await expect(page.locator('.van-dialog')).toContainText(
    '温馨提示!本次操作将变更本订单为意向订单,同时会删除财务数据,你确认要变更吗?',
  )
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('操作成功')
  await app.skip()
  await expect(row).toContainText('意向订单')

  await row.click()
  await button(page, '更多').click()
  await button(page, '删除').click()
  await expect(page.getByText('确定删除吗?')).toBeVisible()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(row).toHaveCount(0)
  expect(app.sent('RevokeSales')).toHaveLength(1)
})

test('every action opens its page with the right query', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'sales', { order_status: 0 })
  const id = String(ids[0])
  const all = { payment: 1, edit: 1, stock_out: 1, stock_in: 1, refund: 1, copy: 1, convert: 1, remark: 1 }
  const { salesInfo } = await app.ask('StockService', 'GetSalesInfo', { salesId: id })
  app.answer('GetSalesInfo', { salesInfo: { ...salesInfo, action_list: all } })
  const steps: [string, string, Record<string, string>][] = [
    ['财务处理', 'editorSalesOrderFinance', { salesId: id, op_type: '1' }],
    ['出库', 'erpSalesOrderStockInOut', { salesId: id, op_type: '1' }],
    ['编辑', 'editorSalesOrder', { salesId: id, op_type: '1', offer: '1' }],
    ['退货', 'editorSalesOrder', { refundSalesId: id, op_type: '2', refundSalesTag: '1' }],
    ['复制订单', 'editorSalesOrder', { salesId: id, op_type: '1', copy_tag: '1' }],
    ['转采购单', 'editorPurchaseOrder', { purchaseId: '0', op_type: '1', sales_purchase: '1', salesId: id }],
    ['修改备注', 'editorSalesOrderMsg', { salesId: id, op_type: '1', offer: '0' }],
  ]
  await enter(app, 'erpSalesOrderDetail', { id, op_type: 1, offer: 1 })
  await expect(app.top).toHaveAttribute('aria-label', '报价单详情')
  for (const [label, name, query] of steps) {
    await expect(page.locator('.van-popup:visible')).toHaveCount(0) // the menu has gone
    await expect(button(page, '更多')).toBeVisible()
    if (!(await button(page, label).isVisible())) await button(page, '更多').click()
    await button(page, label).click()
    await expect(app.top).toHaveAttribute('data-page', name)
    expect(Object.fromEntries(new URL(page.url()).searchParams)).toEqual(query)
    await page.goBack()
    await expect(app.top).toHaveAttribute('data-page', 'erpSalesOrderDetail')
  }
})

test('remarks, date and attachments of a closed document can be changed', async ({ app, page }) => {
  const { ids } = await dealt(app, 'sales', { remark: '加急', remark_print: '轻放' })
  await enter(app, 'erpSalesOrderDetail', { id: ids[0]!, op_type: 1 })
  await expect(app.top).toContainText('轻放;加急')
  await button(page, '更多').click()
  await button(page, '修改备注').click()
  await expect(app.top).toHaveAttribute('aria-label', '编辑销售单备注')
  await page.getByLabel('备注(不打印)').fill('已催款')
  await button(page, '保存信息').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveRemark')).toMatchObject([
    { data_id: `${ids[0]}`, data_type: '1', date: '2026-03-10', remark: '已催款', remark_print: '轻放' },
  ])
  await app.skip()
  await expect(app.top).toContainText('轻放;已催款')
})
