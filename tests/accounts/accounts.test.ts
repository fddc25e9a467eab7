import { expect, test } from '../app'

test("adds, lists and edits an account, and doesn't delete it while it has bills", async ({ app, page }) => {
  await app.open('payTypeManage')
  await expect(page.getByRole('button', { name: /^微信/ })).toContainText('手续费: 收款码')
  await page.getByRole('button', { name: '新增账户' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('名称不能为空')

  // Hidden fields keep their values.
  await page.getByLabel('名称').fill('备用卡')
  await page.getByRole('switch', { name: '填写账户更多信息' }).click()
  await page.getByLabel('开户行').fill('城西支行')
  await page.getByRole('switch', { name: '填写账户更多信息' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  const added = page.getByRole('button', { name: /^备用卡/ })
  await expect(added).toContainText('手续费: 暂未设置')

  const { PayTypeList } = await app.ask('FinanceService', 'GetPayTypeList')
  const id = (name: string) => PayTypeList.find((each: any) => each.paytype_name === name).paytype_id
  await app.open('editorPayType', { paytype_id: id('备用卡'), paytype_name: '备用卡' })
  await expect(page.getByLabel('开户行')).toHaveValue('城西支行')
  await page.getByLabel('排 序').fill('1')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SavePayType').at(-1)).toMatchObject({ sort_id: '1', bank: '城西支行', balance: '0.00' })

  await app.open('editorPayType', { paytype_id: id('现金'), paytype_name: '现金' })
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('该支付账户已有账单,不能删除')
  await expect(page.getByLabel('名称')).toHaveValue('现金')
})

test("users with read access can't transfer money or add accounts", async ({ app, page }) => {
  await app.open('payTypeManage', {}, { as: 'clerk' })
  await page.getByRole('button', { name: '新增账户' }).click()
  await expect(app.toast).toHaveText('暂无编辑支付账户权限')
  await expect(page.getByRole('button', { name: '账户转账' })).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'payTypeManage')
})

test('shows balances for a period and a handler after the search', async ({ app, page }) => {
  await app.open('payTypeSearch')
  await expect(page.getByText('对公账号')).toBeVisible()
  const ask = async () => {
    const before = app.sent('GetPayTypeList').length
    await page.getByRole('button', { name: '开始统计' }).click()
    await expect.poll(() => app.sent('GetPayTypeList').length).toBe(before + 1)
    return app.sent('GetPayTypeList').at(-1)!
  }
  const pickDay = async (name: string) => {
    await page.getByRole('button', { name }).click()
    await page.getByRole('button', { name: '确认' }).click()
  }
  await pickDay('选择结束时间')
  const untilToday = await ask()
  expect(untilToday).toMatchObject({ end_time: '2026-03-18' })
  expect(untilToday).not.toHaveProperty('start_time')
  await pickDay('选择开始时间')
  await page.getByRole('button', { name: /^经手人/ }).click()
  await page.getByRole('button', { name: '公司' }).click()
  expect(await ask()).toMatchObject({
    start_time: '2026-03-18',
    end_time: '2026-03-18',
    sponsor_id: expect.stringMatching(/^\d+$/),
  })

  const asked = app.sent('GetPayTypeList').length
  await page.getByRole('button', { name: '重置' }).click()
  await expect(page.getByRole('button', { name: '经手人 全部' })).toBeVisible()
  expect(app.sent('GetPayTypeList')).toHaveLength(asked)
  const withoutCriteria = await ask()
  for (const criterion of ['start_time', 'end_time', 'sponsor_id'])
    expect(withoutCriteria).not.toHaveProperty(criterion)
})

test('the picker shows the pseudo account during a search, and lists new accounts', async ({ app, page }) => {
  await app.open('commonSelectPayType', { show_other: 1 })
  await page.getByPlaceholder('请输入搜索关键词').fill('保险箱')
  await page.getByRole('button', { name: '搜索' }).click()
  await expect(page.getByText('暂无数据')).toBeVisible()
  await expect(page.getByRole('button', { name: '预收账户' })).toBeVisible()

  await page.getByRole('button', { name: '新增账户' }).click()
  await page.getByLabel('名称').fill('门店保险箱')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(page.getByRole('button', { name: '门店保险箱' })).toBeVisible()
  await expect(page.getByRole('button', { name: '现金' })).toBeHidden()
})
