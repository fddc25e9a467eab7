import { channelIds, type ChannelId } from '@/shared/customFields'
import { timingTypes, type TimingType } from '@/shared/timingRule'
import { type CounterpartyRole, counterpartyRoles } from '@/shared/counterparties'
import { equityTypes } from '@/common/recordPages'
import type { ShareholderCategory } from '@/components/moneyForm/shareholderBills'
import type { PageName } from '@/shell/pages'

// What differs between schedules of income, expenses, receivables and payables.

export interface ScheduleSide {
  timing_type: TimingType
  /** For titles and tabs. */
  shortLabel: '收入' | '支出' | '应收' | '应付'
  label: '收入' | '支出' | '应收款' | '应付款'
  /** Form for a new schedule. */
  entryPage: PageName
  /** Form for a single occurrence. */
  occurrencePage: PageName
  /** Result field of the category picker. */
  categoryResult: 'income_type' | 'spend_type' | 'receivable_type' | 'receivable_pay_type'
  channel_id: ChannelId
  /** Which counterparties the picker shows first, and whose credit period applies. */
  partyType: CounterpartyRole
  /** Only for schedules that book bills. */
  bill?: {
    categoryType: 'incometype' | 'expendituretype'
    /** The payment account can't be changed if it is this one. */
    advanceAccount: '预收账户' | '预付账户'
    shareholderCategory: ShareholderCategory
  }
  /** Only for schedules that book debts. */
  debt?: { categoryType: 'receivabletype' | 'payabletype' }
  title: string
}

export const scheduleSides = {
  income: {
    timing_type: timingTypes.income,
    shortLabel: '收入',
    label: '收入',
    entryPage: 'addTimeIncomeBill',
    occurrencePage: 'addIncomeTimeInfo',
    categoryResult: 'income_type',
    channel_id: channelIds.income,
    partyType: counterpartyRoles.customer,
    bill: {
      categoryType: 'incometype',
      advanceAccount: '预收账户',
      shareholderCategory: { category: '股东投资', selectType: equityTypes.investment },
    },
    title: '添加收入定时任务',
  },
  expense: {
    timing_type: timingTypes.expense,
    shortLabel: '支出',
    label: '支出',
    entryPage: 'addTimeSpendBill',
    occurrencePage: 'addSpendTimeInfo',
    categoryResult: 'spend_type',
    channel_id: channelIds.expense,
    partyType: counterpartyRoles.supplier,
    bill: {
      categoryType: 'expendituretype',
      advanceAccount: '预付账户',
      shareholderCategory: { category: '股东分红', selectType: equityTypes.dividend },
    },
    title: '添加支出定时任务',
  },
  receivable: {
    timing_type: timingTypes.receivable,
    shortLabel: '应收',
    label: '应收款',
    entryPage: 'addTimeReceivableBill',
    occurrencePage: 'addReceivableTimeInfo',
    categoryResult: 'receivable_type',
    channel_id: channelIds.receivable,
    partyType: counterpartyRoles.customer,
    debt: { categoryType: 'receivabletype' },
    title: '添加应收款',
  },
  payable: {
    timing_type: timingTypes.payable,
    shortLabel: '应付',
    label: '应付款',
    entryPage: 'addTimePayBill',
    occurrencePage: 'addPayTimeBillInfo',
    categoryResult: 'receivable_pay_type',
    channel_id: channelIds.payable,
    partyType: counterpartyRoles.supplier,
    debt: { categoryType: 'payabletype' },
    title: '添加应付款',
  },
} satisfies Record<string, ScheduleSide>

/** Sorted by `timing_type`. */
export const sidesInOrder: ScheduleSide[] = Object.values(scheduleSides)
/** Returns the side of a `timing_type`, or `payable` for an unknown one. */
export const getScheduleSide = (timing_type: unknown): ScheduleSide =>
  sidesInOrder.find((side) => String(side.timing_type) === String(timing_type)) ?? scheduleSides.payable
