import { type Actions, type Context, actionWithRight, canOpen } from '../../actions'
import {
  type Book,
  type RequestFields,
  balanceAfter,
  kinds,
  jsonPath,
  round,
  parsePage,
  toSearchTerm,
  formatAmount,
} from '../../core'
import { withBelow } from '../../records/goods/categoryTree'
import { type Product, product, warehouse } from '../../records/goods/products'
import { usualOrder } from '../../records/goods/productLists'
import { serialNumber } from '../../records/goods/serials'
import { seesPrices } from '../../records/goods/shown'
import { flowNames, stockFlows } from '../../records/goods/stock'
import { valued } from '../../records/goods/worth'

/** Goods and what is put together from them, outside the recycle bin. */
const kept = { product_type: [1, 2, 3], is_recycle_bin: 0 }

const row = ({ id, product_name, spec, unit, sale_price, purchase_price, stock_count }: Product) => ({
  id,
  product_name,
  spec,
  unit,
  sale_price,
  purchase_price,
  stock_count,
})

/** Without the right to money nobody learns prices. */
const withoutMoney = { sale_price: '', purchase_price: '' }

function stockBalance(fields: RequestFields, context: Context) {
  const { book, settings, hasRight } = context
  const party = Number(fields.warehouse_id) > 0 ? Number(fields.warehouse_id) : undefined
  const query = {
    where: {
      ...kept,
      category_id: withBelow(book, fields.category_id),
      // The company may leave out what is below 0. Of one warehouse only what lies there is of interest.
      stock_count: {
        from: settings.minus_stock_is_stat === 2 ? 0 : undefined,
        not: party ? 0 : undefined,
      },
    },
    ledgerParty: party,
    keyword: fields.keyword,
  }
  const byStock = { 2: 'stock_count', 3: '-stock_count' } as const
  const order = byStock[Number(fields.sort_order) as 2 | 3] ?? usualOrder(context)
  const { rows, count, stock_count } = book.list(product, {
    ...query,
    order,
    page: fields,
    sum: ['stock_count'],
  })
  const sees = hasRight('stock_balance.viewfinanceinfo')
  return {
    ProductList: rows.map((each) => ({ ...row(valued(book, each)), ...(!sees && withoutMoney) })),
    RecordCount: count,
    total_stock_count: stock_count,
    total_stock_balance: sees
      ? formatAmount(worth(book, book.selectFields(product, query, 'id', 'stock_count', 'purchase_price')))
      : '',
  }
}

/** What goods are worth, at their purchase prices. */
const worth = (book: Book, products: Pick<Product, 'id' | 'stock_count' | 'purchase_price'>[]) =>
  products
    .filter(({ stock_count }) => stock_count)
    .reduce((sum, each) => sum + each.stock_count * (Number(valued(book, each).purchase_price) || 0), 0)

/** Products whose stock has left the limits that were set for it, the scarcest first. */
function forewarned({ keyword, ...page }: RequestFields, context: Context) {
  const { book } = context
  const watched = { where: { ...kept, open_stock_forewarn: 1 }, keyword }
  const beyond = book
    .selectFields(product, watched, 'id', 'stock_count', 'stock_min', 'stock_max')
    .filter(
      ({ stock_count, stock_min, stock_max }) =>
        (typeof stock_min === 'number' && stock_count < stock_min) ||
        (typeof stock_max === 'number' && stock_count > stock_max),
    )
    .toSorted((a, b) => a.stock_count - b.stock_count || a.id - b.id)
  const { size, offset } = parsePage(page)
  const id = beyond.slice(offset, offset + size).map((each) => each.id)
  const sees = seesPrices(context)
  return {
    ProductList: book.all(product, { where: { id }, order: 'stock_count' }).map((each) => ({
      ...row(valued(book, each)),
      ...(!sees.sale && { sale_price: '' }),
      ...(!sees.purchase && { purchase_price: '' }),
    })),
    RecordCount: beyond.length,
  }
}

interface Moved {
  record: number
  date: string
  item: number
  party: number
  flow: number
  quantity: number
  add_time: string
  kind: string
  order_id: number
  payee_name: string
  employee_name: string
  warehouse_name: string
}

/**
 * The record that a movement is known by: a step stands for its order, opening stock for its product. It is named to those
 * who may open it.
 */
function relation(context: Context, moved: Pick<Moved, 'flow' | 'record' | 'kind' | 'order_id' | 'item'>) {
  const { flow, record, order_id, item } = moved
  const isOpening = flow === stockFlows.opening
  const id = isOpening ? item : order_id || record
  const kind = isOpening ? product : kinds.get(moved.kind)!
  const found = context.book.find(kind, id, true)
  return {
    relation_type: flow,
    relation_type_cn: flowNames.get(flow) ?? '',
    relation_id: found && canOpen(context, kind, found) ? id : 0,
  }
}

/** The records of a counterparty, with the steps that belong to them: goods are moved by either. */
const ofParty = `with found as materialized (select id from records where book = @book and payee_id = @payee and payee_id > 0)
  select id from found union all
  select step.id from found cross join records step on step.owner_id = found.id and step.owner_id > 0`
/** What has moved goods and has some words in it, or in the document that it belongs to. */
const withWords = `select r.id from (select distinct record from effects where book = @book and ledger = 'stock')
  cross join records r on r.id = record left join records o on o.id = r.owner_id and r.owner_id > 0
  where r.kind <> 'product' and instr(coalesce(o.words, r.words), @words) > 0`
/** What has moved goods of which a user sees the document. */
const thatIsSeen = `select moved.id from
    (select distinct record from effects where book = @book and ledger = 'stock')
    cross join main.records moved on moved.id = record
  where exists (select 1 from records where records.id = iif(moved.owner_id > 0, moved.owner_id, moved.id))`
const idsOf = (book: Book, question: string, values: Record<string, string | number>) =>
  JSON.stringify(book.query<{ id: number }>(question, values).map(({ id }) => id))

/** One row for each record, product and warehouse, as the records now stand. */
function journal(fields: RequestFields, context: Context) {
  const { book } = context
  const { keyword = '', start_count = '', end_count = '' } = fields
  const words = toSearchTerm(keyword)
  const tests = ["e.book = @book and e.ledger = 'stock'"]
  if (Number(fields.warehouse_id) > 0) tests.push('e.party = @warehouse')
  if (Number(start_count) || start_count === '0') tests.push('abs(e.quantity) >= @from * 1000000')
  if (Number(end_count) || end_count === '0') tests.push('abs(e.quantity) <= @to * 1000000')
  const payee = Number(fields.payee_id) || 0
  if (payee > 0) tests.push('e.record in (select value from json_each(@with))')
  // Who may not see a record learns nothing of what it has moved.
  if (book.isRestricted) tests.push('e.record in (select value from json_each(@seen))')
  if (words)
    tests.push(`(e.item in (select id from records where book = @book and kind = 'product' and instr(words, @words) > 0)
      or e.record in (select value from json_each(@named)))`)
  const where = tests.join(' and ')
  const values = {
    warehouse: Number(fields.warehouse_id) || 0,
    from: Number(start_count) || 0,
    to: Number(end_count) || 0,
    with: payee > 0 ? idsOf(book, ofParty, { payee }) : '',
    seen: book.isRestricted ? idsOf(book, thatIsSeen, {}) : '',
    words,
    named: words ? idsOf(book, withWords, { words }) : '',
  }
  const [totals] = book.query<{ count: number; inbound: number; outbound: number }>(
    `select count(*) as count, units(total(max(e.quantity, 0))) as inbound,
       units(total(max(-e.quantity, 0))) as outbound from effects e where ${where}`,
    values,
  )
  const { size, offset } = parsePage(fields)
  const rows = book.query<Moved>(
    `select e.record, e.date, e.item, e.party, e.flow, units(e.quantity) as quantity, r.add_time,
       r.owner_id as order_id, coalesce(o.kind, r.kind) as kind,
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
  const sees = seesPrices(context).purchase
  return {
    ProductList: rows.map((moved) => {
      const { item, party, flow, quantity } = moved
      const found = book.unrestricted.get(product, item, true)
      return {
        add_time: moved.add_time,
        ...relation(context, moved),
        product_name: found.product_name,
        spec: found.spec,
        unit: found.unit,
        purchase_price: sees ? found.purchase_price : '',
        inbound_count: Math.max(quantity, 0),
        outbound_count: Math.max(-quantity, 0),
        payee_name: flow === stockFlows.opening ? '' : moved.payee_name,
        employee_name: moved.employee_name,
        warehouse_name: moved.warehouse_name,
        warehouse_stock_count: leftAfter(book, moved, party),
        stock_count: leftAfter(book, moved),
      }
    }),
    RecordCount: totals!.count,
    total_inbound_count: round(totals!.inbound, 6),
    total_outbound_count: round(totals!.outbound, 6),
  }
}

/** What there was of a product after a movement, in all or in one warehouse. */
const leftAfter = (book: Book, { item, ...moved }: Moved, party?: number) =>
  balanceAfter(book.unrestricted, 'stock', { item, party }, moved).quantity

interface SerialMoved {
  record: number
  flow: number
  quantity: number
  kind: string
  order_id: number
  item: number
  trade_time: string
  serial_number: string
  product_id: number
  product_name: string
  warehouse_name: string
}

/** Every movement of a serial number, the last one first. */
function serialFlow({ keyword = '', ...page }: RequestFields, context: Context) {
  const { book } = context
  const words = toSearchTerm(keyword)
  const from = `from effects e join records s on s.id = e.item
    where e.book = @book and e.ledger = 'serial' ${words ? 'and instr(s.words, @words) > 0' : ''}`
  const [total] = book.unrestricted.query<{ count: number }>(`select count(*) as count ${from}`, { words })
  const { size, offset } = parsePage(page)
  const rows = book.unrestricted.query<SerialMoved>(
    `select e.record, e.flow, e.quantity, e.item, r.owner_id as order_id, coalesce(o.kind, r.kind) as kind,
       r.add_time as trade_time, e.serial_number,
       e.product_id, e.product_name, coalesce(w.fields ->> ${jsonPath(warehouse, 'warehouse_name')}, '') as warehouse_name
     from (select e.*, s.fields ->> ${jsonPath(serialNumber, 'serial_number')} as serial_number, s.fields ->> ${jsonPath(serialNumber, 'product_id')} as product_id,
         s.fields ->> ${jsonPath(serialNumber, 'product_name')} as product_name
       ${from} order by e.date desc, e.record desc, e.item desc limit @size offset @offset) e
     cross join records r on r.id = e.record
     left join records o on o.id = r.owner_id and r.owner_id > 0
     left join records w on w.id = e.party
     order by e.date desc, e.record desc, e.item desc`,
    { words, size, offset },
  )
  return {
    ProductSNFlow: rows.map(({ quantity, serial_number, product_name, warehouse_name, ...moved }) => ({
      serial_number,
      product_name,
      warehouse_name,
      trade_time: moved.trade_time,
      op_type: quantity > 0 ? '入库' : '出库',
      ...relation(context, { ...moved, item: moved.product_id }),
    })),
    RecordCount: total!.count,
  }
}

export const StockService = {
  GetStockBalance: actionWithRight('stock_balance.show', stockBalance),
  GetStockForewarn: actionWithRight('stock_forewarn.show', forewarned),
  GetStockInventory: actionWithRight('stock_inventory.show', journal),
  GetProductSNFlow: actionWithRight('stock_product_list.show', serialFlow),
} satisfies Actions
