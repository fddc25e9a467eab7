import type { BaseRecord, Book, Values } from '../../core'
import type { goodsLineFields } from '../goods/goodsLines'
import { productPricesSql } from '../goods/priceHistory'
import { defaultPurchasePrice } from '../goods/productReply'
import { product } from '../goods/products'

// Forms fill in the purchase price of a product. These functions distinguish such a price from one that the user has entered.

type GoodsLine = Pick<Values<typeof goodsLineFields>, 'product_id' | 'unit'>

/** Returns the price that the product of a line offers for new lines, in yuan for the line's unit. 0 if it is unknown. */
export const defaultPrice = (book: Book, { product_id, unit }: GoodsLine): number =>
  defaultPurchasePrice(book, book.withHiddenRecords.get(product, product_id, { includeDeleted: true }), unit)
    .price

/**
 * Returns whether the price of an older line, in yuan for its unit, was probably filled in: the product has offered it before
 * the line was last changed, or offers it now. Newer lines contain where their price comes from.
 */
export function wasDefaultPrice(
  book: Book,
  line: GoodsLine & { ratio: number } & Pick<BaseRecord, 'last_modify_time'>,
  price: number,
): boolean {
  const { product_id: id, ratio, last_modify_time } = line
  const matchingPrices = book.withHiddenRecords.query(
    `select 1 from ${productPricesSql('@id')} and shown = 1 and day <= @day
       and abs(price / ratio * @ratio - @price) < 0.000001 limit 1`,
    { id, price, ratio, day: last_modify_time.slice(0, 10) },
  )
  return matchingPrices.length > 0 || price === defaultPrice(book, line)
}

/**
 * Returns whether the product of an older line probably had no price yet when the line was added. Then a price of 0 was filled
 * in, and not entered for free goods.
 */
function hadNoPrice(book: Book, line: GoodsLine & Pick<BaseRecord, 'id'>): boolean {
  // Prices and records get their numbers from one sequence.
  const earlierPrices = book.withHiddenRecords.query(
    `select 1 from ${productPricesSql('@product_id')} and shown = 1 and said < @id limit 1`,
    { id: line.id, product_id: line.product_id },
  )
  return !earlierPrices.length || !defaultPrice(book, line)
}

/** Returns whether the price of an older line with a material was probably filled in, and not entered by a user. */
export const wasFilledIn = (
  book: Book,
  line: Parameters<typeof wasDefaultPrice>[1] & Parameters<typeof hadNoPrice>[1] & { purchase_price: number },
): boolean =>
  line.purchase_price ? wasDefaultPrice(book, line, line.purchase_price) : hadNoPrice(book, line)
