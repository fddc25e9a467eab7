import {
  type Book,
  kinds,
  moneyFieldNames,
  omit,
  round,
  toReply,
  approvalStatusText,
  formatAmount,
} from '../../core'
import { waiting } from '../goods/steps'
import { type Document, dealt, openOf, stockModes, wayOf } from './documents'
import type { TradeSide } from './sides'

const statusTexts: Record<number, string> = {
  [dealt.quoted]: '报价单',
  [dealt.intended]: '意向订单',
  [dealt.closed]: '已成交',
}

/** Whether goods of a document wait for a stock step. */
export const isWaiting = (book: Book, document: Document) =>
  document.order_status === dealt.closed &&
  document.audit_status === 3 &&
  document.stock_mode !== stockModes.none &&
  [...waiting(book, document).values()].some((rest) => rest > 0)

/** What money has paid of documents, of all that has closed them: neither a write-off nor returned goods are money. */
export const paidOf = (
  closed: number,
  debt: Pick<Document, 'op_type' | 'open_amount' | 'written_off' | 'set_off'>,
) => round(closed - wayOf(debt) * (debt.open_amount - debt.written_off + debt.set_off))

/** What the books alone need. */
const inner = [
  'former_lines',
  'former_commissions',
  'former_points',
  'former_packages',
  'dated',
  'price_mode',
] as const

/** A document without its lines, as lists and other pages show it. */
export function shownDocument({ kind }: TradeSide, document: Document) {
  const head = omit(
    document,
    'product_list',
    'goods_names',
    'quoted_price_list',
    'answers',
    'profit_links',
    ...inner,
  )
  // What a contract pays tells neither what was paid nor what is open.
  const isPaid = document.order_status === dealt.closed && !document.contract_id
  return {
    ...toReply(kind, head),
    amount: formatAmount(isPaid ? paidOf(document.total_amount, document) : 0),
    amount_balance: formatAmount(openOf(document)),
    set_off: formatAmount(wayOf(document) * document.set_off),
    status: document.audit_status,
    status_cn: approvalStatusText(document),
    order_status_cn: statusTexts[document.order_status] ?? '',
  }
}

/** What a page tells of a deal's money besides what records hold. */
const reckoned = [
  'price_include_tax',
  'amount_include_tax',
  'refund_discount_amount',
  'refund_carriage',
  'refund_integral_money',
]
let figures: Set<string> | undefined
/** Whether a field tells money, in a deal, in its lines or in what else belongs to it. */
const isMoney = (name: string) =>
  (figures ??= new Set([
    ...reckoned,
    ...[...kinds.values()].flatMap(({ shape }) => moneyFieldNames(shape)),
  ])).has(name)

/** A document, or a line of one, for those who may not see its money. */
export const withoutMoney = <Shown extends object>(shown: Shown, instead = ''): Shown => ({
  ...shown,
  ...Object.fromEntries(
    Object.keys(shown)
      .filter(isMoney)
      .map((name) => [name, instead]),
  ),
})

/** The same with all that its lists tell of it: lines, bills and what else belongs to it. */
export function withoutAnyMoney<Shown extends object>(shown: Shown): Shown {
  const lists = Object.entries(shown).filter(([, value]) => Array.isArray(value)) as [string, object[]][]
  const masked = Object.fromEntries(lists.map(([name, rows]) => [name, rows.map((row) => withoutMoney(row))]))
  return { ...withoutMoney(shown), ...masked, quoted_price_list: [] }
}
