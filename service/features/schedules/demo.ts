import { Refusal, refuse } from '../../core'
import type { Seeder } from '../../sampleData'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { counterparty } from '../../records/basics/counterparties'
import { usualOf } from '../../records/basics/usual'
import { scheduledJob } from './booking'
import { FinanceService as splits } from './splits'
import { FinanceService as tasks } from './timing'

export const dependsOn = ['receivables']

/** Tasks at work: some have booked for months, one has ended, one lacks its account; and two amounts in instalments. */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn, contextOn, callAction }) => {
  const start = bookOn(daysAgo(150))
  const accountOf = (name: string) => start.first(account, { paytype_name: name })!.id
  const party = (name: string) => start.first(counterparty, { customer_name: name })!.id
  const filed = (type: string, name: string) => {
    const found = start.first(category, { category_type: type, category_name: name })
    return (found ?? start.first(category, { category_type: type }) ?? refuse(type)).id
  }
  const bank = accountOf('对公账号')
  const { sponsor_id } = usualOf(bookOn(daysAgo()), administrator.user.id)

  /** A task that was set up some days ago, for the time from one day to another. */
  const plan = (ago: number, [from, to]: [number, number], fields: Record<string, string | number>) => {
    const all = { submit_type: 2, start_time: daysAgo(from), end_time: daysAgo(to), frequency: 1, ...fields }
    callAction(ago, tasks.SaveTiming!, all)
  }

  plan(126, [125, -210], {
    timing_type: 2,
    rule_mode: 3,
    repeat_day: 1,
    amount: 6800,
    category_id: filed('expendituretype', '房租水电'),
    paytype_id: bank,
    sponsor_id,
    detail: '门店房租',
  })
  plan(110, [108, 40], {
    timing_type: 2,
    rule_mode: 1,
    frequency: 30,
    amount: 450,
    category_id: filed('expendituretype', '办公费'),
    paytype_id: bank,
    sponsor_id,
    detail: '打印机租用',
  })
  plan(64, [60, -60], {
    timing_type: 1,
    rule_mode: 2,
    day_of_week: '1',
    amount: 320,
    category_id: filed('incometype', '其他收入'),
    paytype_id: accountOf('微信'),
    sponsor_id,
    detail: '周末场地出租',
  })
  plan(80, [75, -200], {
    timing_type: 3,
    rule_mode: 3,
    repeat_day: 25,
    amount: 1200,
    category_id: filed('receivabletype', '货款'),
    payee_id: party('云杉咖啡'),
    detail: '每月耗材包',
  })
  plan(70, [66, -200], {
    timing_type: 4,
    rule_mode: 3,
    repeat_day: 31,
    amount: 780,
    category_id: filed('payabletype', '费用'),
    payee_id: party('安达快递'),
    detail: '快递月结',
  })

  const old = bookOn(daysAgo(50)).save(account, { paytype_name: '旧储蓄卡' })
  plan(48, [20, -160], {
    timing_type: 2,
    rule_mode: 1,
    frequency: 30,
    amount: 198,
    category_id: filed('expendituretype', '办公费'),
    paytype_id: old.id,
    sponsor_id,
    detail: '收银软件订阅',
  })
  bookOn(daysAgo(30)).remove(account, old.id)

  for (const instalment of scheduledJob.findDue(start, daysAgo())) {
    const context = contextOn(instalment.date)
    try {
      scheduledJob.run(instalment, context)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      scheduledJob.onRefused(instalment, context, error.message)
    }
  }

  const months = (count: number, from: number) =>
    Array.from({ length: count }, (_, month) => daysAgo(from - 30 * month))
  callAction(124, splits.SaveDivideExpenditure!, {
    money: 1500,
    category_id: filed('expendituretype', '办公费'),
    paytype_id: bank,
    sponsor_id,
    divide_list: months(5, 124).map((expenditure_date, part) => ({
      expenditure_date,
      money: 300,
      detail: `1500元5期分摊,第${part + 1}期。设计软件`,
    })),
  })
  callAction(16, splits.SaveDivideReceivable!, {
    amount: 9000,
    category_id: filed('receivabletype', '服务费'),
    payee_id: party('蓝湾健身'),
    divide_list: months(3, -10).map((account_period, part) => ({
      account_period,
      date: daysAgo(16),
      amount: 3000,
      remark: `9000元3期分期,第${part + 1}期。门店翻新工程`,
    })),
  })
}
