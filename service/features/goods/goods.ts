import { comeTypes } from '../../../src/shared/comeTypes'
import { type Actions, type Context, signedInAction } from '../../actions'
import { type Book, type RequestFields, balance, compactText, round } from '../../core'
import { counterparty } from '../../records/basics/counterparties'
import { withBelow } from '../../records/goods/categoryTree'
import { product } from '../../records/goods/products'
import { sorts, stockState, usualOrder } from '../../records/goods/productLists'
import { asTexts, priced, productRows } from '../../records/goods/shown'
import { costOf, lastPrices } from '../../records/deals/costs'

/** Titles of the documents that take goods out of stock, by which the picker tells what it collects for. */
const takesOut = Object.values(comeTypes)
  .filter(({ isLimitedByStock }) => isLimitedByStock)
  .map(({ title }) => title)

/** Titles of those that are about goods that are there, or were sold, already: on the shelf or off it. */
const ofOld = ([1, 2, 4, 6, 9] as const).map((code) => comeTypes[code].title as string)

/** What a document can choose from, with what there is of it in its warehouse. */
function choose(
  fields: RequestFields,
  context: Context,
  where: object,
  order = usualOrder(context) as string,
) {
  const { book } = context
  const { rows, count } = book.list(product, {
    where: {
      status: ofOld.includes(fields.op_type_name ?? '') ? undefined : 1,
      is_recycle_bin: 0,
      ...where,
    },
    ledgerParty: Number(fields.warehouse_id) || undefined,
    keyword: fields.keyword,
    order: order as 'id',
    page: fields,
  })
  const offered = fields.op_type === '6' ? atCost : asLastSold
  return { ProductList: offered(fields, context, productRows(context, rows)), RecordCount: count }
}

type Rows = ReturnType<typeof productRows>

/** What leaves the stock without being sold stands in its order at what it has cost, as the company reckons that. */
function atCost(_: RequestFields, context: Context, rows: Rows): Rows {
  if (!priced(context).purchase) return rows
  const { book, settings } = context
  return rows.map((row) => {
    const cost = costOf(book, row.id, settings.outbound_order_cost_type)
    const costing = <Unit extends { ratio: string }>(unit: Unit) => ({
      ...unit,
      ...asTexts({ purchase_price: round(cost * Number(unit.ratio), 8) }),
    })
    const unit_list = row.unit_list.map(costing)
    const { purchase_price } = unit_list.find(({ vice_unit }) => vice_unit === row.unit)!
    return { ...row, purchase_price, unit_list }
  })
}

/**
 * Each unit at the price that the counterparty has last paid for it, where the company wants that. Members have a
 * discount on the usual price instead.
 */
function asLastSold({ payee_id }: RequestFields, { book, settings }: Context, rows: Rows): Rows {
  const payee = settings.sale_get_last_price === 1 && book.unrestricted.find(counterparty, payee_id)
  if (!payee || payee.is_member) return rows
  return rows.map((row) => {
    const last = lastPrices(book, 'sales', { payee_id: payee.id, product_id: row.id })
    const sold = <Priced extends { sale_price: string }>(priced: Priced, unit: string): Priced => ({
      ...priced,
      sale_price: priced.sale_price && String(last.get(unit) ?? priced.sale_price),
    })
    return { ...sold(row, row.unit), unit_list: row.unit_list.map((each) => sold(each, each.vice_unit)) }
  })
}

/** The products that have the scanned code: to the letter, or else as somebody has typed it. */
function withCode(book: Book, code = ''): number[] {
  if (!compactText(code)) return []
  // The keyword finds them without opening every product.
  const alike = book
    .selectFields(product, { keyword: code }, 'id', 'bar_code')
    .filter(({ bar_code }) => compactText(bar_code) === compactText(code))
  const exact = alike.filter(({ bar_code }) => bar_code === code)
  return (exact.length ? exact : alike).map(({ id }) => id)
}

export const StockService = {
  SelectProduct: signedInAction((fields, context) => {
    const { product_type = '1', category_id, stock_state, sort_order, op_type_name = '' } = fields
    // Who sells only what is there needn't see the rest. What is bought or counted may well have run out.
    const hidesEmpty =
      product_type === '1' &&
      context.settings.select_product_show_zero === 2 &&
      takesOut.includes(op_type_name)
    const byStock = { 2: 'stock_count', 3: '-stock_count' }[Number(sort_order)]
    return choose(
      fields,
      context,
      {
        product_type: sorts[product_type] ?? sorts[1],
        category_id: withBelow(context.book, category_id),
        stock_count: stockState(stock_state) ?? (hidesEmpty ? { not: 0 } : undefined),
      },
      byStock,
    )
  }),

  SelectProductByBarcode: signedInAction((fields, context) => {
    const id = withCode(context.book, fields.bar_code)
    return id.length ? choose(fields, context, { id }) : { ProductList: [], RecordCount: 0 }
  }),

  UpdateProductStockCount: signedInAction(({ productId, warehouse_id }, { book }) => {
    const party = Number(warehouse_id) || undefined
    const { id } = book.get(product, productId)
    return { stock_count: balance(book, 'stock', { item: id, ...(party && { party }) }).quantity }
  }),
} satisfies Actions
