import { type CopyContext, balances } from '../../core'
import { debtFlows } from './debts'

interface Bill {
  id: number
  settled_list: { id: number }[]
}

/**
 * What a copied bill settles in its new book. Debts come there with what is open of them, so that only what was settled
 * after that counts, and no more than is open there. Debts that come along with the bill have lost it already.
 */
export const settledSince = (
  { id: bill, settled_list }: Bill,
  ledger: 'receivable' | 'payable',
  { source: from, target, earlierCopy: before }: CopyContext,
) =>
  settled_list.flatMap(({ id: debt }) => {
    const copy = before(debt)
    const [there] = copy ? balances(target, ledger, 'party', { item: copy }) : []
    if (!there) return []
    const [payee_id, { amount: open }] = there
    const moved = from.query<{ flow: number; amount: number }>(
      `select flow, -yuan(sum(amount)) as amount from movements
       where book = @book and ledger = @ledger and item = @debt and record = @bill
         and id > (select min(id) from movements where record = @copy) group by flow`,
      { ledger, debt, bill, copy: copy! },
    )
    const since = (of: number) => moved.find(({ flow }) => flow === of)?.amount ?? 0
    const upTo = (left: number, amount: number) =>
      left < 0 ? Math.min(0, Math.max(left, amount)) : Math.max(0, Math.min(left, amount))
    const money = upTo(open, since(debtFlows.paid))
    const bad_amount = upTo(open - money, since(debtFlows.writtenOff))
    return money || bad_amount ? [{ id: debt, payee_id, money, bad_amount }] : []
  })
