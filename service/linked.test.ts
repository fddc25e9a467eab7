import { expect, test } from 'vitest'
import type { ModuleKey } from '../src/shared/rights'
import { rightsFor, kinds, openDatabase } from './core'
import { fillBooks } from './sampleData'
import { account } from './records/masterData/accounts'
import { counterparty } from './records/masterData/counterparties'
import { receivable } from './records/money/debts'
import { openShop } from './features/trade/shop.testing'
import { type Ask, type Reply, openCompany } from './testing'

// Details of a record list linked records. Their reader may not be allowed to open all of these.

/** How to load the details of each kind of record that lists linked records, and the module whose right opens them. */
const details: Record<string, [module: ModuleKey, action: string, id: string, more?: object]> = {
  income: ['income_list', 'FinanceService.GetIncomeInfo', 'incomeId'],
  expenditure: ['expenditure_list', 'FinanceService.GetExpenditureInfo', 'expenditureId'],
  receivable: ['receivable_list', 'FinanceService.GetReceivableInfo', 'receivableId'],
  payable: ['payable_list', 'FinanceService.GetPayableInfo', 'payableId'],
  accountBad: ['receivable_list', 'FinanceService.GetAccountBadInfo', 'badId'],
  prereceivable: ['prereceivable_list', 'FinanceService.GetPreReceivableInfo', 'prereceivableId'],
  prepayable: ['prepayable_list', 'FinanceService.GetPrePayableInfo', 'prepayableId'],
  reimbursement: ['reimbursement_list', 'EmployeeService.GetReimbursementInfo', 'reimbursementId'],
  loan: ['loan_list', 'FinanceService.GetLoanInfo', 'loanId', { loan_type: 1 }],
  pettyCash: ['petty_cash_list', 'FinanceService.GetLoanInfo', 'loanId', { loan_type: 2 }],
  pettyCashUse: ['petty_cash_list', 'FinanceService.GetLoanInfo', 'loanId', { loan_type: 2 }],
  sales: ['stock_sale_list', 'StockService.GetSalesInfo', 'salesId'],
  purchase: ['stock_purchase_list', 'StockService.GetPurchaseInfo', 'purchaseId'],
  salesContract: ['contract_list1', 'ContractInvoiceService.GetContractInfo', 'contractId'],
  purchaseContract: ['contract_list2', 'ContractInvoiceService.GetContractInfo', 'contractId'],
  outTask: ['production_task', 'ProductionService.get_outsourcing_info', 'task_id'],
}

/** The fields of a reply that contain linked records, as ids or in lists, with the kind of these records. */
const linkFields: Record<string, string> = {
  income_id: 'income',
  income_list: 'income',
  expenditure_id: 'expenditure',
  expenditure_list: 'expenditure',
  receivable_list: 'receivable',
  hg_receivable_list: 'receivable',
  payable_list: 'payable',
  hg_payable_list: 'payable',
  bad_id: 'accountBad',
  bad_list: 'accountBad',
  prereceivable_id: 'prereceivable',
  prereceivable_list: 'prereceivable',
  prepayable_id: 'prepayable',
  prepayable_list: 'prepayable',
  petty_cash_list: 'pettyCash',
  sale_list: 'sales',
  sales_list: 'sales',
  sales_profit_list: 'sales',
  purchase_list: 'purchase',
  contract_list: 'salesContract',
}
const settled: Record<string, string> = { income: 'receivable', expenditure: 'payable' }
/**
 * The source of a bill or debt, by its kind and `relation_type`. Its id is always in the reply, because forms send it back;
 * a flag tells whether the user may open it.
 */
const sources: Record<string, string> = {
  'expenditure 2': 'reimbursement',
  'expenditure 12': 'outTask',
  'payable 4': 'outTask',
}

const company = () => {
  const db = openDatabase()
  fillBooks(db, '2026-03-15')
  return openCompany('2026-03-15', db)
}
const open = (ask: Ask, kind: string, id: number): Reply => {
  const [, action, field, more] = details[kind]!
  return Object.values(ask(action, { [field]: id, ...more })).find(
    (value) => value && typeof value === 'object',
  )
}
/** Returns the linked records in a reply, each with its field and kind. */
function linkedRecords(kind: string, info: Reply) {
  const fields = { ...linkFields, cancellation_list: settled[kind] ?? '' }
  const source = sources[`${kind} ${info.relation_type}`]
  if (source && info.action_list.view_relation === '1') Object.assign(fields, { relation_id: source })
  return Object.entries(fields).flatMap(([field, of]) =>
    [info[field] ?? []]
      .flat()
      .map((each: Reply | number) => ({ field, of, id: Number(typeof each === 'object' ? each.id : each) }))
      .filter(({ id }) => id > 0),
  )
}

test('details list only linked records that their reader may open', () => {
  const { ask, addUser, book } = company()
  const debt = book.first(receivable, { amount_balance: { from: 10 } })!
  const { payee_id, id: relation_id } = debt
  const payment = {
    payee_id,
    relation_id,
    relation_type: 1,
    money: 10,
    bad_amount: 4,
    income_date: '2026-03-15',
  }
  ask('FinanceService.SaveIncome', { ...payment, paytype_id: book.first(account)!.id })

  // All records, and those that are linked under another kind: a bill may also be listed as an advance.
  const all = Object.keys(details).flatMap((kind) => book.ids(kinds.get(kind)!).map((id) => ({ kind, id })))
  const found = new Set(all.map(({ kind, id }) => `${kind} ${id}`))
  const usedFields = new Set<string>()
  for (const { kind, id } of all)
    for (const { field, of, id: other } of linkedRecords(kind, open(ask, kind, id))) {
      usedFields.add(field)
      if (!found.has(`${of} ${other}`)) all.push({ kind: of, id: other })
      found.add(`${of} ${other}`)
    }
  expect([...usedFields].toSorted()).toEqual(
    [...Object.keys(linkFields), 'cancellation_list', 'relation_id'].toSorted(),
  )

  const readers = Object.fromEntries(
    Object.entries(details).map(([kind, [module]]) => [kind, addUser(rightsFor([module], ['view'])).ask]),
  )
  const openOrNothing = (reader: Ask, kind: string, id: number) => {
    try {
      return open(reader, kind, id)
    } catch {
      return undefined
    }
  }
  const refused = new Set<string>()
  for (const { kind, id } of all)
    for (const { field, of, id: other } of linkedRecords(kind, openOrNothing(readers[kind]!, kind, id) ?? {}))
      if (!openOrNothing(readers[kind]!, of, other)) refused.add(`${kind}: ${field}`)
  expect([...refused]).toEqual([])
})

test('a linked order shows its amount only to users who see it in the order itself', () => {
  const { ask, addUser, book, sell, receive, sale, head, line } = openShop()
  const modules = ['receivable_list', 'stock_sale_list', 'member_sale_list'] as const
  const reader = addUser(rightsFor(modules, ['view', 'add']))
  const auditor = addUser(rightsFor(modules, ['view', 'viewfinanceinfo']))
  const member = { customer_name: '小满', mobile: '13800000001' }
  const { id: payee_id } = book.create(counterparty, member, { serverOnly: { is_member: 1 } })
  const own = reader.ask('StockService.SaveSales', { op_type: 1, ...head, product_data: [line(4)] }).id
  const shownAmounts = (id: number) => {
    receive(id, 10)
    const [{ id: receivableId }] = sale(id).receivable_list
    return [ask, auditor.ask, reader.ask].map((who) => {
      const { sales_list } = who('FinanceService.GetReceivableInfo', { receivableId }).ReceivableInfo
      return sales_list[0].total_amount
    })
  }
  expect(shownAmounts(sell(4))).toEqual(['40.00', '40.00', '****'])
  expect(shownAmounts(sell(4, { is_member_order: 1, payee_id }))).toEqual(['40.00', '40.00', '40.00'])
  expect(shownAmounts(own)).toEqual(['40.00', '40.00', '40.00'])
})
