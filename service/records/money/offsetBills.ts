import { type Context, canOpen } from '../../actions'
import { type Book, defineDependents, refuse } from '../../core'
import { type Bill, type BillSide, expenditure, income } from './bills'
import { debtSides } from './debts'
import { getSettlementSide } from './billSettlement'

// An offset of receivables against payables creates an income and an expense bill over the same account. One bill owns the
// other, so that they are approved, revoked and deleted together.

const sharedFields = [
  'date',
  'paytype_id',
  'payee_id',
  'payee_project_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'detail',
] as const

/**
 * Copies the date, the account and other shared fields from the first bill of an offset to the second bill. Refuses if the amount or
 * the counterparty of the first bill was changed, or if it no longer settles debts.
 */
function updateSecondOffsetBill(book: Book, otherKind: BillSide['kind'], bill: Bill): void {
  const [secondBill] = bill.owner_id ? [] : book.getOwned(bill, otherKind)
  if (!secondBill || secondBill.is_recyclebin) return
  if (secondBill.money !== bill.money || secondBill.payee_id !== bill.payee_id)
    refuse('对冲账单不能修改金额和来往单位,请删除后重新对冲')
  if (!bill.settled_list.length) refuse('对冲账单不能取消核销,请删除后重新对冲')
  book.replaceSingleOwned(bill, otherKind, Object.fromEntries(sharedFields.map((name) => [name, bill[name]])))
}
defineDependents(income, (bill, book) => updateSecondOffsetBill(book, expenditure, bill))
defineDependents(expenditure, (bill, book) => updateSecondOffsetBill(book, income, bill))

/**
 * Returns the ids of the records to which the detail page of a bill links:
 * - `income_id`: for an expense bill, the income bill of the same offset.
 * - `expenditure_id`: for an income bill, the expense bill of the same offset.
 * - `bad_id`: the id of the bill itself, if a write-off was entered with it.
 *
 * An id is 0 if there is no such record, or if the user may not open it.
 */
export function linkedRecordIds(context: Context, side: BillSide, { id, owner_id, settled_list }: Bill) {
  const { book, hasRight } = context
  const { module: debtModule } = debtSides[getSettlementSide(side.kind).ledger]
  const hasWriteOff = settled_list.some(({ bad_amount }) => bad_amount)
  const otherBillId = (kind: BillSide['kind']) => {
    // One bill of an offset owns the other.
    const otherBill = owner_id
      ? book.find(kind, owner_id, { includeDeleted: true })
      : book.getOwned({ id }, kind)[0]
    return otherBill && canOpen(context, kind, otherBill) ? otherBill.id : 0
  }
  return {
    income_id: otherBillId(income),
    expenditure_id: otherBillId(expenditure),
    bad_id: hasWriteOff && hasRight(`${debtModule}.view`) ? id : 0,
  }
}
