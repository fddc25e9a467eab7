import { investmentTypes } from '../../../src/shared/equity'
import type { Seeder } from '../../sampleData'
import { requestRevocation, approveOrReject, auditSetting } from '../../core'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { dividend, investment } from '../../records/money/equity'

/** Days ago, shareholder, amount (below 0: withdrawn), purpose. */
const investments: [number, string, number, string][] = [
  [149, '沈嘉言', 300000, '设立出资，第一期'],
  [149, '方至诚', 200000, '设立出资，第一期'],
  [92, '周禾', 80000, '扩店增资'],
  [31, '方至诚', -30000, '个人周转，按协议撤回部分出资'],
]
const dividends: [number, string, number, string][] = [
  [64, '沈嘉言', 18000, '上季度利润分红'],
  [64, '方至诚', 12000, '上季度利润分红'],
]

export const dependsOn = ['receivables']

/**
 * Adds demo data: investments, withdrawals and dividends of shareholders. Requires the demo data of the features that the
 * constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn }) => {
  const start = bookOn(daysAgo(150))
  const { id: paytype_id } = start.first(account, { paytype_name: '对公账号' }) ?? start.first(account)!
  const names = [...new Set(investments.map(([, name]) => name))]
  const shareholders = new Map(
    names.map((category_name, index) => [
      category_name,
      start.save(category, { category_type: 'shareholder', category_name, sort_id: index + 1 }).id,
    ]),
  )
  const commonFields = (days: number, name: string, detail: string) => ({
    date: daysAgo(days),
    paytype_id,
    sponsor_id: shareholders.get(name)!,
    detail,
  })
  for (const [days, name, money, detail] of investments)
    bookOn(daysAgo(days)).save(investment, {
      ...commonFields(days, name, detail),
      money,
      category_id: money < 0 ? investmentTypes.withdrawal : investmentTypes.investment,
      charge_amount: days === 92 ? 50 : 0,
    })
  for (const [days, name, money, detail] of dividends)
    bookOn(daysAgo(days)).save(dividend, { ...commonFields(days, name, detail), money })

  const { id: user_id, real_name: user_name } = administrator.user
  for (const { approvalCode: workflow_type } of [investment, dividend])
    bookOn(daysAgo(5)).save(auditSetting, {
      workflow_type,
      audit_user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
    })
  bookOn(daysAgo(1)).save(dividend, { ...commonFields(1, '周禾', '本季度利润分红'), money: 6000 })
  const duplicate = bookOn(daysAgo(4)).save(investment, {
    ...commonFields(4, '周禾', '二期出资'),
    money: 20000,
    category_id: investmentTypes.investment,
  })
  approveOrReject(bookOn(daysAgo(4)), investment, duplicate.id, { auditType: '1' })
  requestRevocation(bookOn(daysAgo(2)), investment, duplicate.id, { remark: '重复录入，申请撤销' })
}
