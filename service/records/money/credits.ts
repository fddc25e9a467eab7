import type { Book } from '../../core'
import type { BaseRecord } from '../../core/kind'
import type { DebtSide } from './debts'
import { creditOffset } from './offsets'

// A credit is a debt below 0, such as the refund for returned goods. It is offset against the other debts of the
// counterparty.

interface OffsetOptions {
  /** Id of the debt to offset first, such as that of the sale whose goods were returned. */
  first?: number
  /** The document that owns the offset. The offset is approved, takes effect and is deleted together with it. */
  owner?: BaseRecord
}

/**
 * Uses a credit (a debt below 0, such as the refund for returned goods) to settle the open debts of the same counterparty.
 * If the credit is higher than these debts, the rest of it stays open. `first` is the id of the debt to settle first. If a
 * document is given as `owner`, the offset is approved and deleted together with the document. Returns the saved offset.
 */
export function offsetCredit(
  book: Book,
  side: DebtSide,
  credit_id: number,
  { first = 0, owner }: OffsetOptions = {},
) {
  const { payee_id } = book.unrestricted.get(side.kind, credit_id)
  const fields = {
    cancellation_type: side.bad_type,
    credit_id,
    payee_id,
    is_automatic: 1,
    first_id: first,
  }
  return owner ? book.setSingleOwned(owner, creditOffset, fields)! : book.save(creditOffset, fields)
}
