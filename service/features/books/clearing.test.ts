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
import { runDailyJobs } from '../../due'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { employee } from '../../records/masterData/staff'
import { product } from '../../records/goods/products'
import { payroll } from '../../records/production/wages'
import { advanceTypes, prereceivable } from '../../records/money/advances'
import { timing } from '../../records/money/schedules'
import { openCompany } from '../../testing'
import { openMemberShop } from '../memberLedger/memberShop.testing'
import { openWorkshop } from '../production/workshop.testing'

test('the sample data can be cleared except for selected datasets, after at most one message', () => {
  const full = openDatabase()
  fillBooks(full, '2026-03-15 12:00:00')
  const file = full.serialize()
  const all = Object.keys(datasets) as Dataset[]
  const datasetByTitle = (title: string) => all.find((data) => datasets[data].title === title)!
  /** Clears all datasets except those in `kept`. Returns the message if that is refused, and the book. */
  const keep = (kept: Dataset[]) => {
    const { book } = openCompany('2026-03-15', openDatabase(file))
    const cleared = all.filter((data) => !kept.includes(data))
    const error = dryRun(book.db, () => requireClearable(book, cleared)) ?? ''
    if (!error) transact(book.db, () => clearDatasets(book, cleared))
    return { error, book }
  }
  expect(keep([]).error).toBe('')
  expect(keep(['product']).error).toBe('保留“产品、分类和单位”时,还需保留“仓库”,请一并取消勾选')
  // Scheduled bills need an account.
  expect(keep(['timing']).error).toContain('“支付账户”')
  for (const kept of [
    ['product'],
    ['counterparty'],
    ['account'],
    ['staff'],
    ['heading', 'list'],
    ['product', 'counterparty', 'account', 'staff', 'heading', 'list'],
  ] as Dataset[][]) {
    const { error } = keep(kept)
    const also = [...error.matchAll(/“([^”]*)”/g)].map(([, title]) => datasetByTitle(title!))
    const { error: secondError, book } = keep([...kept, ...also])
    expect([kept, secondError]).toEqual([kept, ''])
    // Products don't reference cleared suppliers any more.
    const there = new Set([0, ...book.ids(counterparty)])
    expect(book.all(product).filter(({ payee_id }) => !there.has(payee_id))).toEqual([])
    expectConsistentBalances(book, 0)
  }
})

test('messages about scheduled bills and pending decisions are cleared with them', () => {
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
  runDailyJobs({ db: book.db, today: '2026-03-17', now: '2026-03-17 08:00:00', log: () => {} })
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

test('the message names the datasets as the user sees them in the list', () => {
  const { book, createPackage, sellPackages, remainingUses, usePackage } = openMemberShop()
  sellPackages(createPackage(), 1)
  usePackage(remainingUses()[0]!, 1)
  expect(() => clearDatasets(book, ['sales'])).toThrow('清除“销售单据”时,还需清除“会员充值、积分和套餐”')
})

test('refuses to clear locked records, also if they are no bills or belong to a project through their task', () => {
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
  // Records without a date are never locked.
  book.save(payroll, { employee_id: book.first(employee)!.id, amount: 5 })
  clearDatasets(book, ['wages'])
})

test('names the datasets that have to be cleared, too, because their records depend on the selected ones', () => {
  const { book, ask } = openCompany()
  const { id: payee_id } = book.first(counterparty)!
  const held = { payee_id, advance_type: advanceTypes.goods }
  book.save(prereceivable, { ...held, amount: 60, date: '2026-03-01' })
  const bill = { ...held, money: 40, paytype_id: -1, income_date: '2026-03-02' }
  ask('FinanceService.SaveIncome', bill)
  expect(() => clearDatasets(book, ['prereceivable'])).toThrow('清除“预收款”时,还需清除“收入账单”,请一并勾选')
})
