import { expect, test } from '../app'

test('creates a charge rule, and sets and clears it as the default of an account', async ({ app, page }) => {
  const { PayTypeList } = await app.ask('FinanceService', 'GetPayTypeList')
  const { paytype_id, paytype_name } = PayTypeList[0]
  await app.open('payTypeHandlingCharge', { paytype_id, paytype_name })
  await page.getByRole('button', { name: '新增手续费' }).click()
  const rules = page.locator('[data-page=handlingChargeManage]')
  await rules.getByRole('button', { name: '新增手续费' }).click()

  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('手续费名称不能为空')
  await page.getByLabel('手续费名称').fill('扫码')
  await page.getByLabel('手续费率').fill('0.6')
  await page.getByRole('switch', { name: '高级设置' }).click()
  await page.getByLabel('单笔最高金额').fill('5')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SavePayTypeCharge')).toMatchObject([
    { charge_rate: '0.6', cumulative_amount: '', max_amount: '5', min_amount: '0', is_advance: '1' },
  ])
  await app.skip()
  await expect(page.getByRole('link', { name: /扫码/ })).toContainText('单笔最高: 5.00')
  await page.goBack()

  const choice = page.getByRole('button', { name: /^默认手续费/ })
  await choice.click()
  await page.getByRole('button', { name: '扫码' }).click()
  await expect(page.getByText('手续费 = 收款金额 x 0.006')).toBeVisible()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.open('payTypeHandlingCharge', { paytype_id, paytype_name })
  await expect(choice).toContainText('扫码')

  await page.getByRole('button', { name: '清除默认手续费' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SavePayTypeChargeSetting').at(-1)).toMatchObject({ charge_id: '0' })
})

test('a charge rule without edit permission shows no buttons', async ({ app, page }) => {
  const { PayTypeChargeList } = await app.ask('FinanceService', 'GetPayTypeChargeList')
  await app.open('editorHandlingCharge', { charge_id: PayTypeChargeList[0].id }, { as: 'clerk' })
  await expect(page.getByLabel('手续费名称')).toHaveValue('收款码')
  await expect(page.getByRole('button', { name: '保存' })).toBeHidden()
  await expect(page.getByRole('button', { name: '删除' })).toBeHidden()
})

test('a split payment charges each account by its rule and requires categories', async ({ app, page }) => {
  await app.open('payTypeIncomeBill', { max_money: 1500 })
  const card = page.getByRole('group', { name: '银行卡' })
  const amount = card.getByLabel('金额', { exact: true })
  const charge = card.getByLabel('手续费金额')
  await amount.fill('1000')
  await expect(charge).toHaveValue('6')
  await expect(page.getByText('手续费 : 6')).toBeVisible()

  await card.getByRole('switch', { name: '手续费' }).click()
  await expect(page.getByText('手续费 : 0')).toBeVisible()
  await card.getByRole('switch', { name: '手续费' }).click()
  await expect(charge).toHaveValue('0')
  await card.getByRole('button', { name: /^手续费类型/ }).click()
  await page.getByRole('button', { name: '收款码', exact: true }).click()
  await expect(charge).toHaveValue('3.8')

  // Closing the picker without a selection changes nothing. A selected category goes into the line that opened the picker.
  await card.getByRole('button', { name: /^分类/ }).click()
  await expect(app.top).toHaveAttribute('data-page', 'commonSelectClassify')
  await page.goBack()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('银行卡分类不能为空')
  await card.getByRole('button', { name: /^分类/ }).click()
  await page.getByRole('button', { name: '利息收入' }).click()
  await expect(card.getByRole('button', { name: '分类 利息收入' })).toBeVisible()

  await page.getByRole('group', { name: '现金' }).getByLabel('金额').fill('600')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('账户总额不能大于1500')
})
