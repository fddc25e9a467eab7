import { comeTypes } from '../../../src/shared/comeTypes'
import { type Actions, type Context, signedInAction } from '../../actions'
import { type Book, type RequestFields, balance, compactText, round } from '../../core'
import { counterparty } from '../../records/masterData/counterparties'
import { categorySubtreeIds } from '../../records/goods/productCategories'
import { product } from '../../records/goods/products'
import { productTypesByFilter, stockStateFilter, productListOrder } from '../../records/goods/productLists'
import { numbersToTexts, priceVisibility, toProductRows } from '../../records/goods/productReply'
import { calculateCostPrice, findLastPrices } from '../../records/deals/productPrices'

/** Titles of documents that take goods out of stock. The picker sends them as `op_type_name`. */
const shippingTitles = Object.values(comeTypes)
  .filter(({ isLimitedByStock }) => isLimitedByStock)
  .map(({ title }) => title)

/** Titles of documents that may also contain products withdrawn from sale. */
const existingGoodsTitles = ([1, 2, 4, 6, 9] as const).map((code) => comeTypes[code].title as string)

/** Lists products for a goods picker, with the stock in the warehouse of the document. */
function listProductsToSelect(
  fields: RequestFields,
  context: Context,
  where: object,
  order = productListOrder(context) as string,
) {
  const { book } = context
  const { rows, count } = book.list(product, {
    where: {
      status: existingGoodsTitles.includes(fields.op_type_name ?? '') ? undefined : 1,
      is_recycle_bin: 0,
      ...where,
    },
    ledgerParty: Number(fields.warehouse_id) || undefined,
    keyword: fields.keyword,
    order: order as 'id',
    page: fields,
  })
  const withPrices = fields.op_type === '6' ? withCostPrices : withLastSalePrices
  return { ProductList: withPrices(fields, context, toProductRows(context, rows)), RecordCount: count }
}

type Rows = ReturnType<typeof toProductRows>

/**
 * Replaces the purchase prices by cost prices, for goods that leave the stock without being sold. The company's settings
 * decide how these are calculated.
 */
function withCostPrices(_: RequestFields, context: Context, rows: Rows): Rows {
  if (!priceVisibility(context).purchase) return rows
  const { book, settings } = context
  return rows.map((row) => {
    const cost = calculateCostPrice(book, row.id, settings.outbound_order_cost_type)
    const withCostPrice = <Unit extends { ratio: string }>(unit: Unit) => ({
      ...unit,
      ...numbersToTexts({ purchase_price: round(cost * Number(unit.ratio), 8) }),
    })
    const unit_list = row.unit_list.map(withCostPrice)
    const { purchase_price } = unit_list.find(({ vice_unit }) => vice_unit === row.unit)!
    return { ...row, purchase_price, unit_list }
  })
}

/**
 * Replaces the sale price of each unit by the last one that the customer has paid, if the company has enabled that. Members
 * get a discount on the normal price instead.
 */
function withLastSalePrices({ payee_id }: RequestFields, { book, settings }: Context, rows: Rows): Rows {
  const payee = settings.sale_get_last_price === 1 && book.unrestricted.find(counterparty, payee_id)
  if (!payee || payee.is_member) return rows
  return rows.map((row) => {
    const lastPrices = findLastPrices(book, 'sales', { payee_id: payee.id, product_id: row.id })
    const withLastPrice = <Priced extends { sale_price: string }>(priced: Priced, unit: string): Priced => ({
      ...priced,
      sale_price: priced.sale_price && String(lastPrices.get(unit) ?? priced.sale_price),
    })
    return {
      ...withLastPrice(row, row.unit),
      unit_list: row.unit_list.map((unitRow) => withLastPrice(unitRow, unitRow.vice_unit)),
    }
  })
}

/** Finds products by a scanned barcode. If none has exactly this code, spaces, dashes and capitals are ignored. */
function findByBarcode(book: Book, code = ''): number[] {
  if (!compactText(code)) return []
  // The keyword search uses the index, so not every product has to be read.
  const similar = book
    .selectFields(product, { keyword: code }, 'id', 'bar_code')
    .filter(({ bar_code }) => compactText(bar_code) === compactText(code))
  const exact = similar.filter(({ bar_code }) => bar_code === code)
  return (exact.length ? exact : similar).map(({ id }) => id)
}

export const StockService = {
  SelectProduct: signedInAction((fields, context) => {
    const { product_type = '1', category_id, stock_state, sort_order, op_type_name = '' } = fields
    // The company can hide products without stock, but only for documents that take goods out of stock.
    const hidesOutOfStock =
      product_type === '1' &&
      context.settings.select_product_show_zero === 2 &&
      shippingTitles.includes(op_type_name)
    const byStock = { 2: 'stock_count', 3: '-stock_count' }[Number(sort_order)]
    return listProductsToSelect(
      fields,
      context,
      {
        product_type: productTypesByFilter[product_type] ?? productTypesByFilter[1],
        category_id: categorySubtreeIds(context.book, category_id),
        stock_count: stockStateFilter(stock_state) ?? (hidesOutOfStock ? { not: 0 } : undefined),
      },
      byStock,
    )
  }),

  SelectProductByBarcode: signedInAction((fields, context) => {
    const id = findByBarcode(context.book, fields.bar_code)
    return id.length ? listProductsToSelect(fields, context, { id }) : { ProductList: [], RecordCount: 0 }
  }),

  UpdateProductStockCount: signedInAction(({ productId, warehouse_id }, { book }) => {
    const party = Number(warehouse_id) || undefined
    const { id } = book.get(product, productId)
    return { stock_count: balance(book, 'stock', { item: id, ...(party && { party }) }).quantity }
  }),
} satisfies Actions
