import type { Actions } from '../../actions'
import { accountBook, auditSetting, balance, Book, company as companies, round } from '../../books'
import { hasNewReply } from './feedback'
import { project } from '../projects/kinds'
import { unreadMessages } from './messages'

/** The areas of the function menu that a book may switch off. */
const areas = {
  sys_finance: '财务',
  stock_main: '进销存',
  production: '生产',
  contract_main: '合同',
  invoice_main: '发票',
  employee_main: '员工',
  member: '会员',
  asset_main: '资产',
  report_main: '汇报',
  workflow_main: 'OA审批',
  memorandum_main: '提醒',
  statistics_main: '统计',
}

export const UserService: Actions = {
  GetAppFunctionList: () => ({ function_list: [] }),

  GetBookTopNavigationList: (_, { company, book }) => {
    const { locks } = company.get(accountBook, book.id)
    return {
      top_nav_list: Object.entries(areas).map(([nav_name, nav_title]) => ({
        nav_name,
        nav_title,
        is_lock: locks.includes(nav_name) ? 1 : 0,
      })),
    }
  },

  GetCompanyVipInfo: (_, { db, company, book, user }) => {
    const { company_name, show_help, order_mode } = new Book(db, 0, company.actor).get(companies, company.id)
    const { is_need_invoice, is_date_today, payee_selector_type, project_id } = user
    return {
      VipInfo: {
        company_id: company.id,
        company_name,
        user_name: user.real_name,
        show_help,
        order_mode,
        audit_in_order: book.first(auditSetting, { audit_in_order: 1 }) ? 1 : 0,
        is_need_invoice,
        is_date_today,
        payee_selector_type,
        project_id,
        project_name: book.find(project, project_id)?.project_name ?? '',
      },
    }
  },

  GetCompanyInfo: (_, { db, company }) => ({
    CompanyInfo: new Book(db, 0, company.actor).get(companies, company.id),
  }),

  GetBookInfo: (_, { company, book }) => ({
    BookInfo: { ...company.get(accountBook, book.id), book_id: book.id },
  }),

  GetStatisticSummary: (_, context) => {
    const { book, user, today } = context
    const message_count = unreadMessages(book, user.id)
    const has_new_feedback_replay = hasNewReply(context) ? 1 : 0
    return { StatisticSummary: { ...summary(book, today), message_count, has_new_feedback_replay } }
  },
}

export const ReportService: Actions = {
  GetReportModuleList: () => ({ ReportModuleList: [], RecordCount: 0 }),
}
export const WorkflowService: Actions = {
  GetWorkflowModuleMenu: () => ({ WorkflowModuleList: [], RecordCount: 0 }),
}

interface Sums {
  kind: string
  total: number
  month: number
  today: number
  waiting: number
}

/** The figures of the home tab: what approved records come to in all, this month and today. */
function summary(book: Book, today: string) {
  const rows = book.ask<Sums>(
    `select kind,
       round(total(amount) filter (where audit_status = 3), 2) as total,
       round(total(amount) filter (where audit_status = 3 and date >= @month and date <= @today || '~'), 2) as month,
       round(total(amount) filter (where audit_status = 3 and date >= @today and date <= @today || '~'), 2) as today,
       count(*) filter (where audit_status = 1) as waiting
     from records
     where book = @book and deleted = 0
       and kind in ('income', 'expenditure', 'receivable', 'payable', 'prereceivable', 'prepayable')
     group by kind`,
    { month: `${today.slice(0, 7)}-01`, today },
  )
  const of = (kind: string): Sums =>
    rows.find((row) => row.kind === kind) ?? { kind, total: 0, month: 0, today: 0, waiting: 0 }
  const [income, expense] = [of('income'), of('expenditure')]
  const perKind = (
    ['income', 'expenditure', 'receivable', 'payable', 'prereceivable', 'prepayable'] as const
  ).flatMap((kind) => [
    [`today_${kind}_money`, of(kind).today],
    [`month_${kind}_money`, of(kind).month],
  ])
  return {
    ...Object.fromEntries(perKind),
    total_income: income.total,
    total_expenditure: expense.total,
    total_profit: round(income.total - expense.total),
    month_income: income.month,
    month_expenditur: expense.month,
    month_profit: round(income.month - expense.month),
    income_unaudit_count: income.waiting,
    expenditure_unaudit_count: expense.waiting,
    total_receivable_money: balance(book, 'receivable').amount,
    total_payable_money: balance(book, 'payable').amount,
    total_prereceivable_money: balance(book, 'prereceivable').amount,
    unprocesscount_week: 0,
    unprocesscount_month: 0,
    todo_count: income.waiting + expense.waiting,
  }
}
