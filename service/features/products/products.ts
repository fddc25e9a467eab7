import { productTypes } from '../../../src/shared/comeTypes'
import { productStatuses, warehouseStatuses } from '../../../src/shared/stock'
import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  balancesBy,
  logOperation,
  refuse,
  startCostUpdates,
} from '../../core'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import {
  removeSerialNumbers,
  saveOpeningSerials,
  togglesSerialNumbers,
  stockAndSerialLookup,
} from '../../records/goods/serialNumbers'
import { categoryPathLookup, categorySubtreeIds } from '../../records/goods/productCategories'
import { type Product, findBarcodeOwner, product, warehouse } from '../../records/goods/products'
import {
  numbersToTexts,
  toAssemblyPartRows,
  hidePrices,
  toProductRows,
  productStatusText,
  withPurchasePrice,
} from '../../records/goods/productReply'
import { parseOpeningStock, openingQuantity } from '../../records/goods/openingStock'
import { productTypesByFilter, productListOrder, stockStateFilter } from '../../records/goods/productLists'
import { checkAndRenameUnits } from './unitChanges'

/** Combines the opening stock in a request with the stored one. Warehouses that the request doesn't contain keep theirs. */
function mergeOpeningStock(book: Book, fields: RequestFields, old?: Product) {
  const stockIn = old && togglesSerialNumbers(old, fields) ? stockAndSerialLookup(book, old.id) : undefined
  const newRows = parseOpeningStock(fields).filter(
    (row) => !stockIn || changesOpeningStock(book, old!, row, stockIn(row.warehouse_id).stockQuantity),
  )
  const keptRows = (old?.opening ?? []).filter(
    ({ warehouse_id }) => !newRows.some((row) => row.warehouse_id === warehouse_id),
  )
  return [...keptRows, ...newRows.filter(({ count }) => count)]
}

/**
 * Returns whether a request that switches serial numbers on or off also changes the opening stock of a warehouse. The form
 * empties its rows when the switch changes, so a count of 0 or one that equals the current stock means no change. Any other
 * count is refused, and has to be entered by a stocktake.
 */
function changesOpeningStock(
  book: Book,
  old: Product,
  { warehouse_id, count }: { warehouse_id: number; count: number },
  currentStock: number,
): boolean {
  const opening = openingQuantity(old, warehouse_id)
  const hasNoStock = !currentStock && !opening
  if (hasNoStock) return true
  const isSwitchedOn = !old.is_serial_number // then the request counts the pieces in stock now
  if (isSwitchedOn || [0, currentStock, opening].includes(count)) return false
  // While the stock equals the opening stock, the count corrects both.
  if (currentStock === opening) return true
  const { warehouse_name } = book.get(warehouse, warehouse_id)
  refuse(`[${old.product_name}]在${warehouse_name}现有库存${currentStock},要改成别的数量请做库存盘点`)
}

/** Returns the name and spec of another product that has the same barcode, or '' if there is none. */
function barcodeOwnerName(book: Book, product: Product): string {
  const owner = findBarcodeOwner(book, product)
  return owner ? `${owner.product_name} ${owner.spec}`.trim() : ''
}

/** Refuses a saved product if another one has the same barcode: a scan finds only one of them. */
function requireUniqueBarcode(book: Book, product: Product): void {
  const owner = barcodeOwnerName(book, product)
  if (owner) refuse(`条码不能重复,[${owner}]已使用该条码`)
}

function saveProduct(fields: RequestFields, { book }: Context, extraFields: object) {
  const old = Number(fields.productId) > 0 ? book.get(product, fields.productId) : undefined
  // The form also sends a purchase price that was only calculated from the parts. It isn't stored, else it would no longer
  // follow their prices. `shown_price` is the price with which the form was opened.
  const isUnchanged = fields.purchase_price === fields.shown_price
  const isCostOfParts =
    old &&
    !Number(old.purchase_price) &&
    Number(fields.purchase_price) === withPurchasePrice(book, old).purchase_price
  const newFields = {
    ...fields,
    ...((isUnchanged || isCostOfParts) && { purchase_price: undefined }),
    opening: mergeOpeningStock(book, fields, old),
    assemble_list: undefined, // only `SaveProductAssemble` sets the parts
    ...extraFields,
  }
  const saved = book.save(product, newFields, fields.productId)
  requireUniqueCustomFields(book, product, saved)
  // Older products may share a barcode. They can still be saved.
  if (saved.bar_code !== old?.bar_code) requireUniqueBarcode(book, saved)
  saveOpeningSerials(book, saved, fields, old)
  checkAndRenameUnits(book, saved, old)
  return saved
}

export const StockService = {
  GetProductList: actionWithRight('stock_product_list.show', (fields, context) => {
    const { book } = context
    const {
      is_recycle_bin,
      product_type = String(productTypes.goods),
      category_id,
      stock_state,
      keyword,
    } = fields
    const isInBin = is_recycle_bin === '1'
    const { rows, count } = book.list(product, {
      where: {
        is_recycle_bin: isInBin ? 1 : 0,
        product_type: isInBin ? undefined : productTypesByFilter[product_type],
        category_id: categorySubtreeIds(book, category_id),
        stock_count: stockStateFilter(stock_state),
      },
      keyword,
      order: isInBin ? '-last_modify_time' : productListOrder(context),
      page: fields,
    })
    return { ProductList: toProductRows(context, rows, { useBaseUnit: true }), RecordCount: count }
  }),

  GetProductInfo: viewAction(product, 'productId', (record, context) => {
    const { book, hasRight } = context
    const info = hidePrices(withPurchasePrice(book, record), context)
    // No page needs the first four fields.
    const {
      opening: _,
      name_key: __,
      renamed_units: ___,
      typed_prices: ____,
      answers,
      attach_list,
      status,
      category_id,
      ...fields
    } = info
    const stock = balancesBy(book, 'stock', 'party', { item: record.id })
    // Stopped warehouses are only shown if they have stock.
    const warehouses = book
      .all(warehouse, { order: 'sort_id' })
      .filter(
        ({ id, status }) =>
          status === warehouseStatuses.inUse || stock.get(id)?.quantity || openingQuantity(record, id),
      )
    return {
      ProductInfo: {
        ...numbersToTexts({ ...fields, status, category_id }),
        ...createCustomFieldFormatter(book)({ answers }),
        attach_list,
        category_name: categoryPathLookup(book)(category_id),
        // For a product in the recycle bin: the one that has got its barcode since.
        barcode_owner: record.is_recycle_bin ? barcodeOwnerName(book, record) : '',
        status_cn: productStatusText(status),
        warehouse_list: warehouses.map(({ id, warehouse_name }) => ({
          id,
          warehouse_name,
          stock_count_init: openingQuantity(record, id),
          stock_count: stock.get(id)?.quantity ?? 0,
        })),
        assemble_list: toAssemblyPartRows(record, context),
        action_list: allowedActions(book, product, record, hasRight),
      },
    }
  }),

  /** Without `product_type`, a new product becomes goods, and an existing one keeps its type. */
  SaveProduct: actionWithRight(addOrEditRight('stock_product_list', 'productId'), (fields, context) => {
    const isService = fields.product_type === String(productTypes.service)
    const { id } = saveProduct(fields, context, {
      product_type: isService ? productTypes.service : undefined,
    })
    return { id }
  }),

  SaveProductAssemble: actionWithRight(
    addOrEditRight('stock_product_list', 'productId'),
    (fields, context) => {
      const { productId, product_data } = fields
      const saved = saveProduct(fields, context, {
        assemble_list: product_data,
        product_type: Number(productId) > 0 ? undefined : productTypes.assembled,
      })
      if (!saved.assemble_list.length) refuse('请添加产品')
      for (const { product_id, product_name, quantity } of saved.assemble_list) {
        if (product_id === saved.id) refuse('组装产品不能包含自身')
        if (!(quantity > 0)) refuse(`[${product_name}]组装数量不能为0`)
      }
      // Sets that were sold on earlier days had other parts.
      startCostUpdates(context.book, new Map([[saved.id, context.today]]))
      return { id: saved.id }
    },
  ),

  UpdateProductStatus: actionWithRight('stock_product_list.edit', ({ productId, status }, { book }) => {
    const isWithdrawn = status === String(productStatuses.withdrawn)
    const { product_name } = book.patchAsUser(product, productId, {
      status: isWithdrawn ? productStatuses.withdrawn : productStatuses.onSale,
    })
    logOperation(book, isWithdrawn ? '下架产品' : '上架产品', product_name)
  }),

  DeleteProduct: actionWithRight('stock_product_list.delete', ({ productId }, { book }) => {
    const { product_name } = book.patchAsUser(product, productId, { is_recycle_bin: 1 })
    logOperation(book, '删除产品', product_name)
  }),
  /** If another product has got the barcode meanwhile, the restored one has none any more. */
  RecoveryProduct: actionWithRight('stock_product_list.delete', ({ productId }, { book }) => {
    const deleted = book.get(product, productId)
    const hasLostBarcode = !!findBarcodeOwner(book, deleted)
    book.patchAsUser(product, productId, { is_recycle_bin: 0, ...(hasLostBarcode && { bar_code: '' }) })
    const lostBarcode = hasLostBarcode ? `,清空重复条码${deleted.bar_code}` : ''
    logOperation(book, '恢复产品', `${deleted.product_name}${lostBarcode}`)
  }),
  DeleteProductEntirely: actionWithRight('stock_product_list.delete', ({ productId }, { book }) => {
    const { id, is_recycle_bin } = book.get(product, productId)
    if (!is_recycle_bin) refuse('请先将产品移到回收站')
    removeSerialNumbers(book, id)
    book.remove(product, id)
  }),
} satisfies Actions
