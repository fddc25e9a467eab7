import { expect, test } from 'vitest'
import {
  Book,
  accountBook,
  auditSetting,
  balance,
  balancesBy,
  clearDatasets,
  company as companies,
  rightsFor,
  periodLock,
} from '../../core'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty, subUnit } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { product, warehouse } from '../../records/goods/products'
import { removeSurplusSerials, countSurplusSerials } from '../../records/goods/serialNumbers'
import { employee } from '../../records/masterData/staff'
import { closeAndMoveGoods } from '../../records/deals/closeDocument'
import { commission } from '../../records/deals/commissions'
import { sales } from '../../records/deals/documents'
import { tradeSides } from '../../records/deals/tradeSides'
import { receivable } from '../../records/money/debts'
import { pettyCash } from '../../records/money/loans'
import type { Reply } from '../../testing'
import { closeDocument } from './closing'
import { openShop } from './shop.testing'

test('closing an order books money, debt, goods and cost, and reopening it reverses them', () => {
  const { ask, sell, sale, receive, state, stock, pot, book } = openShop()
  const before = state()
  const id = sell(4, {
    carriage: 5,
    discount_amount: 1,
    product_data: [{ product_id: pot, unit: '个', quantity: 4, sale_price: 10, tax_rate: 13 }],
  })
  expect(sale(id)).toMatchObject({
    order_no: 'XS260315-0001',
    order_status_cn: '意向订单',
    total_amount: '49.20',
    amount: '0.00',
    amount_balance: '49.20',
    product_list: [{ tax: '5.20', amount_include_tax: '45.20', price_include_tax: 11.3, stock_count: 40 }],
    action_list: { payment: '1', revoke: '0', edit: '1', delete: '1', stock_out: '0' },
  })
  expect(state()).toEqual(before)
  receive(id, 20)
  expect(state()).toEqual({ stock: 36, money: 20, owed: 29.2, owing: 0 })
  expect(sale(id)).toMatchObject({
    order_status_cn: '已成交',
    amount: '20.00',
    amount_balance: '29.20',
    income_list: [{ amount: '20.00' }],
    receivable_list: [{ amount: '29.20', amount_balance: '29.20', account_period: '2026-04-10' }],
    action_list: { payment: '0', revoke: '1', edit: '0', delete: '0' },
  })
  expect(balancesBy(book, 'trade', 'item').get(pot)).toMatchObject({ charge: 24 })
  expect(() => receive(id, 1)).toThrow('该订单已成交,不能重复处理')
  expect(() => stock('DeleteSales', { salesId: id })).toThrow('该订单已成交')
  expect(stock('GetSalesList', { op_type: 1 })).toMatchObject({
    RecordCount: 1,
    total_amount: '49.20',
    amount: '20.00',
    amount_balance: '29.20',
  })
  const [paid] = sale(id).income_list
  stock('RevokeSales', { salesId: id })
  expect(state()).toEqual(before)
  // Its former bill is still shown, but can't be saved again on its own.
  expect(() => ask('FinanceService.SaveIncome', { incomeId: paid.id, money: 20 })).toThrow('由关联单据生成')
  expect(state()).toEqual(before)
  stock('DeleteSales', { salesId: id })
  expect(stock('GetSalesList', { op_type: 1 }).RecordCount).toBe(0)
})

test('closing an order refuses invalid payments', () => {
  const { sell, receive, stock, sale, paytype_id, book, state } = openShop()
  const id = sell(10)
  for (const [amount, more, message] of [
    [101, {}, '输入金额不能大于订单总额100.00'],
    [-1, {}, '输入金额不能小于0'],
    ['abc', {}, '不是有效的数字'],
    [10, { category_id: 0 }, '请选择收入类别'],
    [10, { paytype_id: 0 }, '请选择支付账户'],
    [10, { charge_amount: 11 }, '输入金额不能小于手续费'],
    [0, { is_pre_amount_offset: 1 }, '该来往单位没有可抵扣的预收货款'],
    [10, { paytype_list: [{ paytype_id, money: 9 }] }, '订单金额与各账户金额之和不一致'],
  ] as const)
    expect(() => receive(id, amount, more)).toThrow(message)
  const other = book.save(account, { paytype_name: '微信' }).id
  receive(id, 90, {
    charge_amount: 50,
    paytype_list: [
      { paytype_id, money: 60, charge_amount: 1.5 },
      { paytype_id: other, money: 30, charge_amount: 0 },
    ],
  })
  expect(sale(id).income_list).toMatchObject([{ amount: '60.00' }, { amount: '30.00' }])
  expect(state()).toMatchObject({ money: 88.5, owed: 10 })
  expect(() => sell(31)).not.toThrow()
  const tooMany = sell(31)
  expect(() => receive(tooMany, 0)).toThrow('[花盆]在主仓的库存不足,现有30')
  expect(stock('GetSalesInfo', { salesId: tooMany }).salesInfo.order_status).toBe(1)
})

test('an advance can pay an order, and petty cash a purchase, and both count for the project', () => {
  const { ask, sell, receive, buy, pay, sale, bought, payee_id, paytype_id, book, state } = openShop()
  const project_id = book.create(project, { project_name: '花房' }, { serverOnly: { budget: 100 } }).id
  const before = { payee_id, paytype_id, amount: 50, date: '2026-03-01' }
  ask('FinanceService.SavePreReceivable', { ...before, add_type: 'pre_receive' })
  ask('FinanceService.SavePrePayable', { ...before, add_type: 'pre_pay' })
  const id = sell(10, { project_id })
  expect(() => receive(id, 30, { offset_preamount: 71 })).toThrow('抵扣金额不能大于70.00')
  expect(() => receive(id, 30, { offset_preamount: 51 })).toThrow('金额不能大于预收货款余额50.00')
  receive(id, 30, { is_pre_amount_offset: 1 })
  expect(sale(id)).toMatchObject({
    amount: '80.00',
    income_list: [{ amount: '30.00' }],
    prereceivable_list: [{ amount: '50.00', category_name: '预收货款消费' }],
    receivable_list: [{ amount: '20.00' }],
  })
  expect(balance(book, 'prereceivable', { party: payee_id }).amount).toBe(0)
  const purchase = buy(10, { project_id })
  pay(purchase, 0, { is_pre_amount_offset: 1 })
  expect(bought(purchase)).toMatchObject({ expenditure_list: [], prepayable_list: [{ amount: '50.00' }] })
  const figures = () => ask('ProjectService.GetProjectInfo', { projectId: project_id })
  const budget = () => ask('ProjectService.GetBudgetList', { keyword: '花房' }).BudgetList[0]
  expect(figures()).toMatchObject({ income_sum: '80.00', expenditure_sum: '50.00', profit_sum: '30.00' })
  expect(budget()).toMatchObject({ paid_amount: '50.00', payable_amount: '20.00', balance: '30.00' })
  ask('StockService.RevokePurchase', { purchaseId: purchase })
  expect(balance(book, 'prepayable', { party: payee_id }).amount).toBe(50)

  const employee_id = book.save(employee, { real_name: '周禾' }).id
  book.save(pettyCash, { category_id: 3, employee_id, money: 40, date: '2026-03-02', paytype_id })
  const wanted = buy(10, { employee_id })
  // The amount that the page shows is refused if part of the balance was used meanwhile.
  const told = { is_petty_cash_offset: 1, petty_cash_amount: 41 }
  expect(() => pay(wanted, 0, told)).toThrow('金额不能大于备用金余额40.00')
  pay(wanted, 0, { is_petty_cash_offset: 1 })
  expect(balance(book, 'petty_cash', { party: employee_id }).amount).toBe(0)
  expect(bought(wanted)).toMatchObject({ amount: '40.00', payable_list: [{ amount: '30.00' }] })
  expect(state()).toMatchObject({ owing: 30, stock: 40 })
  ask('StockService.RevokePurchase', { purchaseId: wanted })
  expect(balance(book, 'petty_cash', { party: employee_id }).amount).toBe(40)
})

test('goods that are delivered without a payment wait for the approval of their document', () => {
  const { sell, state, stock, book } = openShop()
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 11, audit_mode: 1, audit_user_list: user_list })
  const salesId = sell(4)
  closeAndMoveGoods(book, tradeSides.sales, book.get(tradeSides.sales.kind, salesId))
  expect(state()).toEqual({ stock: 40, money: 0, owed: 0, owing: 0 })
  stock('AuditSales', { salesId, auditType: 1 })
  expect(state()).toEqual({ stock: 36, money: 0, owed: 0, owing: 0 })
})

test("a return can't exceed the sale, and is offset against the sale's open amount", () => {
  const { sell, receive, stock, sale, state, line } = openShop()
  const older = sell(1)
  receive(older, 0)
  const id = sell(5)
  receive(id, 20)
  const [sold] = sale(id).product_list
  const back = (quantity: number, more: object = {}): number =>
    sell(quantity, {
      op_type: 2,
      relation_id: id,
      product_data: [line(quantity, { refund_product_id: sold.id })],
      ...more,
    })
  expect(() => back(6)).toThrow('退货数量不能大于销售数量')
  const returned = back(4)
  expect(sale(id)).toMatchObject({ product_list: [{ refund_quantity: 4 }], refund_list: [{ id: returned }] })
  expect(() => back(2)).toThrow('退货数量不能大于销售数量')
  expect(sale(id).action_list.refund).toBe('1')
  const last = back(1)
  expect(sale(id).action_list.refund).toBe('0')
  stock('DeleteSales', { salesId: last })
  expect(() => stock('RevokeSales', { salesId: id })).toThrow('该订单已有退货单')
  receive(returned, 5)
  // 30 yuan were open for the sale and 10 for the older one. 35 of the 40 are offset, first those of the sale.
  expect(state()).toEqual({ stock: 38, money: 15, owed: 5, owing: 0 })
  // Only received or refunded money counts as paid.
  expect(sale(id)).toMatchObject({ amount: '20.00', amount_balance: '0.00', set_off: '30.00' })
  expect(sale(older)).toMatchObject({ amount: '0.00', amount_balance: '5.00' })
  expect(sale(returned)).toMatchObject({ amount: '5.00', source_list: [{ id }] })
  stock('RevokeSales', { salesId: returned })
  expect(state()).toMatchObject({ stock: 34, money: 20, owed: 40 })
})

test.each([
  ['one by one', [1, 1, 1], '0.00'],
  ['with one return deleted and entered again', [1, 1, 1, 0, 1], '0.00'],
  ['the last one at another price', [1, 1, { sale_price: 3 }], '0.38'],
])('the returns of a sale add up to its amount, %s', (_, steps, open) => {
  const { sell, receive, stock, sale, line } = openShop()
  const goods = { sale_price: 3.33, tax_rate: 13 }
  const salesId = sell(0, { product_data: [line(3, goods)] })
  receive(salesId, 0)
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const returns: number[] = []
  for (const step of steps) {
    if (step) {
      const product_data = [line(1, { ...goods, ...(typeof step === 'object' && step), refund_product_id })]
      const id = sell(0, { op_type: 2, relation_id: salesId, product_data })
      receive(id, 0)
      returns.push(id)
    } else {
      const salesId = returns[1]!
      stock('RevokeSales', { salesId })
      stock('DeleteSales', { salesId })
    }
  }
  expect(sale(salesId)).toMatchObject({ total_amount: '11.29', amount_balance: open })
})

test('all pieces can be sold by the square metre, although three sales add up to 40.00001', () => {
  const { book, pot, line, sell, receive, state } = openShop()
  book.patch(product, pot, { is_multi_unit: 1, vice_unit1: '平方米', vice_unit_ratio1: 2.77777778 })
  for (const quantity of [4.7, 4.7, 5])
    receive(sell(0, { product_data: [line(quantity, { unit: '平方米' })] }), 0)
  expect(state().stock).toBeCloseTo(0, 4)
})

test('after a single rod has come back, the rest of its bundle can, too', () => {
  const { book, pot, line, sell, receive, sale } = openShop()
  const units = { vice_unit1: '捆', vice_unit_ratio1: 2.118, vice_unit2: '根', vice_unit_ratio2: 0.007992 }
  book.patch(product, pot, { is_multi_unit: 1, ...units })
  const relation_id = sell(0, { product_data: [line(1, { unit: '捆' })] })
  receive(relation_id, 0)
  const [{ id: refund_product_id }] = sale(relation_id).product_list
  const giveBack = (quantity: number, unit: string) =>
    sell(0, { op_type: 2, relation_id, product_data: [line(quantity, { unit, refund_product_id })] })
  giveBack(1, '根')
  const [{ refund_quantity }] = sale(relation_id).product_list
  giveBack(1 - refund_quantity, '捆')
  expect(sale(relation_id).action_list.refund).toBe('0')
})

test('pots from a box that was sold can come back one by one, at the cost and price of the box', () => {
  const { book, pot, line, sell, receive, sale } = openShop()
  book.patch(product, pot, { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 })
  const relation_id = sell(0, { product_data: [line(2, { unit: '箱', sale_price: 100 })] })
  receive(relation_id, 0)
  const [{ id: refund_product_id }] = sale(relation_id).product_list
  const giveBack = (quantity: number, unit: string, sale_price: number) => {
    const product_data = [line(quantity, { unit, sale_price, refund_product_id })]
    const id = sell(0, { op_type: 2, relation_id, product_data })
    receive(id, 0)
    return sale(id)
  }
  expect(giveBack(7, '个', 8.33333333)).toMatchObject({
    total_amount: '58.33',
    product_list: [{ purchase_price: 6 }],
  })
  expect(() => giveBack(2, '箱', 100)).toThrow('退货数量不能大于销售数量')
  // The last goods settle the cents.
  giveBack(1, '箱', 100)
  expect(giveBack(5, '个', 8.33333333).total_amount).toBe('41.67')
  expect(sale(relation_id)).toMatchObject({ amount_balance: '0.00', action_list: { refund: '0' } })
})

test('a new order starts with the employee of the last one, until the company switches that off', () => {
  const { ask, sell, stock, payee_id, book } = openShop()
  const seller = book.save(employee, { real_name: '江晚' }).id
  sell(1, { employee_id: seller })
  const setting = () => ask('UserService.GetCompanyInfo').CompanyInfo.is_sync_last_payee_employee
  const suggested = () => stock('GetLastPayeeEmployee', { payee_id, order_type: 1 }).employee_id
  expect([setting(), suggested()]).toEqual([1, seller])
  ask('UserService.SaveCompanyInfo', { is_sync_last_payee_employee: 2 })
  expect([setting(), suggested()]).toEqual([2, undefined])
})

test("a return of a sale can contain other goods, which don't count for the sale", () => {
  const { sell, receive, sale, state, line, book, pot, typed, stock, warehouse_id } = openShop()
  const seller = book.save(employee, { real_name: '江晚' }).id
  book.patch(product, pot, { sales_commission_rate: 10 })
  const salesId = sell(4, { employee_id: seller })
  receive(salesId, 40)
  const [{ id: refund_product_id }] = sale(salesId).product_list
  book.patch(product, pot, { sales_commission_rate: 20 })
  const soil = book.save(product, {
    product_name: '花土',
    category_id: typed('producttype'),
    unit: '个',
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 12,
    purchase_price: 3,
  }).id
  const back = sell(0, {
    op_type: 2,
    relation_id: salesId,
    employee_id: seller,
    product_data: [
      line(3, { refund_product_id }),
      line(2), // from another day
      line(1, { product_id: soil, unit: '箱', sale_price: 60 }),
    ],
  })
  expect(sale(salesId).product_list).toMatchObject([{ refund_quantity: 3 }])
  receive(back, 110)
  expect(state()).toEqual({ stock: 41, money: -70, owed: 0, owing: 0 })
  expect(balance(book, 'stock', { item: soil, party: warehouse_id }).quantity).toBe(12)
  expect(sale(back).product_list).toMatchObject([
    { purchase_price: 6, sales_commission_amount: 3 },
    { purchase_price: 6, sales_commission_amount: 4, refund_product_id: 0 },
    { purchase_price: 36, sales_commission_amount: 0, refund_product_id: 0 },
  ])
  // The rest of the sale can still be returned.
  sell(0, { op_type: 2, relation_id: salesId, product_data: [line(1, { refund_product_id })] })
  expect(sale(salesId).action_list.refund).toBe('0')
  expect(() => stock('RevokeSales', { salesId })).toThrow('该订单已有退货单')
})

test('overpaid sales and returns have a negative open amount everywhere', () => {
  const { ask, sell, receive, sale, stock, line, typed, paytype_id, payee_id } = openShop({
    receivable_payable_balance_minus: 1,
  })
  const id = sell(10)
  receive(id, 0)
  const [debt] = sale(id).receivable_list
  const bill = { income_date: '2026-03-12', payee_id, paytype_id, category_id: typed('incometype') }
  ask('FinanceService.SaveIncome', { ...bill, money: 120, relation_id: debt.id, relation_type: 1 })
  const overpaid = { total_amount: '100.00', amount: '120.00', amount_balance: '-20.00' }
  expect(sale(id)).toMatchObject(overpaid)
  const listed = (op_type: 1 | 2) => stock('GetSalesList', { op_type })
  expect(listed(1)).toMatchObject({ ...overpaid, SalesList: [overpaid] })
  // The debt of a return has the opposite direction.
  const [{ id: refund_product_id }] = sale(id).product_list
  const product_data = [line(3, { refund_product_id })]
  const returned = sell(0, { op_type: 2, relation_id: id, product_data })
  receive(returned, 10)
  const owing = { total_amount: '30.00', amount: '10.00', amount_balance: '20.00' }
  expect(listed(2)).toMatchObject({ ...owing, SalesList: [owing] })
  // The return pays another sale by itself. The overpaid amount waits for the user, since the payment may be corrected.
  const other = sell(5)
  receive(other, 0)
  expect(sale(id).amount_balance).toBe('-20.00')
  const credit = { data_id: debt.id, cancellation_type: 1, cancellation_amount: 20 }
  const [owed] = sale(other).receivable_list
  ask('FinanceService.MinusHGCancellation', { ...credit, cancellation_ids: owed.id })
  expect(sale(id)).toMatchObject({ amount: '120.00', amount_balance: '0.00', set_off: '-20.00' })
  expect(sale(other)).toMatchObject({ amount: '0.00', amount_balance: '10.00', set_off: '40.00' })
})

test.each([
  ['before', [0, 1]],
  ['after', [1, 0]],
])(
  'goods that come back without a refund %s another sale pay for it, until one of them is reopened',
  (_, order) => {
    const { sell, receive, sale, stock, line } = openShop()
    const paid = sell(8)
    receive(paid, 80)
    const [{ id: refund_product_id }] = sale(paid).product_list
    const back = sell(0, { op_type: 2, relation_id: paid, product_data: [line(8, { refund_product_id })] })
    const other = sell(10)
    const documents = [
      { salesId: back, close: () => receive(back, 0) },
      { salesId: other, close: () => receive(other, 20) },
    ]
    const openAmounts = () => documents.map(({ salesId }) => sale(salesId).amount_balance)
    for (const index of order) documents[index]!.close()
    expect(openAmounts()).toEqual(['0.00', '0.00'])
    for (const { salesId, close } of documents) {
      stock('RevokeSales', { salesId })
      expect(openAmounts()).toContain('80.00')
      close()
      expect(openAmounts()).toEqual(['0.00', '0.00'])
    }
  },
)

test('a sale uses the credit of a return only for itself, since payments of other debts may await approval', () => {
  const { ask, book, sell, receive, sale, line, payee_id, typed } = openShop()
  const paid = sell(8)
  receive(paid, 80)
  const [{ id: refund_product_id }] = sale(paid).product_list
  const returned = sell(0, { op_type: 2, relation_id: paid, product_data: [line(8, { refund_product_id })] })
  receive(returned, 0)
  const debt = { payee_id, amount: 50, date: '2026-03-12', category_id: typed('receivabletype') }
  const item = ask('FinanceService.SaveReceivable', debt).id
  const other = sell(2)
  receive(other, 0)
  expect([other, returned].map((id) => sale(id).amount_balance)).toEqual(['0.00', '60.00'])
  expect(balance(book, 'receivable', { item }).amount).toBe(50)
})

test('a sale first uses the credit of its own sub-unit', () => {
  const { book, sell, receive, sale, line, payee_id } = openShop()
  const returns = ['东店', '西店'].map((project_name) => {
    const payee_project_id = book.save(subUnit, { payee_id, project_name }).id
    const paid = sell(5, { payee_project_id })
    receive(paid, 50)
    const [{ id: refund_product_id }] = sale(paid).product_list
    const product_data = [line(5, { refund_product_id })]
    const returned = sell(0, { op_type: 2, relation_id: paid, payee_project_id, product_data })
    receive(returned, 0)
    return { returned, payee_project_id }
  })
  receive(sell(5, { payee_project_id: returns[1]!.payee_project_id }), 0)
  expect(returns.map(({ returned }) => sale(returned).amount_balance)).toEqual(['50.00', '0.00'])
})

test('a discount on a sale reduces the profit of its goods, and returns show their share of it', () => {
  const { sell, receive, sale, line, book, pot } = openShop()
  const earned = () => {
    const { amount, charge } = balance(book, 'trade', { item: pot })
    return [amount + charge, charge]
  }
  const whole = { carriage: 10, discount_amount: 25 }
  const product_data = [line(3), line(1, { sale_price: 70 })]
  const id = sell(0, { ...whole, product_data })
  receive(id, 85)
  expect(earned()).toEqual([75, 24])
  const [first] = sale(id).product_list
  const back = { op_type: 2, relation_id: id, product_data: [line(1, { refund_product_id: first.id })] }
  const returned = sell(0, { ...back, carriage: 1, discount_amount: 2.5 })
  expect(sale(id)).toMatchObject({ refund_carriage: '1.00', refund_discount_amount: '2.50' })
  expect(sale(returned)).toMatchObject({ total_amount: '8.50' })
  // A discount reduces the tax in proportion, and beyond the goods it reduces the carriage.
  const taxed = { product_data: [line(1, { sale_price: 100, tax_rate: 13 })] }
  const before = earned()[0]!
  sell(0, { ...taxed, discount_amount: 11.3 })
  expect(earned()[0]! - before).toBeCloseTo(90)
  sell(0, { ...taxed, carriage: 10, discount_amount: 120 })
  expect(earned()[0]! - before).toBeCloseTo(90)
})

test("an order can't be reopened once its debt was settled", () => {
  const { ask, sell, receive, sale, typed, payee_id, paytype_id, stock } = openShop()
  const id = sell(5)
  receive(id, 0)
  const [debt] = sale(id).receivable_list
  const bill = {
    income_date: '2026-03-12',
    money: 20,
    amount: 20,
    payee_id,
    paytype_id,
    category_id: typed('incometype'),
    relation_id: debt.id,
    relation_type: 1,
  }
  const { id: incomeId } = ask('FinanceService.SaveIncome', bill)
  expect(sale(id)).toMatchObject({ amount: '20.00', income_list: [{ id: incomeId, amount: '20.00' }] })
  expect(() => stock('RevokeSales', { salesId: id })).toThrow('已核销20.00')
  ask('FinanceService.DeleteIncome', { incomeId })
  stock('RevokeSales', { salesId: id })
  expect(sale(id)).toMatchObject({ order_status: 1, receivable_list: [] })
})

test('purchases set the cost price, also the average one, and a batch creates one purchase per supplier', () => {
  const { buy, pay, book, pot, stock, line, head, payee_id, bought, sell, receive, db, company } = openShop()
  pay(buy(10), 70)
  expect(book.get(product, pot).purchase_price).toBe(7)
  new Book(db, 0, book.actor).patch(companies, company.id, { sales_order_cost_type: 2 })
  book.patch(product, pot, { cost_price: 5.5 })
  const sold = sell(2)
  receive(sold, 0)
  // 40 pieces at 5.50 yuan and 10 at 7 yuan.
  expect(balance(book, 'trade', { item: pot }).charge).toBe(11.6)

  const other = book.save(counterparty, { customer_name: '恒信' }).id
  const { id } = stock('BatchPurchase', {
    ...head,
    payee_id: 0,
    carriage: 10,
    product_data: [
      line(1, { payee_id, amount: 7 }),
      line(2, { payee_id: other, amount: 14 }),
      line(3, { payee_id, amount: 21 }),
    ],
  })
  expect(bought(id)).toMatchObject({ payee_name: '拾光', carriage: '6.67', total_amount: '34.67' })
  expect(bought(id).product_list).toHaveLength(2)
  expect(stock('GetPurchaseList', { op_type: 1, payee_id: other }).PurchaseList).toMatchObject([
    { total_amount: '17.33' },
  ])
})

test('a price is removed with its purchase, and the latest one by date or entered since applies', () => {
  const { buy, pay, stock, book, pot, line, db, company } = openShop()
  book.patch(product, pot, { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 10 })
  const prices = () => {
    const { purchase_price, vice_unit_purchase_price1 } = book.get(product, pot)
    return [purchase_price, vice_unit_purchase_price1]
  }
  const close = (date: string, ...product_data: object[]) => {
    const id = buy(1, { date, product_data })
    pay(id, 0)
    return id
  }
  const takeBack = (purchaseId: number) => {
    stock('RevokePurchase', { purchaseId })
    stock('DeletePurchase', { purchaseId })
  }
  const first = close('2026-03-10', line(1))
  expect(prices()).toEqual([7, ''])
  const wrong = close(
    '2026-03-12',
    line(1, { purchase_price: 600 }),
    line(1, { unit: '箱', purchase_price: 700 }),
  )
  expect(prices()).toEqual([600, 700])
  // An earlier purchase that is entered later changes no price until it is the latest.
  const late = close('2026-03-11', line(1, { purchase_price: 8 }))
  expect(prices()).toEqual([600, 700])
  takeBack(wrong)
  expect(prices()).toEqual([8, ''])
  takeBack(late)
  expect(prices()).toEqual([7, ''])
  const again = close('2026-03-13', line(1, { purchase_price: 9 }))
  book.save(product, { purchase_price: 6.5 }, pot)
  takeBack(again)
  takeBack(first)
  expect(prices()).toEqual([6.5, ''])
  book.save(product, { remark: '红陶' }, pot)
  expect(book.get(product, pot).typed_prices).toMatchObject([
    { day: '', price: 6 },
    { day: '2026-03-15', price: 6.5 },
  ])
  // A purchase with a wrong year applies until another price is entered. After that, new purchases apply again.
  const far = close('2027-03-10', line(1, { purchase_price: 600 }))
  book.save(product, { purchase_price: 6 }, pot)
  expect(prices()).toEqual([6, ''])
  const next = close('2026-03-15', line(1, { purchase_price: 8 }))
  expect(prices()).toEqual([8, ''])
  takeBack(far)
  expect(prices()).toEqual([8, ''])
  // A price that was entered after a purchase of the same day applies again when the later purchase is deleted.
  const at = (time: string) => new Book(db, book.id, { ...book.actor, now: `2026-03-15 ${time}` })
  at('13:00:00').save(product, { purchase_price: 7.5 }, pot)
  const slip = buy(1, { date: '2026-03-15', product_data: [line(1, { purchase_price: 700 })] })
  closeDocument({ book: at('14:00:00') }, tradeSides.purchase, { purchaseId: `${slip}` })
  expect(prices()).toEqual([700, ''])
  takeBack(slip)
  expect(prices()).toEqual([7.5, ''])
  // If purchases don't set prices any more, the current price stays.
  new Book(db, 0, book.actor).patch(companies, company.id, { purchased_sync_price: 2 })
  takeBack(next)
  expect(prices()).toEqual([7.5, ''])
})

test('a stored document keeps its lines, records price changes, and waits for approval', () => {
  const { buy, stock, bought, line, head, book, addUser, pay } = openShop()
  const id = buy(3)
  const [stored] = bought(id).product_list
  stock('SavePurchase', {
    purchaseId: id,
    ...head,
    product_data: [line(3, { id: stored.id, purchase_price: 8 }), line(1)],
  })
  expect(bought(id)).toMatchObject({
    product_list: [{ id: stored.id }, {}],
    quoted_price_list: [{ product_name: '花盆', old_price: 7, new_price: 8 }],
  })
  const chief = addUser(rightsFor(['stock_purchase_list'], ['show', 'view']))
  const user_list = [{ user_id: chief.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 12, audit_mode: 1, audit_user_list: user_list })
  const waits = buy(1)
  expect(bought(waits).action_list).toMatchObject({ payment: '0' })
  expect(() => pay(waits, 0)).toThrow('该订单尚未审核通过')
  chief.ask('StockService.AuditPurchase', { purchaseId: waits, auditType: 1 })
  pay(waits, 0)
  expect(bought(waits).order_status).toBe(2)
})

test("a document that was changed meanwhile can't be closed, reopened or remarked", () => {
  const { sell, sale, receive, stock, line, head } = openShop()
  const salesId = sell(1)
  const seen = `${salesId}:${sale(salesId).revision}`
  stock('SaveSales', { salesId, ...head, product_data: [line(3)] })
  expect(() => receive(salesId, 10, { seen })).toThrow('该数据已被修改')
  receive(salesId, 10, { seen: `${salesId}:${sale(salesId).revision}` })
  expect(() => stock('RevokeSales', { salesId, seen })).toThrow('该数据已被修改')
  expect(() => stock('SaveRemark', { data_type: 1, data_id: salesId, seen })).toThrow('该数据已被修改')
})

test("an order can't be closed in a locked month, but moved out of it or deleted; a closed one stays", () => {
  const { sell, receive, stock, book, head, line } = openShop()
  const [sold, open, edited, cancelled] = [sell(1), sell(1), sell(1), sell(1)]
  receive(sold, 10)
  book.save(periodLock, { type: 1, date: '2026-03-12' })
  const move = (data_id: number) => stock('SaveRemark', { data_type: 1, data_id, date: '2026-03-13' })
  expect(() => move(sold)).toThrow('已封账')
  expect(() => receive(open, 10, { date: '2026-03-13' })).toThrow('已封账')
  move(open)
  receive(open, 10, { date: '2026-03-13' })
  const save = (salesId: number, date: string) =>
    stock('SaveSales', { salesId, ...head, date, product_data: [line(2)] })
  expect(() => save(edited!, '2026-03-11')).toThrow('撤销,或选择其他日期')
  save(edited!, '2026-03-13')
  stock('DeleteSales', { salesId: cancelled })
  expect(() => stock('RevokeSales', { salesId: sold })).toThrow('已封账')
})

test('a quotation becomes a sale on the day on which it is closed, also if its own month is locked', () => {
  const { sell, receive, sale, stock, book } = openShop()
  const quote = (date: string) => sell(2, { order_status: 0, date })
  const [old, dated] = [quote('2025-10-05'), quote('2025-10-05')]
  book.save(periodLock, { type: 1, date: '2025-12-01' })
  receive(old, 5, { date: '' })
  receive(dated, 5, { date: '2026-03-02' })
  const today = book.actor.now.slice(0, 10)
  expect([old, dated].map((id) => sale(id).date)).toEqual([today, '2026-03-02'])
  const debtDates = [old, dated].map((id) => book.get(receivable, sale(id).debt_id ?? 0).date)
  expect(debtDates).toEqual([today, '2026-03-02'])
  // An order keeps the date on which it was placed.
  const order = sell(1, { date: '2026-03-05' })
  receive(order, 10)
  stock('RevokeSales', { salesId: old })
  expect([sale(order).date, sale(old).date]).toEqual(['2026-03-05', today])
})

test('each kind of document has its own rights, and quotations can be limited to their creator', () => {
  const { ask, addUser, head, line, book, company, sell, stock } = openShop()
  const quoting = addUser(rightsFor(['stock_quotation_list'], ['show', 'view', 'add']))
  const quote = { ...head, op_type: 1, order_status: 0, product_data: [line(1)] }
  const { id } = quoting.ask('StockService.SaveSales', quote)
  expect(() => quoting.ask('StockService.SaveSales', { ...quote, order_status: undefined })).toThrow(
    '暂无该权限',
  )
  // An order doesn't become a quotation, whatever the request says.
  const changing = addUser(rightsFor(['stock_quotation_list']))
  const salesId = sell(1)
  expect(() => changing.ask('StockService.SaveSales', { ...quote, order_status: '' })).toThrow('暂无该权限')
  expect(() => changing.ask('StockService.SaveSales', { ...quote, salesId })).toThrow('暂无该权限')
  stock('DeleteSales', { salesId })
  ask('FinanceService.SaveAttribute', { field_title: '送货', control_type: 'single-text', channel_id: 6 })
  const answerTo = (asks: typeof ask, data_id = 0) =>
    asks('FinanceService.GetAttributeForm', { channel_id: 6, data_id }).AttributeForm[0]
  const sold = sell(1, { [answerTo(ask).field_name]: '自提' })
  expect([ask, quoting.ask].map((asks) => answerTo(asks, sold).field_value)).toEqual(['自提', ''])
  expect(() => quoting.ask('StockService.GetSalesInfo', { salesId: sold })).toThrow('暂无该权限')
  expect(() => stock('GetSalesInfo', { salesId: sold + 1000 })).toThrow('数据不存在或已被删除')
  expect(stock('GetSalesList', { op_type: 1 }).RecordCount).toBe(1)
  const other = addUser(rightsFor(['stock_quotation_list'], ['show', 'view']))
  const seen = () => other.ask('StockService.GetSalesList', { op_type: 1, order_status: 0 }).RecordCount
  expect(seen()).toBe(1)
  company.patch(accountBook, book.id, { is_show_quotation_self: 1 })
  expect(seen()).toBe(0)
  for (const [action, fields] of [
    ['StockService.GetSalesInfo', { salesId: id }],
    ['UserService.CreateShare', { share_type: 4, data_id: id }],
  ] as const)
    expect(() => other.ask(action, fields)).toThrow('该报价单仅录入员可见')
  const user_list = [{ user_id: other.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 11, audit_mode: 1, audit_user_list: user_list })
  const asked = quoting.ask('StockService.SaveSales', quote)
  expect(other.ask('StockService.GetSalesInfo', { salesId: asked.id }).salesInfo.action_list.audit).toBe('1')
})

test("a request can't set stock values of lines or reference missing employees", () => {
  const { sell, receive, state, pot, line, stock } = openShop()
  const forged = { ratio: 0.001, product_type: 5, measured: `${pot} 个` }
  const id = sell(0, { product_data: [line(10, forged)] })
  receive(id, 0)
  expect(state().stock).toBe(30)
  expect(() => stock('SaveRemark', { data_id: id, data_type: 1, employee_id: pot })).toThrow('数据不存在')
  expect(() => sell(1e9, { product_data: [line(1e9, { sale_price: 1e9 })] })).toThrow(
    '订单总额不是有效的数字',
  )
  // With negative values an order would take back money or goods.
  for (const [more, message] of [
    [{ product_data: [line(1, { sale_price: -1 })] }, '价格和税率不能小于0'],
    [{ product_data: [line(1, { tax_rate: -1 })] }, '价格和税率不能小于0'],
    [{ product_data: [line(-1)] }, '数量必须大于0'],
    [{ carriage: -1 }, '运费和折扣金额不能小于0'],
    [{ discount_amount: -1 }, '运费和折扣金额不能小于0'],
  ] as const)
    expect(() => sell(1, more)).toThrow(message)
})

test('users without the right get no amounts of documents, unless a form needs them', () => {
  const { addUser, sell, receive, buy } = openShop()
  const salesId = sell(2)
  receive(salesId, 15)
  const seen = (...operations: Parameters<typeof rightsFor>[1] & object) => {
    const clerk = addUser(rightsFor(['stock_sale_list'], ['show', 'view', ...operations]))
    const { SalesList, total_amount } = clerk.ask('StockService.GetSalesList', { op_type: 1 })
    const { salesInfo } = clerk.ask('StockService.GetSalesInfo', { salesId })
    const [line] = salesInfo.product_list
    const told = [total_amount, SalesList[0].total_amount, salesInfo.total_amount]
    // Bills are shown only to users who can open them.
    expect(salesInfo.income_list).toEqual([])
    // No other field may contain an amount.
    if (!operations.length) expect(JSON.stringify(salesInfo)).not.toMatch(/"-?(?!0\.00)\d+\.\d\d"/)
    return [...told, salesInfo.amount, line.sale_price, line.quantity]
  }
  expect(seen()).toEqual(['', '', '', '', '', 2])
  expect(seen('edit')).toEqual(['', '', '20.00', '15.00', 10, 2])
  expect(seen('viewfinanceinfo')).toEqual(['20.00', '20.00', '20.00', '15.00', 10, 2])

  buy(2)
  const buyer = addUser(rightsFor(['stock_purchase_list'], ['show', 'viewfinanceinfo']))
  const { PurchaseList, total_amount } = buyer.ask('StockService.GetPurchaseList', { op_type: 1 })
  expect(total_amount).toBe(PurchaseList[0].total_amount)
})

test('the lines of a sale contain cost prices, commissions and installation fees', () => {
  const { sell, sale, receive, buy, pay, pot, book, addUser } = openShop()
  const [seller, fitter] = ['江晚', '周禾'].map((real_name) => book.save(employee, { real_name }).id)
  const commission = { sales_commission_rate: 5, technical_installation_fee: 2, technical_erector_id: fitter }
  book.patch(product, pot, commission)
  const id = sell(4, { employee_id: seller })
  const line = () => sale(id).product_list[0]
  expect(line()).toMatchObject({
    purchase_price: 6,
    sales_commission_rate: 5,
    sales_commission_amount: 2,
    sales_employee_name: '江晚',
    technical_installation_fee_rate: 20,
    technical_installation_fee: 8,
    technical_erector_id: fitter,
  })
  pay(buy(1, { date: '2026-03-09' }), 0)
  expect(line().purchase_price).toBe(7)
  receive(id, 0)
  const later = {
    date: '2026-03-11',
    product_data: [{ product_id: pot, unit: '个', quantity: 1, purchase_price: 9 }],
  }
  pay(buy(1, later), 0)
  expect(line().purchase_price).toBe(7)
  const clerk = addUser(rightsFor(['stock_sale_list'], ['show', 'view', 'add']))
  expect(
    clerk.ask('StockService.GetSalesInfo', { salesId: id }).salesInfo.product_list[0].purchase_price,
  ).toBe(0)
})

test('when the category for debts of orders is merged into another one, new debts get that one', () => {
  const { ask, sell, receive, book } = openShop()
  const category_type = 'receivabletype'
  const findCategory = (category_name: string) => book.first(category, { category_type, category_name })!.id
  const categoryOfNewDebt = () => {
    receive(sell(1), 0)
    return book.first(receivable)!.category_name
  }
  expect(categoryOfNewDebt()).toBe('货款')
  ask('CategoryService.MergeCategory', {
    category_type,
    category_id: findCategory('货款'),
    to_category_id: findCategory('其他应收'),
  })
  expect(categoryOfNewDebt()).toBe('其他应收')
})

test('a sale that is closed again keeps its costs, and commissions in proportion to its lines', () => {
  const { sell, sale, receive, buy, pay, pot, line, head, book, stock, typed } = openShop()
  const [seller, other] = ['江晚', '周禾'].map((real_name) => book.save(employee, { real_name }).id)
  book.patch(product, pot, { sales_commission_rate: 5 })
  const salesId = sell(4, { employee_id: seller })
  receive(salesId, 0)
  const told = () => {
    const { product_list, ...info } = sale(salesId)
    expect(info).not.toHaveProperty('former_lines')
    return product_list.map((each: Reply) => [
      each.purchase_price,
      each.sales_commission_amount,
      each.sales_employee_id,
    ])
  }
  expect(told()).toEqual([[6, 2, seller]])
  const [{ id }] = sale(salesId).product_list
  const corrected = { id, purchase_price: 5, sales_commission_amount: 3, sales_employee_id: other }
  stock('SaveSalesCommission', { salesId, product_data: [corrected] })
  pay(buy(1, { date: '2026-03-09', product_data: [line(1, { purchase_price: 9 })] }), 0)
  const again = (fields?: object) => {
    stock('RevokeSales', { salesId })
    if (fields) stock('SaveSales', { salesId, ...head, ...fields })
    const before = told()
    receive(salesId, 0)
    expect(told()).toEqual(before)
    return before
  }
  expect(again()).toEqual([[5, 3, other]])
  expect(again({ product_data: [line(8, { id })] })).toEqual([[5, 6, other]])
  // Goods that are entered again in a new line get their present cost. The commission depends on the amount.
  const forged = { cost: 1, former_lines: [{ product_id: pot, unit: '个', cost: 1 }] }
  expect(again({ product_data: [line(6, forged)], ...forged })).toEqual([[9, 3, seller]])
  const care = { product_name: '养护', product_type: 5, category_id: typed('producttype'), unit: '个' }
  const product_id = book.save(product, { ...care, purchase_price: 8 }).id
  expect(again({ product_data: [line(6, { product_id })] })).toEqual([[8, 0, seller]])
})

test("a sale that is closed again uses corrected rates, and its returns use the sale's current costs and commissions", () => {
  const { sell, sale, receive, line, pot, book, stock, db, company } = openShop()
  const [seller, other] = ['江晚', '周禾'].map((real_name) => book.save(employee, { real_name }).id)
  book.patch(product, pot, { sales_commission_rate: 5 })
  const salesId = sell(4, { employee_id: seller })
  const close = (id: number) => receive(id, 0)
  const reopen = (id: number) => stock('RevokeSales', { salesId: id })
  close(salesId)
  stock('SaveSalesOtherCommission', {
    salesId,
    commission_data: [{ id: 0, employee_id: other, amount: 7, date: '2026-03-10', category_name: '其他' }],
  })
  const owed = () =>
    Object.values(stock('GetCommissionToPayList'))
      .find(Array.isArray)!
      .map((each: Reply) => [each.employee_id, Number(each.amount), each.date])
      .toSorted(([, a]: number[], [, b]: number[]) => a! - b!)
  reopen(salesId)
  book.patch(product, pot, { sales_commission_rate: 10 })
  close(salesId)
  expect(owed()).toEqual([
    [seller, 4, '2026-03-10'],
    [other, 7, '2026-03-10'],
  ])
  // A changed employee or date moves the sales commission, but not the manual one.
  stock('SaveRemark', { data_type: 1, data_id: salesId, date: '2026-03-12', employee_id: other })
  expect(owed()).toEqual([
    [other, 4, '2026-03-12'],
    [other, 7, '2026-03-10'],
  ])
  // Goods that haven't left the stock aren't returned to it.
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const product_data = [line(2, { refund_product_id })]
  const back = sell(0, { op_type: 2, relation_id: salesId, product_data })
  new Book(db, 0, book.actor).patch(companies, company.id, { sales_inventory_mode: 2 })
  const held = () => balance(book, 'stock', { item: pot }).quantity
  expect(held()).toBe(36)
  close(back)
  expect(held()).toBe(38)
  reopen(back)
  const [{ id }] = sale(salesId).product_list
  stock('SaveSalesCommission', {
    salesId,
    product_data: [{ id, purchase_price: 5, sales_commission_amount: 6 }],
  })
  close(back)
  expect(sale(back).product_list).toMatchObject([{ purchase_price: 5, sales_commission_amount: 3 }])
  // An entered cost stays, also 0.
  reopen(back)
  stock('DeleteSales', { salesId: back })
  stock('SaveSalesCommission', { salesId, product_data: [{ id, purchase_price: 0 }] })
  reopen(salesId)
  close(salesId)
  expect(sale(salesId).product_list[0].purchase_price).toBe(0)
})

test('a reopened sale keeps employees and projects of its manual commissions', () => {
  const shop = openShop()
  const { sell, receive, book, stock } = shop
  const employee_id = book.save(employee, { real_name: '江晚' }).id
  const project_id = book.save(project, { project_name: '阳台' }).id
  const salesId = sell(4)
  receive(salesId, 40)
  const given = { id: 0, employee_id, project_id, amount: 7, date: '2026-03-10', category_name: '其他' }
  stock('SaveSalesOtherCommission', { salesId, commission_data: [given] })
  stock('RevokeSales', { salesId })
  expect(() => book.remove(employee, employee_id)).toThrow('使用')
  receive(salesId, 40)
  expect(book.all(commission)).toMatchObject([{ employee_id, project_id, amount: 7 }])
})

test('a remark can be changed in a locked month, even if the commission has another date', () => {
  const { sell, receive, pot, book, stock } = openShop()
  const employee_id = book.save(employee, { real_name: '江晚' }).id
  book.patch(product, pot, { sales_commission_rate: 10 })
  const salesId = sell(4, { employee_id })
  receive(salesId, 40)
  book.patch(sales, salesId, { date: '2026-03-09' }) // as the day of an order used to change
  book.save(periodLock, { type: 1, date: '2026-03-13' })
  stock('SaveRemark', { data_type: 1, data_id: salesId, date: '2026-03-09', employee_id, remark: '已送达' })
  expect(book.get(sales, salesId).remark).toBe('已送达')
})

test('a return deducts the commission for the refunded amount from the employee who got it for the sale', () => {
  const { sell, receive, line, pot, book, stock, sale } = openShop()
  const [seller, other] = ['江晚', '周禾'].map((real_name) => book.save(employee, { real_name }).id)
  book.patch(product, pot, { sales_commission_rate: 10 })
  const salesId = sell(4, { employee_id: seller })
  receive(salesId, 40)
  const product_data = [line(1, { refund_product_id: sale(salesId).product_list[0].id, sale_price: 5 })]
  const back = sell(0, { op_type: 2, relation_id: salesId, employee_id: seller, product_data })
  receive(back, 5)
  const owed = () => book.all(commission, { order: 'amount' }).map((each) => [each.employee_id, each.amount])
  const handledBy = (data_id: number, employee_id: unknown) => {
    stock('SaveRemark', { data_type: 1, data_id, date: '2026-03-10', employee_id })
    return owed()
  }
  expect(handledBy(back, other)).toEqual([
    [seller, -0.5],
    [seller, 4],
  ])
  // If the sale gets another employee, saving the return moves its commission, too.
  handledBy(salesId, other)
  expect(handledBy(back, seller)).toEqual([
    [other, -0.5],
    [other, 4],
  ])
})

test('an order that is closed again moves goods and sets prices as before, whatever the settings say now', () => {
  const { db, company, book, sell, receive, buy, pay, sale, line, stock, state, pot } = openShop()
  const wants = (fields: object) => new Book(db, 0, book.actor).patch(companies, company.id, fields)
  const again = (salesId: number) => {
    stock('RevokeSales', { salesId })
    receive(salesId, 0)
    return state().stock
  }
  const counted = sell(2)
  receive(counted, 0)
  wants({ sales_inventory_mode: 2 })
  const uncounted = sell(3)
  receive(uncounted, 0)
  expect([state().stock, again(counted)]).toEqual([38, 38])
  wants({ sales_inventory_mode: 1 })
  expect(again(uncounted)).toBe(38)

  // Goods that haven't left the stock aren't returned to it.
  const product_data = [line(1, { refund_product_id: sale(uncounted).product_list[0].id })]
  receive(sell(0, { op_type: 2, relation_id: uncounted, product_data }), 0)
  expect(state().stock).toBe(38)

  // A purchase that is closed again sets prices only if it did so before.
  const bought = (purchase_price: number) => {
    const purchaseId = buy(0, { product_data: [line(1, { purchase_price })] })
    pay(purchaseId, 0)
    return purchaseId
  }
  const repeat = (purchaseId: number) => {
    stock('RevokePurchase', { purchaseId })
    pay(purchaseId, 0)
    return book.get(product, pot).purchase_price
  }
  wants({ purchased_sync_price: 1 })
  const telling = bought(9)
  wants({ purchased_sync_price: 2 })
  const silent = bought(12)
  expect(repeat(telling)).toBe(9)
  wants({ purchased_sync_price: 1 })
  expect(repeat(silent)).toBe(9)
})

test('a sale from before serial numbers can be closed again and moves its goods without them', () => {
  const { sell, receive, stock, book, sale, head, state, pot } = openShop()
  const salesId = sell(5)
  receive(salesId, 0)
  stock('SaveProduct', { productId: pot, is_serial_number: 1 })
  const numbers = Array.from({ length: 35 }, (_, place) => `A${place + 10}`).join()
  stock('SaveSerialNumber', { product_id: pot, warehouse_id: head.warehouse_id, serial_number: numbers })
  const find = (actual_quantity: number) => {
    const product_data = [{ product_id: pot, unit: '个', quantity: state().stock, actual_quantity }]
    stock('CheckPosting', { checkId: stock('SaveCheck', { ...head, product_data }).id })
  }
  const again = () => {
    receive(salesId, 0)
    return [state().stock, sale(salesId).product_list[0].balance]
  }
  // Pieces that arrived later got their own serial numbers.
  stock('RevokeSales', { salesId })
  find(44)
  stock('SaveSerialNumber', {
    product_id: pot,
    warehouse_id: head.warehouse_id,
    serial_number: 'B1,B2,B3,B4',
  })
  expect(again()).toEqual([39, 0])
  find(33)
  stock('RevokeSales', { salesId })
  expect(again()).toEqual([33, 0])
  stock('RevokeSales', { salesId })
  find(36)
  const to_warehouse_id = book.save(warehouse, { warehouse_name: '门店' }).id
  const product_data = [{ product_id: pot, unit: '个', quantity: 10 }]
  stock('SaveAllocation', { ...head, to_warehouse_id, product_data })
  expect(again()).toEqual([31, 0])
})

test('clearing purchases leaves no serial numbers, even if a stocktake has missed some', () => {
  const { buy, pay, stock, book, head, state, pot } = openShop({ sales_minus: 1 })
  const find = (actual_quantity: number) => {
    const product_data = [{ product_id: pot, unit: '个', quantity: state().stock, actual_quantity }]
    stock('CheckPosting', { checkId: stock('SaveCheck', { ...head, product_data }).id })
  }
  find(0)
  pay(buy(3), 0)
  stock('SaveProduct', { productId: pot, is_serial_number: 1 })
  const { warehouse_id } = head
  stock('SaveSerialNumber', { product_id: pot, warehouse_id, serial_number: 'A1,A2,A3' })
  find(1)
  const short = countSurplusSerials(book)
  clearDatasets(book, ['purchase'])
  removeSurplusSerials(book, { except: short })
  expect(stock('GetProductSNList', { product_id: pot, status: 1 }).RecordCount).toBe(0)
})

test('a sale that is closed again requires no serial numbers that its goods never had', () => {
  const { sell, receive, stock, sale, head, line, state, pot } = openShop()
  const salesId = sell(5)
  receive(salesId, 0)
  stock('SaveProduct', { productId: pot, is_serial_number: 1 })
  const again = (quantity: number, id = sale(salesId).product_list[0].id) => {
    stock('RevokeSales', { salesId })
    stock('SaveSales', { salesId, ...head, product_data: [line(quantity, { id })] })
    receive(salesId, 0)
    return [state().stock, sale(salesId).product_list[0].balance]
  }
  // Additional pieces wait for their serial numbers. A line may also be entered again.
  expect([again(5), again(7), again(4, 0)]).toEqual([
    [35, 0],
    [35, 2],
    [36, 0],
  ])
  // Pieces that got a serial number while the sale was reopened need it to leave the stock.
  stock('RevokeSales', { salesId })
  const numbers = Array.from({ length: 38 }, (_, place) => `A${place + 10}`)
  stock('SaveSerialNumber', {
    product_id: pot,
    warehouse_id: head.warehouse_id,
    serial_number: numbers.join(),
  })
  receive(salesId, 0)
  expect([state().stock, sale(salesId).product_list[0].balance]).toEqual([38, 2])
  stock('SaveProduct', { productId: pot, is_serial_number: 0 })
  again(6)
  const { ProductList } = stock('GetStockInventory')
  expect(ProductList.map((row: Reply) => row.outbound_count)).toEqual([0, 6])
})
