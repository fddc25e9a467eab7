import type { Book } from '../../core'
import type { BaseRecord } from '../../core/kind'
import type { DebtSide } from './debts'
import { creditOffset } from './offsets'

// A credit is a debt below 0, such as the refund for returned goods. It is offset against the other debts of the
// counterparty.

interface OffsetOptions {
  /** Id of the debt to settle first, such as that of the sale whose goods were returned, or of a contract with debts. */
  firstId?: number
  /** The document that owns the offset. The offset is approved, takes effect and is deleted together with it. */
  owner?: BaseRecord
}

/**
 * Uses a credit to settle open debts of the same counterparty, and returns the saved offset. A credit is a debt below 0,
 * such as the refund for returned goods. The unused part of the credit stays open.
 * - `firstId`: id of the debt to settle first, or of the contract whose debts come first.
 * - `owner`: a document. The offset is approved and deleted together with this document.
 */
export function offsetCredit(
  book: Book,
  side: DebtSide,
  credit_id: number,
  { firstId = 0, owner }: OffsetOptions = {},
) {
  const { payee_id } = book.withHiddenRecords.get(side.kind, credit_id)
  const fields = {
    cancellation_type: side.bad_type,
    credit_id,
    payee_id,
    is_automatic: 1, // the amounts are calculated when the offset takes effect
    first_id: firstId,
  }
  return owner ? book.replaceSingleOwned(owner, creditOffset, fields)! : book.save(creditOffset, fields)
}
