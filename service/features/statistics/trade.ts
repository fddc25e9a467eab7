import type { DocumentSide } from '../../../src/shared/documentTotals'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, parsePage, formatAmount, formatAmounts } from '../../core'
import { dealt, sales, tradeFlows } from '../../records/deals/documents'
import { netAmounts } from '../../records/goods/amounts'
import { type TradeSide, opTypeOf, tradeSides } from '../../records/deals/sides'
import { withBelow } from '../../records/goods/categoryTree'
import { piecesOf } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import { pageOf } from './sums'

// What was sold and bought, as the ledger of trade has it: quantities in a product's smallest unit, amounts before tax and
// less each line's share of a discount, costs as they were when the deal was made.

const { 1: sold, 2: returned } = tradeFlows.sales
/** What came back counts below 0. */
const net = (column: 'amount' | 'charge' | 'quantity') =>
  `total(iif(flow = ${returned.closed}, -${column}, ${column}))`
const closedSalesIn = (ledger: 'trade' | 'soldBy') =>
  `book = @book and ledger = '${ledger}' and flow in (${sold.closed}, ${returned.closed})
   and date >= @from and date <= @to || '~'`
/** Whole sales are a third as many as their lines, and come to the same. */
const closedSales = closedSalesIn('soldBy')
const daysOf = ({ start_time, end_time }: RequestFields) => ({
  from: start_time || '',
  to: end_time || '9999',
})
const above0 = (id: string | undefined) => (Number(id) > 0 ? Number(id) : undefined)

interface Earned {
  quantity: number
  amount: number
  cost: number
}
const earned = `units(${net('quantity')}) as quantity, yuan(${net('amount')}) as amount, yuan(${net('charge')}) as cost`

/** What each closed sale has earned, the latest first. */
function grossProfit(fields: RequestFields, { book }: Context) {
  const payee_project_id = above0(fields.payee_project_id)
  const payee_id = above0(fields.payee_id)
  const date = { from: fields.start_time, to: fields.end_time }
  const where = { order_status: dealt.closed, audit_status: 3, date, payee_id, payee_project_id }
  const { rows, count } = book.list(sales, { where, order: '-date', page: fields })
  const [all] = book.query<Earned>(
    `select ${earned} from effects where ${closedSales} ${payee_id ? 'and party = @payee' : ''}
       ${payee_project_id ? 'and exists (select 1 from records where id = record and payee_project_id = @unit)' : ''}`,
    { ...daysOf(fields), payee: payee_id ?? 0, unit: payee_project_id ?? 0 },
  )
  const each = book.query<Earned & { record: number }>(
    `select record, ${earned} from effects
     where record in (select value from json_each(@ids)) and ledger = 'soldBy' group by record`,
    { ids: JSON.stringify(rows.map(({ id }) => id)) },
  )
  const nothing = { quantity: 0, amount: 0, cost: 0 }
  return {
    RecordCount: count,
    total_quantity: all!.quantity,
    ...formatAmounts({
      total_amount: all!.amount,
      total_cost: all!.cost,
      total_profit: all!.amount - all!.cost,
    }),
    SalesGrossProfitList: rows.map(({ id, payee_name, order_no, date }) => {
      const { quantity, amount, cost } = each.find(({ record }) => record === id) ?? nothing
      const profit = amount - cost
      return {
        id,
        payee_name,
        quantity,
        order_no,
        date,
        amount: formatAmount(amount),
        cost_price: formatAmount(cost),
        gross_profit: formatAmount(profit),
        gross_profit_percent: amount ? `${((profit / amount) * 100).toFixed(2)}%` : '--',
      }
    }),
  }
}

const measures = { quantity: 'units', amount: 'yuan', charge: 'yuan' } as const
const sums = Object.keys(measures)
  .map((column) => `${net(column as keyof typeof measures)} as ${column}`)
  .join(', ')
/** By whom, or what, sales are ranked. */
const rankings = {
  party: `select party as of, ${sums} from effects where ${closedSales} group by party`,
  item: `select item as of, ${sums} from effects where ${closedSalesIn('trade')}
    and (@items is null or item in (select value from json_each(@items))) group by item`,
  employee: `select item as of, ${sums} from effects where ${closedSales} group by item`,
}
const orders = new Map([
  ['2', 'amount desc'],
  ['3', 'amount - charge desc'],
])

/** Who, or what, has sold most: by quantity (1), amount (2) or profit (3). */
function ranking(
  by: keyof typeof rankings,
  fields: RequestFields,
  book: Book,
  items: number[] | null = null,
) {
  const { rows, all, count } = pageOf(book, rankings[by], {
    measures,
    order: orders.get(fields.sort_order ?? '') ?? 'quantity desc',
    values: { ...daysOf(fields), ...(by === 'item' && { items: items && JSON.stringify(items) }) },
    page: fields,
  })
  const shown = ({ quantity, amount, charge }: typeof all) => ({
    quantity,
    amount: formatAmount(amount),
    profit: formatAmount(amount - charge),
  })
  const { quantity, amount, profit } = shown(all)
  return {
    rows: rows.map((row) => ({ name: row.name, ...shown(row) })),
    totals: { RecordCount: count, total_quantity: quantity, total_amount: amount, total_profit: profit },
  }
}

/** The products of a category, with all below it, that a keyword finds; null for every one. */
function productsIn({ keyword, category_id }: RequestFields, book: Book): number[] | null {
  const chosen = withBelow(book, category_id)
  return keyword || chosen ? book.ids(product, { where: { category_id: chosen }, keyword }) : null
}

/** The documents that were traded, and what they have done to the ledger: closed ones, those still intended, or both. */
function traded({ name }: TradeSide, fields: RequestFields) {
  const { closed, open } = tradeFlows[name][opTypeOf(fields)]
  const status = Number(fields.order_status)
  return {
    payee: above0(fields.payee_id) ?? 0,
    flows: JSON.stringify([
      ...(status === dealt.closed ? [] : [open]),
      ...(status === dealt.intended ? [] : [closed]),
    ]),
    ...daysOf(fields),
  }
}
const tradedIn = (ledger: 'trade' | 'soldBy') =>
  `book = @book and ledger = '${ledger}' and flow in (select value from json_each(@flows))
  and date >= @from and date <= @to || '~' and (@payee = 0 or party = @payee)`
const seesMoney = ({ modules }: TradeSide, fields: RequestFields, { hasRight }: Context) =>
  hasRight(`${modules[opTypeOf(fields)]}.viewfinanceinfo`)

/** What was traded of each product. */
function byProduct(side: TradeSide, fields: RequestFields, context: Context) {
  const { rows, all, count } = pageOf(
    context.book,
    `select item as of, total(quantity) as quantity, total(amount) as amount from effects where ${tradedIn('trade')} group by item`,
    {
      measures: { quantity: 'units', amount: 'yuan' },
      order: 'amount desc',
      values: traded(side, fields),
      page: fields,
    },
  )
  const money = (sum: number) => (seesMoney(side, fields, context) ? formatAmount(sum) : '')
  return {
    rows: rows.map(({ of, name, quantity, amount }) => ({
      product_name: name,
      spec: context.book.unrestricted.find(product, of, true)?.spec ?? '',
      quantity,
      amount: money(amount),
    })),
    totals: { RecordCount: count, total_quantity: all.quantity, total_amount: money(all.amount) },
  }
}

/** The same line by line, the latest document first. */
function byLine(side: TradeSide, fields: RequestFields, context: Context) {
  const { book } = context
  const { kind, name } = side
  const values = traded(side, fields)
  const [all] = book.query<{ quantity: number; amount: number }>(
    `select units(total(quantity)) as quantity, yuan(total(amount)) as amount from effects
     where ${tradedIn(name === 'sales' ? 'soldBy' : 'trade')}`,
    values,
  )
  const where = {
    op_type: opTypeOf(fields),
    order_status: above0(fields.order_status) ?? [dealt.intended, dealt.closed],
    audit_status: 3,
    payee_id: above0(fields.payee_id),
    date: { from: fields.start_time, to: fields.end_time },
  }
  const { size, offset } = parsePage(fields)
  const money = (sum: number) => (seesMoney(side, fields, context) ? formatAmount(sum) : '')
  // Each document has a line at least: so many of them hold all lines up to this page's last.
  const documents = book.ids(kind, { where, order: '-date', limit: offset + size })
  const rows = []
  let before = 0
  for (const { id, lines } of linesOf(book, documents)) {
    const from = Math.max(0, offset - before)
    before += lines
    if (before <= offset) continue
    const document = book.get(kind, id)
    const amounts = netAmounts(name, document)
    for (const [place, line] of document.product_list.entries())
      if (place >= from && rows.length < size)
        rows.push({
          product_name: line.product_name,
          order_no: document.order_no,
          date: document.date,
          quantity: piecesOf(line),
          amount: money(amounts[place]!),
          payee_name: document.payee_name,
        })
    if (rows.length === size) break
  }
  const { product_list: count } = book.totals(kind, { where }, 'product_list')
  return {
    rows,
    totals: { RecordCount: count, total_quantity: all!.quantity, total_amount: money(all!.amount) },
  }
}

/** How many lines documents have, in their order. */
const linesOf = (book: Book, ids: number[]) =>
  book.query<{ id: number; lines: number }>(
    `select records.id, lines from json_each(@ids) place cross join records on records.id = place.value
     order by place.key`,
    { ids: JSON.stringify(ids) },
  )

const ofSide = (name: DocumentSide) => (fields: RequestFields) =>
  `${tradeSides[name].modules[opTypeOf(fields)]}.show` as const

export const StockService = {
  SalesGrossProfit: actionWithRight('stock_sales_gross_profit.show', grossProfit),

  CustomerRanking: actionWithRight('stock_ranking_customer.show', (fields, { book }) => {
    const { rows, totals } = ranking('party', fields, book)
    return { ...totals, CustomerRankingList: rows.map(({ name, ...row }) => ({ payee_name: name, ...row })) }
  }),
  EmployeeRanking: actionWithRight('stock_ranking_employee.show', (fields, { book }) => {
    const { rows, totals } = ranking('employee', fields, book)
    return {
      ...totals,
      EmployeeRankingList: rows.map(({ name, ...row }) => ({ employee_name: name, ...row })),
    }
  }),
  ProductRanking: actionWithRight('stock_ranking_product.show', (fields, { book }) => {
    const { rows, totals } = ranking('item', fields, book, productsIn(fields, book))
    return { ...totals, ProductRankingList: rows.map(({ name, ...row }) => ({ product_name: name, ...row })) }
  }),

  GetSalesProductList: actionWithRight(ofSide('sales'), (fields, context) => {
    const { rows, totals } = byProduct(tradeSides.sales, fields, context)
    return { ...totals, SalesProductList: rows }
  }),
  GetSalesProductFlow: actionWithRight(ofSide('sales'), (fields, context) => {
    const { rows, totals } = byLine(tradeSides.sales, fields, context)
    return { ...totals, GetSalesProductFlow: rows }
  }),
  GetPurchaseProductList: actionWithRight(ofSide('purchase'), (fields, context) => {
    const { rows, totals } = byProduct(tradeSides.purchase, fields, context)
    return { ...totals, PurchaseProductList: rows }
  }),
  GetPurchaseProductFlow: actionWithRight(ofSide('purchase'), (fields, context) => {
    const { rows, totals } = byLine(tradeSides.purchase, fields, context)
    return { ...totals, GetPurchaseProductFlow: rows }
  }),
} satisfies Actions
