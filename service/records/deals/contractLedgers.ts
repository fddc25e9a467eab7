import { type Effect, notOverSettled, defineLedger } from '../../core'

// What contracts have yet to deliver and to settle. They fill these ledgers while they stand; orders that deliver them, and
// the bills and debts that were booked for them, take from that from their save on. So a contract can't fall below what
// has followed from it, nor go back to a draft.

/** How the ledger of a contract's goods tells what was agreed from what was delivered. */
export const contractFlows = { agreed: 1, delivered: 2 }

/** Item is the contract. Its lines count in units of their own. */
defineLedger('contract.goods')
/** Item is the contract's line. */
defineLedger('contract.lines', ({ now, before }) =>
  now.quantity < 0 && now.quantity < before.quantity ? '交付数量不能大于合同数量' : undefined,
)
/** Item is the contract, party its counterparty: money. */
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

/** What a contract is to bring while it stands. */
export const agreed = (contract: Contract): Effect[] => [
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

/** What an order delivers of a contract. */
export const delivered = ({ contract_id, quantity, product_list }: Delivery): Effect[] => [
  { ledger: 'contract.goods', item: contract_id, quantity: -quantity, flow: contractFlows.delivered },
  ...product_list.map(({ contract_product_id, quantity }) => ({
    ledger: 'contract.lines',
    item: contract_product_id,
    quantity: -quantity,
  })),
]
