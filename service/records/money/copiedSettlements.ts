import { type CopyContext, balances } from '../../core'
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
  { id: bill, settled_list }: Bill,
  ledger: 'receivable' | 'payable',
  { source, target, earlierCopy }: CopyContext,
) =>
  settled_list.flatMap(({ id: debt }) => {
    const copy = earlierCopy(debt)
    const [openThere] = copy ? balances(target, ledger, 'party', { item: copy }) : []
    if (!openThere) return []
    const [payee_id, { amount: open }] = openThere
    const payments = source.query<{ flow: number; amount: number }>(
      `select flow, -yuan(sum(amount)) as amount from movements
       where book = @book and ledger = @ledger and item = @debt and record = @bill
         and id > (select min(id) from movements where record = @copy) group by flow`,
      { ledger, debt, bill, copy: copy! },
    )
    const settledSince = (of: number) => payments.find(({ flow }) => flow === of)?.amount ?? 0
    const limitTo = (left: number, amount: number) =>
      left < 0 ? Math.min(0, Math.max(left, amount)) : Math.max(0, Math.min(left, amount))
    const money = limitTo(open, settledSince(debtFlows.paid))
    const bad_amount = limitTo(open - money, settledSince(debtFlows.writtenOff))
    return money || bad_amount ? [{ id: debt, payee_id, money, bad_amount }] : []
  })
