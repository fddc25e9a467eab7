import { daysInMonth, monthRange } from '../../../src/shared/calendar'
import type { Context } from '../../actions'
import { type Book, type StoredRecord, attachments, int, date, idOf, defineKind, text } from '../../core'
import { toDateText } from '../masterData/recurringDays'

/** A note with a date. If it repeats, it comes again until it is done. */
export const reminder = defineKind(
  'reminder',
  {
    item_name: text,
    category_id: idOf('category.tasktype'),
    category_name: text,
    reminder_time: date,
    /** Interval: 1 day, 2 week, 3 month, 4 quarter, 5 year. */
    reminder_mode: int,
    is_repeat: int,
    /** 1 pending, 2 done. */
    status: { ...int, default: 1 },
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
  1: { days: 1 },
  2: { days: 7 },
  3: { months: 1 },
  4: { months: 3 },
  5: { months: 12 },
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
    const passed = (Date.parse(from) - Date.parse(start)) / msPerDay
    return toDateText(Date.parse(start) + Math.ceil(passed / days) * days * msPerDay)
  }
  const [year, month, day] = start.split('-').map(Number) as [number, number, number]
  const [fromYear, fromMonth] = from.split('-').map(Number) as [number, number]
  const dateAfterMonths = (step: number) =>
    toDateText(Date.UTC(year, month - 1 + step, Math.min(day, daysInMonth(year, month + step))))
  const step = Math.ceil(((fromYear - year) * 12 + fromMonth - month) / months) * months
  return dateAfterMonths(step) >= from ? dateAfterMonths(step) : dateAfterMonths(step + months)
}
const msPerDay = 86_400_000

/**
 * Returns the ids of pending repeating reminders that are due again in a period. Reminders that are due for the first time
 * in the period are left out.
 * - `from` and `to`: first and last day of the period (YYYY-MM-DD). Without `to`, the period has no end.
 */
export const recurringReminderIds = (
  book: Book,
  { from, to = '' }: { from: string; to?: string },
): number[] =>
  book
    .selectFields(
      reminder,
      { where: { status: 1, is_repeat: 1, reminder_time: { to: toDateText(Date.parse(from) - msPerDay) } } },
      'id',
      'reminder_time',
      'reminder_mode',
      'is_repeat',
    )
    .filter((reminder) => !to || nextReminderDate(reminder, from)! <= to)
    .map(({ id }) => id)

/**
 * Returns how many pending reminders are due in the `week` and in the `month` of the date `today` (YYYY-MM-DD). Weeks begin
 * on Monday.
 */
export function countPendingReminders(book: Book, today: string) {
  const time = Date.parse(today)
  const day = (step: number) => toDateText(time + step * msPerDay)
  const weekday = new Date(time).getUTCDay() || 7
  const count = (days: { from: string; to: string }) =>
    book.totals(reminder, { where: { status: 1, reminder_time: days } }).count +
    recurringReminderIds(book, days).length
  return {
    week: count({ from: day(1 - weekday), to: day(7 - weekday) }),
    month: count(monthRange(today)),
  }
}
