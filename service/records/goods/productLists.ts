import { productTypes, assembledProductTypes } from '../../../src/shared/comeTypes'
import { productSortFields, sortDirections } from '../../../src/shared/settings'
import { stockStates } from '../../../src/shared/stock'
import type { Context } from '../../actions'
import { sortNumberOrder } from '../../core'

/**
 * Product types that a list shows, by the `product_type` of the request. Assembled products are listed together with
 * goods.
 */
export const productTypesByFilter: Record<string, number[]> = {
  [productTypes.goods]: [productTypes.goods, ...assembledProductTypes],
  [productTypes.assembled]: [...assembledProductTypes],
  [productTypes.package]: [productTypes.package],
  [productTypes.service]: [productTypes.service],
}

/** Returns the company's sort order for lists of products. Pass the result to `book.list` as `order`. */
export const productListOrder = ({ settings }: Context) => {
  const isDescending = settings.product_sort_type === sortDirections.descending
  if (settings.product_sort_field === productSortFields.number)
    return isDescending ? '-sort_id' : sortNumberOrder
  return isDescending ? '-name_key' : 'name_key'
}

/**
 * Returns the order of a list that is sorted by stock, for the `sort_order` of its request: 2 lowest stock first, 3 highest
 * stock first. Returns undefined for any other code.
 */
export const stockSortOrder = (sort_order: string | undefined) =>
  sort_order === '2' ? 'stock_count' : sort_order === '3' ? '-stock_count' : undefined

/**
 * Converts the `stock_state` of a request into a criterion for `stock_count`. Any other code than those below matches all.
 */
export const stockStateFilter = (state: string | undefined) =>
  state === String(stockStates.inStock)
    ? { not: 0 }
    : state === String(stockStates.outOfStock)
      ? 0
      : undefined
