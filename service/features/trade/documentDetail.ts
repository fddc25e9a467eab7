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
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { findProductUnit } from '../../records/goods/goodsLines'
import { type Product, product } from '../../records/goods/products'
import { isKeptInStock } from '../../records/goods/stockLedger'
import { priceVisibility, unitPrices } from '../../records/goods/productReply'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import {
  movesBySerialNumber,
  listMovedSerials,
  stockStepRights,
  remainingQuantities,
} from '../../records/goods/stockSteps'
import { listLinkedDeals, maskLinkedAmounts, canSendAmounts } from '../../records/deals/dealLinks'
import { calculateCostsAndCommissions } from '../../records/deals/lineCosts'
import { allowedProfitActions, canSeeProfit } from '../../records/deals/profit'
import { listDealMoney } from '../../records/deals/dealMoney'
import { hasPendingGoods, toDocumentReply, hideAllAmounts } from '../../records/deals/documentReply'
import { refundablePoints } from '../../records/members/balanceAndPoints'
import { pointsPaymentTerms } from '../../records/members/cardPayment'
import { type Document, type DocumentLine, orderStatuses } from '../../records/deals/documents'
import { linePrice } from '../../records/goods/lineAmounts'
import {
  type TradeSide,
  moneyModule,
  parseOpType,
  rightsToSettleDocument,
  tradeSides,
} from '../../records/deals/tradeSides'

// Detail replies for sales and purchases.

/**
 * Converts the lines of a document for the detail reply, with stock, returned quantity and what a stock step still has to
 * move.
 */
function toLineReplies(context: Context, { name, stockMoves }: TradeSide, document: Document) {
  const { book, settings } = context
  const { id, warehouse_id, product_list } = document
  const lines =
    name === 'sales'
      ? calculateCostsAndCommissions(book, document, settings.sales_order_cost_type)
      : product_list
  const canSeeCost = priceVisibility(context).purchase
  const move = stockMoves[parseOpType(document)]
  const remaining = remainingQuantities(book, document, move)
  const decimalsOf = unitDecimalsLookup(book)
  return lines.map((line) => {
    const lineProduct = book.unrestricted.get(product, line.product_id, true)
    const price = linePrice(name, line)
    const quantityInStock = balance(book.unrestricted, 'stock', {
      item: line.product_id,
      party: warehouse_id,
    }).quantity
    const returnedQuantity = -balance(book.unrestricted, `${name}.kept`, { item: line.id, without: id })
      .quantity
    return {
      ...omitInternalFields(name, line),
      ...(name === 'sales' && { purchase_price: canSeeCost ? line.cost : 0 }),
      tax: formatAmount(line.tax),
      price_include_tax: round(price * (1 + line.tax_rate / 100), 8),
      amount_include_tax: formatAmount(line.amount),
      refund_quantity: returnedQuantity > 0 ? round(returnedQuantity / (line.ratio || 1), 6) : 0,
      stock_count: isKeptInStock(line.product_type) ? round(quantityInStock / (line.ratio || 1), 6) : 0,
      allow_decimal: decimalsOf(line.unit, lineProduct.unit),
      is_serial_number: movesBySerialNumber(book, document, line, move) ? 1 : 0,
      balance: remaining.get(line.id) ?? 0,
    }
  })
}

/** Removes the price field of the other side and fields that only the service uses. */
function omitInternalFields(name: TradeSide['name'], line: DocumentLine) {
  const { sale_price, purchase_price, ...rest } = omit(
    line,
    'cost',
    'measured',
    'cost_said',
    'commission_mode',
  )
  return name === 'sales' ? { ...rest, sale_price } : { ...rest, purchase_price }
}

/** Returns the terms on which points can pay a member's reopened order. Empty if the current rules apply. */
function pointsPaymentReply(
  book: Book,
  document: Document,
): { one_integral_to_yuan?: number; most_integral?: number } {
  const { yuanPerPoint: one_integral_to_yuan, maxPoints: most_integral } = pointsPaymentTerms(book, document)
  return most_integral < Infinity ? { one_integral_to_yuan, most_integral } : {}
}

function refundablePointsReply(book: Book, document: Document) {
  const { points, worth } = refundablePoints(book, document)
  return { refund_integral: points, refund_integral_money: formatAmount(worth) }
}

/** Converts lines for a document of the other side, with that side's prices. */
function convertLines({ book }: Context, targetSide: TradeSide, lines: ReturnType<typeof toLineReplies>) {
  return lines.map(({ product_id, unit, ratio, ...line }) => {
    const lineProduct: Product = book.unrestricted.get(product, product_id, true)
    const unitIndex = findProductUnit(lineProduct, unit)?.unitIndex ?? 0
    const { id, product_name, spec, quantity, stock_count, allow_decimal, product_type, remark } = line
    return {
      id,
      product_id,
      product_name,
      spec,
      unit,
      [targetSide.priceField]: Number(unitPrices(lineProduct, unitIndex, ratio)[targetSide.priceField]) || 0,
      tax_rate: Number(lineProduct[targetSide.taxRateField]) || 0,
      quantity,
      stock_count,
      allow_decimal,
      product_type,
      remark,
    }
  })
}

/** Lists the bills, debts and advances that were booked for a document, as far as the user can open them. */
function listLinkedMoney(context: Context, side: TradeSide, document: Document) {
  const { book } = context
  const { bills, debts, advances, replyLists } = side
  const bookedDebts = book.getOwned(document, debts.kind).filter(({ is_recyclebin }) => !is_recyclebin)
  const money = listDealMoney(context, side, book.getOwned(document, bills.kind), bookedDebts).lists
  // Older documents have their advances in separate records.
  for (const advance of book.getOwned(document, advances.kind)) {
    if (!canOpen(context, advances.kind, advance)) continue
    const { id, date, detail, add_type, amount } = advance
    const category_name = findAdvanceOperation(add_type, advances.ledger)!.title
    money[replyLists.advances]!.push({ id, category_name, date, detail, amount: formatAmount(-amount) })
  }
  return money
}

function toDetailReply(side: TradeSide, document: Document, context: Context) {
  const { book, hasRight, user, company } = context
  const { kind, modules } = side
  const op_type = parseOpType(document)
  const isQuotation = document.order_status === orderStatuses.quotation
  if (isQuotation && user.user_type !== 1 && !book.isInvolved(document, user.id))
    if (company.get(accountBook, book.id).is_show_quotation_self === 1) refuse('该报价单仅录入员可见')
  const allowed = allowedActions(book, kind, document, hasRight)
  const flag = (open: boolean) => (open && !document.is_recyclebin ? '1' : '0')
  const isClosed = document.order_status === orderStatuses.closed
  const isApproved = document.audit_status === 3
  const returns = book.unrestricted.all(kind, { where: { relation_id: document.id } })
  const returnTotals = book.unrestricted.totals(
    kind,
    { where: { relation_id: document.id, audit_status: [1, 3] } },
    'discount_amount',
    'carriage',
  )
  const source = document.relation_id ? book.unrestricted.find(kind, document.relation_id) : undefined
  /** Converts returns of a document, or the original of a return, as far as the user can open them. */
  const toLinkedDocuments = (records: Document[]) =>
    records
      .filter((record) => canOpen(context, kind, record))
      .map((record) => maskLinkedAmounts(context, { kind, record }, toDocumentReply(side, record)))
  const module = moneyModule(side, document)
  // A company setting can reserve some actions for the creator.
  const canChange = !isReservedForCreator(book, kind, document)
  const canReopen = hasRight(moneyRight(module, 'payment'))
  const otherSide = side === tradeSides.sales ? tradeSides.purchase : tradeSides.sales
  const canMoveGoods =
    hasPendingGoods(book, document) &&
    stockStepRights(context, kind, document, side.stockMoves[op_type]).some(hasRight)
  const product_list = toLineReplies(context, side, document)
  const hasGoodsToReturn = product_list.some(({ quantity, refund_quantity }) => refund_quantity < quantity)
  return {
    ...toDocumentReply(side, document),
    ...createCustomFieldFormatter(book)(document),
    product_list,
    quoted_price_list: document.quoted_price_list,
    ...listLinkedMoney(context, side, document),
    contract_list: listLinkedDeals(context, document, 'contract_id'),
    product_sn_flow: listMovedSerials(book, document),
    // Amounts that earlier returns have taken from discount and carriage. Lines contain the same for quantities.
    refund_discount_amount: formatAmount(returnTotals.discount_amount),
    refund_carriage: formatAmount(returnTotals.carriage),
    // Points that a return will give back, until it is closed.
    ...(side === tradeSides.sales && op_type === 2 && !isClosed && refundablePointsReply(book, document)),
    ...(document.is_member_order === 1 && op_type === 1 && !isClosed && pointsPaymentReply(book, document)),
    refund_list: toLinkedDocuments(returns),
    source_list: toLinkedDocuments(source ? [source] : []),
    ...approvalTrail(book.approval(kind, document.id)),
    action_list: {
      ...allowed,
      // An order that delivers a contract isn't paid itself.
      payment: flag(
        isApproved &&
          !isClosed &&
          !document.contract_id &&
          rightsToSettleDocument(side, document).some(hasRight),
      ),
      revoke: flag(isClosed && !returns.length && canReopen && canChange),
      stock_out: flag(canMoveGoods),
      stock_in: flag(canMoveGoods),
      commission: flag(isClosed && isApproved && side === sales && canSeeProfit(context, module)),
      ...allowedProfitActions(context, module, kind, document),
      // Also for quotations: that is how they become orders.
      copy: flag(hasRight(`${module}.add`)),
      refund: flag(isClosed && hasGoodsToReturn && op_type === 1 && hasRight(`${modules[2]}.add`)),
      convert: flag(op_type === 1 && hasRight(`${otherSide.modules[1]}.add`)),
      remark: flag(canChange && hasRight(`${moduleOf(kind, document)}.edit`)),
      quote: flag(
        side === tradeSides.purchase && op_type === 1 && !isClosed && canChange && hasRight(`${module}.edit`),
      ),
    },
  }
}

const { sales, purchase } = tradeSides
const getDocumentInfo = (
  side: TradeSide,
  document: Document,
  context: Context,
  convertedLinesField: string,
  convertOption?: string,
) => {
  const reply = toDetailReply(side, document, context)
  if (!canSendAmounts(context, { kind: side.kind, record: document })) return hideAllAmounts(reply)
  const targetSide = side === sales ? purchase : sales
  const includesConverted = convertOption === '1' && context.hasRight(`${targetSide.modules[1]}.add`)
  return includesConverted
    ? { ...reply, [convertedLinesField]: convertLines(context, targetSide, reply.product_list) }
    : reply
}

export const StockService = {
  GetSalesInfo: viewAction(sales.kind, 'salesId', (document, context, fields: RequestFields) => ({
    salesInfo: getDocumentInfo(sales, document, context, 'purchase_product_list', fields.purchase),
  })),
  GetPurchaseInfo: viewAction(purchase.kind, 'purchaseId', (document, context, fields: RequestFields) => ({
    purchaseInfo: getDocumentInfo(purchase, document, context, 'sale_product_list', fields.sale),
  })),
} satisfies Actions
