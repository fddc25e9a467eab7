import { type Book, refuse } from '../../core'
import type { Contract } from './contracts'
import type { Document } from './documents'
import type { TradeSide } from './sides'

// An order may deliver a contract, whole or in part. Its goods move with its save; its money is the contract's.

/** The contract that an order delivers, if it does: it has to stand. */
export function contractIn(book: Book, { contract: { kind } }: TradeSide, id: unknown): Contract | undefined {
  if (!(Number(id) > 0)) return
  const contract = book.get(kind, Number(id))
  if (contract.audit_status !== 3) refuse('该合同尚未审核通过,不能交付')
  return contract
}

/** The lines of such an order: goods of the contract, measured as they were agreed. What isn't delivered now is left out. */
export function delivering({ product_list }: Contract, lines: Record<string, unknown>[], old?: Document) {
  const stored = new Map(old?.product_list.map(({ id, contract_product_id }) => [id, contract_product_id]))
  return lines
    .filter(({ quantity }) => Number(quantity) !== 0)
    .map((line) => {
      const of = stored.get(Number(line.id)) ?? Number(line.contract_product_id)
      const agreed = product_list.find(({ id }) => id === of)
      if (agreed?.product_id !== Number(line.product_id)) refuse('只能交付合同中的产品')
      const { product_type, spec, unit, ratio, measured } = agreed
      return { ...line, product_type, spec, unit, ratio, measured, contract_product_id: agreed.id }
    })
}
