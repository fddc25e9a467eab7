import { monthRange } from '../../../src/shared/calendar'
import { type Actions, type Context, signedInAction } from '../../actions'
import { auditSetting, balance, formatAmount, countPendingDecisions } from '../../core'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { hasNewReply } from './feedback'
import { project } from '../../records/basics/projects'
import { usualOf } from '../../records/basics/usual'
import { receivable } from '../../records/money/debts'
import { pendingReminders } from '../../records/office/reminders'
import { unreadMessages } from './messages'

export const UserService = {
  GetCompanyVipInfo: signedInAction((_, { settings, company, book, user }) => {
    const { company_name, show_help, order_mode } = settings
    const { is_need_invoice, is_date_today, payee_selector_type } = user
    // One that the user may not see any more is nobody's default.
    const usual = book.find(project, usualOf(book, user.id).project_id)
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
        project_id: usual?.id ?? 0,
        project_name: usual?.project_name ?? '',
      },
    }
  }),

  GetStatisticSummary: signedInAction((_, context) => ({
    StatisticSummary: {
      ...summary(context),
      message_count: unreadMessages(context.book, context.user.id),
      has_new_feedback_replay: hasNewReply(context) ? 1 : 0,
    },
  })),
} satisfies Actions

/** The kinds of record that the home tab adds up, each with the list that shows what they come to. */
const summed = {
  income: 'income_list',
  expenditure: 'expenditure_list',
  receivable: 'receivable_list',
  payable: 'payable_list',
  prereceivable: 'prereceivable_list',
  prepayable: 'prepayable_list',
} as const
type Summed = keyof typeof summed

const nothing = {
  total: 0,
  month: 0,
  today: 0,
  waiting: 0,
  /** What is open of debts. */
  open: 0,
}

/**
 * The figures of the home tab: what approved records come to in all, this month and today. What a user may not see in
 * its list is left out.
 */
function summary({ book, user, today, hasRight }: Context) {
  const { from: month, to: end } = monthRange(today)
  /** Each question reads no more than it needs: of all years only bills, and debts for what is open. */
  const sums = (kinds: string[], sums: string, when = 'true', days = {}) =>
    book.query<Partial<typeof nothing> & { kind: string }>(
      `select kind, ${sums} from records
       where book = @book and deleted = 0 and kind in (select value from json_each(@kinds)) and ${when} group by kind`,
      { ...days, kinds: JSON.stringify(kinds) },
    )
  const rows = [
    ...sums(
      ['income', 'expenditure'],
      'total(amount) filter (where audit_status = 3) as total, count(*) filter (where audit_status = 1) as waiting',
    ),
    ...sums(
      Object.keys(summed),
      `total(amount) as month, total(amount) filter (where date >= @today and date <= @today || '~') as today`,
      'audit_status = 3 and date >= @month and date <= @end',
      { month, end: `${end}~`, today },
    ),
    ...sums(
      ['receivable', 'payable'],
      `total(${ledgerFieldSql(receivable, 'amount_balance', book)}) as open`,
    ),
  ]
  const of = (kind: Summed): typeof nothing =>
    Object.assign({ ...nothing }, ...rows.filter((row) => row.kind === kind))
  const sees = (kind: Summed) => hasRight(`${summed[kind]}.show`)
  const [income, expense] = [of('income'), of('expenditure')]
  const perKind = (Object.keys(summed) as Summed[]).filter(sees).flatMap((kind) => [
    [`today_${kind}_money`, formatAmount(of(kind).today)],
    [`month_${kind}_money`, formatAmount(of(kind).month)],
  ])
  const open = (['receivable', 'payable', 'prereceivable'] as const)
    .filter(sees)
    .map((kind) => [
      `total_${kind}_money`,
      formatAmount(kind === 'prereceivable' ? balance(book, kind).amount : of(kind).open),
    ])
  const reminders = pendingReminders(book, today)
  return {
    ...Object.fromEntries([...perKind, ...open]),
    ...(sees('income') && {
      total_income: formatAmount(income.total),
      month_income: formatAmount(income.month),
      income_unaudit_count: income.waiting,
    }),
    ...(sees('expenditure') && {
      total_expenditure: formatAmount(expense.total),
      month_expenditur: formatAmount(expense.month),
      expenditure_unaudit_count: expense.waiting,
    }),
    ...(sees('income') &&
      sees('expenditure') && {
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
