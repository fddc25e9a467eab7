import type { Book } from '../../core'
import { priceMode } from '../goods/prices'
import { namedLater, yetUnnamed } from '../goods/serials'
import { directions, takeStep } from '../goods/steps'
import { enteredCommissions, keepCommissions } from './commission'
import { reckoned } from './reckoning'
import { type Document, dealt, stockModes } from './documents'
import { type TradeSide, opTypeOf } from './sides'

// The second step of a deal: its goods, with their cost. They move at once or wait for the stock step, as the company
// wants it; and with their document, while that awaits approval.

/** Closes a document: what it trades is traded from now on. Gives it as it stands then. */
export function deliver(book: Book, side: TradeSide, document: Document): Document {
  const { settings } = book
  const { kind, name, mode, moves } = side
  const op_type = opTypeOf(document)
  // Goods come back the way they went, and a deal that is made again moves them as it did: whoever has counted the stock
  // since has counted that, too.
  const source = op_type === 2 ? book.unrestricted.find(kind, document.relation_id) : undefined
  const former = source?.stock_mode || document.stock_mode
  const movesNone = former ? former === stockModes.none : settings[mode] === 2
  const closed = book.patch(kind, document.id, {
    order_status: dealt.closed,
    dated: book.actor.now.slice(0, 10),
    stock_mode: movesNone
      ? stockModes.none
      : settings.inventory_in_out === 1
        ? stockModes.waits
        : stockModes.atOnce,
    former_commissions: [],
    former_packages: [],
    price_mode: document.price_mode || priceMode(book),
    ...(name === 'sales' && { product_list: reckoned(book, document, settings.sales_order_cost_type) }),
  })
  const entered = [...enteredCommissions(book, closed), ...document.former_commissions]
  keepCommissions(book, closed, { number: closed.order_no, returned: op_type === 2 }, entered)
  if (closed.stock_mode === stockModes.atOnce) {
    // What had no serial numbers when it moved before has none now, either, unless somebody has given it one meanwhile.
    const unnamed = new Map<number, number>()
    for (const { product_id, moved } of document.former_lines)
      unnamed.set(product_id, (unnamed.get(product_id) ?? 0) + moved)
    if (directions[moves[op_type]] < 0)
      for (const [product_id, moved] of unnamed) {
        const { nameable } = document.former_lines.find((line) => line.product_id === product_id)!
        const since = nameable < 0 ? 0 : namedLater(book, product_id) - nameable
        // Other pieces may have come and got theirs, too.
        if (since > 0)
          unnamed.set(product_id, Math.max(moved - since, Math.min(moved, yetUnnamed(book, product_id))))
      }
    takeStep(book, moves[op_type], closed, {}, unnamed)
  }
  return closed
}
