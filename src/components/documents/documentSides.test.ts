import { beforeEach, expect, test } from 'vitest'
import { emptyStorage, signIn } from '@/common/session.fixture'
import { documentSides, seesMoney } from './documentSides'

beforeEach(emptyStorage)

test('the right to the money of contracts reaches to the orders that deliver them, and no further', () => {
  const { sales, purchase } = documentSides
  const seen = () => [seesMoney(sales, 1), seesMoney(sales, 1, true), seesMoney(purchase, 1, true)]
  signIn({ contract_list1: 'viewfinanceinfo' })
  expect(seen()).toEqual([false, true, false])
  signIn({ stock_sale_list: 'viewfinanceinfo' })
  expect(seen()).toEqual([true, true, false])
})
