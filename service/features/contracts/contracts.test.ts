import { expect, test } from 'vitest'
import { auditSetting, balance, periodLock, periodLockTypes, rightsFor, user } from '../../core'
import { rebuildAll } from '../../core/rebuild'
import { costTypes } from '../../../src/shared/settings'
import type { Ask, Reply } from '../../testing'
import { customField } from '../../records/masterData/customFields'
import { product } from '../../records/goods/products'
import { subUnit } from '../../records/masterData/counterparties'
import { employee } from '../../records/masterData/staff'
import { receivable } from '../../records/money/debts'
import { openShop } from '../trade/shop.testing'

/** Opens a shop with a sales contract: 10 flower pots at 10 yuan with 13% tax, and a discount of 13 yuan. */
function openWithContract(more: object = {}) {
  const shop = openShop()
  const { ask, stock, line, payee_id, head } = shop
  const service = (action: string, fields: object = {}, as: Ask = ask) =>
    as(`ContractInvoiceService.${action}`, fields)
  const sign = (fields: object = {}): number =>
    service('SaveContract', {
      contract_type: 1,
      status: 1,
      payee_id,
      date: '2026-03-10',
      discount_amount: 13,
      product_data: [line(10, { tax_rate: 13 })],
      ...fields,
    }).id
  const id = sign(more)
  const info = (fields: object = {}, as?: Ask): Reply =>
    service('GetContractInfo', { contractId: id, ...fields }, as).ContactInfo
  const deliver = (quantity: number, fields: object = {}, as: Ask = ask) => {
    const { product_list, discount_amount } = info({ is_deliver: 1 })
    const [{ id: contract_product_id, product_id, unit, sale_price, tax_rate }] = product_list
    const product_data = [{ contract_product_id, product_id, unit, sale_price, tax_rate, quantity }]
    const sent = { op_type: 1, ...head, contract_id: id, discount_amount, product_data, ...fields }
    return as('StockService.SaveSales', sent).id as number
  }
  return { ...shop, stock, service, sign, id, info, deliver }
}

test('a contract can be delivered in parts, which move stock at once and share its discount', () => {
  const { id, info, deliver, sale, stock, state, receive } = openWithContract()
  expect(info()).toMatchObject({ total_amount: '100.00', amount_balance: '100.00', deliver_status: 2 })
  const first = deliver(4)
  expect(sale(first)).toMatchObject({
    order_status: 2,
    total_amount: '32.20',
    // Money is booked for the contract only.
    amount: '0.00',
    amount_balance: '0.00',
    contract_list: [{ id }],
    action_list: { payment: '0', commission: '1' },
  })
  expect(() => receive(first, 0)).toThrow('请在合同中处理财务')
  expect(state()).toEqual({ stock: 36, money: 0, owed: 0, owing: 0 })
  expect(info()).toMatchObject({
    deliver_status: 3,
    deliver_quantity: 4,
    sale_list: [{ id: first, quantity: 4 }],
  })
  const { discount_amount, product_list } = info({ is_deliver: 1 })
  expect([discount_amount, product_list[0].quantity]).toEqual(['0.00', 6])

  expect(() => deliver(6.5)).toThrow('交付数量不能大于合同数量')
  deliver(6)
  expect(info()).toMatchObject({ deliver_status: 4, action_list: { sales_deliver: '0' } })
  // A reopened order delivers nothing until it is saved again. It can contain only goods of the contract.
  stock('RevokeSales', { salesId: first })
  expect([state().stock, info().deliver_quantity]).toEqual([34, 6])
  const [line] = sale(first).product_list
  const again = (lines: object[]) => stock('SaveSales', { salesId: first, product_data: lines })
  const foreign = { ...line, id: 0, contract_product_id: 0 }
  expect(() => again([line, foreign])).toThrow('只能交付合同中的产品')
  again([{ ...line, quantity: 3 }])
  expect([state().stock, info().deliver_quantity]).toEqual([31, 9])
})

test('returned goods reduce the debts of their contract first, then those of their sub-unit', () => {
  const { ask, id, deliver, service, paid, sell, receive, sale, line, book, payee_id, typed } =
    openWithContract()
  const payee_project_id = book.save(subUnit, { payee_id, project_name: '东店' }).id
  const debt = { payee_id, amount: 50, date: '2026-03-01', category_id: typed('receivabletype') }
  const owe = (fields: object): number => ask('FinanceService.SaveReceivable', { ...debt, ...fields }).id
  const [other, ofSubUnit] = [owe({}), owe({ payee_project_id })]
  const delivery = deliver(10)
  service('ContractPayment', { contractId: id, ...paid(0), unpay_amount: 30 })
  const [{ id: refund_product_id }] = sale(delivery).product_list
  const product_data = [line(4, { refund_product_id })]
  receive(sell(0, { op_type: 2, relation_id: delivery, payee_project_id, product_data }), 0)
  const openAmount = (fields: object) =>
    book.totals(receivable, { where: fields }, 'amount_balance').amount_balance
  expect([openAmount({ contract_id: id }), openAmount({ id: ofSubUnit }), openAmount({ id: other })]).toEqual(
    [0, 40, 50],
  )
})

test('goods that came back reduce the debt for a later instalment of their contract', () => {
  const { id, deliver, service, paid, sell, receive, sale, line, book } = openWithContract()
  const delivery = deliver(10)
  const [{ id: refund_product_id }] = sale(delivery).product_list
  receive(sell(0, { op_type: 2, relation_id: delivery, product_data: [line(4, { refund_product_id })] }), 0)
  service('ContractPayment', { contractId: id, ...paid(0), unpay_amount: 60 })
  expect(book.all(receivable).map((debt) => [debt.amount, debt.amount_balance])).toEqual([
    [60, 20],
    [-40, 0],
  ])
})

test('shipped goods stay away while the delivery of a contract is corrected and awaits approval again', () => {
  const { ask, book, deliver, sale, stock, pot, state } = openWithContract()
  ask('UserService.SaveCompanyInfo', { inventory_in_out: 1 })
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 11, audit_mode: 1, audit_user_list: user_list })
  const approve = () => stock('AuditSales', { salesId, auditType: 1 })
  const goods = () => [state().stock, balance(book, 'reserved', { item: pot }).quantity]
  const salesId = deliver(10)
  approve()
  stock('StockInOut', { op_type: 1, data_id: salesId })
  for (const sale_price of [9, 8]) {
    stock('RevokeSales', { salesId }) // the second time, it still awaits approval
    stock('SaveSales', { salesId, product_data: [{ ...sale(salesId).product_list[0], sale_price }] })
    expect(goods()).toEqual([30, 0])
  }
  approve()
  expect(goods()).toEqual([30, 0])
  expect(sale(salesId).product_list[0].balance).toBe(0)
})

test('what is left of a contract can be cancelled after the month of its signing was locked', () => {
  const { book, id, info, deliver, service } = openWithContract({ date: '2026-02-20', discount_amount: 0 })
  deliver(4)
  book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-01' })
  service('SaveContract', { contractId: id, product_data: [{ ...info().product_list[0], quantity: 4 }] })
  expect(info()).toMatchObject({ total_amount: '45.20', deliver_status: 4 })
})

test('a contract can be paid in parts, and later payments of its debt count', () => {
  const { ask, id, info, service, paid, state, payee_id, paytype_id, typed } = openWithContract()
  const pay = (fields: object) => service('ContractPayment', { contractId: id, ...paid(0), ...fields })
  ask('FinanceService.SavePreReceivable', {
    payee_id,
    add_type: 'pre_receive',
    amount: 20,
    paytype_id,
    date: '2026-03-01',
  })
  expect(() => pay({ pay_amount: 60, unpay_amount: 40.01 })).toThrow('财务处理金额大于待处理总额')
  expect(() => pay({ offset_amount: 20.01 })).toThrow('预收货款')
  expect(() => pay({ pay_amount: 5, paytype_id: 0 })).toThrow('请选择支付账户')
  pay({ pay_amount: 30, offset_amount: 20, unpay_amount: 10, petty_cash_amount: 9 })
  expect(state()).toMatchObject({ money: 50, owed: 10 })
  const { receivable_list, income_list, prereceivable_list, ...now } = info()
  expect(now).toMatchObject({ amount: '50.00', amount_balance: '40.00' })
  expect([income_list, prereceivable_list, receivable_list].map((list) => list[0].amount)).toEqual([
    '30.00',
    '20.00',
    '10.00',
  ])
  const bill = {
    relation_type: 1,
    relation_id: receivable_list[0].id,
    payee_id,
    paytype_id,
    category_id: typed('incometype'),
  }
  ask('FinanceService.SaveIncome', { ...bill, money: 10, income_date: '2026-03-12' })
  expect(info()).toMatchObject({ amount: '60.00', amount_balance: '40.00' })
  // A bill of the contract links to it. A request can't assign other bills to a contract.
  expect(
    ask('FinanceService.GetIncomeInfo', { incomeId: income_list[0].id }).IncomeInfo.contract_list,
  ).toMatchObject([{ id }])
  ask('FinanceService.SaveIncome', {
    ...bill,
    relation_type: 0,
    relation_id: 0,
    contract_id: id,
    money: 5,
    income_date: '2026-03-12',
  })
  expect(info().amount_balance).toBe('40.00')
})

test('two users who have the same contract open enter its deposit and its delivery only once', () => {
  const { id, info, deliver, service, paid } = openWithContract()
  const both = (enter: (fields: object) => unknown) => {
    const seen = `${id}:${info().revision}`
    enter({ seen })
    expect(() => enter({ seen })).toThrow('该数据已被修改')
  }
  both((page) => service('ContractPayment', { contractId: id, ...paid(0), pay_amount: 30, ...page }))
  both((page) => deliver(4, page))
  expect(info()).toMatchObject({ amount: '30.00', deliver_quantity: 4 })
})

test('a contract can use only the part of an advance that no pending payment uses', () => {
  const { ask, id, service, paid, payee_id, paytype_id, book } = openWithContract()
  const advance = { payee_id, add_type: 'pre_receive', amount: 50, paytype_id, date: '2026-03-01' }
  ask('FinanceService.SavePreReceivable', advance)
  const audit_user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  const { id: setting } = book.getOrCreate(auditSetting, { workflow_type: 1, module_id: 0 })
  book.save(auditSetting, { audit_mode: 1, audit_user_list }, setting)
  const pay = (offset_amount: number) =>
    service('ContractPayment', { contractId: id, ...paid(0), offset_amount })
  pay(30)
  expect(() => pay(30)).toThrow('金额不能大于预收货款可用余额20.00')
  pay(20)
})

test('only money counts as received, and bills are listed only for users who can open them', () => {
  const { id, info, service, paid, payee_id, paytype_id, typed, ask, addUser, company, book } =
    openWithContract()
  service('ContractPayment', { contractId: id, ...paid(0), pay_amount: 30, unpay_amount: 10 })
  const [{ id: relation_id }] = info().receivable_list
  ask('FinanceService.SaveIncome', {
    relation_type: 1,
    relation_id,
    money: 10,
    bad_amount: 1,
    payee_id,
    paytype_id,
    category_id: typed('incometype'),
    income_date: '2026-03-12',
  })
  const told = (reader = ask) => {
    const { amount, income_list, receivable_list } = info({}, reader)
    return [amount, income_list.map((row: Reply) => row.amount), receivable_list.length]
  }
  expect(told()).toEqual(['39.00', ['30.00', '9.00'], 1])
  const contracts = rightsFor(['contract_list1'], ['view', 'viewfinanceinfo'])
  expect(told(addUser(contracts).ask)).toEqual(['39.00', [], 0])
  const clerk = addUser({ ...contracts, ...rightsFor(['income_list', 'receivable_list'], ['view']) })
  expect(told(clerk.ask)).toEqual(told())
  const hidden = { paytype: { mode: 2, items: [{ data_id: paytype_id, data_name: '' }] } }
  const scope = { classes: hidden, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  expect(told(clerk.ask)).toEqual(['39.00', [], 1])
})

test('a contract lists the orders that deliver it for users who can open them', () => {
  const { addUser, service, line, payee_id, head, stock } = openWithContract()
  const maker = addUser(rightsFor(['contract_list1'], ['add']))
  const terms = { contract_type: 1, status: 1, payee_id, date: '2026-03-10', product_data: [line(10)] }
  const { id: contractId } = service('SaveContract', terms, maker.ask)
  const told = (reader?: Ask): Reply => service('GetContractInfo', { contractId }, reader).ContactInfo
  const [{ id: contract_product_id }] = told().product_list
  const product_data = [line(4, { contract_product_id })]
  const { id } = stock('SaveSales', { op_type: 1, ...head, contract_id: contractId, product_data })
  expect(told(addUser(rightsFor(['contract_list1'], ['view'])).ask).sale_list).toMatchObject([{ id }])
  expect(() => maker.ask('StockService.GetSalesInfo', { salesId: id })).toThrow('暂无该权限')
  expect(told(maker.ask)).toMatchObject({ deliver_quantity: 4, sale_list: [] })
})

test('price changes of a contract are recorded after its quotation was sent', () => {
  const { id, info, service } = openWithContract({ status: 0 })
  const price = (sale_price: number) =>
    service('SaveContract', {
      contractId: id,
      status: 0,
      product_data: [{ ...info().product_list[0], sale_price }],
    })
  price(9)
  expect(info().quoted_price_list).toEqual([])
  service('SendContractQuote', { contractId: id })
  price(8)
  price(8)
  expect(info()).toMatchObject({ quote_status: 2, quoted_price_list: [{ old_price: 9, new_price: 8 }] })
})

test("an entered total of a contract doesn't depend on its lines", () => {
  const { info, sign } = openWithContract({ contract_amount_type: 2, total_amount: 500 })
  expect(info()).toMatchObject({ total_amount: '500.00', tax_amount: '13.00' })
  expect(() => sign({ contract_amount_type: 2 })).toThrow('请输入合同金额')
})

test('deliveries add up to the entered total of a contract, also if its goods have no prices', () => {
  const entered = { contract_amount_type: 2, total_amount: 500 }
  const { deliver, sale, sign, info, ask, stock, line, payee_id, head } = openWithContract(entered)
  const lastPrice = () => Number(ask('StockService.SelectProduct', { payee_id }).ProductList[0].sale_price)
  const totals = [deliver(4), deliver(6)].map((id) => Number(sale(id).total_amount))
  expect(totals).toEqual([192.2, 307.8])
  expect(lastPrice()).toBe(10)

  const contract_id = sign({ ...entered, product_data: [line(10, { sale_price: 0 })] })
  const [due] = info({ contractId: contract_id, is_deliver: 1 }).product_list
  const product_data = [{ ...due, id: 0, contract_product_id: due.id }]
  const { id } = stock('SaveSales', { op_type: 1, ...head, contract_id, product_data })
  expect(sale(id).total_amount).toBe('500.00')
  expect(lastPrice()).toBe(10)
})

test('the last delivery charges the rest of a contract, also if its total or the prices of its goods have changed', () => {
  const entered = { contract_amount_type: 2, total_amount: 1000, discount_amount: 0 }
  const { book, warehouse_id, pot, deliver, sale, sign, id, info, service, line, stock, head } =
    openWithContract(entered)
  const first = Number(sale(deliver(6)).total_amount)
  const { product_list, ...agreed } = info()
  service('SaveContract', { ...agreed, contractId: id, total_amount: 1200, product_data: product_list })
  expect(first + Number(sale(deliver(4)).total_amount)).toBe(1200)

  const { category_id } = book.get(product, pot)
  const { id: hose } = book.save(product, {
    product_name: '水管',
    category_id,
    unit: '个',
    sale_price: 10,
    opening: [{ warehouse_id, count: 1 }],
  })
  const free = [pot, hose].map((product_id) => line(1, { product_id, sale_price: 0 }))
  const contract_id = sign({ ...entered, product_data: free })
  const deliverNext = () => {
    const [due] = info({ contractId: contract_id, is_deliver: 1 }).product_list
    const product_data = [{ ...due, id: 0, contract_product_id: due.id }]
    return Number(
      sale(stock('SaveSales', { op_type: 1, ...head, contract_id, product_data }).id).total_amount,
    )
  }
  const half = deliverNext()
  book.patch(product, pot, { sale_price: 30 })
  expect([half, deliverNext()]).toEqual([500, 500])
})

test('a delivered contract stays in effect until all of its approvers have agreed to a change', () => {
  const { ask, addUser, book, sign, service, info, stock, head, paid } = openWithContract()
  const clerk = addUser(rightsFor(['contract_list1'], ['edit']))
  const audit_user_list = [book.actor.user.id, clerk.id].map((user_id) => ({
    user_id,
    user_name: '',
    audit_user_group_id: 0,
  }))
  book.save(auditSetting, { workflow_type: 3001, audit_mode: 1, is_one_approve: 2, audit_user_list })
  const contractId = sign({ discount_amount: 0 })
  const decide = (auditType: number, ...approvers: Ask[]) => {
    for (const approver of approvers) service('AuditContract', { contractId, auditType }, approver)
  }
  decide(1, ask, clerk.ask)
  const due = () => info({ contractId, is_deliver: 1 }).product_list[0]
  const deliver = (quantity: number) => {
    const product_data = [{ ...due(), id: 0, contract_product_id: due().id, quantity }]
    stock('SaveSales', { op_type: 1, ...head, contract_id: contractId, product_data })
  }
  const change = (quantity: number) =>
    service('SaveContract', { contractId, status: 1, product_data: [{ ...agreed, quantity }] }, clerk.ask)
  const agreed = due()
  deliver(4)
  expect(() => change(20)).toThrow('该合同已审核,不能修改或删除')
  ask('UserService.SaveCompanyInfo', { contract_audited_edit: 1 })
  expect(() => change(3)).toThrow('交付数量不能大于合同数量')

  // Meanwhile the approved contract is delivered and paid.
  change(20)
  const [listed] = service('GetContractList', { contract_type: 1 }).ContractList
  expect(listed).toMatchObject({ quantity: 10, status_cn: '待审核', deliver_status: 3 })
  expect(info({ contractId })).toMatchObject({
    quantity: 20,
    status_cn: '待审核',
    amount_balance: '113.00',
    action_list: { audit: '1', edit: '1', delete: '0', sales_deliver: '1', payment: '1' },
  })
  expect(due().quantity).toBe(6)
  deliver(2)
  service('ContractPayment', { contractId, ...paid(0), pay_amount: 13 })
  decide(1, ask)
  expect(due().quantity).toBe(4)
  decide(1, clerk.ask)
  expect(info({ contractId })).toMatchObject({ status_cn: '已审核', amount_balance: '213.00' })
  expect(due().quantity).toBe(14)

  // A rejected change leaves the contract as it was. The rest can be cancelled.
  change(6)
  decide(2, ask)
  expect(due().quantity).toBe(14)
  change(6)
  decide(1, ask, clerk.ask)
  expect(info({ contractId })).toMatchObject({ deliver_status: 4, amount_balance: '54.80' })
  const draft = { contractId, status: 0, product_data: [agreed] }
  expect(() => service('SaveContract', draft)).toThrow('不能改为草稿')
  expect(() => service('DeleteContract', { contractId })).toThrow()
})

test('after its only delivery was taken back, a contract can be delivered again while a change of it awaits approval', () => {
  const { book, service, stock, sale, info, deliver, id: contractId } = openWithContract()
  const salesId = deliver(4)
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 3001, audit_mode: 1, audit_user_list: user_list })
  stock('RevokeSales', { salesId })
  expect(info().action_list.delete).toBe('0') // the order still needs it
  const change = { contractId, status: 1, remark: '改期', product_data: info().product_list }
  service('SaveContract', change)
  expect(info()).toMatchObject({ audit_status: 1, remark: '改期' })
  stock('SaveSales', { salesId, product_data: sale(salesId).product_list })
  expect(info().deliver_quantity).toBe(4)
  service('AuditContract', { contractId, auditType: 2 })
  expect(info()).toMatchObject({ audit_status: 3, remark: '', deliver_quantity: 4 })
  // Nobody has approved the contract itself, so it can be changed again.
  service('SaveContract', change)
})

test('a purchase contract can cost more or less once it is partly paid, but no less than was paid', () => {
  const { ask, book, sign, service, info, line, paid, typed } = openWithContract()
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 3002, audit_mode: 1, audit_user_list: user_list })
  ask('UserService.SaveCompanyInfo', { contract_audited_edit: 1 })
  const contractId = sign({ contract_type: 2, discount_amount: 0, product_data: [line(10)] })
  const approve = () => service('AuditContract', { contractId, auditType: 1 })
  approve()
  service('ContractPayment', {
    contractId,
    ...paid(0),
    category_id: typed('expendituretype'),
    pay_amount: 15,
  })
  const [agreed] = info({ contractId }).product_list
  const balanceAfter = (quantity: number) => {
    service('SaveContract', { contractId, status: 1, product_data: [{ ...agreed, quantity }] })
    approve()
    return info({ contractId }).amount_balance
  }
  expect([1000, 2].map(balanceAfter)).toEqual(['9985.00', '5.00'])
  expect(() => balanceAfter(1)).toThrow('该合同已处理财务15.00')
})

test('commissions of a contract change when its correction is approved', () => {
  const { book, pot, ask, service, info, deliver, id: contractId } = openWithContract()
  const employee_id = book.save(employee, { real_name: '周禾' }).id
  const audit_user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 3001, audit_mode: 1, audit_user_list })
  book.patch(product, pot, { sales_commission_rate: 10 })
  deliver(4)
  const commissions = () =>
    ask('StockService.GetCommissionToPayList', { pageSize: 9, pageIndex: 1 }).CommissionList.map(
      ({ amount }: Reply) => Number(amount),
    )
  const before = commissions()
  const [line] = info().product_list
  const product_data = [{ ...line, sale_price: 20 }]
  service('SaveContract', { contractId, status: 1, employee_id, product_data })
  expect(commissions()).toEqual(before)
  // Its profit is still that of the approved contract. New costs would be lost with the lines that the correction replaces.
  const income = () => service('GetContractProfitInfo', { contractId }).ContractProfitInfo.total_income
  expect(income()).toBe('100.00')
  expect(() => service('SaveContractCommission', { contractId })).toThrow('待审核')
  service('AuditContract', { contractId, auditType: 1 })
  expect(commissions()).toEqual([9.04])
  expect(income()).toBe('213.00')
})

test('a contract that becomes a draft no longer awaits approval', () => {
  const { ask, book, service, info, id: contractId } = openWithContract()
  const audit_user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 3001, audit_mode: 1, audit_user_list })
  const countAfter = (status: number) => {
    service('SaveContract', { contractId, status, remark: '改期', product_data: info().product_list })
    return ask('UserService.GetTodoList', { audit_type: 3001 }).RecordCount
  }
  expect([1, 0].map(countAfter)).toEqual([1, 0])
})

test('the profit of a contract contains what the delivered goods have really cost', () => {
  const { id: contractId, deliver, buy, pay, line, service } = openWithContract()
  const goodsCost = () => service('GetContractProfitInfo', { contractId }).ContractProfitInfo.purchase_price
  expect(goodsCost()).toBe('60.00') // 10 pots for 6 yuan
  pay(buy(0, { date: '2026-03-14', product_data: [line(5, { purchase_price: 9 })] }), 0)
  deliver(4, { date: '2026-03-15' })
  expect(goodsCost()).toBe('72.00')
})

test.each(Object.values(costTypes))(
  'contracts keep their costs if the company changes its settings (%i)',
  (type) => {
    const { id: contractId, ask, buy, pay, line, service } = openWithContract()
    const goodsCost = () => service('GetContractProfitInfo', { contractId }).ContractProfitInfo.purchase_price
    pay(buy(0, { product_data: [line(40, { purchase_price: 12 })] }), 0)
    ask('UserService.SaveCompanyInfo', { sales_order_cost_type: type })
    expect(goodsCost()).toBe('120.00')
  },
)

test('a contract of an older version, which stored no costs, has those of its day', () => {
  const { db, id: contractId, service } = openWithContract()
  db.exec(
    "update records set fields = json_set(fields, '$.product_list[0].cost', 0) where kind = 'salesContract'",
  )
  expect(service('GetContractProfitInfo', { contractId }).ContractProfitInfo.purchase_price).toBe('60.00')
})

test('a contract of an older version keeps the cost that a user has entered', () => {
  const { db, id: contractId, info, service } = openWithContract()
  const [line] = info().product_list
  service('SaveContractCommission', { contractId, product_data: [{ id: line.id, purchase_price: 8 }] })
  db.exec("update records set fields = json_remove(fields, '$.product_list[0].cost_said')")
  rebuildAll(db)
  service('SaveContract', { contractId, remark: '加急', product_data: [line] })
  const { ContractProfitInfo } = service('GetContractProfitInfo', { contractId })
  expect(ContractProfitInfo.purchase_price).toBe('80.00')
})

test('sales and purchase contracts can be shared, each with its own key', () => {
  const { ask, id, sign } = openWithContract()
  const key = (data_id: number) => ask('UserService.CreateShare', { share_type: 3, data_id }).share_key
  const bought = sign({ contract_type: 2 })
  expect(key(bought)).not.toBe(key(id))
  expect(key(bought)).toBe(key(bought))
})

test("rights to contracts don't open other records", () => {
  const { ask, addUser, deliver, info, service, sell, payee_id, paytype_id } = openWithContract()
  sell(1)
  const held = { payee_id, add_type: 'pre_receive', amount: 20, paytype_id, date: '2026-03-01' }
  ask('FinanceService.SavePreReceivable', held)
  const clerk = addUser(rightsFor(['contract_list1'], ['show', 'view', 'edit', 'payment'])).ask
  const id = deliver(2, {}, clerk)
  const list = (fields: object) => clerk('StockService.GetSalesList', { op_type: 1, ...fields }).SalesList
  // Also if the user searches all orders.
  for (const asked of [{ from: 'contract' }, {}, { payee_id }]) expect(list(asked)).toMatchObject([{ id }])
  expect(() => list({ order_status: 0 })).toThrow('暂无该权限')
  const other = addUser(rightsFor(['contract_list1'], ['view', 'viewfinanceinfo'])).ask
  expect(other('StockService.GetSalesInfo', { salesId: id }).salesInfo.total_amount).toBe('9.60')
  expect(clerk('FinanceService.GetPreReceivePayBalance', { payee_id, op_type: 1 }).Balance).toBe('20.00')

  const reader = addUser(rightsFor(['contract_list1'], ['show', 'view'])).ask
  const { total_amount, product_list, quantity, sale_list } = info({}, reader)
  expect([total_amount, product_list[0].sale_price, quantity, sale_list[0].total_amount]).toEqual([
    '',
    '',
    10,
    '',
  ])
  expect(service('GetContractList', { contract_type: 1 }, reader)).toMatchObject({
    total_amount: '',
    total_quantity: 10,
    ContractList: [{ total_amount: '', quantity: 10 }],
  })
  expect(() => service('GetContractList', { contract_type: 2 }, reader)).toThrow('暂无该权限')
})

test('orders of a contract may repeat its unique custom field values', () => {
  const { book, deliver } = openWithContract()
  const { id } = book.save(customField, { field_title: '合同号', is_unique: 1, show_in_contract: 1 })
  const answer = { [`cf_${id}`]: 'A-1' }
  deliver(1, answer)
  expect(() => deliver(1, answer)).not.toThrow()
})
