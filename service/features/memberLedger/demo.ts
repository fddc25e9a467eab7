import type { SeedContext } from '../../sampleData'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { counterparty } from '../../records/basics/counterparties'
import { tradeSides } from '../../records/deals/sides'
import { product, warehouse } from '../../records/goods/products'
import { FinanceService } from '../bills/billEntry'
import { closeDeal } from '../trade/closing'
import { enterDocument } from '../trade/documents'
import { MemberService as ledgers } from './ledgers'
import { MemberService as packages } from './packages'

export const dependsOn = ['members']

/** What members have paid in, days ago, and what they got on top. */
const recharges: [ago: number, member: string, amount: number, gift: number, remark: string][] = [
  [72, '苏晓晴', 500, 50, '开学季充500送50'],
  [58, '马文博', 300, 0, ''],
  [33, '唐静怡', 1000, 120, '充1000送120'],
  [6, '白雨桐', 200, 0, ''],
]
/** What they have paid from that, and what was put right by hand: the flows of a balance. */
const balances: [ago: number, member: string, flow_type: number, amount: number, remark: string][] = [
  [49, '苏晓晴', 2, 98, '水彩颜料'],
  [21, '唐静怡', 2, 260.5, '装裱两幅'],
  [20, '唐静怡', 4, 60.5, '装裱多收,另付现金'],
  [5, '白雨桐', 2, 45, ''],
  [4, '马文博', 3, 20, '生日礼金'],
]
const credits: [ago: number, member: string, flow_type: number, integral: number, remark: string][] = [
  [30, '苏晓晴', 7, 100, '兑换帆布袋'],
  [12, '唐静怡', 5, 50, '推荐新会员'],
  [11, '马文博', 6, 30, '积分录入错误'],
]
/** What they have paid in cash without an order. */
const collected: [ago: number, member: string, money: number, detail: string][] = [
  [15, '孟可', 38, '画框配件'],
  [3, '高明远', 126, '散装黏土'],
]

/** Packages: price, days, and the uses that they are good for. */
const offers: [name: string, price: number, days: number, items: [string, number][]][] = [
  ['美术课堂十次卡', 880, 180, [['美术课堂体验', 10]]],
  ['亲子课堂月卡', 320, 30, [['美术课堂体验', 4]]],
  ['素描畅画卡', 198, 0, [['素描纸', 3], ['素描铅笔', 2]]],
] // prettier-ignore
/** Who has bought which, days ago, and on which days how much of it was used. */
const sold: [ago: number, member: string, offer: string, uses: [ago: number, item: string, quantity: number][]][] = [
  [62, '苏晓晴', '美术课堂十次卡', [[55, '美术课堂体验', 2], [41, '美术课堂体验', 2], [13, '美术课堂体验', 1]]],
  [80, '马文博', '亲子课堂月卡', [[66, '美术课堂体验', 2]]],
  [38, '唐静怡', '素描畅画卡', [[36, '素描纸', 3], [28, '素描铅笔', 2]]],
  [9, '唐静怡', '美术课堂十次卡', []],
] // prettier-ignore

/** What members have paid in and spent: recharges, payments, points, and packages half used, used up and expired. */
export function seedDemo({ daysAgo, bookOn, callAction }: SeedContext): void {
  const start = bookOn(daysAgo(120))
  const wechat = (start.first(account, { paytype_name: '微信' }) ?? start.first(account))!.id
  const handler = start.first(category, { category_type: 'sponsor' })!.id
  const income = start.first(category, { category_type: 'incometype', category_name: '销售出货' })!.id
  const paid = { paytype_id: wechat, sponsor_id: handler, category_id: income }

  const visit = (ago: number, name: string) => {
    const { id: payee_id, project_id } = start.first(counterparty, { customer_name: name, is_member: 1 })!
    return { payee_id, project_id, date: daysAgo(ago) }
  }

  for (const [ago, name, amount, give_amount, remark] of recharges)
    callAction(ago, ledgers.Recharge, { ...visit(ago, name), ...paid, amount, give_amount, remark })
  for (const [ago, name, flow_type, amount, remark] of balances)
    callAction(ago, ledgers.SaveAccount, { ...visit(ago, name), flow_type, amount, remark })
  for (const [ago, name, flow_type, integral, remark] of credits)
    callAction(ago, ledgers.SaveIntegral, { ...visit(ago, name), flow_type, integral, remark })
  for (const [ago, name, money, detail] of collected)
    callAction(ago, FinanceService.SaveIncome, {
      ...visit(ago, name),
      ...paid,
      income_date: daysAgo(ago),
      money,
      detail,
    })

  const offered = new Map(
    offers.map(([product_name, sale_price, valid_days, items]) => {
      const product_data = items.map(([name, quantity]) => {
        const { id: product_id, unit } = start.first(product, { product_name: name })!
        return { product_id, product_name: name, unit, quantity }
      })
      const fields = { product_name, sale_price, valid_days, product_data }
      return [product_name, start.get(product, callAction(120, packages.SavePackageProduct, fields).id)]
    }),
  )
  const { id: warehouse_id } = start.all(warehouse, { order: 'sort_id' })[0]!
  for (const [ago, name, offer, uses] of sold) {
    const [book, at] = [bookOn(daysAgo(ago)), visit(ago, name)]
    const { id: product_id, unit, sale_price } = offered.get(offer)!
    const { id, total_amount } = enterDocument({ book }, tradeSides.sales, {
      ...at,
      warehouse_id,
      op_type: 1,
      is_member_order: 1,
      product_list: [{ product_id, unit, quantity: 1, sale_price }],
    })
    closeDeal({ book }, tradeSides.sales, {
      salesId: `${id}`,
      amount: `${total_amount}`,
      paytype_id: `${wechat}`,
      sponsor_id: `${handler}`,
    })
    for (const [ago, item, consume_quantity] of uses) {
      const asked = { payee_id: at.payee_id, list_type: 2 }
      const held = callAction(ago, packages.SelectPackageProduct, asked).ProductList
      const line = held.find((each) => each.product_name === item)!
      const product_data = [{ ...line, consume_quantity }]
      callAction(ago, packages.PackageConsume, { ...visit(ago, name), product_data })
    }
  }
}
