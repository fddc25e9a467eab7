import { expect, test } from 'vitest'
import {
  type Dataset,
  datasets,
  clearDatasets,
  message,
  notify,
  openDatabase,
  requireClearable,
  periodLock,
  transact,
  user,
  dryRun,
} from '../../core'
import { expectConsistentBalances } from '../../core/consistency.testing'
import { fillBooks } from '../../sampleData'
import { keepDay } from '../../due'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { counterparty } from '../../records/basics/counterparties'
import { project } from '../../records/basics/projects'
import { employee } from '../../records/basics/staff'
import { product } from '../../records/goods/products'
import { payroll } from '../../records/making/wages'
import { advance, prereceivable } from '../../records/money/advances'
import { timing } from '../../records/money/schedules'
import { openCompany } from '../../testing'
import { openDesk } from '../memberLedger/desk.testing'
import { openWorkshop } from '../production/workshop.testing'

test('an owner clears the demonstration, and keeps of it what he likes, with one word on the way at most', () => {
  const full = openDatabase()
  fillBooks(full, '2026-03-15 12:00:00')
  const file = full.serialize()
  const all = Object.keys(datasets) as Dataset[]
  const called = (title: string) => all.find((data) => datasets[data].title === title)!
  /** Clears all but what is kept; gives what was said, and the book. */
  const keep = (kept: Dataset[]) => {
    const { book } = openCompany('2026-03-15', openDatabase(file))
    const chosen = all.filter((data) => !kept.includes(data))
    const told = dryRun(book.db, () => requireClearable(book, chosen)) ?? ''
    if (!told) transact(book.db, () => clearDatasets(book, chosen))
    return { told, book }
  }
  expect(keep([]).told).toBe('')
  expect(keep(['product']).told).toBe('保留“产品、分类和单位”时,还需保留“仓库”,请一并取消勾选')
  // What is planned has to be booked some day.
  expect(keep(['timing']).told).toContain('“支付账户”')
  for (const kept of [
    ['product'],
    ['counterparty'],
    ['account'],
    ['staff'],
    ['heading', 'list'],
    ['product', 'counterparty', 'account', 'staff', 'heading', 'list'],
  ] as Dataset[][]) {
    const { told } = keep(kept)
    const also = [...told.matchAll(/“([^”]*)”/g)].map(([, title]) => called(title!))
    const { told: again, book } = keep([...kept, ...also])
    expect([kept, again]).toEqual([kept, ''])
    // Whoever supplied goods in the trial is no longer suggested.
    const there = new Set([0, ...book.ids(counterparty)])
    expect(book.all(product).filter(({ payee_id }) => !there.has(payee_id))).toEqual([])
    expectConsistentBalances(book, 0)
  }
})

test('a notice about a timed bill goes with it, and so does what asks for decisions that have gone', () => {
  const { book, ask, company } = openCompany()
  const { id: reader } = company.first(user, { user_type: 1 })!
  const paytype_id = book.save(account, { paytype_name: '旧卡' }).id
  const category_id = book.first(category, { category_type: 'expendituretype' })!.id
  const plan = {
    timing_type: 2,
    submit_type: 2,
    rule_mode: 1,
    frequency: 1,
    amount: 5,
    category_id,
    paytype_id,
  }
  ask('FinanceService.SaveTiming', { ...plan, start_time: '2026-03-16', end_time: '2026-03-18' })
  book.remove(account, paytype_id)
  keepDay({ db: book.db, today: '2026-03-17', now: '2026-03-17 08:00:00', log: () => {} })
  notify(book, reader, { title: '3条单据待您审核', text: [] })
  const unread = () => book.all(message, { where: { is_read: 0 } }).map(({ title }) => title.slice(0, 8))
  expect(unread()).toEqual(
    expect.arrayContaining(['3条单据待您审核', '定时账单未能记账', '定时账单未能记账']),
  )
  const [first] = ask('FinanceService.GetTimingDetailList', { timing_id: book.first(timing)!.id }).DetailList
  ask('FinanceService.DeleteTimingDetail', { detail_id: first.id })
  expect(unread().filter((title) => title === '定时账单未能记账')).toHaveLength(1)
  clearDatasets(book, ['timing'])
  expect(unread()).toEqual(expect.arrayContaining(['3条单据待您审核']))
  expect(unread().filter((title) => title.startsWith('定时'))).toEqual([])
  clearDatasets(book, Object.keys(datasets) as Dataset[])
  expect(unread().filter((title) => title.endsWith('审核'))).toEqual([])
})

test('what goes along with a record is called by what people have chosen to clear', () => {
  const { book, offer, sellPackages, left, use } = openDesk()
  sellPackages(offer(), 1)
  use(left()[0]!, 1)
  expect(() => clearDatasets(book, ['sales'])).toThrow('清除“销售单据”时,还需清除“会员充值、积分和套餐”')
})

test('what is sealed is not cleared, be it no bill, or a part that names its project by its task', () => {
  const { book, stock, head, line, pot, begin, pick } = openWorkshop()
  const old = { date: '2026-02-10' }
  const { id: project_id } = book.first(project)!
  stock('SaveInbound', { ...head, ...old, inbound_type: 1, product_data: [line(pot, 1)] })
  book.save(payroll, { ...old, employee_id: book.first(employee)!.id, amount: 5 })
  pick(begin({ project_id }), 1, 1)
  const month = book.save(periodLock, { type: 1, date: '2026-03-01' })
  for (const data of ['stock', 'wages'] as const)
    expect(() => clearDatasets(book, [data]), data).toThrow('2026-03-01之前的账单已封账')
  book.remove(periodLock, month.id)
  const { id } = book.save(periodLock, { type: 2, project_id, project_name: '花艺' })
  expect(() => clearDatasets(book, ['production'])).toThrow('项目“花艺”的账单已封账')
  book.remove(periodLock, id)
  book.all(payroll, { where: old }).forEach((sheet) => book.remove(payroll, sheet.id))
  book.save(periodLock, { type: 1, date: '2026-03-01' })
  // What has no day is never sealed.
  book.save(payroll, { employee_id: book.first(employee)!.id, amount: 5 })
  clearDatasets(book, ['wages'])
})

test('whoever clears what others have used up is told what has to go along', () => {
  const { book, ask } = openCompany()
  const { id: payee_id } = book.first(counterparty)!
  const held = { payee_id, advance_type: advance.goods }
  book.save(prereceivable, { ...held, amount: 60, date: '2026-03-01' })
  const bill = { ...held, money: 40, paytype_id: -1, income_date: '2026-03-02' }
  ask('FinanceService.SaveIncome', bill)
  expect(() => clearDatasets(book, ['prereceivable'])).toThrow('清除“预收款”时,还需清除“收入账单”,请一并勾选')
})
