import { approvalCodes, revocationCodes } from '../../../src/shared/approvals'
import { accountFlows } from '../../../src/shared/moneyFlows'
import { billRelationTypes } from '../../../src/shared/bills'
import { pseudoAccountIds } from '../../../src/shared/accounts'
import { shareTypes } from '../../../src/shared/shares'
import {
  type Book,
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
import { accountingDimensions } from '../masterData/accountingDimensions'
import { claimBilledEffects, claimPaidEffects } from './expenseClaims'
import { copySettledDebts } from './copiedSettlements'
import { contractFields, contractPaymentEffects } from './contractPayments'
import {
  type InvoiceLedgerSide,
  deriveInvoicedAmount,
  deriveInvoicedDebts,
  invoiceFields,
  invoiceEffects,
  invoiceLedgers,
} from './invoicing'
import { sumSettledDebts } from './openDebts'
import { taskCostEffects, taskBillCountEffects } from './taskBills'
import {
  pettyCashAmount,
  deriveSettlement,
  settlementFields,
  settlementEffects,
  settlementSides,
} from './billSettlement'

/** Category and subcategory of a bill. */
const categoryFields = <Type extends string>(type: Type) => ({
  category_id: idOf(type),
  category_name: text,
  category_id2: idOf(type),
  category_name2: text,
})

/** Fields of one row of a bill that is split over several accounts. */
const accountRowFields = (type: string) => ({
  paytype_id: idOf('account'),
  paytype_name: text,
  money,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  ...categoryFields(type),
})

/** Special account ids below 0: an advance of the counterparty pays the bill, or the petty cash of an employee. */
const pseudoAccounts = {
  [settlementSides.income.advance.account]: '预收账户',
  [settlementSides.expenditure.advance.account]: '预付账户',
  [pseudoAccountIds.pettyCash]: '备用金账户',
}
/** Removes the handling charge if a pseudo account pays: no real account would be charged. */
const clearPseudoAccountCharge = ({ paytype_id }: { paytype_id: number }) =>
  paytype_id < 0 ? { charge_id: 0, charge_amount: 0 } : {}

const billFields = (type: string) => ({
  money,
  date,
  ...categoryFields(type),
  paytype_id: idOf('account', { specialValues: pseudoAccounts }),
  paytype_name: text,
  /** The rows of a bill that is split over several accounts. The bill itself then has no account and no category. */
  paytype_list: rows(accountRowFields(type)),
  detail: text,
  sponsor_id: idOf(['category.sponsor', 'employee']),
  sponsor_name: text,
  ...accountingDimensions,
  ...invoiceFields,
  tags: text,
  attach_list: attachments,
  answers: customFieldValues,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  ...contractFields,
  ...settlementFields,
})
export type Bill = StoredRecord<ReturnType<typeof billFields>>

const searchFields = [
  'detail',
  'payee_name',
  'payee_project_name',
  'category_name',
  'sponsor_name',
  'tags',
] as const
const splitFields = ['paytype_list', 'paytype_id', 'category_id', 'category_id2'] as const

/** Builds the postings to the accounts. Pseudo accounts (ids below 0) get none. */
function accountEffects(bill: Bill, { sign, flow }: { sign: 1 | -1; flow: number }): Effect[] {
  const parts = bill.paytype_list.length
    ? bill.paytype_list
    : [{ ...bill, money: bill.money - pettyCashAmount(bill) }]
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

/**
 * Returns the postings for what is invoiced with a bill. Contracts are invoiced themselves, and so are settled debts, except
 * for those that the bill takes over.
 */
function billInvoiceEffects(side: InvoiceLedgerSide, bill: Bill): Effect[] {
  const { contract_id, money, settled_list, invoiced_list } = bill
  const amount = sumSettledDebts(invoiced_list) + money - sumSettledDebts(settled_list)
  return [
    ...invoiceEffects(side, bill, contract_id ? 0 : round(amount)),
    ...invoiced_list.map(({ id: item, payee_id: party, money }) => ({
      ledger: invoiceLedgers[side].unneededLedger,
      item,
      party,
      amount: -money,
    })),
  ]
}

/** Creates the option `deriveFields`. */
const deriveBillFields = (side: InvoiceLedgerSide) => (bill: Bill, book: Book) => {
  const settlement = deriveSettlement(settlementSides[side])(bill, book)
  return {
    ...clearPseudoAccountCharge(bill),
    ...settlement,
    ...deriveInvoicedAmount(side)(bill, book),
    ...deriveInvoicedDebts(side)({ ...bill, ...settlement }, book),
  }
}

/**
 * Builds the fields that change when a bill is copied to another book. The copy has no links to other records. It settles
 * only debts that were copied before the bill was paid. Amounts that an advance or petty cash has paid go through no account
 * there.
 */
const copyOverridesFor = (debts: 'receivable' | 'payable') => (bill: Bill, copying: CopyContext) => ({
  relation_id: 0,
  relation_type: billRelationTypes.none,
  contract_id: 0,
  invoiced_amount: 0,
  advance_type: 0,
  is_receivablepayable_offset: 0,
  is_petty_cash_offset: 0,
  bad_amount: 0,
  settled_list: copySettledDebts(bill, debts, copying),
  invoiced_list: [],
  petty_cash_list:
    bill.paytype_id > 0 && pettyCashAmount(bill) ? [{ employee_id: 0, money: pettyCashAmount(bill) }] : [],
  paytype_id: Math.max(bill.paytype_id, 0),
})

const commonOptions = {
  required: { date: '账单日期不能为空' },
  amount: 'money' as const,
  type: 'advance_type' as const,
  searchFields: [...searchFields],
  splitFields: [...splitFields] as [(typeof splitFields)[0], ...(typeof splitFields)[number][]],
  canBeRestored: true,
}

export const income = defineKind('income', billFields('category.incometype'), {
  title: '收入账单',
  dataset: 'income',
  copyOverrides: copyOverridesFor('receivable'),
  ...commonOptions,
  approvalCode: approvalCodes.income,
  revocationCode: revocationCodes.income,
  shareType: shareTypes.income,
  module: 'income_list',
  // Users who may see what members consume may also see the bills that paid for it.
  alternativeViewRights: ({ relation_type }: Pick<Bill, 'relation_type'>) =>
    relation_type === billRelationTypes.memberPayment ? 'consume_list.view' : undefined,
  moneyFlows: [accountFlows.income],
  deriveFields: deriveBillFields('income'),
  immediateEffects: (bill) => contractPaymentEffects(bill, bill.money),
  effects: (bill) => [
    ...accountEffects(bill, { sign: 1, flow: accountFlows.income }),
    ...settlementEffects(settlementSides.income, bill),
    ...billInvoiceEffects('income', bill),
  ],
})

export const expenditure = defineKind('expenditure', billFields('category.expendituretype'), {
  title: '支出账单',
  dataset: 'expenditure',
  copyOverrides: copyOverridesFor('payable'),
  ...commonOptions,
  approvalCode: approvalCodes.expense,
  revocationCode: revocationCodes.expense,
  shareType: shareTypes.expense,
  module: 'expenditure_list',
  moneyFlows: [accountFlows.expense],
  deriveFields: deriveBillFields('expenditure'),
  immediateEffects: (bill) => [
    ...claimBilledEffects(bill),
    ...taskBillCountEffects('expenditure')(bill),
    ...contractPaymentEffects(bill, bill.money),
  ],
  effects: (bill) => [
    ...accountEffects(bill, { sign: -1, flow: accountFlows.expense }),
    ...settlementEffects(settlementSides.expenditure, bill),
    ...claimPaidEffects(bill),
    ...taskCostEffects('expenditure', bill, bill.money),
    ...billInvoiceEffects('expenditure', bill),
  ],
})

/** The differences between income and expense bills: names of request and reply fields. */
export const billSides = {
  income: {
    kind: income,
    module: 'income_list',
    idField: 'incomeId',
    dateField: 'income_date',
    settledField: 'receive_debt',
  },
  expenditure: {
    kind: expenditure,
    module: 'expenditure_list',
    idField: 'expenditureId',
    dateField: 'expenditure_date',
    settledField: 'pay_debt',
  },
} as const
export type BillSide = (typeof billSides)[keyof typeof billSides]
