import { type RequestFields, quantity, round } from '../../core'
import type { Product } from './products'

/**
 * Returns the opening stock of a product in a warehouse, in base units. After a merge of warehouses, it may consist of
 * several rows.
 */
export const openingQuantity = ({ opening }: Pick<Product, 'opening'>, warehouse: number) =>
  round(
    opening.reduce((sum, { warehouse_id, count }) => (warehouse_id === warehouse ? sum + count : sum), 0),
    6,
  )

/** Returns the opening stock that a product form sends, as one field `warehouse_stock_<id>` for each warehouse. */
export const parseOpeningStock = (fields: RequestFields) =>
  Object.entries(fields).flatMap(([name, typed = '']) => {
    const [, id] = /^warehouse_stock_(\d+)$/.exec(name) ?? []
    return id ? [{ warehouse_id: Number(id), count: quantity.parse(typed, '数量') }] : []
  })
