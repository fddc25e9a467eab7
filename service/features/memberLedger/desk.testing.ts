import { balance } from '../../core'
import { counterparty } from '../../records/basics/counterparties'
import { project } from '../../records/basics/projects'
import { product } from '../../records/goods/products'
import { packageCount } from '../../records/members/packages'
import { savePointsRules } from '../../records/members/members'
import type { Reply } from '../../testing'
import { openShop } from '../trade/shop.testing'

/** A shop with two members, who earn a point for each yuan that they pay in, from their balance or in cash. */
export function openDesk(settings: object = {}) {
  const shop = openShop(settings)
  const { book, ask } = shop
  savePointsRules(book, {
    is_made_integral: 1,
    one_yuan_to_integral: 1,
    is_recharge_made_integral: 1,
    is_balance_made_integral: 1,
    is_cash_made_integral: 1,
    is_deduct_integral: 1,
    one_integral_to_yuan: 0.01,
  })
  const [payee_id, other] = ['林小满', '苏禾'].map(
    (customer_name, place) =>
      book.save(counterparty, { customer_name, mobile: `1390000000${place}` }, 0, {
        serverOnly: { is_member: 1 },
      }).id,
  ) as [number, number]
  const project_id = book.save(project, { project_name: '城南店', is_shop: 1 }).id
  const care = book.save(product, {
    product_name: '修剪',
    product_type: 5,
    unit: '次',
    category_id: shop.typed('servicetype', '养护'),
    sale_price: 30,
  }).id
  const member = (action: string, fields: object = {}) => ask(`MemberService.${action}`, fields)
  const at = { payee_id, project_id, date: '2026-03-15' }
  return {
    ...shop,
    member,
    payee_id,
    other,
    project_id,
    care,
    /** What a member holds: its balance, its points, and how many packages. */
    holds: (item = payee_id) => [
      balance(book, 'memberBalance', { item }).amount,
      balance(book, 'memberCredit', { item }).amount,
      packageCount(book, item, '2026-03-15'),
    ],
    recharge: (amount: number, give_amount = 0, more: object = {}): number =>
      member('Recharge', { ...at, amount, give_amount, paytype_id: shop.paytype_id, flow_type: 1, ...more })
        .id,
    /** Takes a payment from the balance (2), or changes it by hand (3, 4). */
    change: (flow_type: number, amount: number, more: object = {}): number =>
      member('SaveAccount', { ...at, flow_type, amount, ...more }).id,
    /** A package of five cares and two pots, to be used within so many days. */
    offer: (valid_days = 30): number =>
      member('SavePackageProduct', {
        product_name: '养护卡',
        sale_price: 120,
        valid_days,
        product_data: [
          { product_id: care, unit: '次', quantity: 5 },
          { product_id: shop.pot, unit: '个', quantity: 2 },
        ],
      }).id,
    /** An order of so many packages, settled in cash. */
    sellPackages(product_id: number, quantity: number): number {
      const product_data = [shop.line(quantity, { product_id, unit: '张', sale_price: 120 })]
      const id = shop.sell(0, { payee_id, is_member_order: 1, product_data })
      shop.receive(id, 120 * quantity)
      return id
    },
    /** What is left of the packages that a member holds, item by item. */
    left: (fields: object = {}): Reply[] =>
      member('SelectPackageProduct', { payee_id, list_type: 2, ...fields }).ProductList,
    use: ({ id, sub_product_id }: Reply, consume_quantity: number, more: object = {}): number =>
      member('PackageConsume', { ...at, product_data: [{ id, sub_product_id, consume_quantity }], ...more })
        .id,
    changePoints: (flow_type: number, integral: number): number =>
      member('SaveIntegral', { ...at, flow_type, integral }).id,
  }
}
