import type { HomeSummary } from '@/common/companyCache'
import { getTodayStartDate, getWeekEndDate, getWeekStartDate } from '@/common/dates'
import { hasRight } from '@/common/functionCodes'
import type { PageName } from '@/shell/pages'

/** What it is called, its field in the home summary, and the page that shows what it counts, where the user may open one. */
type Figure = [label: string, field: string, page?: PageName, query?: Record<string, string | number>]

export interface FigureGroup {
  name: string
  look: 'month' | 'day' | 'balances' | 'waiting'
  figures: Figure[]
}

/** The report of the month tells it as "账单结余"; who may not read that finds the money that has moved. */
function profitPage(): [page?: PageName, query?: { searchType: number }] {
  if (hasRight('statistics_advanced')) return ['periodStatisticalDeatil', { searchType: 2 }]
  return hasRight(['total_flow', 'payment_account']) ? ['indexBillWaterSummary'] : []
}

/** The figures of the home tab as of today: those that the user may know, and of what waits only what there is. */
export function homeFigures(summary: HomeSummary): FigureGroup[] {
  const today = summary.day ?? getTodayStartDate()
  const booked = { status: 3, start_time: today, end_time: today }
  const thisWeek = { start_time: getWeekStartDate(), end_time: getWeekEndDate() }
  const waiting: Figure[] = [
    ['待审收入', 'income_unaudit_count', 'searchIncomeBill', { title_name: '待审收入', status: 1 }],
    ['待审支出', 'expenditure_unaudit_count', 'searchSpendBill', { title_name: '待审支出', status: 1 }],
    ['待办事项', 'todo_count', 'checkBillNumberManage'],
    ['本周提醒', 'unprocesscount_week', 'task', { ...thisWeek, task_status: 1, task_select_item_id: 2 }],
  ]
  const groups: FigureGroup[] = [
    {
      name: '本月收支',
      look: 'month',
      figures: [
        ['收入', 'month_income', 'incomeBill'],
        ['支出', 'month_expenditur', 'spendBill'],
        ['利润', 'month_profit', ...profitPage()],
      ],
    },
    {
      name: '今日收支',
      look: 'day',
      figures: [
        ['今日收入', 'today_income_money', 'searchIncomeBill', { title_name: '今日收入', ...booked }],
        ['今日支出', 'today_expenditure_money', 'searchSpendBill', { title_name: '今日支出', ...booked }],
      ],
    },
    {
      name: '往来余额',
      look: 'balances',
      figures: [
        ['应收款', 'total_receivable_money', 'receivableBill'],
        ['应付款', 'total_payable_money', 'payBill'],
        ['预收款', 'total_prereceivable_money', 'advanceManage'],
      ],
    },
    {
      name: '待处理',
      look: 'waiting',
      figures: waiting.filter(([, field]) => Number(summary[field]) > 0),
    },
  ]
  const told = summary.todo_count !== undefined
  const known = ([, field]: Figure) => !told || summary[field] !== undefined
  return groups.map((group) => ({ ...group, figures: group.figures.filter(known) }))
}
