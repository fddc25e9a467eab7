import { expect, test } from 'vitest'
import { employeeStatuses } from '../../../src/shared/staff'
import { productTypes } from '../../../src/shared/comeTypes'
import { Book, company as companies, periodLock, periodLockTypes, rightsFor, user } from '../../core'
import type { Reply } from '../../testing'
import { department, employee } from '../../records/masterData/staff'
import { commission } from '../../records/deals/commissions'
import { type ContractLine, salesContract } from '../../records/deals/contracts'
import { product } from '../../records/goods/products'
import { openShop } from '../trade/shop.testing'

/** The shop, with a commission of 10% for selling a pot and 2 yuan for installing it. */
function open() {
  const shop = openShop()
  const { book, pot, line, stock, ask, payee_id } = shop
  const [seller, fitter] = ['江晚', '陆远'].map((real_name) => book.save(employee, { real_name }).id) as [
    number,
    number,
  ]
  book.patch(product, pot, {
    sales_commission_rate: 10,
    technical_installation_fee: 2,
    technical_erector_id: fitter,
  })
  /** 10 pots at 10 yuan with 13% tax and a discount of 13 yuan, for a sale and a contract. */
  const goods = {
    employee_id: seller,
    discount_amount: 13,
    product_data: [line(10, { tax_rate: 13 })],
  }
  const sell = () => {
    const salesId = shop.sell(0, goods)
    shop.receive(salesId, 0)
    return salesId
  }
  const sign = (contract_type: 1 | 2): number =>
    ask('ContractInvoiceService.SaveContract', {
      contract_type,
      status: 1,
      payee_id,
      date: '2026-03-10',
      ...goods,
    }).id
  const owed = () =>
    book
      .all(commission, { where: { audit_status: 3 }, order: 'id' })
      .map(({ employee_id, amount }) => [employee_id === seller ? 'seller' : 'fitter', amount])
  const profit = (salesId: number): Reply => stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo
  return { ...shop, seller, fitter, sellAll: sell, sign, owed, profit }
}

test('commissions stay in the department of their sale when the seller moves to another one', () => {
  const { ask, book, seller, sell, receive, line, stock } = open()
  const [shop, office] = ['门市部', '办公室'].map(
    (department_name) => book.save(department, { department_name }).id,
  )
  book.save(employee, { department_id: shop }, seller)
  const head = { employee_id: seller, department_id: shop }
  const salesId = sell(10, head)
  receive(salesId, 100)
  book.save(employee, { department_id: office }, seller)
  const commissions = () =>
    ask('FinanceService.DepartmentStatistic', {
      start_time: '2026-03-10',
      end_time: '2026-03-10',
      profit_statistics_mode: 1,
      commission: 1,
    }).data_list.map((row: Reply) => [row.department_name, row.amount_11])
  expect(commissions()).toEqual([['门市部', '30.00']])
  // Older versions stored the department of the seller. Reports of their months stay the same.
  for (const { id } of book.all(commission)) book.patch(commission, id, { employee_department_id: office })
  expect(commissions()).toEqual([['办公室', '30.00']])
  stock('RevokeSales', { salesId })
  receive(salesId, 100)
  expect(commissions()).toEqual([['门市部', '30.00']])
  receive(sell(5, { ...head, op_type: 2, relation_id: salesId, product_data: [line(5)] }), 50, { op_type: 2 })
  expect(commissions()).toEqual([['门市部', '15.00']])

  // Without a department of its own, a sale counts in that of the seller.
  receive(sell(1, { employee_id: seller }), 10)
  expect(commissions()).toEqual(expect.arrayContaining([['办公室', '1.00']]))
})

test('an installer who has left gets no new fees, but keeps that of a sale that is closed again', () => {
  const { book, fitter, sellAll, receive, sale, stock } = open()
  const salesId = sellAll()
  book.patch(employee, fitter, { status: employeeStatuses.left })
  stock('RevokeSales', { salesId })
  receive(salesId, 0)
  const installers = [salesId, sellAll()].map((id) => sale(id).product_list[0].technical_erector_id)
  expect(installers).toEqual([fitter, 0])
})

test('the profit of a sale adds up with and without tax, and a return reverses it', () => {
  const { sellAll, profit, stock, owed, sale, head, receive, company, db, book } = open()
  const salesId = sellAll()
  const figures = {
    sale_price: '88.50',
    tax: '11.50',
    purchase_price: '60.00',
    sales_commission_amount: '31.30',
  }
  expect(profit(salesId)).toMatchObject({
    ...figures,
    total_income: '100.00',
    total_expenditure: '91.30',
    profit: '8.70',
    profit_include_tax: 1,
  })
  // The company's setting applies until the sale has its own.
  new Book(db, 0, book.actor).patch(companies, company.id, { profit_include_tax: 2 })
  expect(profit(salesId)).toMatchObject({ ...figures, total_income: '88.50', profit: '-2.80' })
  stock('SaveSalesProfit', { salesId, profit_include_tax: 1 })
  expect(profit(salesId).profit).toBe('8.70')
  expect(owed()).toEqual([['seller', 11.3], ['fitter', 20]]) // prettier-ignore

  const [{ id: refund_product_id, product_id, unit }] = sale(salesId).product_list
  const back = { refund_product_id, product_id, unit, quantity: 5, sale_price: 10, tax_rate: 13 }
  const refund = stock('SaveSales', { op_type: 2, ...head, relation_id: salesId, product_data: [back] }).id
  receive(refund, 0)
  expect(profit(refund)).toMatchObject({ purchase_price: '-30.00', sales_commission_amount: '-15.65' })
  expect(owed().slice(2)).toEqual([['seller', -5.65], ['fitter', -10]]) // prettier-ignore
  stock('RevokeSales', { salesId: refund })
  expect(owed()).toHaveLength(2)
})

test('a discount lowers the price of the goods first, and only then the freight, which has no tax', () => {
  const { sell, receive, profit, line, sale, stock, head } = open()
  const terms = { carriage: 20, discount_amount: 118 }
  const salesId = sell(0, { ...terms, product_data: [line(10, { tax_rate: 13 })] })
  receive(salesId, 0)
  expect(profit(salesId)).toMatchObject({ sale_price: '15.00', tax: '0.00' })

  const [{ id: refund_product_id, product_id, unit }] = sale(salesId).product_list
  const back = { refund_product_id, product_id, unit, quantity: 10, sale_price: 10, tax_rate: 13 }
  const returned = { op_type: 2, ...head, relation_id: salesId, ...terms, product_data: [back] }
  const { id: refund } = stock('SaveSales', returned)
  receive(refund, 0)
  expect(profit(refund)).toMatchObject({ sale_price: '-15.00', tax: '0.00' })
})

test('linked records count once, with their current amounts, and only while they are in effect', () => {
  const { ask, book, sellAll, profit, stock, typed, paytype_id, payee_id, sale, sign, receive, sell } = open()
  const salesId = sellAll()
  const pay = (money: number, more: object = {}): number =>
    ask('FinanceService.SaveExpenditure', {
      money,
      paytype_id,
      category_id: typed('expendituretype'),
      expenditure_date: '2026-03-11',
      ...more,
    }).id
  const [carriage, gift] = [pay(8), pay(5)]
  const link = (...ids: number[]) =>
    stock('SaveSalesRelation', {
      salesId,
      relation_type: 1,
      relation_data: ids.map((relation_id) => ({ relation_id, amount: 999 })),
    })
  // The costs of a sale may become known after its month was locked.
  const lock = book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-11' })
  link(carriage, gift, carriage)
  book.remove(periodLock, lock.id)
  expect(profit(salesId).other_expenditure).toBe('13.00')
  pay(9, { expenditureId: carriage })
  ask('FinanceService.DeleteExpenditure', { expenditureId: gift })
  expect(profit(salesId).other_expenditure).toBe('9.00')
  const { SalesRelationList } = stock('GetSalesRelation', { salesId, relation_type: 1 })
  expect(SalesRelationList).toMatchObject([{ relation_id: carriage, amount: '9.00' }])
  const bill = () => ask('FinanceService.GetExpenditureInfo', { expenditureId: carriage }).ExpenditureInfo
  expect(bill().sales_profit_list).toMatchObject([{ id: salesId }])

  // The lines of a purchase contract are its cost.
  const contractId = sign(2)
  const contracts = (action: string, fields: object = {}) =>
    ask(`ContractInvoiceService.${action}`, { contractId, ...fields })
  contracts('SaveContractRelation', { relation_type: 1, relation_data: [{ relation_id: carriage }] })
  expect(contracts('GetContractProfitInfo').ContractProfitInfo).toMatchObject({
    total_income: '0.00',
    purchase_price: '100.00',
    profit: '-109.00',
  })
  expect(bill().contract_profit_list).toMatchObject([{ id: contractId }])

  // Payments of the sale itself are already part of its price.
  const other = sell(1)
  receive(other, 10)
  const own = {
    salesId: other,
    relation_type: 2,
    relation_data: [{ relation_id: sale(other).income_list[0].id }],
  }
  expect(() => stock('SaveSalesRelation', own)).toThrow('已计入利润')
  // So are later payments of its debt. A linked debt counts without the bill that settles it.
  const collect = (debt: Reply): number =>
    ask('FinanceService.SaveIncome', {
      money: debt.amount,
      relation_type: 1,
      relation_id: debt.id,
      payee_id,
      paytype_id,
      category_id: typed('incometype'),
      income_date: '2026-03-12',
    }).id
  const later = collect(sale(salesId).receivable_list[0])
  const links = (relation_type: number, relation_id: number) =>
    stock('SaveSalesRelation', { salesId, relation_type, relation_data: [{ relation_id }] })
  expect(() => links(2, later)).toThrow('已计入利润')
  const debt = { amount: 7, payee_id, category_id: typed('receivabletype'), date: '2026-03-12' }
  const { id: owed } = ask('FinanceService.SaveReceivable', debt)
  links(4, owed)
  const settled = collect({ ...debt, id: owed })
  expect(() => links(2, settled)).toThrow('已计入利润')
  expect(profit(salesId)).toMatchObject({ other_receivable: '7.00', other_income: '0.00' })
  expect(() => stock('SaveSalesRelation', { ...own, salesId, relation_type: 5 })).toThrow('不支持关联')
  expect(() => link(payee_id)).toThrow('不存在')
})

test("a purchase and its payment can't both count in the profit of a sale", () => {
  const { sellAll, stock, buy, pay, bought } = open()
  const [salesId, purchaseId] = [sellAll(), buy(10)]
  pay(purchaseId, 30)
  const link = (relation_type: number, relation_id: number) =>
    stock('SaveSalesRelation', { salesId, relation_type, relation_data: [{ relation_id }] })
  link(1, bought(purchaseId).expenditure_list[0].id)
  expect(() => link(6, purchaseId)).toThrow('已计入利润')
})

test('deliveries of a contract and their payments are already part of its cost', () => {
  const { ask, sign, sellAll, stock, buy, pay, paid, head, line, bought, typed } = open()
  const contractId = sign(2)
  const contracts = (action: string, fields: object = {}) =>
    ask(`ContractInvoiceService.${action}`, { contractId, ...fields })
  const [{ id: contract_product_id }] = contracts('GetContractInfo').ContactInfo.product_list
  const deliver = (quantity: number): number =>
    stock('SavePurchase', {
      op_type: 1,
      ...head,
      contract_id: contractId,
      product_data: [line(quantity, { contract_product_id })],
    }).id
  const [first, second] = [deliver(4), deliver(6)]
  const of = (relation_type: number, ...ids: number[]) => ({
    relation_type,
    relation_data: ids.map((relation_id) => ({ relation_id })),
  })
  expect(() => contracts('SaveContractRelation', of(6, first))).toThrow('已计入利润')
  // Linked purchases of others aren't, and returned goods cost nothing.
  const other = buy(2)
  pay(other, 0)
  const [{ id: refund_product_id }] = bought(first).product_list
  const back = line(1, { refund_product_id })
  const refund = stock('SavePurchase', {
    op_type: 2,
    ...head,
    relation_id: first,
    product_data: [back],
  }).id
  pay(refund, 0)
  contracts('SaveContractRelation', of(6, other, refund))
  expect(contracts('GetContractProfitInfo').ContractProfitInfo.material_amount).toBe('7.00')

  // A sale for which both deliveries were made includes them, but not the payments of their contract.
  const salesId = sellAll()
  const category_id = typed('expendituretype')
  contracts('ContractPayment', { ...paid(0), category_id, pay_amount: 30 })
  const [{ id: bill }] = contracts('GetContractInfo').ContactInfo.expenditure_list
  const link = (...links: Parameters<typeof of>) => stock('SaveSalesRelation', { salesId, ...of(...links) })
  link(1, bill)
  expect(() => link(6, first)).toThrow('已计入利润')
  link(1)
  link(6, first, second)
  expect(() => link(1, bill)).toThrow('已计入利润')
  expect(stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.material_amount).toBe('70.00')
})

test('commissions of a contract are owed once, for the goods that are delivered', () => {
  const { book, ask, sign, owed, seller, fitter, stock, head, sale, typed, receive } = open()
  const contractId = sign(1)
  const contracts = (action: string, fields: object = {}) =>
    ask(`ContractInvoiceService.${action}`, { contractId, ...fields })
  const lines = () => contracts('GetContractInfo').ContactInfo.product_list as Reply[]
  const [{ id, product_id, unit }] = lines() as [Reply]
  const deliver = (quantity: number, date = head.date): number =>
    stock('SaveSales', {
      op_type: 1,
      ...head,
      date,
      contract_id: contractId,
      product_data: [{ contract_product_id: id, product_id, unit, quantity, sale_price: 10 }],
    }).id
  const sheet = () => contracts('GetContractProfitInfo').ContractProfitInfo
  expect(sheet().sales_commission_amount).toBe('31.30')
  expect(owed()).toEqual([])
  const order = deliver(3)
  expect(owed()).toEqual([['seller', 3.39], ['fitter', 6]]) // prettier-ignore

  // A return reverses its part.
  const [{ id: refund_product_id }] = sale(order).product_list
  const back = { refund_product_id, product_id, unit, quantity: 1.5, sale_price: 10 }
  const refund = stock('SaveSales', { op_type: 2, ...head, relation_id: order, product_data: [back] }).id
  receive(refund, 0)
  expect(owed().slice(2)).toEqual([['seller', -1.7], ['fitter', -3]]) // prettier-ignore
  stock('RevokeSales', { salesId: refund })

  // Commissions that are entered for the contract also change for what was delivered. The parts add up to them.
  const change = (fields: object) =>
    contracts('SaveContractCommission', { product_data: [{ ...lines()[0], ...fields }] })
  change({
    sales_commission_amount: 10.01,
    sales_employee_id: fitter,
    purchase_price: 5,
    quantity: 99,
    sale_price: 1,
  })
  deliver(3)
  const lock = book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-12' })
  expect(() => change({ sales_commission_amount: 20 })).toThrow('已封账')
  deliver(4, '2026-03-13')
  book.remove(periodLock, lock.id)
  expect(owed().toSorted(([, a], [, b]) => Number(a) - Number(b))).toEqual(
    [3, 3.01, 4, 6, 6, 8].map((amount) => ['fitter', amount]),
  )
  expect(lines()[0]).toMatchObject({ quantity: 10, sale_price: 10, sales_employee_name: '陆远' })
  expect(() => change({ sales_commission_amount: 113.01 })).toThrow('不能大于产品金额')

  const item = { employee_id: seller, category_id: typed('commissiontype'), date: '2026-03-12', amount: 7.5 }
  const keep = (...commission_data: object[]) => contracts('SaveContractOtherCommission', { commission_data })
  expect(() => keep({ ...item, employee_id: 0 })).toThrow('请选择员工')
  keep(item)
  // Entered commissions stay when the form of the contract is saved again.
  contracts('SaveContract', { product_data: lines() })
  const { ContractOtherCommissionList: kept } = contracts('GetContractOtherCommission')
  expect(kept).toMatchObject([{ employee_name: '江晚', amount: '7.50' }])
  expect(sheet()).toMatchObject({ purchase_price: '50.00', sales_commission_amount: '37.51' })
  expect(owed()).toHaveLength(7)
  keep()
  expect(owed()).toHaveLength(6)
})

test('commissions for services of a contract are owed with its approval, not again when they are delivered, and end with their return', () => {
  const { book, sign, owed, pot, stock, head, sale, receive } = open()
  book.patch(product, pot, { product_type: productTypes.service })
  const contract = book.get(salesContract, sign(1))
  const earned = [['seller', 11.3], ['fitter', 20]] // prettier-ignore
  expect(owed()).toEqual(earned)
  const [{ id: contract_product_id, product_id, unit }] = contract.product_list as [ContractLine]
  const product_data = [{ contract_product_id, product_id, unit, quantity: 10, sale_price: 10 }]
  const order = stock('SaveSales', { op_type: 1, ...head, contract_id: contract.id, product_data }).id
  expect(owed()).toEqual(earned)
  const refund_product_id = sale(order).product_list[0].id
  const back = { product_id, unit, quantity: 5, sale_price: 10, refund_product_id }
  receive(stock('SaveSales', { op_type: 2, ...head, relation_id: order, product_data: [back] }).id, 0)
  expect(owed().slice(2)).toEqual([['seller', -5.65], ['fitter', -10]]) // prettier-ignore
})

test('commissions of a hidden department count in the total, and stay when others are saved', () => {
  const { ask, addUser, book, company, sellAll, seller, fitter, typed, profit } = open()
  const salesId = sellAll()
  const { id: office } = book.save(department, { department_name: '外场' })
  book.patch(employee, fitter, { department_id: office })
  const item = { category_id: typed('commissiontype'), date: '2026-03-12' }
  const gets = (employee_id: number, amount: number) => ({ ...item, employee_id, amount })
  const save = (by: typeof ask, ...commission_data: object[]) =>
    by('StockService.SaveSalesOtherCommission', { salesId, commission_data })
  save(ask, gets(seller, 5), gets(fitter, 7))

  const rights = [rightsFor(['stock_sale_list'], ['view', 'viewfinanceinfo', 'edit'])]
  const clerk = addUser(
    Object.assign({}, ...rights, rightsFor(['stock_product_list'], ['viewpurchaseprice'])),
  )
  const classes = { department: { mode: 2, items: [{ data_id: office, data_name: '' }] } }
  const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  const listed = (by: typeof ask): Reply[] =>
    by('StockService.GetSalesOtherCommission', { salesId }).SalesOtherCommissionList
  expect(listed(clerk.ask).map(({ amount }) => amount)).toEqual(['5.00'])
  save(clerk.ask, { ...listed(clerk.ask)[0], amount: 6 })
  expect(
    listed(ask)
      .map(({ amount }) => amount)
      .toSorted(),
  ).toEqual(['6.00', '7.00'])
  expect(profit(salesId).sales_commission_amount).toBe('44.30')
})

test('a product’s commission may exceed its price, and opening stock is valued at the purchase price', () => {
  const { book, db, company, pot, sellAll, sale, stock, buy, pay, profit } = open()
  new Book(db, 0, book.actor).patch(companies, company.id, {
    sales_order_cost_type: 2,
    purchased_sync_price: 2,
  })
  book.patch(product, pot, { technical_installation_fee: 20 })
  pay(buy(10), 0)
  const salesId = sellAll()
  // 40 pots at 6 yuan and 10 at 7 yuan.
  expect(profit(salesId).purchase_price).toBe('62.00')
  const [line] = sale(salesId).product_list
  expect(line.technical_installation_fee).toBeGreaterThan(line.amount)
  stock('SaveSalesCommission', { salesId, product_data: [{ ...line, purchase_price: 5 }] })
  expect(profit(salesId).purchase_price).toBe('50.00')
  const dearer = { ...line, technical_installation_fee: 201 }
  expect(() => stock('SaveSalesCommission', { salesId, product_data: [dearer] })).toThrow('不能大于产品金额')
})

test('only users who can see sales prices and purchase prices see profits', () => {
  const { addUser, sellAll } = open()
  const salesId = sellAll()
  const sees = (...more: Parameters<typeof rightsFor>) => {
    const rights = { ...rightsFor(['stock_sale_list'], ['view', 'viewfinanceinfo']), ...rightsFor(...more) }
    const { ask } = addUser(rights)
    const { action_list } = ask('StockService.GetSalesInfo', { salesId }).salesInfo
    const get = () => ask('StockService.GetSalesProfitInfo', { salesId })
    if (action_list.commission === '0') expect(get).toThrow('暂无该权限')
    else expect(get).not.toThrow()
    return action_list.commission
  }
  expect([sees([]), sees(['stock_product_list'], ['edit'])]).toEqual(['0', '0'])
  expect([
    sees(['stock_product_list'], ['viewpurchaseprice']),
    sees(['stock_purchase_list'], ['add']),
  ]).toEqual(['1', '1'])
})

test('a user is offered only those changes that the service accepts', () => {
  const { addUser, ask, sellAll } = open()
  const salesId = sellAll()
  const steps = { remark: 'SaveRemark', commission_edit: 'SaveSalesProfit', revoke: 'RevokeSales' }
  const money = ['view', 'viewfinanceinfo', 'payment'] as const
  const costs = rightsFor(['stock_product_list'], ['viewpurchaseprice'])
  const offered = (...more: 'edit'[]) => {
    const clerk = addUser({ ...rightsFor(['stock_sale_list'], [...money, ...more]), ...costs }).ask
    const { action_list } = clerk('StockService.GetSalesInfo', { salesId }).salesInfo
    return Object.entries(steps).map(([flag, action]) => {
      const run = () => clerk(`StockService.${action}`, { salesId, data_id: salesId, data_type: 1 })
      if (action_list[flag] === '1') expect(run).not.toThrow()
      else expect(run).toThrow(/暂无|只有录入人和管理员/)
      return action_list[flag]
    })
  }
  const leaveToMakers = (bill_modify_only_self: number) =>
    ask('UserService.SaveCompanyInfo', { bill_modify_only_self })
  leaveToMakers(1)
  expect(offered('edit')).toEqual(['0', '0', '0'])
  leaveToMakers(0)
  const reader = addUser({ ...rightsFor(['stock_sale_list'], ['viewfinanceinfo']), ...costs })
  for (const action of [steps.remark, steps.commission_edit])
    expect(() => reader.ask(`StockService.${action}`, { salesId, data_id: salesId })).toThrow('暂无该权限')
  expect(offered('edit')).toEqual(['1', '1', '1'])
})

test('refuses changes of the profit if another user has changed it meanwhile', () => {
  const { ask, sellAll, sign, seller, paytype_id, typed } = open()
  const bill = { money: 3, expenditure_date: '2026-03-10', paytype_id, category_id: typed('expendituretype') }
  const relation_id = ask('FinanceService.SaveExpenditure', bill).id
  const given = { employee_id: seller, amount: 5, date: '2026-03-10', category_name: '其他' }
  const changes = {
    Profit: { profit_include_tax: 2 },
    Relation: { relation_type: 1, relation_data: [{ relation_id }] },
    Commission: { product_data: [] },
    OtherCommission: { commission_data: [given] },
  }
  for (const [of, id] of [
    ['StockService.SaveSales', { salesId: sellAll() }],
    ['ContractInvoiceService.SaveContract', { contractId: sign(1) }],
  ] as const) {
    const list = `${of.replace('Save', 'Get')}OtherCommission`
    const seen = () => `${Object.values(id)[0]}:${ask(list, id).revision}`
    for (const [name, fields] of Object.entries(changes)) {
      const before = { ...id, seen: seen() }
      const mine = ask(`${of}${name}`, { ...before, ...fields })
      for (const [other, more] of Object.entries(changes))
        expect(() => ask(`${of}${other}`, { ...before, ...more }), `${other} after ${name}`).toThrow(
          '已被修改',
        )
      // The page's own change is no conflict.
      ask(`${of}${name}`, { ...id, ...fields, seen: mine.seen })
    }
  }
})
