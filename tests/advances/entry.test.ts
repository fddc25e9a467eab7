import { button, enter, expect, expectChecks, pickDay, test, today, typeAmount } from '../app'

test('enters an advance and uses it, and lists both records', async ({ app, page }) => {
  await enter(app, 'moreChargeAccount', { comeType: 3 })
  await button(page, '预收货款').click()
  await expect(app.top).toHaveAttribute('data-page', 'preReceivableAccount')
  await expect(button(page, /^支付账户 现金/)).toBeVisible()
  await expect(button(page, /^经 手 人 公司/)).toBeVisible()
  await expectChecks(app, page, '保存提交', [
    [
      '来往单位不能为空',
      async () => {
        await button(page, /^来往单位/).click()
        await app.top.getByText('云杉咖啡').click()
      },
    ],
    [
      '输入金额不能为0',
      async () => {
        await button(page, '计算器').click()
        for (const key of ['9', '0', '0', '保存']) await button(page, key).click()
      },
    ],
    ['提交账单时间不能为空', () => pickDay(page, '账单时间')],
  ])
  await button(page, '保存再记').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('SavePreReceivable')).toMatchObject([
    { add_type: 'pre_receive', amount: '900', date: today, payee_name: '云杉咖啡', paytype_name: '现金' },
  ])
  expect(app.sent('SavePreReceivable')[0]).not.toHaveProperty('charge_amount')
  await expect(button(page, /^支付账户 请选择/)).toBeVisible()
  await button(page, '计算器').click()
  await expect(page.getByLabel('算式')).toBeEmpty() // the next amount starts a new calculation
  await button(page, '收起计算器').click()
  await button(page, '返回').click()

  await button(page, '预收货款消费').click()
  await button(page, /^来往单位/).click()
  await app.top.getByText('南山小学').click()
  await expect(app.toast).toHaveText('剩余金额为0')
  await app.top.getByText('云杉咖啡').click()
  await expect(app.top.getByText('剩余可预收货款消费金额: ￥900.00')).toBeVisible()
  await expect(button(page, /^支付账户/)).toHaveCount(0)
  await typeAmount(page, '金额:', '950')
  await pickDay(page, '账单时间')
  await button(page, /^经 手 人/).click()
  await app.top.getByText('公司').click()
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('收入分类不能为空')
  await page.getByRole('radio', { name: '销售收入' }).click()
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('金额不能大于预收货款余额900.00')
  await typeAmount(page, '金额:', '250')
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('添加成功')
  for (const flag of ['advance_manage', 'advance_sync', 'sync_income_bill', 'sync_statistic_summary'])
    expect(await app.stored(flag)).toBe(1)

  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { sort_order: 1 })
  expect(IncomeList[0]).toMatchObject({ money: '250.00', payee_name: '云杉咖啡' })
  await app.open('advanceManage')
  await expect(app.top.getByRole('link')).toHaveText([/云杉咖啡\s*650\.00/])
})

test('enters a loan with interest and a handling charge, and edits it', async ({ app, page }) => {
  await enter(app, 'prePayableAccount', { add_type: 'lend' })
  await typeAmount(page, '金额:', '1000')
  await page.getByLabel('利息').fill('30')
  await button(page, /^来往单位/).click()
  await app.top.getByText('恒信纸业').click()
  await button(page, /^支付账户/).click()
  await app.top.getByText('现金').click()
  await pickDay(page, '账单时间')
  await button(page, /^经 手 人/).click()
  await app.top.getByText('公司').click()
  await page.getByRole('switch', { name: '手续费' }).click()
  await page.getByLabel('手续费金额').fill('3')
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('SavePrePayable')).toMatchObject([{ interest: '30', charge_amount: '3' }])

  const { PrePayableList } = await app.ask('FinanceService', 'GetPrePayableList')
  await app.open('prepayAllDetailList')
  await app.top.getByRole('link').click()
  await expect(app.top.getByText('手续费')).toBeVisible()
  await button(page, '编辑').click()
  await expect(page.getByLabel('金额:', { exact: true })).toHaveValue('1000.00')
  await expect(page.getByLabel('利息')).toHaveValue('30.00')
  await expect(button(page, '保存再记')).toHaveCount(0)
  await typeAmount(page, '金额:', '800')
  await page.getByRole('switch', { name: '手续费' }).click()
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('更新成功')
  await app.skip()
  await expect(app.top.getByRole('link')).toHaveText([/借出\s*￥800\.00/])
  const { PrePayableInfo } = await app.ask('FinanceService', 'GetPrePayableInfo', {
    prepayableId: PrePayableList[0].id,
  })
  expect(PrePayableInfo).toMatchObject({ amount: '800.00', charge_amount: '0.00', interest: '30.00' })
})

test('the menu opens the requested sections, and no forms without the right to them', async ({
  app,
  page,
}) => {
  await app.open('moreChargeAccount', { comeType: 2 }, { as: 'clerk' })
  const section = (name: string) => page.getByRole('button', { name })
  await expect(section('预付账户记账')).toHaveAttribute('aria-expanded', 'true')
  await expect(section('预收账户记账')).toHaveAttribute('aria-expanded', 'false')
  await section('预收账户记账').click()
  await section('债务处理').click()
  for (const [name, message] of [
    ['借入', '暂无添加预收账单权限'],
    ['借出', '暂无添加预付账单权限'],
    ['应收款对冲应付款', '暂无该权限'],
  ] as const) {
    await button(page, name).click()
    await expect(app.toast).toHaveText(message)
  }
  await section('债务处理').click()
  await expect(button(page, '应收款对冲应付款')).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'moreChargeAccount')
})

test('a deleted record can only be restored with its own button', async ({ app, page }) => {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList')
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const { id: prereceivableId } = await app.ask('FinanceService', 'SavePreReceivable', {
    add_type: 'receive_deposit',
    amount: 500,
    payee_id: CustomerList[0].id,
    paytype_id: CategoryList[0].category_id,
    date: today,
  })
  await enter(app, 'advanceDetail', { prereceivableId })
  await expect(button(page, '编辑')).toBeVisible()
  await app.ask('FinanceService', 'DeletePreReceivable', { prereceivableId })
  await button(page, '编辑').click()
  await expect(app.top.getByText('该数据已被删除')).toBeVisible()

  await enter(app, 'advanceDetail', { prereceivableId })
  await button(page, '重新添加').click()
  await button(page, /^经 手 人/).click()
  await app.top.getByText('公司').click()
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('更新成功')
})

test("an offset between advances can't be edited or restored in a form", async ({ app, page }) => {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList')
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const save = (action: string, fields = {}) =>
    app.ask('FinanceService', action, {
      amount: 50,
      payee_id: CustomerList[0].id,
      paytype_id: CategoryList[0].category_id,
      date: today,
      ...fields,
    })
  await save('SavePreReceivable', { add_type: 'pre_receive' })
  await save('SavePrePayable', { add_type: 'pre_pay' })
  const { id: prereceivableId } = await save('PreReceivable_HG_PrePayable')
  await enter(app, 'advanceDetail', { prereceivableId })
  await button(page, '删除').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除成功')
  await app.open('advanceDetail', { prereceivableId })
  await expect(app.top.getByText('预收款对冲预付款').first()).toBeVisible()
  await expect(button(page, '重新添加')).toBeHidden()
})
