import type { Context } from '../../actions'
import { type Book, type RecordInput, balance, refuse } from '../../core'
import type { AdvanceType } from '../../../src/shared/advanceOperations'
import { pseudoAccountIds } from '../../../src/shared/accounts'
import { billSides } from './bills'
import { type Advance, advanceTypes, prepayable, prereceivable } from './advances'
import { sortOwnerFirst } from './offsetOwner'

/** The differences between advances received from counterparties and advances paid to them. */
export const advanceSides = {
  prereceivable: {
    kind: prereceivable,
    ledger: 'prereceivable',
    module: 'prereceivable_list',
    idField: 'prereceivableId',
    /** The bills that such an advance can pay, and the pseudo account that they then have as `paytype_id`. */
    billSide: billSides.income,
    pseudoAccountId: pseudoAccountIds.advanceReceived,
  },
  prepayable: {
    kind: prepayable,
    ledger: 'prepayable',
    module: 'prepayable_list',
    idField: 'prepayableId',
    billSide: billSides.expenditure,
    pseudoAccountId: pseudoAccountIds.advancePaid,
  },
} as const
export type AdvanceSide = (typeof advanceSides)[keyof typeof advanceSides]
/** Fields of an advance: texts from a request or typed values. */
export type AdvanceFields = RecordInput<AdvanceSide['kind']['shape']>

/** Returns what is left of a counterparty's advance of one type, in yuan. */
export const advanceBalance = (
  book: Book,
  { ledger }: AdvanceSide,
  party: number,
  type: AdvanceType = advanceTypes.goods,
) => balance(book, ledger, { item: type, party }).amount

/** The `add_type` of both records of an offset between advances. */
export const advanceOffsetType = 'PreReceivable_HG_PrePayable'

/**
 * Offsets the advance that a counterparty has paid for goods against the advance that it has received for goods. Both
 * balances decrease by `amount` yuan. Loans and deposits don't change.
 * - `fields`: the other fields of an advance, such as `payee_id` and `date`.
 * - Saves a record for each of the two advances, and returns one of them. The other is approved and deleted together with
 *   the returned record.
 * - Refuses an `amount` of 0 or less.
 */
export function offsetAdvances(
  context: Context,
  { amount, ...fields }: AdvanceFields & { amount: number },
): Advance {
  if (!(Number(amount) > 0)) refuse('输入金额不能为0')
  const deduction = {
    ...fields,
    add_type: advanceOffsetType,
    advance_type: advanceTypes.goods,
    amount: -amount,
  }
  const { prereceivable, prepayable } = advanceSides
  const [first, second] = sortOwnerFirst<AdvanceSide>(context.book, [prereceivable, prepayable], deduction)
  const firstRecord = context.book.save(first.kind, deduction)
  context.book.replaceOwned(firstRecord, second.kind, [deduction])
  return firstRecord
}
