import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { type BillEntrySide, billEntrySides } from '../billEntrySides'

/** Labels and actions of the detail page that differ between income and expense bills. */
export interface BillDetailSide extends BillEntrySide {
  /** Actions that approve, revoke, delete or reopen a bill. */
  decisionActions: Record<'audit' | 'ask' | 'revoke' | 'remove' | 'reopen', string>
  /** 1 income, 2 expense: in contracts, settlements and shared links. */
  code: 1 | 2
  /** Event that is raised when a debt was changed. */
  debtFlag: Flag
  /** More events that are raised when the bill was deleted. */
  deletionFlags: Flag[]
  debtModule: ModuleKey
  /** First part of the labels of a debt's amounts. */
  amountPrefix: '应收' | '应付'
  settleLabel: '收回应收款' | '偿还应付款'
  nothingOwedMessage: string
}

export const billDetailSides: Record<0 | 1, BillDetailSide> = {
  0: {
    ...billEntrySides.income,
    decisionActions: {
      audit: 'AuditIncome',
      ask: 'ApplyRevokeIncome',
      revoke: 'AuditRevokeIncome',
      remove: 'DeleteIncome',
      reopen: 'IncomeChangeStatus',
    },
    code: 1,
    debtFlag: 'sync_receivable',
    deletionFlags: [],
    debtModule: 'receivable_list',
    amountPrefix: '应收',
    settleLabel: '收回应收款',
    nothingOwedMessage: '该来往单位可收回的应款为0',
  },
  1: {
    ...billEntrySides.spend,
    decisionActions: {
      audit: 'AuditExpenditure',
      ask: 'ApplyRevokeExpenditure',
      revoke: 'AuditRevokeExpenditure',
      remove: 'DeleteExpenditure',
      reopen: 'ExpenditureChangeStatus',
    },
    code: 2,
    debtFlag: 'sync_pay',
    deletionFlags: ['sync_out_task_detail', 'sync_pay'],
    debtModule: 'payable_list',
    amountPrefix: '应付',
    settleLabel: '偿还应付款',
    nothingOwedMessage: '该来往单位可偿还的应付款为0',
  },
}
