import { documentTypes, isReturn } from '../../../src/shared/documents'
import { type Book, type Kind, type RequestFields, money, refuse, round, formatAmount } from '../../core'
import type { Document } from '../deals/documents'
import type { Payment } from '../deals/payment'
import {
  type CardPayment,
  memberBalance,
  memberCredit,
  updateCardForSale,
  refundableCardPayment,
  updateCardForReturn,
} from './balanceAndPoints'
import { getPointsRules } from './members'
import { packageReturn, updatePackages } from './packages'

// Payments of orders from the member card. They create no bills, since the money came in with the recharges.

/**
 * Returns what a return refunds to the card: the balance and the points that have paid the goods, or fewer points if the
 * request contains `offset_integral`. The rest is refunded as money.
 */
function parseCardRefund(
  book: Book,
  returnDocument: Document,
  { offset_integral, amount }: RequestFields,
): CardPayment {
  const refundable = refundableCardPayment(book, returnDocument)
  const points =
    offset_integral === undefined ? refundable.points : money.parse(offset_integral || '0', '积分')
  if (points < 0 || points > refundable.points) refuse(`积分最多退回${refundable.points}`)
  const worth = points ? round((refundable.worth * points) / refundable.points) : 0
  const paidByCard = round(refundable.balance + worth)
  const paidWithMoney = round(returnDocument.total_amount - paidByCard)
  if (paidByCard && money.parse(amount ?? '', '金额') > paidWithMoney)
    refuse(
      `会员卡支付的${formatAmount(paidByCard)}将退回会员卡,输入金额不能大于${formatAmount(paidWithMoney)}`,
    )
  return { balance: refundable.balance, points, worth }
}

/**
 * Parses from a request what the member's card pays of a document. All values are 0 if the card isn't used.
 * For a return, the values are what the card gets back.
 * Refuses payments that exceed the unpaid amount or break the company's rules for points.
 */
export function parseCardPayment(book: Book, document: Document, fields: RequestFields): CardPayment {
  const { is_member_order, op_type, total_amount } = document
  const parseAmount = (name: string) => money.parse(fields[name] ?? '', '抵扣金额')
  const [balance, points] = [parseAmount('offset_balance'), parseAmount('offset_integral')]
  // The refund to the balance isn't entered. A return whose request contains one is refused below.
  if (isReturn(document) && !balance) return parseCardRefund(book, document, fields)
  if (!balance && !points) return { balance, points, worth: 0 }
  if (balance < 0 || points < 0) refuse('抵扣金额不能小于0')
  if (!is_member_order || op_type !== documentTypes.order) refuse('只有会员销售单可以用余额或积分抵扣')
  const { is_deduct_integral, one_integral_to_yuan: yuanPerPoint } = getPointsRules(book)
  if (points && !(is_deduct_integral === 1 && yuanPerPoint > 0)) refuse('当前未开启积分抵扣')

  const paidFromAdvance = parseAmount('offset_preamount')
  const paidWithMoney = parseAmount('amount')
  const unpaid = round(total_amount - balance - paidFromAdvance - paidWithMoney)
  if (unpaid < 0) refuse(`抵扣金额不能大于订单总额${formatAmount(total_amount)}`)
  const neededPoints = round(unpaid / yuanPerPoint)
  const worth = round(points * yuanPerPoint)
  // The last point needed may be worth a little more than what is unpaid.
  if (points > neededPoints && worth > unpaid) refuse(`积分最多抵扣${formatAmount(unpaid)}元`)
  return { balance, points, worth: Math.min(worth, unpaid) }
}

/**
 * Updates the member's card when a sale or a return is closed.
 * - Sale: deducts the balance and points that the member pays with. Adds the earned points and the sold packages.
 * - Return: gives back the balance and the points that had paid for the goods. Removes the earned points and the sold
 *   packages. `closeDocument` books the rest of the refund as money or as a debt.
 * - `card`: what the card pays, from `parseCardPayment`.
 * - `payment`: what the member pays with money, from `parsePayment`. It can earn points.
 */
export function updateMemberCard(book: Book, document: Document, card: CardPayment, payment: Payment): void {
  const cash = round(payment.accounts.reduce((sum, account) => sum + account.money, 0))
  if (document.is_member_order && document.op_type === documentTypes.order)
    updateCardForSale(book, document, { ...card, cash })
  if (isReturn(document)) updateCardForReturn(book, document, card)
  updatePackages(book, document)
}

/**
 * Reverses what a document has booked on the member's card, when it is reopened. Refuses if the member has already spent some of
 * it. The packages of an order stay, since the member may have used them. They are matched to its lines when it is closed again.
 */
export function deleteCardEntries(book: Book, document: Document): void {
  for (const kind of [memberBalance, memberCredit, packageReturn])
    book.replaceOwned(document, kind as Kind, [])
}

/** Moves what a document has booked on the member's card to its new date. */
export function redateCardEntries({ withHiddenRecords: book }: Book, document: Document): void {
  for (const kind of [memberBalance, memberCredit] as Kind[])
    for (const { id } of book.getOwned(document, kind)) book.patch(kind, id, { date: document.date })
}
