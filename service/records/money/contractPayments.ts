import { type Effect, idOf, serverOnly } from '../../core'

// Bills and debts can belong to a contract. They reduce its open amount.

export const contractFields = { contract_id: serverOnly(idOf(['salesContract', 'purchaseContract'])) }

interface ContractPayment {
  contract_id: number
  payee_id: number
}

/**
 * Builds the posting that reduces the open amount of the contract. It is made when the bill or debt is entered, also while
 * it awaits approval. None if the record belongs to no contract.
 */
export const contractPaymentEffects = (
  { contract_id: item, payee_id: party }: ContractPayment,
  amount: number,
): Effect[] => (item ? [{ ledger: 'contract.money', item, party, amount: -amount }] : [])
