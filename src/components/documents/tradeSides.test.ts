import { beforeEach, expect, test } from 'vitest'
import { emptyStorage, signIn } from '@/common/session.fixture'
import { tradeSides, canSeeAmounts } from './tradeSides'
import { parseDocumentStart, formSides } from './formSides'

beforeEach(emptyStorage)

test('the right to see amounts of contracts includes the orders that deliver them, but no others', () => {
  const { sales, purchase } = tradeSides
  const seen = () => [
    canSeeAmounts(sales, 1),
    canSeeAmounts(sales, 1, { isContractDelivery: true }),
    canSeeAmounts(purchase, 1, { isContractDelivery: true }),
  ]
  signIn({ contract_list1: 'viewfinanceinfo' })
  expect(seen()).toEqual([false, true, false])
  signIn({ stock_sale_list: 'viewfinanceinfo' })
  expect(seen()).toEqual([true, true, false])
})

test('other goods can be added to the return of a sale, but not of a purchase', () => {
  const adds = (query: Record<string, string>) =>
    [formSides.sales, formSides.purchase].map(
      (side) => parseDocumentStart(side, { op_type: '2', ...query }).canAddGoods,
    )
  const refund = { refundSalesTag: '1', refundSalesId: '7', refundPurchaseTag: '1', refundPurchaseId: '7' }
  expect(adds(refund)).toEqual([true, false])
  expect(adds({})).toEqual([true, true])
})
