/** Kinds of record with custom fields, by their code in requests (`channel_id`). */
export const channelIds = {
  income: 1,
  expense: 2,
  advanceReceived: 3,
  advancePaid: 4,
  expenseClaim: 5,
  sales: 6,
  purchase: 7,
  product: 8,
  investment: 9,
  dividend: 10,
  inbound: 11,
  outbound: 12,
  receivable: 13,
  payable: 14,
  loan: 17,
  /** Contracts, and the purchase list. */
  contract: 18,
  invoice: 19,
  /** Additional fields of the occurrences of a schedule. */
  occurrence: 20,
  project: 24,
} as const
export type ChannelId = (typeof channelIds)[keyof typeof channelIds]

/**
 * The kinds of record that can have custom fields. `channel` is their code in requests, and `usage` the switch of a field
 * that shows it in this kind. `label` is used on chips and filters, `title` on the page that manages the fields.
 */
export const customFieldChannels = [
  { channel: channelIds.income, label: '收入', usage: 'show_in_income', title: '收入账单自定义属性' },
  { channel: channelIds.expense, label: '支出', usage: 'show_in_expenditure', title: '支出账单自定义属性' },
  {
    channel: channelIds.expenseClaim,
    label: '报销',
    usage: 'show_in_reimbursement',
    title: '报销账单自定义属性',
  },
  { channel: channelIds.product, label: '产品', usage: 'show_in_product', title: '产品自定义属性' },
  { channel: channelIds.receivable, label: '应收款', usage: 'show_in_receivable', title: '应收款自定义属性' },
  { channel: channelIds.payable, label: '应付款', usage: 'show_in_payable', title: '应付款自定义属性' },
  { channel: channelIds.investment, label: '投资', usage: 'show_in_investment', title: '投资自定义属性' },
  { channel: channelIds.dividend, label: '分红', usage: 'show_in_bonus', title: '分红自定义属性' },
  { channel: channelIds.sales, label: '销售', usage: 'show_in_sales', title: '销售单自定义属性' },
  { channel: channelIds.purchase, label: '采购', usage: 'show_in_purchase', title: '采购单自定义属性' },
  {
    channel: channelIds.advanceReceived,
    label: '预收款',
    usage: 'show_in_prereceivable',
    title: '预收账户自定义属性',
  },
  {
    channel: channelIds.advancePaid,
    label: '预付款',
    usage: 'show_in_prepayable',
    title: '预付账户自定义属性',
  },
  { channel: channelIds.contract, label: '合同', usage: 'show_in_contract', title: '合同自定义属性' },
  { channel: channelIds.invoice, label: '发票', usage: 'show_in_invoice', title: '发票自定义属性' },
  { channel: channelIds.loan, label: '员工借款', usage: 'show_in_loan', title: '借款自定义属性' },
  { channel: channelIds.inbound, label: '其它入库', usage: 'show_in_inbound', title: '其他入库自定义属性' },
  { channel: channelIds.outbound, label: '其它出库', usage: 'show_in_outbound', title: '其他出库自定义属性' },
  { channel: channelIds.project, label: '项目', usage: 'show_in_project', title: '项目自定义属性' },
] as const

export type CustomFieldUsage = (typeof customFieldChannels)[number]['usage']

/** Returns the channel whose field definitions a channel uses. Expense claims use those of expense bills. */
export const definitionChannel = (channel: number) =>
  channel === channelIds.expenseClaim ? channelIds.expense : channel
