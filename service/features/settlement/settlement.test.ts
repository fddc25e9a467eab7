import { expect, test } from 'vitest'
import { auditModes, auditScopes } from '../../../src/shared/approvals'
import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { auditSetting, balance, rightsFor, user } from '../../core'
import { runDailyJobs } from '../../due'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { billSides } from '../../records/money/bills'
import { category } from '../../records/masterData/categories'
import { counterparty, subUnit } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { employee } from '../../records/masterData/staff'
import { debtSides } from '../../records/money/debts'
import { reimbursement } from '../../records/money/expenseClaims'

// The names of actions and fields of both sides, as the app uses them.
const sides = {
  receivable: {
    code: 1,
    save: 'SaveReceivable',
    id: 'receivableId',
    info: ['GetReceivableInfo', 'ReceivableInfo'],
    remove: 'DeleteReceivable',
    settle: 'ReceiveDebt',
    settleBy: ['ReceiveDebtByIncome', 'income_id'],
    bill: ['SaveIncome', 'GetIncomeInfo', 'IncomeInfo', 'DeleteIncome', 'AuditIncome', 'incomeId'],
    date: 'income_date',
    category: 'incometype',
    debtCategory: '收回应收款',
    approval: 1,
    title: '应收款',
  },
  payable: {
    code: 2,
    save: 'SavePayable',
    id: 'payableId',
    info: ['GetPayableInfo', 'PayableInfo'],
    remove: 'DeletePayable',
    settle: 'PayDebt',
    settleBy: ['PayDebtByExpenditure', 'expenditure_id'],
    bill: [
      'SaveExpenditure',
      'GetExpenditureInfo',
      'ExpenditureInfo',
      'DeleteExpenditure',
      'AuditExpenditure',
      'expenditureId',
    ],
    date: 'expenditure_date',
    category: 'expendituretype',
    debtCategory: '偿还应付款',
    approval: 2,
    title: '应付款',
  },
} as const
type Name = keyof typeof sides
const sideNames = Object.keys(sides) as Name[]

function open(name: Name = 'receivable') {
  const side = sides[name]
  const company = openCompany()
  const { book } = company
  const ask = (action: string, fields: object = {}): Reply => company.ask(`FinanceService.${action}`, fields)
  const [party, other] = book.all(counterparty, { limit: 2 }).map(({ id }) => id) as [number, number]
  const findCategoryId = (category_type: string) => book.first(category, { category_type })!.id
  const paytype_id = book.first(account)!.id
  const start = balance(book, 'account').amount
  const addDebt = (amount: number, more: object = {}, of: Name = name): number =>
    ask(sides[of].save, {
      payee_id: party,
      amount,
      category_id: findCategoryId(`${of}type`),
      date: '2026-03-01',
      ...more,
    }).id
  const settledFields = (amounts: Record<number, number | ''>) => ({
    cancellation_ids: Object.keys(amounts).join(),
    cancellation_amount: Object.values(amounts).join(),
  })
  const bill = {
    [side.date]: '2026-03-10',
    category_id: findCategoryId(side.category),
    paytype_id,
    payee_id: party,
  }
  const settle = (money: number, amounts: Record<number, number | ''>, more: object = {}): number =>
    ask(side.settle, { ...bill, money, amount: money, ...settledFields(amounts), ...more }).id
  return {
    ...company,
    side,
    ask,
    party,
    other,
    findCategoryId,
    debtCategoryId: book.first(category, { category_name: side.debtCategory })!.id,
    paytype_id,
    addDebt,
    bill,
    settledFields,
    settle,
    openAmounts: (...items: number[]) => items.map((item) => balance(book, name, { item }).amount),
    setUp: (settings: object) => company.ask('UserService.SaveCompanyInfo', settings),
    /** Makes the user the approver for this code. */
    approve: (workflow_type: number) => {
      const { id: user_id } = company.company.actor.user
      const audit_user_list = [{ user_id, user_name: '', audit_user_group_id: 0 }]
      return book.save(auditSetting, { workflow_type, audit_mode: 1, audit_user_list }).id
    },
    /** Change of all account balances since the start. */
    cash: () => Math.abs(balance(book, 'account').amount - start),
    list: () =>
      ask('GetCancellation', { cancellation_type: side.code, payee_id: party }).cancellation_list as Reply[],
  }
}

test.each(sideNames)(
  'one payment settles several debts, and reopens them when it is deleted (%s)',
  (name) => {
    const { addDebt, settle, openAmounts, cash, ask, side, other, list, book } = open(name)
    const [first, second, third] = [addDebt(50), addDebt(30), addDebt(20, { date: '2026-02-28' })]
    // The earliest bill comes first, although it was entered last.
    expect(list().map((row) => [row.id, row.amount_balance])).toEqual([
      [third, '20.00'],
      [first, '50.00'],
      [second, '30.00'],
    ])
    const id = settle(60, { [first]: 50, [second]: 10, [third]: '' })
    expect([openAmounts(first, second, third), cash()]).toEqual([[0, 20, 20], 60])
    expect(list().map((row) => row.id)).toEqual([third, second])

    // Each amount is settled exactly as selected, or the whole payment is rejected.
    const refused: [string, () => unknown][] = [
      ['余额为20.00,不能核销20.01', () => settle(20.01, { [second]: 20.01 })],
      ['余额为0.00,不能核销1.00', () => settle(1, { [first]: 1 })],
      ['余额为0.00,不能核销5.00', () => settle(5, { [second]: 5 }, { payee_id: other })],
      ['输入金额不等于核销金额', () => settle(9, { [second]: 5 })],
      ['填写金额不能小于0', () => settle(5, { [second]: 10, [third]: -5 })],
      ['请选择来往单位账单', () => settle(0, { [second]: 0 })],
    ]
    for (const [message, run] of refused) expect(run).toThrow(message)
    expect([openAmounts(first, second, third), cash()]).toEqual([[0, 20, 20], 60])
    expect(() => ask(side.remove, { [side.id]: first })).toThrow('已核销50.00')

    const [save, info, record, remove, , billId] = side.bill
    expect(ask(info, { [billId]: id })[record].cancellation_list).toMatchObject([
      { id: first, cancellation_amount: '50.00' },
      { id: second, cancellation_amount: '10.00' },
    ])
    ask(remove, { [billId]: id })
    expect([openAmounts(first, second, third), cash()]).toEqual([[50, 30, 20], 0])
    // A restored payment settles the debts again. If that isn't possible, it stays deleted.
    const again = settle(30, { [second]: 30 })
    expect(() => ask(save, { [billId]: id })).toThrow('余额为0.00,不能核销10.00')
    book.remove(billSides[debtSides[name].billKind].kind, again)
    ask(save, { [billId]: id })
    expect(openAmounts(first, second, third)).toEqual([0, 20, 20])
  },
)

test.each(sideNames)('an approved bill can settle more debts, up to its amount (%s)', (name) => {
  const { addDebt, ask, side, bill, settledFields, openAmounts, cash } = open(name)
  const [first, second] = [addDebt(50), addDebt(80)] as [number, number]
  const [save, , , , , billId] = side.bill
  const [action, name_] = side.settleBy
  const { id } = ask(save, { ...bill, money: 100 })
  const settleBy = (amounts: Record<number, number>) =>
    ask(action, { [name_]: id, ...settledFields(amounts) })
  settleBy({ [first]: 50 })
  settleBy({ [second]: 20 })
  expect(() => settleBy({ [second]: 30.01 })).toThrow('核销列表项总额不能大于可核销总额')
  settleBy({ [second]: 30 })
  expect([openAmounts(first, second), cash()]).toEqual([[0, 30], 100])
  ask(save, { [billId]: id, detail: '补记' })
  expect(openAmounts(first, second)).toEqual([0, 30])
})

test.each(sideNames)(
  "a bill that awaits approval settles nothing, and can't be approved if its debts are settled by then (%s)",
  (name) => {
    const { book, addDebt, settle, openAmounts, ask, party, side, approve } = open(name)
    const [save, , , remove, audit, billId] = side.bill
    const first = addDebt(100)
    const allow = approve(side.approval)
    const waiting = settle(80, { [first]: 80 })
    expect(openAmounts(first)).toEqual([100])
    const { balance_toaudit } = ask('GetCancellation', { cancellation_type: side.code, payee_id: party })
    expect(balance_toaudit).toBe('80.00')
    book.remove(auditSetting, allow)
    const other = settle(30, { [first]: 30 })
    const decide = (auditType: number) => ask(audit, { [billId]: waiting, auditType })
    expect(() => decide(1)).toThrow('余额为70.00,不能核销80.00')
    // A rejected bill settles nothing, so its amount can be reduced.
    decide(2)
    expect(() => ask(save, { [billId]: waiting })).toThrow('余额为70.00,不能核销80.00')
    ask(save, { [billId]: waiting, money: 65 })
    // Without approvers, the administrator decides on the rejected bill.
    expect(openAmounts(first)).toEqual([70])
    decide(1)
    expect(openAmounts(first)).toEqual([5])
    ask(remove, { [billId]: other })
    expect(openAmounts(first)).toEqual([35])
  },
)

test.each(sideNames)(
  'a payment settles the debts of its sub-unit first, then older debts before newer ones (%s)',
  (name) => {
    const { addDebt, openAmounts, ask, side, bill, book, party, setUp } = open(name)
    const [save, , , remove, , billId] = side.bill
    const [east, west] = ['东店', '西店'].map(
      (project_name) => book.save(subUnit, { payee_id: party, project_name }).id,
    )
    const project_id = book.first(project)!.id
    const debts = [
      addDebt(300, { date: '2026-02-01', payee_project_id: east }),
      addDebt(300, { date: '2026-02-02', payee_project_id: west }),
      addDebt(300, { date: '2026-02-03', payee_project_id: west, project_id }),
      addDebt(300, { date: '2026-03-20' }),
    ]
    const pay = (more: object) =>
      ask(save, { ...bill, money: 300, is_receivablepayable_offset: 1, ...more }).id
    const cases: [object, number][] = [
      [{}, 0],
      [{ payee_project_id: west }, 1],
      // The app may have filled in the user's default project.
      [{ project_id }, 0],
    ]
    for (const [fields, settled] of cases) {
      const id = pay(fields)
      expect(openAmounts(...debts).indexOf(0), JSON.stringify(fields)).toBe(settled)
      ask(remove, { [billId]: id })
    }
    // The debts change with a correction of the sub-unit.
    const id = pay({ payee_project_id: east })
    ask(save, { [billId]: id, payee_project_id: west })
    expect(openAmounts(...debts)).toEqual([300, 0, 300, 300])
    ask(remove, { [billId]: id })
    // Another project changes nothing, also if an older debt was entered meanwhile.
    const paid = pay({})
    const late = addDebt(300, { date: '2026-01-31' })
    ask(save, { [billId]: paid, project_id })
    expect(openAmounts(...debts, late)).toEqual([0, 300, 300, 300, 300])
    ask(remove, { [billId]: paid })
    ask(side.remove, { [side.id]: late })
    // The company may prefer the newest debts, but a payment is for those that existed.
    setUp({ receivable_payable_cancellation_sort_type: 2 })
    pay({})
    expect(openAmounts(...debts)).toEqual([300, 300, 0, 300])
  },
)

test.each(sideNames)(
  'a wrong debt can be deleted or reduced while its payment awaits approval, which then takes others or has to be corrected (%s)',
  (name) => {
    const { addDebt, openAmounts, ask, side, bill, approve, other, settle } = open(name)
    const [save, , , , audit, billId] = side.bill
    const [wrong, reduced, right] = [1, 2, 3].map((day) => addDebt(100, { date: `2026-03-0${day}` }))
    const others = [addDebt(100, { payee_id: other }), addDebt(100, { payee_id: other })]
    approve(side.approval)
    const pass = (id: number) => ask(audit, { [billId]: id, auditType: 1 })
    const automatic = { ...bill, is_receivablepayable_offset: 1 }
    const id = ask(save, { ...automatic, money: 200 }).id
    ask(side.save, { [side.id]: reduced, amount: 60 })
    ask(side.remove, { [side.id]: wrong })
    pass(id)
    expect(openAmounts(reduced!, right!)).toEqual([0, 0])

    const selected = settle(100, { [others[0]!]: 100 }, { payee_id: other })
    const last = ask(save, { ...automatic, payee_id: other, money: 100 }).id
    for (const debt of others) ask(side.remove, { [side.id]: debt })
    for (const [payment, reason] of [
      [selected, /2026-03-01 .*余额为0.00,不能核销100.00/],
      [last, '已没有未核销的'],
    ] as const) {
      expect(() => pass(payment)).toThrow(reason)
      ask(save, { [billId]: payment, cancellation_ids: '' })
      pass(payment)
    }
  },
)

test.each(sideNames)('settled debts follow a correction of the paid amount (%s)', (name) => {
  const { addDebt, settle, openAmounts, ask, side, bill, cash, approve, book } = open(name)
  const [save, , , remove, audit, billId] = side.bill
  const [first, second] = [addDebt(500), addDebt(400)] as [number, number]
  const id = settle(500, { [first]: 400, [second]: 100 })
  const correct = (money: number, more: object = {}) => {
    ask(save, { [billId]: id, money, ...more })
    return [...openAmounts(first, second), cash()]
  }
  // The whole payment was for these debts. What no debt takes is other income.
  expect(correct(800)).toEqual([0, 100, 800])
  expect(correct(950)).toEqual([0, 0, 950])
  // Without the money, a debt is open again, until a typing error is corrected.
  expect(correct(90)).toEqual([410, 400, 90])
  expect(ask(side.bill[1], { [billId]: id })[side.bill[2]].cancellation_list).toHaveLength(1)
  expect(correct(900)).toEqual([0, 0, 900])
  expect(correct(450)).toEqual([50, 400, 450])
  ask(remove, { [billId]: id })
  expect(correct(300)).toEqual([200, 400, 300])

  // A payment that awaits approval can be corrected, too.
  const setting = approve(side.approval)
  const waiting = settle(50, { [second]: 50 })
  ask(save, { [billId]: waiting, money: 350 })
  ask(audit, { [billId]: waiting, auditType: 1 })
  expect(openAmounts(second)).toEqual([50])
  book.remove(auditSetting, setting)

  // A payment that wasn't only for debts settles no more than before.
  const other = ask(save, { ...bill, money: 100 }).id
  ask(side.settleBy[0], { [side.settleBy[1]]: other, cancellation_ids: first, cancellation_amount: 70 })
  ask(save, { [billId]: other, money: 120 })
  expect(openAmounts(first)).toEqual([130])
})

test.each(sideNames)(
  'a payment whose debt others have paid meanwhile can be separated from the debt, and then approved (%s)',
  (name) => {
    const { addDebt, settle, openAmounts, ask, side, bill, cash, approve } = open(name)
    const [save, , , , audit, billId] = side.bill
    approve(side.approval)
    const debt = addDebt(300)
    const related = { ...bill, money: 300, relation_id: debt, relation_type: 1 }
    const [first, second] = [settle(300, { [debt]: 300 }), settle(300, { [debt]: 300 })]
    const third = ask(save, related).id
    const pass = (id: number) => ask(audit, { [billId]: id, auditType: 1 })
    pass(first)
    for (const id of [second, third]) {
      expect(() => pass(id)).toThrow('余额')
      expect(() => ask(save, { [billId]: id, detail: '更正' })).toThrow('余额')
      ask(save, { [billId]: id, cancellation_ids: '' })
      pass(id)
    }
    expect([...openAmounts(debt), cash()]).toEqual([0, 900])
  },
)

test.each(sideNames)(
  'a payment made from the debt of the wrong counterparty settles those of the right one after its correction (%s)',
  (name) => {
    const { addDebt, openAmounts, ask, side, bill, other } = open(name)
    const [save, , , , , billId] = side.bill
    const [wrong, right] = [addDebt(777), addDebt(777, { payee_id: other })]
    const { id } = ask(save, { ...bill, money: 777, relation_id: wrong, relation_type: 1 })
    ask(save, { [billId]: id, payee_id: other, is_receivablepayable_offset: 1 })
    expect(openAmounts(wrong, right)).toEqual([777, 0])
  },
)

test.each(sideNames)(
  "if the company allows it, payments can exceed a debt, but write-offs and offsets can't (%s)",
  (name) => {
    const {
      setUp,
      addDebt,
      settle,
      openAmounts,
      ask,
      side,
      bill,
      settledFields,
      party,
      other,
      debtCategoryId,
    } = open(name)
    const [first, second] = [addDebt(100), addDebt(50)] as [number, number]
    const from = { ...bill, relation_id: second, relation_type: 1 }
    const pay = () => [settle(120, { [first]: 120 }), ask(side.bill[0], { ...from, money: 70 }).id]
    expect(pay).toThrow('余额为100.00,不能核销120.00')
    setUp({ receivable_payable_balance_minus: 1 })
    const bills = pay()
    expect(openAmounts(first, second)).toEqual([-20, -20])
    const more = { payee_id: party, date: '2026-03-12', bad_type: side.code }
    expect(() => settle(1, { [first]: 1 })).toThrow('余额为0.00,不能核销1.00')
    expect(() => ask('SaveAccountBad', { ...more, amount: 1, ...settledFields({ [first]: 1 }) })).toThrow(
      '不能核销1.00',
    )
    // The overpaid amount is a credit.
    const third = addDebt(30)
    const credit = { data_id: first, cancellation_type: side.code }
    ask('MinusHGCancellation', { ...credit, ...settledFields({ [third]: 20 }) })
    expect(openAmounts(first, third)).toEqual([0, 10])
    const [info, record] = side.info
    expect(ask(info, { [side.id]: first })[record].action_list).toMatchObject({ hg_minus_revoke: '1' })
    ask('MinusHGRevoke', credit)
    for (const id of bills) ask(side.bill[3], { [side.bill[5]]: id })
    expect(openAmounts(first, second, third)).toEqual([100, 50, 30])
    // What exceeds all open debts goes to the last one, but only if the bill has the category for payments of debts.
    const debts = [addDebt(40, { payee_id: other }), addDebt(60, { payee_id: other })]
    const payAll = { ...bill, payee_id: other, money: 120, is_receivablepayable_offset: 1 }
    const otherBill = ask(side.bill[0], payAll).id
    expect(openAmounts(...debts)).toEqual([0, 0])
    ask(side.bill[3], { [side.bill[5]]: otherBill })
    ask(side.bill[0], { ...payAll, category_id: debtCategoryId })
    expect(openAmounts(...debts)).toEqual([0, -20])
  },
)

test.each(sideNames)('an overpaid debt stays overpaid after the company forbids it (%s)', (name) => {
  const { setUp, addDebt, settle, openAmounts, ask, side, bill, approve, other, debtCategoryId } = open(name)
  const [save, , , remove, audit, billId] = side.bill
  const [first, second, third] = [addDebt(100), addDebt(50), addDebt(10)] as [number, number, number]
  setUp({ receivable_payable_balance_minus: 1 })
  const fourth = addDebt(60)
  ask(remove, { [billId]: settle(70, { [fourth]: 70 }) })
  const before = settle(40, { [first]: 40 })
  const settledFields = settle(120, { [first]: 120 })
  const createdBill = ask(save, { ...bill, relation_id: second, relation_type: 1, money: 70 }).id
  const overpaid = addDebt(80, { payee_id: other })
  const automaticBill = ask(save, {
    ...bill,
    payee_id: other,
    category_id: debtCategoryId,
    money: 100,
    is_receivablepayable_offset: 1,
  }).id
  const all = [before, settledFields, createdBill, automaticBill]
  for (const id of all) ask(save, { [billId]: id, detail: '补记' })
  setUp({ receivable_payable_balance_minus: 0 })
  for (const id of all) ask(save, { [billId]: id, detail: '又补记' })
  expect(() => settle(11, { [third]: 11 })).toThrow('余额为10.00,不能核销11.00')
  expect(() => ask(save, { [billId]: createdBill, money: 71 })).toThrow('金额不能大于')
  // The amount of the bill can be increased to settle more.
  ask(save, { [billId]: settledFields, money: 130 })
  const [action, of] = side.settleBy
  ask(action, { [of]: settledFields, cancellation_ids: third, cancellation_amount: 10 })
  expect(openAmounts(first, second, third)).toEqual([-60, -20, 0])

  const exact = settle(60, { [fourth]: 60 })
  approve(side.approval)
  const pass = (id: number) => ask(audit, { [billId]: id, auditType: 1 })
  const corrected = [createdBill, settledFields, automaticBill]
  for (const id of [...corrected, exact]) ask(save, { [billId]: id, detail: '更正' })
  const newer = addDebt(15, { payee_id: other })
  corrected.forEach(pass)
  expect(openAmounts(first, second, overpaid, newer)).toEqual([-60, -20, -20, 15])
  // The corrected bill stays in effect while it awaits approval, so its debt can't be paid twice.
  expect(() => settle(50, { [fourth]: 50 })).toThrow('余额为0.00')
  pass(exact)
  expect(openAmounts(fourth)).toEqual([0])
})

test.each(sideNames)(
  'a write-off changes no account, and reopens the debts when it is deleted (%s)',
  (name) => {
    const { addDebt, ask, side, settledFields, openAmounts, cash, party, settle } = open(name)
    const [first, second] = [addDebt(50), addDebt(80)] as [number, number]
    const write = (amount: number, amounts: Record<number, number>) =>
      ask('SaveAccountBad', {
        bad_type: side.code,
        date: '2026-03-12',
        payee_id: party,
        amount,
        remark: '已停业',
        ...settledFields(amounts),
      }).id
    const badId = write(60, { [first]: 50, [second]: 10 })
    expect([openAmounts(first, second), cash()]).toEqual([[0, 70], 0])
    expect(() => write(70.01, { [second]: 70.01 })).toThrow('余额为70.00,不能核销70.01')
    const { AccountBadInfo } = ask('GetAccountBadInfo', { badId })
    expect(AccountBadInfo).toMatchObject({
      amount: '60.00',
      remark: '已停业',
      action_list: { delete: '1' },
      [`${name}_list`]: [
        { id: first, cancellation_amount: '50.00', amount: '50.00', amount_balance: '0.00' },
        { id: second, cancellation_amount: '10.00', amount: '80.00', amount_balance: '70.00' },
      ],
    })
    const [action, record] = side.info
    const { bad_list } = ask(action, { [side.id]: first })[record]
    expect(bad_list).toMatchObject([{ id: badId, amount: '50.00' }])
    settle(70, { [second]: 70 })
    ask('DeleteAccountBad', { badId })
    expect(openAmounts(first, second)).toEqual([50, 10])
    expect(() => ask('GetAccountBadInfo', { badId })).toThrow('不存在')
  },
)

test('a payment with the category 偿还应付款 pays debts, also from forms without a switch for that', () => {
  const { db, book, ask, addUser, addDebt, openAmounts, bill, party, setUp } = open('payable')
  book.patch(counterparty, party, { status: counterpartyStatuses.active })
  const category_id = book.first(category, { category_name: '偿还应付款' })!.id
  const payment = { ...bill, category_id, money: 100, amount: 100, date: '2026-03-10' }
  const fromEntryForm = { ...payment, is_duplicate_bill_judgment: 0 }
  for (const add_type of ['pre_pay', 'lend']) ask('SavePrePayable', { ...payment, add_type, amount: 300 })
  const relation_id = book.save(reimbursement, { ...payment, employee_id: book.first(employee)!.id }).id
  const [start_time, end_time] = ['2026-03-16', '2026-03-17']
  const rule = { timing_type: 2, rule_mode: 1, frequency: 9, start_time, end_time }
  ask('SaveTiming', { ...payment, ...rule, submit_type: 2, timing_data: [] })
  const cashier = addUser(rightsFor(['expenditure_list'], ['add']))
  const payments: [source: string, pay: () => unknown][] = [
    ['an advance', () => ask('SaveExpenditure', { ...fromEntryForm, paytype_id: -2 })],
    ['a loan', () => ask('SavePrePayable', { ...payment, add_type: 'receive_loan_consume' })],
    ['an expense claim', () => ask('SaveExpenditure', { ...fromEntryForm, relation_type: 2, relation_id })],
    ['a user who may not see debts', () => cashier.ask('FinanceService.SaveExpenditure', fromEntryForm)],
    [
      'a schedule',
      () => runDailyJobs({ db, today: start_time, now: `${start_time} 08:00:00`, log: () => {} }),
    ],
  ]
  for (const [source, pay] of payments) {
    const debt = addDebt(100)
    pay()
    expect(openAmounts(debt), source).toEqual([0])
  }
  const debt = addDebt(100)
  ask('SaveExpenditure', { ...fromEntryForm, cancellation_ids: '' })
  expect(openAmounts(debt), 'the switch is off').toEqual([100])
  // The supplier would lose the rest of the advance, also if payments may exceed the debts.
  setUp({ receivable_payable_balance_minus: 1 })
  const tooMuch = { ...fromEntryForm, paytype_id: -2, money: 150 }
  expect(() => ask('SaveExpenditure', tooMuch)).toThrow('金额不能大于所核销应付款的余额100.00')
  const expenditureId = ask('SaveExpenditure', { ...fromEntryForm, money: 150 }).id
  const payFromAdvance = () => ask('SaveExpenditure', { expenditureId, paytype_id: -2 })
  expect(payFromAdvance).toThrow('金额不能大于所核销应付款的余额100.00')
})

test('the written-off part of a bill is listed as a write-off', () => {
  const { addDebt, ask, bill } = open()
  const item = addDebt(100)
  const from = { ...bill, relation_id: item, relation_type: 1 }
  const { id } = ask('SaveIncome', { ...from, money: 100, bad_amount: 30, detail: '抹零' })
  expect(ask('GetAccountBadInfo', { badId: id }).AccountBadInfo).toMatchObject({
    amount: '30.00',
    remark: '抹零',
    action_list: { delete: '0' },
    receivable_list: [{ id: item, cancellation_amount: '30.00' }],
  })
})

test.each(sideNames)(
  'a credit is offset against selected debts, and the offset can be revoked (%s)',
  (name) => {
    const { addDebt, ask, side, settledFields, openAmounts, list, book, party } = open(name)
    const shop = { payee_project_id: book.save(subUnit, { payee_id: party, project_name: '东店' }).id }
    const [first, second] = [addDebt(50), addDebt(80, shop)] as [number, number]
    const credit = addDebt(-60, shop)
    expect(list()).toHaveLength(3)
    const request = { data_id: credit, cancellation_type: side.code }
    // The page says that the oldest debt comes first.
    const offered = ask('GetMinusHGCancellation', request).cancellation_list as Reply[]
    expect(offered.map(({ id }) => id)).toEqual([first, second])
    const offset = (amounts: Record<number, number>) =>
      ask('MinusHGCancellation', { ...request, ...settledFields(amounts) })
    expect(() => offset({ [first]: 50, [second]: 10.01 })).toThrow('不能大于可对冲总额60.00')
    expect(() => offset({ [first]: 50.01 })).toThrow('余额为50.00')
    offset({ [first]: 0, [second]: 40 })
    offset({ [first]: 20 })
    expect(openAmounts(first, second, credit)).toEqual([30, 40, 0])
    const [info, record] = side.info
    const details = ask(info, { [side.id]: credit })[record]
    expect(details[`hg_${name}_list`]).toMatchObject([
      { id: first, hg_amount: '20.00' },
      { id: second, hg_amount: '40.00' },
    ])
    expect(details.action_list).toMatchObject({ hg_minus: '0', hg_minus_revoke: '1', delete: '0' })
    ask('MinusHGRevoke', request)
    expect(openAmounts(first, second, credit)).toEqual([50, 80, -60])
  },
)

test('a revoked offset doesn’t keep its counterparty from being deleted', () => {
  const { addDebt, ask, book, settledFields } = open()
  const payee_id = book.save(counterparty, { customer_name: '拾光' }).id
  const [debt, credit] = [addDebt(50, { payee_id }), addDebt(-50, { payee_id })] as [number, number]
  const request = { data_id: credit, cancellation_type: 1 }
  ask('MinusHGCancellation', { ...request, ...settledFields({ [debt]: 50 }) })
  ask('MinusHGRevoke', request)
  for (const receivableId of [debt, credit]) ask('DeleteReceivable', { receivableId })
  book.remove(counterparty, payee_id)
  expect(book.find(counterparty, payee_id)).toBeUndefined()
})

test('advances settle debts without changing an account', () => {
  const { addDebt, ask, addUser, openAmounts, cash, bill, settledFields, party, findCategoryId, book } =
    open()
  const give = (action: string, add_type: string) =>
    ask(action, { ...bill, add_type, amount: 100, date: '2026-03-05' })
  give('SavePreReceivable', 'pre_receive')
  give('SavePrePayable', 'pre_pay')
  const settledBill = () =>
    (['prereceivable', 'prepayable'] as const).map((ledger) => balance(book, ledger, { party }).amount)
  const [first, second] = [addDebt(50), addDebt(80)] as [number, number]
  const debt = addDebt(30, {}, 'payable')
  const fields = { date: '2026-03-12', payee_id: party }
  const hg = (op_type?: string) => ask('GetPayeeHGAmount', { op_type, payee_id: party }).amount
  expect([hg('prereceivable_hg_receivable'), hg('prepayable_hg_payable'), hg()]).toEqual([
    '100.00',
    '30.00',
    '100.00',
  ])
  // A user who may enter the offset sees the maximum, even without the right to see the lists.
  const clerk = addUser(rightsFor(['prereceivable_list', 'prepayable_list'], ['add']))
  expect(clerk.ask('FinanceService.GetPayeeHGAmount', { payee_id: party }).amount).toBe('100.00')
  const offered = (add_type: string) =>
    clerk.ask('FinanceService.GetCustomerList', { add_type, status: 2 }).CustomerList[0]
  expect(offered('prereceivable_hg_prepayable')).toMatchObject({ id: party, balance: '100.00' })
  expect(offered('pre_receive').balance).toBe('')

  const received = { ...fields, category_id: findCategoryId('incometype') }
  const offset = (amount: number, amounts: Record<number, number>) =>
    ask('PreReceivable_HG_Receivable', { ...received, amount, ...settledFields(amounts) }).id
  expect(() => offset(110, { [first]: 50, [second]: 60 })).toThrow('余额100.00')
  const id = offset(70, { [first]: 50, [second]: 20 })
  ask('PrePayable_HG_Payable', {
    ...fields,
    category_id: findCategoryId('expendituretype'),
    amount: 30,
    ...settledFields({ [debt]: 30 }),
  })
  expect([openAmounts(first, second), balance(book, 'payable', { item: debt }).amount]).toEqual([[0, 60], 0])
  expect([settledBill(), cash()]).toEqual([[30, 70], 0])
  ask('PreReceivable_HG_PrePayable', { ...fields, amount: 25 })
  expect([settledBill(), cash()]).toEqual([[5, 45], 0])
  expect(() => ask('PreReceivable_HG_PrePayable', { ...fields, amount: 5.01 })).toThrow('余额不足')
  expect(() => ask('PreReceivable_HG_PrePayable', { ...fields, amount: -50 })).toThrow('输入金额不能为0')
  // After a correction, the advance still pays no more than the debts take.
  give('SavePreReceivable', 'pre_receive')
  ask('SaveIncome', { incomeId: id, money: 125 })
  expect([openAmounts(first, second), settledBill()]).toEqual([
    [0, 5],
    [50, 45],
  ])
  expect(() => ask('SaveIncome', { incomeId: id, money: 131 })).toThrow('所核销应收款的余额130.00')
  ask('DeleteIncome', { incomeId: id })
  expect([openAmounts(first, second), settledBill()]).toEqual([
    [50, 80],
    [175, 45],
  ])
})

test('offsetting receivables against payables creates two bills that are approved and deleted together', () => {
  const { addDebt, ask, openAmounts, cash, settledFields, party, findCategoryId, paytype_id, book } = open()
  const [first, second] = [addDebt(50), addDebt(80)] as [number, number]
  const debt = addDebt(100, {}, 'payable')
  const owed = () => [...openAmounts(first, second), balance(book, 'payable', { item: debt }).amount]
  const two = settledFields({ [debt]: 70 })
  const fields = {
    date: '2026-03-12',
    payee_id: party,
    amount: 70,
    paytype_id,
    income_category_id: findCategoryId('incometype'),
    expenditure_category_id: findCategoryId('expendituretype'),
    ...settledFields({ [first]: 50, [second]: 20 }),
    cancellation_ids2: two.cancellation_ids,
    cancellation_amount2: two.cancellation_amount,
  }
  expect(() => ask('Receivable_HG_Payable', { ...fields, cancellation_amount2: 69 })).toThrow('金额不相等')
  const { id: incomeId } = ask('Receivable_HG_Payable', fields)
  expect([owed(), cash()]).toEqual([[0, 60, 30], 0])
  const { IncomeInfo } = ask('GetIncomeInfo', { incomeId })
  const expenditureId = IncomeInfo.expenditure_id
  expect(ask('GetExpenditureInfo', { expenditureId }).ExpenditureInfo).toMatchObject({
    income_id: incomeId,
    money: '70.00',
    action_list: { delete: '0', edit: '0' },
  })
  expect(ask('GetPayableInfo', { payableId: debt }).PayableInfo).toMatchObject({
    expenditure_list: [{ id: expenditureId, amount: '70.00' }],
    hg_receivable_list: [
      { id: first, hg_amount: '50.00' },
      { id: second, hg_amount: '20.00' },
    ],
  })
  expect(() => ask('DeleteExpenditure', { expenditureId })).toThrow('请在关联单据中删除')
  expect(() => ask('SaveIncome', { incomeId, money: 90 })).toThrow('不能修改金额')
  expect(() => ask('SaveIncome', { incomeId, cancellation_ids: '' })).toThrow('不能取消核销')
  const other = book.all(account).find(({ id }) => id !== paytype_id)!.id
  const inOther = () => balance(book, 'account', { item: other }).amount
  const before = inOther()
  ask('SaveIncome', { incomeId, paytype_id: other, income_date: '2026-03-13' })
  expect(inOther()).toBe(before)
  const { paytype_name } = book.get(account, other)
  expect(ask('GetExpenditureInfo', { expenditureId }).ExpenditureInfo).toMatchObject({ paytype_name })
  expect(cash()).toBe(0)
  ask('DeleteIncome', { incomeId })
  expect([owed(), cash()]).toEqual([[50, 80, 100], 0])
})

test('an offset needs approval if only its second record has approvers, also those of its project', () => {
  const {
    addDebt,
    ask,
    openAmounts,
    cash,
    bill,
    settledFields,
    party,
    findCategoryId,
    paytype_id,
    book,
    approve,
  } = open()
  const settledBill = (ledger: string) => balance(book, ledger, { party }).amount
  for (const [action, add_type] of [
    ['SavePreReceivable', 'pre_receive'],
    ['SavePrePayable', 'pre_pay'],
  ] as const)
    ask(action, { ...bill, add_type, amount: 100, date: '2026-03-05' })
  const [claim, debt] = [addDebt(50), addDebt(50, {}, 'payable')]
  const { audit_user_list: user_list } = book.get(auditSetting, approve(81))
  const project_id = book.save(project, { project_name: '展会' }).id
  book.save(auditSetting, {
    workflow_type: 2,
    audit_mode: auditModes.separate,
    audit_type: auditScopes.project,
    project_audit_user_list: [{ item_id: project_id, user_list }],
  })

  const fields = { date: '2026-03-12', payee_id: party, amount: 50, project_id }
  const advances = ask('PreReceivable_HG_PrePayable', fields).id
  const two = settledFields({ [debt]: 50 })
  const bills = ask('Receivable_HG_Payable', {
    ...fields,
    paytype_id,
    income_category_id: findCategoryId('incometype'),
    expenditure_category_id: findCategoryId('expendituretype'),
    ...settledFields({ [claim]: 50 }),
    cancellation_ids2: two.cancellation_ids,
    cancellation_amount2: two.cancellation_amount,
  }).id
  const all = () => [
    settledBill('prereceivable'),
    settledBill('prepayable'),
    ...openAmounts(claim),
    settledBill('payable'),
    cash(),
  ]
  expect(all()).toEqual([100, 100, 50, 50, 0])
  ask('AuditPrePayable', { prepayableId: advances, auditType: 1 })
  ask('AuditExpenditure', { expenditureId: bills, auditType: 1 })
  expect(all()).toEqual([50, 50, 0, 0, 0])
  const { income_id } = ask('GetExpenditureInfo', { expenditureId: bills }).ExpenditureInfo
  expect(ask('GetIncomeInfo', { incomeId: income_id }).IncomeInfo.expenditure_id).toBe(bills)
})

test('settling debts needs the right to add them, and limits the handling charge to the amount', () => {
  const { addUser, party, addDebt, bill, settledFields } = open()
  const { ask } = addUser(rightsFor(['receivable_list'], ['show', 'view', 'add']))
  const receipt = {
    ...bill,
    money: 30,
    ...settledFields({ [addDebt(30)]: 30 }),
    is_duplicate_bill_judgment: 0,
  }
  const receive = (charge_amount: number) => ask('FinanceService.ReceiveDebt', { ...receipt, charge_amount })
  expect(() => receive(31)).toThrow('输入金额不能小于手续费')
  receive(1)
  const cancel = (cancellation_type: number) =>
    ask('FinanceService.GetCancellation', { cancellation_type, payee_id: party })
  expect(cancel(1).cancellation_list).toEqual([])
  expect(() => cancel(2)).toThrow('暂无该权限')
  for (const action of ['PayDebt', 'Receivable_HG_Payable'])
    expect(() => ask(`FinanceService.${action}`)).toThrow('暂无该权限')
  expect(() => ask('FinanceService.SaveAccountBad', { bad_type: 2 })).toThrow('暂无该权限')
})

test.each(sideNames)(
  "users who see only some projects can't settle other debts or see them in a bill (%s)",
  (name) => {
    const { ask, addUser, book, company, side, addDebt, bill, settledFields, openAmounts, setUp } = open(name)
    const project_id = book.first(project)!.id
    const [hidden, seen] = [addDebt(50), addDebt(50, { project_id })] as [number, number]
    const modules = ['receivable_list', 'payable_list', 'income_list', 'expenditure_list'] as const
    const clerk = addUser(rightsFor(modules, ['add', 'view', 'edit']))
    const scope = { classes: {}, is_restrict_project_data: 1, is_restrict_department_data: 0 }
    company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
    const askAsClerk: typeof ask = (action, fields) => clerk.ask(`FinanceService.${action}`, fields)

    const [save, info, record, , , billId] = side.bill
    const { id } = askAsClerk(save, { ...bill, project_id, money: 30 })
    const settle = (by: typeof ask, debt: number) =>
      by(side.settleBy[0], { [side.settleBy[1]]: id, ...settledFields({ [debt]: 10 }) })
    expect(() => settle(askAsClerk, hidden)).toThrow('数据不存在或已被删除')
    const otherwise = { cancellation_ids: `0x${hidden.toString(16)}`, cancellation_amount: 10 }
    const receipt = { ...bill, project_id, money: 10, ...otherwise }
    expect(() => askAsClerk(side.settle, receipt)).toThrow('不是有效的编号')
    settle(askAsClerk, seen)
    settle(ask, hidden)
    expect(openAmounts(hidden, seen)).toEqual([40, 40])
    expect(askAsClerk(info, { [billId]: id })[record].cancellation_list).toMatchObject([{ id: seen }])

    // A payment first settles the debts that its user can see, although another one is older.
    const payOff = { ...bill, project_id, money: 40, is_receivablepayable_offset: 1 }
    setUp({ income_expenditure_offset_receivable_payable: 0 })
    askAsClerk(save, payOff)
    expect(openAmounts(hidden, seen)).toEqual([40, 40])
    setUp({ income_expenditure_offset_receivable_payable: 1 })
    askAsClerk(save, payOff)
    expect(openAmounts(hidden, seen)).toEqual([40, 0])

    // Too much was typed in, so the older debt got the rest. The correction takes it back.
    const next = addDebt(30, { project_id })
    const typo = askAsClerk(save, payOff)
    expect(openAmounts(hidden, next)).toEqual([30, 0])
    askAsClerk(save, { ...bill, [billId]: typo.id, project_id, money: 30 })
    expect(openAmounts(hidden, next)).toEqual([40, 0])
  },
)
