import { expect, test } from 'vitest'
import {
  Book,
  accountBook,
  auditSetting,
  balance,
  balances,
  clearDatasets,
  company as companies,
  grant,
  periodLock,
} from '../../core'
import { rebuildAll } from '../../core/rebuild'
import { account } from '../../records/basics/accounts'
import { counterparty } from '../../records/basics/counterparties'
import { project } from '../../records/basics/projects'
import { product, warehouse } from '../../records/goods/products'
import { freeSerials, surplusSerials } from '../../records/goods/serials'
import { employee } from '../../records/basics/staff'
import { deliver } from '../../records/deals/delivery'
import { commission } from '../../records/deals/commission'
import { sales } from '../../records/deals/documents'
import { tradeSides } from '../../records/deals/sides'
import { pettyCash } from '../../records/money/loans'
import type { Reply } from '../../testing'
import { closeDeal } from './closing'
import { openShop } from './shop.testing'

test('an order moves nothing until its deal, which books money, debt, goods and cost, and can be taken back', () => {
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
  expect(balances(book, 'trade', 'item').get(pot)).toMatchObject({ charge: 24 })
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
  // What it was paid with stays readable, and is not entered anew by itself.
  expect(() => ask('FinanceService.SaveIncome', { incomeId: paid.id, money: 20 })).toThrow('由关联单据生成')
  expect(state()).toEqual(before)
  stock('DeleteSales', { salesId: id })
  expect(stock('GetSalesList', { op_type: 1 }).RecordCount).toBe(0)
})

test('a deal takes what is true and nothing else', () => {
  const { sell, receive, stock, sale, paytype_id, book, state } = openShop()
  const id = sell(10)
  for (const [amount, more, told] of [
    [101, {}, '输入金额不能大于订单总额100.00'],
    [-1, {}, '输入金额不能小于0'],
    ['abc', {}, '不是有效的数字'],
    [10, { category_id: 0 }, '请选择收入类别'],
    [10, { paytype_id: 0 }, '请选择支付账户'],
    [10, { charge_amount: 11 }, '输入金额不能小于手续费'],
    [0, { is_pre_amount_offset: 1 }, '该来往单位没有可抵扣的预收货款'],
    [10, { paytype_list: [{ paytype_id, money: 9 }] }, '订单金额与各账户金额之和不一致'],
  ] as const)
    expect(() => receive(id, amount, more)).toThrow(told)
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

test('an advance covers what is not paid, and petty cash a purchase: both count for the project', () => {
  const { ask, sell, receive, buy, pay, sale, bought, payee_id, paytype_id, book, state } = openShop()
  const project_id = book.save(project, { project_name: '花房' }, 0, { serverOnly: { budget: 100 } }).id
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
  // What its page has told is refused where somebody has used some of it meanwhile.
  const told = { is_petty_cash_offset: 1, petty_cash_amount: 41 }
  expect(() => pay(wanted, 0, told)).toThrow('金额不能大于备用金余额40.00')
  pay(wanted, 0, { is_petty_cash_offset: 1 })
  expect(balance(book, 'petty_cash', { party: employee_id }).amount).toBe(0)
  expect(bought(wanted)).toMatchObject({ amount: '40.00', payable_list: [{ amount: '30.00' }] })
  expect(state()).toMatchObject({ owing: 30, stock: 40 })
  ask('StockService.RevokePurchase', { purchaseId: wanted })
  expect(balance(book, 'petty_cash', { party: employee_id }).amount).toBe(40)
})

test('an advance that a deal of older books has used stands beside it, and is there again without it', () => {
  const { ask, sell, receive, sale, stock, payee_id, paytype_id, book } = openShop()
  const advance = { payee_id, amount: 50, date: '2026-03-01' }
  ask('FinanceService.SavePreReceivable', { ...advance, paytype_id, add_type: 'pre_receive' })
  const id = sell(10)
  receive(id, 70)
  const { kind } = tradeSides.sales.advances
  const use = { ...advance, amount: -30, add_type: 'refund_pre_receive_consume', advance_type: 5 }
  book.setOwned(book.get(tradeSides.sales.kind, id), kind, [use])
  expect(sale(id).prereceivable_list).toMatchObject([{ amount: '30.00', category_name: '预收货款消费' }])
  stock('RevokeSales', { salesId: id })
  expect(balance(book, 'prereceivable', { party: payee_id }).amount).toBe(50)
})

test('goods that are delivered without a payment wait for approval with their document', () => {
  const { sell, state, stock, book } = openShop()
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 11, audit_mode: 1, audit_user_list: user_list })
  const salesId = sell(4)
  deliver(book, tradeSides.sales, book.get(tradeSides.sales.kind, salesId))
  expect(state()).toEqual({ stock: 40, money: 0, owed: 0, owing: 0 })
  stock('AuditSales', { salesId, auditType: 1 })
  expect(state()).toEqual({ stock: 36, money: 0, owed: 0, owing: 0 })
})

test('what comes back is no more than was sold, and is set off against what its sale left open', () => {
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
  // 30 were open of the sale and 10 of the older one; 35 of 40 are set off, the sale's first.
  expect(state()).toEqual({ stock: 38, money: 15, owed: 5, owing: 0 })
  // Only money that came in was received, or paid back.
  expect(sale(id)).toMatchObject({ amount: '20.00', amount_balance: '0.00', set_off: '30.00' })
  expect(sale(older)).toMatchObject({ amount: '0.00', amount_balance: '5.00' })
  expect(sale(returned)).toMatchObject({ amount: '5.00', source_list: [{ id }] })
  stock('RevokeSales', { salesId: returned })
  expect(state()).toMatchObject({ stock: 34, money: 20, owed: 40 })
})

test('further goods come back with those of a sale, and take nothing of it along', () => {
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
  // The rest of the sale can still come back.
  sell(0, { op_type: 2, relation_id: salesId, product_data: [line(1, { refund_product_id })] })
  expect(sale(salesId).action_list.refund).toBe('0')
  expect(() => stock('RevokeSales', { salesId })).toThrow('该订单已有退货单')
})

test('what was paid too much is open below 0, of sales and of returns, wherever it is told', () => {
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
  // A return is owed the other way round.
  const [{ id: refund_product_id }] = sale(id).product_list
  const product_data = [line(3, { refund_product_id })]
  const returned = sell(0, { op_type: 2, relation_id: id, product_data })
  receive(returned, 10)
  const owing = { total_amount: '30.00', amount: '10.00', amount_balance: '20.00' }
  expect(listed(2)).toMatchObject({ ...owing, SalesList: [owing] })
  // What was paid too much pays another sale.
  const other = sell(5)
  receive(other, 0)
  const credit = { data_id: debt.id, cancellation_type: 1, cancellation_amount: 20 }
  const [owed] = sale(other).receivable_list
  ask('FinanceService.MinusHGCancellation', { ...credit, cancellation_ids: owed.id })
  expect(sale(id)).toMatchObject({ amount: '120.00', amount_balance: '0.00', set_off: '-20.00' })
  expect(sale(other)).toMatchObject({ amount: '0.00', amount_balance: '30.00', set_off: '20.00' })
})

test('a discount on a whole sale lowers what its goods have earned; returns tell what they took of it', () => {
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
  // Of taxed goods the discount takes its tax along, and beyond the goods it takes carriage.
  const taxed = { product_data: [line(1, { sale_price: 100, tax_rate: 13 })] }
  const before = earned()[0]!
  sell(0, { ...taxed, discount_amount: 11.3 })
  expect(earned()[0]! - before).toBeCloseTo(90)
  sell(0, { ...taxed, carriage: 10, discount_amount: 120 })
  expect(earned()[0]! - before).toBeCloseTo(90)
})

test('a debt settled since keeps its deal', () => {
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

test('purchases teach what goods cost, also on average; their batch makes one for each supplier', () => {
  const { buy, pay, book, pot, stock, line, head, payee_id, bought, sell, receive, db, company } = openShop()
  pay(buy(10), 70)
  expect(book.get(product, pot).purchase_price).toBe(7)
  new Book(db, 0, book.actor).patch(companies, company.id, { sales_order_cost_type: 2 })
  book.patch(product, pot, { cost_price: 5.5 })
  const sold = sell(2)
  receive(sold, 0)
  // 40 at 5.50 and 10 at 7.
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

test('a price goes with the purchase that has set it; the latest by date holds, and what was typed since', () => {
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
  // An older one that is entered late changes nothing, until it is the latest.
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
  // One of a wrong year holds until somebody types another price: from then on others count again.
  const far = close('2027-03-10', line(1, { purchase_price: 600 }))
  book.save(product, { purchase_price: 6 }, pot)
  expect(prices()).toEqual([6, ''])
  const next = close('2026-03-15', line(1, { purchase_price: 8 }))
  expect(prices()).toEqual([8, ''])
  takeBack(far)
  expect(prices()).toEqual([8, ''])
  // Typed after one of the same day, it stays when a later one goes.
  const at = (time: string) => new Book(db, book.id, { ...book.actor, now: `2026-03-15 ${time}` })
  at('13:00:00').save(product, { purchase_price: 7.5 }, pot)
  const slip = buy(1, { date: '2026-03-15', product_data: [line(1, { purchase_price: 700 })] })
  closeDeal({ book: at('14:00:00') }, tradeSides.purchase, { purchaseId: `${slip}` })
  expect(prices()).toEqual([700, ''])
  takeBack(slip)
  expect(prices()).toEqual([7.5, ''])
  // A company that wants none set any more keeps what there is.
  new Book(db, 0, book.actor).patch(companies, company.id, { purchased_sync_price: 2 })
  takeBack(next)
  expect(prices()).toEqual([7.5, ''])
})

test.each([
  ['typed before', '[{"since":"2026-03-01","price":6}]', 6],
  ['typed before, and the same', '[{"since":"2026-03-01","price":70}]', 70],
  ['noted with an edit since', '[{"since":"2026-03-01","price":6},{"since":"2026-03-15","price":70}]', 6],
  ['never typed', '[]', ''],
])('an older file knows prices, and not who has set them: one %s', (_, known, left) => {
  const { buy, pay, stock, book, pot, line, db } = openShop()
  const purchaseId = buy(1, { date: '2026-03-14', product_data: [line(1, { purchase_price: 70 })] })
  pay(purchaseId, 0)
  const old = `json_remove(json_set(fields, '$.purchase_prices', json('${known}')), '$.typed_prices')`
  db.exec(`update records set add_time = '2026-03-01 09:00:00', fields = ${old} where id = ${pot}`)
  rebuildAll(db)
  expect(book.get(product, pot)).toMatchObject({ purchase_price: 70 })
  stock('RevokePurchase', { purchaseId })
  expect(book.get(product, pot).purchase_price).toBe(left)
})

test('a stored document keeps its lines, tells changed prices, and waits for its approvers', () => {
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
  const chief = addUser(grant(['stock_purchase_list'], ['show', 'view']))
  const user_list = [{ user_id: chief.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 12, audit_mode: 1, audit_user_list: user_list })
  const waits = buy(1)
  expect(bought(waits).action_list).toMatchObject({ payment: '0' })
  expect(() => pay(waits, 0)).toThrow('该订单尚未审核通过')
  chief.ask('StockService.AuditPurchase', { purchaseId: waits, auditType: 1 })
  pay(waits, 0)
  expect(bought(waits).order_status).toBe(2)
})

test('nobody closes, takes back or remarks what he has not seen', () => {
  const { sell, sale, receive, stock, line, head } = openShop()
  const salesId = sell(1)
  const seen = `${salesId}:${sale(salesId).revision}`
  stock('SaveSales', { salesId, ...head, product_data: [line(3)] })
  expect(() => receive(salesId, 10, { seen })).toThrow('该数据已被修改')
  receive(salesId, 10, { seen: `${salesId}:${sale(salesId).revision}` })
  expect(() => stock('RevokeSales', { salesId, seen })).toThrow('该数据已被修改')
  expect(() => stock('SaveRemark', { data_type: 1, data_id: salesId, seen })).toThrow('该数据已被修改')
})

test('a deal is made in an open month, and what a sealed one has sold stays there', () => {
  const { sell, receive, stock, book } = openShop()
  const [sold, open] = [sell(1), sell(1)]
  receive(sold, 10)
  book.save(periodLock, { type: 1, date: '2026-03-12' })
  const move = (data_id: number) => stock('SaveRemark', { data_type: 1, data_id, date: '2026-03-13' })
  expect(() => move(sold)).toThrow('已封账')
  expect(() => receive(open, 10, { date: '2026-03-13' })).toThrow('已封账')
  move(open)
  receive(open, 10, { date: '2026-03-13' })
})

test('each sort of document has rights of its own; quotations may be their maker’s alone', () => {
  const { ask, addUser, head, line, book, company, sell, stock } = openShop()
  const quoting = addUser(grant(['stock_quotation_list'], ['show', 'view', 'add']))
  const quote = { ...head, op_type: 1, order_status: 0, product_data: [line(1)] }
  const { id } = quoting.ask('StockService.SaveSales', quote)
  expect(() => quoting.ask('StockService.SaveSales', { ...quote, order_status: undefined })).toThrow(
    '暂无该权限',
  )
  // An order is nobody's quotation, whatever a request says.
  const changing = addUser(grant(['stock_quotation_list']))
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
  const other = addUser(grant(['stock_quotation_list'], ['show', 'view']))
  const seen = () => other.ask('StockService.GetSalesList', { op_type: 1, order_status: 0 }).RecordCount
  expect(seen()).toBe(1)
  company.patch(accountBook, book.id, { is_show_quotation_self: 1 })
  expect(seen()).toBe(0)
  expect(() => other.ask('StockService.GetSalesInfo', { salesId: id })).toThrow('该报价单仅录入员可见')
  const user_list = [{ user_id: other.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 11, audit_mode: 1, audit_user_list: user_list })
  const asked = quoting.ask('StockService.SaveSales', quote)
  expect(other.ask('StockService.GetSalesInfo', { salesId: asked.id }).salesInfo.action_list.audit).toBe('1')
})

test('no request says what its lines are worth in stock, or names somebody who is nobody', () => {
  const { sell, receive, state, pot, line, stock } = openShop()
  const forged = { ratio: 0.001, product_type: 5, measured: `${pot} 个` }
  const id = sell(0, { product_data: [line(10, forged)] })
  receive(id, 0)
  expect(state().stock).toBe(30)
  expect(() => stock('SaveRemark', { data_id: id, data_type: 1, employee_id: pot })).toThrow('数据不存在')
  expect(() => sell(1e9, { product_data: [line(1e9, { sale_price: 1e9 })] })).toThrow(
    '订单总额不是有效的数字',
  )
  // Below 0 an order would take money or goods back.
  for (const [more, told] of [
    [{ product_data: [line(1, { sale_price: -1 })] }, '价格和税率不能小于0'],
    [{ product_data: [line(1, { tax_rate: -1 })] }, '价格和税率不能小于0'],
    [{ product_data: [line(-1)] }, '数量必须大于0'],
    [{ carriage: -1 }, '运费和折扣金额不能小于0'],
    [{ discount_amount: -1 }, '运费和折扣金额不能小于0'],
  ] as const)
    expect(() => sell(1, more)).toThrow(told)
})

test('who may not see the money of documents gets none, unless a form needs it', () => {
  const { addUser, sell, receive, buy } = openShop()
  const salesId = sell(2)
  receive(salesId, 15)
  const seen = (...operations: Parameters<typeof grant>[1] & object) => {
    const clerk = addUser(grant(['stock_sale_list'], ['show', 'view', ...operations]))
    const { SalesList, total_amount } = clerk.ask('StockService.GetSalesList', { op_type: 1 })
    const { salesInfo } = clerk.ask('StockService.GetSalesInfo', { salesId })
    const [line] = salesInfo.product_list
    const told = [total_amount, SalesList[0].total_amount, salesInfo.total_amount]
    // The bill behind it is for who may open that.
    expect(salesInfo.income_list).toEqual([])
    // Whatever else a page tells of money has to be hidden, too.
    if (!operations.length) expect(JSON.stringify(salesInfo)).not.toMatch(/"-?(?!0\.00)\d+\.\d\d"/)
    return [...told, salesInfo.amount, line.sale_price, line.quantity]
  }
  expect(seen()).toEqual(['', '', '', '', '', 2])
  expect(seen('edit')).toEqual(['', '', '20.00', '15.00', 10, 2])
  expect(seen('viewfinanceinfo')).toEqual(['20.00', '20.00', '20.00', '15.00', 10, 2])

  buy(2)
  const buyer = addUser(grant(['stock_purchase_list'], ['show', 'viewfinanceinfo']))
  const { PurchaseList, total_amount } = buyer.ask('StockService.GetPurchaseList', { op_type: 1 })
  expect(total_amount).toBe(PurchaseList[0].total_amount)
})

test("a sale's lines tell what their goods cost, and what selling and installing them brings to whom", () => {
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
  pay(buy(1), 0)
  expect(line().purchase_price).toBe(7)
  receive(id, 0)
  pay(buy(1, { product_data: [{ product_id: pot, unit: '个', quantity: 1, purchase_price: 9 }] }), 0)
  expect(line().purchase_price).toBe(7)
  const clerk = addUser(grant(['stock_sale_list'], ['show', 'view', 'add']))
  expect(
    clerk.ask('StockService.GetSalesInfo', { salesId: id }).salesInfo.product_list[0].purchase_price,
  ).toBe(0)
})

test('a deal that is made again costs what it did, and brings the same while the same is sold', () => {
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
  pay(buy(1, { product_data: [line(1, { purchase_price: 9 })] }), 0)
  const again = (fields?: object) => {
    stock('RevokeSales', { salesId })
    if (fields) stock('SaveSales', { salesId, ...head, ...fields })
    const before = told()
    receive(salesId, 0)
    expect(told()).toEqual(before)
    return before
  }
  expect(again()).toEqual([[5, 3, other]])
  // More of the same costs the same, also where somebody has entered it anew; what it brings follows its amount.
  const forged = { cost: 1, former_lines: [{ product_id: pot, unit: '个', cost: 1 }] }
  expect(again({ product_data: [line(6, forged)], ...forged })).toEqual([[5, 3, seller]])
  const care = { product_name: '养护', product_type: 5, category_id: typed('producttype'), unit: '个' }
  const product_id = book.save(product, { ...care, purchase_price: 8 }).id
  expect(again({ product_data: [line(6, { product_id })] })).toEqual([[8, 0, seller]])
})

test('a deal that is made again goes by corrected rates, its returns by what it has cost and brought since', () => {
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
  // Another seller and another day take along what selling brings, and no more.
  stock('SaveRemark', { data_type: 1, data_id: salesId, date: '2026-03-12', employee_id: other })
  expect(owed()).toEqual([
    [other, 4, '2026-03-12'],
    [other, 7, '2026-03-10'],
  ])
  // What didn't leave the stock doesn't come back to it.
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
  // A cost stays that somebody has said, also 0: what was given away costs nothing.
  reopen(back)
  stock('DeleteSales', { salesId: back })
  stock('SaveSalesCommission', { salesId, product_data: [{ id, purchase_price: 0 }] })
  reopen(salesId)
  close(salesId)
  expect(sale(salesId).product_list[0].purchase_price).toBe(0)
})

test('a sale that was taken back keeps whom it owes something, and for which project', () => {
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

test('a remark can be changed in a sealed month, also where the commission has another day', () => {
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

test('a return takes its commission from whom its sale gives it to, whoever has taken the goods back', () => {
  const { sell, receive, line, pot, book, stock, sale } = openShop()
  const [seller, other] = ['江晚', '周禾'].map((real_name) => book.save(employee, { real_name }).id)
  book.patch(product, pot, { sales_commission_rate: 10 })
  const salesId = sell(4, { employee_id: seller })
  receive(salesId, 40)
  const product_data = [line(1, { refund_product_id: sale(salesId).product_list[0].id })]
  const back = sell(0, { op_type: 2, relation_id: salesId, employee_id: seller, product_data })
  receive(back, 10)
  const owed = () => book.all(commission, { order: 'amount' }).map((each) => [each.employee_id, each.amount])
  const handledBy = (data_id: number, employee_id: unknown) => {
    stock('SaveRemark', { data_type: 1, data_id, date: '2026-03-10', employee_id })
    return owed()
  }
  expect(handledBy(back, other)).toEqual([
    [seller, -1],
    [seller, 4],
  ])
  // Where the sale was somebody else's, that of its return follows as it is corrected, too.
  handledBy(salesId, other)
  expect(handledBy(back, seller)).toEqual([
    [other, -1],
    [other, 4],
  ])
})

test('a deal that is made again moves its goods and sets prices as it did, whatever the company wants by now', () => {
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

  // What hasn't left the stock doesn't come back to it.
  const product_data = [line(1, { refund_product_id: sale(uncounted).product_list[0].id })]
  receive(sell(0, { op_type: 2, relation_id: uncounted, product_data }), 0)
  expect(state().stock).toBe(38)

  // The same with prices: what a purchase has set it sets again, and what it hasn't it doesn't.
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

test('a sale from before serial numbers that is made again moves its goods, whatever else has moved without any', () => {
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
  // Goods that have come since got numbers of their own.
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

test('goods whose purchase is cleared leave no serial numbers, though a stock take has missed some', () => {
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
  const short = surplusSerials(book)
  clearDatasets(book, ['purchase'])
  freeSerials(book, short)
  expect(stock('GetProductSNList', { product_id: pot, status: 1 }).RecordCount).toBe(0)
})

test('a sale that is made again asks for no serial numbers that its goods never had', () => {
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
  // More of them wait for theirs. A line may also be entered anew.
  expect([again(5), again(7), again(4, 0)]).toEqual([
    [35, 0],
    [35, 2],
    [36, 0],
  ])
  // Nor do those that got one while the sale was taken back leave without it.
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
  expect(ProductList.map((row: Reply) => row.outbound_count)).toEqual([6, 0])
})
