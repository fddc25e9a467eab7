import { beforeEach, expect, test } from 'vitest'
import { emptyStorage, signIn } from '@/common/session.fixture'
import { documentSides, seesMoney } from './documentSides'
import { beginningOf, formSides } from './formSides'

beforeEach(emptyStorage)

test('the right to the money of contracts reaches to the orders that deliver them, and no further', () => {
  const { sales, purchase } = documentSides
  const seen = () => [seesMoney(sales, 1), seesMoney(sales, 1, true), seesMoney(purchase, 1, true)]
  signIn({ contract_list1: 'viewfinanceinfo' })
  expect(seen()).toEqual([false, true, false])
  signIn({ stock_sale_list: 'viewfinanceinfo' })
  expect(seen()).toEqual([true, true, false])
})

test('further goods come back with those of a sale, and go back with no purchase', () => {
  const adds = (query: Record<string, string>) =>
    [formSides.sales, formSides.purchase].map((side) => beginningOf(side, { op_type: '2', ...query }).adds)
  const refund = { refundSalesTag: '1', refundSalesId: '7', refundPurchaseTag: '1', refundPurchaseId: '7' }
  expect(adds(refund)).toEqual([true, false])
  expect(adds({})).toEqual([true, true])
})
