import { orderStatuses } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, type StoredRecord, kinds, lockCondition, round } from '../../core'
import { costPrice } from '../goods/costPrices'
import { noEnd, productPricesSql } from '../goods/priceHistory'

/** A sale or a sales contract. Contracts have no `order_status`. */
type SoldGoods = StoredRecord<{}> & {
  date: string
  order_status?: number
  product_list: { product_id: number; ratio: number; cost: number; cost_said?: number; cost_later?: number }[]
}

/**
 * Makes the option `updateCosts` of a kind with sold goods. Goods that were sold before their product had any price cost the
 * first one that is entered. Records in locked periods don't change.
 */
export const unknownCostsUpdater =
  (kindName: string) =>
  (productId: number, book: Book): void => {
    if (book.settings.sales_order_cost_type === costTypes.zero) return
    const [{ entries }] = book.withHiddenRecords.query<{ entries: number }>(
      `select count(distinct nullif(said, 0)) as entries from ${productPricesSql('@productId')} and until = '${noEnd}'`,
      { productId },
    ) as [{ entries: number }]
    const isFirstPrice = entries <= 1
    if (!isFirstPrice) return

    const price = costPrice(book, productId)
    const kind = kinds.get(kindName)!
    const sold = book.withHiddenRecords.query<{ id: number }>(
      `select each.id from mentions cross join records each on each.id = record left join records whole on false
       where named = @productId and each.book = @book and each.kind = @kindName and each.deleted = 0
         and not exists (select 1 from records seals where ${lockCondition})`,
      { productId, kindName },
    )
    for (const { id } of sold) {
      const { order_status, product_list } = book.withHiddenRecords.get(kind, id) as SoldGoods
      const isUnknown = ({ product_id, cost, cost_said, cost_later }: SoldGoods['product_list'][number]) =>
        product_id === productId && !cost_said && (!cost || cost_later === 1)
      // An open order gets its costs when it is closed.
      const isOpen = order_status !== undefined && order_status !== orderStatuses.closed
      if (isOpen || !product_list.some(isUnknown)) continue
      const withCost = (line: SoldGoods['product_list'][number]) =>
        isUnknown(line) ? { ...line, cost: round(price * line.ratio, 8), cost_later: 1 } : line
      book.patch(kind, id, { product_list: product_list.map(withCost) })
    }
  }
