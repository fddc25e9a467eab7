import { balanceFlows, creditFlows } from '../../../src/shared/memberFlows'
import type { ModuleKey } from '../../../src/shared/rights'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import {
  type Book,
  type StoredRecord,
  type Values,
  attachments,
  balance,
  int,
  date,
  idOf,
  defineDependents,
  defineKind,
  defineLedger,
  money,
  notBelow0,
  rate,
  refuse,
  round,
  text,
  formatAmount,
} from '../../core'
import { counterparty } from '../masterData/counterparties'
import { type Document, sales } from '../deals/documents'
import { type Bill, income } from '../money/bills'
import { requireMember, getPointsRules } from './members'

// The member card: a balance of prepaid money, and points. Each change is a record, called an entry. An entry can't be
// deleted if the balance or the points would fall below 0. Entries owned by a bill or an order are deleted together with it.

defineLedger(
  'memberBalance',
  notBelow0(
    ({ before, now }) =>
      `会员余额仅剩${formatAmount(before.amount)}元,不足以扣除${formatAmount(before.amount - now.amount)}元`,
  ),
)
defineLedger(
  'memberCredit',
  notBelow0(
    ({ before, now }) => `会员积分仅剩${before.amount},不足以扣除${round(before.amount - now.amount)}`,
  ),
)

const entryFields = {
  flow_type: int,
  date,
  payee_id: idOf('counterparty'),
  payee_name: text,
  /** The shop. */
  project_id: idOf('project'),
  project_name: text,
  remark: text,
  attach_list: attachments,
}
const commonOptions = {
  dataset: 'memberLedger',
  type: 'flow_type',
  required: { payee_id: '请选择会员', date: '请选择日期' },
} as const
const searchFields = ['payee_name', 'project_name', 'remark'] as const

/** Returns `moduleOf` of a kind: payments belong to the rights of the cashier, all other entries to `module`. */
const moduleByFlow =
  (spent: number, module: ModuleKey) =>
  ({ flow_type }: { flow_type: number }): ModuleKey =>
    Number(flow_type) === spent ? 'billing_cashier' : module

/** Refuses an entry whose amount has the wrong sign for its flow, or whose counterparty isn't a member. */
function requireMemberAndSign(
  book: Book,
  { payee_id }: Values<typeof entryFields>,
  change: number,
  { isIncrease }: { isIncrease: boolean },
): void {
  requireMember(book, payee_id)
  if (isIncrease ? change <= 0 : change >= 0) refuse('输入金额不能为0')
}

/**
 * A change of a member's prepaid balance, in yuan: positive for recharges, negative for payments. The refund of a payment has
 * the flow of payments, too, so that their sums are what members have really spent.
 */
export const memberBalance = defineKind(
  'memberBalance',
  {
    ...entryFields,
    amount: money,
    /** Free bonus on top of a recharge. */
    give_amount: money,
  },
  {
    ...commonOptions,
    searchFields: [...searchFields],
    title: '会员余额流水',
    module: 'recharge_list',
    moduleOf: moduleByFlow(balanceFlows.spent, 'recharge_list'),
    // Lists add up this column.
    charge_amount: 'give_amount',
    deriveFields(change, book) {
      const { flow_type, amount, give_amount } = change
      const isRefund = flow_type === balanceFlows.spent && amount > 0
      const isIncrease = flow_type === balanceFlows.recharged || flow_type === balanceFlows.raised || isRefund
      requireMemberAndSign(book, change, amount, { isIncrease })
      if (give_amount < 0) refuse('赠送金额不能小于0')
      return {}
    },
    // The balance changes at once, even if the bill of the recharge still needs approval.
    immediateEffects: ({ payee_id: item, amount, give_amount, flow_type: flow }) => [
      { ledger: 'memberBalance', item, amount: round(amount + give_amount), flow },
    ],
  },
)
export type BalanceEntry = StoredRecord<(typeof memberBalance)['shape']>

/** A change of a member's points: positive if they were earned, negative if they were spent. */
export const memberCredit = defineKind(
  'memberCredit',
  {
    ...entryFields,
    /** Number of points, with two decimals. */
    integral: { ...money, isMoney: false },
    /** Points earned per yuan. */
    per_yuan: rate,
    /** Amount that the points have paid of an order, in yuan. */
    worth: money,
  },
  {
    ...commonOptions,
    searchFields: [...searchFields],
    title: '会员积分流水',
    module: 'integral_flow',
    moduleOf: moduleByFlow(creditFlows.spent, 'integral_flow'),
    // Not money, but lists add up this column.
    charge_amount: 'integral',
    deriveFields(change, book) {
      const { flow_type, integral: points } = change
      const isIncrease = flow_type !== creditFlows.lowered && flow_type !== creditFlows.spent
      requireMemberAndSign(book, change, points, { isIncrease })
      return {}
    },
    immediateEffects: ({ payee_id: item, integral: amount, flow_type: flow }) => [
      { ledger: 'memberCredit', item, amount, flow },
    ],
  },
)
export type CreditEntry = StoredRecord<(typeof memberCredit)['shape']>

/** For each payment method: the setting that switches its points on, and the flow of the points. */
const earningRules = {
  recharge: { setting: 'is_recharge_made_integral', flow_type: creditFlows.byRecharge },
  balance: { setting: 'is_balance_made_integral', flow_type: creditFlows.byBalance },
  cash: { setting: 'is_cash_made_integral', flow_type: creditFlows.byCash },
} as const

/** A record that owns entries. */
type PaymentRecord = Bill | Document | BalanceEntry
/** Fields that entries copy from the record that owns them. */
const memberShopAndDate = ({ payee_id, project_id, date }: PaymentRecord) => ({ payee_id, project_id, date })

type PointsSnapshot = Document['former_points']
/**
 * Returns an entry with the points that a payment of `amount` yuan earns by the current rules; an empty array if it earns
 * none. If the order was closed before, a yuan earns as much as then (`previous`).
 */
function earnedPointsEntries(
  book: Book,
  method: keyof typeof earningRules,
  amount: number,
  previous: PointsSnapshot = [],
) {
  const rules = getPointsRules(book)
  const { setting, flow_type } = earningRules[method]
  const earnsPoints = rules.is_made_integral === 1 && rules[setting] === 1
  const currentRate = earnsPoints ? rules.one_yuan_to_integral : 0
  const earlier = previous.find((points) => points.flow_type === flow_type && points.amount)
  const per_yuan = earlier ? earlier.integral / earlier.amount : currentRate
  const points = round(amount * per_yuan)
  return points > 0 ? [{ flow_type, integral: points, per_yuan }] : []
}

/**
 * Gives a member the points that a payment earns by the current rules. A second call for the same payment replaces these
 * points. `amount` is in yuan. `method` is one of:
 * - 'recharge': money was added to the balance.
 * - 'balance': the balance was used to pay.
 * - 'cash': the member paid with money.
 */
export const awardPoints = (
  book: Book,
  payment: PaymentRecord,
  method: keyof typeof earningRules,
  amount: number,
) =>
  book.replaceOwned(
    payment,
    memberCredit,
    earnedPointsEntries(book, method, amount).map((entry) => ({ ...memberShopAndDate(payment), ...entry })),
  )

/**
 * Adds the amount of an income bill and the bonus `give_amount` to the member's balance. Also gives the member the points
 * that the recharge earns. Balance and points are reversed if the bill is deleted. Returns the balance entry.
 */
export function rechargeBalance(
  book: Book,
  bill: Bill,
  { give_amount = '0', remark = '' }: { give_amount?: string; remark?: string },
): BalanceEntry {
  const { money: amount, attach_list } = bill
  const flow_type = balanceFlows.recharged
  awardPoints(book, bill, 'recharge', amount)
  return book.replaceSingleOwned(bill, memberBalance, {
    ...memberShopAndDate(bill),
    flow_type,
    amount,
    give_amount,
    remark,
    attach_list,
  })!
}

/**
 * Recalculates the balance and points that a member got for an income bill. Does nothing if the member got neither. Refuses a
 * counterparty who isn't a member.
 */
defineDependents(income, (bill, book) => {
  const [balanceEntry] = book.getOwned(bill, memberBalance)
  const [pointsEntry] = book.getOwned(bill, memberCredit)
  if (!balanceEntry && !pointsEntry) return
  if (book.find(counterparty, bill.payee_id)?.is_member !== 1) refuse('会员充值和收款的来往单位只能是会员')

  // Both entries keep their other fields, such as the bonus.
  const changedFields = memberShopAndDate(bill)
  if (balanceEntry) book.replaceSingleOwned(bill, memberBalance, { ...changedFields, amount: bill.money })
  const points = round(bill.money * (pointsEntry?.per_yuan ?? 0))
  book.replaceSingleOwned(bill, memberCredit, points > 0 ? { ...changedFields, integral: points } : undefined)
})

/**
 * Updates a member's balance and points when he pays an order. A second call for the same order replaces the first.
 * - `balance`: yuan that he pays from his balance.
 * - `points`: points that he spends. They pay `worth` yuan.
 * - `cash`: yuan that he pays without his card.
 * He earns points for `balance` and `cash`.
 */
export function updateCardForSale(
  book: Book,
  order: Document,
  {
    balance = 0,
    points = 0,
    worth = 0,
    cash = 0,
  }: Partial<Record<'balance' | 'points' | 'worth' | 'cash', number>>,
): void {
  const commonFields = { ...memberShopAndDate(order), remark: order.order_no }
  const balanceEntries = balance ? [{ ...commonFields, flow_type: balanceFlows.spent, amount: -balance }] : []
  const pointsEntries = [
    ...(points ? [{ flow_type: creditFlows.spent, integral: -points, worth }] : []),
    ...earnedPointsEntries(book, 'balance', balance, order.former_points),
    ...earnedPointsEntries(book, 'cash', cash, order.former_points),
  ]
  book.replaceOwned(order, memberBalance, balanceEntries)
  book.replaceOwned(
    order,
    memberCredit,
    pointsEntries.map((entry) => ({ ...commonFields, ...entry })),
  )
}

/**
 * Returns the points that an order has earned, to be stored in its field `former_points`. Call it before the order is reopened.
 * Thanks to these values, closing the order again gives the same points, even if the rules have changed.
 */
export function snapshotPoints(book: Book, order: Document): PointsSnapshot {
  // A bill without a real account was paid from an advance, which earns no points.
  const cashBills = book.getOwned(order, income).filter(({ paytype_id }) => paytype_id > 0)
  const balanceEntries = book.getOwned(order, memberBalance)
  const paidAmounts = {
    cash: cashBills.reduce((sum, { money }) => round(sum + money), 0),
    balance: balanceEntries.reduce((sum, { amount }) => round(sum - amount), 0),
  }

  const pointsEntries = book.getOwned(order, memberCredit)
  const findEntry = (flow: number) => pointsEntries.find(({ flow_type }) => flow_type === flow)
  return (['cash', 'balance'] as const).map((method) => {
    const { flow_type } = earningRules[method]
    return { flow_type, amount: paidAmounts[method], integral: findEntry(flow_type)?.integral ?? 0 }
  })
}

/** Total of the returned goods that belong to the original order, in yuan. A return may contain other goods, too. */
function totalFromOrder({ relation_id: orderId, total_amount, product_list }: Document): number {
  if (!orderId) return total_amount
  const otherGoods = product_list.filter(({ refund_product_id: orderLineId }) => !orderLineId)
  return otherGoods.reduce((total, { amount }) => Math.max(0, round(total - amount)), total_amount)
}

/**
 * Returns a function that calculates a return's share of a value of its order, such as its points, in proportion to the
 * total. The shares of several returns add up to the whole value. A return without an order takes its share of all purchases
 * of the member.
 */
function createShareCalculator(book: Book, returnDocument: Document): (value: number) => number {
  const { relation_id: orderId, payee_id } = returnDocument
  const closed = { order_status: orderStatuses.closed, payee_id }
  const sumDocuments = (where: object) =>
    book.withHiddenRecords.totals(sales, { where: { ...closed, ...where } }, 'total_amount').total_amount
  const order = orderId ? book.withHiddenRecords.find(sales, orderId) : undefined
  // Returns don't refund what was written off of the order, which is an amount below 0.
  const boughtAmount = order
    ? round(order.total_amount + order.written_off)
    : sumDocuments({ op_type: documentTypes.order })
  const returnedBefore = orderId
    ? book.withHiddenRecords
        .all(sales, { where: { ...closed, op_type: documentTypes.return, relation_id: orderId } })
        .reduce((sum, earlier) => round(sum + totalFromOrder(earlier)), 0)
    : sumDocuments({ op_type: documentTypes.return, relation_id: 0 })
  const returnedNow = returnedBefore + totalFromOrder(returnDocument)

  // The difference of two rounded shares, so that rounding errors of several returns don't add up.
  const shareOf = (value: number, returnedAmount: number) =>
    boughtAmount ? round(value * Math.min(returnedAmount / boughtAmount, 1)) : 0
  return (value) => round(shareOf(value, returnedNow) - shareOf(value, returnedBefore))
}

/** What a member's card has paid for goods. Or what it gets back for them. */
export interface CardPayment {
  /** Amount from the balance, in yuan. */
  balance: number
  points: number
  /** Amount that the points pay, in yuan. */
  worth: number
}

/**
 * Returns what a member's card gets back for returned goods: their share of what it has paid for the order. The rest of the
 * return's total was paid with money. All values are 0 if the card has paid nothing, or if the return has no order.
 */
export function refundableCardPayment(book: Book, returnDocument: Document): CardPayment {
  const { relation_id: orderId, total_amount } = returnDocument
  const allRecords = book.withHiddenRecords
  const order = orderId ? allRecords.find(sales, orderId) : undefined
  if (!order) return { balance: 0, points: 0, worth: 0 }
  const shareOf = createShareCalculator(book, returnDocument)
  const paidFromBalance = allRecords
    .getOwned(order, memberBalance)
    .reduce((sum, { amount }) => round(sum - amount), 0)
  const balance = paidFromBalance && shareOf(paidFromBalance)
  const spentPoints = allRecords
    .getOwned(order, memberCredit)
    .find(({ flow_type }) => flow_type === creditFlows.spent)
  if (!spentPoints) return { balance, points: 0, worth: 0 }
  // Two rounded shares can exceed the total by a cent.
  const worth = Math.min(shareOf(spentPoints.worth), round(total_amount - balance))
  return { balance, points: shareOf(-spentPoints.integral), worth }
}

/**
 * Books what a member's card gets back and loses when he returns goods. A second call for the same return replaces these
 * entries.
 * - It gets back `refund`, which had paid for the goods.
 * - It loses the points that the member had earned by buying the goods, but never more than there are.
 */
export function updateCardForReturn(
  book: Book,
  returnDocument: Document,
  { balance: refundedBalance, points: refundedPoints }: CardPayment,
): void {
  const { relation_id: orderId, payee_id } = returnDocument
  // Points earned by the order, or by all purchases if the return has no order. `charge_amount` is the column for points.
  const [earned] = book.withHiddenRecords.query<{ points: number }>(
    `select total(points.charge_amount) as points
     from records points cross join records sale on sale.id = points.owner_id and sale.kind = 'sales' and sale.type = ${documentTypes.order}
     where points.book = @book and points.kind = 'memberCredit' and points.deleted = 0 and points.charge_amount > 0
       and points.payee_id = @payee_id and points.payee_id > 0 and (@order = 0 or sale.id = @order)`,
    { payee_id, order: orderId },
  )
  const shareOf = createShareCalculator(book, returnDocument)
  const currentPoints = balance(book.withHiddenRecords, 'memberCredit', { item: payee_id }).amount
  const lostPoints = Math.min(shareOf(earned!.points), round(currentPoints + refundedPoints))

  const commonFields = { ...memberShopAndDate(returnDocument), remark: returnDocument.order_no }
  book.replaceSingleOwned(
    returnDocument,
    memberBalance,
    refundedBalance ? { ...commonFields, flow_type: balanceFlows.spent, amount: refundedBalance } : undefined,
  )
  book.replaceOwned(returnDocument, memberCredit, [
    ...(refundedPoints ? [{ ...commonFields, flow_type: creditFlows.raised, integral: refundedPoints }] : []),
    ...(lostPoints > 0 ? [{ ...commonFields, flow_type: creditFlows.lowered, integral: -lostPoints }] : []),
  ])
}
