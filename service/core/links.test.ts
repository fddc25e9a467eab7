import { expect, test } from 'vitest'
import {
  Book,
  date,
  defineKind,
  defineLedger,
  findLinked,
  formatAmount,
  int,
  money,
  openDatabase,
  text,
  toLinkRow,
} from './'

defineLedger('test.open')
const debt = defineKind(
  'test.debt',
  { amount: money, date, remark: text },
  { linkDetails: () => ({ amount_balance: '0.00' }) },
)
const order = defineKind(
  'test.order',
  { order_no: text, date, amount: money, contract_id: int },
  { number: 'order_no' },
)
const payment = defineKind(
  'test.payment',
  { money, debt_id: int },
  {
    amount: 'money',
    effects: ({ debt_id: item, money }) => [{ ledger: 'test.open', item, amount: -money, flow: 1 }],
  },
)

test('linked records are found from both ends, by column and by ledger', () => {
  const book = new Book(openDatabase(), 1, { user: { id: 1, name: '' }, now: '2026-03-15 09:00:00' })
  const contract = book.save(order, { order_no: 'HT1' })
  const sale = book.save(order, { order_no: 'XS1', date: '2026-03-01', amount: 80, contract_id: contract.id })
  const [owed] = book.replaceOwned(sale, debt, [{ amount: 80, date: '2026-03-02', remark: '货款' }])
  const paid = [30, 50].map((money) => book.save(payment, { money, debt_id: owed!.id }))

  const found = (...asked: Parameters<typeof findLinked> extends [Book, ...infer Rest] ? Rest : never) =>
    findLinked(book, ...asked).map(({ record, amount }) => [record.id, amount])
  expect(found(owed!, 'owner_id')).toEqual([[sale.id, 0]])
  expect(found(sale, 'owner_id')).toEqual([[owed!.id, 0]])
  expect(found(sale, 'owner_id', 'test.payment')).toEqual([])
  expect(found(sale, 'contract_id')).toEqual([[contract.id, 0]])
  expect(found(contract, 'contract_id')).toEqual([[sale.id, 0]])
  expect(found(owed!, 'test.open')).toEqual([
    [paid[1]!.id, -50],
    [paid[0]!.id, -30],
  ])
  expect(found(paid[0]!, 'test.open')).toEqual([[owed!.id, -30]])
  expect(findLinked(book, sale, 'owner_id').map(toLinkRow)).toMatchObject([
    { date: '2026-03-02', amount: formatAmount(80), amount_balance: '0.00', detail: '货款', remark: '货款' },
  ])
  expect(findLinked(book, owed!, 'owner_id').map(toLinkRow)).toMatchObject([{ order_no: 'XS1' }])

  // Deleted records are only found from records that are deleted, too.
  book.remove(payment, paid[0]!.id)
  book.remove(order, sale.id)
  expect(found(contract, 'contract_id')).toEqual([])
  expect(found(book.get(debt, owed!.id, { includeDeleted: true }), 'owner_id')).toEqual([[sale.id, 0]])
})
