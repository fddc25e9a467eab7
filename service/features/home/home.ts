import { monthRange } from '../../../src/shared/calendar'
import { approvalCodes, auditStatuses } from '../../../src/shared/approvals'
import { type Actions, type Context, signedInAction } from '../../actions'
import { accountBook, auditSetting, balance, formatAmount, countPendingDecisions } from '../../core'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { hasUnreadFeedback } from './feedback'
import { project } from '../../records/masterData/projects'
import { getUserBookDefaults } from '../../records/masterData/userBookDefaults'
import { receivable } from '../../records/money/debts'
import { countPendingReminders } from '../../records/office/reminders'
import { countUnreadMessages } from './messages'

export const UserService = {
  GetCompanyVipInfo: signedInAction((_, { settings, company, book, user }) => {
    const { company_name, show_help, order_mode } = settings
    const { is_need_invoice, is_date_today, payee_selector_type } = user
    // Users couldn't correct a default in a field that the forms of the book don't show.
    const { is_project_show, is_invoice_show } = company.get(accountBook, book.id)
    const { project_id } = getUserBookDefaults(book, user.id)
    const defaultProject = is_project_show ? book.find(project, project_id) : undefined
    return {
      VipInfo: {
        company_id: company.id,
        company_name,
        user_name: user.real_name,
        show_help,
        order_mode,
        audit_in_order: book.first(auditSetting, { audit_in_order: 1 }) ? 1 : 0,
        is_need_invoice: is_invoice_show ? is_need_invoice : 0,
        is_date_today,
        payee_selector_type,
        project_id: defaultProject?.id ?? 0,
        project_name: defaultProject?.project_name ?? '',
      },
    }
  }),

  GetStatisticSummary: signedInAction((_, context) => ({
    StatisticSummary: {
      ...calculateSummary(context),
      message_count: countUnreadMessages(context.book, context.user.id),
      has_new_feedback_replay: hasUnreadFeedback(context) ? 1 : 0,
    },
  })),
} satisfies Actions

/** Kinds of record in the home summary, with the module whose right the user needs to see their sums. */
const moduleByKind = {
  income: 'income_list',
  expenditure: 'expenditure_list',
  receivable: 'receivable_list',
  payable: 'payable_list',
  prereceivable: 'prereceivable_list',
  prepayable: 'prepayable_list',
} as const
type SummaryKind = keyof typeof moduleByKind

const emptySums = {
  total: 0,
  month: 0,
  today: 0,
  waiting: 0,
  /** Open amount of receivables and payables. */
  open: 0,
}

/**
 * Calculates the figures of the home tab: sums of approved records in total, of this month and of today. Leaves out figures
 * that the user has no right to see.
 */
function calculateSummary({ book, user, today, hasRight }: Context) {
  const { from: firstDay, to: lastDay } = monthRange(today)
  /**
   * Sums columns by kind. Only bills are summed over all years, the other kinds over the month, so that the queries stay
   * fast.
   */
  const querySums = (kinds: string[], columns: string, condition = 'true', parameters = {}) =>
    book.query<Partial<typeof emptySums> & { kind: string }>(
      `select kind, ${columns} from records
       where book = @book and deleted = 0 and kind in (select value from json_each(@kinds)) and ${condition} group by kind`,
      { ...parameters, kinds: JSON.stringify(kinds) },
    )
  const rows = [
    ...querySums(
      ['income', 'expenditure'],
      `total(amount) filter (where audit_status = ${auditStatuses.approved}) as total,
       count(*) filter (where id in (select record from awaited where code in (${approvalCodes.income}, ${approvalCodes.expense}))) as waiting`,
    ),
    ...querySums(
      Object.keys(moduleByKind),
      `total(amount) as month, total(amount) filter (where date >= @today and date <= @today || '~') as today`,
      // '~' sorts after every time of that day.
      `audit_status = ${auditStatuses.approved} and date >= @firstDay and date <= @lastDay || '~'`,
      { firstDay, lastDay, today },
    ),
    ...querySums(
      ['receivable', 'payable'],
      `total(${ledgerFieldSql(receivable, 'amount_balance', book)}) as open`,
    ),
  ]
  /** Merges the columns that the queries have returned for a kind. */
  const sumsOf = (kind: SummaryKind): typeof emptySums =>
    rows.filter((row) => row.kind === kind).reduce((sums, row) => ({ ...sums, ...row }), emptySums)
  const canSee = (kind: SummaryKind) => hasRight(`${moduleByKind[kind]}.show`)
  const [income, expense] = [sumsOf('income'), sumsOf('expenditure')]
  const sumsByKind = (Object.keys(moduleByKind) as SummaryKind[]).filter(canSee).flatMap((kind) => [
    [`today_${kind}_money`, formatAmount(sumsOf(kind).today)],
    [`month_${kind}_money`, formatAmount(sumsOf(kind).month)],
  ])
  const openAmountOf = (kind: 'receivable' | 'payable' | 'prereceivable') =>
    kind === 'prereceivable' ? balance(book, kind).amount : sumsOf(kind).open
  const openAmounts = (['receivable', 'payable', 'prereceivable'] as const)
    .filter(canSee)
    .map((kind) => [`total_${kind}_money`, formatAmount(openAmountOf(kind))])
  const reminders = countPendingReminders(book, today)
  return {
    ...Object.fromEntries([...sumsByKind, ...openAmounts]),
    ...(canSee('income') && {
      total_income: formatAmount(income.total),
      month_income: formatAmount(income.month),
      income_unaudit_count: income.waiting,
    }),
    ...(canSee('expenditure') && {
      total_expenditure: formatAmount(expense.total),
      month_expenditur: formatAmount(expense.month),
      expenditure_unaudit_count: expense.waiting,
    }),
    ...(canSee('income') &&
      canSee('expenditure') && {
        total_profit: formatAmount(income.total - expense.total),
        month_profit: formatAmount(income.month - expense.month),
      }),
    ...(hasRight('memorandum_list.show') && {
      unprocesscount_week: reminders.week,
      unprocesscount_month: reminders.month,
    }),
    todo_count: countPendingDecisions(book, user.id),
  }
}
