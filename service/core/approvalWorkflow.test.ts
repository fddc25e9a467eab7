import { beforeEach, expect, test } from 'vitest'
import {
  Book,
  type Db,
  accountBook,
  approveOrReject,
  auditSetting,
  int,
  company,
  decideRevocation,
  defineKind,
  message,
  money,
  openDatabase,
  reassignPendingDecisions,
  requestRevocation,
  user,
} from './'

// Who has to decide on a record after the approval settings have changed, and who is notified.

const bill = defineKind(
  'decidedBill',
  { money, department_id: int },
  { title: '账单', approvalCode: 971, revocationCode: 972 },
)

let db: Db
let book: Book
/** Ids of the administrator (`chief`) and four other users. */
let ids: Record<'chief' | 'x' | 'y' | 'z' | 'w', number>
type Who = keyof typeof ids
const as = (who: Who) =>
  new Book(db, book.id, { user: { id: ids[who], name: who }, now: '2026-03-15 09:00:00' })
const approverList = (...who: (Who | [Who, number])[]) =>
  who.map((each) => {
    const [name, audit_user_group_id] = Array.isArray(each) ? each : [each, 0]
    return { user_id: ids[name], user_name: name, audit_user_group_id }
  })
const all = { is_one_approve: 2, is_audit_by_group: 1 }
function changeSettings(fields: object) {
  const { id } = book.getOrCreate(auditSetting, { workflow_type: 971, module_id: 0 })
  book.save(auditSetting, fields, id)
  reassignPendingDecisions(book)
}
const approversOf = (id: number) =>
  Object.entries(ids)
    .filter(([, user]) => db.prepare('select 1 from awaited where record = ? and user_id = ?').get(id, user))
    .map(([who]) => who)
const approve = (who: Who, id: number) => approveOrReject(as(who), bill, id, { auditType: '1' }).audit_status
const removeUser = (who: Who) => new Book(db, book.companyId, book.actor).remove(user, ids[who])

beforeEach(() => {
  db = openDatabase()
  const actor = { user: { id: 0, name: '' }, now: '2026-03-15 09:00:00' }
  const { id } = new Book(db, 0, actor).save(company, { company_name: '青禾', user_manage_mode: 1 })
  const owner = new Book(db, id, actor)
  const { id: own } = owner.save(accountBook, { book_name: '账本' })
  const add = (user_name: string, user_type = 0) =>
    owner.save(user, { user_name, user_type, rights: { [own]: {} } }).id
  ids = { chief: add('chief', 1), x: add('x'), y: add('y'), z: add('z'), w: add('w') }
  book = new Book(db, own, { ...actor, user: { id: ids.chief, name: 'chief' } })
})

test('a record waits for the approvers of the current settings who haven’t approved, one for each group', () => {
  changeSettings({ ...all, audit_user_list: approverList('x', 'y') })
  const { id } = book.save(bill, { money: 5 })
  expect(approve('x', id)).toBe(1)
  const steps: [Who[], object][] = [
    [['z'], { audit_user_list: approverList('x', 'z') }],
    [['w'], { audit_user_list: approverList(['x', 7], ['z', 7], 'w') }],
    // x has approved it, also after being left out of the settings for a while.
    [['y'], { audit_user_list: approverList('y') }],
    [['y'], { audit_user_list: approverList('x', 'y') }],
  ]
  for (const [who, fields] of steps) {
    changeSettings(fields)
    expect(approversOf(id)).toEqual(who)
  }
  // With no approver left, the administrator has to approve it.
  removeUser('y')
  reassignPendingDecisions(book)
  expect([approversOf(id), book.get(bill, id).audit_status]).toEqual([['chief'], 1])
  // A changed record has to be approved again.
  book.save(bill, { money: 500 }, id)
  expect(approversOf(id)).toEqual(['x'])
  changeSettings({ audit_user_list: approverList('x', 'chief') })
  expect(approve('chief', id)).toBe(1)
  removeUser('x')
  reassignPendingDecisions(book)
  expect([approversOf(id), approve('chief', id)]).toEqual([['chief'], 3])
})

test('an approval for a group still counts after the approver has left or changed groups', () => {
  changeSettings({
    ...all,
    audit_in_order: 1,
    audit_user_list: approverList(['x', 7], ['y', 7], ['z', 8], 'w'),
  })
  const { id } = book.save(bill, { money: 5 })
  approve('x', id)
  const remainingApprovers = () => (reassignPendingDecisions(book), approversOf(id))
  expect(remainingApprovers()).toEqual(['z', 'w'])
  changeSettings({ audit_user_list: approverList(['y', 7], ['z', 8], 'w', ['x', 9]) })
  expect(remainingApprovers()).toEqual(['z', 'w'])
  removeUser('x')
  expect(remainingApprovers()).toEqual(['z', 'w'])
  // The settings page leaves out deleted users.
  changeSettings({ audit_user_list: approverList(['y', 7], ['z', 8], 'w') })
  expect([remainingApprovers(), approve('z', id), approve('w', id)]).toEqual([['z', 'w'], 1, 3])

  // One approver of each of the two departments is needed.
  const separate = [10, 11].map((item_id) => ({
    item_id,
    user_list: item_id === 10 ? approverList('y', 'z') : approverList('w'),
  }))
  changeSettings({ is_one_approve: 1, audit_mode: 2, audit_type: 1, dept_audit_user_list: separate })
  const moved = book.save(bill, { money: 5, department_id: 10 }).id
  approveOrReject(as('y'), bill, moved, { auditType: '2' })
  book.save(bill, { department_id: 11 }, moved)
  approve('y', moved)
  removeUser('y')
  reassignPendingDecisions(book)
  expect([approversOf(moved), approve('w', moved)]).toEqual([['w'], 3])
  // A group decides for each department separately.
  const grouped = [approverList(['z', 7]), approverList(['w', 7])].map((user_list, index) => ({
    item_id: 10 + index,
    user_list,
  }))
  changeSettings({ ...all, dept_audit_user_list: grouped })
  const other = book.save(bill, { money: 5, department_id: 10 }).id
  approveOrReject(as('z'), bill, other, { auditType: '2' })
  book.save(bill, { department_id: 11 }, other)
  expect([approve('z', other), approversOf(other)]).toEqual([1, ['w']])
})

test('if new settings need no further approver, somebody else still has to approve', () => {
  const approversAfter = (rule: object) => {
    changeSettings({ ...all, audit_in_order: 1, audit_user_list: approverList('x', 'y') })
    const { id } = book.save(bill, { money: 5 })
    approve('x', id)
    changeSettings({ is_one_approve: 1, audit_in_order: 0, ...rule })
    return approversOf(id)
  }
  expect(approversAfter({})).toEqual(['y'])
  expect(approversAfter({ audit_user_list: approverList('x', 'z') })).toEqual(['z'])
  changeSettings({ ...all, audit_in_order: 1, audit_user_list: approverList('x', 'y') })
  const { id } = book.save(bill, { money: 5 })
  changeSettings({ is_one_approve: 1, audit_in_order: 0 })
  expect(approve('y', id)).toBe(3)
})

test('a rejected record still needs its former approvers after it has moved to another department', () => {
  const setByDepartment = (...entries: [number, ...Who[]][]) =>
    changeSettings({
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: entries.map(([item_id, ...who]) => ({
        item_id,
        user_list: approverList(...who),
      })),
    })
  setByDepartment([10, 'x'], [11, 'y'])
  const rejected = [0, 1, 2].map(() => book.save(bill, { money: 5, department_id: 10 }).id)
  for (const id of rejected) approveOrReject(as('x'), bill, id, { auditType: '2' })
  const move = (department_id: number) => {
    const id = rejected.pop()!
    book.save(bill, { money: 9000, department_id }, id)
    return approversOf(id)
  }
  expect(move(11)).toEqual(['x', 'y'])
  setByDepartment([10], [11, 'y'])
  expect(move(11)).toEqual(['y'])
  expect(move(12)).toEqual(['chief'])
  // So does a record that one of two has approved, and one that was in effect before it was moved.
  changeSettings({ is_one_approve: 2 })
  setByDepartment([10, 'x', 'y'])
  const { id } = book.save(bill, { money: 5, department_id: 10 })
  approve('x', id)
  book.save(bill, { money: 9000, department_id: 12 }, id)
  expect(approversOf(id)).toEqual(['x', 'y'])
  approve('x', id)
  expect(approve('y', id)).toBe(3)
  setByDepartment([10, 'x'], [12, 'z'])
  book.save(bill, { money: 1 }, id)
  expect([approve('z', id), book.save(bill, { money: 2, department_id: 10 }, id) && approversOf(id)]).toEqual(
    [3, ['x', 'z']],
  )
})

test('after a rejected correction, the department to which it would have moved a record has no say', () => {
  const { id } = book.save(bill, { money: 5, department_id: 10 })
  const separate = [10, 11, 12].map((item_id) => ({
    item_id,
    user_list: approverList(...(['x', 'y', 'z'] as const).slice(item_id - 10, item_id - 9)),
  }))
  changeSettings({ audit_mode: 2, audit_type: 1, dept_audit_user_list: separate })
  book.save(bill, { department_id: 11 }, id)
  approveOrReject(as('y'), bill, id, { auditType: '2' })
  book.save(bill, { department_id: 12 }, id)
  expect(approversOf(id)).toEqual(['x', 'z'])
})

test('notifies only approvers whose turn is new, and the creator when an approval is revoked', () => {
  const messageCounts = () =>
    Object.fromEntries(
      Object.entries(ids).map(([who, reader_id]) => [
        who,
        book.totals(message, { where: { reader_id } }).count,
      ]),
    )
  changeSettings({ ...all, audit_user_list: approverList('x', 'y') })
  const { id } = as('w').save(bill, { money: 5 })
  const before = { chief: 0, x: 1, y: 1, z: 0, w: 0 }
  expect(messageCounts()).toEqual(before)
  // Changing the settings doesn’t mark the user’s own messages as read.
  reassignPendingDecisions(as('x'))
  expect(book.totals(message, { where: { is_read: 0 } }).count).toBe(2)
  for (const { id } of book.all(message)) book.patch(message, id, { is_read: 1 })
  changeSettings({ audit_in_order: 0 })
  approve('x', id)
  expect(messageCounts()).toEqual(before)
  changeSettings({ audit_user_list: approverList('x', 'y', 'z') })
  expect(messageCounts()).toEqual({ ...before, z: 1 })
  approve('y', id)
  approve('z', id)
  requestRevocation(as('chief'), bill, id, {})
  decideRevocation(as('x'), bill, id, { auditType: '1' })
  const titles = (who: Who) =>
    as(who)
      .all(message, { where: { reader_id: ids[who] } })
      .map((each) => each.title)
  expect([titles('w')[0], titles('chief')]).toEqual(['账单撤销通过', ['账单撤销通过']])
})

test('a new approver gets one summary of what others know already, and a message for each other record', () => {
  const titles = (who: Who) =>
    book.all(message, { where: { reader_id: ids[who] }, order: 'id' }).map((each) => each.title)
  changeSettings({ audit_user_list: approverList('x') })
  for (const money of [1, 2]) as('w').save(bill, { money })
  changeSettings({ audit_user_list: approverList('x', 'y') })
  expect(titles('y')).toEqual(['2条单据待您审核'])
  changeSettings({ audit_user_list: approverList('z') })
  expect(titles('z')).toEqual(['账单待您审核', '账单待您审核'])
  // An approver whose turn comes later is notified only then, also if a change of settings brings it.
  changeSettings({ ...all, audit_in_order: 1, audit_user_list: approverList('z', 'chief') })
  expect(titles('chief')).toEqual([])
  changeSettings({ audit_user_list: approverList('chief') })
  expect(titles('chief')).toEqual(['账单待您审核', '账单待您审核'])
})

test('a new summary replaces the last one and counts all pending records', () => {
  const setByDepartment = (...who: Who[][]) =>
    changeSettings({
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: who.map((names, index) => ({
        item_id: index + 1,
        user_list: approverList(...names),
      })),
    })
  setByDepartment(['x'], ['x'])
  for (const department_id of [1, 1, 1, 2, 2]) as('w').save(bill, { money: 1, department_id })
  setByDepartment(['x', 'y'], ['x'])
  setByDepartment(['x', 'y'], ['x', 'y'])
  const unread = book.all(message, { where: { reader_id: ids.y, is_read: 0 } })
  expect(unread.map(({ title }) => title)).toEqual(['5条单据待您审核'])
  for (const id of book.ids(bill)) approve('x', id)
  expect(book.totals(message, { where: { reader_id: ids.y, is_read: 0 } }).count).toBe(0)
})
