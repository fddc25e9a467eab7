import { isApproved } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import {
  type Book,
  kinds,
  moneyFieldNames,
  omit,
  round,
  toReply,
  approvalStatusReply,
  formatAmount,
} from '../../core'
import { remainingQuantities } from '../goods/stockSteps'
import { type Document, openDocumentAmount, stockModes, documentSign } from './documents'
import type { TradeSide } from './tradeSides'

const statusTexts: Record<number, string> = {
  [orderStatuses.quotation]: '报价单',
  [orderStatuses.tentative]: '意向订单',
  [orderStatuses.closed]: '已成交',
}

/**
 * Returns whether goods of a document still have to be shipped or received. Always false for:
 * - quotations and tentative orders
 * - documents that aren't approved yet
 * - documents that move no goods (`stockModes.none`)
 */
export const hasPendingGoods = (book: Book, document: Document) =>
  document.order_status === orderStatuses.closed &&
  isApproved(document) &&
  document.stock_mode !== stockModes.none &&
  [...remainingQuantities(book, document).values()].some((rest) => rest > 0)

/**
 * Returns how much of one or several documents was paid with money, in yuan. Write-offs and returned goods don't count.
 * `closedTotal` is the total of the closed documents, `debt` contains the sums of their ledger fields.
 */
export const documentPaidAmount = (
  closedTotal: number,
  debt: Pick<Document, 'op_type' | 'open_amount' | 'written_off' | 'set_off'>,
) => round(closedTotal - documentSign(debt) * (debt.open_amount - debt.written_off + debt.set_off))

/** Fields that only the service uses. */
const serviceFields = [
  'former_lines',
  'former_commissions',
  'former_points',
  'cancelled_goods',
  'price_mode',
] as const

/**
 * Converts a document for lists and detail pages, without its lines and custom field values. `amount` is the paid amount,
 * `amount_balance` the open amount.
 */
export function toDocumentReply({ kind }: TradeSide, document: Document) {
  const head = omit(
    document,
    'product_list',
    'goods_names',
    'quoted_price_list',
    'answers',
    'profit_links',
    ...serviceFields,
  )
  // If the document delivers a contract, its money is booked for the contract.
  const hasOwnPayments = document.order_status === orderStatuses.closed && !document.contract_id
  return {
    ...toReply(kind, head),
    amount: formatAmount(hasOwnPayments ? documentPaidAmount(document.total_amount, document) : 0),
    amount_balance: formatAmount(openDocumentAmount(document)),
    set_off: formatAmount(documentSign(document) * document.set_off),
    ...approvalStatusReply(document),
    order_status_cn: statusTexts[document.order_status] ?? '',
  }
}

/** Amounts in replies that are no fields of a record. */
const calculatedAmounts = [
  'shown_price',
  'price_include_tax',
  'amount_include_tax',
  'refund_discount_amount',
  'refund_carriage',
  'refund_balance',
  'refund_integral_money',
]
let amountFields: Set<string> | undefined
/** Returns whether a field of a reply contains an amount. */
const isAmountField = (name: string) =>
  (amountFields ??= new Set([
    ...calculatedAmounts,
    ...[...kinds.values()].flatMap(({ shape }) => moneyFieldNames(shape)),
  ])).has(name)

/**
 * Returns a copy of a row in which all amounts are replaced by `replacement`. For a reply that contains lists, use
 * `hideAllAmounts`.
 */
export const hideRowAmounts = <Row extends object>(row: Row, replacement = ''): Row => ({
  ...row,
  ...Object.fromEntries(
    Object.keys(row)
      .filter(isAmountField)
      .map((name) => [name, replacement]),
  ),
})

/**
 * Returns a copy of a document's or contract's reply in which all amounts are '', also in its lists. The list of price
 * changes becomes empty.
 */
export function hideAllAmounts<Reply extends object>(reply: Reply): Reply {
  const lists = Object.entries(reply).filter(([, value]) => Array.isArray(value)) as [string, object[]][]
  const masked = Object.fromEntries(
    lists.map(([name, rows]) => [name, rows.map((row) => hideRowAmounts(row))]),
  )
  return { ...hideRowAmounts(reply), ...masked, quoted_price_list: [] }
}
