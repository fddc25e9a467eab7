import type { Page } from '@playwright/test'
import { runDailyJobs } from '../../service/due'
import { type App, button, enter, expect, expectChecks, test, today, typeAmount } from '../app'

/** Runs the scheduled jobs of a day. */
const runJobs = (app: App, day: string) =>
  runDailyJobs({ db: app.db, today: day, now: `${day} 00:00:05`, log: console.error })

/** Selects a day in the current year with the date picker of a row. */
async function pickDay(page: Page, row: string, month: string, day: string) {
  await button(page, new RegExp(`^${row}`)).click()
  const column = (index: number) => page.locator('.van-picker-column').nth(index)
  await column(1).getByText(month, { exact: true }).click()
  await column(2).getByText(day, { exact: true }).click()
  await button(page, '确认').click()
}

test('a scheduled rent is booked on its dates, and a single month can be changed', async ({ app, page }) => {
  await enter(app, 'timeBillManage')
  await page.getByRole('tab', { name: '支出任务' }).click()
  await button(page, '添加定时任务').click()
  await expectChecks(app, page, '下一步', [
    ['输入金额不能为0', () => typeAmount(page, '支出:', '3000')],
    ['支出分类不能为空', () => page.getByRole('radio', { name: '房租水电' }).click()],
    ['请填写规则设置', () => page.getByText('定时记账规则设置').click()],
  ])
  await page.getByRole('tab', { name: '按月' }).click()
  await expectChecks(app, page, '保存', [
    ['时间不能为空', () => pickDay(page, '开始时间', '03', '19')],
    ['时间不能为空', () => pickDay(page, '结束时间', '06', '18')],
    ['请填写频率', () => page.getByLabel('频率').fill('1')],
    ['请填写重复日期', () => page.getByLabel('重复日期').fill('31')],
  ])
  await button(page, '保存').click()
  const savedRule = app.top.getByText('规则：按月每隔1月重复 | 每逢31日重复 | 2026-03-19 至 2026-06-18')
  await expect(savedRule).toBeVisible()
  // A cancelled change has no effect.
  await savedRule.click()
  await page.getByRole('tab', { name: '按日' }).click()
  await button(page, '取消').click()
  await button(page, '下一步').click()
  await expect(app.top.getByText('日期: 2026-04-30')).toBeVisible()
  await expect(app.top.getByText('9000')).toBeVisible()
  await button(page, '提交保存').click()
  await expect(app.toast).toHaveText('提交成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'timeBillManage')
  await expect(app.top.getByRole('link')).toContainText('待执行')

  runJobs(app, '2026-04-30')
  await app.top.getByRole('link').click()
  await expect(app.top.getByText('按月每隔1月重复 | 每逢31日重复')).toBeVisible()
  await expect(app.top.getByRole('link')).toHaveText([
    /1\/3 期.*已记账/,
    /2\/3 期.*已记账/,
    /3\/3 期.*待执行/,
  ])
  await app.top.getByRole('link').first().click()
  await expect(app.top.getByText('2026-03-31', { exact: true })).toBeVisible()
  await expect(button(page, '编辑')).toHaveCount(0)
  await button(page, '返回').click()

  await app.top.getByRole('link').last().click()
  await button(page, '编辑').click()
  await typeAmount(page, '支出:', '2800')
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('更新账单成功')
  await app.skip()
  await expect(app.top.getByText('￥2800.00')).toBeVisible()
  await button(page, '返回').click()
  await expect(app.top.getByText('8800.00')).toBeVisible()

  await button(page, '删除').click()
  await expect(page.getByText('确定删除该定时任务吗？')).toBeVisible()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('任务删除成功')
  await app.skip()
  await expect(app.top.getByText('还没有定时任务')).toBeVisible()
  const { ExpenditureList } = await app.ask('FinanceService', 'GetExpenditureList', {
    start_amount: 3000,
    end_amount: 3000,
  })
  expect(ExpenditureList.map((bill: any) => bill.expenditure_date)).toEqual(['2026-04-30', '2026-03-31'])
})

test('if the service refuses a schedule, the preview shows the reason and leads back to the form', async ({
  app,
  page,
}) => {
  await enter(app, 'addTimeReceivableBill')
  await page.getByRole('radio', { name: '货款' }).click()
  await button(page, /^来往单位/).click()
  await page.getByRole('link', { name: /云杉咖啡/ }).click()
  // The form only checks the dates, so the service refuses the missing rule.
  await page.getByText('定时记账规则设置').click()
  await page.getByRole('tab', { name: '按周' }).click()
  await pickDay(page, '开始时间', '03', '19')
  await pickDay(page, '结束时间', '04', '18')
  await button(page, '取消').first().click()
  await button(page, '下一步').click()
  await expect(app.top.getByText('输入金额不能为0')).toBeVisible()
  await expect(button(page, '提交保存')).toHaveCount(0)
  await button(page, '返回修改').click()
  expect(await app.stored('divideBaseData')).toBe('')

  await typeAmount(page, '应收款:', '500')
  await page.getByText('定时记账规则设置').click()
  for (const day of ['周日', '周三']) await page.getByRole('checkbox', { name: day }).click()
  await button(page, '保存').click()
  await button(page, '下一步').click()
  await expect(app.top.getByText(/^日期: /)).toHaveText(
    ['03-22', '03-25', '03-29', '04-01', '04-05', '04-08', '04-12', '04-15'].map(
      (day) => `日期: 2026-${day}`,
    ),
  )
  expect(app.sent('SaveTiming').at(-1)).toMatchObject({
    timing_type: '3',
    submit_type: '1',
    rule_mode: '2',
    day_of_week: '0,3',
    amount: '500',
  })
})

test('a category that was added from the form can be selected', async ({ app, page }) => {
  for (const form of ['addTimeReceivableBill', 'addTimeIncomeBill'] as const) {
    await enter(app, form)
    await button(page, '全部分类').click()
    await button(page, /^新增/).click()
    await page.getByLabel('名 称').fill('年费')
    await page.getByLabel('排 序').fill('1')
    await button(page, '保存').click()
    await app.skip()
    await button(page, '返回').click()
    await expect(page.getByRole('radio', { name: '年费' })).toBeVisible()
  }
})

test('the advance account of an income can’t be changed, and investments belong to another page', async ({
  app,
  page,
}) => {
  const occurrence = {
    id: 7,
    amount: '500.00',
    category_id: 1,
    category_name: '股东投资',
    paytype_id: -1,
    paytype_name: '预收账户',
    relation_type: 1,
    date: today,
    detail: '',
    tags: '重点客户',
    sponsor_id: 1,
    sponsor_name: '林青',
    attach_list: [
      { attach_id: 3, file_name: '图.png', file_path: '/files/a.png', file_size: 2, file_ext: 'png' },
      { attach_id: 4, file_name: '合同.pdf', file_path: '/files/b.pdf', file_size: 9, file_ext: 'pdf' },
    ],
  }
  app.answer('GetTimingDetailInfo', { DetailInfo: occurrence })
  app.answer('SaveTimingDetail', {})
  await enter(app, 'addIncomeTimeInfo', { id: 7 })
  await button(page, /^支付账户/).click()
  await expect(app.toast).toHaveText('预收账户不可编辑')
  await button(page, '保存提交').click()
  await expect(page.getByText('股东投资请到更多功能->股东投资模块添加数据')).toBeVisible()
  await button(page, '取消').click()
  expect(app.sent('SaveTimingDetail')).toEqual([])

  await page.getByRole('radio', { name: '销售收入' }).click()
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('更新账单成功')
  expect(app.sent('SaveTimingDetail')).toMatchObject([
    {
      detail_id: '7',
      category_name: '销售收入',
      paytype_id: '-1',
      tags: '重点客户',
      attach_id: '0,4',
      attach_filename: '图.png,合同.pdf',
    },
  ])
})

test('an expense that is paid through several accounts keeps them and its charge', async ({ app, page }) => {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'expendituretype',
  })
  const { category_id, category_name } = CategoryList.find(
    (category: any) => Number(category.have_child) !== 1,
  )
  const accounts = { paytype_id: 9, paytype_name: '现金,微信', is_merge_parent: 1, charge_amount: '2.50' }
  const bill = {
    amount: '500.00',
    date: today,
    category_id,
    category_name,
    sponsor_id: 1,
    sponsor_name: '林青',
  }
  app.answer('GetTimingDetailInfo', { DetailInfo: { id: 7, detail: '', ...bill, ...accounts } })
  app.answer('SaveTimingDetail', {})
  await enter(app, 'addSpendTimeInfo', { id: 7 })
  await button(page, /^支付账户/).click()
  await expect(app.toast).toHaveText('多账户不可编辑支付账户')
  await expect(page.getByText('手续费')).toHaveCount(0)
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('更新账单成功')
  expect(app.sent('SaveTimingDetail')).toMatchObject([{ paytype_id: '9', charge_amount: '2.50' }])
})

test('a schedule can be created from a payable', async ({ app, page }) => {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword: '安达快递' })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'payabletype',
  })
  const { id } = await app.ask('FinanceService', 'SavePayable', {
    payee_id: CustomerList[0].id,
    category_id: CategoryList[0].category_id,
    amount: 730,
    date: today,
    remark: '月结快递费',
  })
  await enter(app, 'addTimePayBill', { id })
  await expect(page.getByText('编辑应付款')).toBeVisible()
  await expect(page.getByLabel('应付款:')).toHaveValue('730.00')
  await expect(page.getByLabel('详细事项')).toHaveValue('月结快递费')
  await expect(button(page, '来往单位 安达快递')).toBeVisible()
})
