import { type Actions, signedInAction, actionWithRight, addOrEditRight } from '../../actions'
import { refuse } from '../../core'
import { nameFieldFor, rewriteReferences } from '../../core/references'
import { product, warehouse } from '../../records/goods/products'
import { openingQuantity } from '../../records/goods/openingStock'

export const StockService = {
  GetWarehouseList: signedInAction(({ productId, status }, { book, hasRight }) => {
    const canSeeProducts = hasRight('stock_product_list.view') || hasRight('stock_product_list.edit')
    const record = Number(productId) > 0 && canSeeProducts ? book.find(product, productId) : undefined
    return {
      WarehouseList: book
        .all(warehouse, { where: { status }, order: 'sort_id' })
        .map((row) => ({ ...row, ...(record && { init_stock_count: openingQuantity(record, row.id) }) })),
    }
  }),
  GetWarehouseInfo: signedInAction(({ warehouseId }, { book }) => ({
    WarehouseInfo: book.get(warehouse, warehouseId),
  })),

  SaveWarehouse: actionWithRight(addOrEditRight('stock_warehouse', 'warehouseId'), (fields, { book }) => ({
    id: book.save(warehouse, fields, fields.warehouseId).id,
  })),
  DeleteWarehouse: actionWithRight('stock_warehouse.delete', ({ warehouseId }, { book }) =>
    book.remove(warehouse, warehouseId),
  ),

  /** Replaces one warehouse by another in all records, which moves its stock, and deletes the first one. */
  WarehouseMerge: actionWithRight('stock_warehouse.edit', ({ warehouse_id, to_warehouse_id }, { book }) => {
    const [from, to] = [book.get(warehouse, warehouse_id), book.get(warehouse, to_warehouse_id)]
    if (from.id === to.id) refuse('合并仓库不能一致')
    // This compares the revision of the target, too, so that the merge is refused if another user has changed it.
    book.patch(warehouse, to.id, {})
    rewriteReferences(book.withHiddenRecords, from.id, (part, key) => {
      part[key] = to.id
      if (nameFieldFor(key) in part) part[nameFieldFor(key)] = to.warehouse_name
    })
    book.remove(warehouse, from.id)
  }),
} satisfies Actions
