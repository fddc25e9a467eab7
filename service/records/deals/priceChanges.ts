import type { Book } from '../../core'
import type { Document } from './documents'

// Changes of the prices in a document or contract after its quotation was sent.

type PriceField = 'sale_price' | 'purchase_price'
type Line = { id: number; product_name: string; remark: string } & Partial<Record<PriceField, number>>

/**
 * Returns all price changes of a document or contract, latest first. Saves nothing.
 * - `stored`: the document or contract before the save, with its earlier price changes.
 * - `newLines`: the lines to be saved. Each stored line is compared with the new line that has the same `id`.
 */
export function collectPriceChanges(
  book: Book,
  stored: Pick<Document, 'quoted_price_list'> & { product_list: Line[] },
  newLines: Record<string, unknown>[],
  priceField: PriceField,
): Document['quoted_price_list'] {
  const newChanges = stored.product_list.flatMap(
    ({ id, product_name, remark, [priceField]: old_price = 0 }) => {
      const newLine = newLines.find((line) => Number(line.id) === id)
      const new_price = Number(newLine?.[priceField] ?? old_price)
      return new_price === old_price
        ? []
        : [{ product_name, old_price, new_price, add_time: book.actor.now, remark }]
    },
  )
  return [...newChanges, ...stored.quoted_price_list]
}
