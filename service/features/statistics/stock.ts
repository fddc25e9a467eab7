import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, toSearchTerm, formatAmount } from '../../core'
import { withBelow } from '../../records/goods/categoryTree'
import { product } from '../../records/goods/products'
import { priced } from '../../records/goods/shown'
import { stockFlows } from '../../records/goods/stock'
import { costsIn, priceOn } from '../../records/goods/worth'
import { pageOf } from './sums'

// What has come into stock, and what has left it, product by product. Goods count at the price that their document gives,
// so that a month stays as it was told when prices change.

/** Within the company goods only change places: that concerns one warehouse, not the whole. */
const within = [stockFlows.transferIn, stockFlows.transferOut].join()

// Orders and tasks tell in the ledger what they ask for the goods, and opening stock what it has cost. What else moves them,
// such as a stock take, gives no price: they are worth what they cost on that day.
const priceIn = (book: Book) => `case when move.kind in ('stockStep', 'taskMove') then 0
  else ${priceOn('goods.id', "iif(move.kind = 'product', '', moved.day)", costsIn(book))} end`

function movedGoods(sign: 1 | -1, fields: RequestFields, context: Context) {
  const { book } = context
  const warehouse = Number(fields.warehouse_id) > 0 ? Number(fields.warehouse_id) : 0
  const categories = withBelow(book, fields.category_id)
  const moved = `from effects e where book = @book and ledger = 'stock' and date >= @from and date <= @to || '~'
    and ${sign} * quantity > 0 and ${warehouse ? 'party = @warehouse' : `flow not in (${within})`}
    ${
      book.isRestricted // a step is seen with its order
        ? `and exists (select 1 from records r where r.id = e.record
            and (r.owner_id = 0 or exists (select 1 from records where id = r.owner_id)))`
        : ''
    }`
  const { rows, all, count } = pageOf(
    book,
    `select item as of, total(quantity) as quantity, total(worth) as worth
     from (
       select item, total(${sign} * quantity) as quantity, total(${sign} * amount) as worth
         ${moved} and amount <> 0 group by item
       union all
       select item, quantity, round(quantity * ${priceIn(book)} / 10000)
         from (select item, record, date as day, total(${sign} * quantity) as quantity
             ${moved} and amount = 0 group by item, record) moved
           cross join main.records goods on goods.id = item
           cross join main.records move on move.id = record)
       cross join records goods on goods.id = item
     where instr(goods.words, @keyword) > 0
       and (@categories is null or goods.category_id in (select value from json_each(@categories)))
     group by item`,
    {
      measures: { quantity: 'units', worth: 'yuan' },
      order: 'worth desc, quantity desc',
      values: {
        warehouse,
        from: fields.start_time || '',
        to: fields.end_time || '9999',
        keyword: toSearchTerm(fields.keyword),
        categories: categories ? JSON.stringify(categories) : null,
      },
      page: fields,
    },
  )
  // Who may not know purchase prices doesn't learn them here.
  const money = (sum: number) => (priced(context).purchase ? formatAmount(sum) : '')
  return {
    totals: { RecordCount: count, total_price: money(all.worth), total_quantity: all.quantity },
    rows: rows.map(({ of, quantity, worth }) => {
      const { product_name, spec, unit } = book.unrestricted.get(product, of, true)
      return { product_name, spec, unit, quantity, cost_price: money(worth) }
    }),
  }
}

export const StockService = {
  InboundSummary: actionWithRight('stock_statistics_inbound.show', (fields, context) => {
    const { rows, totals } = movedGoods(1, fields, context)
    return {
      ...totals,
      InboundSummaryList: rows.map(({ quantity, ...row }) => ({ ...row, inbound_count: quantity })),
    }
  }),
  OutboundSummary: actionWithRight('stock_statistics_outbound.show', (fields, context) => {
    const { rows, totals } = movedGoods(-1, fields, context)
    return {
      ...totals,
      OutboundSummaryList: rows.map(({ quantity, ...row }) => ({ ...row, outbound_count: quantity })),
    }
  }),
} satisfies Actions
