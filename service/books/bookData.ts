import type { Kind } from './kind'

interface Entry {
  /** The heading that it stands under, and what people call it. */
  module: string
  title: string
  /** The code under which it is copied; what has none stays in its book. */
  copy?: number
}

/**
 * What a book holds, as people choose it to copy it into another book or to clear it. Each kind of record names its entry
 * as `data`; what belongs to another record goes with that one.
 */
export const bookData = {
  income: { module: '账单', title: '收入账单', copy: 6 },
  expenditure: { module: '账单', title: '支出账单', copy: 7 },
  timing: { module: '账单', title: '定时账单' },
  receivable: { module: '往来账款', title: '应收款', copy: 8 },
  payable: { module: '往来账款', title: '应付款', copy: 9 },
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
  counterparty: { module: '基础数据', title: '往来单位', copy: 3 },
  staff: { module: '基础数据', title: '员工和部门', copy: 4 },
  product: { module: '基础数据', title: '产品、分类和单位', copy: 2 },
  warehouse: { module: '基础数据', title: '仓库' },
  project: { module: '基础数据', title: '项目' },
  account: { module: '基础数据', title: '支付账户' },
  heading: { module: '基础数据', title: '账单分类和经手人', copy: 5 },
  list: { module: '基础数据', title: '其他分类和标签' },
} as const satisfies Record<string, Entry>
export type BookData = keyof typeof bookData

/** Which entry a record is part of, by its kind and that kind's `type`; none where only the whole book clears it. */
export const dataOf = ({ data }: Kind, type?: unknown): BookData | undefined =>
  (typeof data === 'object' ? (data[String(type)] ?? data.other) : data) || undefined
