import type { Equity } from '@/components/moneyForm/equity'
import type { PageName } from '@/shell/pages'

// A timed task books incomes, expenses, receivables or payables. This is all that differs.

export interface TimedSide {
  timing_type: 1 | 2 | 3 | 4
  /** In titles and on tabs. */
  name: '收入' | '支出' | '应收' | '应付'
  what: '收入' | '支出' | '应收款' | '应付款'
  /** Opens the form for a new task, and that of a single instalment. */
  entry: PageName
  editor: PageName
  /** Under which name the category picker hands back. */
  category: 'income_type' | 'spend_type' | 'receivable_type' | 'receivable_pay_type'
  channel_id: 1 | 2 | 13 | 14
  /** Whom the picker of counterparties offers first, and whose credit period counts. */
  party: 1 | 2
  /** Where a bill is booked, not a debt. */
  bill?: {
    categories: 'incometype' | 'expendituretype'
    /** Paid by it an instalment keeps its account. */
    advance: '预收账户' | '预付账户'
    equity: Equity
  }
  debt?: { categories: 'receivabletype' | 'payabletype' }
  title: string
}

export const timedSides = {
  income: {
    timing_type: 1,
    name: '收入',
    what: '收入',
    entry: 'addTimeIncomeBill',
    editor: 'addIncomeTimeInfo',
    category: 'income_type',
    channel_id: 1,
    party: 1,
    bill: {
      categories: 'incometype',
      advance: '预收账户',
      equity: { category: '股东投资', selectType: 0 },
    },
    title: '添加收入定时任务',
  },
  expense: {
    timing_type: 2,
    name: '支出',
    what: '支出',
    entry: 'addTimeSpendBill',
    editor: 'addSpendTimeInfo',
    category: 'spend_type',
    channel_id: 2,
    party: 2,
    bill: {
      categories: 'expendituretype',
      advance: '预付账户',
      equity: { category: '股东分红', selectType: 1 },
    },
    title: '添加支出定时任务',
  },
  receivable: {
    timing_type: 3,
    name: '应收',
    what: '应收款',
    entry: 'addTimeReceivableBill',
    editor: 'addReceivableTimeInfo',
    category: 'receivable_type',
    channel_id: 13,
    party: 1,
    debt: { categories: 'receivabletype' },
    title: '添加应收款',
  },
  payable: {
    timing_type: 4,
    name: '应付',
    what: '应付款',
    entry: 'addTimePayBill',
    editor: 'addPayTimeBillInfo',
    category: 'receivable_pay_type',
    channel_id: 14,
    party: 2,
    debt: { categories: 'payabletype' },
    title: '添加应付款',
  },
} satisfies Record<string, TimedSide>

export const sidesInOrder: TimedSide[] = Object.values(timedSides)
/** Whatever a page is opened with, it has a side: the last one stands for what is unknown. */
export const sideOf = (timing_type: unknown): TimedSide =>
  sidesInOrder.find((side) => String(side.timing_type) === String(timing_type)) ?? timedSides.payable
