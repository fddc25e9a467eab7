import { isDeepStrictEqual } from 'node:util'
import { allocateInOrder } from '../../../src/shared/allocateInOrder'
import { hasApprovedVersion, isApproved } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { pseudoAccountIds } from '../../../src/shared/accounts'
import {
  type Book,
  type Effect,
  balance,
  balancesBy,
  int,
  kinds,
  idOf,
  money,
  serverOnly,
  refuse,
  round,
  rows,
  text,
  formatAmount,
} from '../../core'
import { advanceTypes, advanceTypeNames, deriveVoucherNumber } from './advances'
import { debtReference, debtFlows, wasEverOverpaid } from './debts'
import {
  type OpenDebt,
  type SettledDebt,
  allocateToDebts,
  findOpenDebts,
  canOverpay,
  requireWithinOpenAmounts,
  sumSettledDebts,
} from './openDebts'

// A bill doesn't only move money through an account. It can also settle debts, and an advance or petty cash can pay it. The
// amounts depend on the balances at the time when the bill takes effect.

/**
 * For income and expense bills: the debts that they settle, the built-in category of bills that do nothing else, and the advance
 * that can pay them in place of an account.
 */
export const settlementSides = {
  income: {
    ledger: 'receivable',
    debt: '应收款',
    debtCategory: '收回应收款',
    advance: { account: pseudoAccountIds.advanceReceived, ledger: 'prereceivable' },
  },
  expenditure: {
    ledger: 'payable',
    debt: '应付款',
    debtCategory: '偿还应付款',
    advance: { account: pseudoAccountIds.advancePaid, ledger: 'prepayable' },
  },
} as const
export type SettlementSide = (typeof settlementSides)[keyof typeof settlementSides]
export const getSettlementSide = (kind: { name: string }): SettlementSide =>
  settlementSides[kind.name as keyof typeof settlementSides]

/** Returns why a bill can't settle debts: its money has already paid for something else. Returns a falsy value if it can. */
export const settlementError = ({
  contract_id,
  relation_type,
}: Pick<Bill, 'contract_id' | 'relation_type'>) =>
  contract_id
    ? '该账单已用于合同,不能核销'
    : relation_type === billRelationTypes.memberTopUp && '会员充值的账单已计入会员余额,不能核销'

/** The fields of a bill that say what it settles and what pays it. */
export const settlementFields = {
  /**
   * Type of the advance that pays the bill in place of an account, or 0. Such a bill has a `voucher_no` like a record of an
   * advance.
   */
  advance_type: int,
  voucher_no: serverOnly(text),
  /** The record that the bill was made from, and its kind, such as 1 for a debt and 2 for an expense claim. */
  relation_id: idOf(['receivable', 'payable', 'reimbursement', 'outTask'], { isWeak: true }),
  relation_type: int,
  /** 1: the bill also settles the counterparty's open debts, in the company's order. */
  is_receivablepayable_offset: int,
  /** Part of the debt `relation_id` that is written off with this bill. */
  bad_amount: money,
  /** 1: the petty cash of the claim's employee pays as much of the bill as it can. */
  is_petty_cash_offset: int,
  /** The debts that the bill settles: calculated from the fields above, or chosen by the user. */
  settled_list: serverOnly(rows({ id: debtReference, payee_id: int, money, bad_amount: money })),
  /** The settled debts that need no invoice themselves, with the amounts that are invoiced with this bill. */
  invoiced_list: serverOnly(rows({ id: debtReference, payee_id: int, money })),
  /** What an employee's petty cash has paid of the bill. `employee_id` is 0 if the bill is a copy from another book. */
  petty_cash_list: serverOnly(rows({ employee_id: int, money })),
}

interface Bill {
  id: number
  category_name: string
  paytype_list: { category_name: string }[]
  audit_status: number
  contract_id: number
  advance_type: number
  voucher_no: string
  add_time: string
  money: number
  paytype_id: number
  date: string
  payee_id: number
  payee_project_id: number
  /** The employee whose petty cash pays, if the bill isn't made from an expense claim. */
  employee_id: number
  relation_id: number
  relation_type: number
  is_receivablepayable_offset: number
  bad_amount: number
  is_petty_cash_offset: number
  settled_list: { id: number; payee_id: number; money: number; bad_amount: number }[]
  petty_cash_list: { employee_id: number; money: number }[]
}

/**
 * Returns a function for the option `deriveFields` of bills, which runs each time a bill is saved or approved.
 * - The function calculates which debts the bill settles, and how much petty cash pays.
 * - It refuses a bill that exceeds the open debt, the advance or the petty cash.
 */
export const deriveSettlement = (side: SettlementSide) => (bill: Bill, book: Book) => {
  const advance_type = bill.paytype_id === side.advance.account ? bill.advance_type || advanceTypes.goods : 0
  if (advance_type) requireAdvanceBalance(side, { ...bill, advance_type }, book)
  const previous = findPreviousBill(side, bill, book)
  return {
    advance_type,
    ...deriveAdvanceNumber(side)({ ...bill, advance_type }, book),
    settled_list: calculateSettledDebts(side, { ...bill, advance_type }, book, previous),
    // Petty cash pays expenses only.
    petty_cash_list: side === settlementSides.expenditure ? calculatePettyCashUse(bill, book, previous) : [],
  }
}

/** Creates a function that returns the `voucher_no` of a bill if an advance pays it, and no field for other bills. */
const deriveAdvanceNumber =
  ({ advance: { ledger } }: SettlementSide) =>
  (bill: Pick<Bill, 'id' | 'advance_type' | 'voucher_no' | 'add_time'>, book: Book) =>
    bill.advance_type ? deriveVoucherNumber(ledger)(bill, book) : {}

const billKind = (side: SettlementSide) =>
  kinds.get(side === settlementSides.income ? 'income' : 'expenditure')!

/** Returns the bill as it was last saved, with its correction if one awaits approval. */
const findLastSaved = (side: SettlementSide, { id }: Bill, book: Book) =>
  book.find(billKind(side), id, { includeDeleted: true, withCorrection: true })

/** Returns the approved version of the bill, also while its correction awaits approval, or undefined if there is none. */
function findApprovedVersion(side: SettlementSide, { id }: Bill, book: Book): Bill | undefined {
  const stored = book.find(billKind(side), id)
  return stored && isApproved(stored) ? (stored as unknown as Bill) : undefined
}

/**
 * Returns the bill as it was last saved, if it has moved money before. Such a bill keeps what it has settled and used, as
 * long as it pays the same, whatever the balances are now. Returns undefined for a new bill and for one that is restored
 * from the recycle bin.
 */
function findPreviousBill(side: SettlementSide, bill: Bill, book: Book): Bill | undefined {
  const lastSaved = findLastSaved(side, bill, book)
  if (!lastSaved || lastSaved.is_recyclebin) return
  const [movement] = book.query(
    `select 1 from movements
     where record = @id and book = @book and ledger in ('account', 'petty_cash', @ledger) limit 1`,
    { id: bill.id, ledger: side.advance.ledger },
  )
  return hasApprovedVersion(lastSaved) || movement ? (lastSaved as unknown as Bill) : undefined
}

/** Fields that determine whose debts a bill settles. */
const selectionFields = ['settled_list', 'payee_id'] as const
/** Fields that determine which debts a bill settles, and with which amounts. */
const paymentFields = [
  ...selectionFields,
  'money',
  'bad_amount',
  'advance_type',
  'is_receivablepayable_offset',
] as const
/** Returns whether these fields of a bill have the same values as in another version of it. */
const isUnchanged = (previous: Bill | undefined, bill: Bill, ...names: (keyof Bill)[]): previous is Bill =>
  !!previous && names.every((name) => isDeepStrictEqual(previous[name], bill[name]))

function requireAdvanceBalance({ advance: { ledger } }: SettlementSide, bill: Bill, book: Book): void {
  const { id: without, payee_id: party, advance_type } = bill
  if (!party) refuse('请选择来往单位')
  const available = balance(book, ledger, { item: advance_type, party, without }).amount
  if (available < bill.money)
    refuse(`金额不能大于${advanceTypeNames[ledger][advance_type]}余额${available.toFixed(2)}`)
}

/**
 * Calculates which debts a bill settles, and with which amounts. A bill that was in effect before keeps them as long as it
 * pays the same.
 */
function calculateSettledDebts(
  side: SettlementSide,
  bill: Bill,
  book: Book,
  previous: Bill | undefined,
): Bill['settled_list'] {
  const { payee_id, settled_list } = bill
  const isAutomatic = bill.is_receivablepayable_offset === 1
  const isSameSelection = isUnchanged(previous, bill, ...selectionFields)
  const isSamePayment = isUnchanged(previous, bill, ...paymentFields)
  const selectsDebts = isAutomatic && !settled_list.length
  const isSameAsApproved = isUnchanged(findApprovedVersion(side, bill, book), bill, ...paymentFields)
  if (isSameAsApproved && !selectsDebts) return settled_list
  // A bill that was made from a debt settles only this one.
  if (bill.relation_type === billRelationTypes.debt && bill.relation_id)
    return [settleRelatedDebt(side, bill, book, { isSamePayment })]

  const settlesOpenDebts = isAutomatic && book.settings.income_expenditure_offset_receivable_payable === 1
  if (!payee_id || (!settlesOpenDebts && !sumSettledDebts(settled_list))) return []
  const refusal = settlementError(bill)
  if (refusal) refuse(refusal)

  const settledDebts = isAutomatic
    ? settleAutomatically(side, bill, book, { settlesOpenDebts, isSamePayment })
    : settleSelectedDebts(side, bill, book, {
        isSamePayment,
        wasInEffect: isSameSelection && isApproved(previous),
      })
  return settledDebts.map(({ id, money, bad_amount = 0 }) => ({ id, payee_id, money, bad_amount }))
}

/** Settles the debt that a bill was made from. Refuses more than its open amount, unless the company allows it. */
function settleRelatedDebt(
  { ledger, debt: debtTitle }: SettlementSide,
  { id: billId, relation_id: debtId, money, bad_amount }: Bill,
  book: Book,
  { isSamePayment }: { isSamePayment: boolean },
): Bill['settled_list'][number] {
  const [debtBalance] = balancesBy(book, ledger, 'party', { item: debtId, without: billId })
  const [payee_id, { amount: openAmount }] = debtBalance ?? refuse(`${debtTitle}不存在或已撤回`)
  // The open amount of a credit is below 0. In both cases, too much is settled if the rest has the opposite sign.
  const rest = round(openAmount - money - bad_amount)
  const isOverpaid = !openAmount || openAmount * rest < 0
  const canBeOverpaid = canOverpay(book, openAmount, isSamePayment) && !bad_amount
  if (isOverpaid && !canBeOverpaid) refuse(`金额不能大于${debtTitle}余额${openAmount.toFixed(2)}`)
  if (openAmount * money < 0 || openAmount * bad_amount < 0)
    refuse(`金额的正负须与${debtTitle}余额${openAmount.toFixed(2)}一致`)
  return { id: debtId, payee_id, money, bad_amount }
}

/**
 * Settles open debts of the counterparty with a bill: first those that the bill has settled before, in their order, then
 * the others if `settlesOpenDebts` is true. A payment whose amount hasn't changed keeps its debts, if others haven't paid them meanwhile.
 * If the company lets payments exceed a debt, the rest of a bill that only pays debts also goes to the last one.
 * Refuses if there are no open debts any more, because another user has entered the same payment.
 */
function settleAutomatically(
  side: SettlementSide,
  bill: Bill,
  book: Book,
  { settlesOpenDebts, isSamePayment }: { settlesOpenDebts: boolean; isSamePayment: boolean },
): SettledDebt[] {
  const { ledger, debt: debtTitle } = side
  const openDebts = findOpenDebts(book, ledger, bill.payee_id, bill.id, bill)
  const isStillOpen = ({ id, money }: SettledDebt) =>
    openDebts.some((debt) => debt.id === id && debt.open >= money)
  const keepsDebts = isSamePayment && bill.settled_list.length > 0 && bill.settled_list.every(isStillOpen)
  const formerDebts = bill.settled_list.flatMap(({ id }) => openDebts.find((debt) => debt.id === id) ?? [])
  const otherDebts =
    settlesOpenDebts && !keepsDebts ? openDebts.filter((debt) => !formerDebts.includes(debt)) : []
  const settledDebts = allocateToDebts([...formerDebts, ...otherDebts], bill.money)
  const lastDebt =
    settledDebts.at(-1) ??
    refuse(`该来往单位已没有未核销的${debtTitle},请核对是否重复记账,或关闭“抵消${debtTitle}”`)
  requireAdvanceWithinDebts(side, bill, settledDebts)
  if (onlyPaysDebts(side, bill) && canOverpay(book, lastDebt.money))
    lastDebt.money = round(lastDebt.money + bill.money - sumSettledDebts(settledDebts))
  return settledDebts
}

/** Returns whether the bill, or each part of a split bill, has the built-in category for payments of debts. */
const onlyPaysDebts = ({ debtCategory }: SettlementSide, bill: Bill) =>
  (bill.paytype_list.length ? bill.paytype_list : [bill]).every(
    ({ category_name }) => category_name === debtCategory,
  )

/**
 * Settles the debts that the user has selected for a bill. Refuses more than their open amounts, unless the bill was in effect
 * with these debts before (`wasInEffect`).
 */
function settleSelectedDebts(
  side: SettlementSide,
  bill: Bill,
  book: Book,
  { isSamePayment, wasInEffect }: { isSamePayment: boolean; wasInEffect: boolean },
): SettledDebt[] {
  const { ledger, debt: debtTitle } = side
  const openDebts = findOpenDebts(book, ledger, bill.payee_id, bill.id)
  const selected = adjustToAmount(side, bill, book, openDebts)
  if (wasInEffect) return selected
  const wasOverpaid = isSamePayment && selected.some(({ id }) => wasEverOverpaid(book, ledger, id))
  requireWithinOpenAmounts(book, debtTitle, openDebts, selected, { isPayment: true, wasOverpaid })
  return selected
}

/**
 * Returns the selected debts of a bill with amounts that fit the amount of the bill, which the user may have corrected:
 * - A bill settles no more than its amount. The last debts get less. Those that get nothing stay in the list, so that they get
 *   their part again if the amount was a typing error.
 * - If the whole bill was for these debts, they also get what was added, up to their open amounts.
 */
function adjustToAmount(side: SettlementSide, bill: Bill, book: Book, openDebts: OpenDebt[]): SettledDebt[] {
  const { money, settled_list } = bill
  const settledSum = sumSettledDebts(settled_list)
  if (settledSum > money) {
    const amounts = allocateInOrder(
      settled_list.map((debt) => debt.money),
      money,
    )
    return settled_list.map((debt, index) => ({ ...debt, money: amounts[index]! }))
  }

  const wasOnlyForDebts = findLastSaved(side, bill, book)?.money === settledSum
  if (!wasOnlyForDebts || settledSum === money) return settled_list
  const openAmountsById = new Map(openDebts.map(({ id, open }) => [id, open]))
  const additions = allocateInOrder(
    settled_list.map(({ id, money, bad_amount }) => (openAmountsById.get(id) ?? 0) - money - bad_amount),
    round(money - settledSum),
  )
  const adjusted = settled_list.map((debt, index) => ({
    ...debt,
    money: round(debt.money + additions[index]!),
  }))
  requireAdvanceWithinDebts(side, bill, adjusted)
  return adjusted
}

/** Refuses a bill if an advance pays more than the settled debts, because the counterparty would lose the rest. */
function requireAdvanceWithinDebts(
  { debt: debtTitle, advance }: SettlementSide,
  { paytype_id, money }: Bill,
  settledDebts: SettledDebt[],
): void {
  const settledSum = sumSettledDebts(settledDebts)
  if (paytype_id === advance.account && settledSum < money)
    refuse(`金额不能大于所核销${debtTitle}的余额${formatAmount(settledSum)}`)
}

/** Calculates how much of an expense bill an employee's petty cash pays. Returns an empty list if it pays nothing. */
function calculatePettyCashUse(bill: Bill, book: Book, previous: Bill | undefined): Bill['petty_cash_list'] {
  const isPaidByPettyCash = bill.paytype_id === pseudoAccountIds.pettyCash
  // In a bill that was copied from another book, petty cash without an employee remains.
  if (!isPaidByPettyCash && bill.is_petty_cash_offset !== 1)
    return bill.petty_cash_list
      .filter(({ employee_id }) => !employee_id)
      .map((row) => ({ ...row, money: Math.min(row.money, bill.money) }))

  const employee_id = findClaimEmployee(bill, book) ?? bill.employee_id
  const available = balance(book, 'petty_cash', { party: employee_id, without: bill.id }).amount
  if (isPaidByPettyCash) {
    if (available < bill.money) refuseInsufficientPettyCash(available)
    return bill.money > 0 ? [{ employee_id, money: bill.money }] : []
  }
  // If the bill pays the same as before, it doesn't use more petty cash than before.
  const isSamePayment = isUnchanged(
    previous,
    bill,
    'money',
    'employee_id',
    'relation_id',
    'is_petty_cash_offset',
  )
  const limit = isSamePayment ? pettyCashAmount(previous) : Infinity
  const money = Math.min(available, bill.money, limit)
  return money > 0 ? [{ employee_id, money }] : []
}

/** Returns the id of the employee whose expense claim the bill pays, or undefined if it pays none. */
export function findClaimEmployee(
  { relation_type, relation_id }: Pick<Bill, 'relation_type' | 'relation_id'>,
  book: Book,
): number | undefined {
  if (relation_type !== billRelationTypes.expenseClaim) return
  const [claim] = book.query<{ employee_id: number }>(
    'select employee_id from records where id = @id and book = @book and employee_id > 0',
    { id: relation_id },
  )
  return claim?.employee_id
}

/** Refuses a bill that needs more petty cash than the employee has. The reply contains the balance for the form. */
export const refuseInsufficientPettyCash = (available: number) =>
  refuse(`金额不能大于备用金余额${formatAmount(available)}`, { petty_cash_amount: available })

/** Returns how much of a bill an employee's petty cash has paid, in yuan. This part goes through no account. */
export const pettyCashAmount = ({ petty_cash_list }: Bill) => petty_cash_list[0]?.money ?? 0

/**
 * Returns the ledger postings for the debts that a bill settles, and for the advance or petty cash that pays the bill. The
 * bill must contain the amounts that `deriveSettlement` calculates.
 */
export function settlementEffects({ ledger, advance }: SettlementSide, bill: Bill): Effect[] {
  const effects: Effect[] = []
  for (const { id: item, payee_id: party, money, bad_amount } of bill.settled_list)
    effects.push(
      { ledger, item, party, amount: -money, flow: debtFlows.paid },
      { ledger, item, party, amount: -bad_amount, flow: debtFlows.writtenOff },
    )
  if (bill.paytype_id === advance.account)
    effects.push({
      ledger: advance.ledger,
      item: bill.advance_type || advanceTypes.goods,
      party: bill.payee_id,
      amount: -bill.money,
    })
  for (const { employee_id: party, money } of bill.petty_cash_list)
    // Petty cash in a copy from another book has no employee, whose balance could change.
    if (party) effects.push({ ledger: 'petty_cash', party, amount: -money })
  return effects
}
