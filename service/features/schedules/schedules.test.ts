import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { employeeStatuses } from '../../../src/shared/staff'
import { rightsFor, periodLock, user } from '../../core'
import { message } from '../../core/messages'
import { runDailyJobs } from '../../due'
import { type TestCompany, type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { expenditure, income } from '../../records/money/bills'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { employee } from '../../records/masterData/staff'
import { receivable } from '../../records/money/debts'
import { timing, timingDetail } from '../../records/money/schedules'
import { scheduledJob } from './bookOccurrences'

const today = '2026-03-15'
let company: TestCompany
let paytype_id: number
beforeEach(() => {
  company = openCompany(today)
  paytype_id = company.book.save(account, { paytype_name: '房租专户' }).id
})

const log: string[] = []
/** Runs the scheduled jobs of a day. */
const runJobs = (day: string, time = '00:00:05') =>
  runDailyJobs({ db: company.db, today: day, now: `${day} ${time}`, log: (line) => log.push(line) })

const rentFields = (changes: object = {}) => ({
  timing_type: 2,
  rule_mode: 3,
  frequency: 1,
  repeat_day: 31,
  day_of_week: '',
  start_time: '2026-03-31',
  end_time: '2026-06-30',
  amount: '3000',
  paytype_id,
  detail: '门店房租',
  attach_id: '0',
  attach_filename: '合同.png',
  attach_filepath: '/files/a.png',
  attach_filesize: '12',
  ...changes,
})
const ask = (action: string, fields: object = {}) => company.ask(`FinanceService.${action}`, fields)
const saveSchedule = (changes: object = {}): number =>
  ask('SaveTiming', { ...rentFields(changes), submit_type: 2, timing_data: [] }).id
const occurrences = (timing_id: number): Reply[] => ask('GetTimingDetailList', { timing_id }).DetailList
const info = (detail_id: number): Reply => ask('GetTimingDetailInfo', { detail_id }).DetailInfo
const rentBills = () => company.book.all(expenditure, { where: { paytype_id }, order: 'date' })

test('a preview returns the dates and stores nothing; invalid schedules are refused', () => {
  const before = company.db.prepare('select count(*) from records').pluck().get()
  const preview = (changes: object = {}) => ask('SaveTiming', { ...rentFields(changes), submit_type: 1 })
  expect(JSON.parse(preview().timing_data)).toEqual(
    ['2026-03-31', '2026-04-30', '2026-05-31', '2026-06-30'].map((date) => ({ date, amount: '3000.00' })),
  )
  for (const [message, changes] of [
    ['输入金额不能为0', { amount: '0.00' }],
    ['请填写频率', { frequency: '' }],
    ['频率应为大于0的整数', { frequency: '0.5' }],
    ['支付账户不能为空', { paytype_id: 0 }],
    ['请选择来往单位', { timing_type: 4 }],
    ['开始时间必须大于今天', { start_time: today }],
  ] as const)
    expect(() => preview(changes)).toThrow(message)
  expect(company.db.prepare('select count(*) from records').pluck().get()).toBe(before)
})

test('missed occurrences are booked once, each on its own date and in the name of the creator', () => {
  const maker = company.addUser(rightsFor(['timing_list'], ['show', 'add']))
  const { id } = maker.ask('FinanceService.SaveTiming', { ...rentFields(), submit_type: 2, timing_data: [] })
  runJobs('2026-03-30')
  expect(rentBills()).toEqual([])
  runJobs('2026-05-31')
  runJobs('2026-06-01')
  expect(rentBills()).toMatchObject(
    ['2026-03-31', '2026-04-30', '2026-05-31'].map((date) => ({
      date,
      money: 3000,
      detail: '门店房租',
      user_id: maker.id,
      attach_list: [{ file_name: '合同.png' }],
    })),
  )
  const detail = ask('GetTimingDetailList', { timing_id: id })
  expect(detail).toMatchObject({
    total_amount: '12000.00',
    amount_balance: '3000.00',
    total_times: 4,
    times_balance: 1,
  })
  expect(detail.DetailList.map(({ status_cn }: Reply) => status_cn)).toEqual([
    '已记账',
    '已记账',
    '已记账',
    '待执行',
  ])

  const [booked, , , waiting] = detail.DetailList
  expect(info(booked.id).action_list).toMatchObject({ edit: '0', delete: '0' })
  expect(() => ask('SaveTimingDetail', { detail_id: booked.id, amount: 1 })).toThrow('已记账')
  expect(() => ask('DeleteTimingDetail', { detail_id: booked.id })).toThrow('已记账')
  // If its bill is deleted, an occurrence isn't booked again.
  ask('DeleteExpenditure', { expenditureId: rentBills()[0]!.id })
  runJobs('2026-06-02')
  expect(rentBills()).toHaveLength(2)

  ask('DeleteTiming', { timing_id: id })
  runJobs('2026-07-31')
  expect(rentBills()).toHaveLength(2)
  expect(company.book.find(timingDetail, waiting.id)).toBeUndefined()
  expect(ask('GetTimingList', { timing_type: 2 })).toMatchObject({ TimingList: [], total_times: 0 })
})

test('an occurrence that can’t be booked shows the reason, doesn’t block others, and is booked later', () => {
  const { book } = company
  const type = book.first(category, { category_type: 'incometype' })!.id
  const cash = book.first(account, { paytype_name: '现金' })!.id
  const id = saveSchedule()
  const other = saveSchedule({ timing_type: 1, paytype_id: cash, category_id: type, amount: 5 })
  const incomes = () => book.all(income, { where: { money: 5 } }).length
  book.remove(account, paytype_id)
  const failureMessages = () =>
    book.all(message, { where: { is_read: 0 } }).filter(({ title }) => title.includes('未能记账')).length
  runJobs('2026-04-30')
  runJobs('2026-05-01')
  const reason = '未记账：所选支付账户不存在或已被删除'
  const [first, second, third] = occurrences(id)
  expect([first, second, third].map((each) => each!.status_cn)).toEqual([reason, reason, '待执行'])
  expect(failureMessages()).toBe(2)
  expect(incomes()).toBe(2)
  const state = ({ TimingList }: Reply) => TimingList.map(({ status_cn }: Reply) => status_cn)
  expect(state(ask('GetTimingList', { timing_type: 2 }))).toEqual(['2期未能记账'])
  expect(state(ask('GetTimingList', { timing_type: 1 }))).toEqual(['待执行'])

  // With today's date, a changed occurrence is booked at once.
  const change = (fields: object) =>
    ask('SaveTimingDetail', { detail_id: first!.id, date: today, amount: 2800, paytype_id: cash, ...fields })
  expect(() => change({ paytype_id })).toThrow('所选支付账户不存在或已被删除')
  change({})
  expect(info(first!.id).status_cn).toBe('已记账')
  expect(failureMessages()).toBe(1)
  expect(book.first(expenditure, { money: 2800 })).toMatchObject({ date: today, paytype_id: cash })

  // Nothing is booked in a locked month until the lock is removed.
  const closed = book.save(periodLock, { type: 1, date: '2026-06-01' })
  runJobs('2026-05-31')
  expect(occurrences(other)[2]!.status_cn).toContain('已封账')
  book.remove(periodLock, closed.id)
  runJobs('2026-06-01')
  expect(occurrences(other)[2]!.status_cn).toBe('已记账')
  expect(log).toEqual([])
})

test('nothing is booked for a counterparty or project that was stopped, until it is in use again', () => {
  const { book } = company
  const landlord = book.save(counterparty, { customer_name: '房东' }).id
  const shop = book.save(project, { project_name: '老店' }).id
  const handler = book.save(employee, { real_name: '小周' }).id
  const ids = [{ payee_id: landlord }, { project_id: shop }, { sponsor_id: handler }].map(saveSchedule)
  book.save(counterparty, { status: counterpartyStatuses.disabled }, landlord)
  book.save(project, { is_enabled: 0 }, shop)
  book.save(employee, { status: employeeStatuses.left }, handler)
  const states = () => ids.map((id) => occurrences(id)[0]!.status_cn)
  runJobs('2026-03-31')
  expect(states()).toEqual(['未记账：来往单位[房东]已停用', '未记账：项目[老店]已停用', '已记账'])
  const { MessageList } = company.ask('UserService.GetMessageList', { is_read: 0 })
  expect(MessageList.filter(({ title }: Reply) => title.includes('未能记账'))).toHaveLength(2)

  book.save(counterparty, { status: counterpartyStatuses.active }, landlord)
  runJobs('2026-04-01')
  expect(states()[0]).toBe('已记账')
})

test('the administrator learns that a bill of a paused user couldn’t be booked, also if that user knew already', () => {
  const maker = company.addUser(rightsFor(['timing_list'], ['show', 'add']))
  maker.ask('FinanceService.SaveTiming', { ...rentFields(), submit_type: 2, timing_data: [] })
  company.book.remove(account, paytype_id)
  const countFailures = (ask = company.ask) =>
    ask('UserService.GetMessageList').MessageList.filter(({ title }: Reply) => title.includes('未能记账'))
      .length
  runJobs('2026-03-31')
  expect([countFailures(), countFailures(maker.ask)]).toEqual([0, 1])
  company.company.patch(user, maker.id, { is_lock: 1 })
  runJobs('2026-04-01')
  runJobs('2026-04-02')
  expect(countFailures()).toBe(1)
})

test('users who can’t change a schedule get no edit and delete actions', () => {
  const timing_id = saveSchedule()
  const { id: detail_id } = occurrences(timing_id)[0]!
  const colleague = company.addUser(rightsFor(['timing_list'], ['show', 'view', 'edit', 'delete']))
  const allowedActions = () => {
    const { action_list } = colleague.ask('FinanceService.GetTimingDetailInfo', { detail_id }).DetailInfo
    const { delete: deleteSchedule } = colleague.ask('FinanceService.GetTimingDetailList', { timing_id })
    return [action_list.edit, action_list.delete, deleteSchedule]
  }
  expect(allowedActions()).toEqual(['1', '1', 1])
  company.ask('UserService.SaveCompanyInfo', { other_module_modify_only_self: 1 })
  expect(allowedActions()).toEqual(['0', '0', 0])
  for (const [action, fields] of [
    ['SaveTimingDetail', { detail_id, amount: 1 }],
    ['DeleteTimingDetail', { detail_id }],
    ['DeleteTiming', { timing_id }],
  ] as const)
    expect(() => colleague.ask(`FinanceService.${action}`, fields)).toThrow('只有录入人和管理员可以')
})

test('the due date of a scheduled receivable follows the credit period of the counterparty', () => {
  const { id: payee_id } = company.book.save(counterparty, {
    customer_name: '月结客户',
    receivable_account_period_rule: 1,
    receivable_account_period_rule1: 30,
  })
  const id = saveSchedule({ timing_type: 3, payee_id, paytype_id: '', repeat_day: 1 })
  runJobs('2026-04-01')
  expect(company.book.first(receivable, { payee_id })).toMatchObject({
    amount: 3000,
    date: '2026-04-01',
    account_period: '2026-05-01',
    remark: '门店房租',
  })
  expect(occurrences(id)[1]).toMatchObject({ date: '2026-05-01', account_period: '2026-05-31' })
  expect(company.book.get(timing, id).timing_type).toBe(3)
})

test('two services book an occurrence only once, and a failed write is retried a minute later', () => {
  onTestFinished(() => void vi.restoreAllMocks())
  saveSchedule()
  const { findDue } = scheduledJob
  vi.spyOn(scheduledJob, 'findDue').mockImplementationOnce((book, day) => {
    const occurrences = findDue(book, day)
    runJobs(day, '00:01:05') // the other service is faster
    return occurrences
  })
  runJobs('2026-03-31')
  expect(rentBills()).toHaveLength(1)

  const failWithFullDisk = () => {
    throw new Error('database or disk is full')
  }
  vi.spyOn(scheduledJob, 'run').mockImplementationOnce(failWithFullDisk)
  vi.spyOn(scheduledJob, 'onRefused').mockImplementationOnce(failWithFullDisk)
  runJobs('2026-04-30')
  runJobs('2026-04-30', '00:00:40')
  expect(rentBills()).toHaveLength(1)
  runJobs('2026-04-30', '00:01:05')
  expect(rentBills()).toHaveLength(2)
})
