import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, moneyRight, logOperation, refuse, requireCreator, round } from '../../core'
import { commission, listManualCommissions } from '../../records/deals/commissions'
import { closeAndMoveGoods } from '../../records/deals/closeDocument'
import { type Document, orderStatuses, sales } from '../../records/deals/documents'
import { toFormerLines } from '../../records/deals/lineCosts'
import { buildPaymentRecords, parsePayment } from '../../records/deals/payment'
import {
  type TradeSide,
  moneyModule,
  parseOpType,
  rightsToSettleDocument,
  tradeSides,
} from '../../records/deals/tradeSides'
import {
  parseCardPayment,
  snapshotCard,
  updateMemberCard,
  deleteCardEntries,
} from '../../records/members/cardPayment'
import { removeStockSteps } from '../../records/goods/stockSteps'
import { expenditure } from '../../records/money/bills'
import { offsetCredit } from '../../records/money/credits'
import { syncPettyCashUse } from '../../records/money/loans'
import { creditOffset } from '../../records/money/offsets'
import { memberConsumptionType } from '../../records/money/billSettlement'

// Closes documents, that is, books their money and moves their goods, and reopens them. The document owns all records that
// this creates, so they are deleted when it is reopened.

/**
 * Closes a sales or purchase document: books its payment and moves its goods. Returns the closed document.
 * - `fields`: the request fields of the payment page, with the document's id.
 * - What isn't paid becomes a debt.
 * - The goods don't move yet if the company receives and ships them in separate steps.
 * - Refuses documents that aren't approved, are already closed, or deliver a contract.
 */
export function closeDocument(
  { book }: Pick<Context, 'book'>,
  side: TradeSide,
  fields: RequestFields,
): Document {
  const { kind, bills, debts } = side
  const document = book.get(kind, fields[side.idField])
  const { id, order_no, relation_id, total_amount } = document
  const op_type = parseOpType(document)
  if (document.contract_id) refuse('该订单由合同交付,请在合同中处理财务')
  if (document.order_status === orderStatuses.closed) refuse('该订单已成交,不能重复处理')
  if (document.audit_status !== 3) refuse('该订单尚未审核通过')

  const card = parseCardPayment(book, document, fields)
  const payment = parsePayment(book, side, document, round(total_amount - card.balance - card.worth), fields)
  const paymentRecords = buildPaymentRecords(book, side, document, payment, fields)
  // Money from members is listed with everything that they consume.
  if (document.is_member_order && op_type === 1)
    for (const bill of paymentRecords.bills)
      if (bill.paytype_id > 0) Object.assign(bill, { relation_type: memberConsumptionType })
  for (const bill of book.setOwned(document, bills.kind, paymentRecords.bills))
    if (bills.kind === expenditure) syncPettyCashUse(book, bill)
  const [debt] = book.setOwned(document, debts.kind, paymentRecords.debts)
  if (debt && op_type === 2) {
    const source = relation_id ? book.unrestricted.find(kind, relation_id) : undefined
    offsetCredit(book, debts, debt.id, { firstDebtId: source?.debt_id, owner: document })
  }
  if (kind === sales) updateMemberCard(book, document, card, payment)
  closeAndMoveGoods(book, side, book.patch(kind, id, { debt_id: debt?.id ?? 0 }))
  logOperation(book, `${kind.variantTitles![op_type]}成交`, order_no)
  return book.unrestricted.get(kind, id)
}

/**
 * Makes a closed document tentative again and reverses its money and goods. Refuses if the document has returns, or if
 * something that it booked has been settled or used since.
 */
function reopenDocument({ book }: Context, side: TradeSide, fields: RequestFields): void {
  const { kind, bills, debts, advances } = side
  const document = book.get(kind, fields[side.idField])
  requireCreator(book, kind, document)
  if (document.order_status !== orderStatuses.closed) refuse('该订单尚未成交')
  if (book.unrestricted.totals(kind, { where: { relation_id: document.id } }).count)
    refuse('该订单已有退货单,不能变更订单状态')
  const former_lines = toFormerLines(book, document)
  const former_card = kind === sales && snapshotCard(book, document)
  removeStockSteps(book, document)
  book.setOwned(document, creditOffset, [])
  // Older documents have their advances in separate records.
  book.setOwned(document, advances.kind, [])
  book.setOwned(document, bills.kind, [])
  book.setOwned(document, debts.kind, [])
  const former_commissions = listManualCommissions(book, document)
  book.setOwned(document, commission, [])
  if (kind === sales) deleteCardEntries(book, document)
  book.patch(kind, document.id, {
    order_status: orderStatuses.tentative,
    debt_id: 0,
    former_lines,
    former_commissions,
    ...former_card,
  })
  logOperation(book, `${kind.variantTitles![parseOpType(document)]}变更为意向订单`, document.order_no)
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
