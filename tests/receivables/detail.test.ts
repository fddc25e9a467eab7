import { button, expect, test } from '../app'
import { createDebt } from './debts'

test('converts a payable to an expense, after which the payable is locked', async ({ app, page }) => {
  const { id, payee_id, payee_name } = await createDebt(app, 'Payable', 800, { party: '恒信纸业' })
  await app.open('payBillList', { payee_id, payee_name })
  await app.top.getByRole('link').click()
  await expect(page.getByText('应付款详情')).toBeVisible()
  await button(page, '转为支出').click()
  await expect(page.getByLabel('支出金额')).toHaveValue('800.00')
  await page.getByLabel('支出金额').click() // wait until the form is filled, like a user
  await page.getByLabel('支出金额').fill('300')
  await button(page, '完成').click()
  await page.getByRole('radio', { name: '偿还应付款' }).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('添加账单成功')
  expect(app.sent('SaveExpenditure')).toMatchObject([
    { relation_id: `${id}`, relation_type: '1', money: '300' },
  ])
  await app.skip()

  await expect(app.top.getByText('本次核销: 300.00元')).toBeVisible()
  await expect(app.top.getByText('500.00')).toBeVisible()
  await expect(button(page, '删除')).toHaveCount(0)
  await button(page, '更正').click()
  await expect(page.getByText('编辑应付款')).toBeVisible()
  await app.top.getByText(payee_name).click()
  await expect(app.top).toHaveAttribute('data-page', 'addPayBill')
  await button(page, '返回').click()
  await button(page, '返回').click()
  await expect(app.top.getByRole('link')).toHaveText([/应付剩余 : 500\.00/])
})

test('approves a receivable, and deletes it with the right to do so', async ({ app, page }) => {
  const { id, payee_id, payee_name } = await createDebt(app, 'Receivable', 800)
  const action_list = { audit: '1', delete: '1', edit: '0', hg_minus: '0' }
  const ReceivableInfo = {
    id,
    payee_id,
    payee_name,
    amount: '800.00',
    status: 1,
    audit_status: 1,
    action_list,
  }
  app.answer('GetReceivableInfo', { ReceivableInfo: { ...ReceivableInfo, audit_status_cn: '待审核' } })
  app.answer('AuditReceivable', {})
  await app.open('receivableBillList', { payee_id, payee_name })
  await app.top.getByRole('link').click()
  await button(page, '驳回').click()
  await page.getByPlaceholder('请输入备注信息').fill('金额有误')
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('操作账单成功')
  expect(app.sent('AuditReceivable')).toMatchObject([
    { receivableId: `${id}`, auditType: '2', remark: '金额有误' },
  ])
  expect(await app.stored('sync_check_bill_list')).toBe(1)

  await button(page, '删除').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(page.getByText('暂无数据')).toBeVisible()
})

test('offsets a credit against other debts, up to its open amount', async ({ app, page }) => {
  const { id, payee_id } = await createDebt(app, 'Payable', -150, { party: '恒信纸业' })
  await app.open('rapBillDetail', { id, billType: 1 })
  await button(page, '负数对冲').click()
  await expect(app.top).toHaveAttribute('data-page', 'checkMinusPay')
  const query = Object.fromEntries(new URL(page.url()).searchParams)
  expect(query).toMatchObject({
    comeType: '2',
    data_id: `${id}`,
    bill_balance: '150',
    payee_id: `${payee_id}`,
  })
})

test('after a receipt is deleted, all pages below show its debts as open', async ({ app, page }) => {
  const { id, payee_id, payee_name } = await createDebt(app, 'Receivable', 800)
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  await app.ask('FinanceService', 'SaveIncome', {
    money: 300,
    income_date: '2026-03-03',
    paytype_id: CategoryList[0].category_id,
    payee_id,
    relation_id: id,
    relation_type: 1,
  })
  await app.open('receivableBill')
  const party = app.top.getByRole('link', { name: payee_name })
  await expect(party).toContainText('500.00')
  await party.click()
  await app.top.getByRole('link').click()
  await button(page, '查看').click()
  await button(page, '更多').click()
  await button(page, '删除').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('账单删除成功')
  await app.skip()

  await expect(app.top).toHaveAttribute('data-page', 'rapBillDetail')
  await expect(app.top.getByText('本次核销')).toHaveCount(0)
  await button(page, '返回').click()
  await expect(app.top.getByRole('link')).toHaveText([/应收剩余 : 800\.00/])
  await button(page, '返回').click()
  await expect(party).toContainText('800.00')
})

test('a debt links to sales and purchase contracts, and sends only the required fields', async ({
  app,
  page,
}) => {
  const contract = { payee_name: '恒信纸业', contract_no: 'HT1', quantity: 1, date: '2026-03-01', remark: '' }
  app.answer('GetPayableInfo', {
    PayableInfo: {
      id: 5,
      amount: '-80.00',
      amount_balance: '0.00',
      action_list: { hg_minus_revoke: 1 },
      contract_list: [{ ...contract, id: 7 }],
      contract_profit_list: [{ ...contract, id: 8, contract_type: 1 }],
      expenditure_list: [
        { id: 9, category_name: '货款', date: '2026-03-02', amount: '30.00', is_pending: 1 },
        { id: 0, amount: '20.00', is_pending: 1 }, // a bill that the user may not see
      ],
    },
  })
  app.answer('GetContractInfo', { ContactInfo: { id: 7, action_list: {} } })
  app.answer('MinusHGRevoke', {})
  await app.open('rapBillDetail', { id: 5, billType: 1 })
  await expect(page.getByText('待审核: 30.00元')).toBeVisible()
  await expect(page.getByText('待审核: 20.00元')).toBeVisible()
  await expect(page.getByText('类别: undefined')).toBeHidden()
  for (const [place, id, type] of [
    [0, '7', '2'],
    [1, '8', '1'],
  ] as const) {
    await button(page, '查看').nth(place).click()
    await expect(app.top).toHaveAttribute('data-page', 'agreementDetail')
    const { contractId, contract_type } = Object.fromEntries(new URL(page.url()).searchParams)
    expect([contractId, contract_type]).toEqual([id, type])
    await button(page, '返回').click()
  }
  await button(page, '撤销对冲').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('撤销成功')
  const [sent] = app.sent('MinusHGRevoke')
  expect(sent).toMatchObject({ data_id: '5', cancellation_type: '2' })
  expect(sent).not.toHaveProperty('payableId')
})
