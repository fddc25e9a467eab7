import { type App, button, expect, test } from '../app'

/** Finds the first bill of the sample data with this approval status: 1 awaits approval, 3 approved. */
async function findBill(app: App, name: 'Income' | 'Expenditure', status: number) {
  const reply = await app.ask('FinanceService', `Get${name}List`, { status })
  return reply[`${name}List`][0] as { id: number; money: string }
}

/** Changes the reply for one bill. */
async function changeBillReply(app: App, name: 'Income' | 'Expenditure', changes: object) {
  const { id } = await findBill(app, name, 3)
  const field = name === 'Income' ? 'incomeId' : 'expenditureId'
  const { [`${name}Info`]: bill } = await app.ask('FinanceService', `Get${name}Info`, { [field]: id })
  app.answer(`Get${name}Info`, { [`${name}Info`]: { ...bill, ...changes } })
  return id
}

test('approves a bill, requests its revocation and revokes it, each with a remark', async ({ app, page }) => {
  const { id, money } = await findBill(app, 'Income', 1)
  await app.open('billDetail', { id, bill_type: 0 })
  await expect(app.top).toContainText(`￥${money}`)
  await expect(app.top).toContainText('待审核人员')

  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const remark = page.getByPlaceholder('请输入备注信息')
  await button('通过').click()
  await expect(page.getByText('账单审核操作')).toBeVisible()
  await button('取消').click()
  expect(app.sent('AuditIncome')).toEqual([])
  await button('通过').click()
  await remark.fill('同意')
  await button('确定').click()
  await expect(app.toast).toHaveText('操作账单成功')
  expect(app.sent('AuditIncome')).toMatchObject([{ incomeId: `${id}`, auditType: '1', remark: '同意' }])
  const flags = ['sync_check_bill_list', 'sync_income_bill', 'sync_statistic_summary', 'sync_receivable']
  for (const flag of flags) expect(await app.stored(flag)).toBe(1)
  await expect(app.top).toContainText('备注: 同意')
  await expect(button('通过')).toBeHidden()

  // The text that was typed before is still there.
  await app.store('sync_check_bill_list', 0)
  await button('申请撤销').click()
  await expect(remark).toHaveValue('同意')
  await remark.fill('')
  await button('确定').click()
  await expect(app.top).toContainText('撤销待审核')
  expect(app.sent('ApplyRevokeIncome')).toMatchObject([{ remark: '' }])
  expect(await app.stored('sync_check_bill_list')).toBe(0)

  await button('撤销通过').click()
  await button('确定').click()
  await expect(app.top).toContainText('审核驳回')
  await expect(button('编辑')).toBeVisible()
  expect(app.sent('AuditRevokeIncome')).toMatchObject([{ auditType: '1' }])
})

test('asks before deleting a bill, and names the records that are reopened', async ({ app, page }) => {
  const id = await changeBillReply(app, 'Expenditure', { relation_type: '1', relation_id: 5 })
  await app.open('billDetail', { id, bill_type: 1 })
  for (const answer of ['取消', '确定']) {
    await page.getByRole('button', { name: '更多', exact: true }).click()
    await page.getByRole('button', { name: '删除' }).focus()
    await page.keyboard.down('Enter')
    const question = page.getByRole('dialog').filter({ hasText: '确定删除吗？关联应付款将撤回数据!' })
    await expect(question).toBeFocused()
    await page.keyboard.down('Enter') // holding the key down doesn't confirm the dialog that it has opened
    await page.keyboard.up('Enter')
    await expect(question).toBeVisible()
    expect(app.sent('DeleteExpenditure')).toEqual([])
    await question.getByRole('button', { name: answer }).click()
  }
  await expect(app.toast).toHaveText('账单删除成功')
  expect(app.sent('DeleteExpenditure')).toMatchObject([{ expenditureId: `${id}` }])
  for (const flag of ['sync_spend_bill', 'sync_statistic_summary', 'sync_out_task_detail', 'sync_pay'])
    expect(await app.stored(flag)).toBe(1)
  await app.skip()
  await expect(app.top).not.toHaveAttribute('data-page', 'billDetail')

  app.restore('GetExpenditureInfo')
  await app.open('billDetail', { id, bill_type: 1 })
  await expect(app.top).toContainText('该账单已删除')
  await page.getByRole('button', { name: '重新添加' }).click()
  await expect(page.getByRole('button', { name: /^支付账户/ })).not.toContainText('请选择')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('更新账单成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'billDetail')
  await expect(page.getByText('该账单已删除')).toBeHidden()
  await expect(page.getByRole('button', { name: '更多', exact: true })).toBeVisible()
})

test('every bill can be copied, except for the top-up of a member card', async ({ app, page }) => {
  for (const [changes, copies] of [
    [{ owner_id: 5 }, 1], // pays for an order
    [{ relation_type: 13 }, 0],
  ] as const) {
    const id = await changeBillReply(app, 'Income', changes)
    await app.open('billDetail', { id, bill_type: 0 })
    await expect(button(page, '编辑')).toBeVisible()
    await expect(button(page, '复制')).toHaveCount(copies)
    app.restore('GetIncomeInfo')
  }
})

test('an approver resets a bill to awaiting approval', async ({ app, page }) => {
  const { id } = await findBill(app, 'Expenditure', 1)
  await app.ask('FinanceService', 'AuditExpenditure', { expenditureId: id, auditType: 1 })
  await app.open('billDetail', { id, bill_type: 1 })
  await page.getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('button', { name: '变更审核状态' }).click()
  await expect(page.getByText('本次操作将变更账单为待审核状态,您确认要变更吗?')).toBeVisible()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作账单成功')
  await expect(page.getByRole('button', { name: '通过' })).toBeVisible()
})

test('opens the debts that a bill has settled and the record that it was made from', async ({
  app,
  page,
}) => {
  const debt = { id: 91, category_name: '货款', cancellation_amount: '60.00', date: '2026-03-01' }
  const id = await changeBillReply(app, 'Expenditure', {
    petty_cash_list: [{ id: 92, money: '30.00' }],
    cancellation_list: [{ ...debt, amount: '100.00', amount_balance: '40.00', remark: '纸箱' }],
  })
  await app.open('billDetail', { id, bill_type: 1 })
  for (const text of [
    '类别: 货款',
    '本次核销: 60.00元',
    '应付金额: 100.00元',
    '应付余额: 40.00元',
    '详细事项: 纸箱',
  ])
    await expect(page.getByText(text, { exact: true })).toBeVisible()
  await page.getByRole('button', { name: '查看' }).click()
  await expect(page).toHaveURL(/rapBillDetail\?billType=1&id=91$/)
  await page.goBack()
  await page.getByRole('button', { name: '关联备用金' }).click()
  await expect(page).toHaveURL(/workerLoanDetail\?come_loan_type=2&id=92$/)
})

test("links to the bill's expense claim if the user may open it", async ({ app, page }) => {
  const claim = { relation_type: 2, relation_id: 93 }
  const open = await changeBillReply(app, 'Expenditure', { ...claim, action_list: {} })
  await app.open('billDetail', { id: open, bill_type: 1 })
  await expect(button(page, /^关联报销单/)).toBeVisible()
  const id = await changeBillReply(app, 'Expenditure', { ...claim, action_list: { view_relation: '0' } })
  await app.open('billDetail', { id, bill_type: 1 })
  await expect(app.top).toContainText('支付账户')
  await expect(button(page, /^关联报销单/)).toHaveCount(0)
})

test('a bill can settle only open amounts, and only with the right to do so', async ({ app, page }) => {
  const owed = (cancellation_amount: string) =>
    changeBillReply(app, 'Income', { money: '100.00', payee_id: 7, payee_name: 'A&B', cancellation_amount })
  const settle = async (id: number) => {
    await app.open('billDetail', { id, bill_type: 0 })
    await page.getByRole('button', { name: '收回应收款' }).click()
  }
  await settle(await owed('0.00'))
  await expect(app.toast).toHaveText('该来往单位可收回的应款为0')
  for (const [open, handed] of [
    ['60.00', '60.00'],
    ['250.00', '100.00'],
  ] as const) {
    const id = await owed(open)
    await settle(id)
    await expect(page).toHaveURL(/checkReceivablePay/)
    expect(Object.fromEntries(new URL(page.url()).searchParams)).toEqual({
      nextType: '10',
      comeType: '1',
      payee_id: '7',
      payee_name: 'A&B',
      cancellation_amount: handed,
      check_id: `${id}`,
    })
  }
  await app.store('UserInfo', await app.signIn('clerk'))
  await settle(await owed('0.00'))
  await expect(app.toast).toHaveText('暂无收回应收款权限')
})

test('shares a bill by a link that works until links are reset', async ({ app, page, browser }) => {
  await page.addInitScript(() =>
    Object.assign(navigator, { share: async (data: object) => console.info('shared', JSON.stringify(data)) }),
  )
  const id = await changeBillReply(app, 'Expenditure', {
    expenditure_date: '2026-03-02',
    category_name: '差旅费',
  })
  await app.open('billDetail', { id, bill_type: 1 })
  const choose = async (entry: string) => {
    await page.getByRole('button', { name: '分享' }).click()
    await page.getByText(entry, { exact: true }).click()
  }
  const share = async () => {
    const shared = page.waitForEvent('console', (line) => line.text().startsWith('shared'))
    await choose('分享账单')
    return JSON.parse((await shared).text().slice(7))
  }
  const first = await share()
  expect(app.sent('CreateShare')).toMatchObject([{ share_type: '2', data_id: `${id}` }])
  expect(first).toEqual({
    title: '支出账单分享',
    text: '2026-03-02 差旅费账单详情,点击查看',
    url: expect.stringMatching(
      /\/cashshare\/index\.html#\/pages\/billDetail\/billDetail\?share_key=\w{32}&bill_type=1$/,
    ),
  })
  const supplier = await browser.newPage() // has no session
  await supplier.goto(first.url)
  await expect(supplier.getByRole('heading')).toHaveText('支出账单')

  for (const answer of ['取消', '确定']) {
    await choose('重置分享')
    expect(app.sent('ResetShare')).toEqual([])
    await page.getByRole('button', { name: answer }).click()
  }
  await expect(app.toast).toHaveText('重置分享成功')
  await supplier.reload()
  await expect(supplier.getByText('链接已失效')).toBeVisible()
  await supplier.goto((await share()).url)
  await expect(supplier.getByRole('heading')).toHaveText('支出账单')
  await supplier.close()
})

test("shows no actions if the bill can't be loaded, and keeps a bill that was loaded before", async ({
  app,
  page,
}) => {
  const { id } = await findBill(app, 'Income', 1)
  app.refuse('GetIncomeInfo', '暂无该权限')
  await app.open('billDetail', { id, bill_type: 0 })
  await expect(page.getByText('暂无该权限')).toBeVisible()
  await expect(page.getByRole('button', { name: '通过' })).toBeHidden()

  app.restore('GetIncomeInfo')
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(page.getByRole('button', { name: '通过' })).toBeVisible()
  app.refuse('AuditIncome', '该数据已审核,请刷新后查看')
  app.fail('GetIncomeInfo', 502)
  const pass = async () => {
    await page.getByRole('button', { name: '通过' }).click()
    await page.getByRole('button', { name: '确定' }).click()
  }
  await pass()
  await expect(app.toast).toHaveText('该数据已审核,请刷新后查看')
  expect(await app.stored('sync_income_bill')).toBeFalsy()
  await app.skip()
  app.restore('AuditIncome')
  await pass()
  await expect(app.toast).toHaveText('服务异常(502)')
  await expect(app.top).toContainText('待审核人员')
})

test("saving a form doesn't restore a bill that another user has deleted", async ({ app, page }) => {
  const { id } = await findBill(app, 'Income', 1)
  await app.open('addIncomeBill', { id })
  await expect(page.getByRole('button', { name: /^支付账户/ })).not.toContainText('请选择')
  await app.ask('FinanceService', 'DeleteIncome', { incomeId: id })
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(app.top).toContainText('该数据已被删除')

  for (const form of ['addIncomeBill', 'editorIncomeBill'] as const) {
    await app.open(form, { id })
    await expect(app.top).toContainText('该数据已被删除')
  }
  const { IncomeInfo } = await app.ask('FinanceService', 'GetIncomeInfo', { incomeId: id })
  expect(IncomeInfo).toMatchObject({ is_recyclebin: 1 })
})
