import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { type ShareType, shareTypes } from '@/shared/shares'
import { type ContractType, contractTypes } from '@/shared/documents'
import { type SettlementType, settlementTypes } from '@/components/settlement/settlementTypes'
import { billTypes, type BillType } from '@/common/recordPages'
import { type BillEntrySide, billEntrySides } from '../billEntrySides'

/** Labels and actions of the detail page that differ between income and expense bills. */
export interface BillDetailSide extends BillEntrySide {
  /** Actions that approve, revoke, delete or reopen a bill. */
  decisionActions: Record<'audit' | 'ask' | 'revoke' | 'remove' | 'reopen', string>
  /** Which debts the bill can settle, for the page that selects them. */
  settlementType: SettlementType
  share_type: ShareType
  /** Type of the contracts that such bills belong to. */
  contract_type: ContractType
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

export const billDetailSides: Record<BillType, BillDetailSide> = {
  [billTypes.income]: {
    ...billEntrySides.income,
    decisionActions: {
      audit: 'AuditIncome',
      ask: 'ApplyRevokeIncome',
      revoke: 'AuditRevokeIncome',
      remove: 'DeleteIncome',
      reopen: 'IncomeChangeStatus',
    },
    settlementType: settlementTypes.receive,
    share_type: shareTypes.income,
    contract_type: contractTypes.sales,
    debtFlag: 'sync_receivable',
    deletionFlags: [],
    debtModule: 'receivable_list',
    amountPrefix: '应收',
    settleLabel: '收回应收款',
    nothingOwedMessage: '该来往单位可收回的应款为0',
  },
  [billTypes.expense]: {
    ...billEntrySides.spend,
    decisionActions: {
      audit: 'AuditExpenditure',
      ask: 'ApplyRevokeExpenditure',
      revoke: 'AuditRevokeExpenditure',
      remove: 'DeleteExpenditure',
      reopen: 'ExpenditureChangeStatus',
    },
    settlementType: settlementTypes.pay,
    share_type: shareTypes.expense,
    contract_type: contractTypes.purchase,
    debtFlag: 'sync_pay',
    deletionFlags: ['sync_out_task_detail', 'sync_pay'],
    debtModule: 'payable_list',
    amountPrefix: '应付',
    settleLabel: '偿还应付款',
    nothingOwedMessage: '该来往单位可偿还的应付款为0',
  },
}
