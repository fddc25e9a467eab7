import { documentTypes, isReturn } from '../../../src/shared/documents'
import { pseudoAccountIds } from '../../../src/shared/accounts'
import {
  type Book,
  type RequestFields,
  attachments,
  balance,
  int,
  date as day,
  money,
  refuse,
  round,
  rows,
  formatAmount,
} from '../../core'
import { category } from '../masterData/categories'
import { counterparty } from '../masterData/counterparties'
import { counterpartyDueDate } from '../masterData/dueDate'
import { advanceBalance } from '../money/advanceSides'
import { expenditure } from '../money/bills'
import { recordPettyCashUse } from '../money/loans'
import type { Document } from './documents'
import { type TradeSide, parseDocumentType } from './tradeSides'

// Books the money of a document when it is closed. What is paid now becomes bills, the rest a debt. A bill that is paid from
// an advance or petty cash has a special account id.

const accountRows = rows({ paytype_id: int, money, charge_id: int, charge_amount: money })

export interface Payment {
  /** Amounts that are paid now, by account, with their handling charges. */
  accounts: ReturnType<typeof accountRows.parse>
  /** Amounts in yuan that are paid from the counterparty's advance and from the employee's petty cash. */
  advance: number
  pettyCash: number
  /** Amount in yuan that becomes a debt. */
  openAmount: number
}

/** Fields of the document or contract that is paid. */
type PaidRecord = Pick<
  Document,
  | 'op_type'
  | 'order_no'
  | 'remark'
  | 'date'
  | 'payee_id'
  | 'payee_project_id'
  | 'project_id'
  | 'department_id'
  | 'employee_id'
>

/**
 * Parses from a request how `amount` yuan are divided among accounts. Each returned entry contains an account, its part and
 * its handling charge. If `amount` is 0, the result is empty.
 *
 * Refuses missing accounts, invalid charges, and parts that don't add up to `amount`.
 */
export function parsePaymentAccounts(
  { name }: TradeSide,
  amount: number,
  fields: RequestFields,
): Payment['accounts'] {
  const splitParts = accountRows
    .parse(fields.paytype_list ?? '', 'paytype_list')
    .filter((part) => part.money > 0)
  const singlePart = {
    paytype_id: Number(fields.paytype_id),
    money: amount,
    charge_id: Number(fields.charge_id) || 0,
    charge_amount: money.parse(fields.charge_amount ?? '', '手续费'),
  }
  const unsplitParts = amount ? [singlePart] : []
  const accounts = splitParts.length ? splitParts : unsplitParts
  if (round(accounts.reduce((sum, part) => sum + part.money, 0)) !== amount)
    refuse('订单金额与各账户金额之和不一致')
  for (const part of accounts) {
    if (!(part.paytype_id > 0)) refuse('请选择支付账户')
    if (part.charge_amount < 0) refuse('手续费不能小于0')
    // The charge is deducted from money that comes in, but paid in addition to money that goes out.
    if (name === 'sales' && part.charge_amount > part.money) refuse('输入金额不能小于手续费')
  }
  return accounts
}

/**
 * Parses from a request how a document is paid. Saves nothing.
 * - `total`: the amount to pay, in yuan, without what a member card pays. Higher payments are refused.
 *
 * Result:
 * - `accounts`: the amounts paid from or to accounts
 * - `advance`: the amount taken from the counterparty's advance
 * - `pettyCash`: the amount taken from the employee's petty cash
 * - `openAmount`: the unpaid rest, which becomes a debt
 */
export function parsePayment(
  book: Book,
  side: TradeSide,
  document: PaidRecord,
  total: number,
  fields: RequestFields,
): Payment {
  const amount = money.parse(fields.amount ?? '', '金额')
  if (amount < 0) refuse('输入金额不能小于0')
  if (amount > total) refuse(`输入金额不能大于订单总额${formatAmount(total)}`)
  const accounts = parsePaymentAccounts(side, amount, fields)
  const remainder = round(total - amount)
  // A return has no handling charges, and isn't paid from advances or petty cash.
  if (parseDocumentType(document) === documentTypes.return) {
    const refunds = accounts.map((part) => ({ ...part, charge_amount: 0 }))
    return { accounts: refunds, advance: 0, pettyCash: 0, openAmount: remainder }
  }

  /**
   * Returns the amount to take from an advance or petty cash: the one entered, or as much as is available if only the option
   * is on.
   */
  const parseDeduction = (
    enteredAmount: string | undefined,
    option: string | undefined,
    getAvailable: () => number,
    emptyMessage: string,
  ) => {
    const entered = money.parse(enteredAmount ?? '', '抵扣金额')
    if (entered < 0 || entered > remainder) refuse(`抵扣金额不能大于${formatAmount(remainder)}`)
    const usesAvailable = !entered && option === '1' && remainder > 0
    if (!usesAvailable) return entered
    return Math.min(remainder, Math.max(0, getAvailable())) || refuse(emptyMessage)
  }
  const advance = parseDeduction(
    fields.offset_preamount,
    fields.is_pre_amount_offset,
    () => advanceBalance(book.withHiddenRecords, side.advances, document.payee_id),
    `该来往单位没有可抵扣的${side.name === 'sales' ? '预收货款' : '预付货款'}`,
  )
  const pettyCash =
    side.name === 'purchase' && !advance
      ? parseDeduction(
          fields.petty_cash_amount,
          fields.is_petty_cash_offset,
          () => balance(book.withHiddenRecords, 'petty_cash', { party: document.employee_id || -1 }).amount,
          '该员工没有可抵扣的备用金',
        )
      : 0
  return { accounts, advance, pettyCash, openAmount: round(remainder - advance - pettyCash) }
}

/**
 * Returns the bills and debts for a payment from `parsePayment`. The caller has to save them. Amounts of a return are
 * negative.
 * - `bills`: one for each account, and one for a used advance or petty cash
 * - `debts`: one for the unpaid rest, if there is any
 *
 * `fields.category_id` is the category of the bills. Without this field, they get the default category; 0 is refused.
 */
export function buildPaymentRecords(
  book: Book,
  side: TradeSide,
  record: PaidRecord,
  payment: Payment,
  fields: RequestFields,
) {
  const { payee_id, payee_project_id, project_id, department_id, employee_id, order_no, remark } = record
  const { accounts, advance, pettyCash, openAmount } = payment
  const sign = parseDocumentType(record) === documentTypes.order ? 1 : -1
  const commonFields = {
    date: day.parse(fields.date || record.date, 'date'),
    payee_id,
    payee_project_id,
    project_id,
    department_id,
    is_need_invoice: fields.is_need_invoice ?? 0,
  }
  // Forms send a category for what accounts pay. Requests without this field get the default category.
  if (accounts.length && fields.category_id !== undefined && !Number(fields.category_id))
    refuse(side.name === 'sales' ? '请选择收入类别' : '请选择支出类别')
  const billFields = {
    ...commonFields,
    category_id: Number(fields.category_id) || defaultCategoryId(book, side.billCategory),
    category_id2: fields.category_id2 || 0,
    sponsor_id: fields.sponsor_id || 0,
    detail: [order_no, remark].filter(Boolean).join(' '),
  }
  const bills = [
    ...accounts.map((part) => ({ ...billFields, ...part, money: sign * part.money })),
    // A bill with a pseudo account moves no money. It reduces the advance or the petty cash.
    ...(advance ? [{ ...billFields, paytype_id: side.advances.pseudoAccountId, money: advance }] : []),
    ...(pettyCash
      ? [{ ...billFields, paytype_id: pseudoAccountIds.pettyCash, money: pettyCash, employee_id }]
      : []),
  ]
  const debts = openAmount
    ? [
        {
          ...commonFields,
          amount: sign * openAmount,
          account_period: fields.account_period || '',
          category_id: defaultCategoryId(book, side.debtCategory, side.debts.kind),
          remark: order_no,
        },
      ]
    : []
  const withAttachments = <Saved extends object>(record: Saved) => ({
    ...record,
    attach_list: attachments.fromRequest!(fields) ?? [],
  })
  // Only one record gets the attachments: the first bill, or else the debt.
  return {
    bills: bills.map((bill, index) => (index === 0 ? withAttachments(bill) : bill)),
    debts: bills.length ? debts : debts.map(withAttachments),
  }
}

/**
 * Returns the id of the category with this type and name, else of the first category of the type. 0 if there is none.
 * - `debtKind`: the debts that get the category. If it was merged into another one, the debts of earlier orders have that one.
 */
function defaultCategoryId(
  book: Book,
  [category_type, category_name]: readonly [string, string],
  debtKind?: TradeSide['debts']['kind'],
): number {
  const where = { category_type, parent_id: 0 }
  const named = book.withHiddenRecords.first(category, { ...where, category_name })
  if (named) return named.id
  const earlierDebt = debtKind && book.withHiddenRecords.first(debtKind, { owner_id: { from: 1 } })
  if (earlierDebt?.category_id) return earlierDebt.category_id
  const [firstOfType] = book.withHiddenRecords.all(category, { where, order: 'sort_id', limit: 1 })
  return firstOfType?.id ?? 0
}

/**
 * Moves what was booked on the former date of a closed document to its new date. A debt that was due by the credit terms of its
 * counterparty is due by them again. Any other credit period stays as long as it was.
 */
export function redateMoney(
  { withHiddenRecords: book }: Book,
  { bills, debts }: TradeSide,
  document: Pick<Document, 'id' | 'date' | 'payee_id' | 'op_type'>,
  formerDate: string,
): void {
  const shift = Date.parse(document.date) - Date.parse(formerDate)
  if (!shift) return
  for (const { id, date } of book.getOwned(document, bills.kind)) {
    if (date !== formerDate) continue
    const bill = book.patch(bills.kind, id, { date: document.date })
    if (bills.kind === expenditure) recordPettyCashUse(book, bill)
  }
  const party = book.get(counterparty, document.payee_id)
  // The company owes the debt of a sales return, and gets that of a purchase return.
  const isReceivable = (debts.ledger === 'receivable') !== isReturn(document)
  const agreedDueDate = (billDate: string) =>
    counterpartyDueDate(party, isReceivable ? 'receivable' : 'payable', billDate)
  for (const { id, date, account_period } of book.getOwned(document, debts.kind)) {
    if (date !== formerDate) continue
    const shiftedDueDate =
      account_period && new Date(Date.parse(account_period) + shift).toISOString().slice(0, 10)
    const isDueAsAgreed = account_period === agreedDueDate(formerDate)
    const dueDate = isDueAsAgreed ? agreedDueDate(document.date) : shiftedDueDate
    book.patch(debts.kind, id, { date: document.date, account_period: dueDate })
  }
}
