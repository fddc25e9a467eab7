import type { ShareholderCategory } from '@/components/moneyForm/shareholderBills'
import type { PageName } from '@/shell/pages'

// What differs between schedules of income, expenses, receivables and payables.

export interface ScheduleSide {
  timing_type: 1 | 2 | 3 | 4
  /** For titles and tabs. */
  shortLabel: '收入' | '支出' | '应收' | '应付'
  label: '收入' | '支出' | '应收款' | '应付款'
  /** Form for a new schedule. */
  entryPage: PageName
  /** Form for a single occurrence. */
  occurrencePage: PageName
  /** Result field of the category picker. */
  categoryResult: 'income_type' | 'spend_type' | 'receivable_type' | 'receivable_pay_type'
  channel_id: 1 | 2 | 13 | 14
  /** 1 for customers, 2 for suppliers: the default tab of the picker of counterparties, and whose credit period applies. */
  partyType: 1 | 2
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
    timing_type: 1,
    shortLabel: '收入',
    label: '收入',
    entryPage: 'addTimeIncomeBill',
    occurrencePage: 'addIncomeTimeInfo',
    categoryResult: 'income_type',
    channel_id: 1,
    partyType: 1,
    bill: {
      categoryType: 'incometype',
      advanceAccount: '预收账户',
      shareholderCategory: { category: '股东投资', selectType: 0 },
    },
    title: '添加收入定时任务',
  },
  expense: {
    timing_type: 2,
    shortLabel: '支出',
    label: '支出',
    entryPage: 'addTimeSpendBill',
    occurrencePage: 'addSpendTimeInfo',
    categoryResult: 'spend_type',
    channel_id: 2,
    partyType: 2,
    bill: {
      categoryType: 'expendituretype',
      advanceAccount: '预付账户',
      shareholderCategory: { category: '股东分红', selectType: 1 },
    },
    title: '添加支出定时任务',
  },
  receivable: {
    timing_type: 3,
    shortLabel: '应收',
    label: '应收款',
    entryPage: 'addTimeReceivableBill',
    occurrencePage: 'addReceivableTimeInfo',
    categoryResult: 'receivable_type',
    channel_id: 13,
    partyType: 1,
    debt: { categoryType: 'receivabletype' },
    title: '添加应收款',
  },
  payable: {
    timing_type: 4,
    shortLabel: '应付',
    label: '应付款',
    entryPage: 'addTimePayBill',
    occurrencePage: 'addPayTimeBillInfo',
    categoryResult: 'receivable_pay_type',
    channel_id: 14,
    partyType: 2,
    debt: { categoryType: 'payabletype' },
    title: '添加应付款',
  },
} satisfies Record<string, ScheduleSide>

/** Sorted by `timing_type`. */
export const sidesInOrder: ScheduleSide[] = Object.values(scheduleSides)
/** Returns the side of a `timing_type`, or `payable` for an unknown one. */
export const getScheduleSide = (timing_type: unknown): ScheduleSide =>
  sidesInOrder.find((side) => String(side.timing_type) === String(timing_type)) ?? scheduleSides.payable
