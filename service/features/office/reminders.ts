import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { messageTypes, notify, refuse, markMessagesRead } from '../../core'
import { createContextForUser } from '../../context'
import type { ScheduledJob } from '../../due'
import { dayOf } from '../../records/basics/series'
import {
  type Reminder,
  comingAgain,
  dayFrom,
  hasFrequency,
  pendingReminders,
  reminder,
  reminderDay,
} from '../../records/office/reminders'

// Reminders: notes with a day, of which their makers are told until they are done.

const dayAfter = (day: string) => dayOf(Date.parse(day) + 86_400_000)

/** Notes when it is told next; never again while it is done. */
function plan({ book }: Context, told: Reminder, from: string): void {
  const date = told.status === 1 && dayFrom(told, from)
  book.setSingleOwned(told, reminderDay, date ? { date } : undefined)
}

function tell(context: Context, { id, user_id, ...told }: Reminder): void {
  const maker = createContextForUser(user_id, context.book.unrestricted, context).user
  notify(context.book, maker.id, {
    title: `周期提醒：${told.item_name}`,
    text: [`分类：${told.category_name}`, ...told.item_content.split('\n')],
    type: messageTypes.reminder,
    relation_id: id,
  })
}

/** When it is told follows from these. */
const timing = ({ status, reminder_time, reminder_mode, is_repeat }: Reminder) =>
  [status, reminder_time, reminder_mode, is_repeat].join()

export const scheduledJob: ScheduledJob<(typeof reminderDay)['shape']> = {
  findDue: (book, today) => book.all(reminderDay, { where: { date: { to: today } }, order: 'date' }),
  // After days without the service one notice tells it all.
  run({ owner_id }, context) {
    const told = context.book.unrestricted.get(reminder, owner_id)
    tell(context, told)
    plan(context, told, dayAfter(context.today))
  },
  onRefused: () => {},
}

export const MemorandumService = {
  GetMemorandumList: actionWithRight('memorandum_list.show', (fields, { book, today }) => {
    const { status, category_id, keyword, start_time: from, end_time: to, ...page } = fields
    const reminder_time = { from, to }
    // What repeats is found on each of its days.
    const days = from
      ? { id: [...book.ids(reminder, { where: { reminder_time } }), ...comingAgain(book, { from, to })] }
      : { reminder_time }
    const { rows, count } = book.list(reminder, {
      where: { status, category_id, ...days },
      keyword,
      // What is pending comes first to last.
      order: Number(status) === 1 ? 'reminder_time' : '-reminder_time',
      page,
    })
    const { week, month } = pendingReminders(book, today)
    return {
      MemorandumList: rows,
      RecordCount: count,
      UnProcessCount_Week: week,
      UnProcessCount_Month: month,
    }
  }),

  GetMemorandumInfo: viewAction(reminder, 'memorandumId', (found) => ({ MemorandumInfo: found })),

  SaveMemorandum: actionWithRight(addOrEditRight('memorandum_list', 'memorandumId'), (fields, context) => {
    const { memorandumId, ...given } = fields
    const { book, today } = context
    const before = book.find(reminder, memorandumId)
    const saved = book.save(reminder, given, memorandumId)
    const { id } = saved
    if (!hasFrequency(saved)) refuse('请选择提醒频率')
    if (saved.status !== 1) markMessagesRead(book.unrestricted, id, messageTypes.reminder)
    if (before && timing(before) === timing(saved)) return { id }
    // The look of today is over.
    const isToday = saved.status === 1 && dayFrom(saved, today) === today
    if (isToday) tell(context, saved)
    plan(context, saved, isToday ? dayAfter(today) : today)
    return { id }
  }),

  DeleteMemorandum: actionWithRight('memorandum_list.delete', ({ memorandumId }, { book }) => {
    book.remove(reminder, memorandumId)
    markMessagesRead(book.unrestricted, Number(memorandumId), messageTypes.reminder)
  }),
} satisfies Actions
