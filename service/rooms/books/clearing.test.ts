import { expect, test } from 'vitest'
import { clearBook } from '../../books'
import { openDesk } from '../memberLedger/desk.testing'

test('what goes along with a record is called by what people have chosen to clear', () => {
  const { book, offer, sellPackages, left, use } = openDesk()
  sellPackages(offer(), 1)
  use(left()[0]!, 1)
  expect(() => clearBook(book, ['sales'])).toThrow('“会员充值、积分和套餐”还要用到“销售单据”')
})
