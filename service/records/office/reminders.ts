import { monthRange } from '../../../src/shared/calendar'
import { reminderStatuses, reminderIntervals } from '../../../src/shared/office'
import type { Context } from '../../actions'
import { type Book, type StoredRecord, attachments, int, date, idOf, defineKind, text } from '../../core'
import { addMonths, splitDate, toDateText } from '../masterData/recurringDays'

/** A note with a date. If it repeats, it is pending again on each of its dates, also if it was done before. */
export const reminder = defineKind(
  'reminder',
  {
    item_name: text,
    category_id: idOf('category.tasktype'),
    category_name: text,
    reminder_time: date,
    /** A code from `reminderIntervals`. */
    reminder_mode: int,
    is_repeat: int,
    status: { ...int, default: reminderStatuses.pending },
    item_content: text,
    attach_list: attachments,
  },
  {
    title: '提醒',
    dataset: 'reminder',
    module: 'memorandum_list',
    date: 'reminder_time',
    type: 'is_repeat',
    nameField: 'item_name',
    searchFields: ['item_name', 'item_content'],
    required: {
      item_name: '任务名称不能为空',
      category_id: '任务分类不能为空',
      reminder_time: '任务提醒时间不能为空',
    },
  },
)
export type Reminder = StoredRecord<(typeof reminder)['shape']>

/**
 * Date of the next message about a reminder. It is a record of its own, since a change of the reminder itself would raise
 * its revision and stop users from saving an open form.
 */
export const reminderDay = defineKind('reminderDay', { date }, { dataset: 'reminder' })

/**
 * Returns the field `reminder` for the actions of a detail page: '1' if the user may add a reminder for this record, else
 * '0'. Deleted records have none.
 */
export const reminderPermission = (
  hasRight: Context['hasRight'],
  { is_recyclebin }: { is_recyclebin: number },
) => ({
  reminder: hasRight('memorandum_list.add') && !is_recyclebin ? '1' : '0',
})

/** Time between two dates of a reminder, by `reminder_mode`. */
const intervals: Record<number, { days?: number; months?: number }> = {
  [reminderIntervals.day]: { days: 1 },
  [reminderIntervals.week]: { days: 7 },
  [reminderIntervals.month]: { months: 1 },
  [reminderIntervals.quarter]: { months: 3 },
  [reminderIntervals.year]: { months: 12 },
}
export const hasValidInterval = ({ reminder_mode }: Reminder) => reminder_mode in intervals

type ReminderSchedule = Pick<Reminder, 'reminder_time' | 'reminder_mode' | 'is_repeat'>

/**
 * Returns the next date on which a reminder is due, on or after the date `from` (both YYYY-MM-DD).
 * - Returns undefined if the reminder was due before `from` and doesn't repeat.
 * - A reminder for the 31st is due on the last day of shorter months.
 */
export function nextReminderDate(
  { reminder_time, reminder_mode, is_repeat }: ReminderSchedule,
  from: string,
): string | undefined {
  const start = reminder_time.slice(0, 10)
  if (start >= from) return start
  if (is_repeat !== 1) return
  const { days = 0, months = 0 } = intervals[reminder_mode]!
  if (days) {
    const passedDays = (Date.parse(from) - Date.parse(start)) / msPerDay
    return toDateText(Date.parse(start) + Math.ceil(passedDays / days) * days * msPerDay)
  }
  const [startYear, startMonth] = splitDate(start)
  const [fromYear, fromMonth] = splitDate(from)
  const passedMonths = (fromYear - startYear) * 12 + fromMonth - startMonth
  const monthsToNext = Math.ceil(passedMonths / months) * months
  // In the month of `from`, the day of the reminder may be over already.
  const nextDate = addMonths(start, monthsToNext)
  return nextDate >= from ? nextDate : addMonths(start, monthsToNext + months)
}
const msPerDay = 86_400_000

/**
 * Returns the ids of the reminders that have one of their dates in a period.
 * - `from` and `to`: first and last day of the period (YYYY-MM-DD). Without `to`, the period has no end.
 */
export function reminderIdsInPeriod(book: Book, { from, to = '' }: { from: string; to?: string }): number[] {
  const dayBefore = toDateText(Date.parse(from) - msPerDay)
  const repeatingIds = book
    .selectFields(
      reminder,
      { where: { is_repeat: 1, reminder_time: { to: dayBefore } } },
      'id',
      'reminder_time',
      'reminder_mode',
      'is_repeat',
    )
    .filter((startedBefore) => !to || nextReminderDate(startedBefore, from)! <= to)
    .map(({ id }) => id)
  return [...book.ids(reminder, { where: { reminder_time: { from, to } } }), ...repeatingIds]
}

/**
 * Returns how many pending reminders are due in the `week` and in the `month` of the date `today` (YYYY-MM-DD). Weeks begin
 * on Monday.
 */
export function countPendingReminders(book: Book, today: string) {
  const time = Date.parse(today)
  const dayFromToday = (days: number) => toDateText(time + days * msPerDay)
  const weekday = new Date(time).getUTCDay() || 7 // Monday is 1, Sunday 7
  const countDue = (period: { from: string; to: string }) =>
    book.totals(reminder, {
      where: { status: reminderStatuses.pending, id: reminderIdsInPeriod(book, period) },
    }).count
  return {
    week: countDue({ from: dayFromToday(1 - weekday), to: dayFromToday(7 - weekday) }),
    month: countDue(monthRange(today)),
  }
}
