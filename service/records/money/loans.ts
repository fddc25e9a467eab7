import { approvalCodes, auditStatuses, revocationCodes } from '../../../src/shared/approvals'
import { accountFlows } from '../../../src/shared/moneyFlows'
import { loanTypes, loanCategoryIds } from '../../../src/shared/loans'
import { pseudoAccountIds } from '../../../src/shared/accounts'
import {
  type Book,
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  balance,
  int,
  date,
  fromLedger,
  idOf,
  defineDependents,
  defineKind,
  defineLedger,
  money,
  notBelow0,
  round,
  text,
  formatAmount,
} from '../../core'
import { type Bill, expenditure } from './bills'
import { findClaimEmployee, pettyCashAmount } from './billSettlement'

// Company money that employees have: loans for themselves, and petty cash.

/**
 * What a record of a loan or of petty cash does, by its `category_id`. `sign` is 1 if the employee then has more company
 * money, -1 if less.
 */
export const loanCategories: Record<number, { name: string; sign: 1 | -1 }> = {
  [loanCategoryIds.loan]: { name: '借款', sign: 1 },
  [loanCategoryIds.repayment]: { name: '还款', sign: -1 },
  [loanCategoryIds.pettyCashTaken]: { name: '取用备用金', sign: 1 },
  [loanCategoryIds.pettyCashSpent]: { name: '报销备用金', sign: -1 },
  [loanCategoryIds.pettyCashReturned]: { name: '归还备用金', sign: -1 },
}

const shape = {
  category_id: int,
  employee_id: idOf('employee'),
  employee_name: text,
  money,
  date,
  paytype_id: idOf('account'),
  paytype_name: text,
  sponsor_id: idOf(['category.sponsor', 'employee']),
  sponsor_name: text,
  remark: text,
  /** The fund request that the record was made from. */
  relation_id: idOf('fundApply'),
  attach_list: attachments,
  answers: customFieldValues,
}
export type Loan = StoredRecord<typeof shape>

const commonOptions = {
  isStaffRecord: true,
  required: { money: '输入金额不能为0', employee_id: '请选择员工', date: '账单日期不能为空' },
  amount: 'money',
  searchFields: ['remark', 'employee_name', 'sponsor_name'],
} as const

/**
 * Builds the postings between the account and the employee's balance. A repayment lowers all that the employee owes. It
 * belongs to no particular loan.
 */
const loanEffects =
  (employeeLedger: 'loan' | 'petty_cash', flow: number) =>
  ({ category_id, money, paytype_id: accountId, employee_id: party }: Loan): Effect[] => {
    const amount = loanCategories[category_id]!.sign * money
    return [
      { ledger: 'account', item: accountId, amount: -amount, flow },
      { ledger: employeeLedger, party, amount },
    ]
  }
/** Marks the fund request as used, as soon as a record is made from it. */
const fundRequestEffects = ({ relation_id: item }: Loan): Effect[] =>
  item ? [{ ledger: 'fundApply', item, quantity: 1 }] : []

export const loan = defineKind('loan', shape, {
  ...commonOptions,
  searchFields: [...commonOptions.searchFields],
  title: '员工借款',
  dataset: 'loan',
  module: 'loan_list',
  approvalCode: approvalCodes.loan,
  revocationCode: revocationCodes.loan,
  canBeRestored: true,
  moneyFlows: [accountFlows.loan],
  immediateEffects: fundRequestEffects,
  effects: loanEffects('loan', accountFlows.loan),
})

export const pettyCash = defineKind('pettyCash', shape, {
  ...commonOptions,
  searchFields: [...commonOptions.searchFields],
  title: '备用金',
  dataset: 'loan',
  module: 'petty_cash_list',
  approvalCode: approvalCodes.pettyCash,
  revocationCode: revocationCodes.pettyCash,
  canBeRestored: true,
  moneyFlows: [accountFlows.pettyCash],
  immediateEffects: fundRequestEffects,
  effects: loanEffects('petty_cash', accountFlows.pettyCash),
})

/**
 * What petty cash has paid of an expense bill, as an entry in the employee's list. The bill owns it and makes the postings.
 */
export const pettyCashUse = defineKind('pettyCashUse', shape, {
  amount: 'money',
  searchFields: [...commonOptions.searchFields],
  title: '报销备用金',
  dataset: 'loan',
  module: 'petty_cash_list',
  isStaffRecord: true,
})

/** Updates the entry for an expense bill in an employee's petty cash list. Removes the entry if the bill uses no petty cash. */
export function recordPettyCashUse(book: Book, bill: Bill): void {
  const { date, sponsor_id, detail: remark } = bill
  const use = {
    category_id: loanCategoryIds.pettyCashSpent,
    employee_id: findClaimEmployee(bill, book) ?? bill.employee_id,
    money: pettyCashAmount(bill),
    date,
    sponsor_id,
    remark,
  }
  // The entry exists even with the amount 0: there may be more petty cash when the bill is approved.
  const usesPettyCash = bill.is_petty_cash_offset === 1 || bill.paytype_id === pseudoAccountIds.pettyCash
  book.replaceSingleOwned(bill, pettyCashUse, usesPettyCash ? use : undefined)
}
defineDependents(expenditure, (bill, book) => recordPettyCashUse(book, bill))

/**
 * Returns how much of an employee's petty cash can still pay for something, in yuan. What bills that await approval will use
 * is subtracted.
 */
export function availablePettyCash({ withHiddenRecords: book }: Book, employee_id: number): number {
  const where = { employee_id, audit_status: auditStatuses.pending }
  const { money: pendingUse } = book.totals(pettyCashUse, { where }, 'money')
  return Math.max(0, round(balance(book, 'petty_cash', { party: employee_id }).amount - pendingUse))
}

const notOverdrawn = (what: string) =>
  notBelow0(({ before }) => `${what}余额不足,该员工当前余额为${formatAmount(before.amount)}元`)
defineLedger('loan', notOverdrawn('借款'), { owner: 'party' })
defineLedger('petty_cash', notOverdrawn('备用金'), { owner: 'party' })
defineLedger('fundApply', ({ now }) => (now.quantity > 1 ? '该申请已转为借款或备用金' : undefined))

/** A fund request that an employee has sent from the staff app: for a loan (`fund_type` 1) or petty cash (2). */
export const fundApply = defineKind(
  'fundApply',
  {
    fund_type: int,
    employee_id: idOf('employee'),
    employee_name: text,
    money,
    detail: text,
    /** 1: the employee has confirmed that the money has arrived. */
    is_received: int,
    attach_list: attachments,
    /** 1 if a loan or petty cash record was made from the request. */
    transferred: fromLedger('fundApply', 'quantity'),
  },
  {
    title: '资金申请',
    dataset: 'loan',
    variantTitles: { [loanTypes.loan]: '借款申请', [loanTypes.pettyCash]: '备用金申请' },
    type: 'fund_type',
    variantField: 'fund_type',
    isStaffRecord: true,
    amount: 'money',
    searchFields: ['employee_name', 'detail'],
    approvalCode: approvalCodes.fundRequest,
    lockReason: ({ transferred }) => (transferred ? '该申请已转为借款或备用金,不能删除' : undefined),
  },
)
export type FundApply = StoredRecord<(typeof fundApply)['shape']>
