import type { Seeder } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { expenditure, income } from '../../records/money/bills'
import { payable, receivable } from '../../records/money/debts'

export const dependsOn = ['receivables']

/**
 * Adds demo data that only reports need: overdue debts, a second handler, and bills that are split or have no category.
 * Requires the demo data of the features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ daysAgo, bookOn }) => {
  const start = bookOn(daysAgo(149))
  const categoryId = (category_type: string, category_name: string) =>
    start.first(category, { category_type, category_name })?.id ?? 0
  const party = (customer_name: string) => start.first(counterparty, { customer_name })!.id
  const handler = start.save(category, { category_type: 'sponsor', category_name: '沈嘉言', sort_id: 2 }).id
  const [cash, bank] = start.all(account, { order: 'sort_id', limit: 2 }).map(({ id }) => id) as [
    number,
    number,
  ]

  const saveDebt = (
    kind: typeof receivable,
    age: number,
    overdue: number,
    customerName: string,
    amount: number,
    remark: string,
  ) =>
    bookOn(daysAgo(Math.min(age, 149))).save(kind, {
      amount,
      remark,
      date: daysAgo(age),
      account_period: daysAgo(overdue),
      payee_id: party(customerName),
      category_id: categoryId(`${kind.name}type`, '货款'),
    })
  saveDebt(receivable, 270, 240, '老街理发店', 1860, '旧店招牌尾款')
  saveDebt(receivable, 165, 135, '小满烘焙', 2380, '糕点盒和贴纸')
  saveDebt(payable, 250, 205, '旧城木器', 3200, '展台定制尾款')
  saveDebt(payable, 160, 118, '稳固货架', 1750, '货架加装层板')

  const splitPart = (paytype_id: number, category_name: string, money: number) => ({
    paytype_id,
    money,
    category_id: categoryId('incometype', category_name),
  })
  bookOn(daysAgo(4)).save(income, {
    date: daysAgo(4),
    money: 3600,
    paytype_list: [splitPart(cash, '销售收入', 1200), splitPart(bank, '服务收入', 2400)],
    payee_id: party('蓝湾健身'),
    sponsor_id: handler,
    detail: '开业布置,货款付现金,服务费转账',
  })
  bookOn(daysAgo(7)).save(income, {
    date: daysAgo(7),
    money: 260,
    paytype_id: cash,
    sponsor_id: handler,
    detail: '旧纸箱卖给回收站',
  })
  bookOn(daysAgo(9)).save(expenditure, {
    date: daysAgo(9),
    money: 480,
    paytype_id: bank,
    category_id: categoryId('expendituretype', '差旅费'),
    payee_id: party('通达物流'),
    sponsor_id: handler,
    detail: '到供应商处看样',
  })
}
