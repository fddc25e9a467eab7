import { type Actions, everybody, needs, saving } from '../../actions'
import { refuse } from '../../books'
import { nameBeside, rewriteReferences } from '../../books/references'
import { product, warehouse } from '../../records/goods/products'
import { openingAt } from '../../records/goods/openings'

export const StockService = {
  GetWarehouseList: everybody(({ productId, status }, { book, may }) => {
    const sees = may('stock_product_list.view') || may('stock_product_list.edit')
    const found = Number(productId) > 0 && sees ? book.find(product, productId) : undefined
    return {
      WarehouseList: book
        .all(warehouse, { where: { status }, order: 'sort_id' })
        .map((each) => ({ ...each, ...(found && { init_stock_count: openingAt(found, each.id) }) })),
    }
  }),
  GetWarehouseInfo: everybody(({ warehouseId }, { book }) => ({
    WarehouseInfo: book.get(warehouse, warehouseId),
  })),

  SaveWarehouse: needs(saving('stock_warehouse', 'warehouseId'), (fields, { book }) => ({
    id: book.save(warehouse, fields, fields.warehouseId).id,
  })),
  DeleteWarehouse: needs('stock_warehouse.delete', ({ warehouseId }, { book }) =>
    book.remove(warehouse, warehouseId),
  ),

  /** Whatever names the one warehouse names the other from then on; its goods lie there. */
  WarehouseMerge: needs('stock_warehouse.edit', ({ warehouse_id, to_warehouse_id }, { book }) => {
    const [from, to] = [book.get(warehouse, warehouse_id), book.get(warehouse, to_warehouse_id)]
    if (from.id === to.id) refuse('合并仓库不能一致')
    // Neither may have become another one since the user has seen it.
    book.patch(warehouse, to.id, {})
    rewriteReferences(book.whole, from.id, (part, key) => {
      part[key] = to.id
      if (nameBeside(key) in part) part[nameBeside(key)] = to.warehouse_name
    })
    book.remove(warehouse, from.id)
  }),
} satisfies Actions
