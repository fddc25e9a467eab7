import { expect, test } from 'vitest'
import { approvalCodes } from '../../../src/shared/approvals'
import { auditSetting, balance, periodLock, periodLockTypes, rightsFor, user } from '../../core'
import type { Reply } from '../../testing'
import { product, warehouse } from '../../records/goods/products'
import { category } from '../../records/masterData/categories'
import { income } from '../../records/money/bills'
import { receivable } from '../../records/money/debts'
import { savePointsRules } from '../../records/members/members'
import { openMemberShop } from './memberShop.testing'

test('a recharge, its bonus and its points are changed and deleted together with the income bill', () => {
  const { ask, member, recharge, changeBalance, getHoldings, state, payee_id } = openMemberShop()
  const accountId = recharge(200, 50)
  expect([getHoldings(), state().money]).toEqual([[250, 200, 0], 200])
  const { AccountInfo } = member('GetAccountInfo', { accountId })
  expect(AccountInfo).toMatchObject({ amount: '200.00', give_amount: '50.00', balance: '250.00' })
  const { income_id: incomeId } = AccountInfo

  // After a correction of the bill, the entries follow.
  const bill = ask('FinanceService.GetIncomeInfo', { incomeId }).IncomeInfo
  ask('FinanceService.SaveIncome', { incomeId, money: 300, payee_id, is_duplicate_bill_judgment: 1 })
  expect([getHoldings(), bill.payee_name]).toEqual([[350, 300, 0], '林小满'])
  // Approvers see the bonus in the text of the bill.
  expect(bill.detail).toBe('会员充值 赠送50.00元')

  // The points are deleted with the balance, but not the balance with the points.
  const [points] = member('GetIntegralList').IntegralList
  const { action_list, ...entry } = member('GetIntegralInfo', { integralId: points.id }).IntegralInfo
  expect([entry.integral, action_list.delete]).toEqual([300, '0'])

  // A recharge that was spent can't be deleted.
  changeBalance(2, 100)
  const message = '会员余额仅剩250.00元,不足以扣除350.00元'
  expect(() => ask('FinanceService.DeleteIncome', { incomeId })).toThrow(message)
  expect(() => member('DeleteAccount', { accountId })).toThrow('由关联单据生成')
  expect(getHoldings()).toEqual([250, 400, 0])
})

test('the money of a recharge can’t settle a debt', () => {
  const { ask, member, recharge, sell, sale, receive, payee_id } = openMemberShop()
  const salesId = sell(5, { payee_id })
  receive(salesId, 0)
  const { income_id } = member('GetAccountInfo', { accountId: recharge(100) }).AccountInfo
  const { IncomeInfo } = ask('FinanceService.GetIncomeInfo', { incomeId: income_id })
  expect(IncomeInfo).toMatchObject({ detail: '会员充值', cancellation_amount: '0.00' })
  const settles = { incomeId: income_id, payee_id, is_receivablepayable_offset: 1 }
  const message = '会员充值的账单已计入会员余额,不能核销'
  expect(() => ask('FinanceService.SaveIncome', settles)).toThrow(message)
  const [{ id: cancellation_ids }] = sale(salesId).receivable_list
  const chosen = { income_id, cancellation_ids, cancellation_amount: 5 }
  expect(() => ask('FinanceService.ReceiveDebtByIncome', chosen)).toThrow(message)
})

test('a recharge counts while its bill is pending, but not after the bill is rejected', () => {
  const { ask, book, member, recharge, changeBalance, getHoldings } = openMemberShop()
  const { id: user_id, name: user_name } = book.actor.user
  book.save(auditSetting, {
    workflow_type: 1,
    audit_user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
  })
  const { income_id: incomeId } = member('GetAccountInfo', { accountId: recharge(100) }).AccountInfo
  expect(getHoldings()).toEqual([100, 100, 0])
  const entryId = changeBalance(2, 30)
  const reject = () => ask('FinanceService.AuditIncome', { incomeId, auditType: 2 })
  expect(reject).toThrow('会员余额仅剩70.00元,不足以扣除100.00元')
  member('DeleteAccount', { accountId: entryId })
  reject()
  expect(getHoldings()).toEqual([0, 0, 0])
  expect(member('GetAccountList').RecordCount).toBe(0)
})

test('while the correction of a recharge waits, its entries show what the member’s balance contains', () => {
  const { ask, book, member, recharge, payee_id } = openMemberShop()
  const { id: user_id, name: user_name } = book.actor.user
  book.save(auditSetting, { workflow_type: 1, audit_user_list: [{ user_id, user_name }] })
  const accountId = recharge(200, 50)
  const { income_id: incomeId } = member('GetAccountInfo', { accountId }).AccountInfo
  const audit = (auditType: number) => ask('FinanceService.AuditIncome', { incomeId, auditType })
  const amounts = () => {
    const { AccountList, total_balance, recharge_amount } = member('GetAccountList', { payee_id })
    const { IntegralList, total_balance: points } = member('GetIntegralList', { payee_id })
    const [{ amount, balance }] = AccountList
    const detail = member('GetAccountInfo', { accountId }).AccountInfo.amount
    return [amount, detail, recharge_amount, balance, total_balance, IntegralList[0].integral, points]
  }
  audit(1)
  const approved = ['200.00', '200.00', '200.00', '250.00', '250.00', 200, 200]
  expect(amounts()).toEqual(approved)
  ask('FinanceService.SaveIncome', { incomeId, money: 300, payee_id })
  expect(amounts()).toEqual(approved)
  audit(1)
  expect(amounts()).toEqual(['300.00', '300.00', '300.00', '350.00', '350.00', 300, 300])
})

test('refuses payments that exceed the balance or the points', () => {
  const { member, recharge, changeBalance, changePoints, getHoldings, payee_id, other } = openMemberShop()
  recharge(100)
  expect(() => changeBalance(2, 100.01)).toThrow('会员余额仅剩100.00元,不足以扣除100.01元')
  expect(() => changeBalance(4, 100.01)).toThrow('会员余额仅剩')
  expect(() => changePoints(7, 100.5)).toThrow('会员积分仅剩100,不足以扣除100.5')
  expect(() => changeBalance(2, -5)).toThrow('输入金额不能为0')
  expect(() => changeBalance(1, 5)).toThrow('流水类型不正确')
  const paid = changeBalance(2, 40)
  changePoints(7, 120)
  expect(getHoldings()).toEqual([60, 20, 0])
  // The points that the payment has earned are already spent.
  expect(() => member('DeleteAccount', { accountId: paid })).toThrow('会员积分仅剩20,不足以扣除40')
  changePoints(5, 30)
  member('DeleteAccount', { accountId: paid })
  expect([getHoldings(), getHoldings(other)]).toEqual([
    [100, 10, 0],
    [0, 0, 0],
  ])
  const { IntegralList, ...totals } = member('GetIntegralList', { payee_id })
  expect(IntegralList.map((entry: any) => [entry.flow_type_cn, entry.integral])).toEqual([
    ['增加积分', 30],
    ['积分消费', -120],
    ['充值赠送', 100],
  ])
  expect(totals).toMatchObject({ total_balance: 10, recharge_integral: 100, consume_integral: 120 })
})

test('the list shows the balance after each entry, and the member’s balance whatever the filter', () => {
  const { member, recharge, changeBalance, other } = openMemberShop()
  recharge(100, 20)
  recharge(500, 0, { payee_id: other })
  changeBalance(2, 30)
  changeBalance(3, 10, { date: '2026-03-01' })
  const all = member('GetAccountList', { flow_type: 0 })
  expect(all.AccountList.map(({ amount, balance }: any) => [amount, balance])).toEqual([
    ['-30.00', '100.00'],
    ['500.00', '500.00'],
    ['100.00', '130.00'],
    ['10.00', '10.00'],
  ])
  const sums = { total_balance: '600.00', recharge_amount: '600.00', give_amount: '20.00' }
  expect(all).toMatchObject({ ...sums, consume_amount: '30.00' })
  expect(member('GetAccountList', { flow_type: 1 })).toMatchObject({ ...sums, consume_amount: '0.00' })
  expect(member('GetAccountList', { flow_type: 1, keyword: '苏禾' }).total_balance).toBe('500.00')
})

test('entries of a hidden member are hidden, too', () => {
  const { book, company, addUser, recharge, payee_id } = openMemberShop()
  recharge(100)
  const clerk = addUser(rightsFor(['account_flow'], ['show']))
  const criteria = { payee_id }
  expect(clerk.ask('MemberService.GetAccountList', criteria).total_balance).toBe('100.00')
  const items = [{ data_id: payee_id, data_name: '' }]
  const scope = {
    classes: { payee: { mode: 2, items } },
    is_restrict_project_data: 0,
    is_restrict_department_data: 0,
  }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  expect(clerk.ask('MemberService.GetAccountList', criteria)).toMatchObject({
    RecordCount: 0,
    total_balance: '0.00',
  })
})

test('a request can’t turn the bill of a recharge into one that settles debts', () => {
  const { ask, book, recharge, payee_id } = openMemberShop({
    income_expenditure_offset_receivable_payable: 1,
  })
  book.save(receivable, { amount: 100, date: '2026-03-01', payee_id })
  recharge(100)
  const { id: incomeId } = book.first(income, { payee_id })!
  for (const said of [{}, { relation_type: 0 }, { relation_type: 1 }])
    expect(() =>
      ask('FinanceService.SaveIncome', { incomeId, is_receivablepayable_offset: 1, ...said }),
    ).toThrow('会员充值的账单已计入会员余额,不能核销')
})

test('a cash payment of a member is an income bill of its own type, and earns points', () => {
  const { ask, book, addUser, getHoldings, payee_id, paytype_id, project_id } = openMemberShop()
  const given = { payee_id, paytype_id, project_id, money: 88, income_date: '2026-03-15' }
  const { id: incomeId } = ask('FinanceService.SaveIncome', given)
  ask('FinanceService.SaveIncome', { ...given, is_duplicate_bill_judgment: 1 })
  expect(ask('FinanceService.GetIncomeList', { relation_type: 11 })).toMatchObject({
    RecordCount: 1,
    TotalMoney: '88.00',
  })
  expect(getHoldings()).toEqual([0, 88, 0])
  ask('FinanceService.SaveIncome', { incomeId, money: 50, is_duplicate_bill_judgment: 1 })
  expect(getHoldings()).toEqual([0, 50, 0])
  ask('FinanceService.DeleteIncome', { incomeId })
  expect(getHoldings()).toEqual([0, 0, 0])

  const cashier = addUser(rightsFor(['billing_cashier'], ['show', 'add']))
  cashier.ask('FinanceService.SaveIncome', given)
  // What the member still owes for an order can be collected there, too.
  const debt = book.save(receivable, { amount: 88, date: '2026-03-01', payee_id })
  const category_id = book.first(category, { category_name: '收回应收款' })!.id
  cashier.ask('FinanceService.SaveIncome', { ...given, category_id })
  expect(book.get(receivable, debt.id).amount_balance).toBe(0)
  expect(() => cashier.ask('FinanceService.SaveIncome', { ...given, payee_id: 0 })).toThrow('暂无该权限')
})

test('a member can use a package until it is used up or expired', () => {
  const {
    member,
    createPackage,
    sellPackages,
    remainingUses,
    usePackage,
    getHoldings,
    payee_id,
    other,
    care: care_id,
  } = openMemberShop()
  const product_id = createPackage()
  sellPackages(product_id, 2)
  expect(getHoldings()).toEqual([0, 240, 2])
  // Later changes of the product don't affect packages that were sold before.
  member('SavePackageProduct', {
    productId: product_id,
    valid_days: 1,
    product_data: [{ product_id: care_id, unit: '次', quantity: 9 }],
  })

  const [care, pots] = remainingUses() as [any, any]
  expect(care).toMatchObject({ package_name: '养护卡', product_name: '修剪', remain_quantity: 5 })
  expect(() => usePackage(care, 6)).toThrow('套餐项目仅剩5次,不足以扣除6次')
  expect(() => usePackage(care, 0)).toThrow('[修剪]消费次数不能为0')
  expect(() => usePackage(care, 1, { payee_id: other })).toThrow('所选套餐项目不属于该会员')
  expect(() => usePackage(care, 1, { date: '2026-04-15' })).toThrow('[养护卡]已于2026-04-14到期')
  usePackage(care, 3)
  usePackage(care, 2)
  usePackage(pots, 1, { date: '2026-04-14' })
  expect(remainingUses().map(({ remain_quantity }) => remain_quantity)).toEqual([1, 5, 2])
  expect(member('SelectPackageProduct', { payee_id, list_type: 1 }).ProductList).toMatchObject([
    { remain_quantity: 1, expired_time: '2026-04-14' },
    { remain_quantity: 7 },
  ])
  const { ConsumeList, package_count } = member('GetPackageConsumeList')
  expect([ConsumeList.length, package_count]).toEqual([3, 6])
  usePackage(pots, 1)
  expect(getHoldings()[2]).toBe(1)
})

test('goods of a package leave the warehouse of the shop that the member visits or one that has them, services nothing', () => {
  const desk = openMemberShop({ sales_minus: 2 })
  const { book, stock, line, head, state, remainingUses, usePackage, payee_id, pot } = desk
  const [firstWarehouse] = book.all(warehouse, { order: 'sort_id' })
  const other = stock('SaveWarehouse', { warehouse_name: '二店' }).id
  const opening = [
    { warehouse_id: firstWarehouse!.id, count: 3 },
    { warehouse_id: other, count: 4 },
  ]
  book.save(product, { opening }, pot)
  book.save(product, { is_multi_unit: 1, vice_unit1: '对', vice_unit_ratio1: 2 }, pot)
  const product_data = [
    { product_id: desk.care, unit: '次', quantity: 5 },
    { product_id: pot, unit: '对', quantity: 3 },
  ]
  const card = desk.member('SavePackageProduct', { product_name: '礼品卡', sale_price: 120, product_data }).id
  const cards = [line(1, { product_id: card, unit: '张', sale_price: 120 })]
  desk.receive(desk.sell(0, { ...head, payee_id, is_member_order: 1, product_data: cards }), 120)
  const shopSale = { project_id: desk.project_id, date: '2026-03-12' }
  desk.receive(desk.sell(1, { ...shopSale, warehouse_id: other }), 10)
  const service = [line(1, { product_id: desk.care, unit: '次' })]
  desk.receive(desk.sell(0, { ...shopSale, date: '2026-03-13', product_data: service }), 10)
  const [care, pairs] = remainingUses() as [Reply, Reply]
  expect(state().stock).toBe(6)
  usePackage(care, 1)
  usePackage(pairs, 1)
  const { ProductList, RecordCount } = stock('GetStockInventory', { payee_id })
  expect([RecordCount, ProductList]).toMatchObject([
    1,
    [{ relation_type_cn: '套餐消费', outbound_count: 2, warehouse_name: '二店', warehouse_stock_count: 1 }],
  ])
  // One is left there, but two are used.
  usePackage(pairs, 1)
  const left = () => [firstWarehouse!.id, other].map((party) => balance(book, 'stock', { party }).quantity)
  expect(left()).toEqual([1, 1])

  // The member has paid for these goods, so they aren't refused if the books contain too few.
  stock('SaveWarehouse', { warehouseId: other, warehouse_name: '二店', status: 2 })
  // Pieces with serial numbers can be taken without saying which.
  book.save(product, { is_serial_number: 1 }, pot)
  usePackage(pairs, 1)
  expect(left()).toEqual([0, 1])
})

test('packages can be returned, used ones for less than their price, and unused ones can be deleted with their order', () => {
  const {
    book,
    stock,
    head,
    sale,
    sell,
    line,
    receive,
    createPackage,
    sellPackages,
    remainingUses,
    usePackage,
    getHoldings,
    payee_id,
  } = openMemberShop()
  const product_id = createPackage(0)
  const salesId = sellPackages(product_id, 2)
  usePackage(remainingUses()[0]!, 1)
  stock('RevokeSales', { salesId })
  expect(() => stock('DeleteSales', { salesId })).toThrow('套餐项目仅剩4次,不足以扣除5次')
  receive(salesId, 240)

  const [{ id: refund_product_id }] = sale(salesId).product_list
  const returned = (quantity: number, sale_price = 120) => {
    const product_data = [line(quantity, { product_id, unit: '张', refund_product_id, sale_price })]
    return sell(0, { op_type: 2, payee_id, relation_id: salesId, product_data })
  }
  const uses = () => remainingUses().map(({ remain_quantity }) => remain_quantity)
  const both = returned(2)
  expect(() => receive(both, 0)).toThrow('[养护卡]已被使用,只能按剩余次数降价退货')
  stock('DeleteSales', { salesId: both })
  const one = returned(1)
  receive(one, 0)
  expect(uses()).toEqual([4, 2])
  stock('RevokeSales', { salesId: one })
  stock('DeleteSales', { salesId: one })
  // Which package comes back depends on the refund.
  const used = returned(1, 100)
  receive(used, 100)
  expect(uses()).toEqual([5, 2])
  const unusedOne = returned(1)
  receive(unusedOne, 0)
  expect(uses()).toEqual([])
  for (const id of [unusedOne, used]) {
    stock('RevokeSales', { salesId: id })
    stock('DeleteSales', { salesId: id })
  }
  expect(uses()).toEqual([4, 2, 5, 2])

  // Of packages that were free, unused ones come back first.
  const gift = { product_id: createPackage(0), unit: '张', sale_price: 0 }
  receive(sell(0, { payee_id, is_member_order: 1, product_data: [line(2, gift)] }), 0)
  usePackage(remainingUses().at(-1)!, 1)
  const returnGift = () => receive(sell(0, { op_type: 2, payee_id, product_data: [line(1, gift)] }), 0)
  returnGift()
  expect(uses()).toEqual([4, 2, 5, 2, 5, 1])
  returnGift()
  expect(uses()).toEqual([4, 2, 5, 2])

  // The remaining uses of the used package are worth less than the refund, so the unused one comes back.
  usePackage(remainingUses()[0]!, 3)
  const partlyRefunded = returned(1, 60)
  receive(partlyRefunded, 60)
  expect(uses()).toEqual([1, 2])
  stock('RevokeSales', { salesId: partlyRefunded })

  const unused = sellPackages(product_id, 1)
  stock('RevokeSales', { salesId: unused })
  // The order leaves a month that was locked meanwhile.
  book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-16' })
  const product_data = [line(1, { product_id, unit: '张', sale_price: 100 })]
  stock('SaveSales', { salesId: unused, ...head, payee_id, date: '2026-03-16', product_data })
  receive(unused, 100, { date: '2026-03-16' })
  stock('RevokeSales', { salesId: unused })
  stock('DeleteSales', { salesId: unused })
  expect(getHoldings()[2]).toBe(2)
})

test('a returned package gives back only the cost of what the member has not used', () => {
  const {
    stock,
    sale,
    sell,
    line,
    receive,
    createPackage,
    sellPackages,
    remainingUses,
    usePackage,
    payee_id,
  } = openMemberShop()
  const product_id = createPackage()
  const salesId = sellPackages(product_id, 1)
  usePackage(remainingUses()[1]!, 1) // one of two pots, which cost 6 yuan each
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const product_data = [line(1, { product_id, unit: '张', refund_product_id, sale_price: 100 })]
  receive(sell(0, { op_type: 2, payee_id, relation_id: salesId, product_data }), 100)
  expect(stock('SalesGrossProfit')).toMatchObject({ total_amount: '20.00', total_cost: '6.00' })
})

test('an order can be corrected after the member has used its packages, also with approvals', () => {
  const desk = openMemberShop()
  const { book, stock, line, head, sale, receive, remainingUses, usePackage, payee_id, other } = desk
  const product_id = desk.createPackage()
  const salesId = desk.sellPackages(product_id, 3)
  const uses = (member = payee_id) =>
    remainingUses({ payee_id: member }).map(({ remain_quantity }) => remain_quantity)
  usePackage(remainingUses()[2]!, 1)
  expect(uses()).toEqual([5, 2, 4, 2, 5, 2])

  const audit_user_list = [{ user_id: book.actor.user.id, user_name: '' }]
  book.save(auditSetting, { workflow_type: approvalCodes.sales, audit_mode: 1, audit_user_list })
  const correct = (quantity: number, fields: object = {}, member = payee_id) => {
    const product_data = [line(quantity, { product_id, unit: '张', sale_price: 100, ...fields })]
    stock('SaveSales', { salesId, ...head, payee_id: member, product_data })
  }
  stock('RevokeSales', { salesId })
  correct(2)
  usePackage(remainingUses()[2]!, 1)
  stock('AuditSales', { salesId, auditType: 2 })
  expect(uses()).toEqual([5, 2, 3, 2, 5, 2])

  // Without the used package, the order can't be closed.
  const close = () => {
    stock('AuditSales', { salesId, auditType: 1 })
    receive(salesId, 0)
  }
  correct(2, { product_id: desk.pot, unit: '个' })
  expect(close).toThrow('套餐项目仅剩3次,不足以扣除5次')
  correct(2)
  close()
  expect([uses(), sale(salesId).amount_balance]).toEqual([[5, 2, 3, 2], '200.00'])

  // Another member gets what is left.
  stock('RevokeSales', { salesId })
  correct(2, {}, other)
  close()
  expect([uses(), uses(other)]).toEqual([[], [5, 2, 3, 2]])
})

test('a return removes the points that its goods have earned, as far as there are any left', () => {
  const { stock, sell, sale, receive, line, changePoints, getHoldings, payee_id } = openMemberShop()
  const salesId = sell(3, { payee_id, is_member_order: 1 })
  receive(salesId, 30)
  const [{ id: refund_product_id }] = sale(salesId).product_list
  const giveBack = (quantity: number) => {
    const product_data = [line(quantity, { refund_product_id })]
    const id = sell(0, { op_type: 2, payee_id, relation_id: salesId, product_data })
    receive(id, 10 * quantity)
    return id
  }
  giveBack(1)
  expect(getHoldings()[1]).toBe(20)
  changePoints(7, 15)
  const rest = giveBack(2)
  expect(getHoldings()[1]).toBe(0)
  stock('RevokeSales', { salesId: rest })
  expect(getHoldings()[1]).toBe(5)
})

test('the card gets back all that it has paid, also if a part of the order was written off', () => {
  const { ask, recharge, sell, sale, receive, line, getHoldings, payee_id } = openMemberShop()
  recharge(50)
  const before = getHoldings()
  const relation_id = sell(10, { payee_id, is_member_order: 1 })
  receive(relation_id, 0, { offset_balance: 50 })
  const { receivable_list, product_list } = sale(relation_id)
  const writeOff = { payee_id, date: '2026-03-12', bad_type: 1, amount: 20, cancellation_amount: 20 }
  ask('FinanceService.SaveAccountBad', { ...writeOff, cancellation_ids: receivable_list[0].id })
  const product_data = [line(10, { refund_product_id: product_list[0].id })]
  receive(sell(0, { op_type: 2, payee_id, relation_id, product_data, discount_amount: 20 }), 0)
  expect(getHoldings()).toEqual(before)
})

test('a sale and its return leave no points, also if the return has no order', () => {
  const shop = openMemberShop()
  const { book, company, addUser, sell, receive, head, line, paid, getHoldings, payee_id, project_id } = shop
  for (const op_type of [1, 1, 2, 1, 2, 2]) receive(sell(5, { op_type, payee_id, is_member_order: 1 }), 50)
  expect(getHoldings()).toEqual([0, 0, 0])

  // The goods come back to another shop, whose clerk can't see the sale.
  receive(sell(5, { payee_id, project_id, is_member_order: 1 }), 50)
  const clerk = addUser(rightsFor(['stock_sale_refund_list'], ['add', 'payment']))
  const scope = {
    classes: { project: { mode: 2, items: [{ data_id: project_id, data_name: '' }] } },
    is_restrict_project_data: 0,
    is_restrict_department_data: 0,
  }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  const returned = { op_type: 2, ...head, payee_id, product_data: [line(5)] }
  const { id: salesId } = clerk.ask('StockService.SaveSales', returned)
  clerk.ask('StockService.SalesPayment', { salesId, ...paid(50) })
  expect(getHoldings()).toEqual([0, 0, 0])
})

test('a reopened order can be paid from the balance instead of money, and earns as many points', () => {
  const { stock, sell, receive, recharge, line, getHoldings, payee_id } = openMemberShop()
  recharge(60.1)
  const product_data = [line(1, { sale_price: 100.1 })]
  const salesId = sell(0, { payee_id, is_member_order: 1, product_data })
  receive(salesId, 100.1)
  stock('RevokeSales', { salesId })
  receive(salesId, 40, { offset_balance: 60.1 })
  expect(getHoldings()).toEqual([0, 160.2, 0])
})

test('all points can be spent even if their value isn’t a whole number of cents', () => {
  const { sell, sale, receive, changePoints, getHoldings, line, payee_id } = openMemberShop()
  changePoints(5, 38.4)
  const product_data = [line(1, { sale_price: 0.38 })]
  const salesId = sell(0, { payee_id, is_member_order: 1, product_data })
  expect(() => receive(salesId, 0, { offset_integral: 39 })).toThrow('积分最多抵扣0.38元')
  receive(salesId, 0, { offset_integral: 38.4 })
  expect([getHoldings()[1], sale(salesId).amount_balance]).toEqual([0, '0.00'])

  const refund_product_id = sale(salesId).product_list[0].id
  const returned = [line(1, { sale_price: 0.38, refund_product_id })]
  const back = sell(0, { op_type: 2, payee_id, relation_id: salesId, product_data: returned })
  expect(() => receive(back, 0, { offset_integral: 38.5 })).toThrow('积分最多退回38.4')
})

test('a package that would expire after the year 9999 never expires', () => {
  const { createPackage, sellPackages, remainingUses } = openMemberShop()
  sellPackages(createPackage(9_999_999), 1)
  expect(remainingUses()[0]).toMatchObject({ remain_quantity: 5, expired_time: '永久有效' })
})

test('users with the right to see member payments see all of them, but no other bills or orders', () => {
  const { ask, addUser, sell, payee_id, project_id, paytype_id } = openMemberShop()
  const salesId = sell(5, { payee_id, is_member_order: 1 })
  const other = sell(5)
  const bill = { money: 10, income_date: '2026-03-15', paytype_id, payee_id, is_duplicate_bill_judgment: 1 }
  const atCounter = { ...bill, project_id, is_duplicate_bill_judgment: undefined }
  const collected = ask('FinanceService.SaveIncome', atCounter).id
  const earned = ask('FinanceService.SaveIncome', { ...bill, relation_type: 11 }).id
  const one = addUser(rightsFor(['consume_list'], ['show', 'view']))
  for (const [action, fields] of [
    ['MemberService.GetAccountList', { flow_type: 2 }],
    ['MemberService.GetIntegralList', { flow_type: 7 }],
    ['MemberService.GetPackageConsumeList', {}],
    ['FinanceService.GetIncomeList', { relation_type: 11 }],
    ['StockService.GetSalesList', { op_type: 1, is_member_order: 1 }],
    ['FinanceService.GetIncomeInfo', { incomeId: collected }],
    ['StockService.GetSalesInfo', { salesId }],
  ] as const)
    expect(() => one.ask(action, fields)).not.toThrow()
  for (const [action, fields] of [
    ['FinanceService.GetIncomeList', {}],
    ['StockService.GetSalesList', { op_type: 1 }],
    ['FinanceService.GetIncomeInfo', { incomeId: earned }],
    ['StockService.GetSalesInfo', { salesId: other }],
  ] as const)
    expect(() => one.ask(action, fields)).toThrow('暂无该权限')
})

test('a reopened order earns points at the same rate again, and gives the same packages; added ones are current', () => {
  const desk = openMemberShop()
  const {
    book,
    member,
    stock,
    createPackage,
    sellPackages,
    receive,
    line,
    head,
    remainingUses,
    getHoldings,
    payee_id,
  } = desk
  const product_id = createPackage()
  const salesId = sellPackages(product_id, 1)
  const given = () => [
    getHoldings()[1],
    ...remainingUses().map((each) => [each.product_id, each.remain_quantity, each.expired_time]),
  ]
  const before = given()
  expect(before).toMatchObject([120, [product_id, 5, '2026-04-14'], [product_id, 2, '2026-04-14']])

  const product_data = [{ product_id: desk.care, unit: '次', quantity: 3 }]
  member('SavePackageProduct', { productId: product_id, product_name: '养护卡', valid_days: 5, product_data })
  savePointsRules(book, { one_yuan_to_integral: 2 })
  const again = (amount: number, fields?: object) => {
    stock('RevokeSales', { salesId })
    expect(given()).toEqual([0, ...before.slice(1)])
    if (fields) stock('SaveSales', { salesId, ...head, ...fields })
    receive(salesId, amount)
    return given()
  }
  expect(again(120)).toEqual(before)
  const cards = line(2, { product_id, unit: '张', sale_price: 120 })
  const more = { product_data: [cards, line(1)] }
  const [points, ...packages] = again(250, { payee_id, ...more })
  expect([points, packages]).toEqual([250, [[product_id, 3, '2026-03-20'], ...before.slice(1)]])
})
