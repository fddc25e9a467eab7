import { stockFlows } from '../../../src/shared/stock'
import { type Book, balance, round } from '../../core'
import type { StockPlace } from './stockLedger'

// A stocktake corrects the stock by the difference between the counted quantity and the one that the books showed to the person
// who counted. Goods that move between the count and its posting don't matter for this difference, but other stocktakes do: if
// two people count the same shelf, both find the same loss.

/** The last movement that a quantity contains is unknown. */
export const unknownMovement = -1

/** Returns the id of the latest movement in the log. */
export const latestMovement = ({ withHiddenRecords: book }: Book): number =>
  book.query<{ id: number | null }>('select max(id) as id from movements')[0]!.id ?? 0

/**
 * Returns the id of the last movement that a quantity in the books contains. The app doesn't send it, so this is the latest
 * moment at which the stock was `quantity`, in base units. `unknownMovement` if it never was.
 */
export function findLastMovement(
  { withHiddenRecords: book }: Book,
  place: StockPlace,
  quantity: number,
): number {
  let stock = balance(book, 'stock', place).quantity
  const isFound = () => round(stock - quantity, 3) === 0
  if (isFound()) return latestMovement(book)
  const latestMovements = book.query<{ id: number; quantity: number }>(
    `select id, units(quantity) as quantity from movements
     where book = @book and ledger = 'stock' and item = @item and party = @party order by id desc limit 1000`,
    { ...place },
  )
  for (const movement of latestMovements) {
    stock -= movement.quantity
    if (isFound()) return movement.id - 1
  }
  return unknownMovement
}

/**
 * Returns by how much other stocktakes have corrected the stock of a product since a movement, in base units. Corrections that
 * were undone since count with the opposite sign. `take` is the id of the stocktake that doesn't count.
 */
export function sumCorrectionsSince(
  { withHiddenRecords: book }: Book,
  place: StockPlace,
  { movement, take }: { movement: number; take: number },
): number {
  if (movement === unknownMovement) return 0
  // Changes of existing postings ('修改') aren't corrections: a warehouse was merged into another one.
  const [sum] = book.query<{ quantity: number }>(
    `select units(total(quantity)) as quantity from movements
     where book = @book and ledger = 'stock' and item = @item and id > @movement and party = @party
       and flow in (${stockFlows.takeGain}, ${stockFlows.takeLoss}) and record <> @take
       and operation in ('新增', '撤销')`,
    { ...place, movement, take },
  )
  return sum!.quantity
}
