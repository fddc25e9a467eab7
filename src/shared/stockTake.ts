import { numFilterSix } from './rounding'

/** A line of a stocktake. */
export interface CountedLine {
  /** Id of the product. */
  product: unknown
  /** Quantity according to the books. */
  book: unknown
  /** Quantity that was counted. */
  actual: unknown
}

const number = (value: unknown) => Number(value) || 0
const sum = (quantities: number[]) => numFilterSix(quantities.reduce((total, each) => total + each, 0))

/**
 * Calculates the differences between counted quantities and the books. `rows` contains the book quantity and the difference
 * of each line, `gain` the sum of all surpluses, `loss` that of all shortages (0 or negative), and `total` both. If a
 * product has several lines, only the first is compared with the books. The others count as a surplus.
 */
export function calculateStockTake(lines: CountedLine[]) {
  const seen = new Set<string>()
  const rows = lines.map(({ product, book, actual }) => {
    const isRepeated = seen.has(String(product))
    seen.add(String(product))
    const expected = isRepeated ? 0 : number(book)
    return { book: expected, difference: numFilterSix(number(actual) - expected) }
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
 * Returns how much of a line's product there was in the books, in the unit of the line. Of several `lines` with the same
 * product, only the first one stores this quantity, so the quantity of the others is calculated from it.
 */
export function bookQuantity(line: Stored, lines: Stored[]) {
  const first = lines.find(({ product_id }) => product_id === line.product_id)!
  if (first === line || !line.ratio) return number(line.quantity)
  return numFilterSix((number(first.quantity) * number(first.ratio)) / number(line.ratio))
}
