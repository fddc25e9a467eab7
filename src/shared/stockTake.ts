import { roundTo6Digits } from './rounding'

/** A line of a stocktake. */
export interface CountedLine {
  /** Id of the product. */
  product: unknown
  /** Quantity according to the books. */
  book: unknown
  /** Quantity that was counted. */
  actual: unknown
}

const toNumber = (value: unknown) => Number(value) || 0
const sum = (quantities: number[]) => roundTo6Digits(quantities.reduce((total, each) => total + each, 0))

/**
 * Compares counted quantities with the quantities in the books. All results are quantities.
 * - `rows`: an object `{ book, difference }` for each line. `difference` is the counted quantity minus `book`.
 * - `gain`: sum of all surpluses
 * - `loss`: sum of all shortages, 0 or negative
 * - `total`: `gain` plus `loss`
 * If a product has several lines, `book` is 0 in all but the first.
 */
export function calculateStockTake(lines: CountedLine[]) {
  const seenProductIds = new Set<string>()
  const rows = lines.map(({ product: productId, book, actual: countedQuantity }) => {
    // The first line of a product already contains its whole quantity in the books.
    const isFurtherLine = seenProductIds.has(String(productId))
    seenProductIds.add(String(productId))
    const expectedQuantity = isFurtherLine ? 0 : toNumber(book)
    const difference = roundTo6Digits(toNumber(countedQuantity) - expectedQuantity)
    return { book: expectedQuantity, difference }
  })
  const differences = rows.map(({ difference }) => difference)
  return {
    rows,
    gain: sum(differences.filter((each) => each > 0)),
    loss: sum(differences.filter((each) => each < 0)),
    total: sum(differences),
  }
}

type Stored = Record<string, unknown>

/**
 * Returns the product's book quantity for a line of a stored stocktake, in the unit of the line. Pass all `lines` of the
 * stocktake, because only the first line of a product contains the quantity.
 */
export function bookQuantity(line: Stored, lines: Stored[]) {
  const firstLine = lines.find(({ product_id }) => product_id === line.product_id)!
  if (firstLine === line || !line.ratio) return toNumber(line.quantity)
  const quantityInSmallestUnit = toNumber(firstLine.quantity) * toNumber(firstLine.ratio)
  return roundTo6Digits(quantityInSmallestUnit / toNumber(line.ratio))
}
