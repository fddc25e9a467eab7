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
import { isKeptInStock } from './stockLedger'

/**
 * Fields that every kind of document has in its lines of goods. A kind may add fields of its own, and calls
 * `resolveLineUnits`:
 *
 *     { …, product_list: rowsWithIds({ ...goodsLineFields, sale_price: price }) },
 *     { deriveFields: ({ product_list }, book) => ({ product_list: resolveLineUnits(book, product_list) }),
 *       effects: ({ warehouse_id, product_list }) => product_list.map((line) => ({
 *         ledger: 'stock', item: line.product_id, party: warehouse_id,
 *         quantity: -stockMovementQuantity(line), flow: stockFlows.sale })) }
 */
export const goodsLineFields = {
  product_id: idOf('product', { hasFixedName: true }),
  product_name: text,
  product_type: serverOnly(int),
  spec: text,
  unit: text,
  quantity,
  /** How many base units one of the line's unit holds. */
  ratio: serverOnly(rate),
  /**
   * The product and unit for which `ratio` was looked up. While they stay the same, a new ratio of the product doesn't
   * change the line.
   */
  measured: serverOnly(text),
}
type GoodsLine = Values<typeof goodsLineFields>

/**
 * Returns the units of a product, the base unit first.
 * - `unit`: the name of the unit
 * - `ratio`: the number of base units in this unit
 * - `unitIndex`: 0 for the base unit, 1 to 3 for a unit in the product's fields `vice_unit1` to `vice_unit3`
 */
export const productUnits = (product: Product) => [
  { unit: product.unit, ratio: 1, unitIndex: 0 as const },
  ...(product.is_multi_unit === 1 ? ([1, 2, 3] as const) : [])
    .filter((unitIndex) => product[`vice_unit${unitIndex}`])
    .map((unitIndex) => ({
      unit: product[`vice_unit${unitIndex}`],
      ratio: product[`vice_unit_ratio${unitIndex}`],
      unitIndex,
    })),
]

/** Finds a unit of a product by its current or a previous name. Returns undefined if there is none. */
export function findProductUnit(product: Product, name: string) {
  const units = productUnits(product)
  const findByName = (name: string | undefined) => units.find(({ unit }) => unit === name)
  return findByName(name) ?? findByName(product.renamed_units.find(({ unit }) => unit === name)?.now)
}

/**
 * Returns lines with `unit`, `ratio`, `product_type` and `spec` filled in from their products.
 * - An empty unit becomes the base unit. An unknown unit is refused.
 * - A stored line keeps its ratio until its product or unit is changed.
 */
export const resolveLineUnits = <Line extends GoodsLine>(book: Book, lines: Line[]): Line[] =>
  lines.map((line) => {
    // `measured` contains the product and unit for which the ratio was looked up.
    const isUnchanged = line.measured === `${line.product_id} ${line.unit}`
    if (line.ratio && isUnchanged) return line
    const product = book.withHiddenRecords.get(kinds.get('product')!, line.product_id, {
      includeDeleted: true,
    }) as Product
    const unit = findProductUnit(product, line.unit || product.unit)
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
 * Converts the quantity of a line to the product's base unit. Removes small rounding errors: 50.083333 boxes of 12 pieces
 * are 601 pieces, not 600.999996.
 */
export function quantityInBaseUnit({ quantity, ratio }: Pick<GoodsLine, 'quantity' | 'ratio'>): number {
  // The quantity is exact to 6 decimals. Each digit of the ratio makes one of them inexact.
  const inexactDecimals = Math.ceil(Math.log10(ratio || 1))
  return round(quantity * ratio, 6 - Math.min(6, Math.max(0, inexactDecimals)))
}

/**
 * Returns the quantity by which a line changes the stock, in the product's base unit and without a sign. 0 for services and
 * packages.
 */
export const stockMovementQuantity = (line: Pick<GoodsLine, 'product_type' | 'quantity' | 'ratio'>) =>
  isKeptInStock(line.product_type) ? quantityInBaseUnit(line) : 0
