import { isDeepStrictEqual } from 'node:util'
import {
  type Book,
  type Effect,
  balance,
  balances,
  int,
  idOf,
  money,
  serverOnly,
  refuse,
  round,
  rows,
  text,
  formatAmount,
} from '../../core'
import { advance, advanceNames, numbered } from './advances'
import { aDebt, debtFlows, hasStoodAt } from './debts'
import { type Settled, inOrder, openDebts, paysBeyond, refuseBeyond, sumOf } from './openDebts'

// A bill may do more than move money through an account: settle what is owed, and use up money that a counterparty
// or an employee holds already. How far it does depends on the books as they stand when it takes effect.

/** What an income and an expense bill settle, and the advances that may pay for them in an account's place. */
export const settlings = {
  income: {
    ledger: 'receivable',
    debt: '应收款',
    advance: { account: -1, ledger: 'prereceivable' },
  },
  expenditure: {
    ledger: 'payable',
    debt: '应付款',
    advance: { account: -2, ledger: 'prepayable' },
  },
} as const
export type Settling = (typeof settlings)[keyof typeof settlings]
export const settlingOf = (kind: { name: string }): Settling => settlings[kind.name as keyof typeof settlings]

/** The pseudo account of the petty cash that an employee holds. */
export const pettyCashAccount = -3

/** The `relation_type` of what a member has paid in cash for what it consumes. */
export const consumedBill = 11
/** The same of a bill whose money lies on its member's card, and pays for nothing yet. */
export const rechargeBill = 13

/** Why the money of a bill settles no debts: it has paid for something else. */
export const usedFor = ({ contract_id, relation_type }: Pick<Bill, 'contract_id' | 'relation_type'>) =>
  contract_id
    ? '该账单已用于合同,不能核销'
    : relation_type === rechargeBill && '会员充值的账单已计入会员余额,不能核销'

export const settledFields = {
  /** Which money held in advance pays for it, in an account's place: it has a number among the records of that then. */
  advance_type: int,
  voucher_no: serverOnly(text),
  /** The record that the bill was made from, and its kind: 1 a debt, 2 an expense claim. */
  relation_id: idOf(['receivable', 'payable', 'reimbursement', 'outTask'], { isWeak: true }),
  relation_type: int,
  /** 1: it also settles what is open between the company and the counterparty, oldest first. */
  is_receivablepayable_offset: int,
  /** The part of the debt that it was made from which nobody will pay any more. */
  bad_amount: money,
  /** 1: the petty cash of the claim's employee pays as much of it as there is. */
  is_petty_cash_offset: int,
  /** The debts that it settles: those that follow from the above, or else those that somebody chose. */
  settled_list: serverOnly(rows({ id: aDebt, payee_id: int, money, bad_amount: money })),
  /** What an employee's petty cash has paid of it; nobody's in the copy of a bill for which another book has that. */
  petty_cash_list: serverOnly(rows({ employee_id: int, money })),
}

interface Bill {
  id: number
  audit_status: number
  contract_id: number
  advance_type: number
  voucher_no: string
  add_time: string
  money: number
  paytype_id: number
  payee_id: number
  /** Whose petty cash pays, where no claim tells. */
  employee_id: number
  relation_id: number
  relation_type: number
  is_receivablepayable_offset: number
  bad_amount: number
  is_petty_cash_offset: number
  settled_list: { id: number; payee_id: number; money: number; bad_amount: number }[]
  petty_cash_list: { employee_id: number; money: number }[]
}

/** Works out what a bill settles and uses up; refuses what is not there. */
export const settle = (of: Settling) => (bill: Bill, book: Book) => {
  const advance_type = bill.paytype_id === of.advance.account ? bill.advance_type || advance.goods : 0
  if (advance_type) useAdvance(of, { ...bill, advance_type }, book)
  const before = formerly(of, bill, book)
  return {
    advance_type,
    ...numberedUse(of)({ ...bill, advance_type }, book),
    settled_list: settledDebts(of, bill, book, before),
    // Only an expense is paid by it.
    petty_cash_list: of === settlings.expenditure ? usedPettyCash(bill, book, before) : [],
  }
}

/** The number of a bill that an advance has paid. */
export const numberedUse =
  ({ advance: { ledger } }: Settling) =>
  (bill: Pick<Bill, 'id' | 'advance_type' | 'voucher_no' | 'add_time'>, book: Book) =>
    bill.advance_type ? numbered(ledger)(bill, book) : {}

/** A bill as it was saved last, and whether it stands so in the books. */
type Former = Bill & { stands: boolean }

/**
 * What a bill was, if money has ever moved by it: what it has settled or used up then stays so while it pays the same,
 * whatever is owed or held since. One out of the recycle bin begins anew.
 */
function formerly({ advance: { ledger } }: Settling, { id }: Bill, book: Book): Former | undefined {
  const [row] = book.query<{ fields: string; stands: number }>(
    `select fields, audit_status = 3 as stands from records
     where id = @id and book = @book and deleted = 0 and (audit_status = 3 or exists
       (select 1 from movements where record = @id and book = @book and ledger in ('account', 'petty_cash', @ledger)))`,
    { id, ledger },
  )
  return row && { ...JSON.parse(row.fields), stands: row.stands === 1 }
}
const isSame = (before: Former | undefined, bill: Bill, ...names: (keyof Bill)[]): before is Former =>
  !!before && names.every((name) => isDeepStrictEqual(before[name], bill[name]))

function useAdvance({ advance: { ledger } }: Settling, bill: Bill, book: Book): void {
  const { id: without, payee_id: party, advance_type: item } = bill
  if (!party) refuse('请选择来往单位')
  const left = balance(book, ledger, { item, party, without }).amount
  if (left < bill.money) refuse(`金额不能大于${advanceNames[ledger][item]}余额${left.toFixed(2)}`)
}

/** The `audit_status` of what its approvers have sent back. */
const rejected = 2

function settledDebts(
  { ledger, debt }: Settling,
  bill: Bill,
  book: Book,
  before: Former | undefined,
): Bill['settled_list'] {
  const { id: without, money, bad_amount, relation_id: item, payee_id: party, settled_list } = bill
  const sameDebts = isSame(before, bill, 'settled_list', 'payee_id', 'relation_id', 'relation_type')
  const again = sameDebts && isSame(before, bill, 'money', 'bad_amount', 'is_receivablepayable_offset')
  if (again && before.stands) return settled_list
  if (bill.relation_type === 1 && item) {
    const [found] = balances(book, ledger, 'party', { item, without })
    const [payee_id, { amount: owed }] = found ?? refuse(`${debt}不存在或已撤回`)
    const left = round(owed - money - bad_amount)
    const overpaid = paysBeyond(book, owed, again) && !bad_amount
    if (!owed || (owed * left < 0 && !overpaid)) refuse(`金额不能大于${debt}余额${owed.toFixed(2)}`)
    if (owed * money < 0 || owed * bad_amount < 0) refuse(`金额的正负须与${debt}余额${owed.toFixed(2)}一致`)
    return [{ id: item, payee_id, money, bad_amount }]
  }
  const isAutomatic = bill.is_receivablepayable_offset === 1
  const oldestFirst = isAutomatic && book.settings.income_expenditure_offset_receivable_payable === 1
  if (!party || (!oldestFirst && !settled_list.length)) return []
  const used = usedFor(bill)
  if (used) refuse(used)
  const open = openDebts(book, ledger, party, without)
  const whole = (rows: Settled[]) =>
    rows.map(({ id, money, bad_amount = 0 }) => ({ id, payee_id: party, money, bad_amount }))
  if (isAutomatic) {
    // Of the debts that it had: where the company lets no bill look for others any more, these alone are left to it.
    const had = settled_list.map(({ id, money }) => {
      const now = open.find((debt) => debt.id === id)?.open ?? 0
      return { id, open: Math.min(money, now), isWhole: now >= money }
    })
    const stays = !oldestFirst || (again && had.every(({ isWhole }) => isWhole))
    return whole(inOrder(stays ? had : open, money))
  }
  let chosen: Settled[] = settled_list
  if (sumOf(chosen) > money) {
    if (bill.audit_status !== rejected)
      refuse(`该账单已核销${debt}${formatAmount(sumOf(chosen))},金额不能小于核销金额`)
    // It has settled nothing yet, and goes as far now as its money does.
    chosen = inOrder(
      chosen.map(({ id, money: open }) => ({ id, open })),
      money,
    )
  } else if (sameDebts && before.stands) return settled_list
  const wentBeyond = again && chosen.some(({ id }) => hasStoodAt(-0.01, book, ledger, id))
  refuseBeyond(book, debt, open, chosen, { pays: true, again: wentBeyond })
  return whole(chosen)
}

function usedPettyCash(bill: Bill, book: Book, before: Former | undefined): Bill['petty_cash_list'] {
  const wholly = bill.paytype_id === pettyCashAccount
  if (!wholly && bill.is_petty_cash_offset !== 1)
    return bill.petty_cash_list
      .filter(({ employee_id }) => !employee_id)
      .map((elsewhere) => ({ ...elsewhere, money: Math.min(elsewhere.money, bill.money) }))
  const [claim] = book.query<{ employee_id: number }>(
    'select employee_id from records where id = @id and book = @book and employee_id > 0',
    { id: bill.relation_type === 2 ? bill.relation_id : 0 },
  )
  const party = claim?.employee_id ?? bill.employee_id
  const left = balance(book, 'petty_cash', { party, without: bill.id }).amount
  if (wholly && left < bill.money) refusePettyCash(left)
  const again = isSame(before, bill, 'money', 'employee_id', 'relation_id', 'is_petty_cash_offset')
  const money = Math.min(left, bill.money, again && !wholly ? fromPettyCash(before) : Infinity)
  return money > 0 ? [{ employee_id: party, money }] : []
}

export const refusePettyCash = (left: number) =>
  refuse(`金额不能大于备用金余额${formatAmount(left)}`, { petty_cash_amount: left })

/** What a bill has got from an employee's petty cash: no account pays for it. */
export const fromPettyCash = ({ petty_cash_list }: Bill) => petty_cash_list[0]?.money ?? 0

/** What a bill does to debts, advances and petty cash. */
export function settlement({ ledger, advance: held }: Settling, bill: Bill): Effect[] {
  const effects: Effect[] = []
  for (const { id: item, payee_id: party, money, bad_amount } of bill.settled_list)
    effects.push(
      { ledger, item, party, amount: -money, flow: debtFlows.paid },
      { ledger, item, party, amount: -bad_amount, flow: debtFlows.writtenOff },
    )
  if (bill.paytype_id === held.account)
    effects.push({
      ledger: held.ledger,
      item: bill.advance_type || advance.goods,
      party: bill.payee_id,
      amount: -bill.money,
    })
  for (const { employee_id: party, money } of bill.petty_cash_list)
    if (party) effects.push({ ledger: 'petty_cash', party, amount: -money })
  return effects
}
