import { auditStatuses } from '@/shared/approvals'
import { reminderPeriods, reminderStatuses } from '@/shared/office'
import { reportPeriods } from '@/shared/reports'
import type { HomeSummary } from '@/common/companyCache'
import { getTodayStartDate, getWeekEndDate, getWeekStartDate } from '@/common/dates'
import { hasRight } from '@/common/functionCodes'
import type { PageName } from '@/shell/pages'

/** Label, field of the home summary, and the page that shows its details. Without a page, the user can't open it. */
type Figure = [label: string, field: string, page?: PageName, query?: Record<string, string | number>]

export interface FigureGroup {
  name: string
  layout: 'month' | 'day' | 'balances' | 'waiting'
  figures: Figure[]
}

/** Returns the monthly report, which also shows income minus expenses, if the user can open it. */
const monthlyReport = (): [page?: PageName, query?: { searchType: number }] =>
  hasRight('statistics_advanced') ? ['periodStatisticalDeatil', { searchType: reportPeriods.month }] : []

/**
 * Returns the figures to show on the home page, in groups. A group can be empty.
 * - Figures that are missing in `summary` are left out, because the user may not see them.
 * - Pending tasks are left out if their number is 0.
 * - Before the summary is loaded, pass {}. The result then contains all figures except pending tasks.
 */
export function homeFigureGroups(summary: HomeSummary): FigureGroup[] {
  const today = summary.day ?? getTodayStartDate()
  const booked = { status: auditStatuses.approved, start_time: today, end_time: today }
  const thisWeek = { start_time: getWeekStartDate(), end_time: getWeekEndDate() }
  const waiting: Figure[] = [
    [
      '待审收入',
      'income_unaudit_count',
      'searchIncomeBill',
      { title_name: '待审收入', status: auditStatuses.pending },
    ],
    [
      '待审支出',
      'expenditure_unaudit_count',
      'searchSpendBill',
      { title_name: '待审支出', status: auditStatuses.pending },
    ],
    ['待办事项', 'todo_count', 'checkBillNumberManage'],
    [
      '本周提醒',
      'unprocesscount_week',
      'task',
      { ...thisWeek, task_status: reminderStatuses.pending, task_select_item_id: reminderPeriods.week },
    ],
  ]
  const groups: FigureGroup[] = [
    {
      name: '本月收支',
      layout: 'month',
      figures: [
        ['收入', 'month_income', 'incomeBill'],
        ['支出', 'month_expenditur', 'spendBill'],
        ['结余', 'month_profit', ...monthlyReport()],
      ],
    },
    {
      name: '今日收支',
      layout: 'day',
      figures: [
        ['今日收入', 'today_income_money', 'searchIncomeBill', { title_name: '今日收入', ...booked }],
        ['今日支出', 'today_expenditure_money', 'searchSpendBill', { title_name: '今日支出', ...booked }],
      ],
    },
    {
      name: '往来余额',
      layout: 'balances',
      figures: [
        ['应收款', 'total_receivable_money', 'receivableBill'],
        ['应付款', 'total_payable_money', 'payBill'],
        ['预收款', 'total_prereceivable_money', 'advanceManage'],
      ],
    },
    {
      name: '待处理',
      layout: 'waiting',
      figures: waiting.filter(([, field]) => Number(summary[field]) > 0),
    },
  ]
  const isLoaded = summary.todo_count !== undefined
  const isVisible = ([, field]: Figure) => !isLoaded || summary[field] !== undefined
  return groups.map((group) => ({ ...group, figures: group.figures.filter(isVisible) }))
}
