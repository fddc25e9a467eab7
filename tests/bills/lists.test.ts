import { type App, expect, test } from '../app'

const commonFields = /^(service|action|userId|encryptKey|book_id|app\w+|version|pageSize)$/
/** Returns the last request of an action, without the fields that every request has. */
const lastRequest = (app: App, action: string) =>
  Object.fromEntries(
    Object.entries(app.sent(action).at(-1) ?? {}).filter(([name]) => !commonFields.test(name)),
  )

const kinds = [
  ['incomeBill', 'GetIncomeList', '销售收入', '预收账户', '-1'],
  ['spendBill', 'GetExpenditureList', '采购支出', '预付账户', '-2'],
] as const
for (const [list, action, category, advance, paytype_id] of kinds)
  test(`${list} filters by the selected values, and loads again only if they change`, async ({
    app,
    page,
  }) => {
    await app.open(list)
    await expect(page.getByRole('link').first()).toBeVisible()
    const unfiltered = { pageIndex: '1', time_type: '1' }
    expect(lastRequest(app, action)).toEqual(unfiltered)

    const menus = page.locator('.van-dropdown-menu__item')
    const confirm = page.getByRole('button', { name: '确定' })
    const selectOptions = async (menu: number, ...names: string[]) => {
      await menus.nth(menu).click()
      for (const name of names) await page.getByRole('radio', { name, exact: true }).click()
      await confirm.click()
      await expect(confirm).toBeHidden()
    }
    await selectOptions(2)
    expect(app.sent(action)).toHaveLength(1)
    await menus.nth(0).click()
    await page.getByRole('option', { name: category }).click()
    await selectOptions(1, '待审核', advance)
    await selectOptions(2, '添加时间', '按更新时间')
    await expect(menus).toHaveText([category, `待审核·${advance}`, '添加时间·按更新时间'])
    await expect(page.getByText('暂无数据')).toBeVisible()
    const { category_id, ...rest } = lastRequest(app, action)
    expect(Number(category_id)).toBeGreaterThan(0)
    expect(rest).toEqual({ pageIndex: '1', status: '1', paytype_id, time_type: '2', sort_order: '3' })

    await selectOptions(2, '账单时间', '默认排序', '本月')
    await expect(menus.nth(2)).toHaveText('本月')
    const month = { start_time: '2026-03-01', end_time: '2026-03-31' }
    await expect
      .poll(() => lastRequest(app, action))
      .toEqual({ ...unfiltered, category_id, status: '1', paytype_id, ...month })

    const before = app.sent(action).length
    await selectOptions(1)
    await selectOptions(2)
    expect(app.sent(action)).toHaveLength(before)
  })

test('a list shows its cached rows first, and is empty without a message after a refusal', async ({
  app,
  page,
}) => {
  const figure = (label: string) => page.locator('dl > div', { hasText: label }).locator('dd')
  await app.open('spendBill')
  await expect(page.getByRole('link').first()).toBeVisible()
  await expect(figure('总金额')).toHaveText(/^[\d,]+\.\d\d$/)
  const bills = await app.stored('spendList')
  expect(bills).toHaveLength(20)
  // Pickers of other features show the same list.
  await app.store('spendList', bills.slice(0, 3))

  app.fail('GetExpenditureList')
  await page.reload()
  await expect(page.getByRole('button', { name: '加载失败,点此重试' })).toBeAttached()
  await expect(page.getByRole('link')).toHaveCount(3)
  await expect(figure('总金额')).toHaveText('--')

  app.refuse('GetExpenditureList', '暂无该权限')
  await page.reload()
  await expect(page.getByText('- - 暂无更多数据 - -')).toBeVisible()
  await expect(page.getByRole('link')).toHaveCount(0)
  for (const label of ['总金额', '本月金额', '手续费']) await expect(figure(label)).toHaveText('0')
  await expect(app.toast).toBeHidden()
  expect(await app.stored('spendList')).toBe('')
})

test('a deleted bill disappears from the search results and the list below', async ({ app, page }) => {
  await app.open('incomeBill')
  const count = () => app.sent('GetIncomeList').length
  await page.getByRole('button', { name: '搜索' }).click()
  await app.top.getByRole('searchbox').fill('门店销售')
  await app.top.getByRole('button', { name: '搜索收入账单' }).click()
  const billCount = app.top.locator('dl > div', { hasText: '账单数量' }).locator('dd')
  await expect(billCount).toHaveText(/^[1-9]/)
  const before = Number(await billCount.textContent())
  expect(lastRequest(app, 'GetIncomeList')).toMatchObject({ keyword: '门店销售' })

  await app.top.getByRole('link').first().click()
  await app.top.getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('账单删除成功')
  await app.skip()
  await expect(billCount).toHaveText(`${before - 1}`)

  const sent = count()
  for (const below of ['billSearchDetail', 'incomeBill']) {
    await app.top.getByRole('button', { name: '返回' }).click()
    await expect(app.top).toHaveAttribute('data-page', below)
  }
  await expect.poll(count).toBe(sent + 1)
  expect(await app.stored('sync_income_bill')).toBe(0)
})

test('keeps the scroll position of the list after a bill is deleted', async ({ app, page }) => {
  await app.open('incomeBill')
  const rows = app.top.getByRole('link')
  for (const far of [19, 39, 59, 29]) await rows.nth(far).scrollIntoViewIfNeeded()
  await expect(app.top.getByRole('status')).not.toHaveText('正在加载...')
  const count = await rows.count()
  await rows.nth(29).click()
  await app.top.getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('账单删除成功')
  const sent = app.sent('GetIncomeList').length
  await app.skip()
  await expect.poll(() => app.sent('GetIncomeList').length).toBe(sent + count / 20)
  await expect(rows).toHaveCount(count)
  await expect(rows.nth(29)).toBeInViewport()
})

test('search results send only criteria with a value, and keep their rows after a refusal', async ({
  app,
  page,
}) => {
  const bills = Array.from({ length: 20 }, (_, index) => ({
    id: index + 1,
    category_name: `第${index + 1}笔`,
  }))
  app.answer('GetExpenditureList', { RecordCount: 40, ExpenditureList: bills, TotalMoney: '1234.50' })
  const nothing = { selectBillSponsorId: 0, selectKey: '', selectBillSpendId: 0, payee_id: 0, status: 0 }
  const open = (more: object) => app.open('searchSpendBill', { ...nothing, start_time: '', ...more })
  const ranges = { start_amount: '', end_amount: '', start_time1: '', end_time1: '' }

  await open({ paytype_id: 0, department_id: 0, is_need_invoice: -1 })
  await expect(page.getByText('1234.50')).toBeVisible()
  expect(lastRequest(app, 'GetExpenditureList')).toEqual({ pageIndex: '1', ...ranges })

  await open({
    selectKey: '0',
    selectBillSpendId: 7,
    paytype_id: -2,
    is_need_invoice: 0,
    title_name: '支出明细',
  })
  await expect(page.getByRole('heading', { name: '支出明细' })).toBeVisible()
  const criteria = { keyword: '0', category_id: '7', paytype_id: '-2', is_need_invoice: '0', ...ranges }
  await expect.poll(() => lastRequest(app, 'GetExpenditureList')).toEqual({ pageIndex: '1', ...criteria })

  app.refuse('GetExpenditureList', '服务繁忙')
  await page.getByText('第20笔').scrollIntoViewIfNeeded()
  await expect(app.toast).toHaveText('服务繁忙')
  await expect(page.getByRole('link')).toHaveCount(20)
  expect(lastRequest(app, 'GetExpenditureList')).toEqual({ pageIndex: '2', ...criteria })
  const sent = app.sent('GetExpenditureList').length
  app.answer('GetExpenditureList', { ExpenditureList: [{ id: 21, category_name: '第21笔' }] })
  await page.getByRole('button', { name: '加载失败,点此重试' }).click()
  await expect(page.getByText('第21笔')).toBeVisible()
  await expect(page.getByText('--暂无更多数据--')).toBeVisible()
  expect(app.sent('GetExpenditureList')).toHaveLength(sent + 1)
})

test('the cash flow summary shows totals, negative bills and all balance changes', async ({ app, page }) => {
  const { ReturnValue: _, PayTypeList: __, ...sums } = await app.ask('FinanceService', 'GetPayTypeList')
  await app.open('payTypeManage')
  await page.getByRole('button', { name: '资金流水' }).click()
  await expect(page.getByText('实时余额(元)')).toBeVisible()
  await expect(page.getByText(sums.total_balance, { exact: true }).last()).toBeVisible()
  await expect(page.getByText('其他账户')).toBeHidden()
  await expect(page.getByText(`流入汇总 ( 合计: ${sums.total_in_amount} 元 )`)).toBeVisible()
  expect(Number(sums.total_in_amount) - Number(sums.total_out_amount)).toBeCloseTo(Number(sums.total_balance))

  const change = { op_type_cn: '新增', paytype_name: '现金', amount: '5.00', charge_amount: '0.00' }
  const changes = ['支出', '转入', '初始余额'].map((flow_type_cn, index) => ({
    ...change,
    flow_type_cn,
    flow_type: [2, 9, 11][index],
    data_id: 70 + index,
  }))
  app.answer('GetPayTypeBalanceChange', { RecordCount: 3, ChangeList: changes })
  // Users who can see only some accounts also see the transfers to the others.
  const more = { loan_amount_minus: '-30.00', total_transfer_out_amount: '7.00' }
  app.answer('GetPayTypeList', { ...sums, ...more, has_minus_bill: '1' })
  await page.reload()
  await expect(page.getByText('员工借款: -30.00, 备用金: ')).toBeVisible()
  await expect(page.getByText('转到其他账户: 7.00')).toBeVisible()

  await page.getByRole('tab', { name: '余额变更记录' }).click()
  await expect(page.getByText('查看')).toHaveCount(1)
  for (const [name, address] of [
    ['支出', /billDetail\?bill_type=1&id=70$/],
    ['转入', /transferPayTypeDetail\?id=71$/],
  ] as const) {
    await page.getByRole('link', { name }).click()
    await expect(page).toHaveURL(address)
    await page.goBack()
  }

  // The period may begin without an end.
  await page.getByRole('tab', { name: '流水汇总' }).click()
  await page.getByRole('button', { name: '筛选' }).click()
  await page.getByRole('button', { name: /^支付账户/ }).click()
  await page.getByRole('button', { name: '微信', exact: true }).click()
  await page.getByRole('button', { name: '选择开始时间' }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('button', { name: '开始统计' }).click()
  await expect(page.getByText('支付账户: 现金').first()).toBeVisible()
  const sentFields = Object.keys(lastRequest(app, 'GetPayTypeBalanceChange'))
  expect(sentFields).toEqual(['start_time', 'paytype_id', 'pageIndex'])
  await page.getByRole('button', { name: '筛选' }).click()
  await page.getByRole('button', { name: '重置' }).click()
  await expect(app.toast).toHaveText('重置成功')
  expect(lastRequest(app, 'GetPayTypeBalanceChange')).toEqual({ pageIndex: '1' })
})
