import type { Page } from '@playwright/test'
import { type App, expect, test } from '../app'

const save = (page: Page) => page.getByRole('button', { name: '保存提交' }).click()
const fillAmount = async (page: Page, label: string, text: string) => {
  await page.getByLabel(label).fill(text)
  await page.getByRole('button', { name: '完成' }).click()
}
async function fillAccountDateHandler(page: Page) {
  await page.getByRole('button', { name: /^支付账户/ }).click()
  await page.getByText('对公账号').click()
  await page.getByRole('button', { name: /^日期/ }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('button', { name: /^经 手 人/ }).click()
  await page.getByRole('button', { name: /公司/ }).click()
}
/** Saves a payment of petty cash to an employee. */
async function payOutPettyCash(app: App, money: number) {
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { keyword: '江晚' })
  const first = async (category_type: string): Promise<number> =>
    (await app.ask('CategoryService', 'GetCategoryList', { category_type })).CategoryList[0].category_id
  await app.ask('FinanceService', 'SaveLoan', {
    loan_type: 2,
    op_type: 1,
    money,
    employee_id: EmployeeList[0].id,
    paytype_id: await first('paytype'),
    sponsor_id: await first('sponsor'),
    date: '2026-03-17',
  })
}

test('petty cash is paid out, and the form is cleared for the next record', async ({ app, page }) => {
  await app.open('workerLoanManage', { come_loan_type: 2 })
  await page.getByRole('button', { name: '取用备用金' }).click()
  await page.getByRole('button', { name: '计算器' }).click()
  for (const name of ['5', '0', '0', '保存']) await page.getByRole('button', { name, exact: true }).click()
  await page.getByRole('button', { name: /^员工/ }).click()
  await page.getByRole('link', { name: /江晚/ }).click()
  await fillAccountDateHandler(page)
  await page.getByRole('button', { name: '保存再记' }).click()
  await expect(app.toast).toHaveText('操作成功')
  await expect(page.getByRole('button', { name: '员工 请选择员工' })).toBeVisible()
  await page.getByRole('button', { name: '计算器' }).click()
  await expect(page.getByLabel('算式')).toBeEmpty() // the calculator is cleared for the next amount
  await page.getByRole('button', { name: '收起计算器' }).click()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(app.top.getByRole('link').first()).toHaveText(/江晚.*500\.00/s)
})

test('an employee can’t pay back more than his balance', async ({ app, page }) => {
  await payOutPettyCash(app, 500)
  await app.open('workerLoanManage', { come_loan_type: 2 })
  const row = app.top.getByRole('link').first()
  await row.click()
  await page.getByRole('button', { name: '归还备用金' }).click()
  await expect(page.getByText('备用金余额: 500.00')).toBeVisible()
  await fillAmount(page, '归还金额', '600')
  await fillAccountDateHandler(page)
  await save(page)
  await expect(app.toast).toHaveText('备用金余额不足,该员工当前余额为500.00元')
  await fillAmount(page, '归还金额', '200')
  await save(page)
  await expect(app.toast).toHaveText('操作成功')
  await app.skip()
  await expect(row).toHaveText(/归还备用金.*200\.00/s)
  await page.getByRole('button', { name: '返回' }).click()
  await expect(row).toHaveText(/300\.00/)
})

test('an edited payout stays a payout', async ({ app, page }) => {
  await payOutPettyCash(app, 500)
  await app.open('workerAllLoanList', { come_loan_type: 2 })
  await app.top.getByRole('link').click()
  await page.getByRole('button', { name: '编辑' }).click()
  await expect(page.getByRole('heading', { name: '编辑取用备用金' })).toBeVisible()
  await fillAmount(page, '取用金额', '800')
  await save(page)
  await app.skip()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(app.top).toContainText(/待归还总额 ?: ?800\.00/)
})

test('a fund request becomes a loan, and has no actions after its deletion', async ({ app, page }) => {
  const apply = { id: 5, money: '300.00', employee_id: 9, employee_name: '韩冬', detail: '搬家' }
  const action_list = { audit: '0', delete: '1', transfer: '1' }
  app.answer('GetFundApplyInfo', { FundApplyInfo: { ...apply, action_list, loan_id: 0 } })
  await app.open('auditWorkerLoanDetail', { id: 5, come_loan_type: 1 })
  await page.getByRole('button', { name: '转为借款' }).click()
  await expect(page.getByLabel('借款金额')).toHaveValue('300.00')
  // No other employee can get the money.
  await expect(page.getByLabel('员工 韩冬')).toBeVisible()
  await expect(page.getByRole('button', { name: /^员工/ })).toBeHidden()
  await expect(page.getByRole('button', { name: '保存再记' })).toBeHidden()
  await page.getByRole('button', { name: '返回' }).click()

  app.answer('DeleteFundApply', {})
  await page.getByRole('button', { name: '删除' }).click()
  app.refuse('GetFundApplyInfo', '数据不存在或已被删除')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('该申请已删除')).toBeVisible()
  await expect(page.getByRole('button', { name: '转为借款' })).toBeHidden()
})
