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
import { pettyCashAccount } from './settling'

// Money that employees hold of the company's: what they have borrowed for themselves, and petty cash.

/** What a record does, by its `category_id`: its name, and whether the employee then holds more or less. */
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
  /** The application that it was made from. */
  relation_id: idOf('fundApply'),
  attach_list: attachments,
  answers: customFieldValues,
}
export type Loan = StoredRecord<typeof shape>

const common = {
  isStaffRecord: true,
  required: { money: '输入金额不能为0', employee_id: '请选择员工', date: '账单日期不能为空' },
  amount: 'money',
  searchFields: ['remark', 'employee_name', 'sponsor_name'],
} as const

/** Money from an account to the employee, or back. */
const moves =
  (held: 'loan' | 'petty_cash', flow: number) =>
  ({ category_id, money, paytype_id: item, employee_id: party }: Loan): Effect[] => {
    const amount = loanCategories[category_id]!.sign * money
    return [
      { ledger: 'account', item, amount: -amount, flow },
      { ledger: held, party, amount },
    ]
  }
/** An application is used up as soon as a record is made from it. */
const reserves = ({ relation_id: item }: Loan): Effect[] =>
  item ? [{ ledger: 'fundApply', item, quantity: 1 }] : []

export const loan = defineKind('loan', shape, {
  ...common,
  searchFields: [...common.searchFields],
  title: '员工借款',
  dataset: 'loan',
  module: 'loan_list',
  approvalCode: 2002,
  revocationCode: 2044,
  canBeRestored: true,
  moneyFlows: [7],
  immediateEffects: reserves,
  effects: moves('loan', 7),
})

export const pettyCash = defineKind('pettyCash', shape, {
  ...common,
  searchFields: [...common.searchFields],
  title: '备用金',
  dataset: 'loan',
  module: 'petty_cash_list',
  approvalCode: 2102,
  revocationCode: 2144,
  canBeRestored: true,
  moneyFlows: [8],
  immediateEffects: reserves,
  effects: moves('petty_cash', 8),
})

/** What petty cash has paid of an expense bill. It belongs to the bill, which books it, and follows it. */
export const pettyCashUse = defineKind('pettyCashUse', shape, {
  amount: 'money',
  searchFields: [...common.searchFields],
  title: '报销备用金',
  dataset: 'loan',
  module: 'petty_cash_list',
  isStaffRecord: true,
  deriveFields({ owner_id }, book) {
    const bill = owner_id ? book.find(expenditure, owner_id, true) : undefined
    return bill ? { money: bill.petty_cash_list[0]?.money ?? 0 } : {}
  },
})

/** Shows what an expense bill takes from petty cash among the records of the employee who holds that. */
export function keepPettyCashUse(book: Book, bill: Bill, employee_id = bill.employee_id): void {
  const { petty_cash_list, date, sponsor_id, detail: remark } = bill
  const use = { category_id: 4, employee_id, money: petty_cash_list[0]?.money ?? 0, date, sponsor_id, remark }
  // How much there is left may be another matter once the bill is passed.
  const uses = bill.is_petty_cash_offset === 1 || bill.paytype_id === pettyCashAccount
  book.setSingleOwned(bill, pettyCashUse, uses ? use : undefined)
}

const held = (what: string) =>
  notBelow0(({ before }) => `${what}余额不足,该员工当前余额为${formatAmount(before.amount)}元`)
defineLedger('loan', held('借款'), { owner: 'party' })
defineLedger('petty_cash', held('备用金'), { owner: 'party' })
defineLedger('fundApply', ({ now }) => (now.quantity > 1 ? '该申请已转为借款或备用金' : undefined))

/** What somebody asks for in the staff's own program: a loan (1) or petty cash (2). */
export const fundApply = defineKind(
  'fundApply',
  {
    fund_type: int,
    employee_id: idOf('employee'),
    employee_name: text,
    money,
    detail: text,
    /** 1: the employee has confirmed that the money has come. */
    is_received: int,
    attach_list: attachments,
    /** 1 once a loan or petty cash was made from it. */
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
