import { type TimingRule, ruleModeLabels, timingTypes, submitTypes } from '../../../src/shared/timingRule'
import { billRelationTypes } from '../../../src/shared/bills'
import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  logOperation,
  pickFields,
  refuse,
  toReply,
  dryRun,
  formatAmount,
} from '../../core'
import { parseFields } from '../../core/fields'
import { createContextForUser } from '../../context'
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { counterpartyDueDate } from '../../records/masterData/dueDate'
import { counterparty } from '../../records/masterData/counterparties'
import {
  bookOccurrence,
  createPlannedRecord,
  isScheduleType,
  markFailureMessagesRead,
} from './bookOccurrences'
import {
  type Occurrence,
  notBookedFilter,
  occurrenceStatuses,
  scheduledRecordFields,
  timing,
  timingDetail,
} from '../../records/money/schedules'
import { scheduleDates } from './scheduleDates'

// Schedules (定时任务): rules by which bills or debts are booked again and again. An occurrence is one date of a schedule.

/** Returns the dates of the rule in a request. */
function parseScheduleDates(fields: RequestFields, today: string): string[] {
  // Numbers are read as texts, so that invalid ones are refused instead of becoming 0.
  const { rule_mode = '', frequency = '', day_of_week = '', repeat_day = '' } = fields
  const { start_time = '', end_time = '' } = parseFields(timing.shape, fields)
  const rule: TimingRule = { rule_mode, frequency, day_of_week, repeat_day, start_time, end_time }
  return scheduleDates(rule, today)
}

/**
 * Saves a schedule with all its occurrences. For a preview (any other `submit_type` than `submitTypes.save`), only returns
 * their dates and amounts.
 */
function saveSchedule(fields: RequestFields, context: Context) {
  const { book, db, today } = context
  const schedule = { ...timing.defaults, ...parseFields(timing.shape, fields) }
  const { timing_type, amount } = schedule
  if (!isScheduleType(timing_type)) refuse('请选择定时任务类型')
  if (!amount) refuse('输入金额不能为0')
  const dates = parseScheduleDates(fields, today)
  // If the first occurrence couldn't be booked, the schedule is refused now.
  const firstOccurrence = { ...schedule, date: dates[0]!, account_period: '' }
  const error = dryRun(db, () => createPlannedRecord(context, firstOccurrence))
  if (error) refuse(error)
  if (fields.submit_type !== String(submitTypes.save))
    return { timing_data: JSON.stringify(dates.map((date) => ({ date, amount: formatAmount(amount) }))) }

  const savedSchedule = book.save(timing, fields)
  const commonFields = {
    ...pickFields(scheduledRecordFields, savedSchedule),
    timing_id: savedSchedule.id,
    timing_type,
  }
  // A debt is due after the credit period of its counterparty.
  const isForDebt = timing_type === timingTypes.receivable || timing_type === timingTypes.payable
  const payee = isForDebt ? book.find(counterparty, savedSchedule.payee_id) : undefined
  const side = timing_type === timingTypes.receivable ? 'receivable' : 'payable'
  for (const date of dates) {
    const dueDate = payee && counterpartyDueDate(payee, side, date)
    book.save(timingDetail, { ...commonFields, date, account_period: dueDate })
  }
  return { id: savedSchedule.id }
}

/** Returns the amount and the number of all occurrences, and of those that aren't booked yet. */
function calculateTotals(book: Book, where: { timing_id: number | number[] }) {
  const all = book.totals(timingDetail, { where }, 'amount')
  const notBooked = book.totals(timingDetail, { where: { ...where, status: notBookedFilter } }, 'amount')
  return {
    total_amount: formatAmount(all.amount),
    amount_balance: formatAmount(notBooked.amount),
    total_times: all.count,
    times_balance: notBooked.count,
  }
}

const statusTexts = { [occurrenceStatuses.waiting]: '待执行', [occurrenceStatuses.booked]: '已记账' }

const toOccurrenceReply = (occurrence: Occurrence) => ({
  ...toReply(timingDetail, occurrence),
  status_cn: statusTexts[occurrence.status] ?? `未记账：${occurrence.trouble}`,
})

/** Returns a function that gives the status text of a schedule. Occurrences that couldn't be booked take precedence. */
function createStatusFormatter(book: Book, scheduleIds: number[]): (timing_id: number) => string {
  const notBooked = book.selectFields(
    timingDetail,
    { where: { timing_id: scheduleIds, status: notBookedFilter } },
    'timing_id',
    'status',
  )
  return (id) => {
    const occurrences = notBooked.filter(({ timing_id }) => timing_id === id)
    const refusedCount = occurrences.filter(({ status }) => status === occurrenceStatuses.refused).length
    return refusedCount ? `${refusedCount}期未能记账` : occurrences.length ? '待执行' : '已完成'
  }
}

/** Changes a single occurrence, and books it if its date has come. */
function saveOccurrence({ detail_id, ...fields }: RequestFields, context: Context) {
  const { book, db, today } = context
  const { timing_id, timing_type } = book.get(timingDetail, detail_id)
  // An occurrence that was refused waits to be booked again.
  const fixedFields = {
    timing_id,
    timing_type,
    status: occurrenceStatuses.waiting,
    booked_id: 0,
    trouble: '',
  }
  // The forms leave out the charge if there is none. It is then set to 0.
  const charge = { charge_id: fields.charge_id ?? 0, charge_amount: fields.charge_amount ?? 0 }
  const saved = book.save(timingDetail, { ...fields, ...charge, ...fixedFields }, detail_id)
  if (!saved.amount) refuse('输入金额不能为0')
  if (!saved.date) refuse('账单日期不能为空')
  markFailureMessagesRead(book, saved)
  logOperation(book, '修改定时账单', `${saved.date} ${formatAmount(saved.amount)}元`)
  // The bill or debt belongs to the creator of the schedule, not to the user who changes an occurrence.
  if (saved.date <= today)
    return bookOccurrence(saved, createContextForUser(saved.user_id, book.withHiddenRecords, context))
  // A change that couldn't be booked on its date is refused now.
  const error = dryRun(db, () => createPlannedRecord(context, saved))
  if (error) refuse(error)
}

export const FinanceService = {
  SaveTiming: actionWithRight('timing_list.add', saveSchedule),

  GetTimingList: actionWithRight('timing_list.show', ({ timing_type, ...page }, { book }) => {
    const { rows, count } = book.list(timing, { where: { timing_type }, page })
    const allIds = book.ids(timing, { where: { timing_type } })
    const statusText = createStatusFormatter(
      book,
      rows.map(({ id }) => id),
    )
    return {
      RecordCount: count,
      ...calculateTotals(book, { timing_id: allIds }),
      TimingList: rows.map((schedule) => ({
        ...toReply(timing, schedule),
        rule_mode_cn: ruleModeLabels[schedule.rule_mode],
        status_cn: statusText(schedule.id),
      })),
    }
  }),

  GetTimingDetailList: actionWithRight(
    ['timing_list.show', 'timing_list.view'],
    (fields, { book, hasRight }) => {
      const schedule = book.get(timing, fields.timing_id)
      const where = { timing_id: schedule.id }
      const { rows, count } = book.list(timingDetail, { where, order: 'date', page: fields })
      const { rule_mode, frequency, day_of_week, repeat_day, start_time, end_time } = schedule
      return {
        RecordCount: count,
        ...calculateTotals(book, where),
        rule_mode,
        frequency,
        day_of_week,
        repeat_day,
        start_time,
        end_time,
        delete: Number(allowedActions(book, timing, schedule, hasRight).delete),
        DetailList: rows.map(toOccurrenceReply),
      }
    },
  ),

  GetTimingDetailInfo: viewAction(timingDetail, 'detail_id', (occurrence, { book, hasRight }) => ({
    DetailInfo: {
      ...toOccurrenceReply(occurrence),
      ...createCustomFieldFormatter(book)(occurrence),
      // A scheduled bill is paid through one account and settles no debts.
      relation_type: billRelationTypes.none,
      is_merge_parent: 0,
      action_list: allowedActions(book, timingDetail, occurrence, hasRight),
    },
  })),

  SaveTimingDetail: actionWithRight('timing_list.edit', saveOccurrence),

  DeleteTimingDetail: actionWithRight('timing_list.delete', ({ detail_id }, { book }) => {
    const { id, date, amount } = book.get(timingDetail, detail_id)
    book.remove(timingDetail, id)
    markFailureMessagesRead(book, { id })
    logOperation(book, '删除定时账单', `${date} ${formatAmount(amount)}元`)
  }),

  /** Deletes a schedule with the occurrences that aren't booked yet. Booked ones stay, with their bills and debts. */
  DeleteTiming: actionWithRight('timing_list.delete', ({ timing_id }, { book }) => {
    const { id } = book.get(timing, timing_id)
    const notBooked = book.withHiddenRecords.all(timingDetail, {
      where: { timing_id: id, status: notBookedFilter },
    })
    for (const occurrence of notBooked) {
      book.withHiddenRecords.remove(timingDetail, occurrence.id)
      markFailureMessagesRead(book, occurrence)
    }
    book.remove(timing, id)
  }),
} satisfies Actions
