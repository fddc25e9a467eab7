import { expect, test } from 'vitest'
import { continueCostUpdates, periodLock, periodLockTypes } from '../../core'
import { creditPeriodRules } from '../../../src/shared/debts'
import type { Reply } from '../../testing'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { employee } from '../../records/masterData/staff'
import { commission } from '../../records/deals/commissions'
import { product, warehouse } from '../../records/goods/products'
import { income } from '../../records/money/bills'
import { receivable } from '../../records/money/debts'
import { pettyCash, pettyCashUse } from '../../records/money/loans'
import { openShop } from './shop.testing'

// Corrections of documents that are closed already.

/** Opens the shop with three employees, who earn 10% of what they sell. */
function openShopWithSellers() {
  const shop = openShop()
  const { book, pot, stock, sell, sale, line } = shop
  const employees = ['江晚', '周禾', '陆远'].map((real_name) => book.save(employee, { real_name }))
  const [first, second, third] = employees.map(({ id }) => id) as [number, number, number]
  book.patch(product, pot, { sales_commission_rate: 10 })
  /** Saves a return of sold pots, with one more pot from another sale. */
  const returnPots = (relation_id: number, quantity: number): number => {
    const [{ id: refund_product_id }] = sale(relation_id).product_list
    const product_data = [line(quantity, { refund_product_id }), line(1)]
    return sell(0, { op_type: 2, relation_id, date: '2026-03-12', employee_id: first, product_data })
  }
  /** Returns what each employee has earned, and the sales that count for him. */
  const results = () => {
    const earned = book.all(commission, { where: { audit_status: 3 } })
    const ranking: Reply[] = stock('EmployeeRanking').EmployeeRankingList
    return employees.map(({ id, real_name }) => [
      earned.reduce((sum, each) => (each.employee_id === id ? sum + each.amount : sum), 0),
      Number(ranking.find(({ employee_name }) => employee_name === real_name)?.amount ?? 0),
    ])
  }
  const costs = (...ids: number[]) =>
    ids.map((salesId) => Number(stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price))
  return { ...shop, first, second, third, returnPots, results, costs }
}

test('returns follow when seller, cost or commissions of their sale are corrected', () => {
  const { ask, book, stock, sell, receive, sale, head, first, second, third, returnPots, results, costs } =
    openShopWithSellers()
  const salesId = sell(8, { employee_id: first })
  receive(salesId, 80)
  const returned = returnPots(salesId, 4)
  receive(returned, 50)
  const tentative = returnPots(salesId, 2)
  stock('SaveRemark', { data_type: 1, data_id: salesId, date: head.date, employee_id: second })
  expect(ask('UserService.GetLogList').LogList[0].remark).toContain(sale(salesId).employee_name)
  expect(results()).toEqual([[0, 0], [3, 30], [0, 0]]) // prettier-ignore
  receive(tentative, 30)
  expect(results()).toEqual([[0, 0], [0, 0], [0, 0]]) // prettier-ignore

  const correct = (data_id: number, fields: object) => {
    const [{ id }] = sale(data_id).product_list
    stock('SaveSalesCommission', { salesId: data_id, product_data: [{ id, ...fields }] })
  }
  correct(salesId, { purchase_price: 60, sales_employee_id: third, sales_commission_amount: 16 })
  expect(costs(salesId, returned, tentative)).toEqual([480, -246, -126])
  expect(results()).toEqual([[0, 0], [-2, 0], [4, 0]]) // prettier-ignore
  // The returned pots were damaged. What was entered for them stays.
  correct(returned, { purchase_price: 1 })
  correct(salesId, { purchase_price: 5 })
  expect(costs(salesId, returned, tentative)).toEqual([40, -10, -16])
  stock('RevokeSales', { salesId: returned })
  receive(returned, 50)
  expect(costs(returned)).toEqual([-10])

  book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-13' })
  expect(() => correct(salesId, { purchase_price: 6 })).toThrow('已封账')
})

test.each([
  ['sale, due as agreed on the 10th', 1, '2025-04-10', '2026-04-10'],
  ['sale, due 52 days later', 1, '2025-05-03', '2026-05-01'],
  ['return, due as agreed on the 10th', 2, '2025-04-10', '2026-04-10'],
])('the money of a closed order moves to its corrected date: %s', (_, op_type, dueBefore, dueAfter) => {
  const { stock, book, payee_id, sell, receive } = openShop()
  const side = op_type === 1 ? 'receivable' : 'payable'
  book.patch(counterparty, payee_id, {
    [`${side}_account_period_rule`]: creditPeriodRules.fixedDay,
    [`${side}_account_period_rule2`]: 10,
    [`${side}_account_period_min`]: 20,
  })
  const salesId = sell(8, { date: '2025-03-12', op_type })
  receive(salesId, 30, { date: '2025-03-12', account_period: dueBefore })
  stock('SaveRemark', { data_type: 1, data_id: salesId, date: '2026-03-10' })
  const moved = { date: '2026-03-10' }
  expect(book.all(receivable, { where: { payee_id } })).toMatchObject([
    { ...moved, account_period: dueAfter },
  ])
  expect(book.all(income, { where: { payee_id } })).toMatchObject([
    { ...moved, money: op_type === 1 ? 30 : -30 },
  ])
})

test('petty cash that has paid a purchase was spent on its corrected date', () => {
  const { stock, book, buy, pay, paytype_id } = openShop()
  const employee_id = book.save(employee, { real_name: '周禾' }).id
  book.save(pettyCash, { category_id: 3, employee_id, money: 100, date: '2026-03-02', paytype_id })
  const purchaseId = buy(10, { employee_id })
  pay(purchaseId, 0, { is_petty_cash_offset: 1 })
  stock('SaveRemark', { data_type: 2, data_id: purchaseId, date: '2026-03-05' })
  expect(book.all(pettyCashUse)).toMatchObject([{ date: '2026-03-05', money: 70 }])
})

test('returns follow when another employee gets the commission of their contract', () => {
  const { ask, sell, receive, line, head, payee_id, first, second, returnPots, results } =
    openShopWithSellers()
  const contract = { contract_type: 1, status: 1, payee_id, date: head.date, employee_id: first }
  const contractId = ask('ContractInvoiceService.SaveContract', { ...contract, product_data: [line(3)] }).id
  const [{ id }] = ask('ContractInvoiceService.GetContractInfo', { contractId }).ContactInfo.product_list
  const product_data = [line(3, { contract_product_id: id })]
  const delivery = sell(0, { contract_id: contractId, employee_id: first, product_data })
  receive(returnPots(delivery, 1), 20)
  expect(results()).toEqual([[1, 10], [0, 0], [0, 0]]) // prettier-ignore
  const corrected = { contractId, product_data: [{ id, sales_employee_id: second }] }
  ask('ContractInvoiceService.SaveContractCommission', corrected)
  expect(results()).toEqual([[-1, 10], [2, 0], [0, 0]]) // prettier-ignore
})

test('another salesperson of a contract gets its commissions at the agreed rate', () => {
  const { ask, book, pot, sell, line, head, payee_id, first, second, third } = openShopWithSellers()
  const contract = { contract_type: 1, status: 1, payee_id, date: head.date, employee_id: first }
  const save = (fields: object): number =>
    ask('ContractInvoiceService.SaveContract', { ...contract, ...fields }).id
  const contractId = save({ product_data: [line(30), line(30)] })
  const lines = (): Reply[] =>
    ask('ContractInvoiceService.GetContractInfo', { contractId }).ContactInfo.product_list
  const [ofContract, ofThird] = lines() as [Reply, Reply]
  const entered = { contractId, product_data: [{ id: ofThird.id, sales_employee_id: third }] }
  ask('ContractInvoiceService.SaveContractCommission', entered)
  const product_data = [ofContract, ofThird].map(({ id }) => line(10, { contract_product_id: id }))
  sell(0, { contract_id: contractId, employee_id: first, product_data })

  book.patch(product, pot, { sales_commission_rate: 5 })
  save({ contractId, employee_id: second, product_data: lines() })
  const earned = book.all(commission).map(({ employee_id, amount }) => [employee_id, amount])
  expect(new Map(earned as [number, number][])).toEqual(new Map([[second, 10], [third, 10]])) // prettier-ignore
})

test('sold goods cost what they did on their day, also if prices are corrected later; entered costs and locked sales stay', () => {
  const { book, db, stock, buy, pay, sell, receive, sale, bought, line, costs } = openShopWithSellers()
  const project_id = book.save(project, { project_name: '门店' }).id
  const sellOn = (date: string, more: object = {}) => {
    const salesId = sell(2, { date, ...more })
    receive(salesId, 20)
    return salesId
  }
  const buyOn = (date: string, purchase_price: number) => {
    const purchaseId = buy(0, { date, product_data: [line(10, { purchase_price })] })
    pay(purchaseId, 0)
    return purchaseId
  }
  const purchaseId = buyOn('2026-03-10', 145)
  const later = buyOn('2026-03-12', 16)
  const [before, sold, entered, reopened, afterwards] = ['09', '10', '11', '11', '12'].map((day) =>
    sellOn(`2026-03-${day}`),
  ) as [number, number, number, number, number]
  const locked = sellOn('2026-03-10', { project_id })
  const returns = [locked, sold].map((salesId) => {
    const product_data = [line(1, { refund_product_id: sale(salesId).product_list[0].id })]
    const id = sell(0, { op_type: 2, relation_id: salesId, date: '2026-03-12', product_data })
    receive(id, 10)
    return id
  })
  const [{ id }] = sale(entered).product_list
  stock('SaveSalesCommission', { salesId: entered, product_data: [{ id, purchase_price: 20 }] })
  book.save(periodLock, { type: periodLockTypes.project, project_id })
  const all = [before, sold, entered, reopened, afterwards, locked, ...returns]
  expect(costs(...all)).toEqual([12, 290, 40, 290, 32, 290, -145, -145])

  stock('RevokeSales', { salesId: reopened })
  const [{ id: wrongLine }] = bought(purchaseId).product_list
  stock('RevokePurchase', { purchaseId })
  stock('SavePurchase', { purchaseId, product_data: [line(10, { id: wrongLine, purchase_price: 14.5 })] })
  pay(purchaseId, 0)
  receive(reopened, 20)
  while (continueCostUpdates(db, '2026-03-15 13:00:00')) continue
  expect(costs(...all)).toEqual([12, 29, 40, 29, 32, 290, -145, -14.5])
  stock('RevokePurchase', { purchaseId: later })
  stock('DeletePurchase', { purchaseId: later })
  expect(costs(afterwards)).toEqual([29])
  stock('SaveRemark', { data_type: 1, data_id: afterwards, date: '2026-03-08' })
  expect(costs(afterwards)).toEqual([12])
})

test('goods that were sold before they were bought get the corrected price of their first purchase, too', () => {
  const { book, db, stock, buy, pay, sell, receive, bought, line, typed, costs } = openShopWithSellers()
  const warehouse_id = book.first(warehouse)!.id
  const goods = { product_name: '花架', unit: '个', category_id: typed('producttype') }
  const product_id = book.save(product, { ...goods, opening: [{ warehouse_id, count: 9 }] }).id
  const salesId = sell(0, { product_data: [line(2, { product_id })] })
  receive(salesId, 20)
  const [first] = [145, 15, 16].map((purchase_price, index) => {
    const purchaseId = buy(0, {
      date: `2026-03-1${1 + index}`,
      product_data: [line(5, { product_id, purchase_price })],
    })
    pay(purchaseId, 0)
    return purchaseId
  }) as [number]
  expect(costs(salesId)).toEqual([290])
  const [{ id }] = bought(first).product_list
  stock('RevokePurchase', { purchaseId: first })
  stock('SavePurchase', {
    purchaseId: first,
    product_data: [line(5, { id, product_id, purchase_price: 14.5 })],
  })
  pay(first, 0)
  while (continueCostUpdates(db, '2026-03-15 13:00:00')) continue
  expect(costs(salesId)).toEqual([29])
})

test('costs and commissions can be saved although other costs have changed since the page was opened', () => {
  const { ask, stock, buy, pay, sell, receive, sale, line, head, payee_id } = openShopWithSellers()
  const salesId = sell(0, { product_data: [line(1), line(2)] })
  receive(salesId, 0)
  const contract = {
    contract_type: 1,
    status: 1,
    payee_id,
    date: head.date,
    product_data: [line(1), line(2)],
  }
  const contractId = ask('ContractInvoiceService.SaveContract', contract).id
  const loadContract = (): Reply => ask('ContractInvoiceService.GetContractInfo', { contractId }).ContactInfo
  const costs = () =>
    [sale(salesId), loadContract()].map(({ product_list }) =>
      product_list.map(({ purchase_price }: Reply) => purchase_price),
    )
  const shown = [sale(salesId), loadContract()] as const
  pay(buy(1, { date: '2026-03-09' }), 0)
  expect(costs()).toEqual([
    [7, 7],
    [7, 7],
  ])
  const [ofSale, ofContract] = shown.map(({ id, revision, product_list: [first, second] }) => ({
    seen: `${id}:${revision}`,
    product_data: [{ ...first, purchase_price: '5' }, second],
  }))
  stock('SaveSalesCommission', { salesId, ...ofSale })
  ask('ContractInvoiceService.SaveContractCommission', { contractId, ...ofContract })
  pay(buy(0, { date: '2026-03-09', product_data: [line(1, { purchase_price: 8 })] }), 0)
  expect(costs()).toEqual([
    [5, 8],
    [5, 8],
  ])
})

test('a purchase can be closed on a page that shows a sale that a colleague has changed since', () => {
  const { stock, buy, sell, receive, sale, line, paid } = openShopWithSellers()
  const salesId = sell(4)
  receive(salesId, 0)
  const seen = `${salesId}:${sale(salesId).revision}`
  stock('SaveSalesProfit', { salesId, profit_include_tax: 1 })
  const purchaseId = buy(0, { date: '2026-03-09', product_data: [line(1, { purchase_price: 8 })] })
  stock('PurchasePayment', { purchaseId, seen, ...paid(0) })
  expect(sale(salesId).product_list[0].purchase_price).toBe(8)
  expect(() => stock('RevokeSales', { salesId, seen })).toThrow('该数据已被修改')
})

test('a sale that refuses its new cost keeps the former one, and hinders neither the purchase nor other sales', () => {
  const { book, pot, buy, pay, sell, receive, line, sale } = openShopWithSellers()
  book.patch(product, pot, { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 })
  const sales = ['个', '箱', '个'].map((unit) => {
    const salesId = sell(0, { product_data: [line(1, { unit })] })
    receive(salesId, 0)
    return salesId
  })
  const largePrice = 100_000_000_000
  pay(buy(0, { date: '2026-03-09', product_data: [line(1, { purchase_price: largePrice })] }), 0)
  const costs = sales.map((salesId) => sale(salesId).product_list[0].purchase_price)
  expect(costs).toEqual([largePrice, 72, largePrice])
})

test('a contract can be saved although its goods have been bought at another price since its form was opened', () => {
  const { ask, buy, pay, head, payee_id, line } = openShopWithSellers()
  const contract = { contract_type: 1, status: 1, payee_id, date: head.date, product_data: [line(3)] }
  const contractId = ask('ContractInvoiceService.SaveContract', contract).id
  const load = () => ask('ContractInvoiceService.GetContractInfo', { contractId }).ContactInfo
  const { revision, product_list } = load()
  pay(buy(1, { date: '2026-03-09' }), 0)
  expect(load().product_list[0].purchase_price).toBe(7)
  const changed = { ...contract, contractId, remark: '加急', product_data: product_list }
  ask('ContractInvoiceService.SaveContract', { ...changed, seen: `${contractId}:${revision}` })
  expect(load()).toMatchObject({ remark: '加急', product_list: [{ purchase_price: 7 }] })
})
