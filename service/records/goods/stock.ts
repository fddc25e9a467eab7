import { productTypes } from '../../../src/common/comeTypes'
import { Book, company, kinds, ledger, round } from '../../books'

/** Services and packages lie in no warehouse. */
export const hasStock = (product_type: number) =>
  product_type !== productTypes.service && product_type !== productTypes.package

/** What moves goods: the journal of the stock names it and leads to its record by these codes. */
export const stockFlows = {
  opening: 1,
  purchase: 2,
  purchaseReturn: 3,
  sale: 4,
  saleReturn: 5,
  assembled: 6,
  split: 7,
  transferIn: 8,
  transferOut: 9,
  takeGain: 10,
  takeLoss: 11,
  inbound: 12,
  outbound: 13,
} as const

// What lies where: the item is the product, the party its warehouse, the quantity in the product's smallest unit. Goods
// go below 0 only where the company sells without any; what brings some back always passes.
ledger('stock', ({ now, before, item, party, book }) => {
  if (now.quantity >= 0 || now.quantity >= before.quantity) return
  if (new Book(book.db, 0, book.actor).get(company, book.company).sales_minus === 1) return
  const called = (kind: string, id: number) => {
    const { called } = kinds.get(kind)!
    return (book.find(kinds.get(kind)!, id, true) as Record<string, unknown> | undefined)?.[called!] ?? ''
  }
  const left = round(Math.max(before.quantity, 0), 6)
  return `[${called('product', item)}]在${called('warehouse', party)}的库存不足,现有${left}`
})
