import { productTypes } from '../../../src/shared/comeTypes'
import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { type Book, type RequestFields, allowedActions, balances, logOperation, refuse } from '../../core'
import { answered, checkAnswers } from '../../records/basics/answers'
import { dropSerials, enterOpeningSerials, isSerialSwitch, namedPieces } from '../../records/goods/serials'
import { pathsOf, withBelow } from '../../records/goods/categoryTree'
import { type Product, product, warehouse } from '../../records/goods/products'
import { asTexts, components, masked, productRows, statusText } from '../../records/goods/shown'
import { countsIn, openingAt } from '../../records/goods/openings'
import { sorts, usualOrder, stockState } from '../../records/goods/productLists'
import { valued } from '../../records/goods/worth'
import { keepMeasures } from './measures'

/** The opening stock that a form gives, warehouse by warehouse; others keep theirs. */
function openings(book: Book, fields: RequestFields, old?: Product) {
  const lying = old && isSerialSwitch(old, fields) ? namedPieces(book, old.id) : undefined
  const given = countsIn(fields).filter(
    (row) => !lying || isNew(book, old!, row, lying(row.warehouse_id).pieces),
  )
  const kept = (old?.opening ?? []).filter(
    ({ warehouse_id }) => !given.some((each) => each.warehouse_id === warehouse_id),
  )
  return [...kept, ...given.filter(({ count }) => count)]
}

/**
 * Whether a form that switches serial numbers on or off gives a warehouse another opening stock. It has emptied its rows:
 * what lies there stays, the numbers typed for it are those of some of its pieces, and a count may tell it once more.
 */
function isNew(
  book: Book,
  old: Product,
  { warehouse_id, count }: { warehouse_id: number; count: number },
  lying: number,
): boolean {
  const opening = openingAt(old, warehouse_id)
  if (!lying && !opening) return true
  if (!old.is_serial_number || [0, lying, opening].includes(count)) return false
  if (lying === opening) return true
  const { warehouse_name } = book.get(warehouse, warehouse_id)
  refuse(`[${old.product_name}]在${warehouse_name}现有库存${lying},要改成别的数量请做库存盘点`)
}

function save(fields: RequestFields, { book }: Context, more: object) {
  const old = Number(fields.productId) > 0 ? book.get(product, fields.productId) : undefined
  // What its parts cost is no price of its own, nor what they have cost when a form was opened that gives it back.
  const isOfParts =
    fields.purchase_price === fields.shown_price ||
    (old && !Number(old.purchase_price) && Number(fields.purchase_price) === valued(book, old).purchase_price)
  const given = {
    ...fields,
    ...(isOfParts && { purchase_price: undefined }),
    opening: openings(book, fields, old),
    assemble_list: undefined, // said by the form for such products alone
    ...more,
  }
  const saved = book.save(product, given, fields.productId)
  checkAnswers(book, product, saved)
  enterOpeningSerials(book, saved, fields, old)
  keepMeasures(book, saved, old)
  return saved
}

export const StockService = {
  GetProductList: actionWithRight('stock_product_list.show', (fields, context) => {
    const { book } = context
    const { is_recycle_bin, product_type = '1', category_id, stock_state, keyword } = fields
    const inBin = is_recycle_bin === '1'
    const { rows, count } = book.list(product, {
      where: {
        is_recycle_bin: inBin ? 1 : 0,
        product_type: inBin ? undefined : sorts[product_type],
        category_id: withBelow(book, category_id),
        stock_count: stockState(stock_state),
      },
      keyword,
      order: inBin ? '-last_modify_time' : usualOrder(context),
      page: fields,
    })
    return { ProductList: productRows(context, rows, { smallest: true }), RecordCount: count }
  }),

  GetProductInfo: viewAction(product, 'productId', (found, context) => {
    const { book, hasRight } = context
    const info = masked(valued(book, found), context)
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
    const lying = balances(book, 'stock', 'party', { item: found.id })
    const warehouses = book
      .all(warehouse, { order: 'sort_id' })
      .filter(({ id, status }) => status === 1 || lying.get(id)?.quantity || openingAt(found, id))
    return {
      ProductInfo: {
        ...asTexts({ ...fields, status, category_id }),
        ...answered(book)({ answers }),
        attach_list,
        category_name: pathsOf(book)(category_id),
        status_cn: statusText(status),
        warehouse_list: warehouses.map(({ id, warehouse_name }) => ({
          id,
          warehouse_name,
          stock_count_init: openingAt(found, id),
          stock_count: lying.get(id)?.quantity ?? 0,
        })),
        assemble_list: components(found, context),
        action_list: allowedActions(book, product, found, hasRight),
      },
    }
  }),

  /** Without a type a new product is goods, and another keeps its own. */
  SaveProduct: actionWithRight(addOrEditRight('stock_product_list', 'productId'), (fields, context) => {
    const { product_type } = fields
    const { id } = save(
      fields,
      context,
      product_type === '5' ? { product_type: productTypes.service } : { product_type: undefined },
    )
    return { id }
  }),

  SaveProductAssemble: actionWithRight(
    addOrEditRight('stock_product_list', 'productId'),
    (fields, context) => {
      const { productId, product_data } = fields
      const saved = save(fields, context, {
        assemble_list: product_data,
        product_type: Number(productId) > 0 ? undefined : productTypes.assembled,
      })
      if (!saved.assemble_list.length) refuse('请添加产品')
      for (const { product_id, product_name, quantity } of saved.assemble_list) {
        if (product_id === saved.id) refuse('组装产品不能包含自身')
        if (!(quantity > 0)) refuse(`[${product_name}]组装数量不能为0`)
      }
      return { id: saved.id }
    },
  ),

  UpdateProductStatus: actionWithRight('stock_product_list.edit', ({ productId, status }, { book }) => {
    const { product_name } = book.patchAsUser(product, productId, { status: status === '2' ? 2 : 1 })
    logOperation(book, status === '2' ? '下架产品' : '上架产品', product_name)
  }),

  DeleteProduct: actionWithRight('stock_product_list.delete', ({ productId }, { book }) => {
    const { product_name } = book.patchAsUser(product, productId, { is_recycle_bin: 1 })
    logOperation(book, '删除产品', product_name)
  }),
  RecoveryProduct: actionWithRight('stock_product_list.delete', ({ productId }, { book }) => {
    const { product_name } = book.patchAsUser(product, productId, { is_recycle_bin: 0 })
    logOperation(book, '恢复产品', product_name)
  }),
  DeleteProductEntirely: actionWithRight('stock_product_list.delete', ({ productId }, { book }) => {
    const { id, is_recycle_bin } = book.get(product, productId)
    if (!is_recycle_bin) refuse('请先将产品移到回收站')
    dropSerials(book, id)
    book.remove(product, id)
  }),
} satisfies Actions
