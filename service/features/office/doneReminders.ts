import type { ScheduledJob } from '../../due'
import { reminder, reminderDay } from '../../records/office/reminders'
import { dayAfter, scheduleMessage } from './reminders'

/**
 * Schedules repeating reminders that have no date for their next message. In older versions, they never came back after they
 * were done.
 */
export const scheduledJob: ScheduledJob<(typeof reminder)['shape']> = {
  findDue(book) {
    const scheduledIds = new Set(book.all(reminderDay).map(({ owner_id }) => owner_id))
    const repeatingIds = book.ids(reminder, { where: { is_repeat: 1 } })
    return repeatingIds.filter((id) => !scheduledIds.has(id)).map((id) => book.get(reminder, id))
  },
  // The dates up to the last change are done, and so is the first one.
  run(record, context) {
    const { last_modify_time, reminder_time } = record
    const from = [context.today, dayAfter(last_modify_time), dayAfter(reminder_time)].toSorted().at(-1)!
    scheduleMessage(context, record, from)
  },
  onRefused: () => {},
}
