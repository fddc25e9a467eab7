import type { Seeder } from '../../sampleData'
import { requestRevocation, approveOrReject, auditSetting } from '../../core'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { dividend, investment } from '../../records/money/equity'

/** Days ago, who, amount (below 0: taken out), and what for. */
const invested: [number, string, number, string][] = [
  [149, '沈嘉言', 300000, '设立出资，第一期'],
  [149, '方至诚', 200000, '设立出资，第一期'],
  [92, '周禾', 80000, '扩店增资'],
  [31, '方至诚', -30000, '个人周转，按协议撤回部分出资'],
]
const paidOut: [number, string, number, string][] = [
  [64, '沈嘉言', 18000, '上季度利润分红'],
  [64, '方至诚', 12000, '上季度利润分红'],
]

export const dependsOn = ['receivables']

/** Capital paid in and taken out, dividends; one of them awaits approval, and one investment its maker wants back. */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn }) => {
  const start = bookOn(daysAgo(150))
  const { id: paytype_id } = start.first(account, { paytype_name: '对公账号' }) ?? start.first(account)!
  const names = [...new Set(invested.map(([, name]) => name))]
  const shareholders = new Map(
    names.map((category_name, place) => [
      category_name,
      start.save(category, { category_type: 'shareholder', category_name, sort_id: place + 1 }).id,
    ]),
  )
  const common = (ago: number, name: string, detail: string) => ({
    date: daysAgo(ago),
    paytype_id,
    sponsor_id: shareholders.get(name)!,
    detail,
  })
  for (const [ago, name, money, detail] of invested)
    bookOn(daysAgo(ago)).save(investment, {
      ...common(ago, name, detail),
      money,
      category_id: money < 0 ? 2 : 1,
      charge_amount: ago === 92 ? 50 : 0,
    })
  for (const [ago, name, money, detail] of paidOut)
    bookOn(daysAgo(ago)).save(dividend, { ...common(ago, name, detail), money })

  const { id: user_id, real_name: user_name } = administrator.user
  for (const { approvalCode: workflow_type } of [investment, dividend])
    bookOn(daysAgo(5)).save(auditSetting, {
      workflow_type,
      audit_user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
    })
  bookOn(daysAgo(1)).save(dividend, { ...common(1, '周禾', '本季度利润分红'), money: 6000 })
  const doubled = bookOn(daysAgo(4)).save(investment, {
    ...common(4, '周禾', '二期出资'),
    money: 20000,
    category_id: 1,
  })
  approveOrReject(bookOn(daysAgo(4)), investment, doubled.id, { auditType: '1' })
  requestRevocation(bookOn(daysAgo(2)), investment, doubled.id, { remark: '重复录入，申请撤销' })
}
