import { findAdvanceOperation } from '../../../src/shared/advanceOperations'
import { type Actions, type Context, canOpen, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  accountBook,
  allowedActions,
  balance,
  moneyRight,
  isReservedForCreator,
  moduleOf,
  omit,
  refuse,
  round,
  approvalTrail,
  formatAmount,
} from '../../core'
import { answered } from '../../records/basics/answers'
import { unitOf } from '../../records/goods/goodsLines'
import { type Product, product } from '../../records/goods/products'
import { hasStock } from '../../records/goods/stock'
import { priced, unitPrices } from '../../records/goods/shown'
import { decimals } from '../../records/goods/units'
import { isSerialled, serialsMoved, toMove, waiting } from '../../records/goods/steps'
import { dealLinks, asTold, tellsMoney } from '../../records/deals/links'
import { reckoned } from '../../records/deals/reckoning'
import { changesProfit, seesProfit } from '../../records/deals/profit'
import { moneyOf } from '../../records/deals/shownMoney'
import { isWaiting, shownDocument, withoutAnyMoney } from '../../records/deals/shownDocument'
import { pointsIn } from '../../records/members/ledgers'
import { pointsFor } from '../../records/members/settlement'
import { type Document, type DocumentLine, dealt } from '../../records/deals/documents'
import { priceOf } from '../../records/goods/amounts'
import { type TradeSide, moneyModule, opTypeOf, toSettle, tradeSides } from '../../records/deals/sides'

// One sale or purchase: what its detail and everything made from it show.

/** What every line tells besides itself, by its product. */
function linesOf(context: Context, { name, moves }: TradeSide, document: Document) {
  const { book, settings } = context
  const { id, warehouse_id, product_list } = document
  const lines = name === 'sales' ? reckoned(book, document, settings.sales_order_cost_type) : product_list
  const seesCost = priced(context).purchase
  const move = moves[opTypeOf(document)]
  const left = waiting(book, document, move)
  const allows = decimals(book)
  return lines.map((line) => {
    const found = book.unrestricted.get(product, line.product_id, true)
    const price = priceOf(name, line)
    const lying = balance(book.unrestricted, 'stock', { item: line.product_id, party: warehouse_id }).quantity
    const back = -balance(book.unrestricted, `${name}.kept`, { item: line.id, without: id }).quantity
    return {
      ...withoutOther(name, line),
      ...(name === 'sales' && { purchase_price: seesCost ? line.cost : 0 }),
      tax: formatAmount(line.tax),
      price_include_tax: round(price * (1 + line.tax_rate / 100), 8),
      amount_include_tax: formatAmount(line.amount),
      refund_quantity: back > 0 ? round(back / (line.ratio || 1), 6) : 0,
      stock_count: hasStock(line.product_type) ? round(lying / (line.ratio || 1), 6) : 0,
      allow_decimal: allows(line.unit, found.unit),
      is_serial_number: isSerialled(book, document, line, move) ? 1 : 0,
      balance: left.get(line.id) ?? 0,
    }
  })
}

/** A line with the price of its own side alone. */
function withoutOther(name: TradeSide['name'], line: DocumentLine) {
  const { sale_price, purchase_price, ...rest } = omit(
    line,
    'cost',
    'measured',
    'cost_said',
    'commission_mode',
  )
  return name === 'sales' ? { ...rest, sale_price } : { ...rest, purchase_price }
}

/** What points pay of a member's order, where that isn't what the rules of the day say. */
function pointsAgain(
  book: Book,
  document: Document,
): { one_integral_to_yuan?: number; most_integral?: number } {
  const { each: one_integral_to_yuan, most: most_integral } = pointsFor(book, document)
  return most_integral < Infinity ? { one_integral_to_yuan, most_integral } : {}
}

function pointsBack(book: Book, document: Document) {
  const { points, worth } = pointsIn(book, document)
  return { refund_integral: points, refund_integral_money: formatAmount(worth) }
}

/** A document's lines as the other side would buy or sell them. */
function convertedLines({ book }: Context, to: TradeSide, lines: ReturnType<typeof linesOf>) {
  return lines.map(({ product_id, unit, ratio, ...line }) => {
    const found: Product = book.unrestricted.get(product, product_id, true)
    const place = unitOf(found, unit)?.place ?? 0
    const { id, product_name, spec, quantity, stock_count, allow_decimal, product_type, remark } = line
    return {
      id,
      product_id,
      product_name,
      spec,
      unit,
      [to.price]: Number(unitPrices(found, place, ratio)[to.price]) || 0,
      tax_rate: Number(found[to.tax_rate]) || 0,
      quantity,
      stock_count,
      allow_decimal,
      product_type,
      remark,
    }
  })
}

/** The money that a document has moved, with its deal and later for its debt. */
function linkedMoney(context: Context, side: TradeSide, document: Document) {
  const { book } = context
  const { bills, debts, advances, lists } = side
  const owed = book.getOwned(document, debts.kind).filter(({ is_recyclebin }) => !is_recyclebin)
  const money = moneyOf(context, side, book.getOwned(document, bills.kind), owed).lists
  // Deals used to have their advances in records of their own.
  for (const advance of book.getOwned(document, advances.kind)) {
    if (!canOpen(context, advances.kind, advance)) continue
    const { id, date, detail, add_type, amount } = advance
    const category_name = findAdvanceOperation(add_type, advances.ledger)!.title
    money[lists.advances]!.push({ id, category_name, date, detail, amount: formatAmount(-amount) })
  }
  return money
}

function detail(side: TradeSide, document: Document, context: Context) {
  const { book, hasRight, user, company } = context
  const { kind, modules } = side
  const op_type = opTypeOf(document)
  const quoted = document.order_status === dealt.quoted
  if (quoted && user.user_type !== 1 && !book.isInvolved(document, user.id))
    if (company.get(accountBook, book.id).is_show_quotation_self === 1) refuse('该报价单仅录入员可见')
  const can = allowedActions(book, kind, document, hasRight)
  const flag = (open: boolean) => (open && !document.is_recyclebin ? '1' : '0')
  const closed = document.order_status === dealt.closed
  const approved = document.audit_status === 3
  const returns = book.unrestricted.all(kind, { where: { relation_id: document.id } })
  const back = book.unrestricted.totals(
    kind,
    { where: { relation_id: document.id, audit_status: [1, 3] } },
    'discount_amount',
    'carriage',
  )
  const source = document.relation_id ? book.unrestricted.find(kind, document.relation_id) : undefined
  /** The documents that goods came back with, or from, as many as its user may open. */
  const beside = (records: Document[]) =>
    records
      .filter((record) => canOpen(context, kind, record))
      .map((record) => asTold(context, { kind, record }, shownDocument(side, record)))
  const module = moneyModule(side, document)
  // Some steps the company may leave to whoever has entered the document.
  const mayChange = !isReservedForCreator(book, kind, document)
  const revokes = hasRight(moneyRight(module, 'payment'))
  const other = side === tradeSides.sales ? tradeSides.purchase : tradeSides.sales
  const moves =
    isWaiting(book, document) && toMove(context, kind, document, side.moves[op_type]).some(hasRight)
  const product_list = linesOf(context, side, document)
  const isKept = product_list.some(({ quantity, refund_quantity }) => refund_quantity < quantity)
  return {
    ...shownDocument(side, document),
    ...answered(book)(document),
    product_list,
    quoted_price_list: document.quoted_price_list,
    ...linkedMoney(context, side, document),
    contract_list: dealLinks(context, document, 'contract_id'),
    product_sn_flow: serialsMoved(book, document),
    // How much of its discount and carriage its returns have taken, as each line tells of its goods.
    refund_discount_amount: formatAmount(back.discount_amount),
    refund_carriage: formatAmount(back.carriage),
    // What of it comes back as points, until its money is settled.
    ...(side === tradeSides.sales && op_type === 2 && !closed && pointsBack(book, document)),
    ...(document.is_member_order === 1 && op_type === 1 && !closed && pointsAgain(book, document)),
    refund_list: beside(returns),
    source_list: beside(source ? [source] : []),
    ...approvalTrail(book.approval(kind, document.id)),
    action_list: {
      ...can,
      // What delivers a contract is paid with that.
      payment: flag(approved && !closed && !document.contract_id && toSettle(side, document).some(hasRight)),
      revoke: flag(closed && !returns.length && revokes && mayChange),
      stock_out: flag(moves),
      stock_in: flag(moves),
      commission: flag(closed && approved && side === sales && seesProfit(context, module)),
      ...changesProfit(context, module, kind, document),
      // Of a quotation, too: that is how it becomes an order.
      copy: flag(hasRight(`${module}.add`)),
      refund: flag(closed && isKept && op_type === 1 && hasRight(`${modules[2]}.add`)),
      convert: flag(op_type === 1 && hasRight(`${other.modules[1]}.add`)),
      remark: flag(mayChange && hasRight(`${moduleOf(kind, document)}.edit`)),
      quote: flag(
        side === tradeSides.purchase && op_type === 1 && !closed && mayChange && hasRight(`${module}.edit`),
      ),
    },
  }
}

const { sales, purchase } = tradeSides
const info = (side: TradeSide, document: Document, context: Context, converted: string, asked?: string) => {
  const shown = detail(side, document, context)
  if (!tellsMoney(context, { kind: side.kind, record: document })) return withoutAnyMoney(shown)
  const to = side === sales ? purchase : sales
  const wanted = asked === '1' && context.hasRight(`${to.modules[1]}.add`)
  return wanted ? { ...shown, [converted]: convertedLines(context, to, shown.product_list) } : shown
}

export const StockService = {
  GetSalesInfo: viewAction(sales.kind, 'salesId', (document, context, fields: RequestFields) => ({
    salesInfo: info(sales, document, context, 'purchase_product_list', fields.purchase),
  })),
  GetPurchaseInfo: viewAction(purchase.kind, 'purchaseId', (document, context, fields: RequestFields) => ({
    purchaseInfo: info(purchase, document, context, 'sale_product_list', fields.sale),
  })),
} satisfies Actions
