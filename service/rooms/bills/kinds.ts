import {
  answers,
  attachments,
  code,
  date,
  kind,
  money,
  rows,
  text,
  type Effect,
  type Stored,
} from '../../books'
import { fromPettyCash, settle, settledFields, settlement, settlings } from '../settlement/settling'

/** The part of a bill that goes through one account. */
export const part = {
  paytype_id: code,
  paytype_name: text,
  money,
  charge_id: code,
  charge_amount: money,
  category_id: code,
  category_name: text,
  category_id2: code,
  category_name2: text,
}

const shape = {
  money,
  date,
  category_id: code,
  category_name: text,
  category_id2: code,
  category_name2: text,
  paytype_id: code,
  paytype_name: text,
  /** A bill over several accounts: its rows, in place of one account and category. */
  paytype_list: rows(part),
  detail: text,
  sponsor_id: code,
  sponsor_name: text,
  payee_id: code,
  payee_name: text,
  payee_project_id: code,
  payee_project_name: text,
  project_id: code,
  project_name: text,
  department_id: code,
  department_name: text,
  employee_id: code,
  is_need_invoice: code,
  tags: text,
  attach_list: attachments,
  answers,
  charge_id: code,
  charge_amount: money,
  ...settledFields,
}
export type Bill = Stored<typeof shape>

const search = ['detail', 'payee_name', 'category_name', 'sponsor_name', 'tags'] as const
const parts = ['paytype_list', 'paytype_id', 'category_id', 'category_id2'] as const

/** Money into the accounts, or out of them; the pseudo accounts below 0 are no accounts. */
function throughAccounts(bill: Bill, sign: 1 | -1, flow: number): Effect[] {
  const parts = bill.paytype_list.length
    ? bill.paytype_list
    : [{ ...bill, money: bill.money - fromPettyCash(bill) }]
  return parts
    .filter((part) => part.paytype_id > 0)
    .map(({ paytype_id, money, charge_amount }) => ({
      ledger: 'account',
      item: paytype_id,
      amount: sign * money,
      charge: charge_amount,
      flow,
    }))
}

export const income = kind('income', shape, {
  amount: 'money',
  search: [...search],
  parts: [...parts],
  approval: 1,
  module: 'income_list',
  flows: [1],
  derive: settle(settlings.income),
  effects: (bill) => [...throughAccounts(bill, 1, 1), ...settlement(settlings.income, bill)],
})

export const expenditure = kind('expenditure', shape, {
  amount: 'money',
  search: [...search],
  parts: [...parts],
  approval: 2,
  module: 'expenditure_list',
  flows: [2],
  derive: settle(settlings.expenditure),
  effects: (bill) => [...throughAccounts(bill, -1, 2), ...settlement(settlings.expenditure, bill)],
})

/** What an income and an expense bill call the same things. */
export const billSides = {
  Income: {
    kind: income,
    module: 'income_list',
    id: 'incomeId',
    date: 'income_date',
    settled: 'receive_debt',
  },
  Expenditure: {
    kind: expenditure,
    module: 'expenditure_list',
    id: 'expenditureId',
    date: 'expenditure_date',
    settled: 'pay_debt',
  },
} as const
