import { expect, test } from 'vitest'
import { clearBook } from '../../books'
import { counterparty } from '../../records/basics/counterparties'
import { advance, prereceivable } from '../../records/money/advances'
import { openCompany } from '../../testing'
import { openDesk } from '../memberLedger/desk.testing'

test('what goes along with a record is called by what people have chosen to clear', () => {
  const { book, offer, sellPackages, left, use } = openDesk()
  sellPackages(offer(), 1)
  use(left()[0]!, 1)
  expect(() => clearBook(book, ['sales'])).toThrow('“会员充值、积分和套餐”还要用到“销售单据”')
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
