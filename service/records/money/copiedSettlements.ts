import { type CopyContext, balancesBy } from '../../core'
import { debtFlows } from './debts'

interface Bill {
  id: number
  settled_list: { id: number }[]
}

/**
 * Returns the `settled_list` for the copy of a bill in another book. A debt is included only if it was copied earlier, and
 * if the bill has settled a part of the debt since.
 * - `id`: the original debt. `copyRecord` replaces this id with the id of the copied debt.
 * - `payee_id`: the counterparty of the copied debt.
 * - `money`: what the bill has paid since the debt was copied.
 * - `bad_amount`: what the bill has written off since the debt was copied.
 *
 * `money` and `bad_amount` together are never above the open amount of the copied debt.
 */
export const copySettledDebts = (
  { id: billId, settled_list }: Bill,
  ledger: 'receivable' | 'payable',
  { source, target, earlierCopy }: CopyContext,
) =>
  settled_list.flatMap(({ id: debtId }) => {
    const copiedDebtId = earlierCopy(debtId)
    const [copiedDebtBalance] = copiedDebtId
      ? balancesBy(target, ledger, 'party', { item: copiedDebtId })
      : []
    if (!copiedDebtBalance) return []
    const [payee_id, { amount: openAmount }] = copiedDebtBalance
    const settlementsSinceCopy = source.query<{ flow: number; amount: number }>(
      `select flow, -yuan(sum(amount)) as amount from movements
       where book = @book and ledger = @ledger and item = @debt and record = @bill
         and id > (select min(id) from movements where record = @copy) group by flow`,
      { ledger, debt: debtId, bill: billId, copy: copiedDebtId! },
    )
    const settledSinceCopy = (debtFlow: number) =>
      settlementsSinceCopy.find(({ flow }) => flow === debtFlow)?.amount ?? 0
    const money = limitTo(openAmount, settledSinceCopy(debtFlows.paid))
    const bad_amount = limitTo(openAmount - money, settledSinceCopy(debtFlows.writtenOff))
    return money || bad_amount ? [{ id: debtId, payee_id, money, bad_amount }] : []
  })

/** Returns `amount`, but no more than `openAmount`, and 0 if it has the opposite sign. Both are below 0 for a credit. */
const limitTo = (openAmount: number, amount: number) =>
  openAmount < 0 ? Math.min(0, Math.max(openAmount, amount)) : Math.max(0, Math.min(openAmount, amount))
