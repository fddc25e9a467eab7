import { button, expect, expectChecks, test } from '../app'

const formData = {
  dividePeriodValue: 1,
  dividePeriodName: '月',
  dividePeriodNum: '3',
  money: '100',
  attributeFormData: [],
}

test('an expense is spread over months, corrected, and saved once', async ({ app, page }) => {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const { category_id: paytype_id } = CategoryList[0]
  await app.store('UserInfo', await app.signIn())
  await app.store('divideBaseData', {
    ...formData,
    expenditure_date: '2026-01-31',
    paytype_id,
    detail: '房租',
    attributeFormData: [{ key: 'cf_1', value: 'A7' }],
  })
  await app.open('spendDividePeriodDetail')
  await expect(page.getByText('3/3期')).toBeVisible()
  await expect(page.getByLabel('第3期金额')).toHaveValue('33.34')
  const fillAmount = (part: number, text: string) => page.getByLabel(`第${part}期金额`).fill(text)
  await fillAmount(2, '30')
  await expect(app.top.getByText('还差 3.33')).toBeVisible()
  await expectChecks(app, page, '提交分摊', [
    [
      '分摊总额不相等',
      async () => {
        await fillAmount(2, '')
        await fillAmount(3, '66.67')
      },
    ],
    [
      '第2期金额为0',
      async () => {
        await fillAmount(2, '6.67')
        await fillAmount(3, '60')
      },
    ],
  ])
  await button(page, /^日期: 2026-02-28/).click()
  await button(page, '确认').click()
  await button(page, '提交分摊').dblclick()
  await expect(app.toast).toHaveText('提交分摊成功')
  const sent = app.sent('SaveDivideExpenditure')
  expect(sent).toHaveLength(1)
  expect(sent[0]).toMatchObject({ money: '100', cf_1: 'A7' })
  expect(JSON.parse(sent[0]!.divide_list!)).toEqual([
    { expenditure_date: '2026-01-31', money: 33.33, detail: '100元3期分摊,第1期。房租' },
    { expenditure_date: '2026-02-28', money: '6.67', detail: '100元3期分摊,第2期。房租' },
    { expenditure_date: '2026-03-31', money: '60', detail: '100元3期分摊,第3期。房租' },
  ])
  expect(await app.stored('sync_spend_bill')).toBe(1)
  const { ExpenditureList } = await app.ask('FinanceService', 'GetExpenditureList', { keyword: '3期分摊' })
  expect(ExpenditureList.map(({ money }: { money: string }) => money)).toEqual(['60.00', '6.67', '33.33'])
})

for (const hasBillDates of [0, 1])
  test(`a receivable is split into instalments with ${hasBillDates ? 'different bill dates' : 'the same bill date'}`, async ({
    app,
    page,
  }) => {
    const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword: '云杉咖啡' })
    const { id: payee_id } = CustomerList[0]
    await app.store('UserInfo', await app.signIn())
    await app.store('divideBaseData', {
      ...formData,
      money: '-100',
      date: '2026-01-31',
      account_period: '2026-02-15',
      bill_date_chage: hasBillDates,
      payee_id,
      remark: '退货',
    })
    await app.open('receivableDividePeriodDetail')
    await expect(page.getByText('账单日期', { exact: true })).toHaveCount(hasBillDates ? 0 : 1)
    await expect(page.getByText('账单日期:2026-02-28')).toHaveCount(hasBillDates)
    await button(page, '提交分期').click()
    await expect(app.toast).toHaveText('提交分期成功')
    const { ReceivableList } = await app.ask('FinanceService', 'GetReceivableList', { payee_id })
    const instalments = ReceivableList.filter(({ remark }: any) => remark.includes('3期分期')).toReversed()
    expect(
      instalments.map(({ amount, date, account_period }: any) => [amount, date, account_period]),
    ).toEqual([
      ['-33.33', '2026-01-31', '2026-02-15'],
      ['-33.33', hasBillDates ? '2026-02-28' : '2026-01-31', '2026-03-15'],
      ['-33.34', hasBillDates ? '2026-03-31' : '2026-01-31', '2026-04-15'],
    ])
  })
