import type { ScheduledJob } from '../../due'
import { type Reminder, nextReminderDate, reminder, reminderDay } from '../../records/office/reminders'
import { dayAfter, scheduleMessage } from './reminders'

/**
 * Schedules repeating reminders that have no date for their next message. In older versions, they never came back after they
 * were done.
 */
export const scheduledJob: ScheduledJob<(typeof reminder)['shape']> = {
  findDue(book, today) {
    const scheduledIds = new Set(book.all(reminderDay).map(({ owner_id }) => owner_id))
    const repeatingIds = book.ids(reminder, { where: { is_repeat: 1 } })
    // In older versions, users also ended a reminder by marking it as done. If it has missed a date since, it stays done.
    return repeatingIds
      .filter((id) => !scheduledIds.has(id))
      .map((id) => book.get(reminder, id))
      .filter((record) => nextReminderDate(record, firstOpenDay(record))! >= today)
  },
  run: (record, context) =>
    scheduleMessage(context, record, [context.today, firstOpenDay(record)].toSorted().at(-1)!),
  onRefused: () => {},
}

/** The dates up to the last change are done, and so is the first one. */
const firstOpenDay = ({ last_modify_time, reminder_time }: Reminder) =>
  [dayAfter(last_modify_time), dayAfter(reminder_time)].toSorted().at(-1)!
