import { daysInMonth, monthRange } from '../../../src/shared/calendar'
import type { Context } from '../../actions'
import { type Book, type StoredRecord, attachments, int, date, idOf, defineKind, text } from '../../core'
import { dayOf } from '../basics/series'

/** A note that has its day, and comes again until it is done if it repeats. */
export const reminder = defineKind(
  'reminder',
  {
    item_name: text,
    category_id: idOf('category.tasktype'),
    category_name: text,
    reminder_time: date,
    /** Every 1 day, 2 week, 3 month, 4 quarter, 5 year. */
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

/** The next day on which a reminder is told. It belongs to it, so that whoever has the reminder open can still save it. */
export const reminderDay = defineKind('reminderDay', { date }, { dataset: 'reminder' })

/** For the actions of a record from whose page one can be added, while it stands. */
export const mayRemind = (hasRight: Context['hasRight'], { is_recyclebin }: { is_recyclebin: number }) => ({
  reminder: hasRight('memorandum_list.add') && !is_recyclebin ? '1' : '0',
})

/** What comes between two days of a reminder. */
const steps: Record<number, { days?: number; months?: number }> = {
  1: { days: 1 },
  2: { days: 7 },
  3: { months: 1 },
  4: { months: 3 },
  5: { months: 12 },
}
export const hasFrequency = ({ reminder_mode }: Reminder) => reminder_mode in steps

type Rhythm = Pick<Reminder, 'reminder_time' | 'reminder_mode' | 'is_repeat'>

/** Its first day that is not before another one; undefined when it has none left. Short months end on their last day. */
export function dayFrom(
  { reminder_time, reminder_mode, is_repeat }: Rhythm,
  from: string,
): string | undefined {
  const start = reminder_time.slice(0, 10)
  if (start >= from) return start
  if (is_repeat !== 1) return
  const { days = 0, months = 0 } = steps[reminder_mode]!
  if (days) {
    const passed = (Date.parse(from) - Date.parse(start)) / aDay
    return dayOf(Date.parse(start) + Math.ceil(passed / days) * days * aDay)
  }
  const [year, month, day] = start.split('-').map(Number) as [number, number, number]
  const [fromYear, fromMonth] = from.split('-').map(Number) as [number, number]
  const inMonth = (step: number) =>
    dayOf(Date.UTC(year, month - 1 + step, Math.min(day, daysInMonth(year, month + step))))
  const step = Math.ceil(((fromYear - year) * 12 + fromMonth - month) / months) * months
  return inMonth(step) >= from ? inMonth(step) : inMonth(step + months)
}
const aDay = 86_400_000

/** The pending reminders that have begun before some days, and come again on one of them. */
export const comingAgain = (book: Book, { from, to = '' }: { from: string; to?: string }): number[] =>
  book
    .selectFields(
      reminder,
      { where: { status: 1, is_repeat: 1, reminder_time: { to: dayOf(Date.parse(from) - aDay) } } },
      'id',
      'reminder_time',
      'reminder_mode',
      'is_repeat',
    )
    .filter((each) => !to || dayFrom(each, from)! <= to)
    .map(({ id }) => id)

/** How many reminders are pending this week, Monday to Sunday, and this month. */
export function pendingReminders(book: Book, today: string) {
  const time = Date.parse(today)
  const day = (step: number) => dayOf(time + step * aDay)
  const weekday = new Date(time).getUTCDay() || 7
  const count = (days: { from: string; to: string }) =>
    book.totals(reminder, { where: { status: 1, reminder_time: days } }).count +
    comingAgain(book, days).length
  return {
    week: count({ from: day(1 - weekday), to: day(7 - weekday) }),
    month: count(monthRange(today)),
  }
}
