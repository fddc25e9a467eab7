/** Labels and service actions that differ between the aging of receivables and of payables. */
export const agingSides = {
  receivable: {
    kind: 'receivable',
    flag: 'sync_receivable',
    title: '应收账龄',
    action: 'GetReceivableAging',
    rows: 'ReceivableAgingList',
    category_type: 'receivabletype',
    categories: '应收款类别',
    amount: '应收',
  },
  payable: {
    kind: 'payable',
    flag: 'sync_pay',
    title: '应付账龄',
    action: 'GetPayableAging',
    rows: 'PayableAgingList',
    category_type: 'payabletype',
    categories: '应付款类别',
    amount: '应付',
  },
} as const
export type AgingSide = (typeof agingSides)[keyof typeof agingSides]
