import type { Book } from '../../core'
import type { Document } from './documents'

// What people are told a document would cost, and how its prices have changed since.

type Price = 'sale_price' | 'purchase_price'
type Line = { id: number; product_name: string; remark: string } & Partial<Record<Price, number>>

/** The price changes of a stored document, the latest first, with those of the lines that are being saved. */
export function priceChanges(
  book: Book,
  old: Pick<Document, 'quoted_price_list'> & { product_list: Line[] },
  lines: Record<string, unknown>[],
  price: Price,
): Document['quoted_price_list'] {
  const changed = old.product_list.flatMap(({ id, product_name, remark, [price]: old_price = 0 }) => {
    const new_price = Number(lines.find((line) => Number(line.id) === id)?.[price] ?? old_price)
    return new_price === old_price
      ? []
      : [{ product_name, old_price, new_price, add_time: book.actor.now, remark }]
  })
  return [...changed, ...old.quoted_price_list]
}
