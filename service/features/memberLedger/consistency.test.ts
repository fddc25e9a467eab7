import { expect, test } from 'vitest'
import { auditSetting, balance, balancesBy, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import type { Reply } from '../../testing'
import { memberPackage, packageUse } from '../../records/members/packages'
import { income } from '../../records/money/bills'
import { openMemberShop } from './memberShop.testing'

// Runs random recharges, payments, sales and returns of members, of which some are refused. Afterwards, the members'
// balances match the accounts, the debts and the stock.

const near = (sum: number) => expect.closeTo(sum, 4)
const total = <Row>(rows: Row[], of: (row: Row) => unknown) =>
  rows.reduce((sum, row) => sum + Number(of(row)), 0)
const all = { pageSize: 9999, pageIndex: 1 }

function openCounter(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const desk = openMemberShop()
  const { ask, book, member, stock, payee_id, other, project_id, paytype_id, pot } = desk
  const members = [payee_id, other]
  // With every other seed, income bills need approval.
  const { id: user_id, name: user_name } = book.actor.user
  if (seed % 2)
    book.save(auditSetting, {
      workflow_type: 1,
      audit_user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
    })
  const card = desk.createPackage(one([0, 30]))
  const finance = (action: string, fields: object) => ask(`FinanceService.${action}`, fields)
  const money = (most: number) => upTo(most * 100 + 1) / 100
  const anybody = () => ({ payee_id: one(members) })

  const orders: number[] = []
  const recent = () => one(orders.slice(-4))
  const bills = () => book.ids(income, { where: { payee_id: members, owner_id: 0 } })
  const entries = (action: 'GetAccountList' | 'GetIntegralList', fields: object = {}): Reply =>
    member(action, { ...all, ...fields })
  const visit = () => ({ ...anybody(), project_id, date: `2026-03-${10 + upTo(6)}` })

  function someGoods() {
    const lines = [
      { id: 0, product_id: pot, unit: '个', quantity: 1 + upTo(4), sale_price: 10 },
      { id: 0, product_id: card, unit: '张', quantity: 1 + upTo(2), sale_price: 30 },
    ]
    return one([lines, [lines[0]], [lines[1]]])
  }
  const order = () => orders.push(desk.sell(0, { ...visit(), is_member_order: 1, product_data: someGoods() }))
  const correct = () =>
    stock('SaveSales', { salesId: recent(), ...desk.head, ...visit(), product_data: someGoods() })
  function settle() {
    const { id, total_amount } = desk.sale(recent())
    const most = Number(total_amount)
    const [offset_balance, amount] = [one([0, money(most)]), one([0, most, money(most)])]
    stock('SalesPayment', {
      salesId: id,
      op_type: 1,
      offset_balance,
      offset_integral: upTo(200),
      amount,
      paytype_id,
    })
  }
  function giveBack() {
    const { id, payee_id, product_list } = desk.sale(recent())
    const product_data = product_list.map(({ id: refund_product_id, ...line }: Reply) => ({
      ...line,
      id: 0,
      refund_product_id,
      quantity: 1,
    }))
    orders.push(desk.sell(0, { op_type: 2, payee_id, relation_id: id, product_data }))
  }
  function use() {
    const { payee_id } = anybody()
    const line = one(desk.remainingUses({ payee_id }))
    if (line) desk.usePackage(line, 1 + upTo(3), { payee_id })
  }
  const remove = (action: string, id: string, list: Reply[]) => {
    const entry = one(list)
    if (entry) member(action, { [id]: entry.id })
  }
  const often = [
    () => desk.recharge(money(200), one([0, 20]), visit()),
    () => desk.changeBalance(one([2, 2, 2, 3, 4]), money(60), visit()),
    () => member('SaveIntegral', { ...visit(), flow_type: one([5, 6, 7]), integral: money(80) }),
    () => finance('SaveIncome', { ...visit(), paytype_id, money: money(50), income_date: '2026-03-12' }),
    order,
    order,
    settle,
    settle,
    use,
  ]
  const rarely = [
    giveBack,
    giveBack,
    () => stock('RevokeSales', { salesId: recent() }),
    correct,
    () => stock('DeleteSales', { salesId: recent() }),
    () => remove('DeleteAccount', 'accountId', entries('GetAccountList').AccountList),
    () => remove('DeleteIntegral', 'integralId', entries('GetIntegralList').IntegralList),
    () => finance('DeleteIncome', { incomeId: one(bills()) }),
    () =>
      finance('SaveIncome', {
        incomeId: one(bills()),
        money: money(150),
        ...anybody(),
        is_duplicate_bill_judgment: 1,
      }),
    () => finance('AuditIncome', { incomeId: one(bills()), auditType: one([1, 1, 2]) }),
    () => finance('ApplyRevokeIncome', { incomeId: one(bills()) }),
    () => finance('AuditRevokeIncome', { incomeId: one(bills()), auditType: one([1, 2]) }),
  ]
  const step = () => one(orders.length && upTo(2) ? rarely : often)()

  const start =
    balance(book, 'account').amount -
    total(book.all(income, { where: { audit_status: 3 } }), ({ money }) => money)
  function check() {
    // Lists show corrections that await approval, which aren't in effect yet. So they are rejected first.
    const corrected = "select id from records where approval ->> '$.approved' is not null"
    for (const { id } of book.query<{ id: number }>(corrected))
      finance('AuditIncome', { incomeId: id, auditType: 2 })
    for (const payee_id of members) {
      const { MemberInfo } = member('GetMemberInfo', { memberId: payee_id })
      const paid = entries('GetAccountList', { payee_id })
      const earned = entries('GetIntegralList', { payee_id })
      const left = total(paid.AccountList as Reply[], (entry) =>
        round(Number(entry.amount) + Number(entry.give_amount)),
      )
      expect([MemberInfo.balance, paid.total_balance].map(Number)).toEqual([near(left), near(left)])
      if (paid.RecordCount) expect(Number(paid.AccountList[0].balance)).toEqual(near(left))
      const points = total(earned.IntegralList as Reply[], ({ integral }) => integral)
      expect([MemberInfo.integral, earned.total_balance]).toEqual([near(points), near(points)])
      expect(Math.min(left, points)).toBeGreaterThan(-0.001)

      const held: Reply[] = member('SelectPackageProduct', { payee_id, list_type: 1, ...all }).ProductList
      const uses = desk.remainingUses({ payee_id, ...all })
      expect(held).toHaveLength(MemberInfo.package_count)
      expect(total(uses, (each) => each.remain_quantity)).toEqual(
        near(total(held, (each) => each.remain_quantity)),
      )
    }
    for (const [line, { quantity }] of balancesBy(book, 'packageUses', 'party'))
      expect(quantity, `uses of ${line}`).toBeGreaterThanOrEqual(0)

    const standing = orders.flatMap((salesId) => {
      const [found] = book.query('select 1 from records where id = @salesId and deleted = 0', { salesId })
      return found ? [desk.sale(salesId)] : []
    })
    for (const { order_no, total_amount, amount, amount_balance, set_off } of standing) {
      const settled = Number(amount) + Number(set_off)
      expect(settled + Number(amount_balance), order_no).toEqual(near(Number(total_amount)))
    }
    const closed = standing.filter(({ order_status }) => order_status === 2)
    for (const { id, op_type, order_no, product_list } of closed) {
      const cards = (product_list as Reply[]).filter(({ product_id }) => product_id === card)
      const sold = op_type === 1 ? total(cards, ({ quantity }) => quantity) : 0
      expect(book.getOwned({ id }, memberPackage), order_no).toHaveLength(sold)
    }
    const way = ({ op_type }: Reply) => (op_type === 1 ? 1 : -1)
    // A reopened order leaves its goods where they are.
    const sold = total(
      standing,
      (each) =>
        way(each) *
        total(
          (each.product_list as Reply[]).filter(({ product_id }) => product_id === pot),
          ({ quantity, balance }) => quantity - balance,
        ),
    )
    const taken = total(
      book.all(packageUse).flatMap(({ product_list }) => product_list),
      ({ product_id, quantity }) => (product_id === pot ? quantity : 0),
    )
    expect(balance(book, 'stock', { item: pot }).quantity).toBe(40 - sold - taken)
    for (const party of members)
      expect(balance(book, 'receivable', { party }).amount).toEqual(
        near(
          total(
            closed.filter((each) => each.payee_id === party),
            (each) => way(each) * each.amount_balance,
          ),
        ),
      )
    const received = total(book.all(income, { where: { audit_status: 3 } }), ({ money }) => money)
    expect(balance(book, 'account').amount).toEqual(near(start + received))
  }
  return { book, step, check }
}

test.each([1, 2, 3, 4])(
  'member cards, accounts, debts and stock match after random operations (seed %i)',
  (seed) => runRandomSteps(openCounter(seed)),
)
