import { documentTypes, type DocumentType } from '@/shared/documents'

// Configurations of the reports on sales, purchases and stock, for `tradeReport.vue`.

type Row = Record<string, any>
type Figure = [label: string, value: unknown]

/** Filters other than the date range. `unit` is a counterparty with its sub-units. */
export type TradeFilter = 'keyword' | 'category' | 'warehouse' | 'payee' | 'unit' | 'status'

/** A tab of a report, with its own request. */
interface Tab {
  title?: string
  action: string
  rows: string
  fields?: Record<string, number | string>
  /** Returns the totals above the rows. */
  totals: (reply: Row) => Figure[]
  /** A tab has either a table, with `headings` and `columns`, or a `card` for each row. */
  headings?: string[]
  columns?: (row: Row) => (string | number)[]
  card?: (row: Row) => { title: string; at?: Figure; lines: Figure[] }
}
export interface TradeReport {
  title: string
  filters: TradeFilter[]
  /** The button "重置" also loads the report again. */
  reloadsOnReset?: true
  tabs: Tab[]
}

/** Returns a ranking with tabs for quantity, amount and profit. `nameField` contains the name of what is ranked. */
const rankingReport = (
  title: string,
  nameHeading: string,
  [action, nameField]: [action: string, nameField: string],
  options: Partial<TradeReport> = {},
): TradeReport => ({
  title,
  filters: [],
  ...options,
  tabs: (
    [
      ['按销量', '销量', 'quantity'],
      ['按销售额', '销售额', 'amount'],
      ['按利润', '利润', 'profit'],
    ] as const
  ).map(([tab, label, measure], index) => ({
    title: tab,
    action,
    rows: `${action}List`,
    fields: { sort_order: index + 1 }, // ranks by quantity, amount or profit
    totals: (reply) => [[`${label}合计`, reply[`total_${measure}`]]],
    headings: ['序号', nameHeading, label],
    columns: (row) => [row[nameField], row[measure]],
  })),
})

/** Shows asterisks for an empty amount: the user may not see it. */
const maskedAmount = (sum: unknown) => (sum === '' ? '****' : sum)

const productLabel = ({ product_name, spec }: Row) => (spec ? `${product_name}/${spec}` : product_name)

/** Returns a report of stock movements by product, with their quantity and value. */
const stockMovementReport = (
  title: string,
  action: string,
  quantityLabel: string,
  quantityField: string,
): TradeReport => ({
  title,
  filters: ['keyword', 'category', 'warehouse'],
  reloadsOnReset: true,
  tabs: [
    {
      action,
      rows: `${action}List`,
      totals: (reply) => [
        ['总金额(元)', maskedAmount(reply.total_price)],
        ['总数量', reply.total_quantity],
      ],
      card: (row) => ({
        title: productLabel(row),
        lines: [
          ['销售金额', maskedAmount(row.cost_price)], // the value of all moved pieces
          [quantityLabel, `${row[quantityField]} ${row.unit}`],
        ],
      }),
    },
  ],
})

/** Returns a function that makes the report of sold or purchased goods or of returned ones, by the `op_type` of its page. */
const shipmentReports = (
  names: Record<DocumentType, [title: string, label: string]>,
  [summaryAction, summaryRows, movementsAction]: [string, string, string],
) =>
  ((op_type) => {
    const [title, label] =
      names[op_type === String(documentTypes.order) ? documentTypes.order : documentTypes.return]
    const common = {
      fields: { op_type: op_type ?? '' },
      totals: (reply: Row): Figure[] => [
        [`${label}总额(元)`, maskedAmount(reply.total_amount)],
        [`${label}数量`, reply.total_quantity],
      ],
    }
    return {
      title,
      filters: ['payee', 'status'],
      tabs: [
        {
          ...common,
          title: '汇总',
          action: summaryAction,
          rows: summaryRows,
          card: (row) => ({
            title: productLabel(row),
            lines: [
              [`${label}金额`, maskedAmount(row.amount)],
              ['数量', row.quantity],
            ],
          }),
        },
        {
          ...common,
          title: '流水',
          action: movementsAction,
          rows: movementsAction,
          card: (row) => ({
            title: row.product_name,
            lines: [
              ['单号', row.order_no],
              ['创建时间', row.date],
              ['数量', row.quantity],
              [`${label}金额`, maskedAmount(row.amount)],
              ['来往单位', row.payee_name],
            ],
          }),
        },
      ],
    }
  }) satisfies (op_type?: string) => TradeReport

export const grossProfit: TradeReport = {
  title: '销售出货毛利',
  filters: ['unit'],
  tabs: [
    {
      action: 'SalesGrossProfit',
      rows: 'SalesGrossProfitList',
      totals: (reply) => [
        ['销售数量', reply.total_quantity],
        ['金额(不含税)', reply.total_amount],
        ['成本(元)', reply.total_cost],
        ['毛利(元)', reply.total_profit],
      ],
      card: (row) => ({
        title: row.payee_name,
        at: ['数量', row.quantity],
        lines: [
          ['单号', row.order_no],
          ['时间', row.date],
          ['金额(不含税)', row.amount],
          ['成本', row.cost_price],
          ['毛利', row.gross_profit],
          ['毛利率', row.gross_profit_percent],
        ],
      }),
    },
  ],
}

export const customerRank = rankingReport('来往单位贡献', '来往单位名称', ['CustomerRanking', 'payee_name'])
export const employeeRank = rankingReport('员工业绩排行', '员工名称', ['EmployeeRanking', 'employee_name'])
export const productRank = rankingReport('产品畅销排行', '产品名称', ['ProductRanking', 'product_name'], {
  filters: ['keyword', 'category'],
  reloadsOnReset: true,
})

export const inboundSummary = stockMovementReport(
  '入库产品汇总',
  'InboundSummary',
  '入库数量',
  'inbound_count',
)
export const outboundSummary = stockMovementReport(
  '出库产品汇总',
  'OutboundSummary',
  '出库数量',
  'outbound_count',
)

export const salesShipments = shipmentReports(
  { [documentTypes.order]: ['销售出货汇总', '出货'], [documentTypes.return]: ['销售退货汇总', '退货'] },
  ['GetSalesProductList', 'SalesProductList', 'GetSalesProductFlow'],
)
export const purchaseShipments = shipmentReports(
  { [documentTypes.order]: ['采购进货汇总', '进货'], [documentTypes.return]: ['采购退货汇总', '退货'] },
  ['GetPurchaseProductList', 'PurchaseProductList', 'GetPurchaseProductFlow'],
)
