import type { Flag } from '@/shared/flagNames'
import type { PageName } from '@/shell/pages'

/** What everybody has to know of receivables (0) and payables (1). */
export interface DebtTwin {
  /** `billType` to the detail, `bill_type` to the pages of bills. */
  billType: 0 | 1
  what: '应收款' | '应付款'
  /** In front of amounts: 应收总额. */
  owed: '应收' | '应付'
  flag: Flag
  entry: { page: PageName }
  debts: { action: 'GetReceivableList' | 'GetPayableList'; rows: 'ReceivableList' | 'PayableList' }
}

export const debtTwins = {
  receivable: {
    billType: 0,
    what: '应收款',
    owed: '应收',
    flag: 'sync_receivable',
    entry: { page: 'addReceivableBill' },
    debts: { action: 'GetReceivableList', rows: 'ReceivableList' },
  },
  payable: {
    billType: 1,
    what: '应付款',
    owed: '应付',
    flag: 'sync_pay',
    entry: { page: 'addPayBill' },
    debts: { action: 'GetPayableList', rows: 'PayableList' },
  },
} satisfies Record<string, DebtTwin>
