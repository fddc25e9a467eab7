import { type App, button, expect, pickDay, test, typeAmount } from '../app'
import { enterMessageCode } from '../session/codes'

const code = '6901234500017'

/** Fills in the inputs of the top page, by their labels. */
async function fill({ top }: App, valuesByLabel: Record<string, string>) {
  for (const [label, text] of Object.entries(valuesByLabel))
    await top.getByLabel(label, { exact: true }).fill(text)
}
async function save(app: App, name = '保存') {
  await app.top.getByRole('button', { name, exact: true }).click()
  await expect(app.toast).toHaveText(/成功/)
  await app.skip()
}
test('a new company sells goods on its first day, and all figures are correct', async ({ app, page }) => {
  const number = '13900000001'
  await app.open('registerTel', {}, { as: null })
  await page.getByPlaceholder(/企业名称/).fill('禾木厨具')
  await page.getByPlaceholder(/手机号/).fill(number)
  await enterMessageCode(app, number)
  await page.getByPlaceholder(/密码/).fill('abc123')
  await page.getByText('我已阅读并同意').click()
  await save(app, '提交')

  await button(page, '支付账户').click()
  await button(page, '去设置').click()
  await app.top.getByText('现金').click()
  await button(page, '增加初始余额').click()
  await fill(app, { '增加余额:': '2000' })
  await save(app)

  await app.open('editorErpGoods', { productId: 0 })
  await fill(app, { 产品名称: '主厨刀', 条码: code, 销售价: '80', 采购价: '45', 初始库存单价: '44' })
  await fill(app, { 默认仓库: '10' })
  await button(page, /^产品分类/).click()
  await button(page, '选择默认分类').click()
  await button(page, /^单位/).click()
  await button(page, /^基本单位/).click()
  await button(page, '个').click()
  await button(page, '保存').click()
  await save(app)

  await app.open('editorSalesOrder', { salesId: 0, op_type: 1 })
  await button(page, /^来往单位/).click()
  await button(page, '新增来往单位').click()
  await fill(app, { 单位名称: '海风酒店' })
  await button(page, /^身份标签/).click()
  await page.getByText('客户', { exact: true }).click()
  await button(page, /^分类/).click()
  await page.getByText('普通', { exact: true }).click()
  await save(app)
  await page.getByText('海风酒店').click()
  await pickDay(page, '时间')
  await button(page, '扫一扫').click()
  await page.getByPlaceholder('输入或粘贴编码').fill(code)
  await button(page, '确定').click()
  await fill(app, { 出货数: '3' })
  await button(page, '选好了').click()
  await button(page, '下一步(财务处理)').click()
  await app.skip(1000)
  await typeAmount(page, '本次实收', '100')
  await save(app)

  // Closing the sale has also shipped the goods, without a separate step.
  await app.open('index')
  for (const figure of ['收入 100.00', '支出 0.00', '结余 100.00', '应收款 140.00'])
    await expect(app.top.getByRole('button', { name: figure }).first()).toBeVisible()
  await button(page, '支付账户').click()
  await expect(app.top.getByText('2,100.00')).toHaveCount(2)
  await app.open('erpGoodsStockBalance')
  await expect(app.top.getByText('库存: 7 个')).toBeVisible()
})
