import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { EmployeeServiceUrl, FinanceServiceUrl } from '@/shared/services'
import { channelIds, type ChannelId } from '@/shared/customFields'
import { billRelationTypes } from '@/shared/bills'
import { counterpartyRoles } from '@/shared/counterparties'
import { type AdvanceSideCode, advanceSideCodes } from '@/shared/advanceOperations'
import { equityTypes, type EquityType } from '@/common/recordPages'
import { partyPickerTypes } from '@/components/counterparties/partyTypes'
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
  channel_id: ChannelId
  advanceAccount: BillSide['advanceAccount'] & {
    show_other: AdvanceSideCode
    pick: Record<string, string | number>
  }
  /** The debts that the bill can settle. */
  debt: {
    name: '应收款' | '应付款'
    /** Category of bills that pay debts. */
    category: '收回应收款' | '偿还应付款'
    module: ModuleKey
    listAction: 'GetReceivableList' | 'GetPayableList'
    /** Field of a stored bill that is 1 if the bill has settled debts. */
    settledField: 'receive_debt' | 'pay_debt'
    /** Query for the picker of counterparties. */
    pick: Record<string, string | number>
  }
  /** Bills with this category must be entered as payments of shareholders. */
  equity: { category: '股东投资' | '股东分红'; selectType: EquityType }
  actualLabel: '实收' | '实付'
  splitPage: PageName
  instalmentPage: PageName
  /** The records that such a bill can be made from, by the `relation_type` of the bill. */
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
    channel_id: channelIds.income,
    advanceAccount: {
      ...billSides.income.advanceAccount,
      show_other: advanceSideCodes.received,
      pick: { comeType: partyPickerTypes.useReceivedAdvance, add_type: 'refund_pre_receive_consume' },
    },
    debt: {
      name: '应收款',
      category: '收回应收款',
      module: 'receivable_list',
      listAction: 'GetReceivableList',
      settledField: 'receive_debt',
      pick: {
        comeType: partyPickerTypes.showDebt,
        add_type: 'receive_debt',
        default_type: counterpartyRoles.customer,
      },
    },
    equity: { category: '股东投资', selectType: equityTypes.investment },
    actualLabel: '实收',
    splitPage: 'payTypeIncomeBill',
    instalmentPage: 'incomeDividePeriodDetail',
    sources: {
      [billRelationTypes.debt]: {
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
    channel_id: channelIds.expense,
    advanceAccount: {
      ...billSides.spend.advanceAccount,
      show_other: advanceSideCodes.paid,
      pick: { comeType: partyPickerTypes.usePaidAdvance, add_type: 'refund_pre_pay_consume' },
    },
    debt: {
      name: '应付款',
      category: '偿还应付款',
      module: 'payable_list',
      listAction: 'GetPayableList',
      settledField: 'pay_debt',
      pick: {
        comeType: partyPickerTypes.showDebt,
        add_type: 'pay_debt',
        default_type: counterpartyRoles.supplier,
      },
    },
    equity: { category: '股东分红', selectType: equityTypes.dividend },
    actualLabel: '实付',
    splitPage: 'payTypeBill',
    instalmentPage: 'spendDividePeriodDetail',
    sources: {
      [billRelationTypes.debt]: {
        ...debt,
        action: 'GetPayableInfo',
        idField: 'payableId',
        infoField: 'PayableInfo',
        copiedFields: [],
      },
      [billRelationTypes.expenseClaim]: {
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
          : [
              'sync_pay',
              ...(relation_type === billRelationTypes.outsourcing ? (['sync_out_task_detail'] as const) : []),
            ],
    },
  },
}
