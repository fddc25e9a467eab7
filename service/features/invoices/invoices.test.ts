import { expect, test } from 'vitest'
import { rightsFor, periodLock, user } from '../../core'
import { openCompany, type Reply } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'

const sides = {
  income: { invoice_type: 1, bill: 'SaveIncome', date: 'income_date', id: 'incomeId', remove: 'DeleteIncome', debt: 'SaveReceivable', codes: [1, 2] }, // prettier-ignore
  expenditure: { invoice_type: 2, bill: 'SaveExpenditure', date: 'expenditure_date', id: 'expenditureId', remove: 'DeleteExpenditure', debt: 'SavePayable', codes: [3, 4] }, // prettier-ignore
}
const both = Object.keys(sides) as (keyof typeof sides)[]

/** Opens a company with two customers. Their bills have to be invoiced. */
function openInvoices(name: keyof typeof sides = 'income') {
  const company = openCompany()
  const { book } = company
  const side = sides[name]
  const { invoice_type } = side
  const finance = (action: string, fields: object = {}) => company.ask(`FinanceService.${action}`, fields)
  const ask = (action: string, fields: object = {}) => company.ask(`ContractInvoiceService.${action}`, fields)
  const [party, other] = ['甲方', '乙方'].map(
    (customer_name) => book.save(counterparty, { customer_name }).id,
  )
  const typed = (category_type: string) => book.first(category, { category_type })!.id
  const common = { payee_id: party, is_need_invoice: 1 }
  const bill = (money: number, more: object = {}): number =>
    finance(side.bill, {
      ...common,
      money,
      [side.date]: '2026-03-01',
      category_id: typed(`${name}type`),
      paytype_id: book.first(account)!.id,
      ...more,
    }).id
  const saveDebt = (amount: number, more: object = {}): number =>
    finance(side.debt, {
      ...common,
      amount,
      date: '2026-03-02',
      category_id: typed(name === 'income' ? 'receivabletype' : 'payabletype'),
      ...more,
    }).id
  const head = {
    payee_id: party,
    invoice_type,
    category_id: typed('invoicetype'),
    date: '2026-03-10',
    invoice_title: '甲方公司',
  }
  const coverBills = (bills: Record<number, number>) => ({
    invoice_data_ids: Object.keys(bills).join(),
    invoice_amount: Object.values(bills).join(),
    invoice_data_type: Object.keys(bills).fill('1').join(),
  })
  const issue = (bills: Record<number, number>, more: object = {}): number =>
    ask('SaveInvoice', { ...head, ...coverBills(bills), ...more }).id
  const awaits = (more: object = {}): Reply =>
    ask('GetInvoiceUnOpenedList', { invoice_type, payee_id: party, ...more })
  const open = (more: object = {}) =>
    awaits(more).unopened_list.map((row: Reply) => [row.data_id, row.unopened_amount])
  const unneeded = () => open({ invoice_unneeded: 1 })
  const parties = (more: object = {}) => ask('GetInvoiceCustomerList', { invoice_type, ...more })
  const info = (invoiceId: number) => ask('GetInvoiceInfo', { invoiceId }).InvoiceInfo
  return { ...company, side, finance, ask, party: party!, other: other!, bill, saveDebt, head, coverBills, issue, awaits, open, unneeded, parties, info } // prettier-ignore
}

test.each(both)('sold goods are invoiced once, however they were paid (%s)', (name) => {
  const { side, ask, bill, saveDebt, issue, open, awaits, parties, info, party, finance } = openInvoices(name)
  const [first, second] = [bill(100), saveDebt(50)]
  // The bill pays a debt that is invoiced already.
  bill(30, { relation_id: second, relation_type: 1 })
  bill(70, { is_need_invoice: 0 })
  expect(open()).toEqual([[first, '100.00'], [second, '50.00']]) // prettier-ignore
  expect(awaits().unopened_list[1]).toMatchObject({
    data_type_id: side.codes[1],
    amount_balance: '20.00',
    date: '2026-03-02',
  })

  const id = issue({ [first]: 60, [second]: 50, 0: 0 })
  expect(open()).toEqual([[first, '40.00']])
  expect(info(id)).toMatchObject({
    amount: '110.00',
    status: 1,
    user_name: '林青',
    detail_list: [
      { invoice_opened_amount: '60.00', amount: '100.00', date: '2026-03-01' },
      { invoice_opened_amount: '50.00', amount: '50.00' },
    ],
    action_list: { edit: '1', delete: '1', cancellation: '0' },
  })
  expect(parties()).toMatchObject({
    RecordCount: 1,
    total_opened_amount: '110.00',
    total_unopened_amount: '40.00',
    CustomerList: [{ payee_id: party, unopened_amount: '40.00', opened_amount: '110.00' }],
  })

  expect(() => issue({ [first]: 40.01 })).toThrow('金额不能大于开票余额40.00')
  expect(() => finance(side.remove, { [side.id]: first })).toThrow('该账单已开票60.00,请先删除相关发票')
  // Bills and amount of an issued invoice can't be changed.
  ask('SaveInvoice', { invoiceId: id, invoice_no: '0815', amount: 5, status: 2, payee_id: 0 })
  expect(info(id)).toMatchObject({ invoice_no: '0815', amount: '110.00', status: 1, payee_id: party })

  ask('DeleteInvoice', { InvoiceId: id })
  expect(open()).toEqual([[first, '100.00'], [second, '50.00']]) // prettier-ignore
  finance(side.remove, { [side.id]: first })
})

test.each(both)(
  'only the payment of a debt is invoiced if only the payment needs an invoice (%s)',
  (name) => {
    const { side, ask, company, bill, saveDebt, open, unneeded, finance, issue } = openInvoices(name)
    const debt = saveDebt(1000, { is_need_invoice: 0 })
    const pay = (money: number, more: object = {}) => bill(money, { is_receivablepayable_offset: 1, ...more })
    pay(100, { is_need_invoice: 0 })
    expect([open(), unneeded()]).toEqual([[], [[debt, '1000.00']]])
    const payment = pay(400)
    expect([open(), unneeded()]).toEqual([[[payment, '400.00']], [[debt, '600.00']]])
    issue({ [payment]: 400 })
    // If the debt needs an invoice after all, that doesn't contain the payment again.
    const need = (invoice_unneeded: 0 | 1) =>
      ask('ChangeInvoiceUnneeded', { data_id: debt, data_type_id: side.codes[1], invoice_unneeded })
    need(0)
    const last = pay(200)
    expect([open(), unneeded()]).toEqual([[[debt, '600.00']], []])
    need(1)
    finance(side.bill, { [side.id]: last, detail: '补记' })
    expect([open(), unneeded()]).toEqual([[[last, '200.00']], [[debt, '400.00']]])
    finance(side.bill, { [side.id]: last, cancellation_ids: '' })
    expect([open(), unneeded()]).toEqual([[[last, '200.00']], [[debt, '600.00']]])
    // If the user's bills start with the need for an invoice, the debt decides.
    company.patch(user, company.actor.user.id, { is_need_invoice: 1 })
    pay(50)
    expect(open()).toEqual([[last, '200.00']])
    // Payments that were invoiced before can still be changed.
    finance(side.bill, { [side.id]: payment, detail: '补记' })
  },
)

test('a pre-invoice is assigned to bills in full later', () => {
  const { ask, book, head, coverBills, bill, open, parties, info, party, issue } = openInvoices()
  const save = (more: object) => ask('SaveInvoice', { ...head, status: 2, ...more }).id
  expect(() => save({ amount: 0 })).toThrow('输入金额不能为0')
  const id = save({ amount: 80 })
  save({ invoiceId: id, amount: 100, payee_id: 0 })
  expect(info(id)).toMatchObject({ status: 2, amount: '100.00', action_list: { cancellation: '1' } })
  expect(parties().CustomerList).toMatchObject([
    { payee_id: party, pre_opened_amount: '100.00', opened_amount: '0.00', unopened_amount: '0.00' },
  ])

  const bills = [bill(60), bill(90)]
  const [first, second] = bills as [number, number]
  expect(() => save({ invoiceId: id, ...coverBills({ [first]: 60 }) })).toThrow('核销金额小于100')
  // Its month may be locked by then. The bills may have a higher total than the pre-invoice.
  book.save(periodLock, { type: 1, date: '2026-03-31' })
  save({ invoiceId: id, amount: 100, ...coverBills({ [first]: 60, [second]: 45 }) })
  expect(info(id)).toMatchObject({ status: 1, amount: '105.00', action_list: { cancellation: '0' } })
  expect(open()).toEqual([[second, '45.00']])
  expect(parties().CustomerList[0]).toMatchObject({ pre_opened_amount: '0.00', opened_amount: '105.00' })
  expect(() => save({ invoiceId: id, ...coverBills({ [second]: 45 }) })).toThrow('该发票已开具,不能再核销')

  const list = (fields: object) =>
    ask('GetInvoiceList', { invoice_type: 1, ...fields }).InvoiceList.map((row: Reply) => row.id)
  const later = issue({ [second]: 45 }, { date: '2026-03-09', invoice_no: 'B-2' })
  expect(list({ status: 1 })).toEqual([later, id])
  expect(list({ status: 1, sort_order: 2 })).toEqual([id, later])
  expect(list({ status: 1, keyword: 'b-2' })).toEqual([later])
  expect(list({ status: 1, start_time: '2026-03-10' })).toEqual([id])
  expect(list({ status: 2 })).toEqual([])
})

test('bills without need of an invoice leave the list with their uninvoiced amount, and can return', () => {
  const { ask, bill, issue, open, unneeded, parties, finance, book } = openInvoices()
  const [id, other] = [bill(100), bill(20)]
  const made = issue({ [id]: 40 })
  const need = (invoice_unneeded: 0 | 1) =>
    ask('ChangeInvoiceUnneeded', { data_id: id, data_type_id: 1, invoice_unneeded })
  need(1)
  expect([open(), unneeded()]).toEqual([[[other, '20.00']], [[id, '60.00']]])
  expect(parties().total_unopened_amount).toBe('20.00')
  // Saving the bill again keeps this, and the invoice still covers its amount.
  finance('SaveIncome', { incomeId: id, money: 70, is_need_invoice: 0 })
  expect(unneeded()).toEqual([[id, '30.00']])
  expect(() => finance('SaveIncome', { incomeId: id, money: 30 })).toThrow('该账单已开票40.00')
  need(0)
  expect([open(), unneeded()]).toEqual([[[id, '30.00'], [other, '20.00']], []]) // prettier-ignore
  ask('DeleteInvoice', { InvoiceId: made })
  expect(open()[0]).toEqual([id, '70.00'])
  // That is possible even in a locked month.
  book.save(periodLock, { type: 1, date: '2026-03-05' })
  expect(() => finance('SaveIncome', { incomeId: id, money: 60 })).toThrow('已封账')
  need(1)
  expect(unneeded()).toEqual([[id, '70.00']])
})

test('a negative bill is offset against others, and the offset can be deleted', () => {
  const { ask, bill, open, parties, coverBills, info, other } = openInvoices()
  const [credit, first, second] = [bill(-50), bill(30), bill(40)]
  const strange = bill(80, { payee_id: other })
  const setOff = (bills: Record<number, number>) =>
    ask('MinusHGCancellation', { data_id: credit, data_type: 1, ...coverBills(bills) }).id
  expect(() => setOff({ [first]: 30, [second]: 20.01 })).toThrow('对冲金额不能大于50')
  expect(() => setOff({ [strange]: 10 })).toThrow('金额不能大于开票余额0.00')
  const id = setOff({ [first]: 30, [second]: 10 })
  expect(open()).toEqual([[credit, '-10.00'], [second, '30.00']]) // prettier-ignore
  // There is no invoice for the offset.
  expect(parties().CustomerList[1]).toMatchObject({ opened_amount: '0.00', unopened_amount: '20.00' })
  expect(info(id)).toMatchObject({ amount: '0.00', action_list: { edit: '0', delete: '1' } })
  expect(() => ask('SaveInvoice', { invoiceId: id, remark: '' })).toThrow('负数对冲不能编辑')
  ask('DeleteInvoice', { InvoiceId: id })
  expect(open()).toHaveLength(3)
})

test('a search finds counterparties without bills, and the lists are paged', () => {
  const { bill, awaits, parties, other } = openInvoices()
  expect(parties()).toMatchObject({ RecordCount: 0, CustomerList: [], total_unopened_amount: '0.00' })
  expect(parties({ keyword: '乙方' }).CustomerList).toMatchObject([
    { payee_id: other, opened_amount: '0.00' },
  ])
  const ids = [3, 2, 1].map((day) => bill(day, { income_date: `2026-03-0${day}`, detail: `第${day}笔` }))
  const page = (fields: object) => {
    const { RecordCount, unopened_list } = awaits(fields)
    return [RecordCount, unopened_list.map((row: Reply) => row.data_id)]
  }
  expect(page({})).toEqual([3, ids.toReversed()])
  expect(page({ pageSize: 2, pageIndex: 2 })).toEqual([3, [ids[0]]])
  expect(page({ pageSize: 20, keyword: '第2' })).toEqual([1, [ids[1]]])
})

test('invoices have rights of their own', () => {
  const { addUser, bill, head, coverBills } = openInvoices()
  const bills = coverBills({ [bill(10)]: 10 })
  const may = (...operations: Parameters<typeof rightsFor>[1] & {}) =>
    addUser(rightsFor(['invoice_list'], operations)).ask
  expect(() => may('show')('ContractInvoiceService.SaveInvoice', { ...head, ...bills })).toThrow()
  expect(() => may('edit')('ContractInvoiceService.GetInvoiceList', { invoice_type: 1 })).toThrow()
  may('add')('ContractInvoiceService.SaveInvoice', { ...head, ...bills })
})

test('users with access to some customers see and invoice only bills of these', () => {
  const { addUser, company, book, bill, head, coverBills, party, other } = openInvoices()
  const [own, strange] = [bill(10), bill(30, { payee_id: other })]
  const { ask, id } = addUser(rightsFor(['invoice_list']))
  const payee = { mode: 1, items: [{ data_id: party, data_name: '' }] }
  const scope = { classes: { payee }, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, id, { scopes: { [book.id]: scope } })
  const invoices = (action: string, fields: object) =>
    ask(`ContractInvoiceService.${action}`, { invoice_type: 1, ...fields })
  expect(invoices('GetInvoiceCustomerList', {})).toMatchObject({
    RecordCount: 1,
    total_unopened_amount: '10.00',
  })
  expect(invoices('GetInvoiceCustomerList', { keyword: '乙方' }).CustomerList).toEqual([])
  expect(invoices('GetInvoiceUnOpenedList', { payee_id: other }).unopened_list).toEqual([])
  expect(() =>
    invoices('SaveInvoice', { ...head, payee_id: other, ...coverBills({ [strange]: 30 }) }),
  ).toThrow()
  expect(() =>
    invoices('ChangeInvoiceUnneeded', { data_id: strange, data_type_id: 1, invoice_unneeded: 1 }),
  ).toThrow()
  invoices('SaveInvoice', { ...head, ...coverBills({ [own]: 10 }) })
})
