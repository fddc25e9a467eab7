import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { EmployeeServiceUrl, FinanceServiceUrl } from '@/shared/services'
import { type BillSide, billSides } from '@/components/bills/billSides'
import type { PageName } from '@/shell/pages'
import type { EntryForm } from './entryForm'

// Income and expense are entered in one form. This is all that differs.

/** A record that a bill can be made from, as `relation_type` names it. */
export interface Source {
  service: string
  action: string
  /** The request's field with its id, and the reply's with the record. */
  id: string
  info: string
  detail: 'remark' | 'detail'
  /** What it decides besides amount, date, description, counterparty and project. */
  gives: (keyof EntryForm)[]
  /** It is filed under the categories of bills, and takes its own along. */
  filed?: true
}

export interface Side extends BillSide {
  module: 'income_list' | 'expenditure_list'
  save: 'SaveIncome' | 'SaveExpenditure'
  get: 'GetIncomeInfo' | 'GetExpenditureInfo'
  /** The reply's field with the bill. */
  info: 'IncomeInfo' | 'ExpenditureInfo'
  id: 'incomeId' | 'expenditureId'
  /** The company's own fields of such bills. */
  channel_id: 1 | 2
  advance: BillSide['advance'] & { show_other: 1 | 2; pick: Record<string, string | number> }
  /** What is open between the company and the counterparty can be settled at once. */
  debt: { name: '应收款' | '应付款'; module: ModuleKey; pick: Record<string, string | number> }
  /** A category whose bills belong to the room of the shareholders. */
  equity: { category: '股东投资' | '股东分红'; selectType: 0 | 1 }
  actual: '实收' | '实付'
  splitEditor: PageName
  instalments: PageName
  sources: Record<number, Source>
  flags: {
    always: Flag[]
    /** Besides, for a bill made from another record. */
    linked: (relation_type: number, several: boolean) => Flag[]
  }
}

const department: Source['gives'] = ['department_id', 'department_name']
const debt = { service: FinanceServiceUrl, detail: 'remark' } as const

export const sides: Record<'income' | 'spend', Side> = {
  income: {
    ...billSides.income,
    module: 'income_list',
    save: 'SaveIncome',
    get: 'GetIncomeInfo',
    info: 'IncomeInfo',
    id: 'incomeId',
    channel_id: 1,
    advance: {
      ...billSides.income.advance,
      show_other: 1,
      pick: { comeType: 3, add_type: 'refund_pre_receive_consume' },
    },
    debt: {
      name: '应收款',
      module: 'receivable_list',
      pick: { comeType: 5, add_type: 'receive_debt', default_type: 1 },
    },
    equity: { category: '股东投资', selectType: 0 },
    actual: '实收',
    splitEditor: 'payTypeIncomeBill',
    instalments: 'incomeDividePeriodDetail',
    sources: {
      1: {
        ...debt,
        action: 'GetReceivableInfo',
        id: 'receivableId',
        info: 'ReceivableInfo',
        gives: department,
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
    save: 'SaveExpenditure',
    get: 'GetExpenditureInfo',
    info: 'ExpenditureInfo',
    id: 'expenditureId',
    channel_id: 2,
    advance: {
      ...billSides.spend.advance,
      show_other: 2,
      pick: { comeType: 4, add_type: 'refund_pre_pay_consume' },
    },
    debt: {
      name: '应付款',
      module: 'payable_list',
      pick: { comeType: 5, add_type: 'pay_debt', default_type: 2 },
    },
    equity: { category: '股东分红', selectType: 1 },
    actual: '实付',
    splitEditor: 'payTypeBill',
    instalments: 'spendDividePeriodDetail',
    sources: {
      1: { ...debt, action: 'GetPayableInfo', id: 'payableId', info: 'PayableInfo', gives: [] },
      2: {
        service: EmployeeServiceUrl,
        action: 'GetReimbursementInfo',
        id: 'reimbursementId',
        info: 'reimbursementInfo',
        detail: 'detail',
        gives: [...department, 'payee_project_id', 'payee_project_name'],
        filed: true,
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
