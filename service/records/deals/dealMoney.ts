import { findAdvanceOperation, consumeOperationCode } from '../../../src/shared/advanceOperations'
import { isApproved } from '../../../src/shared/approvals'
import { type Context, canOpen } from '../../actions'
import { round, formatAmount } from '../../core'
import type { Bill } from '../money/bills'
import { toDebtReply } from '../money/debtEntry'
import { type Debt, debtFlows } from '../money/debts'
import type { TradeSide } from './tradeSides'

type Booked = Pick<Bill, 'id' | 'date' | 'detail'>

const toMoneyRow = ({ id, date, detail }: Booked, category_name: string, amount: number) => ({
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
  const laterPayments = bookedDebts.length
    ? book.withHiddenRecords.query<{ id: number; amount: number }>(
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
  const payments = [
    ...bookedBills.map((bill) => ({ bill, amount: bill.money })),
    // A later bill may also pay other debts. Only its part for these debts counts.
    ...laterPayments.map(({ id, amount }) => ({ bill: book.withHiddenRecords.get(bills.kind, id), amount })),
  ]
  const approvedPayments = payments.filter(({ bill }) => isApproved(bill))
  // Bills that are paid from an advance have an `advance_type`.
  const visiblePayments = payments.filter(({ bill }) =>
    canOpen(context, bills.kind, bill, bill.advance_type ? `${advances.module}.view` : undefined),
  )
  const advanceTitle = ({ advance_type }: Bill) =>
    findAdvanceOperation(consumeOperationCode(advances.ledger, advance_type), advances.ledger)!.title
  return {
    /** Approved payments, in yuan. */
    paid: round(approvedPayments.reduce((sum, { amount }) => sum + amount, 0)),
    lists: {
      [replyLists.bills]: visiblePayments
        .filter(({ bill }) => !bill.advance_type)
        .map(({ bill, amount }) => toMoneyRow(bill, bill.category_name, amount)),
      [replyLists.advances]: visiblePayments
        .filter(({ bill }) => bill.advance_type)
        .map(({ bill, amount }) => toMoneyRow(bill, advanceTitle(bill), amount)),
      [replyLists.debts]: bookedDebts
        .filter((debt) => canOpen(context, debts.kind, debt))
        .map((debt) => toDebtReply(debts, debt, book)),
    } as Record<string, object[]>,
  }
}
