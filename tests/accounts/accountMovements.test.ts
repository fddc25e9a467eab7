import { type App, expect, test, today } from '../app'

async function accountNamed(app: App, paytype_name: string) {
  const { PayTypeList } = await app.ask('FinanceService', 'GetPayTypeList')
  const { paytype_id } = PayTypeList.find((each: any) => each.paytype_name === paytype_name)
  return { paytype_id, paytype_name }
}

test("raises an initial balance from the account's page, and all balances agree", async ({ app, page }) => {
  const account = await accountNamed(app, '微信')
  const held = async () =>
    Number((await app.ask('FinanceService', 'GetPayTypeFinanceFlow', account)).amount_balance)
  const before = await held()
  await app.open('payTypeDetailList', account)
  await page.getByRole('button', { name: '加初始余额' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('请输入金额')

  await page.getByLabel('增加余额:').fill('0.1')
  const after = (before + 0.1).toFixed(2)
  await expect(page.getByText('操作后余额:')).toBeVisible()
  await expect(page.getByText(String(Number(after)), { exact: true })).toBeVisible()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()

  await expect(page.getByText(after, { exact: true })).toBeVisible()
  expect(app.sent('GetPayTypeFinanceFlow')).toHaveLength(2)
  await page.getByRole('button', { name: '余额变更' }).click()
  await expect(page.getByText(`账户余额: ${after}`)).toBeVisible()
})

test('the movements of an account are sorted by date and open their records', async ({ app, page }) => {
  const rows = [1, 3, 7, 9, 10, 11].map((data_type) => ({
    data_type,
    data_id: 40 + data_type,
    flow_type: `第${data_type}类`,
    date: '2026-03-01',
    payee_name: '',
    amount: '5.00',
  }))
  app.answer('GetPayTypeFinanceFlow', { RecordCount: rows.length, FinanceFlow: rows })
  await app.open('payTypeDetailList', { paytype_id: 3, paytype_name: '现金' })
  for (let tap = 0; tap < 4; tap++) await page.getByRole('button', { name: '日期' }).click()
  await expect
    .poll(() => app.sent('GetPayTypeFinanceFlow').map(({ sort, pageIndex }) => `${sort}/${pageIndex}`))
    .toEqual(['1/1', '3/1', '2/1', '1/1', '3/1'])

  for (const [kind, target] of [
    [1, /billDetail\?bill_type=0&id=41$/],
    [3, /advanceDetail\?prereceivableId=43$/],
    [7, /workerLoanDetail\?come_loan_type=1&id=47$/],
    [9, /transferPayTypeDetail\?id=49$/],
    [10, /transferPayType\?id=50$/],
  ] as const) {
    await page.getByText(`第${kind}类`).click()
    await expect(page).toHaveURL(target)
    await page.goBack()
    await expect(app.top).toHaveAttribute('data-page', 'payTypeDetailList')
  }
  await expect(page.getByRole('button', { name: '第11类' })).toBeHidden()
})

test("users with read access can't change balances or open transfers", async ({ app, page }) => {
  const account = await accountNamed(app, '微信')
  await app.open('payTypeDetailList', account, { as: 'clerk' })
  await page.getByRole('button', { name: /转出/ }).first().click()
  await expect(app.toast).toHaveText('暂无转账权限')
  await expect(page.getByRole('button', { name: '加初始余额' })).toBeHidden()
  await page.getByRole('button', { name: '编辑' }).click()
  await expect(app.toast).toHaveText('暂无编辑支付账户权限')

  await app.open('payTypeInitialDetailList', account)
  await expect(page.getByText('操作类型: 初始余额')).toBeVisible()
  await expect(page.getByRole('button', { name: '增加初始余额' })).toBeHidden()
  await app.open('payTypeInitial')
  await page.getByRole('button', { name: /^微信/ }).click()
  await expect(app.toast).toHaveText('暂无编辑支付账户权限')
})

test('changes the initial balance of a selected account from the list of all accounts', async ({
  app,
  page,
}) => {
  await app.open('payTypeInitial')
  await page.getByRole('button', { name: '全部账户的初始余额' }).click()
  await expect(page.getByRole('heading', { name: '初始余额', exact: true })).toBeVisible()
  await expect(page.getByText('操作类型: 初始余额').first()).toBeVisible()
  expect(app.sent('GetPayTypeBalanceChange')[0]).not.toHaveProperty('paytype_id')
  await page.getByRole('button', { name: '减少初始余额' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('请选择支付账户')
  await page.getByRole('button', { name: /^支付账户/ }).click()
  await page.getByRole('button', { name: /微信/ }).click()
  await page.getByLabel('减少余额:').fill('200')
  await expect(page.getByText('初始余额:').locator('../..')).toContainText('5200.00')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  const { paytype_id } = await accountNamed(app, '微信')
  expect(app.sent('SavePayTypeBalance')).toMatchObject([{ paytype_id: `${paytype_id}`, op_type: '2' }])
})

test('a balance change opens the record that caused it', async ({ app, page }) => {
  const change = { amount: '5.00', charge_amount: '0.00', balance: '9.00', add_time: '2026-03-01 08:00:00' }
  const rows = [
    { flow_type: '2', flow_type_cn: '支出', op_type_cn: '新增', data_id: 5 },
    { flow_type: '1', flow_type_cn: '收入', op_type_cn: '修改', data_id: 6 },
    { flow_type: '9', flow_type_cn: '转入', op_type_cn: '新增', data_id: 7 },
  ]
  app.answer('GetPayTypeBalanceChange', {
    RecordCount: 3,
    ChangeList: rows.map((row) => ({ ...change, ...row })),
  })
  await app.open('payTypeBalanceChange', { paytype_id: 0, paytype_name: '' })
  await expect(page.getByText('操作类型')).toHaveCount(3)
  await expect(page.getByText('查看')).toHaveCount(1)
  await expect(page.getByRole('link')).toHaveCount(1)
  await page.getByRole('link').click()
  await expect(page).toHaveURL(/billDetail\?bill_type=1&id=5$/)
})

test('searches the recycle bin and filters it by type and period', async ({ app, page }) => {
  await app.open('recycleManage')
  await expect(page.getByText('备注: 重复录入')).toHaveCount(2)
  await page.getByRole('searchbox').fill('重复')
  await page.getByRole('button', { name: '搜索' }).click()

  await page.getByRole('button', { name: '筛选' }).click()
  await page.getByRole('button', { name: /^流水类型/ }).click()
  await page.getByRole('button', { name: '支出', exact: true }).click()
  await page.getByRole('button', { name: '选择开始时间' }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('button', { name: '开始统计' }).click()
  await expect(page.getByText('备注: 重复录入')).toHaveCount(1)
  // The period may begin without an end.
  const last = () => app.sent('GetFinanceFlow').at(-1)!
  expect(last()).toMatchObject({ is_recycle_bin: '1', flow_type: '2', keyword: '重复', start_time: today })
  expect(last()).not.toHaveProperty('end_time')

  await page.getByRole('button', { name: '筛选' }).click()
  await page.getByRole('button', { name: '重置' }).click()
  await expect(app.toast).toHaveText('重置成功')
  await expect(page.getByText('备注: 重复录入')).toHaveCount(2)
  expect(last()).not.toHaveProperty('flow_type')
  expect(last().keyword).toBe('重复')
  await expect(page.getByRole('button', { name: '开始统计' })).toBeVisible()
})

test('rows stay visible while a list reloads, except after a change of the sort order', async ({
  app,
  page,
}) => {
  const rows = page.getByText('备注: 重复录入')
  await app.open('recycleManage')
  await expect(rows).toHaveCount(2)
  for (const ask of [
    () => page.getByRole('button', { name: '搜索' }).click(),
    async () => {
      await page.getByRole('button', { name: '筛选' }).click()
      await page.getByRole('button', { name: '开始统计' }).click()
    },
  ]) {
    const empties = app.sent('GetFinanceFlow').length > 1
    const arrive = app.hold('GetFinanceFlow')
    app.refuse('GetFinanceFlow', '暂无该权限')
    await ask()
    await expect(page.getByText('正在加载...')).toBeVisible()
    await expect(rows).toHaveCount(empties ? 0 : 2)
    arrive()
    await expect(app.toast).toHaveText('暂无该权限')
    await expect(rows).toHaveCount(2)
  }
})

test("deleting a record from an account's page updates the balances of all accounts", async ({
  app,
  page,
}) => {
  const { paytype_id, paytype_name } = await accountNamed(app, '微信')
  await app.ask('FinanceService', 'SaveLoan', {
    loan_type: 2,
    op_type: 1,
    money: 12.34,
    paytype_id,
    employee_id: (await app.ask('EmployeeService', 'GetEmployeeList')).EmployeeList[0].id,
    date: today,
  })
  await app.open('payTypeManage')
  const account = app.top.getByRole('button', { name: paytype_name })
  const balance = async () => Number(/[\d.]+$/.exec((await account.innerText()).trim())?.[0])
  await expect(account).toBeVisible()
  const before = await balance()
  await account.click()
  await page.getByText('12.34').click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('12.34')).toHaveCount(0)
  await page.getByRole('button', { name: '返回' }).click()
  await expect.poll(balance).toBeCloseTo(before + 12.34)
})
