import { type RequestFields, quantity, round } from '../../core'
import type { Product } from './products'

/** Returns the opening stock of a product in a warehouse, in base units. */
export const openingQuantity = ({ opening }: Pick<Product, 'opening'>, warehouseId: number) =>
  round(
    // After a merge of warehouses, one warehouse may have several rows.
    opening.reduce((sum, { warehouse_id, count }) => (warehouse_id === warehouseId ? sum + count : sum), 0),
    6,
  )

/**
 * Parses the opening stock of a product from its form. The form sends a field `warehouse_stock_<id>` for each warehouse.
 * Returns the `warehouse_id` and the quantity (`count`) of each field, also if the quantity is 0.
 */
export const parseOpeningStock = (fields: RequestFields) =>
  Object.entries(fields).flatMap(([name, typed = '']) => {
    const [, id] = /^warehouse_stock_(\d+)$/.exec(name) ?? []
    return id ? [{ warehouse_id: Number(id), count: quantity.parse(typed, '数量') }] : []
  })
