import { expect, test } from 'vitest'
import { Book, int, date, defineKind, idOf, money, openDatabase, rows, text } from './'

const heading = defineKind('test.heading', { heading_name: text }, { nameField: 'heading_name' })
const accountAndCategory = { account_id: int, category_id: idOf('test.heading') }
const bill = defineKind(
  'test.bill',
  { money, date, payee_id: int, ...accountAndCategory, rows: rows({ ...accountAndCategory, money }) },
  { amount: 'money', paytype_id: 'account_id', splitFields: ['rows', 'account_id', 'category_id'] },
)

test('sums are grouped by a field or a period, and count only the matching rows of split bills', () => {
  const book = new Book(openDatabase(), 1, { user: { id: 1, name: '' }, now: '2026-03-15 09:00:00' })
  const [food, rent] = ['饮食', '房租'].map((heading_name) => book.save(heading, { heading_name }).id) as [
    number,
    number,
  ]
  const add = (day: string, money: number, fields: object) =>
    book.save(bill, { date: day, money, ...fields }).id
  add('2025-12-31', 100, { account_id: 5, category_id: food })
  add('2026-01-01 08:00', 0.1, { account_id: 5, category_id: food })
  add('2026-01-02', 0.2, { account_id: 6, payee_id: 9 })
  add('2026-03-01', 60, {
    rows: [
      { account_id: 5, category_id: rent, money: 50 },
      { account_id: 6, category_id: food, money: 10 },
    ],
  })
  const waiting = add('2026-03-02', 1000, { account_id: 5, category_id: rent })
  book.db.prepare('update records set audit_status = 1 where id = ?').run(waiting)

  const sums = (by: Parameters<typeof book.sumApprovedBy>[1], where = {}) =>
    book.sumApprovedBy(bill, by as 'date', { where }, 'money').map(({ groupKey, money }) => [groupKey, money])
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
  expect(sums('account_id', { category_id: [food, rent] })).toEqual([
    [5, 150.1],
    [6, 10],
  ])
  expect(book.sumApprovedBy(bill, 'category_id', {}, 'money')).toEqual([
    { groupKey: food, name: '饮食', money: 110.1 },
    { groupKey: rent, name: '房租', money: 50 },
    { groupKey: 0, name: '', money: 0.2 },
  ])
  expect(book.totals(bill, { where: { category_id: [food, rent], audit_status: 3 } }, 'money')).toMatchObject(
    {
      count: 3,
      money: 160.1,
    },
  )
  expect(() => book.sumApprovedBy(bill, 'category_id', {}, 'payee_id')).toThrow('no payee_id')
})
