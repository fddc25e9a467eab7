import type { Context } from '../../actions'
import { type Book, balance, refuse } from '../../core'
import type { AdvanceType } from '../../../src/shared/advanceOperations'
import { billSides } from './bills'
import { type Advance, advance, prepayable, prereceivable } from './advances'
import { inOrderOfApproval } from './halves'

// What advances are used for, besides the operations of their forms.

/** What the two sides call the same things. */
export const advanceSides = {
  prereceivable: {
    kind: prereceivable,
    ledger: 'prereceivable',
    module: 'prereceivable_list',
    id: 'prereceivableId',
    /** The bills that use up such money, and the account that they name then. */
    bills: billSides.income,
    account: -1,
  },
  prepayable: {
    kind: prepayable,
    ledger: 'prepayable',
    module: 'prepayable_list',
    id: 'prepayableId',
    bills: billSides.expenditure,
    account: -2,
  },
} as const
export type AdvanceSide = (typeof advanceSides)[keyof typeof advanceSides]

/** What is left of the money that a counterparty has paid in advance, or has got so. */
export const advanceLeft = (
  book: Book,
  { ledger }: AdvanceSide,
  party: number,
  type: AdvanceType = advance.goods,
) => balance(book, ledger, { item: type, party }).amount

/** What the two records of such an offset name as their operation. */
export const offsetType = 'PreReceivable_HG_PrePayable'

/**
 * Sets money that a counterparty has paid in advance off against money that it has got so: both are less by the amount.
 * One of the two records belongs to the other, which is returned.
 */
export function offsetAdvances(
  context: Context,
  { amount, ...fields }: { amount: number } & Record<string, unknown>,
): Advance {
  if (!(Number(amount) > 0)) refuse('输入金额不能为0')
  const less = { ...fields, add_type: offsetType, advance_type: advance.goods, amount: -amount }
  const { prereceivable, prepayable } = advanceSides
  const [first, second] = inOrderOfApproval<AdvanceSide>(context.book, [prereceivable, prepayable], less)
  const saved = context.book.save(first.kind, less)
  context.book.setOwned(saved, second.kind, [less])
  return saved
}
