import { expect, test } from 'vitest'
import { Book, asLink, code, date, kind, ledger, linked, money, openBooks, text, yuan } from '.'

ledger('test.open')
const debt = kind(
  'test.debt',
  { amount: money, date, remark: text },
  { link: () => ({ amount_balance: '0.00' }) },
)
const order = kind(
  'test.order',
  { order_no: text, date, amount: money, contract_id: code },
  { number: 'order_no' },
)
const payment = kind(
  'test.payment',
  { money, debt_id: code },
  {
    amount: 'money',
    effects: ({ debt_id: item, money }) => [{ ledger: 'test.open', item, amount: -money, flow: 1 }],
  },
)

test('both ends of a link find each other, by the column or the ledger that links them', () => {
  const book = new Book(openBooks(), 1, { user: { id: 1, name: '' }, now: '2026-03-15 09:00:00' })
  const contract = book.save(order, { order_no: 'HT1' })
  const sale = book.save(order, { order_no: 'XS1', date: '2026-03-01', amount: 80, contract_id: contract.id })
  const [owed] = book.own(sale, debt, [{ amount: 80, date: '2026-03-02', remark: '货款' }])
  const paid = [30, 50].map((money) => book.save(payment, { money, debt_id: owed!.id }))

  const found = (...asked: Parameters<typeof linked> extends [Book, ...infer Rest] ? Rest : never) =>
    linked(book, ...asked).map(({ record, amount }) => [record.id, amount])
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
  expect(linked(book, sale, 'owner_id').map(asLink)).toMatchObject([
    { date: '2026-03-02', amount: yuan(80), amount_balance: '0.00', detail: '货款', remark: '货款' },
  ])
  expect(linked(book, owed!, 'owner_id').map(asLink)).toMatchObject([{ order_no: 'XS1' }])

  // What was deleted shows to what was deleted with it alone.
  book.remove(payment, paid[0]!.id)
  book.remove(order, sale.id)
  expect(found(contract, 'contract_id')).toEqual([])
  expect(found(book.get(debt, owed!.id, true), 'owner_id')).toEqual([[sale.id, 0]])
})
