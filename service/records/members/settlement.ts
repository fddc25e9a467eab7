import { creditFlows } from '../../../src/shared/memberFlows'
import { type Book, type Kind, type RequestFields, money, refuse, round, formatAmount } from '../../core'
import type { Document } from '../deals/documents'
import type { Payment } from '../deals/payment'
import { memberBalance, memberCredit, payFromCard, pointsOf, pointsIn, returnPoints } from './ledgers'
import { pointsRules } from './members'
import { givePackages, memberPackage, packageReturn } from './packages'

// What a member's card pays of an order. That makes no bill: the money has come in with its recharges.

interface CardPayment {
  balance: number
  points: number
  /** What the points pay. */
  worth: number
}

/**
 * What of a return comes back to the card: the points that its goods were paid with, unless the request says that there are
 * fewer of them. The rest is money.
 */
function backToCard(book: Book, back: Document, { offset_integral }: RequestFields): CardPayment {
  const most = pointsIn(book, back)
  const points = offset_integral === undefined ? most.points : money.parse(offset_integral || '0', '积分')
  if (points < 0 || points > most.points) refuse(`积分最多退回${most.points}`)
  return { balance: 0, points, worth: points ? round((most.worth * points) / most.points) : 0 }
}

/**
 * What a point pays of an order, by today's rules. Where those that have paid it before it was taken back would pay less by
 * now, they are worth what they were, and no more of them pay it.
 */
export function pointsFor(book: Book, { former_points }: Document): { each: number; most: number } {
  const { is_deduct_integral, one_integral_to_yuan } = pointsRules(book)
  const each = is_deduct_integral === 1 ? one_integral_to_yuan : 0
  const spent = former_points.find(({ flow_type }) => flow_type === creditFlows.spent)
  return spent && round(spent.integral * each) < spent.amount
    ? { each: round(spent.amount / spent.integral, 8), most: spent.integral }
    : { each, most: Infinity }
}

/** What is typed to be paid from the card. Accounts and advances pay before points, which may come to a cent more than is left. */
export function cardPayment(book: Book, document: Document, fields: RequestFields): CardPayment {
  const { is_member_order, op_type, total_amount } = document
  const read = (name: string) => money.parse(fields[name] ?? '', '抵扣金额')
  const [balance, points] = [read('offset_balance'), read('offset_integral')]
  if (op_type === 2 && !balance) return backToCard(book, document, fields)
  if (!balance && !points) return { balance, points, worth: 0 }
  if (balance < 0 || points < 0) refuse('抵扣金额不能小于0')
  if (!is_member_order || op_type !== 1) refuse('只有会员销售单可以用余额或积分抵扣')
  const { each, most } = pointsFor(book, document)
  if (points && !(each > 0)) refuse('当前未开启积分抵扣')
  if (points > most) refuse(`该订单最多使用${most}积分`)
  const left = round(total_amount - balance - read('offset_preamount') - read('amount'))
  if (left < 0) refuse(`抵扣金额不能大于订单总额${formatAmount(total_amount)}`)
  // All that a member has may come to a fraction of a cent more.
  if (points > round(left / each) && round(points * each) > left)
    refuse(`积分最多抵扣${formatAmount(left)}元`)
  return { balance, points, worth: Math.min(round(points * each), left) }
}

/**
 * Takes from the card what it pays of an order, and gives the member the points and the packages that this has brought.
 * What comes back takes them along.
 */
export function settleCard(book: Book, order: Document, card: CardPayment, { accounts }: Payment): void {
  const cash = round(accounts.reduce((sum, part) => sum + part.money, 0))
  if (order.is_member_order && order.op_type === 1) payFromCard(book, order, { ...card, cash })
  if (order.op_type === 2) returnPoints(book, order, card.points)
  givePackages(book, order)
}

/** What a deal has given its member, for when it is made again. */
export const formerCard = (book: Book, order: Document) => ({
  former_points: order.is_member_order ? pointsOf(book, order) : [],
  former_packages: book.getOwned(order, memberPackage),
})

/** Takes all that back. What has been spent or used of it since keeps the deal. */
export function undoCard(book: Book, order: Document): void {
  for (const kind of [memberBalance, memberCredit, memberPackage, packageReturn])
    book.setOwned(order, kind as Kind, [])
}
