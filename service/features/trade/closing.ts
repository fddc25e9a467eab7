import { isApproved } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import { billRelationTypes } from '../../../src/shared/bills'
import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type RequestFields,
  date as day,
  moneyRight,
  logOperation,
  refuse,
  requireCreator,
  round,
} from '../../core'
import { commission, listManualCommissions } from '../../records/deals/commissions'
import { closeAndMoveGoods } from '../../records/deals/closeDocument'
import { type Document, sales, stockModes } from '../../records/deals/documents'
import { toFormerLines } from '../../records/deals/lineCosts'
import { buildPaymentRecords, parsePayment } from '../../records/deals/payment'
import {
  type TradeSide,
  moneyModule,
  parseDocumentType,
  rightsToSettleDocument,
  tradeSides,
} from '../../records/deals/tradeSides'
import { snapshotPoints } from '../../records/members/balanceAndPoints'
import { deleteCardEntries, parseCardPayment, updateMemberCard } from '../../records/members/cardPayment'
import { keepGoodsOfOpenOrder, putBackGoods } from '../../records/goods/stockSteps'
import { offsetCredits, releaseFromOffsets } from '../../records/money/credits'

// Closes documents, that is, books their money and moves their goods, and reopens them. The document owns all records that
// this creates. When it is reopened, they are deleted. Goods stay out if a stock step moved them, or if they were sold meanwhile.
// Members keep their packages.

/**
 * Closes a sales or purchase document: books its payment and moves its goods. Returns the closed document.
 * - `fields`: the request fields of the payment page, with the document's id.
 * - What isn't paid becomes a debt.
 * - A quotation becomes a sale with the date of its payment, by default today.
 * - The goods don't move yet if the company receives and ships them in separate steps.
 * - Refuses documents that aren't approved, are already closed, or deliver a contract.
 */
export function closeDocument(
  { book }: Pick<Context, 'book'>,
  side: TradeSide,
  fields: RequestFields,
): Document {
  const { kind, bills, debts } = side
  let document = book.get(kind, fields[side.idField])
  const { id, order_no, relation_id, total_amount } = document
  const op_type = parseDocumentType(document)
  if (document.contract_id) refuse('该订单由合同交付,请在合同中处理财务')
  if (document.order_status === orderStatuses.closed) refuse('该订单已成交,不能重复处理')
  if (!isApproved(document)) refuse('该订单尚未审核通过')
  if (document.order_status === orderStatuses.quotation)
    document = book.patch(kind, id, { date: day.parse(fields.date || book.actor.now.slice(0, 10), 'date') })

  const cardPayment = parseCardPayment(book, document, fields)
  const amountWithoutCard = round(total_amount - cardPayment.balance - cardPayment.worth)
  const payment = parsePayment(book, side, document, amountWithoutCard, fields)
  const newRecords = buildPaymentRecords(book, side, document, payment, fields)
  const originalDocument = book.withHiddenRecords.find(kind, relation_id)
  // Money from members is listed with everything that they consume, and so is what they get back.
  const isMemberSale = (originalDocument ?? document).is_member_order
  const newBills = newRecords.bills.map((bill) =>
    isMemberSale && bill.paytype_id > 0 ? { ...bill, relation_type: billRelationTypes.memberPayment } : bill,
  )

  book.replaceOwned(document, bills.kind, newBills)
  const [debt] = book.replaceOwned(document, debts.kind, newRecords.debts)
  if (debt) {
    // What is owed for returned goods first reduces the debt of the original document, or those of its contract.
    offsetCredits(book, debts, debt, originalDocument?.contract_id || originalDocument?.debt_id)
  }
  if (kind === sales) updateMemberCard(book, document, cardPayment, payment)
  closeAndMoveGoods(book, side, book.patch(kind, id, { debt_id: debt?.id ?? 0 }))
  logOperation(book, `${kind.variantTitles![op_type]}成交`, order_no)
  return book.withHiddenRecords.get(kind, id)
}

/**
 * Makes a closed document tentative again and reverses its money. Goods that were shipped or received by a stock step stay where
 * they are, and members keep their packages. Refuses if the document has returns, or if something that it booked has been paid or
 * spent since.
 */
function reopenDocument({ book }: Context, side: TradeSide, fields: RequestFields): void {
  const { kind, bills, debts } = side
  const document = book.get(kind, fields[side.idField])
  requireCreator(book, kind, document)
  if (document.order_status !== orderStatuses.closed) refuse('该订单尚未成交')
  const returns = book.withHiddenRecords.totals(kind, { where: { relation_id: document.id } })
  if (returns.count) refuse('该订单已有退货单,不能变更订单状态')

  // The document keeps what users have entered, for when it is closed again.
  const former_lines = toFormerLines(book, document)
  const former_commissions = listManualCommissions(book, document)
  const former_points = document.is_member_order ? snapshotPoints(book, document) : []

  keepGoodsOfOpenOrder(book, document)
  if (document.stock_mode === stockModes.immediate) putBackGoods(book, document)
  for (const debt of book.getOwned(document, debts.kind)) releaseFromOffsets(book, debt)
  // An empty list deletes the records of this kind that the document owns.
  book.replaceOwned(document, bills.kind, [])
  book.replaceOwned(document, debts.kind, [])
  book.replaceOwned(document, commission, [])
  if (kind === sales) deleteCardEntries(book, document)
  book.patch(kind, document.id, {
    order_status: orderStatuses.tentative,
    debt_id: 0,
    former_lines,
    former_commissions,
    former_points,
  })
  book.patchRaw(kind, document.relation_id, {}) // as when the return was closed
  logOperation(book, `${kind.variantTitles![parseDocumentType(document)]}变更为意向订单`, document.order_no)
}

const rightToReopen =
  (side: TradeSide) =>
  (fields: RequestFields, { book }: Context) =>
    moneyRight(moneyModule(side, book.find(side.kind, fields[side.idField]) ?? fields), 'payment')

const rightsToClose =
  (side: TradeSide) =>
  (fields: RequestFields, { book }: Context) =>
    rightsToSettleDocument(side, book.find(side.kind, fields[side.idField]) ?? fields)

export const StockService = {
  SalesPayment: actionWithRight(
    rightsToClose(tradeSides.sales),
    (fields, context) => void closeDocument(context, tradeSides.sales, fields),
  ),
  PurchasePayment: actionWithRight(
    rightsToClose(tradeSides.purchase),
    (fields, context) => void closeDocument(context, tradeSides.purchase, fields),
  ),
  RevokeSales: actionWithRight(rightToReopen(tradeSides.sales), (fields, context) =>
    reopenDocument(context, tradeSides.sales, fields),
  ),
  RevokePurchase: actionWithRight(rightToReopen(tradeSides.purchase), (fields, context) =>
    reopenDocument(context, tradeSides.purchase, fields),
  ),
} satisfies Actions
