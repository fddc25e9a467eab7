import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { EmployeeServiceUrl, FinanceServiceUrl } from '@/shared/services'
import { type BillSide, billSides } from '@/components/bills/billSides'
import type { PageName } from '@/shell/pages'
import type { BillFormFields } from './billEntryForm'

// Income and expense bills have one entry form. These are its labels, actions and pages that differ.

/** A kind of record that a bill can be made from. `relation_type` is its key in `sources`. */
export interface BillSource {
  service: string
  action: string
  /** Request field with the id of the record, and reply field with the record. */
  idField: string
  infoField: string
  detailField: 'remark' | 'detail'
  /** Fields that are copied to the bill, in addition to amount, date, remark, counterparty and project. */
  copiedFields: (keyof BillFormFields)[]
  /** The record has a category of bills, which is copied as well. */
  hasBillCategory?: true
}

export interface BillEntrySide extends BillSide {
  module: 'income_list' | 'expenditure_list'
  saveAction: 'SaveIncome' | 'SaveExpenditure'
  infoAction: 'GetIncomeInfo' | 'GetExpenditureInfo'
  /** Reply field with the bill. */
  infoField: 'IncomeInfo' | 'ExpenditureInfo'
  idField: 'incomeId' | 'expenditureId'
  /** Number of the custom fields of such bills. */
  channel_id: 1 | 2
  advanceAccount: BillSide['advanceAccount'] & { show_other: 1 | 2; pick: Record<string, string | number> }
  /** The debts that the bill can settle. `pick` is the query for the picker of counterparties. */
  debt: { name: '应收款' | '应付款'; module: ModuleKey; pick: Record<string, string | number> }
  /** Bills with this category must be entered as payments of shareholders. */
  equity: { category: '股东投资' | '股东分红'; selectType: 0 | 1 }
  actualLabel: '实收' | '实付'
  splitPage: PageName
  instalmentPage: PageName
  sources: Record<number, BillSource>
  flags: {
    always: Flag[]
    /** Events for a bill that was made from another record. */
    linked: (relation_type: number, several: boolean) => Flag[]
  }
}

const department: BillSource['copiedFields'] = ['department_id', 'department_name']
const debt = { service: FinanceServiceUrl, detailField: 'remark' } as const

export const billEntrySides: Record<'income' | 'spend', BillEntrySide> = {
  income: {
    ...billSides.income,
    module: 'income_list',
    saveAction: 'SaveIncome',
    infoAction: 'GetIncomeInfo',
    infoField: 'IncomeInfo',
    idField: 'incomeId',
    channel_id: 1,
    advanceAccount: {
      ...billSides.income.advanceAccount,
      show_other: 1,
      pick: { comeType: 3, add_type: 'refund_pre_receive_consume' },
    },
    debt: {
      name: '应收款',
      module: 'receivable_list',
      pick: { comeType: 5, add_type: 'receive_debt', default_type: 1 },
    },
    equity: { category: '股东投资', selectType: 0 },
    actualLabel: '实收',
    splitPage: 'payTypeIncomeBill',
    instalmentPage: 'incomeDividePeriodDetail',
    sources: {
      1: {
        ...debt,
        action: 'GetReceivableInfo',
        idField: 'receivableId',
        infoField: 'ReceivableInfo',
        copiedFields: department,
      },
    },
    flags: {
      always: ['sync_income_bill', 'sync_income_bill_project', 'sync_statistic_summary'],
      linked: () => ['sync_receivable'],
    },
  },
  spend: {
    ...billSides.spend,
    module: 'expenditure_list',
    saveAction: 'SaveExpenditure',
    infoAction: 'GetExpenditureInfo',
    infoField: 'ExpenditureInfo',
    idField: 'expenditureId',
    channel_id: 2,
    advanceAccount: {
      ...billSides.spend.advanceAccount,
      show_other: 2,
      pick: { comeType: 4, add_type: 'refund_pre_pay_consume' },
    },
    debt: {
      name: '应付款',
      module: 'payable_list',
      pick: { comeType: 5, add_type: 'pay_debt', default_type: 2 },
    },
    equity: { category: '股东分红', selectType: 1 },
    actualLabel: '实付',
    splitPage: 'payTypeBill',
    instalmentPage: 'spendDividePeriodDetail',
    sources: {
      1: {
        ...debt,
        action: 'GetPayableInfo',
        idField: 'payableId',
        infoField: 'PayableInfo',
        copiedFields: [],
      },
      2: {
        service: EmployeeServiceUrl,
        action: 'GetReimbursementInfo',
        idField: 'reimbursementId',
        infoField: 'reimbursementInfo',
        detailField: 'detail',
        copiedFields: [...department, 'payee_project_id', 'payee_project_name'],
        hasBillCategory: true,
      },
    },
    flags: {
      always: ['sync_spend_bill', 'sync_spend_bill_project', 'sync_statistic_summary'],
      linked: (relation_type, several) =>
        several
          ? ['sync_declare', 'sync_pay']
          : ['sync_pay', ...(relation_type === 12 ? (['sync_out_task_detail'] as const) : [])],
    },
  },
}
