import { type App, expect, test } from '../app'

const createShareholder = (app: App, category_name: string) =>
  app.ask('CategoryService', 'SaveCategory', { category_type: 'shareholder', category_name })

test('offers to add shareholders if there are none, and saves a complete form', async ({ app, page }) => {
  await app.open('investmentBill', { selectType: 0 })
  await page.getByRole('button', { name: '新增股东投资' }).click()
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await expect(app.top.getByRole('heading', { name: '股东管理' })).toBeVisible()
  await createShareholder(app, '沈嘉言')
  await page.reload()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(page.getByRole('tab', { name: '股东撤资' })).toBeVisible()
  const save = page.getByRole('button', { name: '保存股东投资' })
  await save.click()
  await expect(app.toast).toHaveText('输入金额不能为0')

  await page.getByLabel('金额').first().fill('2000')
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByRole('button', { name: /^股东 / }).click()
  await page.getByText('沈嘉言').last().click()
  await page.getByRole('button', { name: /^支付账户/ }).click()
  await page.getByText('对公账号').click()
  await page.getByRole('button', { name: /^账单时间/ }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await save.click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('SaveInvestment')[0]).toMatchObject({
    category_id: '1',
    category_name: '股东投资',
    money: '2000',
  })
  await app.skip()
  await app.top.getByRole('link', { name: /沈嘉言.*2000\.00/s }).click()
  await expect(page.getByText('支付账户').last()).toBeVisible()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')

  // A deleted record is only restored if the user asks for it.
  const { investmentId: id } = app.sent('DeleteInvestment')[0]!
  await app.open('addInvestment', { id: id! })
  await expect(page.getByText('该数据已被删除')).toBeVisible()
  await app.open('investmentBillDetail', { id: id!, bill_type: 0 })
  await page.getByRole('button', { name: '重新提交' }).click()
  await save.click()
  await expect(app.toast).toHaveText('更新成功')
})

test('the report shows investments by shareholder for the selected period', async ({ app, page }) => {
  await createShareholder(app, '沈嘉言')
  const first = async (category_type: string) =>
    (await app.ask('CategoryService', 'GetCategoryList', { category_type })).CategoryList[0].category_id
  const [sponsor_id, paytype_id] = [await first('shareholder'), await first('paytype')]
  const bill = { sponsor_id, paytype_id, money: 500, date: '2026-03-01' }
  await app.ask('InvestmentBonusService', 'SaveInvestment', bill)
  await app.open('investmentBonusStatistical')
  await expect(page.getByText('投资金额合计')).toBeVisible()
  app.refuse('GetInvestmentBonusStatistics', '请稍后再试')
  await page.getByRole('button', { name: '开始统计' }).click()
  await expect(app.toast).toHaveText('请稍后再试')
  await expect(page.getByText('沈嘉言').first()).toBeVisible()
})
