import { type Effect, notOverSettled, defineLedger } from '../../core'

// Ledgers of what contracts have yet to deliver and to pay. An approved contract adds to them. Orders that deliver it, and
// bills and debts that are booked for it, subtract from them as soon as they are saved. So a contract can't be reduced below
// what was delivered and booked, and its approval can't be revoked after that.

/** Flows of the ledger 'contract.goods'. */
export const contractFlows = { agreed: 1, delivered: 2 }

/** Quantity that a contract has yet to deliver, in the units of its lines. The item is the contract. */
defineLedger('contract.goods')
/** Quantity that a line of a contract has yet to deliver, in the line's unit. The item is the line. */
defineLedger('contract.lines', ({ now, before }) =>
  now.quantity < 0 && now.quantity < before.quantity ? '交付数量不能大于合同数量' : undefined,
)
/** Amount of a contract that isn't booked yet. The item is the contract, the party its counterparty. */
defineLedger(
  'contract.money',
  notOverSettled('合同未执行', (settled) => `该合同已处理财务${settled},请先撤回相关账单`),
)

interface Contract {
  id: number
  payee_id: number
  quantity: number
  total_amount: number
  product_list: { id: number; quantity: number }[]
}

/** Returns the ledger postings of an approved contract: the amount to be paid, and the quantities to be delivered. */
export const contractEffects = (contract: Contract): Effect[] => [
  {
    ledger: 'contract.money',
    item: contract.id,
    party: contract.payee_id,
    amount: contract.total_amount,
  },
  { ledger: 'contract.goods', item: contract.id, quantity: contract.quantity, flow: contractFlows.agreed },
  ...contract.product_list.map(({ id, quantity }) => ({ ledger: 'contract.lines', item: id, quantity })),
]

interface Delivery {
  contract_id: number
  quantity: number
  product_list: { contract_product_id: number; quantity: number }[]
}

/**
 * Returns the ledger postings of an order that delivers goods of a contract. These postings reduce what the contract still
 * has to deliver. Don't call it for an order without a contract.
 */
export const contractDeliveryEffects = ({ contract_id, quantity, product_list }: Delivery): Effect[] => [
  { ledger: 'contract.goods', item: contract_id, quantity: -quantity, flow: contractFlows.delivered },
  ...product_list.map(({ contract_product_id, quantity }) => ({
    ledger: 'contract.lines',
    item: contract_product_id,
    quantity: -quantity,
  })),
]
