import { documentTypes } from '../../../src/shared/documents'
import { packageListTypes } from '../../../src/shared/memberFlows'
import type { SeedContext } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { tradeSides } from '../../records/deals/tradeSides'
import { product, warehouse } from '../../records/goods/products'
import { FinanceService } from '../bills/billEntry'
import { closeDocument } from '../trade/closing'
import { saveDocument } from '../trade/documents'
import { MemberService as balanceAndPoints } from './balanceAndPoints'
import { MemberService as packages } from './packages'

export const dependsOn = ['members']

/** Recharges, with their bonus. */
const recharges: [daysAgo: number, member: string, amount: number, bonus: number, remark: string][] = [
  [72, '苏晓晴', 500, 50, '开学季充500送50'],
  [58, '马文博', 300, 0, ''],
  [33, '唐静怡', 1000, 120, '充1000送120'],
  [6, '白雨桐', 200, 0, ''],
]
/** Payments from the balance and manual changes, by `flow_type`. */
const balances: [daysAgo: number, member: string, flow_type: number, amount: number, remark: string][] = [
  [49, '苏晓晴', 2, 98, '水彩颜料'],
  [21, '唐静怡', 2, 260.5, '装裱两幅'],
  [20, '唐静怡', 4, 60.5, '装裱多收,另付现金'],
  [5, '白雨桐', 2, 45, ''],
  [4, '马文博', 3, 20, '生日礼金'],
]
const credits: [daysAgo: number, member: string, flow_type: number, integral: number, remark: string][] = [
  [30, '苏晓晴', 7, 100, '兑换帆布袋'],
  [12, '唐静怡', 5, 50, '推荐新会员'],
  [11, '马文博', 6, 30, '积分录入错误'],
]
/** Cash payments without an order. */
const cashPayments: [daysAgo: number, member: string, money: number, detail: string][] = [
  [15, '孟可', 38, '画框配件'],
  [3, '高明远', 126, '散装黏土'],
]

/** Packages on sale. */
const packageProducts: [name: string, price: number, validDays: number, items: [product: string, uses: number][]][] = [
  ['美术课堂十次卡', 880, 180, [['美术课堂体验', 10]]],
  ['亲子课堂月卡', 320, 30, [['美术课堂体验', 4]]],
  ['素描畅画卡', 198, 0, [['素描纸', 3], ['素描铅笔', 2]]],
] // prettier-ignore
/** Sold packages and their uses. */
const soldPackages: [daysAgo: number, member: string, packageName: string, uses: [daysAgo: number, item: string, quantity: number][]][] = [
  [62, '苏晓晴', '美术课堂十次卡', [[55, '美术课堂体验', 2], [41, '美术课堂体验', 2], [13, '美术课堂体验', 1]]],
  [80, '马文博', '亲子课堂月卡', [[66, '美术课堂体验', 2]]],
  [38, '唐静怡', '素描畅画卡', [[36, '素描纸', 3], [28, '素描铅笔', 2]]],
  [9, '唐静怡', '美术课堂十次卡', []],
] // prettier-ignore

/**
 * Adds demo data: recharges, payments and points of members, and packages that are partly used, used up and expired.
 * Requires the demo data of the features that the constant `dependsOn` lists above.
 */
export function seedDemo({ daysAgo, bookOn, callAction }: SeedContext): void {
  const start = bookOn(daysAgo(120))
  const wechat = (start.first(account, { paytype_name: '微信' }) ?? start.first(account))!.id
  const handler = start.first(category, { category_type: 'sponsor' })!.id
  const income = start.first(category, { category_type: 'incometype', category_name: '销售出货' })!.id
  const paid = { paytype_id: wechat, sponsor_id: handler, category_id: income }

  const memberVisit = (ago: number, name: string) => {
    const { id: payee_id, project_id } = start.first(counterparty, { customer_name: name, is_member: 1 })!
    return { payee_id, project_id, date: daysAgo(ago) }
  }

  for (const [ago, name, amount, give_amount, remark] of recharges)
    callAction(ago, balanceAndPoints.Recharge, {
      ...memberVisit(ago, name),
      ...paid,
      amount,
      give_amount,
      remark,
    })
  for (const [ago, name, flow_type, amount, remark] of balances)
    callAction(ago, balanceAndPoints.SaveAccount, { ...memberVisit(ago, name), flow_type, amount, remark })
  for (const [ago, name, flow_type, integral, remark] of credits)
    callAction(ago, balanceAndPoints.SaveIntegral, { ...memberVisit(ago, name), flow_type, integral, remark })
  for (const [ago, name, money, detail] of cashPayments)
    callAction(ago, FinanceService.SaveIncome, {
      ...memberVisit(ago, name),
      ...paid,
      income_date: daysAgo(ago),
      money,
      detail,
    })

  const productsByName = new Map(
    packageProducts.map(([product_name, sale_price, valid_days, items]) => {
      const product_data = items.map(([name, quantity]) => {
        const { id: product_id, unit } = start.first(product, { product_name: name })!
        return { product_id, product_name: name, unit, quantity }
      })
      const fields = { product_name, sale_price, valid_days, product_data }
      return [product_name, start.get(product, callAction(120, packages.SavePackageProduct, fields).id)]
    }),
  )
  const { id: warehouse_id } = start.all(warehouse, { order: 'sort_id' })[0]!
  for (const [ago, name, packageName, uses] of soldPackages) {
    const [book, at] = [bookOn(daysAgo(ago)), memberVisit(ago, name)]
    const { id: product_id, unit, sale_price } = productsByName.get(packageName)!
    const { id, total_amount } = saveDocument({ book }, tradeSides.sales, {
      ...at,
      warehouse_id,
      op_type: documentTypes.order,
      is_member_order: 1,
      product_list: [{ product_id, unit, quantity: 1, sale_price }],
    })
    closeDocument({ book }, tradeSides.sales, {
      salesId: `${id}`,
      amount: `${total_amount}`,
      paytype_id: `${wechat}`,
      sponsor_id: `${handler}`,
    })
    for (const [ago, item, consume_quantity] of uses) {
      const request = { payee_id: at.payee_id, list_type: packageListTypes.lines }
      const usableLines = callAction(ago, packages.SelectPackageProduct, request).ProductList
      const line = usableLines.find((row) => row.product_name === item)!
      const product_data = [{ ...line, consume_quantity }]
      callAction(ago, packages.PackageConsume, { ...memberVisit(ago, name), product_data })
    }
  }
}
