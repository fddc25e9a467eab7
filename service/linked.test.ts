import { expect, test } from 'vitest'
import type { ModuleKey } from '../src/shared/rights'
import { grant, kinds, openBooks } from './books'
import { fillBooks } from './company'
import { account } from './records/basics/accounts'
import { counterparty } from './records/basics/counterparties'
import { receivable } from './records/money/debts'
import { openShop } from './rooms/trade/shop.testing'
import { type Ask, type Reply, openCompany } from './testing'

// Beside a record its page names others. Whoever opens it may not be allowed to open those.

/** The page of each kind of record that names others: what it asks for, and whose right opens it. */
const pages: Record<string, [module: ModuleKey, action: string, id: string, more?: object]> = {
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

/** The fields under which a reply names others, as ids or in lists, and the kind of those. */
const named: Record<string, string> = {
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
/** What a bill or debt was made from, by its kind and `relation_type`: forms send its id back, so a flag says whether it opens. */
const sources: Record<string, string> = {
  'expenditure 2': 'reimbursement',
  'expenditure 12': 'outTask',
  'payable 4': 'outTask',
}

const company = () => {
  const db = openBooks()
  fillBooks(db, '2026-03-15')
  return openCompany('2026-03-15', db)
}
const open = (ask: Ask, kind: string, id: number): Reply => {
  const [, action, field, more] = pages[kind]!
  return Object.values(ask(action, { [field]: id, ...more })).find(
    (value) => value && typeof value === 'object',
  )
}
/** The others that a page names, each with the field and their kind. */
function others(kind: string, info: Reply) {
  const fields = { ...named, cancellation_list: settled[kind] ?? '' }
  const source = sources[`${kind} ${info.relation_type}`]
  if (source && info.action_list.view_relation === '1') Object.assign(fields, { relation_id: source })
  return Object.entries(fields).flatMap(([field, of]) =>
    [info[field] ?? []]
      .flat()
      .map((each: Reply | number) => ({ field, of, id: Number(typeof each === 'object' ? each.id : each) }))
      .filter(({ id }) => id > 0),
  )
}

test('whoever may open one kind of record is told beside it of no other that its own page refuses him', () => {
  const { ask, as, book } = company()
  const debt = book.first(receivable, { amount_balance: { from: 10 } })!
  const { payee_id, id: relation_id } = debt
  const written = {
    payee_id,
    relation_id,
    relation_type: 1,
    money: 10,
    bad_amount: 4,
    income_date: '2026-03-15',
  }
  ask('FinanceService.SaveIncome', { ...written, paytype_id: book.first(account)!.id })

  // All records that there are, and what pages lead to: a bill stands among the advances, too.
  const all = Object.keys(pages).flatMap((kind) => book.ids(kinds.get(kind)!).map((id) => ({ kind, id })))
  const found = new Set(all.map(({ kind, id }) => `${kind} ${id}`))
  const told = new Set<string>()
  for (const { kind, id } of all)
    for (const { field, of, id: other } of others(kind, open(ask, kind, id))) {
      told.add(field)
      if (!found.has(`${of} ${other}`)) all.push({ kind: of, id: other })
      found.add(`${of} ${other}`)
    }
  expect([...told].toSorted()).toEqual([...Object.keys(named), 'cancellation_list', 'relation_id'].toSorted())

  const readers = Object.fromEntries(
    Object.entries(pages).map(([kind, [module]]) => [kind, as(grant([module], ['view'])).ask]),
  )
  const opens = (reader: Ask, kind: string, id: number) => {
    try {
      return open(reader, kind, id)
    } catch {
      return undefined
    }
  }
  const refused = new Set<string>()
  for (const { kind, id } of all)
    for (const { field, of, id: other } of others(kind, opens(readers[kind]!, kind, id) ?? {}))
      if (!opens(readers[kind]!, of, other)) refused.add(`${kind}: ${field}`)
  expect([...refused]).toEqual([])
})

test('beside a bill or debt an order comes to what its own page shows its reader', () => {
  const { ask, as, book, sell, receive, sale, head, line } = openShop()
  const modules = ['receivable_list', 'stock_sale_list', 'member_sale_list'] as const
  const reader = as(grant(modules, ['view', 'add']))
  const auditor = as(grant(modules, ['view', 'viewfinanceinfo']))
  const member = { customer_name: '小满', mobile: '13800000001' }
  const { id: payee_id } = book.save(counterparty, member, 0, { ours: { is_member: 1 } })
  const own = reader.ask('StockService.SaveSales', { op_type: 1, ...head, product_data: [line(4)] }).id
  const told = (id: number) => {
    receive(id, 10)
    const [{ id: receivableId }] = sale(id).receivable_list
    return [ask, auditor.ask, reader.ask].map((who) => {
      const { sales_list } = who('FinanceService.GetReceivableInfo', { receivableId }).ReceivableInfo
      return sales_list[0].total_amount
    })
  }
  expect(told(sell(4))).toEqual(['40.00', '40.00', '****'])
  expect(told(sell(4, { is_member_order: 1, payee_id }))).toEqual(['40.00', '40.00', '40.00'])
  expect(told(own)).toEqual(['40.00', '40.00', '40.00'])
})
