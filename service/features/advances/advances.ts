import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import { type Book, type RequestFields, refuse } from '../../core'
import {
  type AdvanceOperation,
  findAdvanceOperation,
  consumeOperationCode,
} from '../../../src/shared/advanceOperations'
import { enterBill } from '../../records/money/billEntry'
import { type Bill, billSides } from '../../records/money/bills'
import { checkAnswers } from '../../records/basics/answers'
import type { Advance } from '../../records/money/advances'
import { advanceSides, type AdvanceSide } from '../../records/money/advanceUse'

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
  isBill(record) ? consumeOperationCode(ledger, record.advance_type) : record.add_type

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
  const operation = findAdvanceOperation(String(fields.add_type), side.ledger) ?? refuse('请选择记账类型')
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
  const used = { paytype_id: account, advance_type: type, relation_id: 0, relation_type: 0 }
  const saved = enterBill(context, bills, { ...fields, money, ...used })
  if (!saved.category_id) refuse(bills === billSides.income ? '收入分类不能为空' : '支出分类不能为空')
  return saved
}

function save(context: Context, side: AdvanceSide, fields: RequestFields) {
  // The forms send a charge only while there is one.
  const { charge_id = 0, charge_amount = 0 } = fields
  return { id: enterAdvance(context, side, { ...fields, charge_id, charge_amount, id: fields[side.id] }).id }
}

export const FinanceService = {
  SavePreReceivable: actionWithRight(
    addOrEditRight('prereceivable_list', 'prereceivableId'),
    (fields, context) => save(context, advanceSides.prereceivable, fields),
  ),
  SavePrePayable: actionWithRight(addOrEditRight('prepayable_list', 'prepayableId'), (fields, context) =>
    save(context, advanceSides.prepayable, fields),
  ),
} satisfies Actions
