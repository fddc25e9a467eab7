import { isApproved, isPending } from '../../../src/shared/approvals'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { prorate } from '../../../src/shared/documentTotals'
import { type Book, refuse, round } from '../../core'
import { findProductUnit } from '../goods/goodsLines'
import { unitPrices } from '../goods/productReply'
import { getProduct } from '../goods/products'
import type { Contract, ContractLine } from './contracts'
import { type Document, sales } from './documents'
import { soldCost } from './lineCosts'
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
  if (!isApproved(contract)) refuse('该合同尚未审核通过,不能交付')
  return contract
}

/** Returns the orders that deliver a contract, also tentative ones and those that await approval. */
export const listDeliveries = (book: Book, { kind }: Pick<TradeSide, 'kind'>, { id }: Contract): Document[] =>
  book.all(kind, { where: { contract_id: id, op_type: documentTypes.order }, order: 'id' })
/** Returns whether the goods of a delivery count as delivered. */
export const isDelivered = (delivery: Document) =>
  delivery.order_status === orderStatuses.closed && (isPending(delivery) || isApproved(delivery))

/**
 * Returns the cost of one unit of each line in a sales contract, by the ids of the lines. Delivered goods have the cost of their orders.
 * The others have the stored cost, which is that of the day on which the contract was signed. A cost that a user has entered is valid for
 * the whole line.
 */
export function contractLineCosts(book: Book, contract: Contract): Map<number, number> {
  const deliveredLines = listDeliveries(book.withHiddenRecords, { kind: sales }, contract)
    .filter(isDelivered)
    .flatMap(({ product_list }) => product_list)
  return new Map(
    contract.product_list.map((line) => {
      const { id, cost, cost_said, quantity: agreedQuantity } = line
      if (cost_said) return [id, cost]
      const agreedCost = cost || soldCost(book, contract, line) // older versions didn't store it
      const difference = deliveredLines
        .filter(({ contract_product_id }) => contract_product_id === id)
        .reduce((sum, { cost, quantity }) => sum + (cost - agreedCost) * quantity, 0)
      return [id, round(agreedCost + difference / (agreedQuantity || 1), 8)]
    }),
  )
}

/**
 * Returns the prices for the lines that a contract still has to deliver, if a user has entered the amount of the contract. The
 * lines share what earlier deliveries haven't charged, so that the orders add up to what is paid.
 * - The shares are in proportion to the agreed amounts, or to the usual prices of the goods if the lines have no prices.
 * - `amount`: what earlier deliveries haven't charged, before discount.
 */
export function divideContractAmount(
  book: Book,
  { priceField }: TradeSide,
  amount: number,
  lines: ContractLine[],
): ContractLine[] {
  const agreedAmount = ({ sale_price, tax_rate, quantity }: ContractLine) =>
    sale_price * (1 + tax_rate / 100) * quantity
  const usualAmount = ({ product_id, unit, ratio, quantity }: ContractLine) => {
    const goods = getProduct(book, product_id)
    const unitIndex = findProductUnit(goods, unit)?.unitIndex ?? 0
    return Number(unitPrices(goods, unitIndex, ratio)[priceField]) * quantity
  }
  const shares = prorate(amount, lines.map(lines.some(agreedAmount) ? agreedAmount : usualAmount))
  return lines.map((line, index) => {
    const priceWithTax = shares[index]! / line.quantity
    return { ...line, sale_price: round(priceWithTax / (1 + line.tax_rate / 100), 8) }
  })
}

/**
 * Converts request lines to the lines of an order that delivers goods of a contract.
 * - Leaves out lines with quantity 0.
 * - `contract_product_id` in a request line is the id of the contract line that it delivers. Refuses the request if the
 *   contract has no such line, or another product there.
 * - `storedOrder` is the order before the change. Lines that it already contains don't need `contract_product_id`.
 */
export function toContractDeliveryLines(
  { product_list }: Contract,
  requestLines: Record<string, unknown>[],
  storedOrder?: Document,
) {
  const contractLineIdsByOrderLine = new Map(
    storedOrder?.product_list.map(({ id, contract_product_id }) => [id, contract_product_id]),
  )
  return requestLines
    .filter(({ quantity }) => Number(quantity) !== 0)
    .map((line) => {
      const contractLineId =
        contractLineIdsByOrderLine.get(Number(line.id)) ?? Number(line.contract_product_id)
      const contractLine = product_list.find(({ id }) => id === contractLineId)
      if (contractLine?.product_id !== Number(line.product_id)) refuse('只能交付合同中的产品')
      // The order uses the units of the contract, so that the quantities can be compared.
      const { product_type, spec, unit, ratio, measured } = contractLine
      return { ...line, product_type, spec, unit, ratio, measured, contract_product_id: contractLine.id }
    })
}
