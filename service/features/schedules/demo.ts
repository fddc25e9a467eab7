import { ruleModes, submitTypes, timingTypes } from '../../../src/shared/timingRule'
import { Refusal, refuse } from '../../core'
import type { Seeder } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { getUserBookDefaults } from '../../records/masterData/userBookDefaults'
import { scheduledJob } from './bookOccurrences'
import { FinanceService as splits } from './splits'
import { FinanceService as schedules } from './schedules'

export const dependsOn = ['receivables']

/**
 * Adds demo data: active and ended schedules, one whose account was deleted, and amounts in instalments. Requires the demo
 * data of the features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn, contextOn, callAction }) => {
  const start = bookOn(daysAgo(150))
  const accountId = (name: string) => start.first(account, { paytype_name: name })!.id
  const counterpartyId = (name: string) => start.first(counterparty, { customer_name: name })!.id
  const categoryId = (type: string, name: string) => {
    const match = start.first(category, { category_type: type, category_name: name })
    return (match ?? start.first(category, { category_type: type }) ?? refuse(type)).id
  }
  const bank = accountId('对公账号')
  const { sponsor_id } = getUserBookDefaults(bookOn(daysAgo()), administrator.user.id)

  /** Creates a schedule, as a user would have done `ago` days ago. `from` and `to` are its period, in days before today. */
  const addSchedule = (
    ago: number,
    [from, to]: [number, number],
    fields: Record<string, string | number>,
  ) => {
    const requestFields = {
      submit_type: submitTypes.save,
      start_time: daysAgo(from),
      end_time: daysAgo(to),
      frequency: 1,
      ...fields,
    }
    callAction(ago, schedules.SaveTiming!, requestFields)
  }

  addSchedule(126, [125, -210], {
    timing_type: timingTypes.expense,
    rule_mode: ruleModes.months,
    repeat_day: 1,
    amount: 6800,
    category_id: categoryId('expendituretype', '房租水电'),
    paytype_id: bank,
    sponsor_id,
    detail: '门店房租',
  })
  addSchedule(110, [108, 40], {
    timing_type: timingTypes.expense,
    rule_mode: ruleModes.days,
    frequency: 30,
    amount: 450,
    category_id: categoryId('expendituretype', '办公费'),
    paytype_id: bank,
    sponsor_id,
    detail: '打印机租用',
  })
  addSchedule(64, [60, -60], {
    timing_type: timingTypes.income,
    rule_mode: ruleModes.weekdays,
    day_of_week: '1',
    amount: 320,
    category_id: categoryId('incometype', '其他收入'),
    paytype_id: accountId('微信'),
    sponsor_id,
    detail: '周末场地出租',
  })
  addSchedule(80, [75, -200], {
    timing_type: timingTypes.receivable,
    rule_mode: ruleModes.months,
    repeat_day: 25,
    amount: 1200,
    category_id: categoryId('receivabletype', '货款'),
    payee_id: counterpartyId('云杉咖啡'),
    detail: '每月耗材包',
  })
  addSchedule(70, [66, -200], {
    timing_type: timingTypes.payable,
    rule_mode: ruleModes.months,
    repeat_day: 31,
    amount: 780,
    category_id: categoryId('payabletype', '费用'),
    payee_id: counterpartyId('安达快递'),
    detail: '快递月结',
  })

  const closedAccount = bookOn(daysAgo(50)).save(account, { paytype_name: '旧储蓄卡' })
  addSchedule(48, [20, -160], {
    timing_type: timingTypes.expense,
    rule_mode: ruleModes.days,
    frequency: 30,
    amount: 198,
    category_id: categoryId('expendituretype', '办公费'),
    paytype_id: closedAccount.id,
    sponsor_id,
    detail: '收银软件订阅',
  })
  bookOn(daysAgo(30)).remove(account, closedAccount.id)

  for (const occurrence of scheduledJob.findDue(start, daysAgo())) {
    const context = contextOn(occurrence.date)
    try {
      scheduledJob.run(occurrence, context)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      scheduledJob.onRefused(occurrence, context, error.message)
    }
  }

  /** Returns dates 30 days apart. The first is `from` days ago. */
  const monthlyDates = (count: number, from: number) =>
    Array.from({ length: count }, (_, month) => daysAgo(from - 30 * month))
  callAction(124, splits.SaveDivideExpenditure!, {
    money: 1500,
    category_id: categoryId('expendituretype', '办公费'),
    paytype_id: bank,
    sponsor_id,
    divide_list: monthlyDates(5, 124).map((expenditure_date, part) => ({
      expenditure_date,
      money: 300,
      detail: `1500元5期分摊,第${part + 1}期。设计软件`,
    })),
  })
  callAction(16, splits.SaveDivideReceivable!, {
    amount: 9000,
    category_id: categoryId('receivabletype', '服务费'),
    payee_id: counterpartyId('蓝湾健身'),
    divide_list: monthlyDates(3, -10).map((account_period, part) => ({
      account_period,
      date: daysAgo(16),
      amount: 3000,
      remark: `9000元3期分期,第${part + 1}期。门店翻新工程`,
    })),
  })
}
