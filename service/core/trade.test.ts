import { beforeEach, expect, test } from 'vitest'
import {
  accountBook,
  allowedActions,
  approveOrReject,
  auditSetting,
  balance,
  Book,
  int,
  company,
  date,
  defineKind,
  defineLedger,
  fromLedger,
  idOf,
  kinds,
  money,
  notBelow0,
  notOverSettled,
  openDatabase,
  periodLock,
  quantity,
  rows,
  rowsWithIds,
  text,
  transact,
  user,
  type Db,
} from './'
import { checkDeclarations } from './declarations'

// Tests the bookkeeping core with a small trade: debts and receipts that settle them, products, and orders. It also shows how
// kinds of record and ledgers are declared.

for (const name of ['test.packed', 'test.reserved']) defineLedger(name)
defineLedger('test.owed', notOverSettled('应收款'))
defineLedger('test.held', notBelow0('余额不足'))
defineLedger('test.stock', ({ now, before, book }) => {
  const { sales_minus } = new Book(book.db, 0, book.actor).get(company, book.companyId)
  return now.quantity < 0 && now.quantity < before.quantity && sales_minus !== 1 ? '库存不足' : undefined
})

const party = defineKind('testParty', { party_name: text }, { title: '客户', nameField: 'party_name' })
const debt = defineKind(
  'testDebt',
  {
    amount: money,
    date,
    payee_id: idOf('testParty'),
    payee_name: text,
    order_id: int,
    open: fromLedger('test.owed', 'amount'),
  },
  {
    title: '欠款',
    effects: ({ id, payee_id, amount }) => [{ ledger: 'test.owed', item: id, party: payee_id, amount }],
  },
)
const receipt = defineKind(
  'testReceipt',
  { amount: money, date, payee_id: idOf('testParty'), debt_id: int, receipt_no: text },
  {
    number: 'receipt_no',
    effects: ({ debt_id, payee_id, amount }) => [
      ...(debt_id ? [{ ledger: 'test.owed', item: debt_id, party: payee_id, amount: -amount }] : []),
      { ledger: 'test.held', party: payee_id, amount },
    ],
  },
)
const product = defineKind(
  'testProduct',
  { product_name: text, opening: quantity, stock_count: fromLedger('test.stock', 'quantity') },
  {
    title: '产品',
    nameField: 'product_name',
    required: { product_name: '名称不能为空' },
    effects: ({ id, opening }) => [{ ledger: 'test.stock', item: id, quantity: opening }],
  },
)
const order = defineKind(
  'testOrder',
  {
    date,
    payee_id: idOf('testParty', { specialValues: { [-1]: '散客' } }),
    payee_name: text,
    department_id: int,
    closed: int,
    lines: rowsWithIds({
      product_id: idOf('testProduct', { hasFixedName: true }),
      product_name: text,
      count: quantity,
      price: money,
    }),
  },
  {
    title: '订单',
    approvalCode: 951,
    canBeRestored: true,
    lockReason: ({ closed }) => (closed ? '订单已出库,不能修改或删除' : undefined),
    immediateEffects: ({ lines }) =>
      lines.map(({ product_id, count }) => ({ ledger: 'test.reserved', item: product_id, quantity: count })),
    effects: ({ lines }) =>
      lines.map(({ product_id, count }) => ({ ledger: 'test.stock', item: product_id, quantity: -count })),
  },
)

/** Goods packed for an order. They are parts of the order, and yet saved one by one. */
const packing = defineKind(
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
/** Runs a change, and returns the message with which it was refused, or ''. */
const refusalOf = (run: () => unknown) => {
  try {
    transact(db, run)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}

beforeEach(() => {
  db = openDatabase()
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

test('a debt can’t be settled beyond its amount, nor changed to less than what was settled', () => {
  const [one, other] = ['甲', '乙'].map((party_name) => book.save(party, { party_name }).id) as [
    number,
    number,
  ]
  const { id: debt_id } = book.save(debt, { amount: 100, payee_id: one })
  const pay = (amount: number, payee_id = one) => book.save(receipt, { amount, payee_id, debt_id })
  expect(refusalOf(() => pay(100.01))).toBe('金额不能大于应收款余额100.00')
  expect(refusalOf(() => pay(10, other))).toBe('金额不能大于应收款余额0.00')
  expect(refusalOf(() => pay(-5))).toBe('金额不能大于应收款余额100.00')
  let id = 0
  expect(refusalOf(() => (id = pay(60).id))).toBe('')
  // Within a transaction it may be settled beyond its amount: only the result counts.
  expect(refusalOf(() => (pay(50), book.remove(receipt, id)))).toBe('')
  expect(balance(book, 'test.owed', { item: debt_id }).amount).toBe(50)
  const settled = '该应收款已核销50.00,请先撤回核销记录'
  expect(refusalOf(() => book.save(debt, { amount: 49 }, debt_id))).toBe(settled)
  expect(refusalOf(() => book.save(debt, { payee_id: other }, debt_id))).toBe(settled)
  expect(refusalOf(() => book.remove(debt, debt_id))).toBe(settled)
  expect(refusalOf(() => book.save(debt, { amount: 50 }, debt_id))).toBe('')
  // Money that was received can't be spent twice.
  expect(refusalOf(() => book.save(receipt, { amount: -51, payee_id: one }))).toBe('余额不足')
})

test('a posting doesn’t change records of another book, even if it names their id', () => {
  const { id } = book.save(debt, { amount: 10 })
  const other = new Book(db, owner.save(accountBook, { book_name: '邻居' }).id, owner.actor)
  other.save(receipt, { amount: 4, debt_id: id })
  expect(book.get(debt, id).open).toBe(10)
})

test('rejects an invalid id with many spaces quickly', { timeout: 5000 }, () => {
  expect(refusalOf(() => book.save(debt, { payee_id: `${' '.repeat(199_000)}x` }))).toContain(
    '不是有效的编号',
  )
})

test('stock falls below 0 only if the company allows it, and can always be raised', () => {
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 5.5 })
  const sell = (count: number) => book.save(order, { lines: [{ product_id, count }] })
  expect(refusalOf(() => sell(5.6))).toBe('库存不足')
  new Book(db, 0, book.actor).patch(company, owner.id, { sales_minus: 1 })
  expect(refusalOf(() => sell(8))).toBe('')
  new Book(db, 0, book.actor).patch(company, owner.id, { sales_minus: 0 })
  expect(refusalOf(() => sell(0.1))).toBe('库存不足')
  expect(refusalOf(() => book.save(product, { opening: 6 }, product_id))).toBe('')

  // A ledger field can be read, sorted, added up and filtered like any other.
  const full = book.save(product, { product_name: '花架', opening: 3 })
  expect(full.stock_count).toBe(3)
  expect(book.list(product, { order: 'stock_count', page: {}, sum: ['stock_count'] })).toMatchObject({
    rows: [{ stock_count: -2 }, { stock_count: 3 }],
    stock_count: 1,
  })
  expect(book.all(product, { where: { stock_count: { to: 0 } } })).toHaveLength(1)
})

test('a referenced record must exist, updates its name in other records, and can’t be deleted', () => {
  const { id: payee_id } = book.save(party, { party_name: '甲' })
  const elsewhere = new Book(db, owner.save(accountBook, { book_name: '别处' }).id, book.actor)
  const { id: foreign } = elsewhere.save(party, { party_name: '外人' })
  const { id: pot } = book.save(product, { product_name: '花盆', opening: 9 })
  const missing = '所选客户不存在或已被删除'
  for (const id of [foreign, 999_999, pot])
    expect([id, refusalOf(() => book.save(debt, { payee_id: id }))]).toEqual([id, missing])
  const { id, payee_name } = book.save(debt, { payee_id, payee_name: '随便写的' })
  expect(payee_name).toBe('甲')
  expect(book.save(order, { payee_id: -1, payee_name: '散客' }).payee_name).toBe('散客')
  expect(refusalOf(() => book.save(product, { product_name: ' ' }))).toBe('名称不能为空')

  const sold = book.save(order, { payee_id, lines: [{ product_id: pot, count: 1 }] })
  book.save(party, { party_name: '甲公司' }, payee_id)
  book.save(product, { product_name: '大花盆' }, pot)
  const names = book.get(order, sold.id)
  expect([names.payee_name, names.lines[0]!.product_name]).toEqual(['甲公司', '花盆'])

  expect(refusalOf(() => book.remove(party, payee_id))).toBe('该客户已被使用,不能删除')
  expect(refusalOf(() => book.remove(product, pot))).toBe('该产品已被使用,不能删除')
  book.remove(debt, id)
  book.remove(order, sold.id)
  expect(refusalOf(() => book.remove(party, payee_id))).toBe('')
  // To restore a record from the recycle bin, its references have to exist.
  expect(refusalOf(() => book.save(order, { date: '2026-03-01' }, sold.id))).toBe(missing)
})

test('lines keep their ids, and the fields that a request leaves out', () => {
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 99 })
  const line = { product_id, count: 2, price: 10 }
  const { id, lines } = book.save(order, { lines: JSON.stringify([line, line]) })
  const [first, second] = lines as [(typeof lines)[0], (typeof lines)[0]]
  expect(new Set([0, first.id, second.id]).size).toBe(3)
  const changed = [{ id: second.id, count: 5 }, { id: 7, product_id, count: 1 }, { id: second.id }]
  const after = book.save(order, { lines: JSON.stringify(changed) }, id).lines
  expect(after[0]).toEqual({ ...second, count: 5 })
  expect(after.map((each) => each.id)).not.toContain(7)
  expect(new Set(after.map((each) => each.id)).size).toBe(3)
})

test('records that belong to an order are approved, deleted and restored with it', () => {
  const user_list = [{ user_id: chief, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 951, audit_mode: 1, audit_user_list: user_list })
  const { id: payee_id } = book.save(party, { party_name: '甲' })
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 9 })
  const sold = book.save(order, { lines: [{ product_id, count: 2 }] })
  const owe = (...debts: { id?: number; amount: number }[]) =>
    book
      .replaceOwned(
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
  approveOrReject(as(chief), order, sold.id, { auditType: '1' })
  expect(state()).toEqual([2, 7, 70])
  // The first debt is removed. The second one keeps its id, and so the postings to it.
  expect(owe({ id: second, amount: 50 })).toEqual([second])
  expect(state()).toEqual([2, 7, 50])
  expect(refusalOf(() => book.save(debt, { amount: 1 }, second))).toContain('请在关联单据中修改')
  expect(refusalOf(() => book.remove(debt, second))).toContain('请在关联单据中删除')

  // An approved order can be changed until it's closed. It has to be approved again, by the same people.
  book.save(order, { department_id: 5 }, sold.id)
  expect(state()).toEqual([2, 9, 0])
  approveOrReject(as(chief), order, sold.id, { auditType: '1' })
  book.patch(order, sold.id, { closed: 1 })
  expect(refusalOf(() => book.save(order, {}, sold.id))).toBe('订单已出库,不能修改或删除')
  expect(allowedActions(book, order, book.get(order, sold.id), () => true)).toMatchObject({
    edit: '0',
    delete: '0',
  })
  book.patch(order, sold.id, { closed: 0 })
  book.remove(order, sold.id)
  expect(state()).toEqual([0, 9, 0])
  book.save(order, {}, sold.id)
  approveOrReject(as(chief), order, sold.id, { auditType: '1' })
  expect(state()).toEqual([2, 7, 50])
})

test('parts of an order are saved one by one, with the status, locks and visibility of the order', () => {
  const { id: product_id } = book.save(product, { product_name: '花盆', opening: 9 })
  const sell = (department_id: number) => book.save(order, { department_id, date: '2026-03-01' })
  const [sold, elsewhere] = [sell(5), sell(0)]
  const packed = () => balance(book, 'test.packed').quantity
  const pack = (fields: object, id = 0) => book.save(packing, { product_id, ...fields } as object, id)

  const first = pack({ order_id: sold.id, count: 1 })
  const second = pack({ order_id: sold.id, count: 5 })
  expect([first.owner_id, packed()]).toEqual([sold.id, 6])
  expect(pack({ order_id: elsewhere.id, count: 3 }, second.id).order_id).toBe(sold.id)
  expect(refusalOf(() => pack({ order_id: 999_999 }))).toBe('所选订单不存在或已被删除')
  // A user who opened the order before these changes would undo them.
  const late = new Book(db, book.id, { ...book.actor, seenRevisions: new Map([[sold.id, sold.revision]]) })
  expect(refusalOf(() => late.save(order, {}, sold.id))).toContain('该数据已被修改')

  // The whole list can be saved at once: parts keep their ids, and missing ones are deleted for good.
  const parts = [{ product_id, count: 4 }, { id: `${second.id}` }]
  const [third, same] = book.replaceOwned(book.get(order, sold.id), packing, parts) as [
    { id: number },
    typeof second,
  ]
  expect([same.id, same.count, packed()]).toEqual([second.id, 3, 7])
  expect(book.find(packing, first.id, { includeDeleted: true })).toBeUndefined()
  book.remove(packing, third.id)
  book.remove(order, sold.id)
  expect([packed(), refusalOf(() => pack({ count: 1 }, second.id))]).toEqual([0, '数据不存在或已被删除'])
  book.save(order, {}, sold.id)
  expect([packed(), book.getOwned(sold, packing).map(({ id }) => id)]).toEqual([3, [second.id]])

  const scope = { classes: {}, is_restrict_project_data: 0, is_restrict_department_data: 1 }
  const restricted = new Book(db, book.id, as(chief).actor, scope)
  pack({ order_id: elsewhere.id, count: 1 })
  expect(restricted.all(packing).map(({ order_id }) => order_id)).toEqual([sold.id])
  expect(refusalOf(() => restricted.save(packing, { order_id: elsewhere.id, product_id }))).toContain(
    '不存在',
  )

  book.save(periodLock, { type: 1, date: '2026-03-10' })
  for (const change of [
    () => pack({ order_id: sold.id }),
    () => pack({ count: 9 }, second.id),
    () => book.remove(packing, second.id),
  ])
    expect(refusalOf(change)).toContain('已封账')
})

test('documents are numbered by day, also beyond 9999', () => {
  const next = () => book.save(receipt, { receipt_no: book.nextNumber('SK') }).receipt_no
  const [first, second] = [next(), next()]
  expect([first, second]).toEqual(['SK260315-0001', 'SK260315-0002'])
  for (const receipt_no of ['SK260315-9999', 'SK260314-20000']) book.save(receipt, { receipt_no })
  expect([next(), next()]).toEqual(['SK260315-10000', 'SK260315-10001'])
  // Other texts, and numbers that are too long, don't count.
  for (const receipt_no of ['SK260315-99999A', 'SK260315-', 'SK260315-9999999999999999', 'SK260315-010002'])
    book.save(receipt, { receipt_no })
  expect([next(), next()]).toEqual(['SK260315-10003', 'SK260315-10004'])
})

test('a draft has no effects and needs no approval', () => {
  const user_list = [{ user_id: chief, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 951, audit_mode: 1, audit_user_list: user_list })
  const { id: product_id } = book.save(product, { product_name: '花盆' })
  const draft = book.create(order, { lines: [{ product_id, count: 2 }] }, { draft: true })
  expect([draft.audit_status, balance(book, 'test.reserved').quantity]).toEqual([0, 0])
  expect(book.query('select * from awaited')).toEqual([])
  expect(book.save(order, {}, draft.id).audit_status).toBe(1)
})

test('the service doesn’t start if a field names an unknown kind, type or ledger', () => {
  expect(() => checkDeclarations()).not.toThrow()
  const added = [
    defineKind('testTypo', { payee_id: idOf('counterpary') }),
    defineKind('testOtherTypo', { rows: rows({ owed: fromLedger('test.owd', 'amount') }) }),
    defineKind('testThirdTypo', { user_id2: idOf('testDebt.cheap') }),
  ]
  for (const { name } of added) kinds.delete(name)
  const errors = added.map((each) => {
    kinds.set(each.name, each)
    const error = refusalOf(checkDeclarations)
    kinds.delete(each.name)
    return error
  })
  expect(errors).toEqual([
    'testTypo.payee_id references an unknown kind of record: counterpary',
    'There is no ledger named test.owd.',
    'testThirdTypo.user_id2 references an unknown kind of record: testDebt.cheap',
  ])
  expect(() => balance(book, 'test.owd')).toThrow('no ledger named test.owd')
})
