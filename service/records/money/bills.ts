import {
  type CopyContext,
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  date,
  idOf,
  defineKind,
  money,
  round,
  rows,
  text,
} from '../../core'
import { concerning } from '../basics/concerning'
import { claimBilled, claimPaid } from './claims'
import { settledSince } from './copiedBills'
import { forContract, settlesContract } from './forContract'
import { coveredOf, invoiced, toInvoice } from './invoicing'
import { costsTask, madeForTask } from './taskBills'
import {
  consumedBill,
  fromPettyCash,
  numberedUse,
  pettyCashAccount,
  settle,
  settledFields,
  settlement,
  settlings,
} from './settling'

/** The categories of its side, on two levels. */
const filed = <Type extends string>(type: Type) => ({
  category_id: idOf(type),
  category_name: text,
  category_id2: idOf(type),
  category_name2: text,
})

/** The part of a bill that goes through one account. */
const partOf = (type: string) => ({
  paytype_id: idOf('account'),
  paytype_name: text,
  money,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  ...filed(type),
})

/** What goes in place of an account: advances of the counterparty, and petty cash of the claim's employee. */
const pseudoAccounts = {
  [settlings.income.advance.account]: '预收账户',
  [settlings.expenditure.advance.account]: '预付账户',
  [pettyCashAccount]: '备用金账户',
}
/** They take no charge: no account would lose it. */
const charged = ({ paytype_id }: { paytype_id: number }) =>
  paytype_id < 0 ? { charge_id: 0, charge_amount: 0 } : {}

const shapeOf = (type: string) => ({
  money,
  date,
  ...filed(type),
  paytype_id: idOf('account', { specialValues: pseudoAccounts }),
  paytype_name: text,
  /** A bill over several accounts: its rows, in place of one account and category. */
  paytype_list: rows(partOf(type)),
  detail: text,
  sponsor_id: idOf(['category.sponsor', 'employee']),
  sponsor_name: text,
  ...concerning,
  ...invoiced,
  tags: text,
  attach_list: attachments,
  answers: customFieldValues,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  ...forContract,
  ...settledFields,
})
export type Bill = StoredRecord<ReturnType<typeof shapeOf>>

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

/** What of a bill counts by itself: what it settles of debts was invoiced with those. */
const ownMoney = ({ contract_id, money, settled_list }: Bill) =>
  contract_id ? 0 : round(settled_list.reduce((rest, debt) => rest - debt.money, money))

/**
 * What it is in another book: money that came in or went out. Of debts it settles those that came there before it was paid.
 * What an advance or petty cash has paid here goes through no account there.
 */
const alone = (debts: 'receivable' | 'payable') => (bill: Bill, copying: CopyContext) => ({
  relation_id: 0,
  relation_type: 0,
  contract_id: 0,
  invoiced_amount: 0,
  advance_type: 0,
  is_receivablepayable_offset: 0,
  is_petty_cash_offset: 0,
  bad_amount: 0,
  settled_list: settledSince(bill, debts, copying),
  petty_cash_list:
    bill.paytype_id > 0 && fromPettyCash(bill) ? [{ employee_id: 0, money: fromPettyCash(bill) }] : [],
  paytype_id: Math.max(bill.paytype_id, 0),
})

const common = {
  required: { date: '账单日期不能为空' },
  amount: 'money' as const,
  type: 'advance_type' as const,
  searchFields: [...search],
  splitFields: [...parts] as [(typeof parts)[0], ...(typeof parts)[number][]],
  canBeRestored: true,
}

export const income = defineKind('income', shapeOf('category.incometype'), {
  title: '收入账单',
  dataset: 'income',
  copyOverrides: alone('receivable'),
  ...common,
  approvalCode: 1,
  revocationCode: 43,
  shareType: 1,
  module: 'income_list',
  // Who sees what members consume sees how it was paid.
  alternativeViewRights: ({ relation_type }: Pick<Bill, 'relation_type'>) =>
    relation_type === consumedBill ? 'consume_list.view' : undefined,
  moneyFlows: [1],
  deriveFields: (bill, book) => ({
    ...charged(bill),
    ...settle(settlings.income)(bill, book),
    ...coveredOf('income')(bill, book),
  }),
  migrateFields: numberedUse(settlings.income),
  immediateEffects: (bill) => settlesContract(bill, bill.money),
  effects: (bill) => [
    ...throughAccounts(bill, 1, 1),
    ...settlement(settlings.income, bill),
    ...toInvoice('income', bill, ownMoney(bill)),
  ],
})

export const expenditure = defineKind('expenditure', shapeOf('category.expendituretype'), {
  title: '支出账单',
  dataset: 'expenditure',
  copyOverrides: alone('payable'),
  ...common,
  approvalCode: 2,
  revocationCode: 44,
  shareType: 2,
  module: 'expenditure_list',
  moneyFlows: [2],
  deriveFields: (bill, book) => ({
    ...charged(bill),
    ...settle(settlings.expenditure)(bill, book),
    ...coveredOf('expenditure')(bill, book),
  }),
  migrateFields: numberedUse(settlings.expenditure),
  immediateEffects: (bill) => [
    ...claimBilled(bill),
    ...madeForTask('expenditure')(bill),
    ...settlesContract(bill, bill.money),
  ],
  effects: (bill) => [
    ...throughAccounts(bill, -1, 2),
    ...settlement(settlings.expenditure, bill),
    ...claimPaid(bill),
    ...costsTask('expenditure', bill, bill.money),
    ...toInvoice('expenditure', bill, ownMoney(bill)),
  ],
})

/** What an income and an expense bill call the same things. */
export const billSides = {
  income: {
    kind: income,
    module: 'income_list',
    id: 'incomeId',
    date: 'income_date',
    settled: 'receive_debt',
  },
  expenditure: {
    kind: expenditure,
    module: 'expenditure_list',
    id: 'expenditureId',
    date: 'expenditure_date',
    settled: 'pay_debt',
  },
} as const
export type Side = (typeof billSides)[keyof typeof billSides]
