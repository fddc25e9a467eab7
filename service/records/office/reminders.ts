import { monthOf } from '../../../src/shared/calendar'
import type { Context } from '../../actions'
import { type Book, type Stored, attachments, code, date, idOf, kind, text } from '../../books'
import { dayOf } from '../basics/series'

/** A note that has its day, and comes again until it is done if it repeats. */
export const reminder = kind(
  'reminder',
  {
    item_name: text,
    category_id: idOf('category.tasktype'),
    category_name: text,
    reminder_time: date,
    /** Every 1 day, 2 week, 3 month, 4 quarter, 5 year. */
    reminder_mode: code,
    is_repeat: code,
    /** 1 pending, 2 done. */
    status: { ...code, empty: 1 },
    item_content: text,
    attach_list: attachments,
  },
  {
    title: '提醒',
    data: 'reminder',
    module: 'memorandum_list',
    date: 'reminder_time',
    called: 'item_name',
    search: ['item_name', 'item_content'],
    required: {
      item_name: '任务名称不能为空',
      category_id: '任务分类不能为空',
      reminder_time: '任务提醒时间不能为空',
    },
  },
)
export type Reminder = Stored<(typeof reminder)['shape']>

/** The next day on which a reminder is told. It belongs to it, so that whoever has the reminder open can still save it. */
export const reminderDay = kind('reminderDay', { date }, { data: 'reminder' })

/** For the actions of a record from whose page one can be added, while it stands. */
export const mayRemind = (may: Context['may'], { is_recyclebin }: { is_recyclebin: number }) => ({
  reminder: may('memorandum_list.add') && !is_recyclebin ? '1' : '0',
})

/** How many reminders are pending this week, Monday to Sunday, and this month. */
export function pendingReminders(book: Book, today: string) {
  const time = Date.parse(today)
  const day = (step: number) => dayOf(time + step * 86_400_000)
  const weekday = new Date(time).getUTCDay() || 7
  const count = (reminder_time: { from: string; to: string }) =>
    book.total(reminder, { where: { status: 1, reminder_time } }).count
  return {
    week: count({ from: day(1 - weekday), to: day(7 - weekday) }),
    month: count(monthOf(today)),
  }
}
