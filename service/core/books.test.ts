import { existsSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { auditSetting } from './approvals'
import { expectConsistentBalances, seededRandom } from './consistency.testing'
import {
  Book,
  allowedActions,
  approveOrReject,
  attachments,
  balance,
  customFieldValues,
  date,
  decideRevocation,
  defineKind,
  defineLedger,
  idOf,
  int,
  listBalanceChanges,
  listEffects,
  money,
  openDatabase,
  periodLock,
  quantity,
  reopenApproval,
  requestRevocation,
  rows,
  rowsWithIds,
  serverOnly,
  text,
} from './'

for (const name of ['owed', 'purse', 'goods', 'pledged']) defineLedger(name)

// Kinds with all types of effects: money with a charge, debts and their settlement, goods that move between two places.
const debt = defineKind(
  'test.debt',
  { money, date, payee_id: int },
  {
    approvalCode: 901,
    revocationCode: 911,
    effects: ({ id, payee_id, money }) => [{ ledger: 'owed', item: id, party: payee_id, amount: money }],
  },
)
const receipt = defineKind(
  'test.receipt',
  { money, charge_amount: money, date, paytype_id: int, debt: int, payee_id: int },
  {
    approvalCode: 902,
    canBeRestored: true,
    revocationCode: 912,
    amount: 'money',
    effects: ({ paytype_id, money, charge_amount, debt, payee_id }) => [
      { ledger: 'purse', item: paytype_id, amount: money, charge: charge_amount, flow: 1 },
      { ledger: 'owed', item: debt, party: payee_id, amount: -money },
    ],
  },
)
const delivery = defineKind(
  'test.delivery',
  { date, from: int, to: int, detail: text, lines: rows({ product: int, count: quantity }) },
  {
    searchFields: ['detail'],
    migrateFields: ({ to }, _, stored) => ('detail' in stored ? {} : { detail: `送往${to}` }),
    effects: ({ from, to, lines }) =>
      lines.flatMap(({ product, count }) => [
        { ledger: 'goods', item: product, party: from, quantity: -count },
        { ledger: 'goods', item: product, party: to, quantity: count },
      ]),
  },
)

/** A part of a debt, with effects of its own. */
const packet = defineKind(
  'test.packet',
  { debt_id: idOf('test.debt'), product: int, count: quantity },
  {
    belongsTo: 'debt_id',
    effects: ({ product, count }) => [{ ledger: 'goods', item: product, party: 9, quantity: -count }],
  },
)

const partner = defineKind('test.partner', { partner_name: text }, { nameField: 'partner_name' })
const visit = defineKind(
  'test.visit',
  { partner_id: int, partner_name: text, length: quantity },
  { searchFields: ['partner_name'] },
)

const album = defineKind('test.album', {
  titles: rows({ title: text }),
  attach_list: attachments,
  answers: customFieldValues,
})

let diskFull = false
const pledge = defineKind(
  'test.pledge',
  { money },
  {
    effects: ({ money: amount }) => {
      if (diskFull) throw new Database.SqliteError('database or disk is full', 'SQLITE_FULL')
      return [{ ledger: 'pledged', amount }]
    },
  },
)

const actor = (id: number, day = '2026-03-15') => ({
  user: { id, name: `user ${id}` },
  now: `${day} 09:00:00`,
})
const openBook = (id = 7, user = 1) => new Book(openDatabase(), id, actor(user))

const approvers = (workflow_type: number, ids: number[], more: object = {}) => ({
  workflow_type,
  is_one_approve: 2,
  audit_mode: 1,
  audit_user_list: ids.map((user_id) => ({ user_id, user_name: `user ${user_id}`, audit_user_group_id: 0 })),
  ...more,
})

test.each([1, 2, 3, 4])('balances follow from the records after any sequence of changes (%i)', (seed) => {
  const { upTo, one } = seededRandom(seed)
  const book = openBook()
  book.save(auditSetting, approvers(902, [1]))
  const ids: [typeof debt | typeof receipt | typeof delivery, number][] = []
  const kinds = [debt, receipt, delivery]
  const input = () => ({
    money: `${upTo(100_000) / 100 - 200}`,
    charge_amount: `${upTo(300) / 100}`,
    date: `2026-0${1 + upTo(3)}-1${upTo(9)}`,
    paytype_id: `${upTo(3)}`,
    payee_id: `${upTo(3)}`,
    debt: `${upTo(4)}`,
    from: `${upTo(3)}`,
    to: `${upTo(3)}`,
    lines: JSON.stringify(
      Array.from({ length: upTo(4) }, () => ({ product: upTo(3), count: upTo(5000) / 7 })),
    ),
  })
  const steps: ((kind: (typeof kinds)[number], id: number) => unknown)[] = [
    (kind, id) => book.save(kind as typeof debt, input(), id),
    (kind, id) => book.patch(kind as typeof debt, id, { money: upTo(900) }),
    (kind, id) => book.remove(kind, id),
    (kind, id) => approveOrReject(book, kind as typeof debt, id, { auditType: one(['1', '1', '2']) }),
    (kind, id) => requestRevocation(book, kind, id, {}),
    (kind, id) => decideRevocation(book, kind as typeof debt, id, { auditType: one(['1', '2']) }),
    (kind, id) => reopenApproval(book, kind as typeof debt, id),
    (_, debt_id) => book.save(packet, { debt_id, product: upTo(3), count: upTo(9) }),
    (_, id) => {
      const packets = book.getOwned({ id }, packet)
      if (upTo(2)) book.remove(packet, one(packets)?.id)
      else
        book.replaceOwned(book.get(debt, id), packet, [
          { ...one(packets), count: upTo(9) },
          { product: upTo(3) },
        ])
    },
  ]
  for (let n = 0; n < 400; n++)
    if (n < 20 || upTo(3) === 0) {
      const kind = one(kinds)
      ids.push([kind, book.save(kind as typeof debt, input()).id])
    } else
      try {
        one(steps)(...one(ids))
      } catch (error) {
        expect(error).toHaveProperty('payload') // it was refused, for example a second decision
      }

  expectConsistentBalances(book)
})

test('a ledger lists each change with the balances after it', () => {
  const book = openBook()
  const first = book.save(receipt, { money: 100, charge_amount: 1, date: '2026-03-01', paytype_id: 5 })
  book.save(receipt, { money: 40, date: '2026-03-02', paytype_id: 6 })
  book.save(receipt, { money: '70' }, first.id)
  book.save(receipt, { date: '2026-03-09' }, first.id)
  book.remove(receipt, first.id)

  const changes = listBalanceChanges(book, 'purse', { page: {} }).rows
  expect(
    changes.map((row) => [row.item, row.operation, row.amount, row.charge, row.balance, row.total_balance]),
  ).toEqual([
    [5, '删除', -70, -1, 0, 40],
    [5, '修改', -30, 0, 69, 109],
    [6, '新增', 40, 0, 40, 139],
    [5, '新增', 100, 1, 99, 99],
  ])
  const ofOne = listBalanceChanges(book, 'purse', { item: 5, page: { pageSize: '1', pageIndex: '2' } })
  expect([ofOne.count, ofOne.rows[0]?.balance]).toEqual([3, 69])
  expect(listEffects(book, 'purse', { page: {} })).toMatchObject({
    count: 1,
    rows: [{ item: 6, amount: 40, date: '2026-03-02' }],
  })
})

test('saving keeps absent fields, rounds numbers and refuses invalid values', () => {
  const book = openBook()
  const { id } = book.save(receipt, { money: '12.345', date: '2026-03-01', paytype_id: '5' })
  book.save(receipt, { paytype_id: '' }, `${id}`)
  expect(book.get(receipt, id)).toMatchObject({
    money: 12.35,
    date: '2026-03-01',
    paytype_id: 0,
    payee_id: 0,
  })
  expect(() => book.save(receipt, { money: '12元' })).toThrow('金额不是有效的数字')
  expect(() => book.save(receipt, { date: '昨天' })).toThrow('不是有效的日期')
  expect(() => book.save(receipt, { date: '2026-13-01' })).toThrow('不是有效的日期')
  expect(() => book.save(delivery, { lines: '{"a":' })).toThrow('格式不正确')
  // With larger numbers, sums would no longer be exact to the cent.
  expect(book.save(receipt, { money: '999999999999.99' }).money).toBe(999999999999.99)
  for (const money of ['1e13', '-1e308', '1e400'])
    expect(() => book.save(receipt, { money })).toThrow('不是有效的数字')
  expect(() => book.save(delivery, { lines: '[{"count":{"valueOf":1,"toString":1}}]' })).toThrow('不是有效的')
  expect(() => book.save(album, { titles: '[{"title":{"valueOf":1,"toString":1}}]' })).toThrow('不是有效的')
  const kept = book.save(album, { attach_filepath: '/files/a.png', cf_7: '红' } as object)
  const again = book.save(album, { attach_list: 'x', answers: 'x' } as object, kept.id)
  expect(again).toMatchObject({ attach_list: [{ file_ext: 'png' }], answers: { cf_7: '红' } })
  expect(Object.keys(again.answers)).toEqual(['cf_7'])
  expect(() => new Book(book.db, 8, actor(1)).save(receipt, { money: 1 }, id)).toThrow('数据不存在或已被删除')
  expect(() => book.get(debt, id)).toThrow('数据不存在或已被删除')
})

test('opening a file of an older version adds missing columns and recalculates balances', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'books-')), 'books.db')
  const db = openDatabase(file)
  const old = new Book(db, 7, actor(1))
  const { id } = old.save(receipt, { money: 30, paytype_id: 5, payee_id: 8, date: '2026-03-01' })
  db.exec(`drop index records_in_brief; drop index records_in_lists; drop index records_of_project; drop index records_awaiting; drop index records_of_party; drop index records_by_id; alter table records drop column payee_id;
    delete from effects; delete from movements; pragma user_version = 0`)
  db.close()

  const book = new Book(openDatabase(file), 7, actor(1))
  expect(book.all(receipt, { where: { payee_id: 8 } }).map((record) => record.id)).toEqual([id])
  expect(balance(book, 'purse', { item: 5 }).amount).toBe(30)
  expect(listBalanceChanges(book, 'purse', { page: {} }).rows).toMatchObject([
    { operation: '重算', balance: 30 },
  ])
})

test('a migration fills new fields, hides former ones, and leaves a record that it can’t read with its effects', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'books-')), 'books.db')
  const db = openDatabase(file)
  const old = new Book(db, 7, actor(1))
  const ids = [3, 4].map((product) => old.save(delivery, { to: 2, lines: [{ product, count: 5 }] }).id)
  const write = db.prepare('update records set fields = ? where id = ?')
  write.run('{"to":2,"cost":9,"lines":[{"product":3,"cost":9}]}', ids[0])
  write.run('{"to":2,"lines":[{"product":4,"count":"五"}]}', ids[1])
  db.pragma('user_version = 0')
  db.close()

  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const book = new Book(openDatabase(file), 7, actor(1))
  expect(logged).toHaveBeenCalledTimes(1)
  logged.mockRestore()
  const migrated = book.get(delivery, ids[0])
  expect(migrated).toMatchObject({ detail: '送往2', lines: [{ product: 3, count: 0 }] })
  expect(JSON.stringify(migrated)).not.toContain('cost')
  // The version that has these fields may be started again.
  const stored = book.db.prepare('select fields from records where id = ?').pluck()
  expect(JSON.parse(stored.get(ids[0]) as string)).toMatchObject({ cost: 9, lines: [{ cost: 9 }] })
  expect([3, 4].map((item) => balance(book, 'goods', { item, party: 2 }).quantity)).toEqual([0, 5])
})

test('a migration that fails because the disk is full runs again at the next start, and leaves a copy of the file', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'books-')), 'books.db')
  const copy = `${file}-before-update`
  const db = openDatabase(file)
  new Book(db, 7, actor(1)).save(pledge, { money: 5 })
  db.exec('delete from effects; pragma user_version = 0')
  db.close()
  diskFull = true
  expect(() => openDatabase(file)).toThrow('disk is full')
  expect(existsSync(copy)).toBe(false)
  diskFull = false
  expect(balance(new Book(openDatabase(file), 7, actor(1)), 'pledged').amount).toBe(5)
  const counts = 'select (select count(*) from records) as records, (select count(*) from effects) as effects'
  expect(new Database(copy).prepare(counts).get()).toEqual({ records: 1, effects: 0 })
})

test('the balance of a day includes everything on that day', () => {
  const book = openBook()
  book.save(receipt, { money: 5, date: '2026-03-01 18:30' })
  expect(['2026-02-28', '2026-03-01'].map((day) => balance(book, 'purse', { until: day }).amount)).toEqual([
    0, 5,
  ])
})

test('a period lock protects the bills of a period or project', () => {
  const book = openBook()
  const bill = defineKind('test.bill', { date, project_id: int, money }, { approvalCode: 904 })
  const [early, late] = ['2026-02-28', '2026-03-01'].map(
    (date) => book.save(bill, { date, project_id: 4 }).id,
  )
  const deleted = book.save(receipt, { date: '2026-02-10' }).id
  book.remove(receipt, deleted)
  const { id } = book.save(periodLock, { type: 1, date: '2026-03-01' })
  const locked = '2026-03-01之前的账单已封账'
  expect(() => book.save(bill, { date: '2026-01-05' })).toThrow(locked)
  expect(() => book.save(bill, { date: '2026-03-05' }, early)).toThrow(locked)
  expect(() => book.save(bill, { date: '2026-02-05' }, late)).toThrow(locked)
  expect(() => book.remove(bill, early)).toThrow(locked)
  book.save(bill, { money: 5 }, late)
  // A deleted record can only be restored in an open period.
  expect(() => book.save(receipt, { money: 5 }, deleted)).toThrow(locked)
  book.save(receipt, { date: '2026-03-05' }, deleted)
  book.remove(periodLock, id)
  book.save(bill, { money: 5 }, early)
  book.save(periodLock, { type: 2, project_id: 4 })
  expect(() => book.save(bill, { project_id: 0 }, late)).toThrow('已封账')
})

test('lists can be filtered, searched, sorted, summed and paged', () => {
  const book = openBook()
  for (let n = 1; n <= 45; n++)
    book.save(receipt, {
      money: n,
      date: `2026-03-${String((n % 28) + 1).padStart(2, '0')}`,
      payee_id: n % 3,
    })
  for (const detail of ['Oak shelf', '橡木书架 100%', "it's; drop table records"])
    book.save(delivery, { detail })

  const page = book.list(receipt, {
    order: '-money',
    page: { pageSize: '20', pageIndex: '3' },
    sum: ['money'],
  })
  expect([page.rows.map((row) => row.money), page.count, page.money]).toEqual([[5, 4, 3, 2, 1], 45, 1035])
  const count = (where: object) => book.totals(receipt, { where }).count
  expect(count({ payee_id: '1' })).toBe(15)
  expect(count({ payee_id: [1, '2'], money: { from: '10', to: 20 } })).toBe(8)
  expect(count({ payee_id: '', money: { from: '', to: '' }, date: undefined })).toBe(45)
  // A criterion can have any number of values.
  const ids = book.ids(receipt, { order: 'id' })
  expect(count({ id: [...ids.slice(40), ...Array.from({ length: 150_000 }, (_, n) => 1e6 + n)] })).toBe(5)
  const subtotals = { few: ['money', { payee_id: 1, money: { to: 9 } }] as ['money', object] }
  expect(book.totals(receipt, { subtotals }, 'money')).toMatchObject({ money: 1035, few: 12 })
  expect(count({ add_time: { from: '2026-03-15', to: '2026-03-15' } })).toBe(45)
  const found = (keyword: string) => book.all(delivery, { keyword }).map((row) => row.detail)
  expect(found('oak')).toEqual(['Oak shelf'])
  expect(found('0%')).toEqual(['橡木书架 100%'])
  expect([found('100% 书架'), found('100% shelf')]).toEqual([['橡木书架 100%'], []])
  expect(found("'s; drop")).toHaveLength(1)
})

test('renaming a record updates the name and the search text of records that reference it, and nothing else', () => {
  const book = openBook()
  const party = book.save(partner, { partner_name: '江南百货' })
  const { id, ...before } = book.save(visit, {
    partner_id: party.id,
    partner_name: '江南百货',
    length: party.id,
  })
  book.save(partner, { partner_name: '江北百货' }, party.id)
  expect(book.all(visit, { keyword: '江北' })).toEqual([{ ...before, id, partner_name: '江北百货' }])
  expect(book.all(visit, { keyword: '江南' })).toEqual([])
})

test.each([
  ['one of several', { is_one_approve: 1 }, [3], 3],
  ['all, in any order', {}, [3, 2], 3],
  ['all in order: the second has to wait', { audit_in_order: 1 }, [3], '您不是当前审核人'],
  ['all in order', { audit_in_order: 1 }, [2, 3], 3],
  ['all: one is missing', {}, [2], 1],
  ['all: nobody decides twice', {}, [2, 2], '您不是当前审核人'],
  ['nobody else', { is_one_approve: 1 }, [1], '您不是当前审核人'],
] as const)('approval by %s', (_, setting, deciders, outcome) => {
  const book = openBook()
  book.save(auditSetting, approvers(901, [2, 3], setting))
  const { id } = book.save(debt, { money: 50, payee_id: 4 })
  const decide = () => {
    for (const user of deciders)
      approveOrReject(new Book(book.db, book.id, actor(user)), debt, id, { auditType: '1' })
    return book.get(debt, id).audit_status
  }
  if (typeof outcome === 'string') expect(decide).toThrow(outcome)
  else expect(decide()).toBe(outcome)
  expect(balance(book, 'owed', { party: 4 }).amount).toBe(outcome === 3 ? 50 : 0)
})

test('one approver decides for his group, and a department can have approvers of its own', () => {
  const book = openBook()
  const list = [2, 3, 4].map((user_id) => ({
    user_id,
    user_name: '',
    audit_user_group_id: user_id < 4 ? 77 : 0,
  }))
  book.save(
    auditSetting,
    approvers(901, [], { is_audit_by_group: 1, audit_in_order: 1, audit_user_list: list }),
  )
  const { id } = book.save(debt, { money: 50 })
  for (const user of [3, 4])
    approveOrReject(new Book(book.db, book.id, actor(user)), debt, id, { auditType: '1' })
  expect(book.get(debt, id).audit_status).toBe(3)

  const apart = defineKind('test.apart', { department_id: int }, { approvalCode: 903 })
  const entries = [
    { item_id: 10, user_list: [{ user_id: 5, user_name: '' }] },
    { item_id: 11, user_list: [] },
  ]
  book.save(
    auditSetting,
    approvers(903, [2], { audit_mode: 2, audit_type: 1, dept_audit_user_list: entries }),
  )
  const states = [10, 11, 12, 0].map((department_id) => book.save(apart, { department_id }).audit_status)
  // Records without a department need the approvers of the whole company.
  expect(states).toEqual([1, 3, 3, 1])

  const sent = book.save(apart, { department_id: 10 })
  const head = new Book(book.db, book.id, actor(5))
  approveOrReject(head, apart, sent.id, { auditType: '2' })
  book.save(apart, { department_id: 11 }, sent.id, { draft: true })
  expect(book.save(apart, {}, sent.id).audit_status).toBe(1)
  expect(approveOrReject(head, apart, sent.id, { auditType: '1' }).audit_status).toBe(3)
})

test('only approvers can revoke an approval, and a change needs a new one', () => {
  const book = openBook()
  book.save(auditSetting, approvers(901, [2]))
  const approver = new Book(book.db, book.id, actor(2))
  const { id } = book.save(debt, { money: 50 })
  const open = (who: Book) =>
    Object.entries(allowedActions(who, debt, who.get(debt, id), () => true))
      .filter(([, flag]) => flag === '1')
      .map(([name]) => name)
  const owed = () => balance(book, 'owed').amount

  expect([open(book), open(approver)]).toEqual([
    ['edit', 'delete'],
    ['audit', 'edit', 'delete'],
  ])
  approveOrReject(approver, debt, id, { auditType: '1', remark: '同意' })
  expect([owed(), open(book)]).toEqual([50, ['revoke_apply', 'correction']])
  expect(() => book.remove(debt, id)).toThrow('已审核的数据不能删除')
  requestRevocation(book, debt, id, { remark: '记错了' })
  expect(open(approver)).toEqual(['revoke_audit'])
  expect(() => reopenApproval(approver, debt, id)).toThrow('不能变更审核状态')
  expect(() => decideRevocation(book, debt, id, { auditType: '1' })).toThrow('您不是当前审核人')
  decideRevocation(approver, debt, id, { auditType: '1' })
  expect([owed(), book.get(debt, id).audit_status]).toEqual([0, 2])

  book.save(debt, { money: 60 }, id)
  approveOrReject(approver, debt, id, { auditType: '1' })
  expect(owed()).toBe(60)
  expect(() => reopenApproval(book, debt, id)).toThrow('您不是当前审核人')
  reopenApproval(approver, debt, id)
  expect([owed(), book.get(debt, id).audit_status]).toEqual([0, 1])
  const steps = book.approval(debt, id)?.steps.map((step) => step.operate_command)
  expect(steps?.join()).toBe('审核通过,申请撤销,撤销通过,审核通过,变更为待审核')
})

test('saving a deleted record restores it if its kind allows that', () => {
  const book = openBook()
  const [bill, setting] = [
    book.save(receipt, { money: 40 }).id,
    book.save(auditSetting, approvers(901, [2])).id,
  ]
  book.remove(receipt, bill)
  book.remove(auditSetting, setting)
  book.save(receipt, { detail: '' } as object, bill)
  expect([balance(book, 'purse').amount, book.get(receipt, bill).is_recyclebin]).toEqual([40, 0])
  expect(() => book.save(auditSetting, {}, setting)).toThrow('数据不存在或已被删除')
})

test('requests can’t set server-only fields, neither in lists nor in owned records', () => {
  const book = openBook()
  const made = defineKind('test.made', {
    detail: text,
    status: serverOnly(int),
    steps: rowsWithIds({ step: text, cost: serverOnly(money) }),
  })
  const sent = { detail: 'as asked', status: '2', steps: '[{ "step": "cut", "cost": 5 }]' }
  const { id, steps } = book.save(made, sent as object)
  expect(book.get(made, id)).toMatchObject({
    detail: 'as asked',
    status: 0,
    steps: [{ step: 'cut', cost: 0 }],
  })
  expect(book.replaceOwned(book.get(made, id), made, [sent as object])).toMatchObject([
    { status: 0, steps: [{ cost: 0 }] },
  ])

  // The service can set them. Later requests don't change them.
  book.save(made, {}, id, { serverOnly: { status: 1, steps: [{ ...steps[0]!, cost: 3 }] } })
  const again = { ...sent, steps: JSON.stringify([{ id: steps[0]!.id, step: 'sew', cost: 5 }]) }
  expect(book.save(made, again as object, id)).toMatchObject({ status: 1, steps: [{ step: 'sew', cost: 3 }] })
  expect(book.patch(made, id, { status: 3 })).toMatchObject({ status: 3 })
  // @ts-expect-error the input can't contain server-only fields
  book.save(made, { detail: 'typed', status: 4 }, id)
})
