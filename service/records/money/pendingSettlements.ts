import { auditStatuses } from '../../../src/shared/approvals'
import { type Book, round } from '../../core'
import { type Bill, billSides } from './bills'
import type { Debt, DebtSide } from './debts'

// Bills that will settle debts once they are approved.

export interface PendingSettlement {
  bill: Bill
  amount: number
}

/** Finds the bills that will settle a debt once they are approved, each with the amount. Also finds hidden bills. */
export function findPendingSettlements(
  { withHiddenRecords: book }: Book,
  { billKind }: DebtSide,
  { id: debtId }: Pick<Debt, 'id'>,
): PendingSettlement[] {
  // The counterparty of a bill can differ from that of the debt.
  const pendingBills = book.query<{ id: number }>(
    `select id from mentions cross join records on id = record
     where named = @debtId and book = @book and kind = @billKind and deleted = 0 and audit_status = ${auditStatuses.pending}`,
    { debtId, billKind },
  )
  return pendingBills
    .map(({ id }) => book.get(billSides[billKind].kind, id))
    .flatMap((bill) =>
      bill.settled_list
        .filter(({ id, money, bad_amount }) => id === debtId && (money || bad_amount))
        .map(({ money, bad_amount }) => ({ bill, amount: round(money + bad_amount) })),
    )
}
