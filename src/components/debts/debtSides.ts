import type { Flag } from '@/shared/flagNames'
import { debtTypes, type DebtType } from '@/common/recordPages'
import type { PageName } from '@/shell/pages'

/** Labels, pages and actions that differ between receivables (0) and payables (1). */
export interface DebtSide {
  /** Query field `billType` of the detail page, and `bill_type` of the pages for bills. */
  billType: DebtType
  label: '应收款' | '应付款'
  /** First part of the labels of amounts, such as 应收总额. */
  amountPrefix: '应收' | '应付'
  flag: Flag
  entryForm: { page: PageName }
  listRequest: { action: 'GetReceivableList' | 'GetPayableList'; rows: 'ReceivableList' | 'PayableList' }
}

export const debtSides = {
  receivable: {
    billType: debtTypes.receivable,
    label: '应收款',
    amountPrefix: '应收',
    flag: 'sync_receivable',
    entryForm: { page: 'addReceivableBill' },
    listRequest: { action: 'GetReceivableList', rows: 'ReceivableList' },
  },
  payable: {
    billType: debtTypes.payable,
    label: '应付款',
    amountPrefix: '应付',
    flag: 'sync_pay',
    entryForm: { page: 'addPayBill' },
    listRequest: { action: 'GetPayableList', rows: 'PayableList' },
  },
} satisfies Record<string, DebtSide>
