import type { Book, Dataset } from '../../core'
import { defaultCategory } from './categoryTree'
import { unit, warehouse } from './products'

/** Units that a shop needs, and whether they come in parts. */
const units = { 个: 0, 件: 0, 箱: 0, 盒: 0, 包: 0, 袋: 0, 瓶: 0, 套: 0, 次: 0, 公斤: 1, 米: 1, 升: 1 }

/** What a new book begins its trade with. */
export function startTrade(book: Book, lacks: (data: Dataset) => boolean): void {
  if (lacks('warehouse')) book.save(warehouse, { warehouse_name: '默认仓库', sort_id: 1 })
  if (!lacks('product')) return
  Object.entries(units).forEach(([unit_name, allow_decimal], index) =>
    book.save(unit, { unit_name, allow_decimal, sort_order: index + 1 }),
  )
  defaultCategory(book, 'producttype')
  defaultCategory(book, 'servicetype')
}
