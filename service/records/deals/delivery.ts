import type { Book } from '../../books'
import { takeStep } from '../goods/steps'
import { keepCommissions } from './commission'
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
  const closed = book.patch(kind, document.id, {
    order_status: dealt.closed,
    stock_mode:
      settings[mode] === 2
        ? stockModes.none
        : settings.inventory_in_out === 1
          ? stockModes.waits
          : stockModes.atOnce,
    ...(name === 'sales' && { product_list: reckoned(book, document, settings.sales_order_cost_type) }),
  })
  keepCommissions(book, closed, { number: closed.order_no, returned: op_type === 2 })
  if (closed.stock_mode === stockModes.atOnce) takeStep(book, moves[op_type], closed)
  return closed
}
