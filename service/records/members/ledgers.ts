import { balanceFlows, creditFlows } from '../../../src/shared/memberFlows'
import type { ModuleKey } from '../../../src/shared/rights'
import {
  type Book,
  type StoredRecord,
  type Values,
  attachments,
  balance,
  int,
  date,
  idOf,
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
import { counterparty } from '../basics/counterparties'
import { type Document, dealt, sales } from '../deals/documents'
import { type Bill, income } from '../money/bills'
import { receivable } from '../money/debts'
import { memberOf, pointsRules } from './members'

// What members hold: money that they have paid in, and points. Each entry is a record; what has been spent since can't be
// taken back. Entries that belong to a bill or an order stand and fall with it.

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

const entry = {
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
const common = {
  dataset: 'memberLedger',
  type: 'flow_type',
  required: { payee_id: '请选择会员', date: '请选择日期' },
} as const
const search = ['payee_name', 'project_name', 'remark'] as const

/** Whoever takes payments enters and deletes them; the rest has a module of its own. */
const moduleBut =
  (spent: number, module: ModuleKey) =>
  ({ flow_type }: { flow_type: number }): ModuleKey =>
    Number(flow_type) === spent ? 'billing_cashier' : module

/** An entry changes what a member holds, in the direction of its flow. */
function directed(book: Book, { payee_id }: Values<typeof entry>, change: number, rises: boolean): void {
  memberOf(book, payee_id)
  if (rises ? change <= 0 : change >= 0) refuse('输入金额不能为0')
}

/** Money that a member has paid in, below 0 what it has paid from that. */
export const memberBalance = defineKind(
  'memberBalance',
  {
    ...entry,
    amount: money,
    /** What a recharge brings on top. */
    give_amount: money,
  },
  {
    ...common,
    searchFields: [...search],
    title: '会员余额流水',
    module: 'recharge_list',
    moduleOf: moduleBut(balanceFlows.spent, 'recharge_list'),
    // Lists sum by it.
    charge_amount: 'give_amount',
    deriveFields(change, book) {
      const { flow_type, amount, give_amount } = change
      const rises = flow_type === balanceFlows.recharged || flow_type === balanceFlows.raised
      directed(book, change, amount, rises)
      if (give_amount < 0) refuse('赠送金额不能小于0')
      return {}
    },
    // There at once, also while approvers have to pass the bill of a recharge.
    immediateEffects: ({ payee_id: item, amount, give_amount, flow_type: flow }) => [
      { ledger: 'memberBalance', item, amount: round(amount + give_amount), flow },
    ],
  },
)
export type BalanceEntry = StoredRecord<(typeof memberBalance)['shape']>

/** Points that a member has earned, below 0 what it has paid with them. */
export const memberCredit = defineKind(
  'memberCredit',
  {
    ...entry,
    /** Down to a hundredth, like money. */
    integral: { ...money, isMoney: false },
    /** How many each yuan has earned, by the rules of that day; what they have paid, where they were spent on an order. */
    per_yuan: rate,
    worth: money,
  },
  {
    ...common,
    searchFields: [...search],
    title: '会员积分流水',
    module: 'integral_flow',
    moduleOf: moduleBut(creditFlows.spent, 'integral_flow'),
    // No money, but lists sum by it.
    charge_amount: 'integral',
    deriveFields(change, book) {
      const { flow_type, integral } = change
      directed(book, change, integral, flow_type !== creditFlows.lowered && flow_type !== creditFlows.spent)
      return {}
    },
    immediateEffects: ({ payee_id: item, integral: amount, flow_type: flow }) => [
      { ledger: 'memberCredit', item, amount, flow },
    ],
  },
)
export type CreditEntry = StoredRecord<(typeof memberCredit)['shape']>

/** Which rule gives points for a payment, and as which flow they are earned. */
const earning = {
  recharge: ['is_recharge_made_integral', creditFlows.byRecharge],
  balance: ['is_balance_made_integral', creditFlows.byBalance],
  cash: ['is_cash_made_integral', creditFlows.byCash],
} as const

/** Who has paid, where and when: entries take it from the record that they belong to. */
type Paid = Bill | Document | BalanceEntry
const about = ({ payee_id, project_id, date }: Paid) => ({ payee_id, project_id, date })

type Earned = Document['former_points']
/**
 * The points that a payment earns by the rules as they stand; none where they give none. As much as was paid before, in a
 * deal that was taken back, earns what it did.
 */
function earned(book: Book, way: keyof typeof earning, amount: number, former: Earned = []) {
  const rules = pointsRules(book)
  const [rule, flow_type] = earning[way]
  const each = rules.is_made_integral === 1 && rules[rule] === 1 ? rules.one_yuan_to_integral : 0
  const before = former.find((points) => points.flow_type === flow_type) ?? { amount: 0, integral: 0 }
  const again = Math.min(amount, before.amount)
  const integral = round((again && (before.integral * again) / before.amount) + (amount - again) * each)
  return integral > 0 ? [{ flow_type, integral, per_yuan: again ? integral / amount : each }] : []
}

/** What a payment from the balance, or in cash, has earned belongs to its record. */
export const earnPoints = (book: Book, paid: Paid, way: keyof typeof earning, amount: number) =>
  book.setOwned(
    paid,
    memberCredit,
    earned(book, way, amount).map((points) => ({ ...about(paid), ...points })),
  )

/** Puts what a bill has brought on its member's balance, with a gift on top. */
export function recharge(
  book: Book,
  bill: Bill,
  { give_amount = '0', remark = '' }: { give_amount?: string; remark?: string },
): BalanceEntry {
  const { money: amount, attach_list } = bill
  const flow_type = balanceFlows.recharged
  earnPoints(book, bill, 'recharge', amount)
  return book.setSingleOwned(bill, memberBalance, {
    ...about(bill),
    flow_type,
    amount,
    give_amount,
    remark,
    attach_list,
  })!
}

/** After a correction of a bill, what its member got for it is about the same. */
export function followBill(book: Book, bill: Bill): void {
  const [[entry], [points]] = [book.getOwned(bill, memberBalance), book.getOwned(bill, memberCredit)]
  if (!entry && !points) return
  if (book.find(counterparty, bill.payee_id)?.is_member !== 1) refuse('会员充值和收款的来往单位只能是会员')
  if (entry) book.setSingleOwned(bill, memberBalance, { ...about(bill), amount: bill.money })
  const integral = round(bill.money * (points?.per_yuan ?? 0))
  book.setSingleOwned(bill, memberCredit, integral > 0 ? { ...about(bill), integral } : undefined)
}

/** What a member pays of an order from its card, and the points that this and the cash earn. It belongs to the order. */
export function payFromCard(
  book: Book,
  order: Document,
  {
    balance = 0,
    points = 0,
    worth = 0,
    cash = 0,
  }: Partial<Record<'balance' | 'points' | 'worth' | 'cash', number>>,
): void {
  const all = { ...about(order), remark: order.order_no }
  const entries = balance ? [{ ...all, flow_type: balanceFlows.spent, amount: -balance }] : []
  const credits = [
    ...(points ? [{ flow_type: creditFlows.spent, integral: -points, worth }] : []),
    ...earned(book, 'balance', balance, order.former_points),
    ...earned(book, 'cash', cash, order.former_points),
  ]
  book.setOwned(order, memberBalance, entries)
  book.setOwned(
    order,
    memberCredit,
    credits.map((credit) => ({ ...all, ...credit })),
  )
}

/** What was paid of an order in the ways that earn points, with those that it has earned; and what points have paid. */
export function pointsOf(book: Book, order: Document): Earned {
  const cash = book.getOwned(order, income).filter(({ paytype_id }) => paytype_id > 0)
  const paid = {
    cash: cash.reduce((sum, { money }) => round(sum + money), 0),
    balance: book.getOwned(order, memberBalance).reduce((sum, { amount }) => round(sum - amount), 0),
  }
  const credits = book.getOwned(order, memberCredit)
  const of = (flow: number) => credits.find(({ flow_type }) => flow_type === flow)
  const spent = of(creditFlows.spent)
  return [
    ...(['cash', 'balance'] as const).map((way) => {
      const [, flow_type] = earning[way]
      return { flow_type, amount: paid[way], integral: of(flow_type)?.integral ?? 0 }
    }),
    ...(spent
      ? [{ flow_type: creditFlows.spent, amount: worthOf(book, order, spent), integral: -spent.integral }]
      : []),
  ]
}

/** What of a return's total is for goods of its order: further ones may have come back with them. */
const ofOrder = ({ relation_id: order, total_amount, product_list }: Document) =>
  order
    ? product_list.reduce(
        (left, { refund_product_id, amount }) =>
          refund_product_id ? left : Math.max(0, round(left - amount)),
        total_amount,
      )
    : total_amount

/**
 * The share of goods that come back in something that their order was given or paid with, by their part of its total: all
 * shares together come to the whole. A return that names no order is part of all that its member has bought.
 */
function shareOf(book: Book, back: Document) {
  const { relation_id: order, payee_id } = back
  const closed = { order_status: dealt.closed, payee_id }
  const total = (where: object) =>
    book.unrestricted.totals(sales, { where: { ...closed, ...where } }, 'total_amount').total_amount
  const bought = total({ op_type: 1, id: order || undefined })
  const before = order
    ? book.unrestricted
        .all(sales, { where: { ...closed, op_type: 2, relation_id: order } })
        .reduce((sum, each) => round(sum + ofOrder(each)), 0)
    : total({ op_type: 2, relation_id: 0 })
  const part = (of: number, returned: number) => (bought ? round(of * Math.min(returned / bought, 1)) : 0)
  return (of: number) => round(part(of, before + ofOrder(back)) - part(of, before))
}

/** What the points of an older order have paid: all that neither money, nor a debt, nor the member's balance stands for. */
function unpaidOtherwise(book: Book, order: Document): number {
  const paid = [
    ...book.unrestricted.getOwned(order, income).map(({ money }) => money),
    ...book.unrestricted.getOwned(order, receivable).map(({ amount }) => amount),
    ...book.unrestricted.getOwned(order, memberBalance).map(({ amount }) => -amount),
  ]
  return Math.max(0, round(paid.reduce((left, each) => left - each, order.total_amount)))
}

/** What the points that have paid an order were worth. */
const worthOf = (book: Book, order: Document, spent: CreditEntry) =>
  spent.worth || unpaidOtherwise(book, order)

/** How many of the points that its order was paid with come back with a return, and what they paid. */
export function pointsIn(book: Book, back: Document): { points: number; worth: number } {
  const order = back.relation_id ? book.unrestricted.find(sales, back.relation_id) : undefined
  const spent =
    order && book.getOwned(order, memberCredit).find(({ flow_type }) => flow_type === creditFlows.spent)
  if (!spent) return { points: 0, worth: 0 }
  const share = shareOf(book, back)
  return { points: share(-spent.integral), worth: share(worthOf(book, order!, spent)) }
}

/**
 * Goods that come back take along the points that they gave, as far as the member still has them: of 100 points a return of
 * half the goods takes 50. Those that they were paid with come back.
 */
export function returnPoints(book: Book, back: Document, paid: number): void {
  const { relation_id: order, payee_id } = back
  const [given] = book.unrestricted.query<{ points: number }>(
    `select total(points.charge_amount) as points
     from records points cross join records sale on sale.id = points.owner_id and sale.kind = 'sales' and sale.type = 1
     where points.book = @book and points.kind = 'memberCredit' and points.deleted = 0 and points.charge_amount > 0
       and points.payee_id = @payee_id and points.payee_id > 0 and (@order = 0 or sale.id = @order)`,
    { payee_id, order },
  )
  const held = balance(book.unrestricted, 'memberCredit', { item: payee_id }).amount
  const taken = Math.min(shareOf(book, back)(given!.points), round(held + paid))
  const all = { ...about(back), remark: back.order_no }
  book.setOwned(back, memberCredit, [
    ...(paid ? [{ ...all, flow_type: creditFlows.raised, integral: paid }] : []),
    ...(taken > 0 ? [{ ...all, flow_type: creditFlows.lowered, integral: -taken }] : []),
  ])
}
