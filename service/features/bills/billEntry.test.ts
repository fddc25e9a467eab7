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
import { account, chargeRule } from '../../records/masterData/accounts'
import { type Category, category } from '../../records/masterData/categories'
import { advanceTypes } from '../../records/money/advances'
import { expenditure, income } from '../../records/money/bills'
import { payable } from '../../records/money/debts'
import { counterparty } from '../../records/masterData/counterparties'
import { toFormFields } from '../../sampleData'
import { createCompany } from '../session/newCompany'
import { reimbursement } from '../../records/money/expenseClaims'
import { employee } from '../../records/masterData/staff'
import { pettyCashUse } from '../../records/money/loans'

/** Sets the balances that other features create: a debt, an advance, an employee's petty cash. */
const openingBalance = defineKind(
  'test.opening',
  { ledger: text, item: int, party: int, amount: money },
  { effects: ({ id, ledger, item, party, amount }) => [{ ledger, item: item || id, party, amount }] },
)
/** An employee with petty cash and expense claims. */
let employeeId = 0
const claim = (money: number) => ({
  relation_type: 2,
  relation_id: book.save(reimbursement, { employee_id: employeeId, money, date: '2026-03-01' }).id,
})

let book: Book
let company: Book
let [cash, bank, party, other] = [0, 0, 0, 0]

const actions: Actions = FinanceService
/** Calls an action like the app: with texts, and in a transaction. */
function ask(action: string, fields: object): any {
  const settings = new Book(book.db, 0, company.actor).get(companies, company.id)
  const { user } = book.actor
  const rights = { hasRight: () => true, requireRight: () => {} }
  const context = { db: book.db, book, company, settings, user, ...rights } as unknown as Context
  const run = () => actions[action]!(toFormFields(fields), context)
  return book.db.transaction(run)()
}
// Entry forms send whether they want a check for similar bills. The short forms don't.
const entryFormFields = { is_duplicate_bill_judgment: 0 }
const saveIncome = (fields: object): number =>
  ask('SaveIncome', { income_date: '2026-03-01', ...entryFormFields, ...fields }).id
const saveExpense = (fields: object): number =>
  ask('SaveExpenditure', { expenditure_date: '2026-03-01', ...entryFormFields, ...fields }).id
const addBalance = (ledger: string, amount: number, more: object = {}) =>
  book.save(openingBalance, { ledger, party, amount, ...more }).id

const balanceOf = (ledger: string, purse = {}) => balance(book, ledger, purse).amount
const accountBalances = () => [cash, bank].map((item) => balanceOf('account', { item }))

beforeEach(() => {
  const db = openDatabase()
  const now = '2026-03-01 09:00:00'
  const person = createCompany(db, { company_name: '青禾', user_name: '1', password: '' }, now)
  company = person.company
  book = new Book(db, person.user.book_id, company.actor)
  cash = book.first(account)!.id
  bank = book.save(account, { paytype_name: '工商银行' }).id
  const addCounterparty = (customer_name: string) => book.save(counterparty, { customer_name }).id
  ;[party, other] = [addCounterparty('晨光文具店'), addCounterparty('海棠花艺')]
  employeeId = book.save(employee, { real_name: '周禾' }).id
})

test('account balances are updated when a bill is changed, deleted or restored', () => {
  const rule = book.save(chargeRule, { charge_name: '刷卡' }).id
  const incomeId = saveIncome({ money: 1000, paytype_id: cash, charge_id: rule, charge_amount: 6 })
  expect(accountBalances()).toEqual([994, 0])
  // The short form doesn't change the charge. An entry form without a charge removes it.
  ask('SaveIncome', { incomeId, money: 800, paytype_id: bank })
  expect(accountBalances()).toEqual([0, 794])
  saveIncome({ incomeId, money: '800.5', paytype_id: bank })
  expect(accountBalances()).toEqual([0, 800.5])
  expect(book.get(income, incomeId)).toMatchObject({ charge_id: 0, charge_amount: 0 })
  // A field that was made required later isn't required from the short form.
  company.patch(accountBook, book.id, { is_payee_required: 1 })
  ask('SaveIncome', { incomeId, detail: '补记' })
  for (const again of [{}, { incomeId, payee_id: 0 }])
    expect(() => saveIncome({ money: 5, paytype_id: cash, ...again })).toThrow('来往单位不能为空')
  ask('DeleteIncome', { incomeId })
  expect(accountBalances()).toEqual([0, 0])
})

test('a new category clears the subcategory', () => {
  const [travel, office] = ['差旅费', '办公费'].map((category_name) =>
    book.first(category, { category_type: 'expendituretype', category_name })!,
  ) as [Category, Category]
  const subcategory = { category_type: 'expendituretype', parent_id: travel.branch_id, category_name: '交通' }
  const { id: category_id2 } = book.save(category, subcategory)
  const categoryFields = { category_id: travel.id, category_id2 }
  const expenditureId = saveExpense({ money: 5, paytype_id: cash, ...categoryFields })
  const second = () => book.get(expenditure, expenditureId).category_id2
  ask('SaveExpenditure', { expenditureId, category_id: travel.id, detail: '打车' })
  expect(second()).toBe(category_id2)
  ask('SaveExpenditure', { expenditureId, category_id: office.id })
  expect(second()).toBe(0)
})

test("a split bill consists of its parts, and can't be changed to one account", () => {
  const part = (paytype_id: number, money: number, charge_amount = 0) => ({
    paytype_id,
    money,
    charge_amount,
    category_id: book.first(category, { category_type: 'incometype' })!.id,
  })
  const paytype_list = [part(cash, 100.1), part(bank, 50.05, 0.3)]
  const splitFields = { money: 150.15, category_id: 0, category_name: '多类别' }
  const incomeId = saveIncome({ ...splitFields, paytype_list })
  expect(accountBalances()).toEqual([100.1, 49.75])
  expect(book.get(income, incomeId)).toMatchObject({ money: 150.15, charge_amount: 0.3 })

  saveIncome({ incomeId, ...splitFields, paytype_id: 0, detail: '周末' })
  expect(accountBalances()).toEqual([100.1, 49.75])
  expect(() => saveIncome({ incomeId, money: 200 })).toThrow('多账户账单不能修改金额')
  expect(() => saveIncome({ money: 150, paytype_list })).toThrow('不一致')
  const single = saveIncome({ money: 5, paytype_id: cash })
  expect(() => saveIncome({ incomeId: single, ...splitFields, paytype_list })).toThrow('不能多笔账单更新')

  for (const id of [incomeId, single]) ask('DeleteIncome', { incomeId: id })
  expect(accountBalances()).toEqual([0, 0])
})

test('a bill settles the oldest debts first, and reopens them when it is deleted', () => {
  const debts = [
    addBalance('receivable', 60),
    addBalance('receivable', 500),
    addBalance('receivable', 70, { party: other }),
  ]
  const openAmount = () => debts.map((item) => balanceOf('receivable', { item }))
  const offset = { paytype_id: cash, payee_id: party, is_receivablepayable_offset: 1 }
  const incomeId = saveIncome({ money: 200, ...offset })
  expect(openAmount()).toEqual([0, 360, 70])
  // The form doesn't send again what the bill settles.
  saveIncome({ incomeId, money: 80, paytype_id: cash, payee_id: party })
  expect(openAmount()).toEqual([0, 480, 70])
  saveIncome({ incomeId, money: 80, paytype_id: cash, payee_id: other })
  expect(openAmount()).toEqual([60, 500, 70])
  saveIncome({ incomeId, money: 80, ...offset, payee_id: other })
  expect(openAmount()).toEqual([60, 500, 0])
  ask('DeleteIncome', { incomeId })
  expect(openAmount()).toEqual([60, 500, 70])
  expect(accountBalances()).toEqual([0, 0])
  // The newest debts come first if the company has set that.
  const newestFirst = { receivable_payable_cancellation_sort_type: 2 }
  new Book(book.db, 0, company.actor).patch(companies, company.id, newestFirst)
  saveIncome({ money: 80, ...offset })
  expect(openAmount()).toEqual([60, 420, 70])
})

test('a bill made from a debt settles this debt and can write off the rest', () => {
  const item = book.save(payable, { payee_id: party, amount: 300, date: '2026-03-01' }).id
  const from = { relation_type: 1, relation_id: item, paytype_id: bank, payee_id: party }
  const expenditureId = saveExpense({ money: 100, bad_amount: 80, ...from })
  expect([accountBalances(), balanceOf('payable', { item })]).toEqual([[0, -20], 200])
  // After an edit, the bill is still linked to the debt, although the form doesn't send the link.
  saveExpense({ expenditureId, money: 20, paytype_id: cash, payee_id: party })
  expect([accountBalances(), balanceOf('payable', { item })]).toEqual([[-20, 0], 200])
  expect(() => saveExpense({ money: 200.01, ...from })).toThrow('金额不能大于应付款余额200.00')
  // Later payments of the debt don't reduce this one, but limit how much it can grow.
  const rest = saveExpense({ money: 150, ...from })
  ask('SaveExpenditure', { expenditureId, detail: '补记' })
  expect(balanceOf('payable', { item })).toBe(50)
  expect(() => ask('SaveExpenditure', { expenditureId, money: 70.01 })).toThrow('金额不能大于应付款余额')
  ask('DeleteExpenditure', { expenditureId: rest })
  expect(() => saveExpense({ money: 50, bad_amount: 80, ...from })).toThrow('坏账金额不能大于实收金额')
  // A negative amount would increase the debt, and stay after a later payment.
  for (const wrong of [{ money: -50 }, { money: 210, bad_amount: -10 }])
    expect(() => saveExpense({ ...wrong, ...from })).toThrow('金额的正负须与应付款余额200.00一致')
  ask('DeleteExpenditure', { expenditureId })
  expect([accountBalances(), balanceOf('payable', { item })]).toEqual([[0, 0], 300])
})

test('an advance of the counterparty pays a bill in place of an account, up to its balance', () => {
  addBalance('prereceivable', 100, { item: advanceTypes.goods })
  addBalance('prereceivable', 900, { item: advanceTypes.deposit })
  const fromAdvance = { paytype_id: -1, payee_id: party }
  const incomeId = saveIncome({ money: 70, charge_amount: 2, ...fromAdvance })
  expect([accountBalances(), balanceOf('prereceivable', { item: advanceTypes.goods })]).toEqual([[0, 0], 30])
  // No account is charged, and the form can send back the values that it received.
  expect(book.get(income, incomeId)).toMatchObject({ paytype_name: '预收账户', charge_amount: 0 })
  expect(() => saveIncome({ money: 31, ...fromAdvance })).toThrow('金额不能大于预收货款余额30.00')
  saveIncome({ incomeId, money: 100, ...fromAdvance })
  expect(balanceOf('prereceivable', { item: advanceTypes.goods })).toBe(0)
  saveIncome({ incomeId, money: 100, paytype_id: cash, payee_id: party })
  expect([accountBalances(), balanceOf('prereceivable', { item: advanceTypes.goods })]).toEqual([
    [100, 0],
    100,
  ])
})

test("petty cash pays an expense claim up to the employee's balance, and a claim is paid only once", () => {
  addBalance('petty_cash', 120, { party: employeeId })
  const pettyCashRecords = () => balanceOf('petty_cash', { party: employeeId })
  /** The employee's records of petty cash. */
  const used = () => book.all(pettyCashUse).map(({ money }) => money)
  const large = claim(300)
  const expenditureId = saveExpense({ money: 300, paytype_id: bank, is_petty_cash_offset: 1, ...large })
  expect([accountBalances(), pettyCashRecords(), used()]).toEqual([[0, -180], 0, [120]])
  expect(() => saveExpense({ money: 300, paytype_id: bank, is_petty_cash_offset: 2, ...large })).toThrow(
    '已转为支出',
  )

  saveExpense({ expenditureId, money: 100, paytype_id: -3, is_petty_cash_offset: 1, charge_amount: 3 })
  expect(book.get(expenditure, expenditureId)).toMatchObject({ paytype_name: '备用金账户', charge_amount: 0 })
  expect([accountBalances(), pettyCashRecords(), used()]).toEqual([[0, 0], 20, [100]])
  expect(() => saveExpense({ money: 21, paytype_id: -3, is_petty_cash_offset: 1, ...claim(21) })).toThrow(
    '金额不能大于备用金余额20.00',
  )
  saveExpense({ expenditureId, money: 100, paytype_id: cash, is_petty_cash_offset: 2 })
  expect([accountBalances(), pettyCashRecords(), used()]).toEqual([[-100, 0], 120, []])
  // Another bill pays the rest of the claim, after which nothing is left.
  expect(() => saveExpense({ money: 200.01, paytype_id: bank, ...large })).toThrow('待报销金额200.00')
  const rest = saveExpense({ money: 200, paytype_id: bank, is_petty_cash_offset: 2, ...large })
  expect(() => saveExpense({ money: 1, paytype_id: bank, ...large })).toThrow('已转为支出')
  ask('DeleteExpenditure', { expenditureId: rest })
  ask('DeleteExpenditure', { expenditureId })
  expect([accountBalances(), pettyCashRecords()]).toEqual([[0, 0], 120])
  saveExpense({ money: 300, paytype_id: bank, is_petty_cash_offset: 2, ...large })
  // The deleted bill can't be restored, because another one has replaced it.
  expect(() => saveExpense({ expenditureId, money: 100, paytype_id: cash })).toThrow('已转为支出')
})

test("missing or contradictory request fields don't change account balances", () => {
  addBalance('petty_cash', 120, { party: employeeId })
  // The accounts of its parts pay a split bill, whatever other account is sent.
  const paytype_list = [{ paytype_id: cash, money: 60 }]
  saveExpense({ money: 60, paytype_id: -3, is_petty_cash_offset: 1, paytype_list, ...claim(60) })
  expect([accountBalances(), balanceOf('petty_cash')]).toEqual([[-60, 0], 120])

  // A handling charge can't be negative.
  const charged = { paytype_id: cash, money: 60, charge_amount: -5 }
  expect(() => saveIncome(charged)).toThrow('手续费不能小于0')
  expect(() => saveIncome({ money: 60, paytype_list: [charged] })).toThrow('手续费不能小于0')

  const incomeId = saveIncome({ money: 50, paytype_id: bank })
  expect(() => ask('SaveIncome', { incomeId, bad_amount: 1 })).toThrow('不是有效的数字')
  // A deleted bill can't be restored if its account has been deleted.
  ask('DeleteIncome', { incomeId })
  book.remove(account, bank)
  expect(() => ask('SaveIncome', { incomeId, detail: '补记' })).toThrow('已被删除')
  expect(accountBalances()).toEqual([-60, 0])
})

test('a bill settles debts only when it is approved, up to their open amounts at that time', () => {
  const { id: user_id } = company.actor.user
  const audit_user_list = [{ user_id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 1, audit_mode: 1, audit_user_list })
  const [first, second] = [addBalance('receivable', 60), addBalance('receivable', 60)]
  const id = saveIncome({ money: 100, paytype_id: cash, payee_id: party, is_receivablepayable_offset: 1 })
  expect([accountBalances(), balanceOf('receivable')]).toEqual([[0, 0], 120])
  book.remove(openingBalance, first)
  approveOrReject(book, income, id, { auditType: '1' })
  expect([accountBalances(), balanceOf('receivable', { item: second })]).toEqual([[100, 0], 0])
})

test('an unchanged bill keeps the debts that it has settled', () => {
  const settings = new Book(book.db, 0, company.actor)
  const setUp = (fields: object) => settings.patch(companies, company.id, fields)
  const debts = [addBalance('receivable', 60)]
  const openAmount = () => debts.map((item) => balanceOf('receivable', { item }))
  const offset = { payee_id: party, is_receivablepayable_offset: 1 }
  const incomeId = saveIncome({ money: 100, paytype_id: cash, ...offset })
  const parts = [cash, bank].map((paytype_id) => ({ paytype_id, money: 20 }))
  // A colleague has paid the debt meanwhile.
  const second = { money: 40, paytype_list: parts }
  expect(() => saveIncome({ ...second, ...offset })).toThrow('没有未核销的应收款')
  const several = saveIncome({ ...second, payee_id: party })
  debts.push(addBalance('receivable', 50))
  const remark = (detail: string) => {
    for (const id of [incomeId, several]) ask('SaveIncome', { incomeId: id, detail })
  }
  remark('补记')
  setUp({ income_expenditure_offset_receivable_payable: 0 })
  remark('又补记')
  expect(openAmount()).toEqual([0, 50])
  // The bill never settles more than its amount, even if the company no longer settles debts automatically.
  ask('SaveIncome', { incomeId, money: 45 })
  expect(openAmount()).toEqual([15, 50])
  setUp({ income_expenditure_offset_receivable_payable: 1 })
  ask('SaveIncome', { incomeId, money: 70 })
  expect(openAmount()).toEqual([0, 40])
  // If the form sends the switch again, its user has seen the open debts.
  ask('SaveIncome', { incomeId: several, ...offset })
  expect(openAmount()).toEqual([0, 0])

  // The same holds if the bill must be approved again. It stays in effect until then.
  const { id: user_id } = company.actor.user
  const audit_user_list = [{ user_id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 1, audit_mode: 1, audit_user_list })
  ask('SaveIncome', { incomeId, detail: '更正' })
  expect(openAmount()).toEqual([0, 0])
  debts.push(addBalance('receivable', 5))
  ask('AuditIncome', { incomeId, auditType: 1 })
  expect(openAmount()).toEqual([0, 0, 5])
})

test("a part of a claim that an account has paid isn't moved to petty cash later", () => {
  const pettyCashRecords = () => balanceOf('petty_cash', { party: employeeId })
  addBalance('petty_cash', 120, { party: employeeId })
  const large = { money: 300, paytype_id: bank, is_petty_cash_offset: 1 }
  // If a colleague has used the petty cash since the form was loaded, the account doesn't pay in its place.
  expect(() => saveExpense({ ...large, ...claim(300), petty_cash_amount: 150 })).toThrow('备用金余额120.00')
  const expenditureId = saveExpense({ ...large, ...claim(300), petty_cash_amount: 120 })
  addBalance('petty_cash', 500, { party: employeeId })
  saveExpense({ expenditureId, ...large, detail: '补记' })
  expect([pettyCashRecords(), accountBalances()]).toEqual([500, [0, -180]])
  // After a change of the amount, the current petty cash counts.
  saveExpense({ expenditureId, ...large, money: 250 })
  expect([pettyCashRecords(), accountBalances()]).toEqual([370, [0, 0]])
})

test('lists similar bills before a new bill is saved, if the company has enabled this', () => {
  const settings = new Book(book.db, 0, company.actor)
  const bill = { money: 88, paytype_id: cash, detail: '门店销售' }
  const asking = (more = {}) => saveIncome({ ...bill, is_duplicate_bill_judgment: 1, ...more })
  const incomeId = saveIncome(bill)
  asking()
  // Compared by amount and date.
  settings.patch(companies, company.id, { is_duplicate_bill_judgment: 1, duplicate_bill_judgment: '0,1' })
  const similar = expect.objectContaining({ id: incomeId, amount: '88.00', detail: '门店销售' })
  const DuplicateBillList = expect.arrayContaining([similar])
  expect(() => asking()).toThrow(
    expect.objectContaining({ payload: { DuplicateRecordCount: 2, DuplicateBillList } }),
  )
  asking({ incomeId })
  asking({ income_date: '2026-03-02' })
  saveIncome(bill)
})

test('rejects accounts and counterparties of another book', () => {
  const foreign = new Book(book.db, 99, book.actor)
  const paytype_id = foreign.save(account, { paytype_name: '别处' }).id
  const payee_id = foreign.save(counterparty, { customer_name: '别人' }).id
  const missing = '不存在或已被删除'
  expect(() => saveIncome({ money: 1, paytype_id })).toThrow(missing)
  expect(() => saveIncome({ money: 1, paytype_id: cash, payee_id })).toThrow(missing)
  expect(() => saveIncome({ money: 1, paytype_list: [{ paytype_id, money: 1 }] })).toThrow(missing)
})
