import { type Book, refuse } from '../../core'
import type { Contract } from './contracts'
import type { Document } from './documents'
import type { TradeSide } from './tradeSides'

// An order may deliver a contract, as a whole or in part. The order moves the goods; the money is booked for the contract.

/**
 * Returns the approved contract for an order that delivers goods of this contract. Returns undefined if `contractId` is
 * empty or 0. Refuses a contract that isn't approved.
 */
export function findContractToDeliver(
  book: Book,
  { contract: { kind } }: TradeSide,
  contractId: unknown,
): Contract | undefined {
  if (!(Number(contractId) > 0)) return
  const contract = book.get(kind, Number(contractId))
  if (contract.audit_status !== 3) refuse('该合同尚未审核通过,不能交付')
  return contract
}

/**
 * Builds the lines of an order that delivers goods of a contract. Leaves out lines with quantity 0. Refuses products that
 * aren't in the contract.
 * - Product type, specification and unit come from the contract, all other fields from `requestLines`.
 * - `storedOrder` is the order before the change. Its lines stay linked to their lines of the contract.
 * - Omit `storedOrder` for a new order.
 */
export function toContractDeliveryLines(
  { product_list }: Contract,
  requestLines: Record<string, unknown>[],
  storedOrder?: Document,
) {
  const contractLineIds = new Map(
    storedOrder?.product_list.map(({ id, contract_product_id }) => [id, contract_product_id]),
  )
  return requestLines
    .filter(({ quantity }) => Number(quantity) !== 0)
    .map((line) => {
      const contractLineId = contractLineIds.get(Number(line.id)) ?? Number(line.contract_product_id)
      const contractLine = product_list.find(({ id }) => id === contractLineId)
      if (contractLine?.product_id !== Number(line.product_id)) refuse('只能交付合同中的产品')
      const { product_type, spec, unit, ratio, measured } = contractLine
      return { ...line, product_type, spec, unit, ratio, measured, contract_product_id: contractLine.id }
    })
}
