import { beforeEach, expect, test } from 'vitest'
import {
  Book,
  type Db,
  accountBook,
  applyRevoke,
  audit,
  auditRevoke,
  auditSetting,
  code,
  company,
  kind,
  message,
  money,
  openBooks,
  releaseGone,
  user,
} from '.'

// Who has to decide when those who are set to change, and who is told.

const bill = kind(
  'decidedBill',
  { money, department_id: code },
  { title: '账单', approval: 971, revocation: 972 },
)

let db: Db
let book: Book
/** The administrator, and four others by the names that the tests give them. */
let ids: Record<'chief' | 'x' | 'y' | 'z' | 'w', number>
type Who = keyof typeof ids
const as = (who: Who) =>
  new Book(db, book.id, { user: { id: ids[who], name: who }, now: '2026-03-15 09:00:00' })
const listed = (...who: (Who | [Who, number])[]) =>
  who.map((each) => {
    const [name, audit_user_group_id] = Array.isArray(each) ? each : [each, 0]
    return { user_id: ids[name], user_name: name, audit_user_group_id }
  })
const all = { is_one_approve: 2, is_audit_by_group: 1 }
function set(fields: object) {
  const { id } = book.only(auditSetting, { workflow_type: 971, module_id: 0 })
  book.save(auditSetting, fields, id)
  releaseGone(book)
}
const waitsFor = (id: number) =>
  Object.entries(ids)
    .filter(([, user]) => db.prepare('select 1 from awaited where record = ? and user_id = ?').get(id, user))
    .map(([who]) => who)
const pass = (who: Who, id: number) => audit(as(who), bill, id, { auditType: '1' }).audit_status
const remove = (who: Who) => new Book(db, book.company, book.actor).remove(user, ids[who])

beforeEach(() => {
  db = openBooks()
  const actor = { user: { id: 0, name: '' }, now: '2026-03-15 09:00:00' }
  const { id } = new Book(db, 0, actor).save(company, { company_name: '青禾', user_manage_mode: 1 })
  const owner = new Book(db, id, actor)
  const { id: own } = owner.save(accountBook, { book_name: '账本' })
  const add = (user_name: string, user_type = 0) =>
    owner.save(user, { user_name, user_type, rights: { [own]: {} } }).id
  ids = { chief: add('chief', 1), x: add('x'), y: add('y'), z: add('z'), w: add('w') }
  book = new Book(db, own, { ...actor, user: { id: ids.chief, name: 'chief' } })
})

test('what all have to pass waits for those of today’s rule who haven’t, one speaking for his group', () => {
  set({ ...all, audit_user_list: listed('x', 'y') })
  const { id } = book.save(bill, { money: 5 })
  expect(pass('x', id)).toBe(1)
  const steps: [Who[], object][] = [
    [['z'], { audit_user_list: listed('x', 'z') }],
    [['w'], { audit_user_list: listed(['x', 7], ['z', 7], 'w') }],
    // Whoever was left out for a while has passed it all the same.
    [['y'], { audit_user_list: listed('y') }],
    [['y'], { audit_user_list: listed('x', 'y') }],
  ]
  for (const [who, fields] of steps) {
    set(fields)
    expect(waitsFor(id)).toEqual(who)
  }
  // With nobody left it is up to the administrator: a setting books nothing.
  remove('y')
  releaseGone(book)
  expect([waitsFor(id), book.get(bill, id).audit_status]).toEqual([['chief'], 1])
  // What has changed since has to be passed anew.
  book.save(bill, { money: 500 }, id)
  expect(waitsFor(id)).toEqual(['x'])
  set({ audit_user_list: listed('x', 'chief') })
  expect(pass('chief', id)).toBe(1)
  remove('x')
  releaseGone(book)
  expect([waitsFor(id), pass('chief', id)]).toEqual([['chief'], 3])
})

test('who has passed a record for others has done so also when he has gone, or belongs to another group', () => {
  set({ ...all, audit_in_order: 1, audit_user_list: listed(['x', 7], ['y', 7], ['z', 8], 'w') })
  const { id } = book.save(bill, { money: 5 })
  pass('x', id)
  const rest = () => (releaseGone(book), waitsFor(id))
  expect(rest()).toEqual(['z', 'w'])
  set({ audit_user_list: listed(['y', 7], ['z', 8], 'w', ['x', 9]) })
  expect(rest()).toEqual(['z', 'w'])
  remove('x')
  expect(rest()).toEqual(['z', 'w'])
  // The page that sets approvers leaves out who has gone.
  set({ audit_user_list: listed(['y', 7], ['z', 8], 'w') })
  expect([rest(), pass('z', id), pass('w', id)]).toEqual([['z', 'w'], 1, 3])

  // Of two departments each needs one word.
  const apart = [10, 11].map((item_id) => ({
    item_id,
    user_list: item_id === 10 ? listed('y', 'z') : listed('w'),
  }))
  set({ is_one_approve: 1, audit_mode: 2, audit_type: 1, dept_audit_user_list: apart })
  const moved = book.save(bill, { money: 5, department_id: 10 }).id
  audit(as('y'), bill, moved, { auditType: '2' })
  book.save(bill, { department_id: 11 }, moved)
  pass('y', moved)
  remove('y')
  releaseGone(book)
  expect([waitsFor(moved), pass('w', moved)]).toEqual([['w'], 3])
  // A group speaks for each department apart.
  const grouped = [listed(['z', 7]), listed(['w', 7])].map((user_list, at) => ({
    item_id: 10 + at,
    user_list,
  }))
  set({ ...all, dept_audit_user_list: grouped })
  const other = book.save(bill, { money: 5, department_id: 10 }).id
  audit(as('z'), bill, other, { auditType: '2' })
  book.save(bill, { department_id: 11 }, other)
  expect([pass('z', other), waitsFor(other)]).toEqual([1, ['w']])
})

test('where one word is enough by now, it is that of somebody else: a setting books nothing', () => {
  const waits = (rule: object) => {
    set({ ...all, audit_in_order: 1, audit_user_list: listed('x', 'y') })
    const { id } = book.save(bill, { money: 5 })
    pass('x', id)
    set({ is_one_approve: 1, audit_in_order: 0, ...rule })
    return waitsFor(id)
  }
  expect(waits({})).toEqual(['y'])
  expect(waits({ audit_user_list: listed('x', 'z') })).toEqual(['z'])
  set({ ...all, audit_in_order: 1, audit_user_list: listed('x', 'y') })
  const { id } = book.save(bill, { money: 5 })
  set({ is_one_approve: 1, audit_in_order: 0 })
  expect(pass('y', id)).toBe(3)
})

test.each([
  ['names who has passed a record', (agreed: object) => ({ agreed })],
  ['tells that by its trail', () => ({})],
])('an older file that %s asks nobody again, and doesn’t take former words for today’s', (_, more) => {
  set({ ...all, audit_user_list: listed('x', 'y', 'z', 'w') })
  const { id } = book.save(bill, { money: 5 })
  for (const who of ['x', 'y', 'z'] as const) pass(who, id)
  const { steps, approvers } = book.approval(bill, id)!
  // It was changed after x had passed it, and y and z have done so since.
  const waiting = approvers.filter(({ user_id }) => [ids.x, ids.w].includes(user_id))
  const agreed = approvers.filter((each) => !waiting.includes(each))
  const former = JSON.stringify({ approvers, waiting, steps, ...more(agreed) })
  db.prepare('update records set approval = ? where id = ?').run(former, id)
  releaseGone(book)
  expect(waitsFor(id)).toEqual(['x', 'w'])
  expect([pass('x', id), pass('w', id)]).toEqual([1, 3])
})

test('what was sent back escapes nobody by moving to another department', () => {
  const apart = (...entries: [number, ...Who[]][]) =>
    set({
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: entries.map(([item_id, ...who]) => ({ item_id, user_list: listed(...who) })),
    })
  apart([10, 'x'], [11, 'y'])
  const sent = [0, 1, 2].map(() => book.save(bill, { money: 5, department_id: 10 }).id)
  for (const id of sent) audit(as('x'), bill, id, { auditType: '2' })
  const move = (department_id: number) => {
    const id = sent.pop()!
    book.save(bill, { money: 9000, department_id }, id)
    return waitsFor(id)
  }
  expect(move(11)).toEqual(['x', 'y'])
  apart([10], [11, 'y'])
  expect(move(11)).toEqual(['y'])
  expect(move(12)).toEqual(['chief'])
  // Nor does what one of two has passed, or what stood before it was moved.
  set({ is_one_approve: 2 })
  apart([10, 'x', 'y'])
  const { id } = book.save(bill, { money: 5, department_id: 10 })
  pass('x', id)
  book.save(bill, { money: 9000, department_id: 12 }, id)
  expect(waitsFor(id)).toEqual(['x', 'y'])
  pass('x', id)
  expect(pass('y', id)).toBe(3)
  apart([10, 'x'], [12, 'z'])
  book.save(bill, { money: 1 }, id)
  expect([pass('z', id), book.save(bill, { money: 2, department_id: 10 }, id) && waitsFor(id)]).toEqual([
    3,
    ['x', 'z'],
  ])
})

test('only those are told whose turn has newly come, and a maker when his record leaves the books', () => {
  const told = () =>
    Object.fromEntries(
      Object.entries(ids).map(([who, reader_id]) => [
        who,
        book.total(message, { where: { reader_id } }).count,
      ]),
    )
  set({ ...all, audit_user_list: listed('x', 'y') })
  const { id } = as('w').save(bill, { money: 5 })
  const before = { chief: 0, x: 1, y: 1, z: 0, w: 0 }
  expect(told()).toEqual(before)
  // Who changes a setting has read nothing by that.
  releaseGone(as('x'))
  expect(book.total(message, { where: { is_read: 0 } }).count).toBe(2)
  for (const { id } of book.all(message)) book.patch(message, id, { is_read: 1 })
  set({ audit_in_order: 0 })
  pass('x', id)
  expect(told()).toEqual(before)
  set({ audit_user_list: listed('x', 'y', 'z') })
  expect(told()).toEqual({ ...before, z: 1 })
  pass('y', id)
  pass('z', id)
  applyRevoke(as('chief'), bill, id, {})
  auditRevoke(as('x'), bill, id, { auditType: '1' })
  const titles = (who: Who) =>
    as(who)
      .all(message, { where: { reader_id: ids[who] } })
      .map((each) => each.title)
  expect([titles('w')[0], titles('chief')]).toEqual(['账单撤销通过', ['账单撤销通过']])
})

test('whoever joins is told at once of what others know, and one by one of what nobody does', () => {
  const titles = (who: Who) =>
    book.all(message, { where: { reader_id: ids[who] }, order: 'id' }).map((each) => each.title)
  set({ audit_user_list: listed('x') })
  for (const money of [1, 2]) as('w').save(bill, { money })
  set({ audit_user_list: listed('x', 'y') })
  expect(titles('y')).toEqual(['2条单据待您审核'])
  set({ audit_user_list: listed('z') })
  expect(titles('z')).toEqual(['账单待您审核', '账单待您审核'])
  // Whose turn was still to come hears of it when that comes, be it by a setting.
  set({ ...all, audit_in_order: 1, audit_user_list: listed('z', 'chief') })
  expect(titles('chief')).toEqual([])
  set({ audit_user_list: listed('chief') })
  expect(titles('chief')).toEqual(['账单待您审核', '账单待您审核'])
})

test('who is told at once again finds all that waits for him in the one notice that is left', () => {
  const decide = (...who: Who[][]) =>
    set({
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: who.map((names, place) => ({ item_id: place + 1, user_list: listed(...names) })),
    })
  decide(['x'], ['x'])
  for (const department_id of [1, 1, 1, 2, 2]) as('w').save(bill, { money: 1, department_id })
  decide(['x', 'y'], ['x'])
  decide(['x', 'y'], ['x', 'y'])
  const unread = book.all(message, { where: { reader_id: ids.y, is_read: 0 } })
  expect(unread.map(({ title }) => title)).toEqual(['5条单据待您审核'])
  for (const id of book.ids(bill)) pass('x', id)
  expect(book.total(message, { where: { reader_id: ids.y, is_read: 0 } }).count).toBe(0)
})
