import { comeTypes, productTypes, comeTypeCodes, goodsPurposes } from '../../../src/shared/comeTypes'
import { isSettingOn } from '../../../src/shared/settings'
import { productStatuses } from '../../../src/shared/stock'
import { type Actions, type Context, signedInAction } from '../../actions'
import { type Book, type RequestFields, balance, round } from '../../core'
import { counterparty } from '../../records/masterData/counterparties'
import { categorySubtreeIds } from '../../records/goods/productCategories'
import { findProductsByBarcode, product } from '../../records/goods/products'
import {
  productTypesByFilter,
  stockStateFilter,
  productListOrder,
  stockSortOrder,
} from '../../records/goods/productLists'
import { numbersToTexts, priceVisibility, toProductRows } from '../../records/goods/productReply'
import { availableStock } from '../../records/goods/stockLedger'
import { findLastSalePrices } from '../../records/deals/lastSalePrices'
import { findCostByType } from '../../records/costs/productCosts'

/** Titles of documents that take goods out of stock. The picker sends them as `op_type_name`. */
const shippingTitles = Object.values(comeTypes)
  .filter(({ isLimitedByStock }) => isLimitedByStock)
  .map(({ title }) => title)

/** Titles of documents that can't ship what others have reserved. A transfer can move such goods to another warehouse. */
const reservingTitles = shippingTitles.filter((title) => title !== comeTypes[comeTypeCodes.transfer].title)

/** Titles of documents that may also contain products withdrawn from sale. */
const existingGoodsTitles = [
  comeTypeCodes.stocktake,
  comeTypeCodes.transfer,
  comeTypeCodes.purchaseReturn,
  comeTypeCodes.saleReturn,
  comeTypeCodes.outbound,
].map((code) => comeTypes[code].title as string)

/**
 * Lists products for a goods picker, with the stock in the warehouse of the document. `where` contains the criteria for the
 * products, and `fields` the request with the document's warehouse and title.
 */
function listProductsToSelect(
  fields: RequestFields,
  context: Context,
  where: object,
  order: ReturnType<typeof productListOrder | typeof stockSortOrder> = productListOrder(context),
) {
  const { book } = context
  const includesWithdrawn = existingGoodsTitles.includes(fields.op_type_name ?? '')
  const party = Number(fields.warehouse_id) || undefined
  const { rows, count } = book.list(product, {
    where: {
      status: includesWithdrawn ? undefined : productStatuses.onSale,
      is_recycle_bin: 0,
      ...where,
    },
    ledgerParty: party,
    keyword: fields.keyword,
    order,
    page: fields,
  })
  const products = reservingTitles.includes(fields.op_type_name ?? '')
    ? rows.map((row) => ({ ...row, stock_count: availableStock(book, { item: row.id, party }) }))
    : rows
  const withPrices = fields.op_type === String(goodsPurposes.outbound) ? withCostPrices : withLastSalePrices
  return { ProductList: withPrices(fields, context, toProductRows(context, products)), RecordCount: count }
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
    const baseUnitCost = findCostByType(book, row.id, settings.outbound_order_cost_type)
    const unit_list = row.unit_list.map((unit) => ({
      ...unit,
      ...numbersToTexts({ purchase_price: round(baseUnitCost * Number(unit.ratio), 8) }),
    }))
    const { purchase_price } = unit_list.find(({ vice_unit }) => vice_unit === row.unit)!
    return { ...row, purchase_price, unit_list }
  })
}

/**
 * Replaces the sale price of each unit by the last one that the customer has paid, with its tax rate, if the company has
 * enabled that. In member sales, the app deducts the member's discount from the normal price instead.
 */
function withLastSalePrices(
  { payee_id, is_member_order }: RequestFields,
  { book, settings }: Context,
  rows: Rows,
): Rows {
  const customer =
    isSettingOn(settings, 'sale_get_last_price') && book.withHiddenRecords.find(counterparty, payee_id)
  if (!customer || is_member_order === '1') return rows
  return rows.map((row) => {
    const lastPricesByUnit = findLastSalePrices(book, { payee_id: customer.id, product_id: row.id })
    const lastPrice = (unit: string, sale_price: string) => {
      const last = lastPricesByUnit.get(unit)
      // The normal price is empty if the user can't see prices. Then the last one stays hidden, too.
      return last && sale_price ? numbersToTexts(last) : { sale_price, sale_tax_rate: row.sale_tax_rate }
    }
    return {
      ...row,
      ...lastPrice(row.unit, row.sale_price),
      unit_list: row.unit_list.map((unit) => ({ ...unit, ...lastPrice(unit.vice_unit, unit.sale_price) })),
    }
  })
}

/** Finds products by a scanned barcode. If none has exactly this code, spaces, dashes and capitals are ignored. */
function findByBarcode(book: Book, code = ''): number[] {
  const similar = findProductsByBarcode(book, code)
  const exact = similar.filter(({ bar_code }) => bar_code === code)
  return (exact.length ? exact : similar).map(({ id }) => id)
}

export const StockService = {
  SelectProduct: signedInAction((fields, context) => {
    // A form whose customer was changed asks for the prices of the products that it contains.
    if (fields.product_ids) {
      const id = fields.product_ids.split(',').map(Number)
      return listProductsToSelect(fields, context, { id, status: undefined })
    }
    const {
      product_type = String(productTypes.goods),
      category_id,
      stock_state,
      sort_order,
      op_type_name = '',
    } = fields
    // The company can hide products without stock, but only for documents that take goods out of stock.
    const hidesOutOfStock =
      product_type === String(productTypes.goods) &&
      !isSettingOn(context.settings, 'select_product_show_zero') &&
      shippingTitles.includes(op_type_name)
    return listProductsToSelect(
      fields,
      context,
      {
        product_type: productTypesByFilter[product_type] ?? productTypesByFilter[productTypes.goods],
        category_id: categorySubtreeIds(context.book, category_id),
        stock_count: stockStateFilter(stock_state) ?? (hidesOutOfStock ? { not: 0 } : undefined),
      },
      stockSortOrder(sort_order),
    )
  }),

  SelectProductByBarcode: signedInAction((fields, context) => {
    const id = findByBarcode(context.book, fields.bar_code)
    return id.length ? listProductsToSelect(fields, context, { id }) : { ProductList: [], RecordCount: 0 }
  }),

  /** Returns the stock of a product, as `SelectProduct` does for documents with the title `op_type_name`. */
  UpdateProductStockCount: signedInAction(({ productId, warehouse_id, op_type_name = '' }, { book }) => {
    const { id: item } = book.get(product, productId)
    const party = Number(warehouse_id) || undefined
    const stock_count = reservingTitles.includes(op_type_name)
      ? availableStock(book, { item, party })
      : balance(book, 'stock', { item, ...(party && { party }) }).quantity
    return { stock_count }
  }),
} satisfies Actions
