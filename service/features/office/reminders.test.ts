import { expect, test } from 'vitest'
import { type Db, rightsFor, user } from '../../core'
import { category } from '../../records/masterData/categories'
import { income } from '../../records/money/bills'
import { runDailyJobs } from '../../due'
import { openCompany } from '../../testing'

const open = (today?: string, db?: Db) => {
  const company = openCompany(today, db)
  const { id } = company.book.first(category, { category_type: 'tasktype' })!
  const fields = {
    item_name: '交房租',
    category_id: id,
    reminder_mode: 3,
    is_repeat: 0,
    item_content: '转对公账号',
  }
  const list = (more = {}) => company.ask('MemorandumService.GetMemorandumList', more)
  const save = (more: object, ask = company.ask): number =>
    ask('MemorandumService.SaveMemorandum', { ...fields, ...more }).id
  /** Runs the scheduled jobs of a day. */
  const startDay = (day: string) =>
    runDailyJobs({ db: company.db, today: day, now: `${day} 00:00:01`, log: () => {} })
  /** Returns the dates of the unread messages about reminders, or with `is_read: 99` of all. */
  const messageDates = ({ is_read = 0 } = {}) =>
    company
      .ask('UserService.GetMessageList', { is_read })
      .MessageList.filter(({ title }: { title: string }) => title.startsWith('周期提醒'))
      .map(({ post_time }: { post_time: string }) => post_time.slice(0, 10))
      .toReversed()
  return { ...company, list, save, startDay, messageDates }
}

test.each([
  ['once', 1, 0, '2026-03-17', ['2026-03-17']],
  ['every day', 1, 1, '2026-03-20', ['2026-03-20', '2026-03-21', '2026-03-22']],
  ['every week', 2, 1, '2026-03-16', ['2026-03-16', '2026-03-23', '2026-03-30']],
  [
    'every month, on the last day of short months',
    3,
    1,
    '2026-03-31',
    ['2026-03-31', '2026-04-30', '2026-05-31'],
  ],
  ['every quarter', 4, 1, '2026-04-01', ['2026-04-01', '2026-07-01', '2026-10-01']],
  ['every year', 5, 1, '2028-02-29', ['2028-02-29', '2029-02-28', '2030-02-28']],
])('sends the message of a reminder %s', (_, reminder_mode, is_repeat, reminder_time, days) => {
  const { save, startDay, messageDates } = open()
  save({ reminder_mode, is_repeat, reminder_time })
  const before = new Date(Date.parse(days[0]!) - 86_400_000).toISOString().slice(0, 10)
  for (const day of [before, ...days]) startDay(day)
  expect(messageDates({ is_read: 99 })).toEqual(days)
  expect(messageDates()).toEqual(days.slice(-1)) // the last message replaces the former ones
})

test('a reminder for today sends one message when it is saved, and none after it is done', () => {
  const { ask, save, startDay, messageDates, db } = open()
  const today = '2026-03-15'
  const memorandumId = save({ reminder_time: today, is_repeat: 1, reminder_mode: 1 })
  save({ memorandumId, reminder_time: today, is_repeat: 1, reminder_mode: 1, item_name: '交房租和水电' })
  expect(messageDates()).toEqual([today])

  // After some days without the service there is only one message. The reminder's revision stays, so that open forms can be
  // saved.
  const { revision } = ask('MemorandumService.GetMemorandumInfo', { memorandumId }).MemorandumInfo
  startDay('2026-03-20')
  expect(messageDates()).toEqual(['2026-03-20'])
  save({
    memorandumId,
    seen: `${memorandumId}:${revision}`,
    reminder_time: today,
    is_repeat: 0,
    reminder_mode: 1,
    status: 2,
  })
  startDay('2026-03-21')
  expect(messageDates()).toEqual([])
  expect(
    db.prepare("select count(*) from records where kind = 'reminderDay' and deleted = 0").pluck().get(),
  ).toBe(0)

  save({ memorandumId, reminder_time: '2026-03-25', status: 1 })
  ask('MemorandumService.DeleteMemorandum', { memorandumId })
  startDay('2026-03-25')
  expect(messageDates()).toEqual([])
})

test.each([
  ['on its date', '2026-03-31', {}, '2026-04-30'],
  ['before its first date', '2026-03-15', {}, '2026-04-30'],
  ['and got a new date', '2026-03-15', { reminder_time: '2026-04-02' }, '2026-04-02'],
])('a repeating reminder that was done %s is pending again on its next date', (_, doneOn, changes, next) => {
  const { db, save } = open(doneOn)
  const monthly = { reminder_time: '2026-03-31', is_repeat: 1 }
  save({ ...monthly, memorandumId: save(monthly), status: 2, ...changes })
  const stateOn = (day: string) => {
    const { list, startDay, messageDates } = open(day, db)
    startDay(day)
    const { RecordCount, UnProcessCount_Month } = list({ status: 1 })
    return [RecordCount, UnProcessCount_Month, ...messageDates()]
  }
  const dayBefore = new Date(Date.parse(next) - 86_400_000).toISOString().slice(0, 10)
  for (const day of ['2026-03-31', dayBefore]) expect(stateOn(day), day).toEqual([0, 0])
  expect(stateOn(next)).toEqual([1, 1, next])
})

test.each([
  ['was paused', { is_lock: 1 }],
  ['has lost the book', { rights: {} }],
])('the administrator gets the message if its creator %s', (_, change) => {
  const { addUser, company, save, startDay, messageDates } = open()
  const clerk = addUser(rightsFor(['memorandum_list']))
  save({ reminder_time: '2026-03-16' }, clerk.ask)
  company.patch(user, clerk.id, change)
  startDay('2026-03-16')
  expect(messageDates()).toEqual(['2026-03-16'])
})

test('the message goes to the creator, whoever saved the reminder last', () => {
  const { addUser, save, startDay, messageDates } = open()
  const { ask } = addUser(rightsFor(['memorandum_list']))
  const memorandumId = save({ reminder_time: '2026-03-18' })
  const { MemorandumInfo } = ask('MemorandumService.GetMemorandumInfo', { memorandumId })
  ask('MemorandumService.SaveMemorandum', { ...MemorandumInfo, memorandumId, reminder_time: '2026-03-16' })
  startDay('2026-03-16')
  expect(messageDates()).toEqual(['2026-03-16'])
  expect(ask('UserService.GetMessageList', { is_read: 99 }).RecordCount).toBe(0)
})

test('the list filters by status, category, dates and keyword, and counts pending reminders', () => {
  const { ask, list, save } = open()
  save({ reminder_time: '2026-03-08', item_name: '上周' }) // a Sunday
  save({ reminder_time: '2026-03-09', item_name: '周一' })
  save({ reminder_time: '2026-03-15', item_name: '周日' })
  save({ reminder_time: '2026-03-31', item_name: '月底' })
  save({ reminder_time: '2026-03-10', item_name: '办完', status: 2 })
  const names = (more = {}) =>
    list(more).MemorandumList.map(({ item_name }: { item_name: string }) => item_name)
  expect(names()).toEqual(['月底', '周日', '办完', '周一', '上周'])
  expect(names({ status: 1, start_time: '2026-03-09', end_time: '2026-03-15' })).toEqual(['周一', '周日'])
  expect(names({ keyword: '办' })).toEqual(['办完'])
  expect(names({ category_id: 1 })).toEqual([])
  expect(list()).toMatchObject({ RecordCount: 5, UnProcessCount_Week: 2, UnProcessCount_Month: 4 })
  const { StatisticSummary } = ask('UserService.GetStatisticSummary')
  expect(StatisticSummary).toMatchObject({ unprocesscount_week: 2, unprocesscount_month: 4 })
})

test('a repeating reminder is pending in each week and month in which it comes again', () => {
  const { list, save, ask } = open('2026-04-30') // a Thursday
  const march = { reminder_time: '2026-03-31', is_repeat: 1 }
  save({ ...march, reminder_mode: 1, item_name: '每天' })
  save({ ...march, reminder_mode: 2, item_name: '每周' })
  save({ ...march, reminder_mode: 3, item_name: '每月' })
  save({ ...march, reminder_mode: 4, item_name: '每季度' })
  save({ ...march, reminder_mode: 5, item_name: '每年' })
  save({ ...march, reminder_mode: 3, item_name: '办完', status: 2 })
  save({ ...march, reminder_mode: 3, item_name: '一次', is_repeat: 0 })
  expect(list()).toMatchObject({ UnProcessCount_Week: 3, UnProcessCount_Month: 3 })
  expect(ask('UserService.GetStatisticSummary').StatisticSummary).toMatchObject({ unprocesscount_month: 3 })
  const pending = (start_time: string, end_time: string) =>
    list({ status: 1, start_time, end_time })
      .MemorandumList.map(({ item_name }: { item_name: string }) => item_name)
      .join()
  expect(pending('2026-04-29', '2026-04-29')).toBe('每天')
  expect(pending('2026-06-28', '2026-06-30')).toBe('每天,每周,每月,每季度')
  expect(pending('2027-03-31', '2027-03-31')).toBe('每天,每月,每季度,每年')
})

test('bills offer to add a reminder to users with the right to do so', () => {
  const { addUser, book } = open()
  const { id: incomeId } = book.first(income)!
  const flag = (rights: Parameters<typeof addUser>[0]) =>
    addUser(rights).ask('FinanceService.GetIncomeInfo', { incomeId }).IncomeInfo.action_list.reminder
  expect([flag(rightsFor(['income_list'])), flag(rightsFor(['income_list', 'memorandum_list']))]).toEqual([
    '0',
    '1',
  ])
})
