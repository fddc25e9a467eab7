import { beforeEach, expect, test } from 'vitest'
import type { Actions, Context } from '../../actions'
import { FinanceService } from './billEntry'
import {
  Book,
  accountBook,
  approveOrReject,
  auditSetting,
  balance,
  int,
  company as companies,
  defineKind,
  money,
  openDatabase,
  text,
} from '../../core'
import { account, chargeRule } from '../../records/basics/accounts'
import { type Category, category } from '../../records/basics/categories'
import { advance } from '../../records/money/advances'
import { expenditure, income } from '../../records/money/bills'
import { payable } from '../../records/money/debts'
import { counterparty } from '../../records/basics/counterparties'
import { toFormFields } from '../../sampleData'
import { createCompany } from '../session/newCompany'
import { reimbursement } from '../../records/money/claims'
import { employee } from '../../records/basics/staff'
import { pettyCashUse } from '../../records/money/loans'

/** What other rooms bring into the books: a debt, an advance, an employee's petty cash. */
const opening = defineKind(
  'test.opening',
  { ledger: text, item: int, party: int, amount: money },
  { effects: ({ id, ledger, item, party, amount }) => [{ ledger, item: item || id, party, amount }] },
)
/** Somebody who holds petty cash, and claims of hers. */
let holder = 0
const claim = (money: number) => ({
  relation_type: 2,
  relation_id: book.save(reimbursement, { employee_id: holder, money, date: '2026-03-01' }).id,
})

let book: Book
let company: Book
let [cash, bank, party, other] = [0, 0, 0, 0]

const actions: Actions = FinanceService
/** Asks as the app does: in texts, and whole or not at all. */
function ask(action: string, fields: object): any {
  const settings = new Book(book.db, 0, company.actor).get(companies, company.id)
  const { user } = book.actor
  const rights = { hasRight: () => true, requireRight: () => {} }
  const context = { db: book.db, book, company, settings, user, ...rights } as unknown as Context
  const run = () => actions[action]!(toFormFields(fields), context)
  return book.db.transaction(run)()
}
// An entry form says whether it wants to be told of similar bills; the small editors don't.
const form = { is_duplicate_bill_judgment: 0 }
const receive = (fields: object): number =>
  ask('SaveIncome', { income_date: '2026-03-01', ...form, ...fields }).id
const pay = (fields: object): number =>
  ask('SaveExpenditure', { expenditure_date: '2026-03-01', ...form, ...fields }).id
const open = (ledger: string, amount: number, more: object = {}) =>
  book.save(opening, { ledger, party, amount, ...more }).id

const left = (ledger: string, purse = {}) => balance(book, ledger, purse).amount
const accounts = () => [cash, bank].map((item) => left('account', { item }))

beforeEach(() => {
  const db = openDatabase()
  const now = '2026-03-01 09:00:00'
  const person = createCompany(db, { company_name: '青禾', user_name: '1', password: '' }, now)
  company = person.company
  book = new Book(db, person.user.book_id, company.actor)
  cash = book.first(account)!.id
  bank = book.save(account, { paytype_name: '工商银行' }).id
  const named = (customer_name: string) => book.save(counterparty, { customer_name }).id
  ;[party, other] = [named('晨光文具店'), named('海棠花艺')]
  holder = book.save(employee, { real_name: '周禾' }).id
})

test('the accounts follow a bill through its changes', () => {
  const rule = book.save(chargeRule, { charge_name: '刷卡' }).id
  const incomeId = receive({ money: 1000, paytype_id: cash, charge_id: rule, charge_amount: 6 })
  expect(accounts()).toEqual([994, 0])
  // A small editor leaves the charge alone; a form without one has it switched off.
  ask('SaveIncome', { incomeId, money: 800, paytype_id: bank })
  expect(accounts()).toEqual([0, 794])
  receive({ incomeId, money: '800.5', paytype_id: bank })
  expect(accounts()).toEqual([0, 800.5])
  expect(book.get(income, incomeId)).toMatchObject({ charge_id: 0, charge_amount: 0 })
  // Nor does it ask for what the book wants of every bill by now, and what this one never had.
  company.patch(accountBook, book.id, { is_payee_required: 1 })
  ask('SaveIncome', { incomeId, detail: '补记' })
  for (const again of [{}, { incomeId, payee_id: 0 }])
    expect(() => receive({ money: 5, paytype_id: cash, ...again })).toThrow('来往单位不能为空')
  ask('DeleteIncome', { incomeId })
  expect(accounts()).toEqual([0, 0])
})

test('another category takes the second level of the former one away', () => {
  const [travel, office] = ['差旅费', '办公费'].map((category_name) =>
    book.first(category, { category_type: 'expendituretype', category_name })!,
  ) as [Category, Category]
  const below = { category_type: 'expendituretype', parent_id: travel.branch_id, category_name: '交通' }
  const { id: category_id2 } = book.save(category, below)
  const filed = { category_id: travel.id, category_id2 }
  const expenditureId = pay({ money: 5, paytype_id: cash, ...filed })
  const second = () => book.get(expenditure, expenditureId).category_id2
  ask('SaveExpenditure', { expenditureId, category_id: travel.id, detail: '打车' })
  expect(second()).toBe(category_id2)
  ask('SaveExpenditure', { expenditureId, category_id: office.id })
  expect(second()).toBe(0)
})

test('a bill over several accounts is its parts, and stays so', () => {
  const part = (paytype_id: number, money: number, charge_amount = 0) => ({
    paytype_id,
    money,
    charge_amount,
    category_id: book.first(category, { category_type: 'incometype' })!.id,
  })
  const paytype_list = [part(cash, 100.1), part(bank, 50.05, 0.3)]
  const whole = { money: 150.15, category_id: 0, category_name: '多类别' }
  const incomeId = receive({ ...whole, paytype_list })
  expect(accounts()).toEqual([100.1, 49.75])
  expect(book.get(income, incomeId)).toMatchObject({ money: 150.15, charge_amount: 0.3 })

  receive({ incomeId, ...whole, paytype_id: 0, detail: '周末' })
  expect(accounts()).toEqual([100.1, 49.75])
  expect(() => receive({ incomeId, money: 200 })).toThrow('多账户账单不能修改金额')
  expect(() => receive({ money: 150, paytype_list })).toThrow('不一致')
  const single = receive({ money: 5, paytype_id: cash })
  expect(() => receive({ incomeId: single, ...whole, paytype_list })).toThrow('不能多笔账单更新')

  for (const id of [incomeId, single]) ask('DeleteIncome', { incomeId: id })
  expect(accounts()).toEqual([0, 0])
})

test('an offset settles the oldest debts first, and lets go of them with the bill', () => {
  const debts = [open('receivable', 60), open('receivable', 500), open('receivable', 70, { party: other })]
  const owed = () => debts.map((item) => left('receivable', { item }))
  const offset = { paytype_id: cash, payee_id: party, is_receivablepayable_offset: 1 }
  const incomeId = receive({ money: 200, ...offset })
  expect(owed()).toEqual([0, 360, 70])
  // The form does not repeat what the bill settles.
  receive({ incomeId, money: 80, paytype_id: cash, payee_id: party })
  expect(owed()).toEqual([0, 480, 70])
  receive({ incomeId, money: 80, paytype_id: cash, payee_id: other })
  expect(owed()).toEqual([60, 500, 70])
  receive({ incomeId, money: 80, ...offset, payee_id: other })
  expect(owed()).toEqual([60, 500, 0])
  ask('DeleteIncome', { incomeId })
  expect(owed()).toEqual([60, 500, 70])
  expect(accounts()).toEqual([0, 0])
  // The newest come first where the company wants it so.
  const newestFirst = { receivable_payable_cancellation_sort_type: 2 }
  new Book(book.db, 0, company.actor).patch(companies, company.id, newestFirst)
  receive({ money: 80, ...offset })
  expect(owed()).toEqual([60, 420, 70])
})

test('a bill made from a debt settles that one, and writes off what nobody pays', () => {
  const item = book.save(payable, { payee_id: party, amount: 300, date: '2026-03-01' }).id
  const from = { relation_type: 1, relation_id: item, paytype_id: bank, payee_id: party }
  const expenditureId = pay({ money: 100, bad_amount: 80, ...from })
  expect([accounts(), left('payable', { item })]).toEqual([[0, -20], 200])
  // Changed later it is still linked, though the form does not say so.
  pay({ expenditureId, money: 20, paytype_id: cash, payee_id: party })
  expect([accounts(), left('payable', { item })]).toEqual([[-20, 0], 200])
  expect(() => pay({ money: 200.01, ...from })).toThrow('金额不能大于应付款余额200.00')
  // What others pay of it since takes nothing from this one, and leaves it that much less to grow.
  const rest = pay({ money: 150, ...from })
  ask('SaveExpenditure', { expenditureId, detail: '补记' })
  expect(left('payable', { item })).toBe(50)
  expect(() => ask('SaveExpenditure', { expenditureId, money: 70.01 })).toThrow('金额不能大于应付款余额')
  ask('DeleteExpenditure', { expenditureId: rest })
  expect(() => pay({ money: 50, bad_amount: 80, ...from })).toThrow('坏账金额不能大于实收金额')
  // Money back would raise the debt, and a later payment of it outlive that.
  for (const wrong of [{ money: -50 }, { money: 210, bad_amount: -10 }])
    expect(() => pay({ ...wrong, ...from })).toThrow('金额的正负须与应付款余额200.00一致')
  ask('DeleteExpenditure', { expenditureId })
  expect([accounts(), left('payable', { item })]).toEqual([[0, 0], 300])
})

test("a counterparty's advance pays in an account's place, as far as it goes", () => {
  open('prereceivable', 100, { item: advance.goods })
  open('prereceivable', 900, { item: advance.deposit })
  const fromAdvance = { paytype_id: -1, payee_id: party }
  const incomeId = receive({ money: 70, charge_amount: 2, ...fromAdvance })
  expect([accounts(), left('prereceivable', { item: advance.goods })]).toEqual([[0, 0], 30])
  // No account loses a charge, and the form can send back what it was told.
  expect(book.get(income, incomeId)).toMatchObject({ paytype_name: '预收账户', charge_amount: 0 })
  expect(() => receive({ money: 31, ...fromAdvance })).toThrow('金额不能大于预收货款余额30.00')
  receive({ incomeId, money: 100, ...fromAdvance })
  expect(left('prereceivable', { item: advance.goods })).toBe(0)
  receive({ incomeId, money: 100, paytype_id: cash, payee_id: party })
  expect([accounts(), left('prereceivable', { item: advance.goods })]).toEqual([[100, 0], 100])
})

test('petty cash pays as much of a claim as its employee holds, and a claim is paid once', () => {
  open('petty_cash', 120, { party: holder })
  const held = () => left('petty_cash', { party: holder })
  /** What the employee's records say of it. */
  const used = () => book.all(pettyCashUse).map(({ money }) => money)
  const large = claim(300)
  const expenditureId = pay({ money: 300, paytype_id: bank, is_petty_cash_offset: 1, ...large })
  expect([accounts(), held(), used()]).toEqual([[0, -180], 0, [120]])
  expect(() => pay({ money: 300, paytype_id: bank, is_petty_cash_offset: 2, ...large })).toThrow('已转为支出')

  pay({ expenditureId, money: 100, paytype_id: -3, is_petty_cash_offset: 1, charge_amount: 3 })
  expect(book.get(expenditure, expenditureId)).toMatchObject({ paytype_name: '备用金账户', charge_amount: 0 })
  expect([accounts(), held(), used()]).toEqual([[0, 0], 20, [100]])
  expect(() => pay({ money: 21, paytype_id: -3, is_petty_cash_offset: 1, ...claim(21) })).toThrow(
    '金额不能大于备用金余额20.00',
  )
  pay({ expenditureId, money: 100, paytype_id: cash, is_petty_cash_offset: 2 })
  expect([accounts(), held(), used()]).toEqual([[-100, 0], 120, []])
  // The rest of the claim is paid by another bill, and then there is no more of it.
  expect(() => pay({ money: 200.01, paytype_id: bank, ...large })).toThrow('待报销金额200.00')
  const rest = pay({ money: 200, paytype_id: bank, is_petty_cash_offset: 2, ...large })
  expect(() => pay({ money: 1, paytype_id: bank, ...large })).toThrow('已转为支出')
  ask('DeleteExpenditure', { expenditureId: rest })
  ask('DeleteExpenditure', { expenditureId })
  expect([accounts(), held()]).toEqual([[0, 0], 120])
  pay({ money: 300, paytype_id: bank, is_petty_cash_offset: 2, ...large })
  // Nor does the deleted bill come back beside the one that has taken its place.
  expect(() => pay({ expenditureId, money: 100, paytype_id: cash })).toThrow('已转为支出')
})

test('what a request leaves out, or says twice, costs nobody money', () => {
  open('petty_cash', 120, { party: holder })
  // Its accounts pay a bill of several parts, whatever else is named.
  const paytype_list = [{ paytype_id: cash, money: 60 }]
  pay({ money: 60, paytype_id: -3, is_petty_cash_offset: 1, paytype_list, ...claim(60) })
  expect([accounts(), left('petty_cash')]).toEqual([[-60, 0], 120])

  // A charge takes money away, never brings it.
  const charged = { paytype_id: cash, money: 60, charge_amount: -5 }
  expect(() => receive(charged)).toThrow('手续费不能小于0')
  expect(() => receive({ money: 60, paytype_list: [charged] })).toThrow('手续费不能小于0')

  const incomeId = receive({ money: 50, paytype_id: bank })
  expect(() => ask('SaveIncome', { incomeId, bad_amount: 1 })).toThrow('不是有效的数字')
  // A deleted bill whose account is gone meanwhile cannot come back into it.
  ask('DeleteIncome', { incomeId })
  book.remove(account, bank)
  expect(() => ask('SaveIncome', { incomeId, detail: '补记' })).toThrow('已被删除')
  expect(accounts()).toEqual([-60, 0])
})

test('a bill that waits settles nothing; passed, it settles what is open by then', () => {
  const { id: user_id } = company.actor.user
  const audit_user_list = [{ user_id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 1, audit_mode: 1, audit_user_list })
  const [first, second] = [open('receivable', 60), open('receivable', 60)]
  const id = receive({ money: 100, paytype_id: cash, payee_id: party, is_receivablepayable_offset: 1 })
  expect([accounts(), left('receivable')]).toEqual([[0, 0], 120])
  book.remove(opening, first)
  approveOrReject(book, income, id, { auditType: '1' })
  expect([accounts(), left('receivable', { item: second })]).toEqual([[100, 0], 0])
})

test('what a bill has settled stays while it pays the same, whatever is owed by then', () => {
  const settings = new Book(book.db, 0, company.actor)
  const setUp = (fields: object) => settings.patch(companies, company.id, fields)
  const debts = [open('receivable', 60)]
  const owed = () => debts.map((item) => left('receivable', { item }))
  const offset = { payee_id: party, is_receivablepayable_offset: 1 }
  const incomeId = receive({ money: 100, paytype_id: cash, ...offset })
  const parts = [cash, bank].map((paytype_id) => ({ paytype_id, money: 20 }))
  const several = receive({ money: 40, paytype_list: parts, ...offset })
  debts.push(open('receivable', 50))
  const remark = (detail: string) => {
    for (const id of [incomeId, several]) ask('SaveIncome', { incomeId: id, detail })
  }
  remark('补记')
  setUp({ income_expenditure_offset_receivable_payable: 0 })
  remark('又补记')
  expect(owed()).toEqual([0, 50])
  // It goes no further than its money, also where no bill looks for debts any more.
  ask('SaveIncome', { incomeId, money: 45 })
  expect(owed()).toEqual([15, 50])
  setUp({ income_expenditure_offset_receivable_payable: 1 })
  ask('SaveIncome', { incomeId, money: 70 })
  expect(owed()).toEqual([0, 40])
  // Who asks for it once more has seen what is open.
  ask('SaveIncome', { incomeId: several, ...offset })
  expect(owed()).toEqual([0, 0])

  // So it is where approvers have to pass it again; only what is settled otherwise by then is no more.
  const { id: user_id } = company.actor.user
  const audit_user_list = [{ user_id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 1, audit_mode: 1, audit_user_list })
  ask('SaveIncome', { incomeId, detail: '更正' })
  expect(owed()).toEqual([60, 10])
  debts.push(open('receivable', 5))
  ask('AuditIncome', { incomeId, auditType: 1 })
  expect(owed()).toEqual([0, 0, 5])
})

test('what the bank has paid of a claim stays paid by it', () => {
  const held = () => left('petty_cash', { party: holder })
  open('petty_cash', 120, { party: holder })
  const large = { money: 300, paytype_id: bank, is_petty_cash_offset: 1 }
  // Nor does it pay in silence what a colleague has taken from petty cash since the form told of it.
  expect(() => pay({ ...large, ...claim(300), petty_cash_amount: 150 })).toThrow('备用金余额120.00')
  const expenditureId = pay({ ...large, ...claim(300), petty_cash_amount: 120 })
  open('petty_cash', 500, { party: holder })
  pay({ expenditureId, ...large, detail: '补记' })
  expect([held(), accounts()]).toEqual([500, [0, -180]])
  // Another amount is paid as petty cash goes by now.
  pay({ expenditureId, ...large, money: 250 })
  expect([held(), accounts()]).toEqual([370, [0, 0]])
})

test('similar bills are shown before a new one is saved, if the company wants that', () => {
  const settings = new Book(book.db, 0, company.actor)
  const bill = { money: 88, paytype_id: cash, detail: '门店销售' }
  const asking = (more = {}) => receive({ ...bill, is_duplicate_bill_judgment: 1, ...more })
  const incomeId = receive(bill)
  asking()
  // By amount and date.
  settings.patch(companies, company.id, { is_duplicate_bill_judgment: 1, duplicate_bill_judgment: '0,1' })
  const similar = expect.objectContaining({ id: incomeId, amount: '88.00', detail: '门店销售' })
  const DuplicateBillList = expect.arrayContaining([similar])
  expect(() => asking()).toThrow(
    expect.objectContaining({ payload: { DuplicateRecordCount: 2, DuplicateBillList } }),
  )
  asking({ incomeId })
  asking({ income_date: '2026-03-02' })
  receive(bill)
})

test('accounts and counterparties of another book are refused', () => {
  const foreign = new Book(book.db, 99, book.actor)
  const paytype_id = foreign.save(account, { paytype_name: '别处' }).id
  const payee_id = foreign.save(counterparty, { customer_name: '别人' }).id
  const missing = '不存在或已被删除'
  expect(() => receive({ money: 1, paytype_id })).toThrow(missing)
  expect(() => receive({ money: 1, paytype_id: cash, payee_id })).toThrow(missing)
  expect(() => receive({ money: 1, paytype_list: [{ paytype_id, money: 1 }] })).toThrow(missing)
})
