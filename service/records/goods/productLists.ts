import type { Context } from '../../actions'

/**
 * Product types that a list shows, by the `product_type` of the request. Assembled products (2, 3) are listed together with
 * goods.
 */
export const productTypesByFilter: Record<string, number[]> = {
  1: [1, 2, 3],
  2: [2, 3],
  4: [4],
  5: [5],
}

/**
 * Returns the company's sort order for lists of products, such as 'sort_id', or '-sort_id' for descending. Pass the result
 * to `book.list` as `order`.
 */
export const productListOrder = ({ settings }: Context) => {
  const field = settings.product_sort_field === 2 ? 'sort_id' : 'name_key'
  return settings.product_sort_type === 2 ? (`-${field}` as const) : field
}

/**
 * Converts the `stock_state` of a request into a criterion for `stock_count`: '2' is in stock, '3' out of stock, any other
 * matches all.
 */
export const stockStateFilter = (state: string | undefined) =>
  state === '2' ? { not: 0 } : state === '3' ? 0 : undefined
