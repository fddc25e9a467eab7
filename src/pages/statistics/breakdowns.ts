// What the reports of bills are made of: each heading with its lines.

type Named = { category_name?: unknown; name?: unknown; amount: unknown }
type Counted = { field_title: unknown; field_value: unknown }

/** Lists that a reply lacks are empty. */
export const amounts = (rows: Named[] | undefined) =>
  rows?.map(({ category_name, name, amount }) => [category_name || name, amount])
export const numbers = (rows: Counted[] | undefined) =>
  rows?.map(({ field_title, field_value }) => [field_title, field_value])

interface Statistic {
  IncomeTypeStatisticList?: Named[]
  ExpenditureTypeStatisticList?: Named[]
  IncomeSponsorStatisticList?: Named[]
  ExpenditureSponsorStatisticList?: Named[]
  IncomeNumberStatisticList?: Counted[]
  ExpenditureNumberStatisticList?: Counted[]
}

export const byCategory = (info: Statistic) => [
  { title: '收入统计(按收入分类)', rows: amounts(info.IncomeTypeStatisticList) },
  { title: '支出统计(按支出分类)', rows: amounts(info.ExpenditureTypeStatisticList) },
]
export const byHandler = (info: Statistic) => [
  { title: '收入统计(按经手人)', rows: amounts(info.IncomeSponsorStatisticList) },
  { title: '支出统计(按经手人)', rows: amounts(info.ExpenditureSponsorStatisticList) },
  { title: '收入自定义属性数量统计', rows: numbers(info.IncomeNumberStatisticList) },
  { title: '支出自定义属性数量统计', rows: numbers(info.ExpenditureNumberStatisticList) },
]
