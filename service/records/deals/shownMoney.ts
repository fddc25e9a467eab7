import { findAdvanceOperation, consumeOperationCode } from '../../../src/shared/advanceOperations'
import { type Context, canOpen } from '../../actions'
import { round, formatAmount } from '../../core'
import type { Bill } from '../money/bills'
import { shownDebt } from '../money/debtEntry'
import { type Debt, debtFlows } from '../money/debts'
import type { TradeSide } from './sides'

type Booked = Pick<Bill, 'id' | 'date' | 'detail'>

const row = ({ id, date, detail }: Booked, category_name: string, amount: number) => ({
  id,
  category_name,
  date,
  detail,
  amount: formatAmount(amount),
})

/**
 * The money that was booked for an order or contract, as its detail lists it: through accounts, or out of advances, with
 * what was paid later for its debts. Of it all only what the user may open has a row.
 */
export function moneyOf(
  context: Context,
  { bills, debts, advances, lists }: TradeSide,
  booked: Bill[],
  owed: Debt[],
) {
  const { book } = context
  const later = owed.length
    ? book.unrestricted.query<{ id: number; amount: number }>(
        `select record as id, yuan(total(-effects.amount)) as amount
         from effects join records on records.id = record
         where effects.book = @book and ledger = @ledger and item in (select value from json_each(@debts))
           and flow = ${debtFlows.paid} and kind = @kind and record not in (select value from json_each(@booked))
         group by record`,
        {
          ledger: debts.ledger,
          debts: JSON.stringify(owed.map(({ id }) => id)),
          booked: JSON.stringify(booked.map(({ id }) => id)),
          kind: bills.kind.name,
        },
      )
    : []
  const paid = [
    ...booked.map((bill) => ({ bill, amount: bill.money })),
    ...later.map(({ id, amount }) => ({ bill: book.unrestricted.get(bills.kind, id), amount })),
  ]
  const seen = paid.filter(({ bill }) =>
    canOpen(context, bills.kind, bill, bill.advance_type ? `${advances.module}.view` : undefined),
  )
  const operation = ({ advance_type }: Bill) =>
    findAdvanceOperation(consumeOperationCode(advances.ledger, advance_type), advances.ledger)!.title
  return {
    /** What has really been paid by now. */
    paid: round(
      paid.filter(({ bill }) => bill.audit_status === 3).reduce((sum, { amount }) => sum + amount, 0),
    ),
    lists: {
      [lists.bills]: seen
        .filter(({ bill }) => !bill.advance_type)
        .map(({ bill, amount }) => row(bill, bill.category_name, amount)),
      [lists.advances]: seen
        .filter(({ bill }) => bill.advance_type)
        .map(({ bill, amount }) => row(bill, operation(bill), amount)),
      [lists.debts]: owed
        .filter((debt) => canOpen(context, debts.kind, debt))
        .map((debt) => shownDebt(debts, debt, book)),
    } as Record<string, object[]>,
  }
}
