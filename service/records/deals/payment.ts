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
import { category } from '../basics/categories'
import { advanceLeft } from '../money/advanceUse'
import { pettyCashAccount } from '../money/settling'
import type { Document } from './documents'
import { type TradeSide, opTypeOf } from './sides'

// The first step of a deal: its money. What is paid at once becomes bills, those that an advance or petty cash pays
// with that in an account's place; the rest is a debt. To whom the records belong, whoever makes the deal decides.

const parts = rows({ paytype_id: int, money, charge_id: int, charge_amount: money })

export interface Payment {
  /** What is paid now, account by account, each with its charge. */
  accounts: ReturnType<typeof parts.parse>
  /** What the counterparty's advance pays, and the petty cash that the employee holds. */
  advance: number
  pettyCash: number
  /** What is owed from now on. */
  open: number
}

/** What is paid, and whom it concerns. */
type Paid = Pick<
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

/** The accounts that pay an amount, as a request tells them: one, or several that come to it. */
export function accountsIn({ name }: TradeSide, amount: number, fields: RequestFields): Payment['accounts'] {
  const several = parts.parse(fields.paytype_list ?? '', 'paytype_list').filter((part) => part.money > 0)
  const one = {
    paytype_id: Number(fields.paytype_id) || 0,
    money: amount,
    charge_id: Number(fields.charge_id) || 0,
    charge_amount: money.parse(fields.charge_amount ?? '', '手续费'),
  }
  const accounts = several.length ? several : amount ? [one] : []
  if (round(accounts.reduce((sum, part) => sum + part.money, 0)) !== amount)
    refuse('订单金额与各账户金额之和不一致')
  for (const part of accounts) {
    if (!(part.paytype_id > 0)) refuse('请选择支付账户')
    if (part.charge_amount < 0) refuse('手续费不能小于0')
    if (name === 'sales' && part.charge_amount > part.money) refuse('输入金额不能小于手续费')
  }
  return accounts
}

/** How an order is paid, as its finance step says; `total` is what money has to pay of it. */
export function paymentOf(
  book: Book,
  side: TradeSide,
  order: Paid,
  total: number,
  fields: RequestFields,
): Payment {
  const amount = money.parse(fields.amount ?? '', '金额')
  if (amount < 0) refuse('输入金额不能小于0')
  if (amount > total) refuse(`输入金额不能大于订单总额${formatAmount(total)}`)
  const accounts = accountsIn(side, amount, fields)
  const rest = round(total - amount)
  // What comes back brings no charge, and nothing covers it.
  if (opTypeOf(order) === 2) {
    const back = accounts.map((part) => ({ ...part, charge_amount: 0 }))
    return { accounts: back, advance: 0, pettyCash: 0, open: rest }
  }

  /** What a page has told, which is refused where it isn't there any more; or else as much as there is, where that is wanted. */
  const from = (told: string | undefined, wanted: string | undefined, there: () => number, none: string) => {
    const typed = money.parse(told ?? '', '抵扣金额')
    if (typed < 0 || typed > rest) refuse(`抵扣金额不能大于${formatAmount(rest)}`)
    if (typed || wanted !== '1' || rest <= 0) return typed
    return Math.min(rest, Math.max(0, there())) || refuse(none)
  }
  const advance = from(
    fields.offset_preamount,
    fields.is_pre_amount_offset,
    () => advanceLeft(book.unrestricted, side.advances, order.payee_id),
    `该来往单位没有可抵扣的${side.name === 'sales' ? '预收货款' : '预付货款'}`,
  )
  const pettyCash =
    side.name === 'purchase' && !advance
      ? from(
          fields.petty_cash_amount,
          fields.is_petty_cash_offset,
          () => balance(book.unrestricted, 'petty_cash', { party: order.employee_id || -1 }).amount,
          '该员工没有可抵扣的备用金',
        )
      : 0
  return { accounts, advance, pettyCash, open: round(rest - advance - pettyCash) }
}

/** The bills and the debt that a payment leaves. What comes back goes the other way. */
export function paymentRecords(
  book: Book,
  side: TradeSide,
  paid: Paid,
  payment: Payment,
  fields: RequestFields,
) {
  const { payee_id, payee_project_id, project_id, department_id, employee_id, order_no, remark } = paid
  const { accounts, advance, pettyCash, open } = payment
  const sign = opTypeOf(paid) === 1 ? 1 : -1
  const common = {
    date: day.parse(fields.date || paid.date, 'date'),
    payee_id,
    payee_project_id,
    project_id,
    department_id,
    is_need_invoice: fields.is_need_invoice ?? 0,
  }
  // Forms ask for the category of what accounts pay; who isn't asked gets the usual one.
  if (accounts.length && fields.category_id !== undefined && !Number(fields.category_id))
    refuse(side.name === 'sales' ? '请选择收入类别' : '请选择支出类别')
  const filed = {
    ...common,
    category_id: Number(fields.category_id) || usualCategory(book, side.billType),
    category_id2: fields.category_id2 || 0,
    sponsor_id: fields.sponsor_id || 0,
    detail: [order_no, remark].filter(Boolean).join(' '),
  }
  const bills = [
    ...accounts.map((part) => ({ ...filed, ...part, money: sign * part.money })),
    ...(advance ? [{ ...filed, paytype_id: side.advances.account, money: advance }] : []),
    ...(pettyCash ? [{ ...filed, paytype_id: pettyCashAccount, money: pettyCash, employee_id }] : []),
  ]
  const debts = open
    ? [
        {
          ...common,
          amount: sign * open,
          account_period: fields.account_period || '',
          category_id: usualCategory(book, side.debtType),
          remark: order_no,
        },
      ]
    : []
  // Its files go with the first of them.
  const [first] = [...bills, ...debts]
  if (first) Object.assign(first, { attach_list: attachments.fromRequest!(fields) ?? [] })
  return { bills, debts }
}

/** What a book calls goods by, or else the first category that it has. */
function usualCategory(book: Book, [category_type, category_name]: readonly [string, string]): number {
  const where = { category_type, parent_id: 0 }
  const named = book.unrestricted.first(category, { ...where, category_name })
  return (named ?? book.unrestricted.all(category, { where, order: 'sort_id', limit: 1 })[0])?.id ?? 0
}
