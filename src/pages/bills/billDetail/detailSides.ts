import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { type Side, sides } from '../entrySides'

/** What the details of income and expense bills differ in, besides what their entry does. */
export interface DetailSide extends Side {
  /** The actions of those who decide on it. */
  decide: Record<'audit' | 'ask' | 'revoke' | 'remove' | 'reopen', string>
  /** Which of two it is to contracts, to the settlement of debts and to shared links. */
  code: 1 | 2
  /** Raised when a debt was changed. */
  debtFlag: Flag
  /** What a deletion changes besides. */
  deletion: Flag[]
  debtModule: ModuleKey
  /** How the amounts of a debt are called. */
  owed: '应收' | '应付'
  settle: '收回应收款' | '偿还应付款'
  nothingOwed: string
}

export const detailSides: Record<0 | 1, DetailSide> = {
  0: {
    ...sides.income,
    decide: {
      audit: 'AuditIncome',
      ask: 'ApplyRevokeIncome',
      revoke: 'AuditRevokeIncome',
      remove: 'DeleteIncome',
      reopen: 'IncomeChangeStatus',
    },
    code: 1,
    debtFlag: 'sync_receivable',
    deletion: [],
    debtModule: 'receivable_list',
    owed: '应收',
    settle: '收回应收款',
    nothingOwed: '该来往单位可收回的应款为0',
  },
  1: {
    ...sides.spend,
    decide: {
      audit: 'AuditExpenditure',
      ask: 'ApplyRevokeExpenditure',
      revoke: 'AuditRevokeExpenditure',
      remove: 'DeleteExpenditure',
      reopen: 'ExpenditureChangeStatus',
    },
    code: 2,
    debtFlag: 'sync_pay',
    deletion: ['sync_out_task_detail', 'sync_pay'],
    debtModule: 'payable_list',
    owed: '应付',
    settle: '偿还应付款',
    nothingOwed: '该来往单位可偿还的应付款为0',
  },
}
