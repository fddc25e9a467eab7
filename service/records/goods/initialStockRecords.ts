import type { Book, Dataset } from '../../core'
import { findOrCreateDefaultCategory } from './productCategories'
import { unit, warehouse } from './products'

/** Units of measure in a new book, with 1 if quantities may have decimals. */
const initialUnits = { 个: 0, 件: 0, 箱: 0, 盒: 0, 包: 0, 袋: 0, 瓶: 0, 套: 0, 次: 0, 公斤: 1, 米: 1, 升: 1 }

/**
 * Adds the stock records with which a book starts. `isMissing` is called with each dataset, and returns whether to add its
 * records:
 * - 'warehouse': the default warehouse.
 * - 'product': units of measure and product categories.
 */
export function addInitialStockRecords(book: Book, isMissing: (dataset: Dataset) => boolean): void {
  if (isMissing('warehouse')) book.save(warehouse, { warehouse_name: '默认仓库', sort_id: 1 })
  if (!isMissing('product')) return
  Object.entries(initialUnits).forEach(([unit_name, allow_decimal], index) =>
    book.save(unit, { unit_name, allow_decimal, sort_order: index + 1 }),
  )
  findOrCreateDefaultCategory(book, 'producttype')
  findOrCreateDefaultCategory(book, 'servicetype')
}
