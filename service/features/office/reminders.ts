import { messageTypes } from '../../../src/shared/messages'
import { reminderStatuses } from '../../../src/shared/office'
import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { notifyCreator, refuse, markMessagesRead } from '../../core'
import type { ScheduledJob } from '../../due'
import { toDateText } from '../../records/masterData/recurringDays'
import {
  type Reminder,
  reminderIdsInPeriod,
  nextReminderDate,
  hasValidInterval,
  countPendingReminders,
  reminder,
  reminderDay,
} from '../../records/office/reminders'

// Reminders are notes with a date. Their creator gets a message on each of their dates. Repeating ones that were done are
// then pending again.

/** Returns the day after a date (YYYY-MM-DD), which may be followed by a time. */
const dayAfter = (date: string) => toDateText(Date.parse(date.slice(0, 10)) + 86_400_000)

/** Stores the date of the next message on or after `from`. A reminder that is done and doesn't repeat has none. */
function scheduleMessage({ book }: Context, record: Reminder, from: string): void {
  const isOver = record.status !== reminderStatuses.pending && record.is_repeat !== 1
  const date = isOver ? undefined : nextReminderDate(record, from)
  book.replaceSingleOwned(record, reminderDay, date ? { date } : undefined)
}

/** Sends the message about a reminder, and marks the former ones as read: otherwise a daily reminder would fill the inbox. */
function sendMessage({ book }: Context, record: Reminder): void {
  const { id, item_name, category_name, item_content } = record
  markMessagesRead(book.withHiddenRecords, id, messageTypes.reminder)
  notifyCreator(book, record, {
    title: `周期提醒：${item_name}`,
    text: [`分类：${category_name}`, ...item_content.split('\n')],
    type: messageTypes.reminder,
    relation_id: id,
  })
}

/** The fields that determine the dates of a reminder, as text. */
const scheduleKey = ({ status, reminder_time, reminder_mode, is_repeat }: Reminder) =>
  [status, reminder_time, reminder_mode, is_repeat].join()

export const scheduledJob: ScheduledJob<(typeof reminderDay)['shape']> = {
  findDue: (book, today) => book.all(reminderDay, { where: { date: { to: today } }, order: 'date' }),
  // If the service hasn't run for days, there is only one message. A pending reminder isn't changed, so that open forms of it
  // can still be saved.
  run({ owner_id }, context) {
    const { withHiddenRecords } = context.book
    const { pending } = reminderStatuses
    const due = withHiddenRecords.get(reminder, owner_id)
    const record =
      due.status === pending ? due : withHiddenRecords.patch(reminder, due.id, { status: pending })
    sendMessage(context, record)
    scheduleMessage(context, record, dayAfter(context.today))
  },
  onRefused: () => {},
}

export const MemorandumService = {
  GetMemorandumList: actionWithRight('memorandum_list.show', (fields, { book, today }) => {
    const { status, category_id, keyword, start_time: from, end_time: to, ...page } = fields
    const dateFilter = from ? { id: reminderIdsInPeriod(book, { from, to }) } : { reminder_time: { to } }
    const { rows, count } = book.list(reminder, {
      where: { status, category_id, ...dateFilter },
      keyword,
      // Pending reminders are sorted from the first to the last, others from the latest.
      order: Number(status) === reminderStatuses.pending ? 'reminder_time' : '-reminder_time',
      page,
    })
    const { week, month } = countPendingReminders(book, today)
    return {
      MemorandumList: rows,
      RecordCount: count,
      UnProcessCount_Week: week,
      UnProcessCount_Month: month,
    }
  }),

  GetMemorandumInfo: viewAction(reminder, 'memorandumId', (record) => ({ MemorandumInfo: record })),

  SaveMemorandum: actionWithRight(addOrEditRight('memorandum_list', 'memorandumId'), (fields, context) => {
    const { memorandumId, ...changes } = fields
    const { book, today } = context
    const previous = book.find(reminder, memorandumId)
    const saved = book.save(reminder, changes, memorandumId)
    const { id } = saved
    if (!hasValidInterval(saved)) refuse('请选择提醒频率')
    const isPending = saved.status === reminderStatuses.pending
    if (!isPending) markMessagesRead(book.withHiddenRecords, id, messageTypes.reminder)
    const hasSameSchedule = previous && scheduleKey(previous) === scheduleKey(saved)
    if (hasSameSchedule) return { id }
    const nextDate = nextReminderDate(saved, today)
    // Today's scheduled job has already run, so a message for today is sent at once.
    const isToday = nextDate === today
    if (isToday && isPending) sendMessage(context, saved)
    // A reminder that is done before its first date doesn't come back on it, unless the date is new.
    const isBeforeFirstDate = saved.reminder_time.slice(0, 10) > today
    const isFirstDateDone = !isPending && isBeforeFirstDate && saved.reminder_time === previous?.reminder_time
    scheduleMessage(context, saved, isToday || isFirstDateDone ? dayAfter(nextDate!) : today)
    return { id }
  }),

  DeleteMemorandum: actionWithRight('memorandum_list.delete', ({ memorandumId }, { book }) => {
    book.remove(reminder, memorandumId)
    markMessagesRead(book.withHiddenRecords, Number(memorandumId), messageTypes.reminder)
  }),
} satisfies Actions
