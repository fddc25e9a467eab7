import { findAdvanceOperation, consumeOperationCode } from '../../../src/shared/advanceOperations'
import { type Context, canOpen } from '../../actions'
import { round, formatAmount } from '../../core'
import type { Bill } from '../money/bills'
import { toDebtReply } from '../money/debtEntry'
import { type Debt, debtFlows } from '../money/debts'
import type { TradeSide } from './tradeSides'

type Booked = Pick<Bill, 'id' | 'date' | 'detail'>

const row = ({ id, date, detail }: Booked, category_name: string, amount: number) => ({
  id,
  category_name,
  date,
  detail,
  amount: formatAmount(amount),
})

/**
 * Lists the payments and debts of a document or contract for its detail page.
 * - `bookedBills` and `bookedDebts`: the bills and debts that belong to the document or contract. Later payments of these
 *   debts are found and added.
 *
 * The result contains:
 * - `paid`: the total of approved payments in yuan, as a number. Payments that the user can't open are included.
 * - `lists`: the rows by reply field, such as `income_list`. Records that the user can't open are left out.
 */
export function listDealMoney(
  context: Context,
  { bills, debts, advances, replyLists }: TradeSide,
  bookedBills: Bill[],
  bookedDebts: Debt[],
) {
  const { book } = context
  const later = bookedDebts.length
    ? book.unrestricted.query<{ id: number; amount: number }>(
        `select record as id, yuan(total(-effects.amount)) as amount
         from effects join records on records.id = record
         where effects.book = @book and ledger = @ledger and item in (select value from json_each(@debts))
           and flow = ${debtFlows.paid} and kind = @kind and record not in (select value from json_each(@booked))
         group by record`,
        {
          ledger: debts.ledger,
          debts: JSON.stringify(bookedDebts.map(({ id }) => id)),
          booked: JSON.stringify(bookedBills.map(({ id }) => id)),
          kind: bills.kind.name,
        },
      )
    : []
  const paid = [
    ...bookedBills.map((bill) => ({ bill, amount: bill.money })),
    ...later.map(({ id, amount }) => ({ bill: book.unrestricted.get(bills.kind, id), amount })),
  ]
  const visible = paid.filter(({ bill }) =>
    canOpen(context, bills.kind, bill, bill.advance_type ? `${advances.module}.view` : undefined),
  )
  const operation = ({ advance_type }: Bill) =>
    findAdvanceOperation(consumeOperationCode(advances.ledger, advance_type), advances.ledger)!.title
  return {
    /** Approved payments, in yuan. */
    paid: round(
      paid.filter(({ bill }) => bill.audit_status === 3).reduce((sum, { amount }) => sum + amount, 0),
    ),
    lists: {
      [replyLists.bills]: visible
        .filter(({ bill }) => !bill.advance_type)
        .map(({ bill, amount }) => row(bill, bill.category_name, amount)),
      [replyLists.advances]: visible
        .filter(({ bill }) => bill.advance_type)
        .map(({ bill, amount }) => row(bill, operation(bill), amount)),
      [replyLists.debts]: bookedDebts
        .filter((debt) => canOpen(context, debts.kind, debt))
        .map((debt) => toDebtReply(debts, debt, book)),
    } as Record<string, object[]>,
  }
}
