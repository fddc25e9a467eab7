// Converts the statistics in a reply to titles and `rows` of `<Breakdown>` tables.

type AmountStatistic = { category_name?: unknown; name?: unknown; amount: unknown }
type QuantityStatistic = { field_title: unknown; field_value: unknown }

/** Converts statistics to rows of a name and an amount. Returns undefined if the reply has none. */
export const amountRows = (rows: AmountStatistic[] | undefined) =>
  rows?.map(({ category_name, name, amount }) => [category_name || name, amount])
/** Converts totals of custom number fields to rows of a title and a total. Returns undefined if the reply has none. */
export const quantityRows = (rows: QuantityStatistic[] | undefined) =>
  rows?.map(({ field_title, field_value }) => [field_title, field_value])

interface BillStatistics {
  IncomeTypeStatisticList?: AmountStatistic[]
  ExpenditureTypeStatisticList?: AmountStatistic[]
  IncomeSponsorStatisticList?: AmountStatistic[]
  ExpenditureSponsorStatisticList?: AmountStatistic[]
  IncomeNumberStatisticList?: QuantityStatistic[]
  ExpenditureNumberStatisticList?: QuantityStatistic[]
}

/** Returns the props of two `<Breakdown>` tables: income by category, and expenses by category. */
export const categoryTables = (info: BillStatistics) => [
  { title: '收入统计(按收入分类)', rows: amountRows(info.IncomeTypeStatisticList) },
  { title: '支出统计(按支出分类)', rows: amountRows(info.ExpenditureTypeStatisticList) },
]
/**
 * Returns the props of four `<Breakdown>` tables:
 * - income by handler
 * - expenses by handler
 * - totals of the custom number fields of income
 * - totals of the custom number fields of expenses
 */
export const handlerAndNumberTables = (info: BillStatistics) => [
  { title: '收入统计(按经手人)', rows: amountRows(info.IncomeSponsorStatisticList) },
  { title: '支出统计(按经手人)', rows: amountRows(info.ExpenditureSponsorStatisticList) },
  { title: '收入自定义属性数量统计', rows: quantityRows(info.IncomeNumberStatisticList) },
  { title: '支出自定义属性数量统计', rows: quantityRows(info.ExpenditureNumberStatisticList) },
]
