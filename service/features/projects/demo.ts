import type { SeedContext } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { expenditure, income } from '../../records/money/bills'
import { category } from '../../records/masterData/categories'
import { project } from '../../records/masterData/projects'

export const dependsOn = ['staff', 'receivables']

const budgets = { 云杉咖啡新店布置: 60000, 南山小学美术节: 20000, 花艺市集: 4000, 门店翻新: 9000 }

/** Expenses have negative amounts. */
const bills: [daysAgo: number, project: string, category: string, amount: number, remark: string][] = [
  [24, '花艺市集', '采购支出', -1260, '花材和花瓶'],
  [13, '花艺市集', '销售收入', 3860, '首日摊位销售'],
  [12, '花艺市集', '销售收入', 5240, '次日摊位销售'],
  [12, '花艺市集', '服务收入', 1500, '现场花艺课'],
  [21, '线上商城', '销售收入', 4980, '商城订单货款'],
  [7, '线上商城', '销售收入', 6320, '商城订单货款'],
  [6, '线上商城', '办公费', -420, '商城域名和服务费'],
]

/**
 * Adds demo data: income, expenses and budgets of projects. Requires the demo data of the features that the constant
 * `dependsOn` lists above.
 */
export function seedDemo({ daysAgo, bookOn }: SeedContext): void {
  const book = bookOn(daysAgo(30))
  const projectId = (project_name: string) => book.first(project, { project_name })!.id
  for (const [name, budget] of Object.entries(budgets)) book.patch(project, projectId(name), { budget })

  const { id: paytype_id } = book.first(account, { paytype_name: '微信' })!
  const { id: sponsor_id } = book.first(category, { category_type: 'sponsor' })!
  for (const [ago, name, category_name, amount, detail] of bills)
    bookOn(daysAgo(ago)).save(amount > 0 ? income : expenditure, {
      money: Math.abs(amount),
      date: daysAgo(ago),
      category_id: book.first(category, { category_name })!.id,
      project_id: projectId(name),
      paytype_id,
      sponsor_id,
      detail,
    })
}
