import { auditStatuses } from '../../../src/shared/approvals'
import { documentTypes, isReturn, orderStatuses } from '../../../src/shared/documents'
import { type Actions, type Context, canOpen, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  type Shape,
  allowedActions,
  balance,
  moneyRight,
  isReservedForCreator,
  moduleOf,
  omit,
  round,
  approvalTrail,
  formatAmount,
} from '../../core'
import { omitUnavailableReferences } from '../../core/references'
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { findProductUnit } from '../../records/goods/goodsLines'
import { getProduct } from '../../records/goods/products'
import { availableStock, isKeptInStock } from '../../records/goods/stockLedger'
import { priceVisibility, unitPrices } from '../../records/goods/productReply'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import {
  exchangeableQuantities,
  movesBySerialNumber,
  listMovedSerials,
  movedQuantities,
  stockStepRights,
  remainingQuantities,
  stockStepSigns,
} from '../../records/goods/stockSteps'
import {
  listLinkedDeals,
  maskLinkedAmounts,
  canSendAmounts,
  requireVisibleQuotation,
} from '../../records/deals/dealLinks'
import { calculateCostsAndCommissions } from '../../records/deals/lineCosts'
import { allowedProfitActions, canSeeProfit, toCostFields } from '../../records/deals/profit'
import { returnableGoodsLookup } from '../../records/deals/returnRounding'
import { listDealMoney } from '../../records/deals/dealMoney'
import { hasPendingGoods, toDocumentReply, hideAllAmounts } from '../../records/deals/documentReply'
import { refundableCardPayment } from '../../records/members/balanceAndPoints'
import { type Document, type DocumentLine } from '../../records/deals/documents'
import { linePrice } from '../../records/goods/lineAmounts'
import {
  type TradeSide,
  moneyModule,
  parseDocumentType,
  rightsToSettleDocument,
  tradeSides,
} from '../../records/deals/tradeSides'

// Detail replies for sales and purchases.

/**
 * Converts the lines of a document for the detail reply, with stock, returned quantity and what a stock step still has to
 * move.
 */
function toLineReplies(context: Context, { name, stockMoves }: TradeSide, document: Document) {
  const { book } = context
  const { id, warehouse_id, product_list } = document
  // Until a sale is closed, it shows the costs and commissions that it would get now.
  const lines = name === 'sales' ? calculateCostsAndCommissions(book, document) : product_list
  const canSeeCost = priceVisibility(context).purchase
  const stepType = stockMoves[parseDocumentType(document)]
  const shipsGoods = stockStepSigns[stepType] < 0
  const remainingByLine = remainingQuantities(book, document, stepType)
  const findReturnableGoods = returnableGoodsLookup(book, name, document)
  const exchangeable = exchangeableQuantities(document)
  const { total: movedByLine } = movedQuantities(book, document)
  /** How much of a product a reopened document has shipped before, in base units. It can still contain these goods. */
  const shippedBefore = (productId: number) =>
    document.order_status === orderStatuses.closed
      ? 0
      : product_list
          .filter(({ product_id }) => product_id === productId)
          .reduce((sum, { id }) => sum + (movedByLine.get(id) ?? 0), 0)
  const decimalsOf = unitDecimalsLookup(book)
  return lines.map((line) => {
    const lineProduct = getProduct(book, line.product_id)
    const priceWithoutTax = linePrice(name, line)
    const place = { item: line.product_id, party: warehouse_id }
    const quantityInStock = shipsGoods
      ? availableStock(book, place) + shippedBefore(line.product_id)
      : balance(book.withHiddenRecords, 'stock', place).quantity
    // Without the posting of the document itself, only what was returned is left in this ledger, as a negative number.
    const returnedQuantity = -balance(book.withHiddenRecords, `${name}.kept`, { item: line.id, without: id })
      .quantity
    const toLineUnit = (quantityInBaseUnits: number) => round(quantityInBaseUnits / (line.ratio || 1), 6)
    return {
      ...omitInternalFields(name, line),
      ...(name === 'sales' && toCostFields(canSeeCost ? line.cost : 0)),
      tax: formatAmount(line.tax),
      price_include_tax: round(priceWithoutTax * (1 + line.tax_rate / 100), 8),
      amount_include_tax: formatAmount(line.amount),
      refund_quantity: returnedQuantity > 0 ? toLineUnit(returnedQuantity) : 0,
      // Cents that a return of all remaining goods adds to its amount. The lines of a return contain their own.
      ...(!isReturn(document) && findReturnableGoods(line).difference),
      stock_count: isKeptInStock(line.product_type) ? toLineUnit(quantityInStock) : 0,
      allow_decimal: decimalsOf(line.unit, lineProduct.unit),
      is_serial_number: movesBySerialNumber(book, document, line, stepType) ? 1 : 0,
      balance: remainingByLine.get(line.id) ?? 0, // still to be received or shipped
      exchangeable: exchangeable.get(line.id) ?? 0, // pieces with serial numbers that can be sent back in addition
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
    'cost_share',
    'commission_mode',
  )
  return name === 'sales' ? { ...rest, sale_price } : { ...rest, purchase_price }
}

function refundableCardPaymentReply(book: Book, document: Document) {
  const { balance, points, worth } = refundableCardPayment(book, document)
  return {
    refund_balance: formatAmount(balance),
    refund_integral: points,
    refund_integral_money: formatAmount(worth),
  }
}

/** Converts lines for a document of the other side, with that side's prices. */
function convertLines({ book }: Context, targetSide: TradeSide, lines: ReturnType<typeof toLineReplies>) {
  const { priceField, taxRateField } = targetSide
  return lines.map(({ product_id, unit, ratio, ...line }) => {
    const lineProduct = getProduct(book, product_id)
    const unitIndex = findProductUnit(lineProduct, unit)?.unitIndex ?? 0
    const pricesOfUnit = unitPrices(lineProduct, unitIndex, ratio)
    const { id, product_name, spec, quantity, stock_count, allow_decimal, product_type, remark } = line
    return {
      id,
      product_id,
      product_name,
      spec,
      unit,
      [priceField]: Number(pricesOfUnit[priceField]) || 0,
      tax_rate: Number(lineProduct[taxRateField]) || 0,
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
  const { bills, debts } = side
  const bookedDebts = book.getOwned(document, debts.kind).filter(({ is_recyclebin }) => !is_recyclebin)
  return listDealMoney(context, side, book.getOwned(document, bills.kind), bookedDebts).lists
}

function toDetailReply(side: TradeSide, document: Document, context: Context) {
  requireVisibleQuotation(context, document)
  const { book, hasRight } = context
  const { kind, modules } = side
  const op_type = parseDocumentType(document)
  const allowed = allowedActions(book, kind, document, hasRight)
  const flag = (isAllowed: boolean) => (isAllowed && !document.is_recyclebin ? '1' : '0')
  const isClosed = document.order_status === orderStatuses.closed
  const isApproved = document.audit_status === auditStatuses.approved
  const returns = book.withHiddenRecords.all(kind, { where: { relation_id: document.id } })
  const returnTotals = book.withHiddenRecords.totals(
    kind,
    { where: { relation_id: document.id, audit_status: [auditStatuses.pending, auditStatuses.approved] } },
    'discount_amount',
    'carriage',
  )
  const originalDocument = document.relation_id
    ? book.withHiddenRecords.find(kind, document.relation_id)
    : undefined
  /** Converts returns of a document, or the original of a return, as far as the user can open them. */
  const toLinkedDocuments = (records: Document[]) =>
    records
      .filter((record) => canOpen(context, kind, record))
      .map((record) => maskLinkedAmounts(context, { kind, record }, toDocumentReply(side, record)))
  const isSalesReturn = side === tradeSides.sales && op_type === documentTypes.return
  const module = moneyModule(side, document)
  // A company setting can reserve some actions for the creator.
  const canChange = !isReservedForCreator(book, kind, document)
  const canReopen = hasRight(moneyRight(module, 'payment'))
  const otherSide = side === tradeSides.sales ? tradeSides.purchase : tradeSides.sales
  const canExchange =
    isClosed && [...exchangeableQuantities(document).values()].some((quantity) => quantity > 0)
  const canMoveGoods =
    (canExchange || hasPendingGoods(book, document)) &&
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
    // What a return will give back to the member's card, until it is closed.
    ...(isSalesReturn && !isClosed && refundableCardPaymentReply(book, document)),
    refund_list: toLinkedDocuments(returns),
    source_list: toLinkedDocuments(originalDocument ? [originalDocument] : []),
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
      refund: flag(
        isClosed &&
          hasGoodsToReturn &&
          op_type === documentTypes.order &&
          hasRight(`${modules[documentTypes.return]}.add`),
      ),
      convert: flag(
        op_type === documentTypes.order && hasRight(`${otherSide.modules[documentTypes.order]}.add`),
      ),
      remark: flag(canChange && hasRight(`${moduleOf(kind, document)}.edit`)),
      quote: flag(
        side === tradeSides.purchase &&
          op_type === documentTypes.order &&
          !isClosed &&
          canChange &&
          hasRight(`${module}.edit`),
      ),
    },
  }
}

/**
 * Returns the fields that are emptied if the user couldn't choose their values any more. That only concerns forms for a new
 * document that start with the detail reply: for a copy (`copy` is '1') or a return (`refund` is '1').
 */
function fieldsToChooseAgain({ kind }: TradeSide, { copy, refund }: RequestFields): Shape {
  if (copy === '1') return kind.shape
  if (refund !== '1') return {}
  // A return reverses the figures of its order. So it keeps the customer, the project and the employee, even if he has left.
  const { warehouse_id, channel_source_id } = kind.shape
  return { warehouse_id, channel_source_id }
}

const { sales, purchase } = tradeSides
/**
 * Returns the detail reply of a document. If `convertOption` is '1', the field `convertedLinesField` contains its lines for a
 * document of the other side: to buy what was sold, or to sell what was bought.
 */
const getDocumentInfo = (
  side: TradeSide,
  document: Document,
  context: Context,
  fields: RequestFields,
  convertedLinesField: string,
  convertOption?: string,
) => {
  const reply = omitUnavailableReferences(
    context.book,
    fieldsToChooseAgain(side, fields),
    toDetailReply(side, document, context),
  )
  if (!canSendAmounts(context, { kind: side.kind, record: document })) return hideAllAmounts(reply)
  const targetSide = side === sales ? purchase : sales
  const includesConvertedLines =
    convertOption === '1' && context.hasRight(`${targetSide.modules[documentTypes.order]}.add`)
  return includesConvertedLines
    ? { ...reply, [convertedLinesField]: convertLines(context, targetSide, reply.product_list) }
    : reply
}

export const StockService = {
  GetSalesInfo: viewAction(sales.kind, 'salesId', (document, context, fields: RequestFields) => ({
    salesInfo: getDocumentInfo(sales, document, context, fields, 'purchase_product_list', fields.purchase),
  })),
  GetPurchaseInfo: viewAction(purchase.kind, 'purchaseId', (document, context, fields: RequestFields) => ({
    purchaseInfo: getDocumentInfo(purchase, document, context, fields, 'sale_product_list', fields.sale),
  })),
} satisfies Actions
