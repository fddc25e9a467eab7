import type { Page } from '@playwright/test'
import { type App, button, enter, expect, expectChecks, pickDay, test } from '../app'
import { createDebt } from '../receivables/debts'

const pickRecord = async (app: App, page: Page, row: string, name: string) => {
  await button(page, new RegExp(`^${row}`)).click()
  await app.top.getByText(name, { exact: true }).click()
}

/** Creates an advance received from a counterparty, or paid to it. */
async function createAdvance(app: App, side: 'Receivable' | 'Payable', amount: number, payee_id: number) {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  await app.ask('FinanceService', `SavePre${side}`, {
    add_type: side === 'Payable' ? 'pre_pay' : 'pre_receive',
    amount,
    payee_id,
    paytype_id: CategoryList[0].category_id,
    date: '2026-03-05',
  })
}

test('offsets receivables against payables with equal totals', async ({ app, page }) => {
  const { payee_id } = await createDebt(app, 'Receivable', 500)
  await createDebt(app, 'Payable', 80)
  await enter(app, 'receivableBill')
  await button(page, '对冲应付款').click()
  await pickRecord(app, page, '来往单位', '晨光文具店')
  await expect(app.top.getByText('80 (元)')).toBeVisible()
  const boxes = app.top.getByLabel('本次核销', { exact: true })
  await boxes.first().fill('70')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('核销应收款预核销应付款金额不相等')
  await page.getByLabel('自动核销总额').fill('75')
  await page.getByRole('tab', { name: '核销应付款 (75)' }).click()
  await button(page, '保存').click()
  await expectChecks(app, page, '提交保存', [
    ['支付账户不能为空', () => pickRecord(app, page, '支付账户', '现金')],
    ['提交账单时间不能为空', () => pickDay(page, '账单时间')],
    ['经手人不能为空', () => pickRecord(app, page, '经 手 人', '公司')],
    ['收入分类不能为空', () => pickRecord(app, page, '收入分类', '收回应收款')],
    ['支出项目不能为空', () => pickRecord(app, page, '支出分类', '偿还应付款')],
  ])
  await button(page, '提交保存').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('Receivable_HG_Payable')).toMatchObject([
    { amount: '75', cancellation_amount: '75', cancellation_amount2: '75', payee_id: `${payee_id}` },
  ])
  const { PayableList } = await app.ask('FinanceService', 'GetPayableList')
  expect(PayableList).toMatchObject([{ amount_balance: '5.00' }])
})

test('offsets an advance against debts, or against an advance of the other side', async ({ app, page }) => {
  const { payee_id } = await createDebt(app, 'Receivable', 100)
  await createDebt(app, 'Receivable', 80)
  await createAdvance(app, 'Receivable', 150, payee_id)
  await createAdvance(app, 'Payable', 40, payee_id)
  await enter(app, 'debtAccount', { actionName: 'PreReceivable_HG_Receivable' })
  await pickRecord(app, page, '来往单位', '晨光文具店')
  await page.getByLabel('自动对冲核销总额').fill('200')
  const boxes = app.top.getByLabel('本次核销', { exact: true })
  await expect(boxes.last()).toHaveValue('50')
  await boxes.last().fill('60')
  await expect(boxes.last()).toHaveValue('50')
  await boxes.last().fill('20')
  await button(page, '保存').click()
  await expect(app.top.getByText('120', { exact: true })).toBeVisible()
  await pickDay(page, '账单时间')
  await pickRecord(app, page, '经 手 人', '公司')
  await pickRecord(app, page, '收入分类', '收回应收款')
  await button(page, '提交保存').click()
  await expect(app.toast).toHaveText('添加成功')

  await enter(app, 'debtAccount', { actionName: 'PreReceivable_HG_PrePayable' })
  await pickRecord(app, page, '来往单位', '晨光文具店')
  await expect(app.top.getByText('可对冲金额为: ￥30.00')).toBeVisible()
  await page.getByLabel('金额:').fill('31')
  await pickDay(page, '账单时间')
  await pickRecord(app, page, '经 手 人', '公司')
  await button(page, '提交保存').click()
  await expect(app.toast).toContainText('余额不足')
  await page.getByLabel('金额:').fill('30')
  await button(page, '提交保存').click()
  await expect(app.toast).toHaveText('添加成功')
})

test('offsets a credit against other debts, and revokes the offset', async ({ app, page }) => {
  const { id } = await createDebt(app, 'Payable', -150, { party: '恒信纸业' })
  await createDebt(app, 'Payable', 100, { party: '恒信纸业' })
  await createDebt(app, 'Payable', 90, { party: '恒信纸业' })
  await app.open('rapBillDetail', { id, billType: 1 })
  await button(page, '负数对冲').click()
  await page.getByLabel('自动对冲总额').fill('999')
  await expect(page.getByLabel('自动对冲总额')).toHaveValue('150')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('MinusHGCancellation')).toMatchObject([{ cancellation_amount: '100,50' }])
  await app.skip()
  await expect(app.top.getByText('本次对冲: 50.00元')).toBeVisible()
  await button(page, '撤销对冲').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('撤销成功')
  const { PayableInfo } = await app.ask('FinanceService', 'GetPayableInfo', { payableId: id })
  expect(PayableInfo.amount_balance).toBe('-150.00')
})

test('writes off a debt, and reopens it when the write-off is deleted', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', 500)
  await enter(app, 'receivableBillList', { payee_id, payee_name })
  await page.getByText('坏账明细').click()
  await button(page, '坏账处理').click()
  await page.getByLabel('本次核销', { exact: true }).fill('120')
  await button(page, '下一步').click()
  await app.skip(600)
  await expectChecks(app, page, '提交坏账', [['账单日期不能为空', () => pickDay(page, '日期')]])
  await button(page, '提交坏账').click()
  await expect(app.toast).toHaveText('添加成功')
  await app.skip()

  await expect(app.top.getByText('380.00')).toBeVisible()
  await app.top.getByRole('link').click()
  await expect(app.top.getByText('本次核销金额: 120.00元')).toBeVisible()
  await button(page, '删除').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('500.00').first()).toBeVisible()
  await expect(app.top.getByRole('link')).toHaveCount(0)
})
