import { balance } from '../../core'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { product } from '../../records/goods/products'
import { countUsablePackages } from '../../records/members/packages'
import { savePointsRules } from '../../records/members/members'
import type { Reply } from '../../testing'
import { openShop } from '../trade/shop.testing'

/**
 * Opens a sample shop with two members and returns functions that send requests for them. Members earn a point for each yuan
 * that they recharge, or pay from their balance or in cash. `settings` are those of the company.
 */
export function openMemberShop(settings: object = {}) {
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
    (customer_name, index) =>
      book.create(
        counterparty,
        { customer_name, mobile: `1390000000${index}` },
        {
          serverOnly: { is_member: 1 },
        },
      ).id,
  ) as [number, number]
  const project_id = book.save(project, { project_name: '城南店', is_shop: 1 }).id
  const care = book.save(product, {
    product_name: '修剪',
    product_type: 5,
    unit: '次',
    category_id: shop.typed('servicetype', '养护'),
    sale_price: 30,
  }).id
  const callMemberAction = (action: string, fields: object = {}) => ask(`MemberService.${action}`, fields)
  const at = { payee_id, project_id, date: '2026-03-15' }
  return {
    ...shop,
    member: callMemberAction,
    payee_id,
    other,
    project_id,
    care,
    /** Returns a member's balance, points and number of usable packages. */
    getHoldings: (item = payee_id) => [
      balance(book, 'memberBalance', { item }).amount,
      balance(book, 'memberCredit', { item }).amount,
      countUsablePackages(book, item, '2026-03-15'),
    ],
    recharge: (amount: number, give_amount = 0, fields: object = {}): number =>
      callMemberAction('Recharge', {
        ...at,
        amount,
        give_amount,
        paytype_id: shop.paytype_id,
        flow_type: 1,
        ...fields,
      }).id,
    /** Saves a payment from the balance (`flow_type` 2), or a manual increase (3) or decrease (4). */
    changeBalance: (flow_type: number, amount: number, fields: object = {}): number =>
      callMemberAction('SaveAccount', { ...at, flow_type, amount, ...fields }).id,
    /** Creates a package product with five services and two pots, and returns its id. `valid_days` 0 never expires. */
    createPackage: (valid_days = 30): number =>
      callMemberAction('SavePackageProduct', {
        product_name: '养护卡',
        sale_price: 120,
        valid_days,
        product_data: [
          { product_id: care, unit: '次', quantity: 5 },
          { product_id: shop.pot, unit: '个', quantity: 2 },
        ],
      }).id,
    /** Sells packages to the first member for cash, and returns the order's id. */
    sellPackages(product_id: number, quantity: number): number {
      const product_data = [shop.line(quantity, { product_id, unit: '张', sale_price: 120 })]
      const id = shop.sell(0, { payee_id, is_member_order: 1, product_data })
      shop.receive(id, 120 * quantity)
      return id
    },
    /** Lists the lines with remaining uses in the member's packages. */
    remainingUses: (fields: object = {}): Reply[] =>
      callMemberAction('SelectPackageProduct', { payee_id, list_type: 2, ...fields }).ProductList,
    usePackage: ({ id, sub_product_id }: Reply, consume_quantity: number, fields: object = {}): number =>
      callMemberAction('PackageConsume', {
        ...at,
        product_data: [{ id, sub_product_id, consume_quantity }],
        ...fields,
      }).id,
    changePoints: (flow_type: number, integral: number): number =>
      callMemberAction('SaveIntegral', { ...at, flow_type, integral }).id,
  }
}
