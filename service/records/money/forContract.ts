import { type Effect, idOf, serverOnly } from '../../core'

// Money of a contract: bills and debts name the contract that they were booked for, and take from what is open of it.

export const forContract = { contract_id: serverOnly(idOf(['salesContract', 'purchaseContract'])) }

interface Booked {
  contract_id: number
  payee_id: number
}

/** It takes that from its save on, also while it awaits approval. */
export const settlesContract = ({ contract_id: item, payee_id: party }: Booked, amount: number): Effect[] =>
  item ? [{ ledger: 'contract.money', item, party, amount: -amount }] : []
