import { type BaseRecord, type Book, findLinked } from '../../core'
import type { Debt, DebtSide } from './debts'
import { creditOffset } from './offsets'
import { allocateToDebts, findOpenDebts } from './openDebts'

// A credit is a debt below 0, such as the refund for returned goods. It is offset against the other debts of the
// counterparty.

/**
 * Settles a new debt with the credits for returned goods, or the open debts of the counterparty with a new credit, in the order in
 * which a payment does. The unused part of a credit stays open, and so do credits that users have entered themselves.
 * - `newDebt`: the new debt or credit. Credits of the same sub-unit are used first.
 * - `firstId`: id of the debt to settle first, or of the contract whose debts come first.
 */
export function offsetCredits(
  { withHiddenRecords: book }: Book,
  { kind, ledger, bad_type: cancellation_type }: DebtSide,
  newDebt: Debt,
  firstId = 0,
): void {
  const { payee_id } = newDebt
  const openDebts = findOpenDebts(book, ledger, payee_id, 0, newDebt)
  for (const { id: credit_id, open } of openDebts.filter((debt) => debt.open < 0)) {
    const credit = book.get(kind, credit_id)
    // An overpaid order is no credit: the payment may still be corrected.
    if (!credit.owner_id || credit.amount > 0) continue
    const debts = findOpenDebts(book, ledger, payee_id, 0, { ...credit, first_id: firstId })
    const settled_list = allocateToDebts(
      debts.filter(({ id }) => [id, credit_id].includes(newDebt.id)),
      -open,
    )
    if (settled_list.length) book.save(creditOffset, { cancellation_type, credit_id, payee_id, settled_list })
  }
}

/** Removes a debt or credit from its offsets, and returns how many these were. What they have settled is open again. */
export function releaseFromOffsets({ withHiddenRecords: book }: Book, debt: BaseRecord): number {
  const offsets = findLinked(book, debt, 'setOff')
  for (const { record } of offsets) {
    const { id, credit_id, settled_list } = book.get(creditOffset, record.id)
    const rest = credit_id === debt.id ? [] : settled_list.filter((settled) => settled.id !== debt.id)
    book.patch(creditOffset, id, { settled_list: rest })
  }
  return offsets.length
}
