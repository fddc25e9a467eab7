import { expect, test } from 'vitest'
import { clearBook, seal } from '../../books'
import { counterparty } from '../../records/basics/counterparties'
import { project } from '../../records/basics/projects'
import { employee } from '../../records/basics/staff'
import { payroll } from '../../records/making/wages'
import { advance, prereceivable } from '../../records/money/advances'
import { openCompany } from '../../testing'
import { openDesk } from '../memberLedger/desk.testing'
import { openWorkshop } from '../production/workshop.testing'

test('what goes along with a record is called by what people have chosen to clear', () => {
  const { book, offer, sellPackages, left, use } = openDesk()
  sellPackages(offer(), 1)
  use(left()[0]!, 1)
  expect(() => clearBook(book, ['sales'])).toThrow('“会员充值、积分和套餐”还要用到“销售单据”')
})

test('what is sealed is not cleared, be it no bill, or a part that names its project by its task', () => {
  const { book, stock, head, line, pot, begin, pick } = openWorkshop()
  const old = { date: '2026-02-10' }
  const { id: project_id } = book.first(project)!
  stock('SaveInbound', { ...head, ...old, inbound_type: 1, product_data: [line(pot, 1)] })
  book.save(payroll, { ...old, employee_id: book.first(employee)!.id, amount: 5 })
  pick(begin({ project_id }), 1, 1)
  const month = book.save(seal, { type: 1, date: '2026-03-01' })
  for (const data of ['stock', 'wages'] as const)
    expect(() => clearBook(book, [data]), data).toThrow('2026-03-01之前的账单已封账')
  book.remove(seal, month.id)
  const { id } = book.save(seal, { type: 2, project_id, project_name: '花艺' })
  expect(() => clearBook(book, ['production'])).toThrow('项目“花艺”的账单已封账')
  book.remove(seal, id)
  // What has no day was never sealed.
  book.save(payroll, { employee_id: book.first(employee)!.id, amount: 5 })
  book.all(payroll, { where: old }).forEach((sheet) => book.remove(payroll, sheet.id))
  book.save(seal, { type: 1, date: '2026-03-01' })
  clearBook(book, ['wages'])
})

test('whoever clears what others have used up is told what has to go along', () => {
  const { book, ask } = openCompany()
  const { id: payee_id } = book.first(counterparty)!
  const held = { payee_id, advance_type: advance.goods }
  book.save(prereceivable, { ...held, amount: 60, date: '2026-03-01' })
  const bill = { ...held, money: 40, paytype_id: -1, income_date: '2026-03-02' }
  ask('FinanceService.SaveIncome', bill)
  expect(() => clearBook(book, ['prereceivable'])).toThrow('“收入账单”还要用到“预收款”,请一起清除')
})
