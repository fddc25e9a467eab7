import { type App, expect, test } from '../app'
import { addGoods } from '../products/goods'

/** Creates a member of a shop in which the signed-in user works. */
async function serve(app: App) {
  const ask = (action: string, fields: object = {}) => app.ask('MemberService', action, fields as never)
  const { id: project_id } = await app.ask('ProjectService', 'SaveProject', {
    project_name: '翠湖店',
    is_shop: 1,
  })
  const { userId: id } = await app.session()
  await ask('SaveShopDefault', { id, project_id })
  const payee_name = '温悦'
  const { id: payee_id } = await ask('SaveMember', { customer_name: payee_name, mobile: '13700000009' })
  return { ask, project_id, query: { payee_id, payee_name, balance: '0.00' } }
}

test('a balance is recharged with an optional bonus, and the entry is deleted with its bill', async ({
  app,
  page,
}) => {
  const { query } = await serve(app)
  await app.open('memberRechargeBalance', query)
  const save = page.getByRole('button', { name: '保存' })
  await expect(page.getByRole('button', { name: '充值门店 翠湖店' })).toBeVisible()
  await save.click()
  await expect(app.toast).toHaveText('输入金额不能为0')
  await page.getByLabel('充值余额').fill('200')
  await page.getByRole('switch', { name: '赠送' }).click()
  await page.getByLabel('赠送金额').fill('30')
  await page.getByRole('switch', { name: '赠送' }).click()
  await save.click()
  await expect(app.toast).toHaveText('支付账户不能为空')
  await page.getByRole('button', { name: /^收款账户/ }).click()
  await page.getByRole('button', { name: '对公账号' }).click()
  await page.getByRole('button', { name: /^经 手 人/ }).click()
  await app.top.getByText('公司').first().click()
  await save.click()
  await expect(app.toast).toHaveText('充值成功')
  expect(app.sent('Recharge')[0]).toMatchObject({ amount: '200', give_amount: '0', flow_type: '1' })

  await app.open('memberRechargeManage')
  await page.getByRole('link', { name: /温悦.*充值余额: 200\.00/s }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  expect(app.sent('DeleteAccount')).toEqual([])
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
})

test('a package is created, sold, and can’t be used more often than it allows', async ({ app, page }) => {
  const { ask, query } = await serve(app)
  const stock = (action: string, fields: object = {}) => app.ask('StockService', action, fields as never)
  const { warehouse: warehouse_id } = await addGoods(app, { 画框: { sale_price: 30 } })

  await app.open('memberPackageManage')
  await page.getByRole('button', { name: '新增套餐' }).click()
  const save = page.getByRole('button', { name: '保存' })
  await save.click()
  await expect(app.toast).toHaveText('请填写产品名称')
  await page.getByLabel('套餐名称').fill('装裱卡')
  await page.getByLabel('套餐金额').fill('80')
  await page.getByRole('radio', { name: '指定天数' }).click()
  await page.getByLabel('天数').fill('30')
  await save.click()
  await expect(app.toast).toHaveText('请添加套餐项')
  await page.getByRole('button', { name: '添加套餐项目' }).click()
  await page.getByRole('checkbox', { name: '画框' }).click()
  await page.getByRole('button', { name: '选好了' }).click()
  await page.getByRole('button', { name: /画框.*次数: 1/s }).click()
  await page.getByRole('dialog').getByRole('button', { name: '增加' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await save.click()
  await expect(app.toast).toHaveText('成功')
  await app.skip()
  await page.getByRole('link', { name: /装裱卡.*包含项目 : 1.*使用期限 : 30天/s }).click()
  await expect(page.getByText('次数: 2')).toBeVisible()

  const { payee_id } = query
  const [{ id: product_id }] = (await ask('GetPackageProductList')).PackageProductList
  const product_data = [{ product_id, unit: '张', quantity: 1, sale_price: 80 }]
  const order = { op_type: 1, is_member_order: 1, payee_id, warehouse_id, date: '2026-03-18', product_data }
  await stock('SalesPayment', { salesId: (await stock('SaveSales', order)).id, amount: 0 })

  await app.open('memberPackagePayment', query)
  const submit = page.getByRole('button', { name: '提交' })
  await submit.click()
  await expect(app.toast).toHaveText('请选择套餐消费项目')
  const choose = async () => {
    await page.getByRole('button', { name: '选择消费套餐项目' }).click()
    await page.getByRole('checkbox', { name: '画框' }).click()
    await page.getByRole('button', { name: '选好了' }).click()
  }
  await choose()
  await choose()
  await expect(page.getByLabel('消费次数')).toHaveValue('2')
  await page.getByLabel('消费次数').fill('3')
  await submit.click()
  await expect(app.toast).toHaveText('画框不能大于剩余次数')
  await page.getByLabel('消费次数').fill('2')
  await submit.click()
  await expect(app.toast).toHaveText('成功')

  await app.open('memberMyPackageList', query)
  await expect(page.getByText('暂无数据')).toBeVisible()
  await app.open('memberConsumeRecords')
  await page.getByRole('tab', { name: '套餐消费' }).click()
  await expect(page.getByText('消费总次数: 2')).toBeVisible()
  await page.getByRole('link', { name: /温悦/ }).click()
  await expect(page.getByText('消费次数: 2')).toBeVisible()
})

test('the list of all members’ entries starts with the user’s shop, and also works without shops', async ({
  app,
  page,
}) => {
  const { ask, query, project_id } = await serve(app)
  const entry = { ...query, flow_type: 3, date: '2026-03-01' }
  await ask('SaveAccount', { ...entry, project_id, amount: 20 })
  await ask('SaveAccount', { ...entry, amount: 50 })
  await app.open('memberBalanceManage')
  await expect(page.getByText('20.00').first()).toBeVisible()
  expect(app.sent('GetAccountList').map((sent) => sent.project_id)).toEqual([String(project_id)])
  await page.getByRole('button', { name: '翠湖店' }).click()
  await page.getByRole('option', { name: '全部门店' }).click()
  await expect(page.getByText('70.00').first()).toBeVisible()

  // Entries without a shop are listed, too, even if there is only one shop.
  const { UserId: id } = await app.stored('UserInfo')
  await ask('SaveShopDefault', { id, project_id: 0 })
  await page.reload()
  await expect(page.getByText('70.00').first()).toBeVisible()

  app.refuse('SelectProject', '请稍后再试')
  await page.reload()
  await expect(page.getByText('70.00').first()).toBeVisible()
})
