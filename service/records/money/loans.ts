import {
  type Book,
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  money,
  notBelow0,
  text,
  formatAmount,
} from '../../core'
import { type Bill, expenditure } from './bills'
import { pettyCashAccountId } from './billSettlement'

// Company money that employees have: loans for themselves, and petty cash.

/**
 * What a record of a loan or of petty cash does, by its `category_id`. `sign` is 1 if the employee then has more company
 * money, -1 if less.
 */
export const loanCategories: Record<number, { name: string; sign: 1 | -1 }> = {
  1: { name: '借款', sign: 1 },
  2: { name: '还款', sign: -1 },
  3: { name: '取用备用金', sign: 1 },
  4: { name: '报销备用金', sign: -1 },
  5: { name: '归还备用金', sign: -1 },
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

/** Builds the postings between the account and the employee's balance. */
const loanEffects =
  (notOverdrawn: 'loan' | 'petty_cash', flow: number) =>
  ({ category_id, money, paytype_id: item, employee_id: party }: Loan): Effect[] => {
    const amount = loanCategories[category_id]!.sign * money
    return [
      { ledger: 'account', item, amount: -amount, flow },
      { ledger: notOverdrawn, party, amount },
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
  approvalCode: 2002,
  revocationCode: 2044,
  canBeRestored: true,
  moneyFlows: [7],
  immediateEffects: fundRequestEffects,
  effects: loanEffects('loan', 7),
})

export const pettyCash = defineKind('pettyCash', shape, {
  ...commonOptions,
  searchFields: [...commonOptions.searchFields],
  title: '备用金',
  dataset: 'loan',
  module: 'petty_cash_list',
  approvalCode: 2102,
  revocationCode: 2144,
  canBeRestored: true,
  moneyFlows: [8],
  immediateEffects: fundRequestEffects,
  effects: loanEffects('petty_cash', 8),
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
  deriveFields({ owner_id }, book) {
    const bill = owner_id ? book.find(expenditure, owner_id, true) : undefined
    return bill ? { money: bill.petty_cash_list[0]?.money ?? 0 } : {}
  },
})

/**
 * Updates the entry for an expense bill in an employee's petty cash list. Call it after each save of the bill. Removes the
 * entry if the bill uses no petty cash.
 * - `employee_id`: the employee with the petty cash. For a bill that pays an expense claim, pass the employee of the claim.
 */
export function syncPettyCashUse(book: Book, bill: Bill, employee_id = bill.employee_id): void {
  const { petty_cash_list, date, sponsor_id, detail: remark } = bill
  const use = { category_id: 4, employee_id, money: petty_cash_list[0]?.money ?? 0, date, sponsor_id, remark }
  // The entry exists even with the amount 0: there may be more petty cash when the bill is approved.
  const uses = bill.is_petty_cash_offset === 1 || bill.paytype_id === pettyCashAccountId
  book.setSingleOwned(bill, pettyCashUse, uses ? use : undefined)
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
    variantTitles: { 1: '借款申请', 2: '备用金申请' },
    type: 'fund_type',
    variantField: 'fund_type',
    isStaffRecord: true,
    amount: 'money',
    searchFields: ['employee_name', 'detail'],
    approvalCode: 2302,
    lockReason: ({ transferred }) => (transferred ? '该申请已转为借款或备用金,不能删除' : undefined),
  },
)
export type FundApply = StoredRecord<(typeof fundApply)['shape']>
