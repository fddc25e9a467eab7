import type { Book } from '../../books'
import { priceMode } from '../goods/prices'
import { stockModes, takeStep } from '../goods/steps'
import { enteredCommissions, keepCommissions } from './commission'
import { reckoned } from './reckoning'
import { type Document, dealt } from './documents'
import { type TradeSide, opTypeOf } from './sides'

// The second step of a deal: its goods, with their cost. They move at once or wait for the stock step, as the company
// wants it; and with their document, while that awaits approval.

/**
 * Whether goods of a document leave or reach the stock: as the company wants it when the deal is first made. One that was
 * taken back moves what it has moved before; whoever has counted the stock since has counted that, too. Goods that have left
 * the stock come back to it in any case.
 */
function movesStock(book: Book, { kind, mode }: TradeSide, { stock_mode, relation_id }: Document): boolean {
  if (stock_mode) return stock_mode !== stockModes.none
  if (book.settings[mode] !== 2) return true
  const source = book.whole.find(kind, relation_id)
  return !!source?.stock_mode && source.stock_mode !== stockModes.none
}

/** Closes a document: what it trades is traded from now on. Gives it as it stands then. */
export function deliver(book: Book, side: TradeSide, document: Document): Document {
  const { settings } = book
  const { kind, name, moves } = side
  const op_type = opTypeOf(document)
  const closed = book.patch(kind, document.id, {
    order_status: dealt.closed,
    dated: document.dated || book.actor.now.slice(0, 10),
    stock_mode: !movesStock(book, side, document)
      ? stockModes.none
      : settings.inventory_in_out === 1
        ? stockModes.waits
        : stockModes.atOnce,
    former_commissions: [],
    price_mode: document.price_mode || priceMode(book),
    ...(name === 'sales' && { product_list: reckoned(book, document, settings.sales_order_cost_type) }),
  })
  const entered = [...enteredCommissions(book, closed), ...document.former_commissions]
  keepCommissions(book, closed, { number: closed.order_no, returned: op_type === 2 }, entered)
  if (closed.stock_mode === stockModes.atOnce) takeStep(book, moves[op_type], closed)
  return closed
}
