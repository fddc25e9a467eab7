import type { DocumentSide } from '../../../src/shared/documentTotals'
import { auditStatuses } from '../../../src/shared/approvals'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, parsePage, formatAmount, formatAmounts, positiveId } from '../../core'
import { sales, tradeFlows } from '../../records/deals/documents'
import { netLineAmounts } from '../../records/goods/lineAmounts'
import { type TradeSide, parseDocumentType, tradeSides } from '../../records/deals/tradeSides'
import { categorySubtreeIds } from '../../records/goods/productCategories'
import { quantityInBaseUnit } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import { listLedgerSums } from './ledgerSums'

// Service actions for reports on sales and purchases. They are calculated from the ledgers 'trade' and 'soldBy': quantities
// in base units, amounts without tax and without the discount on the document, costs as on the day when the document was
// closed.

const { [documentTypes.order]: sold, [documentTypes.return]: returned } = tradeFlows.sales
/** SQL for the total of a column. Returns are subtracted. */
const netTotalSql = (column: 'amount' | 'charge' | 'quantity') =>
  `total(iif(flow = ${returned.closed}, -${column}, ${column}))`
const closedSalesIn = (ledger: 'trade' | 'soldBy') =>
  `book = @book and ledger = '${ledger}' and flow in (${sold.closed}, ${returned.closed})
   and date >= @from and date <= @to || '~'`
/** The ledger 'soldBy' has one posting for each sale, so it is faster than 'trade', which has one for each line. */
const closedSales = closedSalesIn('soldBy')
const rangeValues = ({ start_time, end_time }: RequestFields) => ({
  from: start_time || '',
  to: end_time || '9999',
})

interface SaleTotals {
  quantity: number
  amount: number
  cost: number
}
const saleTotalsSql = `units(${netTotalSql('quantity')}) as quantity, yuan(${netTotalSql('amount')}) as amount, yuan(${netTotalSql('charge')}) as cost`

/** Lists closed sales with their gross profit, the latest first. */
function grossProfit(fields: RequestFields, { book }: Context) {
  const payee_project_id = positiveId(fields.payee_project_id)
  const payee_id = positiveId(fields.payee_id)
  const date = { from: fields.start_time, to: fields.end_time }
  const where = {
    order_status: orderStatuses.closed,
    audit_status: auditStatuses.approved,
    date,
    payee_id,
    payee_project_id,
  }
  const { rows, count } = book.list(sales, { where, order: '-date', page: fields })
  const [totals] = book.query<SaleTotals>(
    `select ${saleTotalsSql} from effects where ${closedSales} ${payee_id ? 'and party = @payee' : ''}
       ${payee_project_id ? 'and exists (select 1 from records where id = record and payee_project_id = @unit)' : ''}`,
    { ...rangeValues(fields), payee: payee_id ?? 0, unit: payee_project_id ?? 0 },
  )
  const totalsOfSales = book.query<SaleTotals & { record: number }>(
    `select record, ${saleTotalsSql} from effects
     where record in (select value from json_each(@ids)) and ledger = 'soldBy' group by record`,
    { ids: JSON.stringify(rows.map(({ id }) => id)) },
  )
  const noTotals = { quantity: 0, amount: 0, cost: 0 }
  return {
    RecordCount: count,
    total_quantity: totals!.quantity,
    ...formatAmounts({
      total_amount: totals!.amount,
      total_cost: totals!.cost,
      total_profit: totals!.amount - totals!.cost,
    }),
    SalesGrossProfitList: rows.map(({ id, payee_name, order_no, date }) => {
      const { quantity, amount, cost } = totalsOfSales.find(({ record }) => record === id) ?? noTotals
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
  .map((column) => `${netTotalSql(column as keyof typeof measures)} as ${column}`)
  .join(', ')
/** SQL queries of the rankings by counterparty, product and employee. */
const rankings = {
  party: `select party as groupKey, ${sums} from effects where ${closedSales} group by party`,
  item: `select item as groupKey, ${sums} from effects where ${closedSalesIn('trade')}
    and (@items is null or item in (select value from json_each(@items))) group by item`,
  employee: `select item as groupKey, ${sums} from effects where ${closedSales} group by item`,
}
const orders = new Map([
  ['2', 'amount desc'],
  ['3', 'amount - charge desc'],
])

/** Ranks sales by quantity, amount (`sort_order` 2) or profit (3). `items` limits a ranking of products to these ids. */
function ranking(
  by: keyof typeof rankings,
  fields: RequestFields,
  book: Book,
  items: number[] | null = null,
) {
  const { rows, all, count } = listLedgerSums(book, rankings[by], {
    measures,
    order: orders.get(fields.sort_order ?? '') ?? 'quantity desc',
    values: { ...rangeValues(fields), ...(by === 'item' && { items: items && JSON.stringify(items) }) },
    page: fields,
  })
  return {
    rows: rows.map(({ name, quantity, amount, charge: cost }) => ({
      name,
      quantity,
      amount: formatAmount(amount),
      profit: formatAmount(amount - cost),
    })),
    totals: {
      RecordCount: count,
      total_quantity: all.quantity,
      total_amount: formatAmount(all.amount),
      total_profit: formatAmount(all.amount - all.charge),
    },
  }
}

/** Returns the ids of the products in a category and its subcategories that match a keyword. Null is no limit. */
function findProductIds({ keyword, category_id }: RequestFields, book: Book): number[] | null {
  const categoryIds = categorySubtreeIds(book, category_id)
  return keyword || categoryIds ? book.ids(product, { where: { category_id: categoryIds }, keyword }) : null
}

/** Values for `tradeCondition`: closed documents, tentative ones, or both, by the `order_status` of the request. */
function tradeValues({ name }: TradeSide, fields: RequestFields) {
  const { closed, open } = tradeFlows[name][parseDocumentType(fields)]
  const flowsByStatus: Record<number, number[]> = {
    [orderStatuses.closed]: [closed],
    [orderStatuses.tentative]: [open],
  }
  return {
    payee: positiveId(fields.payee_id) ?? 0,
    flows: JSON.stringify(flowsByStatus[Number(fields.order_status)] ?? [open, closed]),
    ...rangeValues(fields),
  }
}
const tradeCondition = (ledger: 'trade' | 'soldBy') =>
  `book = @book and ledger = '${ledger}' and flow in (select value from json_each(@flows))
  and date >= @from and date <= @to || '~' and (@payee = 0 or party = @payee)`
const canSeeAmounts = ({ modules }: TradeSide, fields: RequestFields, { hasRight }: Context) =>
  hasRight(`${modules[parseDocumentType(fields)]}.viewfinanceinfo`)

/** Sums the traded quantity and amount by product. Amounts are empty without the right to see them. */
function tradeByProduct(side: TradeSide, fields: RequestFields, context: Context) {
  const { rows, all, count } = listLedgerSums(
    context.book,
    `select item as groupKey, total(quantity) as quantity, total(amount) as amount from effects where ${tradeCondition('trade')} group by item`,
    {
      measures: { quantity: 'units', amount: 'yuan' },
      order: 'amount desc',
      values: tradeValues(side, fields),
      page: fields,
    },
  )
  const formatIfVisible = (sum: number) => (canSeeAmounts(side, fields, context) ? formatAmount(sum) : '')
  return {
    rows: rows.map(({ groupKey: productId, name, quantity, amount }) => ({
      product_name: name,
      spec: context.book.withHiddenRecords.find(product, productId, { includeDeleted: true })?.spec ?? '',
      quantity,
      amount: formatIfVisible(amount),
    })),
    totals: { RecordCount: count, total_quantity: all.quantity, total_amount: formatIfVisible(all.amount) },
  }
}

/** Lists the lines of sales or purchase documents, the latest document first. */
function tradeLines(side: TradeSide, fields: RequestFields, context: Context) {
  const { book } = context
  const { kind, name } = side
  const values = tradeValues(side, fields)
  const [totals] = book.query<{ quantity: number; amount: number }>(
    `select units(total(quantity)) as quantity, yuan(total(amount)) as amount from effects
     where ${tradeCondition(name === 'sales' ? 'soldBy' : 'trade')}`,
    values,
  )
  const where = {
    op_type: parseDocumentType(fields),
    order_status: positiveId(fields.order_status) ?? [orderStatuses.tentative, orderStatuses.closed],
    audit_status: auditStatuses.approved,
    payee_id: positiveId(fields.payee_id),
    date: { from: fields.start_time, to: fields.end_time },
  }
  const { size, offset } = parsePage(fields)
  const formatIfVisible = (sum: number) => (canSeeAmounts(side, fields, context) ? formatAmount(sum) : '')
  // Each document has at least one line, so these documents contain all lines up to the end of the page.
  const documentIds = book.ids(kind, { where, order: '-date', limit: offset + size })
  const rows = []
  let linesBefore = 0
  for (const { id, lines: lineCount } of countLines(book, documentIds)) {
    const firstIndexOnPage = Math.max(0, offset - linesBefore)
    linesBefore += lineCount
    const isBeforePage = linesBefore <= offset
    if (isBeforePage) continue
    const document = book.get(kind, id)
    const netAmounts = netLineAmounts(name, document)
    for (const [index, line] of document.product_list.entries())
      if (index >= firstIndexOnPage && rows.length < size)
        rows.push({
          product_name: line.product_name,
          order_no: document.order_no,
          date: document.date,
          quantity: quantityInBaseUnit(line),
          amount: formatIfVisible(netAmounts[index]!),
          payee_name: document.payee_name,
        })
    if (rows.length === size) break
  }
  const { product_list: totalLineCount } = book.totals(kind, { where }, 'product_list')
  return {
    rows,
    totals: {
      RecordCount: totalLineCount,
      total_quantity: totals!.quantity,
      total_amount: formatIfVisible(totals!.amount),
    },
  }
}

/** Returns the number of lines of each document, in the order of `ids`. */
const countLines = (book: Book, ids: number[]) =>
  book.query<{ id: number; lines: number }>(
    `select records.id, lines from json_each(@ids) place cross join records on records.id = place.value
     order by place.key`,
    { ids: JSON.stringify(ids) },
  )

const listRight = (name: DocumentSide) => (fields: RequestFields) =>
  `${tradeSides[name].modules[parseDocumentType(fields)]}.show` as const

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
    const { rows, totals } = ranking('item', fields, book, findProductIds(fields, book))
    return { ...totals, ProductRankingList: rows.map(({ name, ...row }) => ({ product_name: name, ...row })) }
  }),

  GetSalesProductList: actionWithRight(listRight('sales'), (fields, context) => {
    const { rows, totals } = tradeByProduct(tradeSides.sales, fields, context)
    return { ...totals, SalesProductList: rows }
  }),
  GetSalesProductFlow: actionWithRight(listRight('sales'), (fields, context) => {
    const { rows, totals } = tradeLines(tradeSides.sales, fields, context)
    return { ...totals, GetSalesProductFlow: rows }
  }),
  GetPurchaseProductList: actionWithRight(listRight('purchase'), (fields, context) => {
    const { rows, totals } = tradeByProduct(tradeSides.purchase, fields, context)
    return { ...totals, PurchaseProductList: rows }
  }),
  GetPurchaseProductFlow: actionWithRight(listRight('purchase'), (fields, context) => {
    const { rows, totals } = tradeLines(tradeSides.purchase, fields, context)
    return { ...totals, GetPurchaseProductFlow: rows }
  }),
} satisfies Actions
