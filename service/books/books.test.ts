import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { dice, expectAgreement } from './agreement.testing'
import { auditSetting } from './approvals'
import {
  Book,
  actionsOn,
  answers,
  applyRevoke,
  attachments,
  audit,
  auditRevoke,
  balance,
  changes,
  code,
  date,
  flows,
  idOf,
  kind,
  ledger,
  lines,
  money,
  openBooks,
  ours,
  quantity,
  reopen,
  rows,
  seal,
  text,
} from '.'

for (const name of ['owed', 'purse', 'goods', 'pledged']) ledger(name)

// Kinds with every sort of effect: money with its charge, what is owed and settled, goods in two places.
const debt = kind(
  'test.debt',
  { money, date, payee_id: code },
  {
    approval: 901,
    revocation: 911,
    effects: ({ id, payee_id, money }) => [{ ledger: 'owed', item: id, party: payee_id, amount: money }],
  },
)
const receipt = kind(
  'test.receipt',
  { money, charge_amount: money, date, paytype_id: code, debt: code, payee_id: code },
  {
    approval: 902,
    comesBack: true,
    revocation: 912,
    amount: 'money',
    effects: ({ paytype_id, money, charge_amount, debt, payee_id }) => [
      { ledger: 'purse', item: paytype_id, amount: money, charge: charge_amount, flow: 1 },
      { ledger: 'owed', item: debt, party: payee_id, amount: -money },
    ],
  },
)
const delivery = kind(
  'test.delivery',
  { date, from: code, to: code, detail: text, lines: rows({ product: code, count: quantity }) },
  {
    search: ['detail'],
    effects: ({ from, to, lines }) =>
      lines.flatMap(({ product, count }) => [
        { ledger: 'goods', item: product, party: from, quantity: -count },
        { ledger: 'goods', item: product, party: to, quantity: count },
      ]),
  },
)

/** What is packed for a debt, of whatever use that is: a part of it. */
const packet = kind(
  'test.packet',
  { debt_id: idOf('test.debt'), product: code, count: quantity },
  {
    belongsTo: 'debt_id',
    effects: ({ product, count }) => [{ ledger: 'goods', item: product, party: 9, quantity: -count }],
  },
)

const partner = kind('test.partner', { partner_name: text }, { called: 'partner_name' })
const visit = kind(
  'test.visit',
  { partner_id: code, partner_name: text, length: quantity },
  { search: ['partner_name'] },
)

const album = kind('test.album', { titles: rows({ title: text }), attach_list: attachments, answers })

let diskFull = false
const pledge = kind(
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
const openBook = (id = 7, user = 1) => new Book(openBooks(), id, actor(user))

const approvers = (workflow_type: number, ids: number[], more: object = {}) => ({
  workflow_type,
  is_one_approve: 2,
  audit_mode: 1,
  audit_user_list: ids.map((user_id) => ({ user_id, user_name: `user ${user_id}`, audit_user_group_id: 0 })),
  ...more,
})

test.each([1, 2, 3, 4])(
  'every balance is that of the records alone, whatever happened to them (%i)',
  (seed) => {
    const { upTo, one } = dice(seed)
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
      (kind, id) => audit(book, kind as typeof debt, id, { auditType: one(['1', '1', '2']) }),
      (kind, id) => applyRevoke(book, kind, id, {}),
      (kind, id) => auditRevoke(book, kind as typeof debt, id, { auditType: one(['1', '2']) }),
      (kind, id) => reopen(book, kind as typeof debt, id),
      (_, debt_id) => book.save(packet, { debt_id, product: upTo(3), count: upTo(9) }),
      (_, id) => {
        const there = book.owned({ id }, packet)
        if (upTo(2)) book.remove(packet, one(there)?.id)
        else book.own(book.get(debt, id), packet, [{ ...one(there), count: upTo(9) }, { product: upTo(3) }])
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
          expect(error).toHaveProperty('payload') // Refused, such as a second decision: changes nothing.
        }

    expectAgreement(book)
  },
)

test('a ledger tells each change with the balances it left', () => {
  const book = openBook()
  const first = book.save(receipt, { money: 100, charge_amount: 1, date: '2026-03-01', paytype_id: 5 })
  book.save(receipt, { money: 40, date: '2026-03-02', paytype_id: 6 })
  book.save(receipt, { money: '70' }, first.id)
  book.save(receipt, { date: '2026-03-09' }, first.id)
  book.remove(receipt, first.id)

  const told = changes(book, 'purse', { page: {} }).rows
  expect(
    told.map((row) => [row.item, row.operation, row.amount, row.charge, row.balance, row.total_balance]),
  ).toEqual([
    [5, '删除', -70, -1, 0, 40],
    [5, '修改', -30, 0, 69, 109],
    [6, '新增', 40, 0, 40, 139],
    [5, '新增', 100, 1, 99, 99],
  ])
  const ofOne = changes(book, 'purse', { item: 5, page: { pageSize: '1', pageIndex: '2' } })
  expect([ofOne.count, ofOne.rows[0]?.balance]).toEqual([3, 69])
  expect(flows(book, 'purse', { page: {} })).toMatchObject({
    count: 1,
    rows: [{ item: 6, amount: 40, date: '2026-03-02' }],
  })
})

test('an absent field stays, numbers are rounded, and nonsense is refused', () => {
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
  // Sums of what is larger would no longer be right to the cent.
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

test('a file from before the code was changed is brought up to it', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'books-')), 'books.db')
  const db = openBooks(file)
  const old = new Book(db, 7, actor(1))
  const { id } = old.save(receipt, { money: 30, paytype_id: 5, payee_id: 8, date: '2026-03-01' })
  db.exec(`drop index records_in_brief; drop index records_in_lists; drop index records_of_project; drop index records_awaiting; drop index records_of_party; alter table records drop column payee_id;
    delete from effects; delete from movements; pragma user_version = 0`)
  db.close()

  const book = new Book(openBooks(file), 7, actor(1))
  expect(book.all(receipt, { where: { payee_id: 8 } }).map((record) => record.id)).toEqual([id])
  expect(balance(book, 'purse', { item: 5 }).amount).toBe(30)
  expect(changes(book, 'purse', { page: {} }).rows).toMatchObject([{ operation: '重算', balance: 30 }])
})

test('what old code has written opens with new code: what it lacks is filled, what nobody understands keeps its effects', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'books-')), 'books.db')
  const db = openBooks(file)
  const old = new Book(db, 7, actor(1))
  const ids = [3, 4].map((product) => old.save(delivery, { to: 2, lines: [{ product, count: 5 }] }).id)
  const write = db.prepare('update records set fields = ? where id = ?')
  write.run('{"to":2,"lines":[{"product":3}]}', ids[0])
  write.run('{"to":2,"lines":[{"product":4,"count":"五"}]}', ids[1])
  db.pragma('user_version = 0')
  db.close()

  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const book = new Book(openBooks(file), 7, actor(1))
  expect(told).toHaveBeenCalledTimes(1)
  told.mockRestore()
  expect(book.get(delivery, ids[0]).lines).toEqual([{ product: 3, count: 0 }])
  expect([3, 4].map((item) => balance(book, 'goods', { item, party: 2 }).quantity)).toEqual([0, 5])
})

test('a full disk puts off bringing a file up to the code; it does not pass for done', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'books-')), 'books.db')
  const db = openBooks(file)
  new Book(db, 7, actor(1)).save(pledge, { money: 5 })
  db.exec('delete from effects; pragma user_version = 0')
  db.close()
  diskFull = true
  expect(() => openBooks(file)).toThrow('disk is full')
  diskFull = false
  expect(balance(new Book(openBooks(file), 7, actor(1)), 'pledged').amount).toBe(5)
})

test('a balance at the end of a day counts the whole day', () => {
  const book = openBook()
  book.save(receipt, { money: 5, date: '2026-03-01 18:30' })
  expect(['2026-02-28', '2026-03-01'].map((day) => balance(book, 'purse', {}, day).amount)).toEqual([0, 5])
})

test('a sealed period and a sealed project take no change', () => {
  const book = openBook()
  const bill = kind('test.bill', { date, project_id: code, money }, { approval: 904 })
  const [early, late] = ['2026-02-28', '2026-03-01'].map(
    (date) => book.save(bill, { date, project_id: 4 }).id,
  )
  const { id } = book.save(seal, { type: 1, date: '2026-03-01' })
  const closed = '2026-03-01之前的账单已封账'
  expect(() => book.save(bill, { date: '2026-01-05' })).toThrow(closed)
  expect(() => book.save(bill, { date: '2026-03-05' }, early)).toThrow(closed)
  expect(() => book.save(bill, { date: '2026-02-05' }, late)).toThrow(closed)
  expect(() => book.remove(bill, early)).toThrow(closed)
  book.save(bill, { money: 5 }, late)
  book.remove(seal, id)
  book.save(bill, { money: 5 }, early)
  book.save(seal, { type: 2, project_id: 4 })
  expect(() => book.save(bill, { project_id: 0 }, late)).toThrow('该项目已封账')
})

test('lists filter, search, sort, sum and page', () => {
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
  const count = (where: object) => book.total(receipt, { where }).count
  expect(count({ payee_id: '1' })).toBe(15)
  expect(count({ payee_id: [1, '2'], money: { from: '10', to: 20 } })).toBe(8)
  expect(count({ payee_id: '', money: { from: '', to: '' }, date: undefined })).toBe(45)
  // A project may have any number of bills.
  const ids = book.ids(receipt, { order: 'id' })
  expect(count({ id: [...ids.slice(40), ...Array.from({ length: 150_000 }, (_, n) => 1e6 + n)] })).toBe(5)
  const parts = { few: ['money', { payee_id: 1, money: { to: 9 } }] as ['money', object] }
  expect(book.total(receipt, { parts }, 'money')).toMatchObject({ money: 1035, few: 12 })
  expect(count({ add_time: { from: '2026-03-15', to: '2026-03-15' } })).toBe(45)
  const found = (keyword: string) => book.all(delivery, { keyword }).map((row) => row.detail)
  expect(found('oak')).toEqual(['Oak shelf'])
  expect(found('0%')).toEqual(['橡木书架 100%'])
  expect(found("'s; drop")).toHaveLength(1)
})

test('a new name reaches the records that keep it, and their search; nothing else about them changes', () => {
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
  ['any one of several', { is_one_approve: 1 }, [3], 3],
  ['every one, in any order', {}, [3, 2], 3],
  ['every one in order: the second has to wait', { audit_in_order: 1 }, [3], '您不是当前审核人'],
  ['every one in order', { audit_in_order: 1 }, [2, 3], 3],
  ['every one: not yet', {}, [2], 1],
  ['every one: nobody decides twice', {}, [2, 2], '您不是当前审核人'],
  ['nobody else', { is_one_approve: 1 }, [1], '您不是当前审核人'],
] as const)('approval by %s', (_, setting, deciders, outcome) => {
  const book = openBook()
  book.save(auditSetting, approvers(901, [2, 3], setting))
  const { id } = book.save(debt, { money: 50, payee_id: 4 })
  const decide = () => {
    for (const user of deciders) audit(new Book(book.db, book.id, actor(user)), debt, id, { auditType: '1' })
    return book.get(debt, id).audit_status
  }
  if (typeof outcome === 'string') expect(decide).toThrow(outcome)
  else expect(decide()).toBe(outcome)
  expect(balance(book, 'owed', { party: 4 }).amount).toBe(outcome === 3 ? 50 : 0)
})

test('approvers of one group stand for each other; those of a department decide its records alone', () => {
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
  for (const user of [3, 4]) audit(new Book(book.db, book.id, actor(user)), debt, id, { auditType: '1' })
  expect(book.get(debt, id).audit_status).toBe(3)

  const apart = kind('test.apart', { department_id: code }, { approval: 903 })
  const entries = [
    { item_id: 10, user_list: [{ user_id: 5, user_name: '' }] },
    { item_id: 11, user_list: [] },
  ]
  book.save(
    auditSetting,
    approvers(903, [2], { audit_mode: 2, audit_type: 1, dept_audit_user_list: entries }),
  )
  const states = [10, 11, 12, 0].map((department_id) => book.save(apart, { department_id }).audit_status)
  // One that belongs to no department is up to those who approve for the whole company.
  expect(states).toEqual([1, 3, 3, 1])

  const sent = book.save(apart, { department_id: 10 })
  const head = new Book(book.db, book.id, actor(5))
  audit(head, apart, sent.id, { auditType: '2' })
  book.save(apart, { department_id: 11 }, sent.id, { draft: true })
  expect(book.save(apart, {}, sent.id).audit_status).toBe(1)
  expect(audit(head, apart, sent.id, { auditType: '1' }).audit_status).toBe(3)
})

test('an approved record is taken back only through its approvers, and a change starts the approval anew', () => {
  const book = openBook()
  book.save(auditSetting, approvers(901, [2]))
  const approver = new Book(book.db, book.id, actor(2))
  const { id } = book.save(debt, { money: 50 })
  const open = (who: Book) =>
    Object.entries(actionsOn(who, debt, who.get(debt, id), () => true))
      .filter(([, flag]) => flag === '1')
      .map(([name]) => name)
  const owed = () => balance(book, 'owed').amount

  expect([open(book), open(approver)]).toEqual([
    ['edit', 'delete'],
    ['audit', 'edit', 'delete'],
  ])
  audit(approver, debt, id, { auditType: '1', remark: '同意' })
  expect([owed(), open(book)]).toEqual([50, ['revoke_apply', 'correction']])
  expect(() => book.remove(debt, id)).toThrow('已审核的数据不能删除')
  applyRevoke(book, debt, id, { remark: '记错了' })
  expect(open(approver)).toEqual(['revoke_audit'])
  expect(() => reopen(approver, debt, id)).toThrow('不能变更审核状态')
  expect(() => auditRevoke(book, debt, id, { auditType: '1' })).toThrow('您不是当前审核人')
  auditRevoke(approver, debt, id, { auditType: '1' })
  expect([owed(), book.get(debt, id).audit_status]).toEqual([0, 2])

  book.save(debt, { money: 60 }, id)
  audit(approver, debt, id, { auditType: '1' })
  expect(owed()).toBe(60)
  expect(() => reopen(book, debt, id)).toThrow('您不是当前审核人')
  reopen(approver, debt, id)
  expect([owed(), book.get(debt, id).audit_status]).toEqual([0, 1])
  const steps = book.approval(debt, id)?.steps.map((step) => step.operate_command)
  expect(steps?.join()).toBe('审核通过,申请撤销,撤销通过,审核通过,变更为待审核')
})

test('what may come back stands again when it is saved out of the recycle bin; nothing else does', () => {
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

test('what is ours no request says, neither in a list nor of a part', () => {
  const book = openBook()
  const made = kind('test.made', {
    detail: text,
    status: ours(code),
    steps: lines({ step: text, cost: ours(money) }),
  })
  const sent = { detail: 'as asked', status: '2', steps: '[{ "step": "cut", "cost": 5 }]' }
  const { id, steps } = book.save(made, sent as object)
  expect(book.get(made, id)).toMatchObject({
    detail: 'as asked',
    status: 0,
    steps: [{ step: 'cut', cost: 0 }],
  })
  expect(book.own(book.get(made, id), made, [sent as object])).toMatchObject([
    { status: 0, steps: [{ cost: 0 }] },
  ])

  // The service says it apart, or by itself. It stays, whatever is sent later.
  book.save(made, {}, id, { ours: { status: 1, steps: [{ ...steps[0]!, cost: 3 }] } })
  const again = { ...sent, steps: JSON.stringify([{ id: steps[0]!.id, step: 'sew', cost: 5 }]) }
  expect(book.save(made, again as object, id)).toMatchObject({ status: 1, steps: [{ step: 'sew', cost: 3 }] })
  expect(book.patch(made, id, { status: 3 })).toMatchObject({ status: 3 })
  // @ts-expect-error a request's part doesn't hold it
  book.save(made, { detail: 'typed', status: 4 }, id)
})
