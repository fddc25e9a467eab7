import type { Book } from '../../core'
import type { BaseRecord } from '../../core/kind'
import type { DebtSide } from './debts'
import { creditOffset } from './offsets'

// A debt below 0, such as what a customer gets back for returned goods, is used up against what else that customer owes.

interface Wanted {
  /** The debt that comes first: that of the sale whose goods came back. */
  first?: number
  /** The document that the credit belongs to: the offset waits, stands and falls with it. */
  owner?: BaseRecord
}

/** Sets a credit off against the open debts of its counterparty, as far as they go; what is left of it stands. */
export function setOffCredit(
  book: Book,
  side: DebtSide,
  credit_id: number,
  { first = 0, owner }: Wanted = {},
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
