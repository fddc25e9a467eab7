import { expect, test } from 'vitest'
import { Book, code, date, idOf, kind, money, openBooks, rows, text } from '.'

const heading = kind('test.heading', { heading_name: text }, { called: 'heading_name' })
const place = { purse_id: code, category_id: idOf('test.heading') }
const bill = kind(
  'test.bill',
  { money, date, payee_id: code, ...place, rows: rows({ ...place, money }) },
  { amount: 'money', paytype_id: 'purse_id', parts: ['rows', 'purse_id', 'category_id'] },
)

test('sums stand by field or by period; of a record made of parts those count that are asked for', () => {
  const book = new Book(openBooks(), 1, { user: { id: 1, name: '' }, now: '2026-03-15 09:00:00' })
  const [food, rent] = ['饮食', '房租'].map((heading_name) => book.save(heading, { heading_name }).id) as [
    number,
    number,
  ]
  const add = (day: string, money: number, fields: object) =>
    book.save(bill, { date: day, money, ...fields }).id
  add('2025-12-31', 100, { purse_id: 5, category_id: food })
  add('2026-01-01 08:00', 0.1, { purse_id: 5, category_id: food })
  add('2026-01-02', 0.2, { purse_id: 6, payee_id: 9 })
  add('2026-03-01', 60, {
    rows: [
      { purse_id: 5, category_id: rent, money: 50 },
      { purse_id: 6, category_id: food, money: 10 },
    ],
  })
  const waiting = add('2026-03-02', 1000, { purse_id: 5, category_id: rent })
  book.db.prepare('update records set audit_status = 1 where id = ?').run(waiting)

  const sums = (by: Parameters<typeof book.sums>[1], where = {}) =>
    book.sums(bill, by as 'date', { where }, 'money').map(({ of, money }) => [of, money])
  expect(sums('year')).toEqual([
    ['2025', 100],
    ['2026', 60.3],
  ])
  expect(sums('month', { date: { from: '2026-01-01' } })).toEqual([
    ['2026-01', 0.3],
    ['2026-03', 60],
  ])
  expect(sums('day', { category_id: food, date: { from: '2026-01-01' } })).toEqual([
    ['2026-01-01', 0.1],
    ['2026-03-01', 10],
  ])
  expect(sums('purse_id', { category_id: [food, rent] })).toEqual([
    [5, 150.1],
    [6, 10],
  ])
  expect(book.sums(bill, 'category_id', {}, 'money')).toEqual([
    { of: food, name: '饮食', money: 110.1 },
    { of: rent, name: '房租', money: 50 },
    { of: 0, name: '', money: 0.2 },
  ])
  expect(book.total(bill, { where: { category_id: [food, rent], audit_status: 3 } }, 'money')).toMatchObject({
    count: 3,
    money: 160.1,
  })
  expect(() => book.sums(bill, 'category_id', {}, 'payee_id')).toThrow('no payee_id')
})
