import { type Context, canOpen } from '../../actions'
import { type Book, refuse } from '../../core'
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
 * Copies the date, the account and other shared fields from the first bill of an offset to the second bill. Call it after
 * any bill was changed.
 * - Does nothing if `bill` isn't the first bill of an offset.
 * - Refuses if the amount or the counterparty of `bill` was changed.
 */
export function syncOffsetBill(book: Book, { kind }: BillSide, bill: Bill): void {
  const other = kind === income ? expenditure : income
  const [pair] = bill.owner_id ? [] : book.getOwned(bill, other)
  if (!pair || pair.is_recyclebin) return
  if (pair.money !== bill.money || pair.payee_id !== bill.payee_id)
    refuse('对冲账单不能修改金额和来往单位,请删除后重新对冲')
  book.setSingleOwned(bill, other, Object.fromEntries(sharedFields.map((name) => [name, bill[name]])))
}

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
  const { module } = debtSides[getSettlementSide(side.kind).ledger]
  const pair = (kind: BillSide['kind']) => {
    const other = owner_id ? book.find(kind, owner_id, true) : book.getOwned({ id }, kind)[0]
    return other && canOpen(context, kind, other) ? other.id : 0
  }
  return {
    income_id: pair(income),
    expenditure_id: pair(expenditure),
    bad_id: hasRight(`${module}.view`) && settled_list.some(({ bad_amount }) => bad_amount) ? id : 0,
  }
}
