import type { Book } from '../../books'
import { unitOf } from '../goods/goodsLines'
import { product } from '../goods/products'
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
  if (name === 'purchase' && op_type === 1 && settings.purchased_sync_price === 1) keepPrices(book, closed)
  return closed
}

/** The latest purchase price of a product becomes its own, unit by unit. */
function keepPrices(book: Book, { product_list }: Document): void {
  for (const { product_id, unit, purchase_price } of product_list) {
    const found = book.whole.get(product, product_id, true)
    const place = unitOf(found, unit)?.place
    if (place === undefined || !purchase_price) continue
    const field = place ? (`vice_unit_purchase_price${place}` as const) : 'purchase_price'
    if (found[field] !== purchase_price) book.patch(product, product_id, { [field]: purchase_price })
  }
}
