/**
 * The kinds of record that can have custom fields. `channel` is their code in requests, and `usage` the switch of a field
 * that shows it in this kind. `label` is used on chips and filters, `title` on the page that manages the fields.
 */
export const customFieldChannels = [
  { channel: 1, label: '收入', usage: 'show_in_income', title: '收入账单自定义属性' },
  { channel: 2, label: '支出', usage: 'show_in_expenditure', title: '支出账单自定义属性' },
  { channel: 5, label: '报销', usage: 'show_in_reimbursement', title: '报销账单自定义属性' },
  { channel: 8, label: '产品', usage: 'show_in_product', title: '产品自定义属性' },
  { channel: 13, label: '应收款', usage: 'show_in_receivable', title: '应收款自定义属性' },
  { channel: 14, label: '应付款', usage: 'show_in_payable', title: '应付款自定义属性' },
  { channel: 9, label: '投资', usage: 'show_in_investment', title: '投资自定义属性' },
  { channel: 10, label: '分红', usage: 'show_in_bonus', title: '分红自定义属性' },
  { channel: 6, label: '销售', usage: 'show_in_sales', title: '销售单自定义属性' },
  { channel: 7, label: '采购', usage: 'show_in_purchase', title: '采购单自定义属性' },
  { channel: 3, label: '预收款', usage: 'show_in_prereceivable', title: '预收账户自定义属性' },
  { channel: 4, label: '预付款', usage: 'show_in_prepayable', title: '预付账户自定义属性' },
  { channel: 18, label: '合同', usage: 'show_in_contract', title: '合同自定义属性' },
  { channel: 19, label: '发票', usage: 'show_in_invoice', title: '发票自定义属性' },
  { channel: 17, label: '员工借款', usage: 'show_in_loan', title: '借款自定义属性' },
  { channel: 11, label: '其它入库', usage: 'show_in_inbound', title: '其他入库自定义属性' },
  { channel: 12, label: '其它出库', usage: 'show_in_outbound', title: '其他出库自定义属性' },
  { channel: 24, label: '项目', usage: 'show_in_project', title: '项目自定义属性' },
] as const

export type CustomFieldUsage = (typeof customFieldChannels)[number]['usage']

/** Returns the channel whose field definitions a channel uses. Expense claims use those of expense bills. */
export const definitionChannel = (channel: number) => (channel === 5 ? 2 : channel)
