import {
  type Book,
  type Values,
  int,
  idOf,
  kinds,
  serverOnly,
  quantity,
  rate,
  refuse,
  round,
  text,
} from '../../core'
import type { Product } from './products'
import { hasStock } from './stock'

/**
 * What every line of goods in a document is made of. A kind adds fields of its own, and has its lines measured:
 *
 *     { …, product_list: lines({ ...goods, sale_price: price }) },
 *     { derive: ({ product_list }, book) => ({ product_list: measured(book, product_list) }),
 *       effects: ({ warehouse_id, product_list }) => product_list.map((line) => ({
 *         ledger: 'stock', item: line.product_id, party: warehouse_id, quantity: -inStock(line), flow: stockFlows.sale })) }
 */
export const goods = {
  product_id: idOf('product', { hasFixedName: true }),
  product_name: text,
  product_type: serverOnly(int),
  spec: text,
  unit: text,
  quantity,
  /** How many of the product's smallest unit make one of the line's. */
  ratio: serverOnly(rate),
  /** The product and unit that the ratio was found for: a new ratio of the product changes no old line. */
  measured: serverOnly(text),
}
type Goods = Values<typeof goods>

/** The units of a product, the smallest first, each with how many of that it holds. */
export const unitsOf = (product: Product) => [
  { unit: product.unit, ratio: 1, place: 0 as const },
  ...(product.is_multi_unit === 1 ? ([1, 2, 3] as const) : [])
    .filter((place) => product[`vice_unit${place}`])
    .map((place) => ({
      unit: product[`vice_unit${place}`],
      ratio: product[`vice_unit_ratio${place}`],
      place,
    })),
]

/** One of a product's units, also by a name that it had before: older documents know it by that. */
export function unitOf(product: Product, name: string) {
  const units = unitsOf(product)
  const called = (name: string | undefined) => units.find(({ unit }) => unit === name)
  return called(name) ?? called(product.renamed_units.find(({ unit }) => unit === name)?.now)
}

/**
 * Finds what the units of lines are worth, and what their products are, once: a line that was measured keeps that for as
 * long as it names the same. So does one made from another line with its `ratio` and `measured`.
 */
export const measured = <Line extends Goods>(book: Book, lines: Line[]): Line[] =>
  lines.map((line) => {
    const of = `${line.product_id} ${line.unit}`
    if (line.ratio && line.measured === of) return line
    const product = book.unrestricted.get(kinds.get('product')!, line.product_id, true) as Product
    const unit = unitOf(product, line.unit || product.unit)
    if (!unit) refuse(`[${product.product_name}]没有单位"${line.unit}",请重新选择`)
    const { product_type, spec } = product
    return {
      ...line,
      product_type,
      spec: line.spec || spec,
      unit: unit.unit,
      ratio: unit.ratio,
      measured: `${line.product_id} ${unit.unit}`,
    }
  })

/**
 * How much a line holds in the product's smallest unit. 601 pieces are 50.083333 boxes of 12, so the last digits of what
 * several of them hold tell nothing.
 */
export function piecesOf({ quantity, ratio }: Pick<Goods, 'quantity' | 'ratio'>): number {
  const digits = Math.ceil(Math.log10(ratio || 1))
  return round(quantity * ratio, 6 - Math.min(6, Math.max(0, digits)))
}

/** How much of that it moves in stock. */
export const inStock = (line: Pick<Goods, 'product_type' | 'quantity' | 'ratio'>) =>
  hasStock(line.product_type) ? piecesOf(line) : 0
