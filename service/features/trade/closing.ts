import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, moneyRight, logOperation, refuse, requireCreator, round } from '../../core'
import { commission, enteredCommissions } from '../../records/deals/commission'
import { deliver } from '../../records/deals/delivery'
import { type Document, dealt, sales } from '../../records/deals/documents'
import { formerLines } from '../../records/deals/reckoning'
import { paymentRecords, paymentOf } from '../../records/deals/payment'
import { type TradeSide, moneyModule, opTypeOf, toSettle, tradeSides } from '../../records/deals/sides'
import { cardPayment, formerCard, settleCard, undoCard } from '../../records/members/settlement'
import { undoSteps } from '../../records/goods/steps'
import { expenditure } from '../../records/money/bills'
import { setOffCredit } from '../../records/money/credits'
import { keepPettyCashUse } from '../../records/money/loans'
import { creditOffset } from '../../records/money/offsets'
import { consumedBill } from '../../records/money/settling'

// The deal of an order: its money and its goods. All that belongs to the order, and goes when the deal is taken back.

/** Makes the deal of a document, as the finance step sends it; gives the document as it stands then. */
export function closeDeal({ book }: Pick<Context, 'book'>, side: TradeSide, fields: RequestFields): Document {
  const { kind, bills, debts } = side
  const document = book.get(kind, fields[side.id])
  const { id, order_no, relation_id, total_amount } = document
  const op_type = opTypeOf(document)
  if (document.contract_id) refuse('该订单由合同交付,请在合同中处理财务')
  if (document.order_status === dealt.closed) refuse('该订单已成交,不能重复处理')
  if (document.audit_status !== 3) refuse('该订单尚未审核通过')

  const card = cardPayment(book, document, fields)
  const payment = paymentOf(book, side, document, round(total_amount - card.balance - card.worth), fields)
  const made = paymentRecords(book, side, document, payment, fields)
  // A member's cash is listed with all that it consumes.
  if (document.is_member_order && op_type === 1)
    for (const bill of made.bills)
      if (bill.paytype_id > 0) Object.assign(bill, { relation_type: consumedBill })
  for (const bill of book.setOwned(document, bills.kind, made.bills))
    if (bills.kind === expenditure) keepPettyCashUse(book, bill)
  const [debt] = book.setOwned(document, debts.kind, made.debts)
  if (debt && op_type === 2) {
    const source = relation_id ? book.unrestricted.find(kind, relation_id) : undefined
    setOffCredit(book, debts, debt.id, { first: source?.debt_id, owner: document })
  }
  if (kind === sales) settleCard(book, document, card, payment)
  deliver(book, side, book.patch(kind, id, { debt_id: debt?.id ?? 0 }))
  logOperation(book, `${kind.variantTitles![op_type]}成交`, order_no)
  return book.unrestricted.get(kind, id)
}

/** Takes the deal back, and all that it has booked. What has been settled or used since has to be taken back before. */
function revoke({ book }: Context, side: TradeSide, fields: RequestFields): void {
  const { kind, bills, debts, advances } = side
  const document = book.get(kind, fields[side.id])
  requireCreator(book, kind, document)
  if (document.order_status !== dealt.closed) refuse('该订单尚未成交')
  if (book.unrestricted.totals(kind, { where: { relation_id: document.id } }).count)
    refuse('该订单已有退货单,不能变更订单状态')
  const former_lines = formerLines(book, document)
  const former_card = kind === sales && formerCard(book, document)
  undoSteps(book, document)
  book.setOwned(document, creditOffset, [])
  // Deals used to have their advances in records of their own.
  book.setOwned(document, advances.kind, [])
  book.setOwned(document, bills.kind, [])
  book.setOwned(document, debts.kind, [])
  const former_commissions = enteredCommissions(book, document)
  book.setOwned(document, commission, [])
  if (kind === sales) undoCard(book, document)
  book.patch(kind, document.id, {
    order_status: dealt.intended,
    debt_id: 0,
    former_lines,
    former_commissions,
    ...former_card,
  })
  logOperation(book, `${kind.variantTitles![opTypeOf(document)]}变更为意向订单`, document.order_no)
}

const revoking =
  (side: TradeSide) =>
  (fields: RequestFields, { book }: Context) =>
    moneyRight(moneyModule(side, book.find(side.kind, fields[side.id]) ?? fields), 'payment')

const settling =
  (side: TradeSide) =>
  (fields: RequestFields, { book }: Context) =>
    toSettle(side, book.find(side.kind, fields[side.id]) ?? fields)

export const StockService = {
  SalesPayment: actionWithRight(
    settling(tradeSides.sales),
    (fields, context) => void closeDeal(context, tradeSides.sales, fields),
  ),
  PurchasePayment: actionWithRight(
    settling(tradeSides.purchase),
    (fields, context) => void closeDeal(context, tradeSides.purchase, fields),
  ),
  RevokeSales: actionWithRight(revoking(tradeSides.sales), (fields, context) =>
    revoke(context, tradeSides.sales, fields),
  ),
  RevokePurchase: actionWithRight(revoking(tradeSides.purchase), (fields, context) =>
    revoke(context, tradeSides.purchase, fields),
  ),
} satisfies Actions
