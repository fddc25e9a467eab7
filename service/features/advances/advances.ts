import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import { type Book, type RequestFields, refuse } from '../../core'
import {
  type AdvanceOperation,
  findAdvanceOperation,
  consumeOperationCode,
} from '../../../src/shared/advanceOperations'
import { billRelationTypes } from '../../../src/shared/bills'
import { type BillFields, saveBill } from '../../records/money/billEntry'
import { type Bill, billSides } from '../../records/money/bills'
import { requireUniqueCustomFields } from '../../records/masterData/customFieldValues'
import type { Advance } from '../../records/money/advances'
import { type AdvanceFields, advanceSides, type AdvanceSide } from '../../records/money/advanceSides'

/** A record in the list of advances: an operation that has moved money, or a bill that an advance has paid. */
export type AdvanceRecord = Advance | Bill
export const isBill = (record: AdvanceRecord): record is Bill => 'money' in record

/**
 * Returns the record with this id from the list of advances, with its correction if one awaits approval, or undefined. The record is
 * an operation on an advance, or a bill that was paid from an advance. Deleted records are found, too.
 */
export const findAdvanceRecord = (
  { kind, billSide }: AdvanceSide,
  id: string | number | undefined,
  book: Book,
): AdvanceRecord | undefined => {
  const options = { includeDeleted: true, withCorrection: true }
  const bill = book.find(billSide.kind, id, options)
  return bill?.advance_type ? bill : book.find(kind, id, options)
}
/** Returns the code of the operation (`add_type`). For a bill, it is the operation that consumes the advance. */
export const findAddType = ({ ledger }: AdvanceSide, record: AdvanceRecord): string =>
  isBill(record) ? consumeOperationCode(ledger, record.advance_type) : record.add_type

/**
 * Saves an operation on a counterparty's advance, and returns the saved record.
 * - `fields.add_type`: the code of the operation, see `advanceOperations`. An operation of the group 'consume' is saved as an
 *   income or expense bill.
 * - `fields.amount`: always above 0, also for a refund.
 * - `fields.id`: the operation to change. Without an id, creates a new operation.
 */
export function saveAdvance(
  context: Context,
  side: AdvanceSide,
  fields: AdvanceFields & BillFields,
): AdvanceRecord {
  const { book } = context
  const operation = findAdvanceOperation(String(fields.add_type), side.ledger) ?? refuse('请选择记账类型')
  if (!(Number(fields.amount) > 0)) refuse('输入金额不能为0')
  const id = Number(fields.id) || 0
  if (id) {
    const existing = findAdvanceRecord(side, id, book) ?? refuse('数据不存在或已被删除')
    if (findAddType(side, existing) !== fields.add_type) refuse('记账类型不能修改')
  }
  if (operation.group === 'consume') return saveConsumption(context, side, operation, fields)

  const sign = operation.group === 'refund' ? -1 : 1 // a refund reduces the advance
  const values = { ...fields, advance_type: operation.type, amount: sign * Number(fields.amount) }
  const record = book.save(side.kind, values, id)
  // These checks need the complete record.
  if (!record.paytype_id) refuse('支付账户不能为空')
  if (record.charge_amount < 0) refuse('手续费不能小于0')
  requireUniqueCustomFields(book, side.kind, record)
  return record
}

/** Saves the bill that an advance pays. It has a pseudo account, since the money has moved before. */
function saveConsumption(
  context: Context,
  { billSide, pseudoAccountId }: AdvanceSide,
  { type }: AdvanceOperation,
  { amount: money, ...fields }: AdvanceFields & BillFields,
): Bill {
  const paymentFields = {
    paytype_id: pseudoAccountId,
    advance_type: type,
    relation_id: 0,
    relation_type: billRelationTypes.none,
  }
  const record = saveBill(context, billSide, { ...fields, money, ...paymentFields })
  if (!record.category_id) refuse(billSide === billSides.income ? '收入分类不能为空' : '支出分类不能为空')
  return record
}

function save(context: Context, side: AdvanceSide, fields: RequestFields) {
  // The forms send a handling charge only if there is one.
  const { charge_id = 0, charge_amount = 0 } = fields
  return {
    id: saveAdvance(context, side, { ...fields, charge_id, charge_amount, id: fields[side.idField] }).id,
  }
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
