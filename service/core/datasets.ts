import type { Kind } from './kind'

interface DatasetInfo {
  /** The heading under which the app lists the dataset. */
  module: string
  title: string
  /** Code of the dataset in requests to copy it. Those without one can only be cleared. */
  copyCode?: number
}

/**
 * Groups of records that users choose when they copy data into another book or clear it. Each kind of record declares its
 * `dataset`. Owned records are cleared with their owner.
 */
export const datasets = {
  income: { module: '账单', title: '收入账单', copyCode: 6 },
  expenditure: { module: '账单', title: '支出账单', copyCode: 7 },
  timing: { module: '账单', title: '定时账单' },
  receivable: { module: '往来账款', title: '应收款', copyCode: 8 },
  payable: { module: '往来账款', title: '应付款', copyCode: 9 },
  offset: { module: '往来账款', title: '坏账和对冲' },
  prereceivable: { module: '往来账款', title: '预收款' },
  prepayable: { module: '往来账款', title: '预付款' },
  invoice: { module: '往来账款', title: '发票' },
  transfer: { module: '资金', title: '账户转账' },
  equity: { module: '资金', title: '股东投资和分红' },
  sales: { module: '进销存', title: '销售单据' },
  purchase: { module: '进销存', title: '采购单据' },
  contract: { module: '进销存', title: '合同' },
  stock: { module: '进销存', title: '其它出入库、盘点、调拨和组装' },
  production: { module: '生产', title: '生产任务' },
  bom: { module: '生产', title: '物料清单和工序' },
  member: { module: '会员', title: '会员资料' },
  memberLedger: { module: '会员', title: '会员充值、积分和套餐' },
  claim: { module: '员工', title: '报销单' },
  loan: { module: '员工', title: '借款和备用金' },
  wages: { module: '员工', title: '工资和提成' },
  punch: { module: '员工', title: '外勤打卡' },
  reminder: { module: '办公', title: '提醒' },
  asset: { module: '办公', title: '固定资产' },
  report: { module: '办公', title: '工作汇报' },
  form: { module: '办公', title: '审批单' },
  counterparty: { module: '基础数据', title: '往来单位', copyCode: 3 },
  staff: { module: '基础数据', title: '员工和部门', copyCode: 4 },
  product: { module: '基础数据', title: '产品、分类和单位', copyCode: 2 },
  warehouse: { module: '基础数据', title: '仓库' },
  project: { module: '基础数据', title: '项目' },
  account: { module: '基础数据', title: '支付账户' },
  heading: { module: '基础数据', title: '账单分类和经手人', copyCode: 5 },
  list: { module: '基础数据', title: '其他分类和标签' },
} as const satisfies Record<string, DatasetInfo>
export type Dataset = keyof typeof datasets

/**
 * Returns the dataset of a record by its kind and its column `type`; undefined if it is only deleted with the whole book.
 */
export const datasetOf = ({ dataset }: Kind, type?: unknown): Dataset | undefined =>
  (typeof dataset === 'object' ? (dataset[String(type)] ?? dataset.other) : dataset) || undefined
