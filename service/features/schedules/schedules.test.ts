import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { grant, periodLock } from '../../core'
import { message } from '../../core/messages'
import { keepDay } from '../../due'
import { type TestCompany, type Reply, openCompany } from '../../testing'
import { account } from '../../records/basics/accounts'
import { expenditure, income } from '../../records/money/bills'
import { category } from '../../records/basics/categories'
import { counterparty } from '../../records/basics/counterparties'
import { receivable } from '../../records/money/debts'
import { timing, timingDetail } from '../../records/money/schedules'
import { scheduledJob } from './booking'

const today = '2026-03-15'
let company: TestCompany
let paytype_id: number
beforeEach(() => {
  company = openCompany(today)
  paytype_id = company.book.save(account, { paytype_name: '房租专户' }).id
})

const log: string[] = []
/** The service runs on until that day. */
const until = (day: string, time = '00:00:05') =>
  keepDay({ db: company.db, today: day, now: `${day} ${time}`, log: (line) => log.push(line) })

const rent = (changes: object = {}) => ({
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
const save = (changes: object = {}): number =>
  ask('SaveTiming', { ...rent(changes), submit_type: 2, timing_data: [] }).id
const instalments = (timing_id: number): Reply[] => ask('GetTimingDetailList', { timing_id }).DetailList
const info = (detail_id: number): Reply => ask('GetTimingDetailInfo', { detail_id }).DetailInfo
const rents = () => company.book.all(expenditure, { where: { paytype_id }, order: 'date' })

test('a preview tells the days and keeps nothing; what could never be booked is refused', () => {
  const before = company.db.prepare('select count(*) from records').pluck().get()
  const preview = (changes: object = {}) => ask('SaveTiming', { ...rent(changes), submit_type: 1 })
  expect(JSON.parse(preview().timing_data)).toEqual(
    ['2026-03-31', '2026-04-30', '2026-05-31', '2026-06-30'].map((date) => ({ date, amount: '3000.00' })),
  )
  for (const [told, changes] of [
    ['输入金额不能为0', { amount: '0.00' }],
    ['请填写频率', { frequency: '' }],
    ['频率应为大于0的整数', { frequency: '0.5' }],
    ['支付账户不能为空', { paytype_id: 0 }],
    ['请选择来往单位', { timing_type: 4 }],
    ['开始时间必须大于今天', { start_time: today }],
  ] as const)
    expect(() => preview(changes)).toThrow(told)
  expect(company.db.prepare('select count(*) from records').pluck().get()).toBe(before)
})

test('what was missed is booked once, each under its own date and in its maker’s name', () => {
  const maker = company.addUser(grant(['timing_list'], ['show', 'add']))
  const { id } = maker.ask('FinanceService.SaveTiming', { ...rent(), submit_type: 2, timing_data: [] })
  until('2026-03-30')
  expect(rents()).toEqual([])
  until('2026-05-31')
  until('2026-06-01')
  expect(rents()).toMatchObject(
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
  // Its bill is an ordinary one: deleted, it does not come back.
  ask('DeleteExpenditure', { expenditureId: rents()[0]!.id })
  until('2026-06-02')
  expect(rents()).toHaveLength(2)

  ask('DeleteTiming', { timing_id: id })
  until('2026-07-31')
  expect(rents()).toHaveLength(2)
  expect(company.book.find(timingDetail, waiting.id)).toBeUndefined()
  expect(ask('GetTimingList', { timing_type: 2 })).toMatchObject({ TimingList: [], total_times: 0 })
})

test('what can’t be booked says why, holds up nothing else, and is booked once it can be', () => {
  const { book } = company
  const type = book.first(category, { category_type: 'incometype' })!.id
  const cash = book.first(account, { paytype_name: '现金' })!.id
  const id = save()
  const other = save({ timing_type: 1, paytype_id: cash, category_id: type, amount: 5 })
  const incomes = () => book.all(income, { where: { money: 5 } }).length
  book.remove(account, paytype_id)
  const notices = () =>
    book.all(message, { where: { is_read: 0 } }).filter(({ title }) => title.includes('未能记账')).length
  until('2026-04-30')
  until('2026-05-01')
  const why = '未记账：所选支付账户不存在或已被删除'
  const [first, second, third] = instalments(id)
  expect([first, second, third].map((each) => each!.status_cn)).toEqual([why, why, '待执行'])
  expect(notices()).toBe(2)
  expect(incomes()).toBe(2)
  const state = ({ TimingList }: Reply) => TimingList.map(({ status_cn }: Reply) => status_cn)
  expect(state(ask('GetTimingList', { timing_type: 2 }))).toEqual(['2期未能记账'])
  expect(state(ask('GetTimingList', { timing_type: 1 }))).toEqual(['待执行'])

  // Another account, and an amount of its own: today is its day.
  const change = (fields: object) =>
    ask('SaveTimingDetail', { detail_id: first!.id, date: today, amount: 2800, paytype_id: cash, ...fields })
  expect(() => change({ paytype_id })).toThrow('所选支付账户不存在或已被删除')
  change({})
  expect(info(first!.id).status_cn).toBe('已记账')
  expect(notices()).toBe(1)
  expect(book.first(expenditure, { money: 2800 })).toMatchObject({ date: today, paytype_id: cash })

  // A sealed month stays closed until somebody opens it.
  const closed = book.save(periodLock, { type: 1, date: '2026-06-01' })
  until('2026-05-31')
  expect(instalments(other)[2]!.status_cn).toContain('已封账')
  book.remove(periodLock, closed.id)
  until('2026-06-01')
  expect(instalments(other)[2]!.status_cn).toBe('已记账')
  expect(log).toEqual([])
})

test('who may not change a task and its instalments is offered nothing to do so', () => {
  const timing_id = save()
  const { id: detail_id } = instalments(timing_id)[0]!
  const colleague = company.addUser(grant(['timing_list'], ['show', 'view', 'edit', 'delete']))
  const offered = () => {
    const { action_list } = colleague.ask('FinanceService.GetTimingDetailInfo', { detail_id }).DetailInfo
    const { delete: whole } = colleague.ask('FinanceService.GetTimingDetailList', { timing_id })
    return [action_list.edit, action_list.delete, whole]
  }
  expect(offered()).toEqual(['1', '1', 1])
  company.ask('UserService.SaveCompanyInfo', { other_module_modify_only_self: 1 })
  expect(offered()).toEqual(['0', '0', 0])
  for (const [action, fields] of [
    ['SaveTimingDetail', { detail_id, amount: 1 }],
    ['DeleteTimingDetail', { detail_id }],
    ['DeleteTiming', { timing_id }],
  ] as const)
    expect(() => colleague.ask(`FinanceService.${action}`, fields)).toThrow('只有录入人和管理员可以')
})

test('a receivable falls due as agreed with its counterparty', () => {
  const { id: payee_id } = company.book.save(counterparty, {
    customer_name: '月结客户',
    receivable_account_period_rule: 1,
    receivable_account_period_rule1: 30,
  })
  const id = save({ timing_type: 3, payee_id, paytype_id: '', repeat_day: 1 })
  until('2026-04-01')
  expect(company.book.first(receivable, { payee_id })).toMatchObject({
    amount: 3000,
    date: '2026-04-01',
    account_period: '2026-05-01',
    remark: '门店房租',
  })
  expect(instalments(id)[1]).toMatchObject({ date: '2026-05-01', account_period: '2026-05-31' })
  expect(company.book.get(timing, id).timing_type).toBe(3)
})

test('what two services find on one day is booked once, and what a full disk has stopped a minute later', () => {
  onTestFinished(() => void vi.restoreAllMocks())
  save()
  const { findDue: find } = scheduledJob
  vi.spyOn(scheduledJob, 'findDue').mockImplementationOnce((book, day) => {
    const found = find(book, day)
    until(day, '00:01:05') // the other one is faster
    return found
  })
  until('2026-03-31')
  expect(rents()).toHaveLength(1)

  const full = () => {
    throw new Error('database or disk is full')
  }
  vi.spyOn(scheduledJob, 'run').mockImplementationOnce(full)
  vi.spyOn(scheduledJob, 'onRefused').mockImplementationOnce(full)
  until('2026-04-30')
  until('2026-04-30', '00:00:40')
  expect(rents()).toHaveLength(1)
  until('2026-04-30', '00:01:05')
  expect(rents()).toHaveLength(2)
})
