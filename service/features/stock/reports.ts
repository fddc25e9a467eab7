import { productTypes, assembledProductTypes } from '../../../src/shared/comeTypes'
import { isSettingOn } from '../../../src/shared/settings'
import { productStatuses, stockFlows } from '../../../src/shared/stock'
import { type Actions, type Context, actionWithRight, canOpen } from '../../actions'
import {
  type Book,
  type RequestFields,
  balanceAfter,
  kinds,
  jsonPath,
  round,
  parsePage,
  keywordCondition,
  formatAmount,
  positiveId,
} from '../../core'
import { costSql } from '../../records/goods/costs'
import { categorySubtreeIds } from '../../records/goods/productCategories'
import { type Product, product, warehouse, getProduct } from '../../records/goods/products'
import { productListOrder, stockSortOrder } from '../../records/goods/productLists'
import { serialNumber } from '../../records/goods/serialNumbers'
import { stockReportPriceVisibility, withPurchasePrice } from '../../records/goods/productReply'
import { stockFlowNames } from '../../records/goods/stockLedger'

/** Goods and assembled products that aren't in the recycle bin. */
const visibleGoods = { product_type: [productTypes.goods, ...assembledProductTypes], is_recycle_bin: 0 }

const toProductRow = ({
  id,
  product_name,
  spec,
  unit,
  sale_price,
  purchase_price,
  stock_count,
}: Product) => ({
  id,
  product_name,
  spec,
  unit,
  sale_price,
  purchase_price,
  stock_count,
})

/** Replaces the prices for users without the right to amounts. */
const hiddenPrices = { sale_price: '', purchase_price: '' }

/** Lists the stock of products, with its value at cost prices. */
function stockBalance(fields: RequestFields, context: Context) {
  const { book, settings, hasRight } = context
  const warehouseId = positiveId(fields.warehouse_id)
  const query = {
    where: {
      ...visibleGoods,
      category_id: categorySubtreeIds(book, fields.category_id),
      // The company can exclude negative stock. For a single warehouse, only products in stock are listed.
      stock_count: {
        from: isSettingOn(settings, 'minus_stock_is_stat') ? undefined : 0,
        not: warehouseId ? 0 : undefined,
      },
    },
    ledgerParty: warehouseId, // `stock_count` is then the stock in this warehouse
    keyword: fields.keyword,
  }
  const { rows, count, stock_count } = book.list(product, {
    ...query,
    order: stockSortOrder(fields.sort_order) ?? productListOrder(context),
    page: fields,
    sum: ['stock_count'],
  })
  const canSeeAmounts = hasRight('stock_balance.viewfinanceinfo')
  // All products of the list count in its value, not only those of this page.
  const allProducts = () => book.selectFields(product, query, 'id', 'stock_count')
  return {
    ProductList: rows.map((record) => ({
      ...toProductRow(withPurchasePrice(book, record)),
      ...(!canSeeAmounts && hiddenPrices),
    })),
    RecordCount: count,
    total_stock_count: stock_count,
    total_stock_balance: canSeeAmounts ? formatAmount(calculateStockValue(book, allProducts())) : '',
  }
}

/** Calculates the value of the stock at cost prices, in yuan. */
const calculateStockValue = (book: Book, products: Pick<Product, 'id' | 'stock_count'>[]): number =>
  book.withHiddenRecords.query<{ value: number }>(
    `select total((stock.value ->> 'stock_count') * ${costSql("(stock.value ->> 'id')", '@day')}) as value
     from json_each(@products) stock`,
    { products: JSON.stringify(products), day: book.actor.now.slice(0, 10) },
  )[0]!.value

/** Lists products on sale whose stock is outside their limits, the lowest stock first. */
function stockWarnings({ keyword, ...page }: RequestFields, context: Context) {
  const { book } = context
  const query = {
    where: { ...visibleGoods, status: productStatuses.onSale, open_stock_forewarn: 1 },
    keyword,
  }
  const outsideLimits = book
    .selectFields(product, query, 'id', 'stock_count', 'stock_min', 'stock_max')
    .filter(
      ({ stock_count, stock_min, stock_max }) =>
        (typeof stock_min === 'number' && stock_count < stock_min) ||
        (typeof stock_max === 'number' && stock_count > stock_max),
    )
    .toSorted((a, b) => a.stock_count - b.stock_count || a.id - b.id)
  const { size, offset } = parsePage(page)
  const idsOnPage = outsideLimits.slice(offset, offset + size).map(({ id }) => id)
  const canSee = stockReportPriceVisibility(context)
  return {
    ProductList: book.all(product, { where: { id: idsOnPage }, order: 'stock_count' }).map((each) => ({
      ...toProductRow(withPurchasePrice(book, each)),
      ...(!canSee.sale && { sale_price: '' }),
      ...(!canSee.purchase && { purchase_price: '' }),
    })),
    RecordCount: outsideLimits.length,
  }
}

interface MovementRow {
  record: number
  date: string
  item: number
  party: number
  flow: number
  quantity: number
  add_time: string
  /** The order of a stock step, or else the record itself. */
  source_kind: string
  source_id: number
  payee_name: string
  employee_name: string
  warehouse_name: string
}

/**
 * Returns the fields that link a stock movement to its source: the order of a stock step, the product of an opening stock,
 * or else the record itself. `relation_id` is 0 if the user can't open the source.
 */
function sourceFields(
  context: Context,
  movement: Pick<MovementRow, 'flow' | 'item' | 'source_kind' | 'source_id'>,
) {
  const { flow, item: productId } = movement
  const isOpeningStock = flow === stockFlows.opening
  const kind = isOpeningStock ? product : kinds.get(movement.source_kind)!
  const id = isOpeningStock ? productId : movement.source_id
  const source = context.book.find(kind, id, { includeDeleted: true })
  return {
    relation_type: flow,
    relation_type_cn: stockFlowNames.get(flow) ?? '',
    relation_id: source && canOpen(context, kind, source) ? id : 0,
  }
}

/** The records of a counterparty and their stock steps, since both can move goods. */
const stepsOfCounterparty = `with found as materialized (select id from records where book = @book and payee_id = @payee and payee_id > 0)
  select id from found union all
  select step.id from found cross join records step on step.owner_id = found.id and step.owner_id > 0`
/** Records with stock movements that the user can see, or whose order he can see. */
const visibleMovements = `select moved.id from
    (select distinct record from effects where book = @book and ledger = 'stock')
    cross join main.records moved on moved.id = record
  where exists (select 1 from records where records.id = iif(moved.owner_id > 0, moved.owner_id, moved.id))`
const idsAsJson = (book: Book, query: string, values: Record<string, string | number>) =>
  JSON.stringify(book.query<{ id: number }>(query, values).map(({ id }) => id))

/** Returns the SQL condition for the stock movements that a request asks for, with the values of its parameters. */
function stockMovementFilter(fields: RequestFields, book: Book) {
  const { start_count: minQuantity = '', end_count: maxQuantity = '' } = fields
  const warehouse = Number(fields.warehouse_id) || 0
  const payee = Number(fields.payee_id) || 0
  const [matches, keyword] = keywordCondition(fields.keyword)
  const conditions = ["e.book = @book and e.ledger = 'stock'"]
  if (warehouse > 0) conditions.push('e.party = @warehouse')
  // The ledger contains quantities in millionths.
  if (Number(minQuantity) || minQuantity === '0') conditions.push('abs(e.quantity) >= @min * 1000000')
  if (Number(maxQuantity) || maxQuantity === '0') conditions.push('abs(e.quantity) <= @max * 1000000')
  if (payee > 0) conditions.push('e.record in (select value from json_each(@ofPayee))')
  // Movements of records that the user can't see are left out.
  if (book.isRestricted) conditions.push('e.record in (select value from json_each(@visible))')
  if (keyword)
    conditions.push(
      `e.item in (select id from records where book = @book and kind = 'product' and ${matches})`,
    )
  return {
    where: conditions.join(' and '),
    values: {
      warehouse,
      min: Number(minQuantity) || 0,
      max: Number(maxQuantity) || 0,
      ofPayee: payee > 0 ? idsAsJson(book, stepsOfCounterparty, { payee }) : '',
      visible: book.isRestricted ? idsAsJson(book, visibleMovements, {}) : '',
      keyword,
    },
  }
}

/** Lists stock movements, one row for each record, product and warehouse. Deleted records aren't included. */
function listStockMovements(fields: RequestFields, context: Context) {
  const { book } = context
  const { where, values } = stockMovementFilter(fields, book)
  const [totals] = book.query<{ count: number; inbound: number; outbound: number }>(
    `select count(*) as count, units(total(max(e.quantity, 0))) as inbound,
       units(total(max(-e.quantity, 0))) as outbound from effects e where ${where}`,
    values,
  )
  const { size, offset } = parsePage(fields)
  const rows = book.query<MovementRow>(
    `select e.record, e.date, e.item, e.party, e.flow, units(e.quantity) as quantity, r.add_time,
       coalesce(nullif(r.owner_id, 0), r.id) as source_id, coalesce(o.kind, r.kind) as source_kind,
       coalesce(o.fields ->> '$.payee_name', r.fields ->> '$.payee_name', '') as payee_name,
       coalesce(o.fields ->> '$.employee_name', r.fields ->> '$.employee_name', '') as employee_name,
       coalesce(w.fields ->> ${jsonPath(warehouse, 'warehouse_name')}, '') as warehouse_name
     from (select * from effects e where ${where} order by e.date desc, e.record desc, e.party, e.item
       limit @size offset @offset) e
     cross join records r on r.id = e.record
     left join records o on o.id = r.owner_id and r.owner_id > 0
     left join records w on w.id = e.party
     order by e.date desc, e.record desc, e.party, e.item`,
    { ...values, size, offset },
  )
  const canSeePurchasePrice = stockReportPriceVisibility(context).purchase
  return {
    ProductList: rows.map((movement) => {
      const { item: productId, party: warehouseId, flow, quantity } = movement
      const goods = getProduct(book, productId)
      return {
        add_time: movement.add_time,
        ...sourceFields(context, movement),
        product_name: goods.product_name,
        spec: goods.spec,
        unit: goods.unit,
        purchase_price: canSeePurchasePrice ? goods.purchase_price : '',
        inbound_count: Math.max(quantity, 0),
        outbound_count: Math.max(-quantity, 0),
        payee_name: flow === stockFlows.opening ? '' : movement.payee_name,
        employee_name: movement.employee_name,
        warehouse_name: movement.warehouse_name,
        warehouse_stock_count: stockAfter(book, movement, warehouseId),
        stock_count: stockAfter(book, movement),
      }
    }),
    RecordCount: totals!.count,
    total_inbound_count: round(totals!.inbound, 6),
    total_outbound_count: round(totals!.outbound, 6),
  }
}

/**
 * Returns the stock of a product after a movement, in one warehouse or in all. It always contains the opening stock, which has
 * the date of its entry: goods can have moved on earlier days.
 */
function stockAfter(
  { withHiddenRecords: book }: Book,
  { item, date, record }: MovementRow,
  party?: number,
): number {
  const [laterOpeningStock] = book.query<{ quantity: number }>(
    `select units(total(quantity)) as quantity from effects
     where record = @item and ledger = 'stock' and flow = ${stockFlows.opening}
       and (date, record) > (@date, @record) and @party in (party, 0)`,
    { item, date, record, party: party ?? 0 },
  )
  const { quantity } = balanceAfter(book, 'stock', { item, party }, { date, record })
  return round(quantity + laterOpeningStock!.quantity, 6)
}

interface SerialMovementRow {
  flow: number
  quantity: number
  source_kind: string
  source_id: number
  trade_time: string
  serial_number: string
  product_id: number
  product_name: string
  warehouse_name: string
}

/** Lists the movements of serial numbers, the latest first. */
function listSerialMovements(fields: RequestFields, context: Context) {
  const { book } = context
  const [matches, keyword] = keywordCondition(fields.keyword, 's.words')
  const fromMovements = `from effects e join records s on s.id = e.item
    where e.book = @book and e.ledger = 'serial' and ${matches}`
  const countQuery = `select count(*) as count ${fromMovements}`
  const [total] = book.withHiddenRecords.query<{ count: number }>(countQuery, { keyword })
  const { size, offset } = parsePage(fields)
  const rows = book.withHiddenRecords.query<SerialMovementRow>(
    `select e.flow, e.quantity, e.serial_number, e.product_id, e.product_name, r.add_time as trade_time,
       coalesce(nullif(r.owner_id, 0), r.id) as source_id, coalesce(o.kind, r.kind) as source_kind,
       coalesce(w.fields ->> ${jsonPath(warehouse, 'warehouse_name')}, '') as warehouse_name
     from (select e.*, s.fields ->> ${jsonPath(serialNumber, 'serial_number')} as serial_number,
         s.fields ->> ${jsonPath(serialNumber, 'product_id')} as product_id,
         s.fields ->> ${jsonPath(serialNumber, 'product_name')} as product_name
       ${fromMovements} order by e.date desc, e.record desc, e.item desc limit @size offset @offset) e
     cross join records r on r.id = e.record
     left join records o on o.id = r.owner_id and r.owner_id > 0
     left join records w on w.id = e.party
     order by e.date desc, e.record desc, e.item desc`,
    { keyword, size, offset },
  )
  return {
    ProductSNFlow: rows.map(({ quantity, serial_number, product_name, warehouse_name, ...movement }) => ({
      serial_number,
      product_name,
      warehouse_name,
      trade_time: movement.trade_time,
      op_type: quantity > 0 ? '入库' : '出库',
      ...sourceFields(context, { ...movement, item: movement.product_id }), // an opening stock belongs to the product
    })),
    RecordCount: total!.count,
  }
}

export const StockService = {
  GetStockBalance: actionWithRight('stock_balance.show', stockBalance),
  GetStockForewarn: actionWithRight('stock_forewarn.show', stockWarnings),
  GetStockInventory: actionWithRight('stock_inventory.show', listStockMovements),
  GetProductSNFlow: actionWithRight('stock_product_list.show', listSerialMovements),
} satisfies Actions
