import { beforeEach, expect, test } from 'vitest'
import {
  accountBook,
  actionsOn,
  audit,
  auditSetting,
  balance,
  Book,
  code,
  company,
  date,
  debts,
  idOf,
  kind,
  kinds,
  ledger,
  lines,
  money,
  notBelow0,
  openBooks,
  quantity,
  rows,
  fromLedger,
  seal,
  text,
  transact,
  user,
  type Db,
} from '.'
import { checkNames } from './names'

// The core's rules, tried on what all trade is made of: a debt with what settles it, goods, and an order with lines
// that moves both.

for (const name of ['test.packed', 'test.reserved']) ledger(name)
ledger('test.owed', debts('应收款'))
ledger('test.held', notBelow0('余额不足'))
ledger('test.stock', ({ now, before, book }) => {
  const { sales_minus } = new Book(book.db, 0, book.actor).get(company, book.company)
  return now.quantity < 0 && now.quantity < before.quantity && sales_minus !== 1 ? '库存不足' : undefined
})

const party = kind('testParty', { party_name: text }, { title: '客户', called: 'party_name' })
const debt = kind(
  'testDebt',
  {
    amount: money,
    date,
    payee_id: idOf('testParty'),
    payee_name: text,
    order_id: code,
    open: fromLedger('test.owed', 'amount'),
  },
  {
    title: '欠款',
    effects: ({ id, payee_id, amount }) => [{ ledger: 'test.owed', item: id, party: payee_id, amount }],
  },
)
const receipt = kind(
  'testReceipt',
  { amount: money, date, payee_id: idOf('testParty'), debt_id: code, receipt_no: text },
  {
    number: 'receipt_no',
    effects: ({ debt_id, payee_id, amount }) => [
      ...(debt_id ? [{ ledger: 'test.owed', item: debt_id, party: payee_id, amount: -amount }] : []),
      { ledger: 'test.held', party: payee_id, amount },
    ],
  },
)
const product = kind(
  'testProduct',
  { product_name: text, opening: quantity, stock_count: fromLedger('test.stock', 'quantity') },
  {
    title: '产品',
    called: 'product_name',
    required: { product_name: '名称不能为空' },
    effects: ({ id, opening }) => [{ ledger: 'test.stock', item: id, quantity: opening }],
  },
)
const order = kind(
  'testOrder',
  {
    date,
    payee_id: idOf('testParty', { or: { [-1]: '散客' } }),
    payee_name: text,
    department_id: code,
    closed: code,
    lines: lines({
      product_id: idOf('testProduct', { keepsName: true }),
      product_name: text,
      count: quantity,
      price: money,
    }),
  },
  {
    title: '订单',
    approval: 951,
    comesBack: true,
    held: ({ closed }) => (closed ? '订单已出库,不能修改或删除' : undefined),
    reserves: ({ lines }) =>
      lines.map(({ product_id, count }) => ({ ledger: 'test.reserved', item: product_id, quantity: count })),
    effects: ({ lines }) =>
      lines.map(({ product_id, count }) => ({ ledger: 'test.stock', item: product_id, quantity: -count })),
  },
)

/** Goods made up for an order: entered one by one as they are ready, by whoever may change the order. */
const packing = kind(
  'testPacking',
  { order_id: idOf('testOrder'), product_id: idOf('testProduct'), count: quantity, remark: text },
  {
    title: '配货',
    belongsTo: 'order_id',
    effects: ({ product_id, count }) => [{ ledger: 'test.packed', item: product_id, quantity: count }],
  },
)

let db: Db
let book: Book
let owner: Book
let [clerk, chief] = [0, 0]
const as = (id: number) => new Book(db, book.id, { user: { id, name: `${id}` }, now: '2026-03-15 09:00:00' })
const say = (run: () => unknown) => {
  try {
    transact(db, run)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}

beforeEach(() => {
  db = openBooks()
  const actor = { user: { id: 0, name: '' }, now: '2026-03-15 09:00:00' }
  const { id } = new Book(db, 0, actor).save(company, { company_name: '青禾' })
  owner = new Book(db, id, actor)
  chief = owner.save(user, { user_name: 'chief', user_type: 1 }).id
  clerk = owner.save(user, { user_name: 'clerk' }).id
  book = new Book(db, owner.save(accountBook, { book_name: '账本' }).id, {
    ...actor,
    user: { id: clerk, name: 'clerk' },
  })
})

test('nobody settles more of a debt than there is, and a settled one stays as it is', () => {
  const [one, other] = ['甲', '乙'].map((party_name) => book.save(party, { party_name }).id) as [
    number,
    number,
  ]
  const { id: debt_id } = book.save(debt, { amount: 100, payee_id: one })
  const pay = (amount: number, payee_id = one) => book.save(receipt, { amount, payee_id, debt_id })
  expect(say(() => pay(100.01))).toBe('金额不能大于应收款余额100.00')
  expect(say(() => pay(10, other))).toBe('金额不能大于应收款余额0.00')
  expect(say(() => pay(-5))).toBe('金额不能大于应收款余额100.00')
  let id = 0
  expect(say(() => (id = pay(60).id))).toBe('')
  // On the way there it may be too much: only the end counts.
  expect(say(() => (pay(50), book.remove(receipt, id)))).toBe('')
  expect(balance(book, 'test.owed', { item: debt_id }).amount).toBe(50)
  const settled = '该应收款已核销50.00,请先撤回核销记录'
  expect(say(() => book.save(debt, { amount: 49 }, debt_id))).toBe(settled)
  expect(say(() => book.save(debt, { payee_id: other }, debt_id))).toBe(settled)
  expect(say(() => book.remove(debt, debt_id))).toBe(settled)
  expect(say(() => book.save(debt, { amount: 50 }, debt_id))).toBe('')
  // What was received can't be used twice.
  expect(say(() => book.save(receipt, { amount: -51, payee_id: one }))).toBe('余额不足')
})

test('what one book says of a number changes no record of another', () => {
  const { id } = book.save(debt, { amount: 10 })
  const other = new Book(db, owner.save(accountBook, { book_name: '邻居' }).id, owner.actor)
  other.save(receipt, { amount: 4, debt_id: id })
  expect(book.get(debt, id).open).toBe(10)
})

test('many blanks around what is no id hold nobody up', { timeout: 5000 }, () => {
  expect(say(() => book.save(debt, { payee_id: `${' '.repeat(199_000)}x` }))).toContain('不是有效的编号')
})

test('goods go below 0 only where the company allows it; bringing some back is always right', () => {
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 5.5 })
  const sell = (count: number) => book.save(order, { lines: [{ product_id, count }] })
  expect(say(() => sell(5.6))).toBe('库存不足')
  new Book(db, 0, book.actor).patch(company, owner.id, { sales_minus: 1 })
  expect(say(() => sell(8))).toBe('')
  new Book(db, 0, book.actor).patch(company, owner.id, { sales_minus: 0 })
  expect(say(() => sell(0.1))).toBe('库存不足')
  expect(say(() => book.save(product, { opening: 6 }, product_id))).toBe('')

  // What the ledger says of a product reads like a field of it.
  const full = book.save(product, { product_name: '花架', opening: 3 })
  expect(full.stock_count).toBe(3)
  expect(book.list(product, { order: 'stock_count', page: {}, sum: ['stock_count'] })).toMatchObject({
    rows: [{ stock_count: -2 }, { stock_count: 3 }],
    stock_count: 1,
  })
  expect(book.all(product, { where: { stock_count: { to: 0 } } })).toHaveLength(1)
})

test('what a record names has to be there, keeps its name up to date, and cannot go', () => {
  const { id: payee_id } = book.save(party, { party_name: '甲' })
  const elsewhere = new Book(db, owner.save(accountBook, { book_name: '别处' }).id, book.actor)
  const { id: foreign } = elsewhere.save(party, { party_name: '外人' })
  const { id: pot } = book.save(product, { product_name: '花盆', opening: 9 })
  const missing = '所选客户不存在或已被删除'
  for (const id of [foreign, 999_999, pot])
    expect([id, say(() => book.save(debt, { payee_id: id }))]).toEqual([id, missing])
  const { id, payee_name } = book.save(debt, { payee_id, payee_name: '随便写的' })
  expect(payee_name).toBe('甲')
  expect(book.save(order, { payee_id: -1, payee_name: '散客' }).payee_name).toBe('散客')
  expect(say(() => book.save(product, { product_name: ' ' }))).toBe('名称不能为空')

  const sold = book.save(order, { payee_id, lines: [{ product_id: pot, count: 1 }] })
  book.save(party, { party_name: '甲公司' }, payee_id)
  book.save(product, { product_name: '大花盆' }, pot)
  const names = book.get(order, sold.id)
  expect([names.payee_name, names.lines[0]!.product_name]).toEqual(['甲公司', '花盆'])

  expect(say(() => book.remove(party, payee_id))).toBe('该客户已被使用,不能删除')
  expect(say(() => book.remove(product, pot))).toBe('该产品已被使用,不能删除')
  book.remove(debt, id)
  book.remove(order, sold.id)
  expect(say(() => book.remove(party, payee_id))).toBe('')
  // What a record names already may stay; out of the recycle bin it has to be there.
  expect(say(() => book.save(order, { date: '2026-03-01' }, sold.id))).toBe(missing)
})

test('lines keep their ids, and what a request leaves out of them', () => {
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 99 })
  const line = { product_id, count: 2, price: 10 }
  const { id, lines: made } = book.save(order, { lines: JSON.stringify([line, line]) })
  const [first, second] = made as [(typeof made)[0], (typeof made)[0]]
  expect(new Set([0, first.id, second.id]).size).toBe(3)
  const changed = [{ id: second.id, count: 5 }, { id: 7, product_id, count: 1 }, { id: second.id }]
  const after = book.save(order, { lines: JSON.stringify(changed) }, id).lines
  expect(after[0]).toEqual({ ...second, count: 5 })
  expect(after.map((each) => each.id)).not.toContain(7)
  expect(new Set(after.map((each) => each.id)).size).toBe(3)
})

test('what belongs to an order waits, stands, falls and comes back with it', () => {
  const user_list = [{ user_id: chief, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 951, audit_mode: 1, audit_user_list: user_list })
  const { id: payee_id } = book.save(party, { party_name: '甲' })
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 9 })
  const sold = book.save(order, { lines: [{ product_id, count: 2 }] })
  const owe = (...debts: { id?: number; amount: number }[]) =>
    book
      .own(
        book.get(order, sold.id),
        debt,
        debts.map((each) => ({ ...each, payee_id })),
      )
      .map(({ id }) => id)
  const state = () =>
    (['test.reserved', 'test.stock'] as const)
      .map((name) => balance(book, name).quantity)
      .concat(balance(book, 'test.owed').amount)

  const [, second = 0] = owe({ amount: 30 }, { amount: 40 })
  expect(state()).toEqual([2, 9, 0])
  audit(as(chief), order, sold.id, { auditType: '1' })
  expect(state()).toEqual([2, 7, 70])
  // The first one goes; what was booked on the second stays with it.
  expect(owe({ id: second, amount: 50 })).toEqual([second])
  expect(state()).toEqual([2, 7, 50])
  expect(say(() => book.save(debt, { amount: 1 }, second))).toContain('请在关联单据中修改')
  expect(say(() => book.remove(debt, second))).toContain('请在关联单据中删除')

  // An approved document can be changed until something follows from it: its approval starts anew, with the same people.
  book.save(order, { department_id: 5 }, sold.id)
  expect(state()).toEqual([2, 9, 0])
  audit(as(chief), order, sold.id, { auditType: '1' })
  book.patch(order, sold.id, { closed: 1 })
  expect(say(() => book.save(order, {}, sold.id))).toBe('订单已出库,不能修改或删除')
  expect(actionsOn(book, order, book.get(order, sold.id), () => true)).toMatchObject({
    edit: '0',
    delete: '0',
  })
  book.patch(order, sold.id, { closed: 0 })
  book.remove(order, sold.id)
  expect(state()).toEqual([0, 9, 0])
  book.save(order, {}, sold.id)
  audit(as(chief), order, sold.id, { auditType: '1' })
  expect(state()).toEqual([2, 7, 50])
})

test('parts of an order are changed one by one, and stand, are sealed and seen as the order is', () => {
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 9 })
  const sell = (department_id: number) => book.save(order, { department_id, date: '2026-03-01' })
  const [sold, elsewhere] = [sell(5), sell(0)]
  const packed = () => balance(book, 'test.packed').quantity
  const pack = (fields: object, id = 0) => book.save(packing, { product_id, ...fields } as object, id)

  const first = pack({ order_id: sold.id, count: 1 })
  const second = pack({ order_id: sold.id, count: 5 })
  expect([first.owner_id, packed()]).toEqual([sold.id, 6])
  expect(pack({ order_id: elsewhere.id, count: 3 }, second.id).order_id).toBe(sold.id)
  expect(say(() => pack({ order_id: 999_999 }))).toBe('所选订单不存在或已被删除')
  // Whoever has the order open with all its parts would undo these changes.
  const late = new Book(db, book.id, { ...book.actor, seen: new Map([[sold.id, sold.revision]]) })
  expect(say(() => late.save(order, {}, sold.id))).toContain('该数据已被修改')

  // The whole list at once: each keeps its id, what is missing goes, and what goes is gone for good.
  const listed = [{ product_id, count: 4 }, { id: `${second.id}` }]
  const [third, same] = book.own(book.get(order, sold.id), packing, listed) as [{ id: number }, typeof second]
  expect([same.id, same.count, packed()]).toEqual([second.id, 3, 7])
  expect(book.find(packing, first.id, true)).toBeUndefined()
  book.remove(packing, third.id)
  book.remove(order, sold.id)
  expect([packed(), say(() => pack({ count: 1 }, second.id))]).toEqual([0, '数据不存在或已被删除'])
  book.save(order, {}, sold.id)
  expect([packed(), book.owned(sold, packing).map(({ id }) => id)]).toEqual([3, [second.id]])

  const scope = { classes: {}, is_restrict_project_data: 0, is_restrict_department_data: 1 }
  const narrow = new Book(db, book.id, as(chief).actor, scope)
  pack({ order_id: elsewhere.id, count: 1 })
  expect(narrow.all(packing).map(({ order_id }) => order_id)).toEqual([sold.id])
  expect(say(() => narrow.save(packing, { order_id: elsewhere.id, product_id }))).toContain('不存在')

  book.save(seal, { type: 1, date: '2026-03-10' })
  for (const change of [
    () => pack({ order_id: sold.id }),
    () => pack({ count: 9 }, second.id),
    () => book.remove(packing, second.id),
  ])
    expect(say(change)).toContain('已封账')
})

test('documents are numbered by their day, however many there are', () => {
  const next = () => book.save(receipt, { receipt_no: book.nextNumber('SK') }).receipt_no
  const [first, second] = [next(), next()]
  expect([first, second]).toEqual(['SK260315-0001', 'SK260315-0002'])
  for (const receipt_no of ['SK260315-9999', 'SK260314-20000']) book.save(receipt, { receipt_no })
  expect([next(), next()]).toEqual(['SK260315-10000', 'SK260315-10001'])
  // Whatever else stands there, and however long the others are by today's rule.
  for (const receipt_no of ['SK260315-99999A', 'SK260315-', 'SK260315-9999999999999999', 'SK260315-010002'])
    book.save(receipt, { receipt_no })
  expect([next(), next()]).toEqual(['SK260315-10003', 'SK260315-10004'])
})

test('a draft does nothing and asks nobody', () => {
  const user_list = [{ user_id: chief, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 951, audit_mode: 1, audit_user_list: user_list })
  const { id: product_id } = book.save(product, { product_name: '花盆' })
  const drafted = book.save(order, { lines: [{ product_id, count: 2 }] }, 0, { draft: true })
  expect([drafted.audit_status, balance(book, 'test.reserved').quantity]).toEqual([0, 0])
  expect(book.ask('select * from awaited')).toEqual([])
  expect(book.save(order, {}, drafted.id).audit_status).toBe(1)
})

test('a name that is not there ends the start', () => {
  expect(() => checkNames()).not.toThrow()
  const added = [
    kind('testTypo', { payee_id: idOf('counterpary') }),
    kind('testOtherTypo', { rows: rows({ owed: fromLedger('test.owd', 'amount') }) }),
    kind('testThirdTypo', { user_id2: idOf('testDebt.cheap') }),
  ]
  for (const { name } of added) kinds.delete(name)
  const told = added.map((each) => {
    kinds.set(each.name, each)
    const said = say(checkNames)
    kinds.delete(each.name)
    return said
  })
  expect(told).toEqual([
    "testTypo.payee_id names what isn't there: counterpary",
    'There is no ledger named test.owd.',
    "testThirdTypo.user_id2 names what isn't there: testDebt.cheap",
  ])
  expect(() => balance(book, 'test.owd')).toThrow('no ledger named test.owd')
})
