import { numFilterSix } from './rounding'

/** A line of a stock take: how much of a product the books name, and how much was found. */
export interface Counted {
  product: unknown
  book: unknown
  actual: unknown
}

const number = (value: unknown) => Number(value) || 0
const sum = (of: number[]) => numFilterSix(of.reduce((total, each) => total + each, 0))

/**
 * What each line differs from the books by, and all of them together. A product that stands in several lines is held
 * against the books once, in the first of them: what the others hold was found besides.
 */
export function takeSums(lines: Counted[]) {
  const seen = new Set<string>()
  const rows = lines.map(({ product, book, actual }) => {
    const again = seen.has(String(product))
    seen.add(String(product))
    const counts = again ? 0 : number(book)
    return { book: counts, difference: numFilterSix(number(actual) - counts) }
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
 * What the books said of a stored line's product, in its unit. Of several lines only the first keeps it; the next one needs
 * it when that goes.
 */
export function bookFigure(line: Stored, lines: Stored[]) {
  const first = lines.find(({ product_id }) => product_id === line.product_id)!
  if (first === line || !line.ratio) return number(line.quantity)
  return numFilterSix((number(first.quantity) * number(first.ratio)) / number(line.ratio))
}
