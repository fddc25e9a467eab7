import { type RequestFields, quantity, round } from '../../core'
import type { Product } from './products'

/** What a product had in a warehouse at first. Merged warehouses may leave it in several rows. */
export const openingAt = ({ opening }: Pick<Product, 'opening'>, warehouse: number) =>
  round(
    opening.reduce((sum, { warehouse_id, count }) => (warehouse_id === warehouse ? sum + count : sum), 0),
    6,
  )

/** What a form gives for each warehouse, as `warehouse_stock_` and its id. */
export const countsIn = (fields: RequestFields) =>
  Object.entries(fields).flatMap(([name, typed = '']) => {
    const [, id] = /^warehouse_stock_(\d+)$/.exec(name) ?? []
    return id ? [{ warehouse_id: Number(id), count: quantity.parse(typed, '数量') }] : []
  })
