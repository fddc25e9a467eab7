import { expect, test } from 'vitest'
import { auditSetting, kinds } from '../../core'
import { closeToSum, seededRandom, sumBy, runRandomSteps } from '../../core/consistency.testing'
import type { Reply } from '../../testing'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { department } from '../../records/masterData/staff'
import { type Invoice, invoice, invoiceSides } from '../../records/deals/invoices'
import { tradeSides } from '../../records/deals/tradeSides'
import { openShop } from '../trade/shop.testing'

// Runs random actions on bills, debts, orders, contracts, settlements and invoices; many are refused. After each, the
// amounts to be invoiced have to match the records.

const types = [1, 2] as const

/** Opens a shop with two counterparties. Records of one department need approval. */
function openInvoices(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const shop = openShop({ sales_minus: 1, contract_audited_edit: 1 })
  const { ask, stock, book, typed, pot, paytype_id, warehouse_id } = shop
  const contracts = (action: string, fields: object = {}) => ask(`ContractInvoiceService.${action}`, fields)
  const finance = (action: string, fields: object = {}) => ask(`FinanceService.${action}`, fields)
  const parties = [shop.payee_id, book.save(counterparty, { customer_name: '恒信' }).id]
  const approvedDepartment = book.save(department, { department_name: '市场部' }).id
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  for (const { bills, debts, contract } of Object.values(tradeSides))
    for (const { approvalCode: workflow_type } of [bills.kind, debts.kind, contract.kind])
      book.save(auditSetting, {
        workflow_type,
        audit_mode: 2,
        audit_type: 1,
        dept_audit_user_list: [{ item_id: approvedDepartment, user_list }],
      })
  const invoiceType = book.first(category, { category_type: 'invoicetype' })!.id

  const money = (most: number) => (1 + upTo(Math.max(0, Math.round(most * 100)))) / 100
  const common = () => ({
    payee_id: one([...parties, ...parties, 0]),
    is_need_invoice: one([0, 1, 1]),
    department_id: one([0, 0, 0, approvedDepartment]),
  })
  const tradeSideOf = (type: 1 | 2) => (type === 1 ? tradeSides.sales : tradeSides.purchase)
  const word = (name: string) => name[0]!.toUpperCase() + name.slice(1)
  const some = (name: string) => one(book.all(kinds.get(name)!)) as Reply | undefined

  function bill(type: 1 | 2, more: object = {}) {
    const { bills, billCategory } = tradeSideOf(type)
    finance(`Save${word(bills.kind.name)}`, {
      ...common(),
      money: money(100) * one([1, 1, 1, -1]),
      [bills.dateField]: `2026-03-0${1 + upTo(9)}`,
      category_id: typed(billCategory[0]),
      paytype_id,
      is_receivablepayable_offset: one([0, 0, 1]),
      ...more,
    })
  }
  function saveDebt(type: 1 | 2, more: object = {}) {
    const { debts, debtCategory } = tradeSideOf(type)
    finance(`Save${word(debts.kind.name)}`, {
      ...common(),
      amount: money(100) * one([1, 1, 1, -1]),
      date: `2026-03-0${1 + upTo(9)}`,
      category_id: typed(debtCategory[0]),
      ...more,
    })
  }
  function sell(type: 1 | 2) {
    const { name, idField, priceField } = tradeSideOf(type)
    const head = { op_type: one([1, 1, 2]), payee_id: one(parties), warehouse_id, date: '2026-03-10' }
    const product_data = [{ id: 0, product_id: pot, unit: '个', quantity: 1 + upTo(4), [priceField]: 10 }]
    const made = stock(`Save${word(name)}`, { ...head, product_data }).id
    const { is_need_invoice } = common()
    stock(`${word(name)}Payment`, {
      [idField]: made,
      amount: 10,
      paytype_id,
      date: '2026-03-10',
      is_need_invoice,
    })
  }
  function saveContract(type: 1 | 2) {
    const { contract_type } = tradeSideOf(type).contract
    const product_data = [{ id: 0, product_id: pot, unit: '个', quantity: 3, sale_price: money(20) }]
    const { is_need_invoice, department_id } = common()
    const head = { payee_id: one(parties), date: '2026-03-09', status: one([0, 1, 1]) }
    const id = one([0, some(`${tradeSideOf(type).name}Contract`)?.id])
    contracts('SaveContract', {
      contract_type,
      ...head,
      is_need_invoice,
      department_id,
      product_data,
      contractId: id,
    })
  }
  function payContract(type: 1 | 2) {
    const contractId = some(`${tradeSideOf(type).name}Contract`)?.id
    const paid = { pay_amount: money(10), unpay_amount: money(10), paytype_id, is_need_invoice: 1 }
    contracts('ContractPayment', { contractId, ...paid, date: '2026-03-13' })
  }
  /** Edits, approves, revokes or deletes a bill, debt or order, or settles a debt with a bill. */
  function change(type: 1 | 2) {
    const { bills, debts, name, idField } = tradeSideOf(type)
    const [paid, owed, order] = [bills.kind.name, debts.kind.name, name].map(some)
    const [ofBill, ofDebt] = [word(bills.kind.name), word(debts.kind.name)]
    const decision = { auditType: one([1, 1, 2]) }
    one([
      () => bill(type, { [bills.idField]: paid?.id, ...one([{ payee_id: paid?.payee_id }, {}]) }),
      () => saveDebt(type, { [debts.idField]: owed?.id, ...one([{ payee_id: owed?.payee_id }, {}]) }),
      () => bill(type, { relation_id: owed?.id, relation_type: 1, payee_id: owed?.payee_id }),
      () => finance(`Audit${ofBill}`, { [bills.idField]: paid?.id, ...decision }),
      () => finance(`Audit${ofDebt}`, { [debts.idField]: owed?.id, ...decision }),
      () => finance(`Delete${ofBill}`, { [bills.idField]: paid?.id }),
      () => finance(`Delete${ofDebt}`, { [debts.idField]: owed?.id }),
      () => stock(`Revoke${word(name)}`, { [idField]: order?.id }),
      () => stock(`Delete${word(name)}`, { [idField]: order?.id }),
      () =>
        finance(type === 1 ? 'ReceiveDebtByIncome' : 'PayDebtByExpenditure', {
          [`${paid ? bills.kind.name : ''}_id`]: paid?.id,
          cancellation_ids: owed?.id,
          cancellation_amount: money(20),
        }),
    ])()
  }

  const open = (invoice_type: 1 | 2, payee_id: number, more: object = {}): Reply[] =>
    contracts('GetInvoiceUnOpenedList', { invoice_type, payee_id, ...more }).unopened_list
  const selectBills = (rows: Reply[], beyond = 1) => ({
    invoice_data_ids: rows.map(({ data_id }) => data_id).join(),
    invoice_amount: rows
      .map((row) => (Number(row.unopened_amount) > 0 ? money(row.unopened_amount * beyond) : 0))
      .join(),
    invoice_data_type: rows.map(({ data_type_id }) => data_type_id).join(),
  })
  function issue(invoice_type: 1 | 2) {
    const payee_id = one(parties)
    const early = some('invoice')
    const head = { invoice_type, payee_id, category_id: invoiceType, date: '2026-03-14' }
    const bills = selectBills(open(invoice_type, payee_id).slice(upTo(3)), one([1, 1, 1.2]))
    const written = open(early?.invoice_type ?? 1, early?.payee_id ?? 0)
    one([
      () => contracts('SaveInvoice', { ...head, ...bills }),
      () => contracts('SaveInvoice', { ...head, ...bills }),
      () => contracts('SaveInvoice', { ...head, status: 2, amount: money(30) }),
      () => contracts('SaveInvoice', { ...head, invoiceId: early?.id, status: 2, amount: money(30) }),
      () => contracts('SaveInvoice', { ...head, invoiceId: early?.id, status: 2, ...selectBills(written) }),
      () => contracts('DeleteInvoice', { InvoiceId: early?.id }),
    ])()
  }
  function changeInvoiceNeed(invoice_type: 1 | 2) {
    const invoice_unneeded = upTo(2)
    const { data_id, data_type_id } = one(open(invoice_type, one(parties), { invoice_unneeded: 1 - invoice_unneeded })) ?? {} // prettier-ignore
    contracts('ChangeInvoiceUnneeded', { data_id, data_type_id, invoice_unneeded })
  }
  function offsetNegativeBill(invoice_type: 1 | 2) {
    const rows = open(invoice_type, one(parties))
    const credit = rows.find(({ unopened_amount }) => Number(unopened_amount) < 0)
    const bills = selectBills(rows.slice(upTo(rows.length)), 0.5)
    contracts('MinusHGCancellation', { data_id: credit?.data_id, data_type: credit?.data_type_id, ...bills })
  }

  const steps = [bill, bill, saveDebt, sell, saveContract, payContract, change, change, change, change, issue, issue, issue, changeInvoiceNeed, offsetNegativeBill] // prettier-ignore
  const step = () => one(steps)(one(types))

  /** Returns the amount of a record that had to be invoiced at first. Payments may have taken over a part of a debt. */
  function amountToInvoice(record: Reply, takenOver: number): number {
    const { contract_id, money, settled_list, invoiced_list, total_amount, amount } = record
    const sum = (debts: Reply[]) => sumBy(debts, (debt) => debt.money)
    if (contract_id) return 0
    if (money !== undefined) return money - sum(settled_list) + sum(invoiced_list)
    return total_amount ?? amount - takenOver
  }

  function check() {
    const invoices: Invoice[] = book.all(invoice)
    for (const type of types) {
      const sums = new Map(parties.map((id) => [id, { unopened: 0, opened: 0, early: 0 }]))
      for (const { payee_id, status, amount } of invoices.filter(({ invoice_type }) => invoice_type === type))
        sums.get(payee_id)![status === 2 ? 'early' : 'opened'] += amount
      const records = Object.keys(invoiceSides[type].billCodes).flatMap((name) =>
        (book.all(kinds.get(name)!) as Reply[]).map((record) => ({ ...record, name })),
      ) as Reply[]
      const takenOverDebts = records
        .filter(({ audit_status }) => audit_status === 3)
        .flatMap(({ invoiced_list }): Reply[] => invoiced_list ?? [])
      for (const payee_id of parties) {
        const [needed, spared] = [0, 1].map(
          (invoice_unneeded) =>
            new Map(
              open(type, payee_id, { invoice_unneeded }).map((row) => [
                row.data_id,
                Number(row.unopened_amount),
              ]),
            ),
        )
        let count = 0
        for (const record of records) {
          const covered = sumBy(
            invoices.flatMap(({ bill_list }) => bill_list).filter(({ id }) => id === record.id),
            (row) => row.money,
          )
          const of = `${record.name} ${record.id}`
          const stands = record.audit_status === 3 && record.payee_id === payee_id
          if (!stands && record.payee_id === payee_id) expect(covered, of).toBe(0)
          const [open, rest] = [needed!.get(record.id) ?? 0, spared!.get(record.id) ?? 0]
          const takenOver = sumBy(
            takenOverDebts.filter(({ id }) => id === record.id),
            (debt) => debt.money,
          )
          const total = amountToInvoice(record, takenOver)
          expect(open + rest, of).toEqual(closeToSum(stands ? total - covered : 0))
          // A debt that needs an invoice leaves to its payments what they have taken over.
          if (stands && record.is_need_invoice)
            expect(rest, of).toEqual(closeToSum(record.invoiced_amount - takenOver))
          if (stands) expect(open * total, of).toBeGreaterThanOrEqual(0)
          count += Number(!!open) + Number(!!rest)
          sums.get(payee_id)!.unopened += open
        }
        expect(needed!.size + spared!.size).toBe(count)
      }
      const { CustomerList: rows, ...totals } = contracts('GetInvoiceCustomerList', { invoice_type: type })
      for (const [id, { unopened, opened, early }] of sums) {
        const row = rows.find(({ payee_id }: Reply) => payee_id === id)
        expect([row?.unopened_amount, row?.opened_amount, row?.pre_opened_amount].map((sum) => Number(sum ?? 0))).toEqual([closeToSum(unopened), closeToSum(opened), closeToSum(early)]) // prettier-ignore
        const add_type = type === 1 ? 'income_invoice' : 'expenditure_invoice'
        const found = finance('GetCustomerList', { add_type, pageSize: 99 }).CustomerList
        expect(Number(found.find((party: Reply) => party.id === id).balance)).toEqual(closeToSum(unopened))
      }
      expect(Number(totals.total_unopened_amount)).toEqual(
        closeToSum(sumBy(rows, (row: Reply) => row.unopened_amount)),
      )
    }
  }
  return { book, step, check }
}

test.each([1, 2, 3, 4])(
  'amounts to be invoiced stay consistent with bills and invoices after random actions (%i)',
  (seed) => runRandomSteps(openInvoices(seed)),
)
