// The reports of trade and stock: what each asks for, and what it tells.

type Row = Record<string, any>
type Figure = [label: string, value: unknown]

/** What can be chosen besides the days: `unit` is a counterparty with its sub-units. */
export type TradeFilter = 'keyword' | 'category' | 'warehouse' | 'payee' | 'unit' | 'status'

interface Tab {
  title?: string
  action: string
  rows: string
  fields?: Record<string, number | string>
  /** What all come to, above the entries. */
  totals: (reply: Row) => Figure[]
  /** Plain columns, by their heads; or a card for each entry. */
  heads?: string[]
  columns?: (row: Row) => (string | number)[]
  card?: (row: Row) => { title: string; at?: Figure; lines: Figure[] }
}
export interface TradeReport {
  title: string
  filters: TradeFilter[]
  /** "重置" asks anew. */
  resets?: true
  tabs: Tab[]
}

/** Who, or what, has sold most: by quantity, amount or profit. */
const ranking = (
  title: string,
  name: string,
  [action, field]: [action: string, field: string],
  more: Partial<TradeReport> = {},
): TradeReport => ({
  title,
  filters: [],
  ...more,
  tabs: (
    [
      ['按销量', '销量', 'quantity'],
      ['按销售额', '销售额', 'amount'],
      ['按利润', '利润', 'profit'],
    ] as const
  ).map(([tab, label, measure], place) => ({
    title: tab,
    action,
    rows: `${action}List`,
    fields: { sort_order: place + 1 },
    totals: (reply) => [[`${label}合计`, reply[`total_${measure}`]]],
    heads: ['序号', name, label],
    columns: (row) => [row[field], row[measure]],
  })),
})

/** Money that isn't for the user comes as nothing. */
const money = (sum: unknown) => (sum === '' ? '****' : sum)

const named = ({ product_name, spec }: Row) => (spec ? `${product_name}/${spec}` : product_name)

/** What has come into stock, or left it, product by product. */
const moved = (title: string, action: string, label: string, field: string): TradeReport => ({
  title,
  filters: ['keyword', 'category', 'warehouse'],
  resets: true,
  tabs: [
    {
      action,
      rows: `${action}List`,
      totals: (reply) => [
        ['总金额(元)', money(reply.total_price)],
        ['总数量', reply.total_quantity],
      ],
      card: (row) => ({
        title: named(row),
        lines: [
          ['销售金额', money(row.cost_price)],
          [label, `${row[field]} ${row.unit}`],
        ],
      }),
    },
  ],
})

/** What was traded, by product and line by line: 1 the goods themselves, 2 what came back. */
const shipments = (
  names: Record<1 | 2, [title: string, what: string]>,
  [list, rows, flow]: [string, string, string],
) =>
  ((op_type) => {
    const [title, what] = names[op_type === '1' ? 1 : 2]
    const common = {
      fields: { op_type: op_type ?? '' },
      totals: (reply: Row): Figure[] => [
        [`${what}总额(元)`, money(reply.total_amount)],
        [`${what}数量`, reply.total_quantity],
      ],
    }
    return {
      title,
      filters: ['payee', 'status'],
      tabs: [
        {
          ...common,
          title: '汇总',
          action: list,
          rows,
          card: (row) => ({
            title: named(row),
            lines: [
              [`${what}金额`, money(row.amount)],
              ['数量', row.quantity],
            ],
          }),
        },
        {
          ...common,
          title: '流水',
          action: flow,
          rows: flow,
          card: (row) => ({
            title: row.product_name,
            lines: [
              ['单号', row.order_no],
              ['创建时间', row.date],
              ['数量', row.quantity],
              [`${what}金额`, money(row.amount)],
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

export const customerRank = ranking('来往单位贡献', '来往单位名称', ['CustomerRanking', 'payee_name'])
export const employeeRank = ranking('员工业绩排行', '员工名称', ['EmployeeRanking', 'employee_name'])
export const productRank = ranking('产品畅销排行', '产品名称', ['ProductRanking', 'product_name'], {
  filters: ['keyword', 'category'],
  resets: true,
})

export const inboundSummary = moved('入库产品汇总', 'InboundSummary', '入库数量', 'inbound_count')
export const outboundSummary = moved('出库产品汇总', 'OutboundSummary', '出库数量', 'outbound_count')

export const salesShipments = shipments({ 1: ['销售出货汇总', '出货'], 2: ['销售退货汇总', '退货'] }, [
  'GetSalesProductList',
  'SalesProductList',
  'GetSalesProductFlow',
])
export const purchaseShipments = shipments({ 1: ['采购进货汇总', '进货'], 2: ['采购退货汇总', '退货'] }, [
  'GetPurchaseProductList',
  'PurchaseProductList',
  'GetPurchaseProductFlow',
])
