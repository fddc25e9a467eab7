import { needs, saving, type Actions, type Context } from '../../actions'
import { balance, refuse, type Book, type Request, type Stored } from '../../books'
import {
  advanceOperation,
  consuming,
  type AdvanceOperation,
  type AdvanceType,
} from '../../../src/common/advanceOperations'
import { enterBill } from '../bills/billEntry'
import { billSides, type Bill } from '../bills/kinds'
import { checkAnswers } from '../categories/attributes'
import { advance, prepayable, prereceivable, type Advance } from './kinds'

// What writes advances: the operations of the forms, and what documents use up.

/** What the two sides call the same things. */
export const advanceSides = {
  prereceivable: {
    kind: prereceivable,
    ledger: 'prereceivable',
    module: 'prereceivable_list',
    id: 'prereceivableId',
    /** In front of a record's number. */
    number: 'YS',
    /** The bills that use up such money, and the account that they name then. */
    bills: billSides.income,
    account: -1,
  },
  prepayable: {
    kind: prepayable,
    ledger: 'prepayable',
    module: 'prepayable_list',
    id: 'prepayableId',
    number: 'YF',
    bills: billSides.expenditure,
    account: -2,
  },
} as const
export type AdvanceSide = (typeof advanceSides)[keyof typeof advanceSides]

/** What is left of the money that a counterparty has paid in advance, or has got so. */
export const advanceLeft = (
  book: Book,
  { ledger }: AdvanceSide,
  party: number,
  type: AdvanceType = advance.goods,
) => balance(book, ledger, { item: type, party }).amount

/** A record of one side: an operation that has moved money, or the bill that one has paid. */
export type Operation = Advance | Bill
export const isBill = (record: Operation): record is Bill => 'money' in record

export const findOperation = (
  { kind, bills }: AdvanceSide,
  id: string | number | undefined,
  book: Book,
): Operation | undefined => {
  const bill = book.find(bills.kind, id, true)
  return bill?.advance_type ? bill : book.find(kind, id, true)
}
export const addTypeOf = ({ ledger }: AdvanceSide, record: Operation): string =>
  isBill(record) ? consuming(ledger, record.advance_type) : record.add_type

/**
 * Enters an operation by its `add_type`, or changes the one with an `id`: more money in advance, some of it given back,
 * or some of it used up as income or expense. That is a bill which the advance pays for, in place of an account.
 */
export function enterAdvance(
  context: Context,
  side: AdvanceSide,
  fields: Record<string, unknown>,
): Operation {
  const { book } = context
  const operation = advanceOperation(String(fields.add_type), side.ledger) ?? refuse('请选择记账类型')
  if (!(Number(fields.amount) > 0)) refuse('输入金额不能为0')
  const id = Number(fields.id) || 0
  if (id) {
    const old = findOperation(side, id, book) ?? refuse('数据不存在或已被删除')
    if (addTypeOf(side, old) !== fields.add_type) refuse('记账类型不能修改')
  }
  if (operation.group === 'consume') return consume(context, side, operation, fields)

  const sign = operation.group === 'refund' ? -1 : 1
  const entered = { ...fields, advance_type: operation.type, amount: sign * Number(fields.amount) }
  const saved = book.save(side.kind, entered, id)
  if (!saved.paytype_id) refuse('支付账户不能为空')
  if (saved.charge_amount < 0) refuse('手续费不能小于0')
  checkAnswers(book, side.kind, saved)
  return saved
}

function consume(
  context: Context,
  { bills, account }: AdvanceSide,
  { type }: AdvanceOperation,
  { amount: money, ...fields }: Record<string, unknown>,
): Bill {
  const saved = enterBill(context, bills, { ...fields, money, paytype_id: account, advance_type: type })
  if (!saved.category_id) refuse(bills === billSides.income ? '收入分类不能为空' : '支出分类不能为空')
  return saved
}

export interface AdvanceUse {
  payee_id: number
  /** Above 0. */
  amount: number
  date: string
  type?: AdvanceType
  detail?: string
  project_id?: number
  department_id?: number
  sponsor_id?: number
}

/**
 * Makes what a document takes from its counterparty's advances match a list. It waits, stands and falls with the
 * document, and moves no account. What pays a bill needs none of this: the bill names the pseudo account.
 */
export const useAdvances = (
  book: Book,
  { kind, ledger }: AdvanceSide,
  document: Stored<any>,
  uses: AdvanceUse[],
): Advance[] =>
  book.own(
    document,
    kind,
    uses.map(({ type = advance.goods, amount, ...use }) => ({
      ...use,
      add_type: consuming(ledger, type),
      advance_type: type,
      amount: -amount,
    })),
  )

/** What the two records of such an offset name as their operation. */
export const offsetType = 'PreReceivable_HG_PrePayable'

/**
 * Sets money that a counterparty has paid in advance off against money that it has got so: both are less by the amount.
 * The record of what was paid belongs to that of what was received, which is returned.
 */
export function offsetAdvances(
  context: Context,
  { amount, ...fields }: Omit<AdvanceUse, 'type'> & Record<string, unknown>,
): Advance {
  if (!(Number(amount) > 0)) refuse('输入金额不能为0')
  const less = { ...fields, add_type: offsetType, advance_type: advance.goods, amount: -amount }
  const saved = context.book.save(prereceivable, less)
  context.book.own(saved, prepayable, [less])
  return saved
}

function save(context: Context, side: AdvanceSide, fields: Request) {
  // The forms send a charge only while there is one.
  const { charge_id = 0, charge_amount = 0 } = fields
  return { id: enterAdvance(context, side, { ...fields, charge_id, charge_amount, id: fields[side.id] }).id }
}

export const FinanceService: Actions = {
  SavePreReceivable: needs(saving('prereceivable_list', 'prereceivableId'), (fields, context) =>
    save(context, advanceSides.prereceivable, fields),
  ),
  SavePrePayable: needs(saving('prepayable_list', 'prepayableId'), (fields, context) =>
    save(context, advanceSides.prepayable, fields),
  ),
}
