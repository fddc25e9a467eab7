import { stockFlows } from '../../../src/shared/stock'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, formatAmount, keywordCondition } from '../../core'
import { costSql } from '../../records/goods/costs'
import { categorySubtreeIds } from '../../records/goods/productCategories'
import { getProduct } from '../../records/goods/products'
import { priceVisibility } from '../../records/goods/productReply'
import { listLedgerSums } from './ledgerSums'

// Service actions for stock movements by product. Goods are valued at the price of their document, so that past months don't
// change when prices do.

/** Flows of transfers between warehouses. They count only in the report of a single warehouse. */
const transferFlows = [stockFlows.transferIn, stockFlows.transferOut].join()

/**
 * SQL for the price of goods whose movement has no amount in the ledger, e.g. in a stocktake: the cost price on that day.
 * Orders, production tasks and opening stock have amounts in the ledger.
 */
const priceSql = `case when move.kind in ('stockStep', 'taskMove') then 0
  else ${costSql('goods.id', "iif(move.kind = 'product', '', moved.day)")} end`

/** Sums the movements of goods that came into stock, or of those that went out, by product. */
function sumStockMovements(direction: 'in' | 'out', fields: RequestFields, context: Context) {
  const { book } = context
  const sign = direction === 'in' ? 1 : -1
  const warehouse = Number(fields.warehouse_id) > 0 ? Number(fields.warehouse_id) : 0
  const categories = categorySubtreeIds(book, fields.category_id)
  const [matches, keyword] = keywordCondition(fields.keyword, 'goods.words')
  const movements = `from effects e where book = @book and ledger = 'stock' and date >= @from and date <= @to || '~'
    and ${sign} * quantity > 0 and ${warehouse ? 'party = @warehouse' : `flow not in (${transferFlows})`}
    ${
      book.isRestricted // a stock step is visible if its order is
        ? `and exists (select 1 from records r where r.id = e.record
            and (r.owner_id = 0 or exists (select 1 from records where id = r.owner_id)))`
        : ''
    }`
  // Movements with an amount in the ledger are summed by product, the others are valued one by one.
  const { rows, all, count } = listLedgerSums(
    book,
    `select item as groupKey, total(quantity) as quantity, total(worth) as worth
     from (
       select item, total(${sign} * quantity) as quantity, total(${sign} * amount) as worth
         ${movements} and amount <> 0 group by item
       union all
       select item, quantity, round(quantity * ${priceSql} / 10000)
         from (select item, record, date as day, total(${sign} * quantity) as quantity
             ${movements} and amount = 0 group by item, record) moved
           cross join main.records goods on goods.id = item
           cross join main.records move on move.id = record)
       cross join records goods on goods.id = item
     where ${matches}
       and (@categories is null or goods.category_id in (select value from json_each(@categories)))
     group by item`,
    {
      measures: { quantity: 'units', worth: 'yuan' },
      order: 'worth desc, quantity desc',
      values: {
        warehouse,
        from: fields.start_time || '',
        to: fields.end_time || '9999',
        keyword,
        categories: categories ? JSON.stringify(categories) : null,
      },
      page: fields,
    },
  )
  // Amounts are empty without the right to see purchase prices.
  const formatIfVisible = (sum: number) => (priceVisibility(context).purchase ? formatAmount(sum) : '')
  return {
    totals: { RecordCount: count, total_price: formatIfVisible(all.worth), total_quantity: all.quantity },
    rows: rows.map(({ groupKey: productId, quantity, worth }) => {
      const { product_name, spec, unit } = getProduct(book, productId)
      return { product_name, spec, unit, quantity, cost_price: formatIfVisible(worth) }
    }),
  }
}

export const StockService = {
  InboundSummary: actionWithRight('stock_statistics_inbound.show', (fields, context) => {
    const { rows, totals } = sumStockMovements('in', fields, context)
    return {
      ...totals,
      InboundSummaryList: rows.map(({ quantity, ...row }) => ({ ...row, inbound_count: quantity })),
    }
  }),
  OutboundSummary: actionWithRight('stock_statistics_outbound.show', (fields, context) => {
    const { rows, totals } = sumStockMovements('out', fields, context)
    return {
      ...totals,
      OutboundSummaryList: rows.map(({ quantity, ...row }) => ({ ...row, outbound_count: quantity })),
    }
  }),
} satisfies Actions
