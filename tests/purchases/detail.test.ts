import { button, enter, expect, test } from '../app'
import { saveDocuments } from '../sales/documents'

test('a purchase shows its price changes, and its quotation can be sent', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'purchase')
  const { purchaseInfo } = await app.ask('StockService', 'GetPurchaseInfo', { purchaseId: ids[0] })
  const [line] = purchaseInfo.product_list
  await app.ask('StockService', 'SavePurchase', {
    purchaseId: ids[0],
    product_data: [{ ...line, purchase_price: 52.5 }],
  })
  await enter(app, 'erpPurchaseOrderDetail', { id: ids[0]!, op_type: 1 })
  await button(page, '更多').click()
  await button(page, '发送报价单').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('发送报价单成功')
  await button(page, '更多').click()
  await button(page, '报价修改记录').click()
  await expect(app.top).toHaveAttribute('aria-label', '采购进货报价修改详情')
  await expect(app.top).toContainText('原价: 50现价: 52.5')
  await expect(app.top).toContainText('增幅: + 2.5')
})
