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
 * Calculates the difference between the counted quantity and the books, for each line and in total. If a product has several
 * lines, the first one is compared with the books. The quantities of the others count as additional.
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
 * Returns the quantity that the books had of a stored line's product, in the unit of the line. Only the first line of a
 * product stores it. The others need it if the first one is deleted.
 */
export function bookQuantity(line: Stored, lines: Stored[]) {
  const first = lines.find(({ product_id }) => product_id === line.product_id)!
  if (first === line || !line.ratio) return number(line.quantity)
  return numFilterSix((number(first.quantity) * number(first.ratio)) / number(line.ratio))
}
