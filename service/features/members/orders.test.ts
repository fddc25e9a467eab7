import { expect, test } from 'vitest'
import { type Kind, type Right, type Rights, balance } from '../../core'
import type { Reply } from '../../testing'
import { income } from '../../records/money/bills'
import { memberBalance, memberCredit } from '../../records/members/balanceAndPoints'
import { openShop } from '../trade/shop.testing'

/** A shop with a member who has 100 yuan and 500 points. A point is worth 0.1 yuan; each yuan earns a point. */
function openCashier(settings: object = {}) {
  const shop = openShop({ sale_get_last_price: 1, ...settings })
  const member = (action: string, fields: object = {}): Reply => shop.ask(`MemberService.${action}`, fields)
  const level_id = member('SaveMemberLevel', { level_name: '银卡', discount_rate: 9 }).id
  const project_id = shop.ask('ProjectService.SaveProject', { project_name: '翠湖店', is_shop: 1 }).id
  const payee_id = member('SaveMember', {
    customer_name: '温悦',
    mobile: '13700000001',
    level_id,
    project_id,
  }).id
  const on = ['is_made_integral', 'is_balance_made_integral', 'is_cash_made_integral', 'is_deduct_integral']
  const rules = { ...Object.fromEntries(on.map((name) => [name, 1])), one_yuan_to_integral: 1 }
  member('SaveMemberSetting', { ...rules, one_integral_to_yuan: 0.1 })
  const entry = { payee_id, date: '2026-03-01' }
  shop.book.save(memberBalance, { ...entry, flow_type: 3, amount: 100 })
  shop.book.save(memberCredit, { ...entry, flow_type: 5, integral: 500 })
  const order = (quantity: number, more: object = {}) =>
    shop.sell(quantity, { payee_id, is_member_order: 1, ...more })
  const settle = (salesId: number, fields: object) =>
    shop.stock('SalesPayment', { salesId, op_type: 1, amount: 0, paytype_id: shop.paytype_id, ...fields })
  const holds = () => {
    const { MemberInfo } = member('GetMemberInfo', { memberId: payee_id })
    return [Number(MemberInfo.balance), MemberInfo.integral]
  }
  return { ...shop, member, payee_id, order, settle, holds }
}

test('an order is paid from balance, points and cash, the rest is owed; reopening it reverses everything', () => {
  const { ask, book, stock, sale, payee_id, order, settle, holds } = openCashier()
  const id = order(10)
  expect(sale(id).action_list).toMatchObject({ payment: '1', revoke: '0' })
  settle(id, { offset_balance: 60, offset_integral: 100, amount: 20 })
  // 60 + 10 + 20 of 100 yuan are paid. The balance and the cash earn points.
  expect(sale(id)).toMatchObject({ amount: '90.00', amount_balance: '10.00', order_status: 2 })
  expect(holds()).toEqual([40, 500 - 100 + 60 + 20])
  const bills = book.all(income, { where: { payee_id } })
  expect(bills.map(({ money, category_name }) => [money, category_name])).toEqual([[20, '销售出货']])
  const consumed = { relation_type: 11 }
  expect(ask('FinanceService.GetIncomeList', consumed).TotalMoney).toBe('20.00')
  expect(balance(book, 'receivable', { party: payee_id }).amount).toBe(10)

  stock('RevokeSales', { salesId: id })
  expect(holds()).toEqual([100, 500])
  expect(sale(id)).toMatchObject({ amount: '0.00', order_status: 1 })
  expect(book.all(income, { where: { payee_id } })).toEqual([])
})

test('a new order date also moves what the card has paid and earned', () => {
  const { book, stock, order, settle } = openCashier()
  const id = order(10)
  settle(id, { offset_balance: 60, offset_integral: 100, amount: 20 })
  stock('SaveRemark', { data_type: 1, data_id: id, date: '2026-02-27' })
  const dates = [income, memberBalance, memberCredit].map((kind: Kind) =>
    book.getOwned({ id }, kind).map(({ date }) => date),
  )
  const date = '2026-02-27'
  expect(dates).toEqual([[date], [date], [date, date, date]])
})

test.each([
  [{ offset_balance: 100.01 }, '会员余额仅剩100.00元'],
  [{ offset_integral: 501 }, '会员积分仅剩500'],
  [{ offset_balance: 90, offset_integral: 301 }, '积分最多抵扣30.00元'],
  [{ offset_balance: 90, amount: 40 }, '抵扣金额不能大于订单总额120.00'],
  [{ offset_balance: -1 }, '不能小于0'],
  [{ amount: 20, paytype_id: 0 }, '请选择支付账户'],
])('refuses a payment with %o', (fields, message) => {
  const { order, settle, holds } = openCashier()
  const id = order(12)
  expect(() => settle(id, fields)).toThrow(message)
  expect(holds()).toEqual([100, 500])
})

test('members are offered the price that they paid last, but the normal one in member sales', () => {
  const { stock, order, settle, payee_id, warehouse_id, pot, line } = openCashier()
  settle(order(1, { product_data: [line(1, { sale_price: 9 })] }), { offset_balance: 9 })
  const offered = (fields: object) => {
    const { ProductList } = stock('SelectProduct', { payee_id, warehouse_id, keyword: '花盆', ...fields })
    return ProductList.find(({ id }: Reply) => id === pot).sale_price
  }
  expect([offered({}), offered({ is_member_order: 1 })]).toEqual(['9', '10'])
})

test('member orders have their own list and rights, and are found by a search of all orders', () => {
  const { addUser, sell, order, sale, payee_id } = openCashier({ inventory_in_out: 1 })
  const [plain, own] = [sell(1), order(1)]
  const listed = (rights: Right[], fields: object = {}) => {
    const granted: Rights = {}
    for (const right of rights) {
      const [module, operation] = right.split('.') as ['member_sale_list', 'show']
      granted[module] = { ...granted[module], [operation]: 1 }
    }
    const { SalesList } = addUser(granted).ask('StockService.GetSalesList', { op_type: 1, ...fields })
    return SalesList.map(({ id, total_amount }: Reply) => [id, total_amount])
  }
  const money = 'stock_sale_list.viewfinanceinfo'
  expect(listed(['stock_sale_list.show', money])).toEqual([[plain, '10.00']])
  // Users who can see member orders can also see their amounts.
  for (const right of ['member_sale_list.show', 'consume_list.show'] as const)
    expect(listed([right], { is_member_order: 1 })).toEqual([[own, '10.00']])
  expect(() => listed(['stock_sale_list.show'], { is_member_order: 1 })).toThrow('暂无该权限')
  const search = { keyword: 'XS' }
  expect(listed(['stock_sale_list.show', money], search)).toEqual([[plain, '10.00']])
  expect(listed(['stock_sale_list.show', money, 'member_sale_list.show'], search)).toEqual([
    [own, '10.00'],
    [plain, '10.00'],
  ])
  expect(listed(['member_sale_list.show'], { payee_id })).toEqual([[own, '10.00']])

  const seen = (member_sale_list: object) => {
    const one = addUser({ member_sale_list: { show: 1, view: 1, ...member_sale_list } })
    const { action_list, total_amount } = one.ask('StockService.GetSalesInfo', { salesId: own }).salesInfo
    expect(total_amount).toBe(sale(own).total_amount)
    return { ...one, action_list }
  }
  expect(seen({}).action_list).toMatchObject({ payment: '0', edit: '0', copy: '0' })
  const cashier = seen({ add: 1 })
  expect(cashier.action_list).toMatchObject({ payment: '1', edit: '0', copy: '1', delete: '0' })
  const criteria = { memberId: payee_id, payee_id, op_type: 1 }
  for (const needed of [
    'MemberService.GetMemberSetting',
    'MemberService.GetMemberInfo',
    'FinanceService.GetPreReceivePayBalance',
  ])
    cashier.ask(needed, criteria)
  cashier.ask('StockService.SalesPayment', { salesId: own, amount: 0 })
  seen({ edit: 1 }).ask('StockService.StockInOut', { op_type: 1, data_id: own })
  expect(() => cashier.ask('StockService.SalesPayment', { salesId: plain, amount: 0 })).toThrow('暂无该权限')
})

test('a return refunds points in proportion to the returned goods', () => {
  const { order, settle, holds, sale, line } = openCashier()
  const salesId = order(10)
  // Points pay 30 of 100 yuan. The cash earns 70 points.
  settle(salesId, { offset_integral: 300, amount: 70 })
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const back = (quantity: number, fields: object) => {
    const product_data = [line(quantity, { refund_product_id })]
    const id = order(0, { op_type: 2, relation_id: salesId, product_data })
    expect(sale(id)).toMatchObject({
      refund_integral: 30 * quantity,
      refund_integral_money: `${3 * quantity}.00`,
    })
    expect(() => settle(id, { amount: 10 * quantity })).toThrow('将退回会员卡')
    settle(id, fields)
    return id
  }
  const part = back(4, { amount: 28 })
  expect(holds()).toEqual([100, 500 - 300 + 70 + 120 - 28])
  expect(sale(part)).toMatchObject({ amount_balance: '0.00' })
  back(6, { amount: 42 })
  expect(holds()).toEqual([100, 500])
})

test('a return gives back to the card what the card has paid, also if the member is hidden by then', () => {
  const { book, stock, member, order, settle, holds, sale, line, payee_id, state, ask } = openCashier()
  const salesId = order(10)
  // The balance pays 50.01 of 100 yuan, points 19.99, and money the rest.
  settle(salesId, { offset_balance: 50.01, offset_integral: 199.9, amount: 30 })
  member('SaveMember', { memberId: payee_id, status: 2 })
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const giveBack = (quantity: number, amount: number) => {
    const product_data = [line(quantity, { refund_product_id })]
    // The app returns members' orders on the form for all sales.
    const id = order(0, { op_type: 2, relation_id: salesId, product_data, is_member_order: 0 })
    expect(() => settle(id, { amount: amount + 0.01 })).toThrow('将退回会员卡')
    settle(id, { amount })
    expect(sale(id)).toMatchObject({ amount: `${quantity}0.00`, amount_balance: '0.00' })
    return id
  }
  giveBack(5, 15)
  const rest = giveBack(5, 15)
  expect([holds(), state().money]).toEqual([[100, 500], 0])
  const [refund] = member('GetAccountList', { payee_id }).AccountList
  expect(refund).toMatchObject({ flow_type_cn: '消费退回', amount: '25.00' })
  const spent = () => [
    member('GetAccountList', { payee_id, flow_type: 2 }).consume_amount,
    ask('FinanceService.TurnoverStatistic', {}).card_consume_amount,
    ask('FinanceService.GetIncomeList', { relation_type: 11 }).TotalMoney, // with money
  ]
  expect(spent()).toEqual(['0.00', '0.00', '0.00'])

  stock('RevokeSales', { salesId: rest })
  expect([holds()[0], spent()]).toEqual([75, ['25.00', '25.00', '15.00']])
  expect(sale(rest)).toMatchObject({ refund_balance: '25.00' })
  // What the member has spent of the refund can't be taken back.
  settle(rest, { amount: 15 })
  book.save(memberBalance, { payee_id, date: '2026-03-12', flow_type: 4, amount: -90 })
  expect(() => stock('RevokeSales', { salesId: rest })).toThrow('会员余额仅剩10.00元')
})

test('goods of a return that don’t belong to the order don’t affect its points', () => {
  const { order, settle, holds, sale, line } = openCashier()
  const salesId = order(10)
  settle(salesId, { offset_integral: 300, amount: 70 })
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const back = (...product_data: object[]) => order(0, { op_type: 2, relation_id: salesId, product_data })
  const part = back(line(4, { refund_product_id }), line(6))
  expect(sale(part)).toMatchObject({ refund_integral: 120, refund_integral_money: '12.00' })
  settle(part, { amount: 88 })
  expect(holds()).toEqual([100, 500 - 300 + 70 + 120 - 28])
  settle(back(line(6, { refund_product_id })), { amount: 42 })
  expect(holds()).toEqual([100, 500])
})
