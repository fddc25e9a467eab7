import { type App, button, enter, expect, expectChecks, test, typeAmount } from '../app'
import { addGoods } from '../products/goods'
import { firstRequiredInputs, findCounterpartyId } from '../sales/documents'

const ask = (app: App, action: string, fields: object = {}) =>
  app.ask('ContractInvoiceService', action, { ...fields })

/** Creates a contract for ten flower pots at 100 yuan each. */
async function sign(app: App, contract_type: 1 | 2 = 1, more: object = {}) {
  const { ids } = await addGoods(app, { 花盆: { stock: 40 }, 营养土: { stock: 30 } })
  const payee_id = await findCounterpartyId(app, '晨光文具店')
  const line = { unit: '个', sale_price: 100 }
  const { id } = await ask(app, 'SaveContract', {
    contract_type,
    status: 1,
    payee_id,
    date: '2026-03-10',
    product_data: [
      { ...line, product_id: ids.花盆, quantity: 10 },
      { ...line, product_id: ids.营养土, quantity: 2 },
    ],
    ...more,
  })
  const info = async () => (await ask(app, 'GetContractInfo', { contractId: id })).ContactInfo
  return { id: id as number, payee_id, info }
}

test('a contract is created, delivered in parts and paid, and its page shows the remaining amounts', async ({
  app,
  page,
}) => {
  await addGoods(app, { 花盆: { stock: 40, sale_price: 100, sale_tax_rate: 13 } })
  await enter(app, 'agreementManage')
  await button(page, '销售合同').click()
  await button(page, '新增销售合同').click()
  await expectChecks(app, page, '保存并提交', firstRequiredInputs(app, '添加销售合同产品'))
  await button(page, /^1\. 花盆/).click()
  await page.getByLabel('数量', { exact: true }).fill('10')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await button(page, '保存并提交').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip(1000)

  await expect(app.top).toContainText('合同总额 :1,130.00')
  await page.getByText('合同编号 : HT260318-0001').click()
  await button(page, '交付').click()
  await expect(app.top).toContainText('剩余销售合同产品列表')
  await button(page, '一键置零').click()
  await button(page, '交付').click()
  await expect(app.toast).toHaveText('交付数量不能为0')
  await button(page, /^1\. 花盆/).click()
  await page.getByLabel('数量', { exact: true }).fill('4')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await button(page, '交付').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(app.top).toContainText('交付中')
  await expect(app.top).toContainText('出货金额: 452.00元')

  await button(page, '财务处理').click()
  await typeAmount(page, '本次实收', '500')
  await page.getByLabel('应收金额').fill('700')
  await expect(page.getByLabel('应收金额')).toHaveValue('630')
  await expect(app.top).toContainText('未执行金额 :0.00')
  await page.getByLabel('应收金额').fill('30')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('请选择经手人')
  await button(page, /^经手人/).click()
  await app.top.getByText('公司').click()
  await page.getByRole('switch', { name: '手续费' }).click()
  await page.getByLabel('手续费金额').fill('501')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('输入金额不能小于手续费')
  await page.getByLabel('手续费金额').fill('2')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  await app.skip()
  await expect(app.top).toContainText('未执行金额600.00')
  await expect(app.top).toContainText('应收余额: 30.00元')
})

test('a contract is delivered by its approved terms while a change of it awaits approval', async ({
  app,
  page,
}) => {
  const { userId } = await app.session()
  const rules = { is_one_approve: 1, audit_mode: 1, audit_user_list: [{ user_id: userId, user_name: '' }] }
  const audit_setting_list = [{ workflow_type: 3001, ...rules }]
  await app.ask('UserService', 'SaveAuditSettingWithDeptProject', { audit_setting_list })
  await app.ask('UserService', 'SaveCompanyInfo', { contract_audited_edit: 1 })
  const { id: contractId } = await sign(app)
  await ask(app, 'AuditContract', { contractId, auditType: 1 })

  await app.open('agreementDetail', { contractId, contract_type: 1 })
  await button(page, '编辑').click()
  await button(page, /^1\. 花盆/).click()
  await page.getByLabel('数量', { exact: true }).fill('30')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await button(page, '保存并提交').click()
  await app.skip()
  await expect(app.top).toContainText('待审核')
  await button(page, '交付').click()
  await expect(app.top).toContainText('100 * 10')
  await button(page, '交付').click()
  await app.skip()
  await expect(app.top).toContainText('交付完成')
  await button(page, '通过').click()
  await app.top.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作成功')
  expect((await ask(app, 'GetContractInfo', { contractId })).ContactInfo.deliver_status_cn).toBe('交付中')
})

test('a stored contract keeps its lines and its entered amount, and a draft needs no approval', async ({
  app,
  page,
}) => {
  const { id, info } = await sign(app, 2, { status: 0, contract_amount_type: 2, total_amount: 900 })
  const [pots] = (await info()).product_list
  await enter(app, 'editorPurchaseAgreement', { contractId: id, contract_type: 2, is_deliver: 0 })
  await expect(page.getByLabel('总金额')).toHaveValue('900.00')
  await page.getByLabel('总金额').fill('')
  await button(page, '保存草稿').click()
  await expect(app.toast).toHaveText('请输入合同金额')
  await page.getByLabel('总金额').fill('880')
  await button(page, /^2\. 营养土/).click()
  await button(page, '删除').click()
  await button(page, '保存草稿').click()
  await expect(app.toast).toHaveText('保存成功')
  const [sent] = app.sent('SaveContract')
  expect(sent).toMatchObject({ contractId: `${id}`, status: '0', contract_type: '2', total_amount: '880' })
  expect(JSON.parse(sent!.product_data!)).toMatchObject([{ id: pots.id, sale_price: 100, bill_id: 0 }])
  expect(await info()).toMatchObject({ total_amount: '880.00', deliver_status: 1, status_cn: '草稿' })
})

test('a purchase contract moves goods into stock, and petty cash of its employee can pay it', async ({
  app,
  page,
}) => {
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 1 })
  const { id, info } = await sign(app, 2, { employee_id: EmployeeList[0].id, discount_amount: 50 })
  app.answer('GetLoanList', { LoanList: [], total_torepaid_amount: '80.00' })
  app.answer('GetPreReceivePayBalance', { Balance: '0.00' })
  await enter(app, 'agreementDetail', { contractId: id, contract_type: 2 })
  await button(page, '交付').click()
  await button(page, '一键置零').click()
  await expect(page.getByLabel('折扣金额')).toHaveValue('0')
  await button(page, '一键全选').click()
  await expect(page.getByLabel('折扣金额')).toHaveValue('50')
  await button(page, '交付').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(JSON.parse(app.sent('SavePurchase')[0]!.product_data!)).toMatchObject([
    { contract_product_id: expect.any(Number), purchase_price: 100, quantity: 10, amount: 1000 },
    { quantity: 2 },
  ])
  await app.skip()
  await expect(app.top).toContainText('交付完成')
  await expect(button(page, '交付')).toHaveCount(0)
  expect((await info()).purchase_list).toHaveLength(1)

  await button(page, '财务处理').click()
  const [advance, pettyCash] = [0, 1].map((place) => page.getByLabel('抵扣金额').nth(place))
  await advance!.fill('5')
  await expect(advance!).toHaveValue('0')
  await pettyCash!.fill('100')
  await expect(pettyCash!).toHaveValue('80')
  // Several accounts together can pay only what the other amounts leave.
  const several = page.getByRole('switch', { name: '多账户收款' })
  await several.click()
  await app.top.getByLabel('金额').first().fill('9999')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText(`账户总额不能大于${Number((await info()).amount_balance) - 80}`)
  await page.goBack()
  await several.click()
  app.answer('ContractPayment', {})
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('ContractPayment')).toMatchObject([
    {
      contractId: `${id}`,
      pay_amount: '0',
      petty_cash_amount: '80',
      category_name: '采购进货',
      paytype_list: '[]',
    },
  ])
})

test('contracts can be filtered by status and searched', async ({ app, page }) => {
  const { id, payee_id } = await sign(app, 1, { status: 0, remark: '秋季' })
  await enter(app, 'agreementList', { contract_type: 1 })
  await button(page, '全部状态').click()
  await page.getByText('待交付', { exact: true }).click()
  await expect(app.top).toContainText('暂无数据')
  expect(app.sent('GetContractList').at(-1)).toMatchObject({ deliver_status: '2', contract_type: '1' })

  await button(page, '搜索').click()
  await page.getByPlaceholder('请输入合同关键词').fill('秋季')
  await button(page, /^合同状态/).click()
  await page.getByRole('button', { name: '意向合同' }).click()
  await button(page, '搜索合同').click()
  await expect(app.top).toContainText('未执行总额 :1200.00')
  const { order_status: _, ...sent } = app.sent('GetContractList').at(-1)!
  expect(sent).toMatchObject({ keyword: '秋季', deliver_status: '1' })
  expect(sent).not.toHaveProperty('payee_id')
  await page.getByText('晨光文具店').click()
  await expect(app.top).toHaveAttribute('data-page', 'agreementDetail')
  expect([id, payee_id].every((each) => each > 0)).toBe(true)
})

test('pages of orders and contracts accept replies of other services', async ({ app }) => {
  const line = {
    id: 1,
    product_id: 2,
    product_name: '花盆',
    spec: '',
    unit: '个',
    tax_rate: 13,
    price_include_tax: '11.3',
    quantity: '3.00',
    amount: 33.9,
    amount_include_tax: 33.9,
    remark: '',
  }
  const money = { id: 3, category_name: '货款', date: '2026-03-10', amount: '20.00' }
  const record = {
    id: 5,
    payee_id: 6,
    payee_name: '晨光文具店',
    date: '2026-03-10',
    total_amount: 33.9,
    amount: 0,
    amount_balance: 33.9,
    quantity: 3,
    status: 3,
    status_cn: '已审核',
    action_list: { payment: '1', edit: '1', commission: '1' },
    audit_in_order: 0,
    audithistory_list: [],
    unaudit_list: [],
    attach_list: [],
  }
  const order = { ...record, order_no: 'XS-1', order_status: 1, order_status_cn: '意向订单' }
  const debt = { ...money, payee_name: '晨光文具店', amount_balance: '20.00', remark: '' }
  app.answer('GetSalesInfo', {
    salesInfo: {
      ...order,
      product_list: [{ ...line, sale_price: 10, purchase_price: 4 }],
      income_list: [{ ...money, detail: '' }],
      prereceivable_list: [],
      receivable_list: [debt],
      contract_list: [],
      product_sn_flow: [],
    },
  })
  app.answer('GetPurchaseInfo', {
    purchaseInfo: { ...order, product_list: [{ ...line, purchase_price: 10 }], payable_list: [debt] },
  })
  app.answer('GetContractInfo', {
    ContactInfo: {
      ...record,
      contract_no: 'HT-1',
      deliver_status: 2,
      deliver_status_cn: '待交付',
      product_list: [{ ...line, sale_price: 10, purchase_price: 4 }],
      sale_list: [],
      income_list: [],
      receivable_list: [debt],
    },
  })
  app.answer('GetSalesProfitInfo', { SalesProfitInfo: { profit: '1.00', profit_include_tax: 1 } })
  const pages = [
    ['erpSalesOrderDetail', { id: 5, op_type: 1 }, '花盆'],
    ['editorSalesOrderFinance', { salesId: 5, op_type: 1 }, '输入实收金额，剩余未支付款项将自动记入应收款'],
    ['erpPurchaseOrderDetail', { id: 5, op_type: 1 }, '花盆'],
    ['agreementPayment', { contractId: 5 }, '应付金额'],
    ['erpSalesProfitsPurchaseCost', { salesId: 5, op_type: 1 }, '编辑'],
    ['erpSalesProfitsManage', { salesId: 5, op_type: 1 }, '利润明细'],
    // Without a type in its query, the page shows a purchase contract.
    ['agreementDetail', { contractId: 5 }, '单价(不含税):10'],
  ] as const
  for (const [name, query, text] of pages) {
    await enter(app, name, query)
    await expect(app.top).toContainText(text)
    await expect(app.top).not.toContainText(/undefined|NaN|null/)
  }
  await expect(app.top).toHaveAttribute('aria-label', '采购合同详情')
})
