import type { Context } from '../../actions'
import { refuse, round } from '../../core'
import { requireUniqueCustomFields } from '../masterData/customFieldValues'
import { applyClaimPayment } from './claimPayment'
import { syncPettyCashUse } from './loans'
import type { SettledDebt } from './openDebts'
import { syncOffsetBill } from './offsetBills'
import { requireVisibleTask } from './taskBills'
import { type Bill, type BillSide, billSides, expenditure } from './bills'

// Saves income and expense bills.

/** Fields of a bill: texts from a request or typed values. */
export type BillFields = Record<string, unknown>

/**
 * Saves an income or expense bill, and returns the bill. With `fields.id`, changes the bill with this id, otherwise creates
 * a bill. `fields` may contain texts from a request or typed values.
 * The bill settles these debts:
 * - With `debts`: these debts.
 * - With `relation_type` 1: the debt with the id `relation_id`.
 * - With `is_receivablepayable_offset` 1: open debts of its counterparty, if the company's settings allow this.
 * - Otherwise: none for a new bill. A changed bill keeps its debts, unless its counterparty changes.
 */
export function saveBill(context: Context, side: BillSide, fields: BillFields, debts?: SettledDebt[]): Bill {
  const { book } = context
  const { kind } = side
  const existing = Number(fields.id) > 0 ? book.get(kind, Number(fields.id), true) : undefined
  // The form sends 1 only if the user has seen the open debts and wants to settle them now, even if the bill has settled
  // some before.
  const isRequested = Number(fields.is_receivablepayable_offset) === 1
  if (isRequested && existing?.is_receivablepayable_offset && !existing.is_recyclebin)
    book.patch(kind, existing.id, { is_receivablepayable_offset: 0 })
  const bill = book.save(
    kind,
    { ...fields, ...derivedFields(fields, existing), ...(debts && { is_receivablepayable_offset: 0 }) },
    existing?.id,
    {
      serverOnly: {
        settled_list: debts ? toSettledList(debts) : isChanged(fields, 'payee_id', existing) ? [] : undefined,
      },
    },
  )
  if (!bill.paytype_id && !bill.paytype_list.length) refuse('支付账户不能为空')
  if ([bill, ...bill.paytype_list].some(({ charge_amount }) => charge_amount < 0)) refuse('手续费不能小于0')
  requireVisibleTask(book, kind.name, bill, existing)
  if (kind === expenditure)
    if (bill.relation_type === 2) applyClaimPayment(book, bill)
    else syncPettyCashUse(book, bill)
  if (existing) syncOffsetBill(book, side, bill)
  requireUniqueCustomFields(book, kind, bill)
  return bill
}

/**
 * Refuses a bill if its handling charge is above its amount. If several accounts pay the bill, compares the charge and the
 * amount of each account. Users with the right to add such bills are never refused.
 */
export function requireChargeWithinAmount({ hasRight }: Context, { module }: BillSide, bill: Bill): void {
  const parts = bill.paytype_list.length ? bill.paytype_list : [bill]
  const isAboveAmount = parts.some(({ money, charge_amount }) => charge_amount > Math.max(money, 0))
  if (isAboveAmount && !hasRight(`${module}.add`)) refuse('输入金额不能小于手续费')
}

const toSettledList = (debts: SettledDebt[]) => debts.map((debt) => ({ bad_amount: 0, ...debt, payee_id: 0 }))

const isChanged = (fields: BillFields, name: 'category_id' | 'payee_id', existing?: Bill) =>
  !!existing && fields[name] !== undefined && Number(fields[name]) !== existing[name]

/** Fields that depend on others in the request, and fields that a request can't change. */
function derivedFields(fields: BillFields, existing?: Bill) {
  const list: Bill['paytype_list'] = billSides.income.kind.shape.paytype_list.parse(
    fields.paytype_list ?? '',
    'paytype_list',
  )
  // The entry forms send a charge only if there is one. The small edit forms never send it, and leave it unchanged.
  const isFromEntryForm = fields.is_duplicate_bill_judgment !== undefined
  return {
    // The record that a bill was made from can't be changed, because the bill has paid for it.
    ...(existing && { relation_id: undefined, relation_type: undefined }),
    ...(isFromEntryForm && { charge_id: fields.charge_id ?? 0, charge_amount: fields.charge_amount ?? 0 }),
    ...(isChanged(fields, 'payee_id', existing) && {
      is_receivablepayable_offset: fields.is_receivablepayable_offset ?? 0,
    }),
    ...(isChanged(fields, 'category_id', existing) && {
      category_id2: fields.category_id2 ?? 0,
      category_name2: fields.category_name2 ?? '',
    }),
    ...(Number(fields.bad_amount) > 0 && subtractWriteOff(fields)),
    ...splitBillFields(fields, list, existing),
  }
}

/** Subtracts the written-off part from the amount, because it moves no money. */
function subtractWriteOff({ money, bad_amount }: BillFields) {
  const left = round(Number(money) - Number(bad_amount))
  if (left < 0) refuse('坏账金额不能大于实收金额')
  return { money: left }
}

const clearedFields = { paytype_id: 0, bad_amount: 0, is_petty_cash_offset: 0 }

/** Fields of a bill that is split over several accounts. Its parts have the categories, accounts and charges. */
function splitBillFields(fields: BillFields, list: Bill['paytype_list'], existing?: Bill) {
  if (existing?.paytype_list.length) {
    if (Number(fields.money ?? existing.money) !== existing.money)
      refuse('多账户账单不能修改金额,请删除后重新添加')
    const unchanged = [...Object.keys(existing.paytype_list[0]!), 'paytype_list'].map((name) => [
      name,
      undefined,
    ])
    return { ...Object.fromEntries(unchanged), ...clearedFields }
  }
  if (!list.length) return
  if (existing) refuse('不能多笔账单更新')
  const sum = (name: 'money' | 'charge_amount') => round(list.reduce((total, row) => total + row[name], 0))
  if (sum('money') !== Number(fields.money)) refuse('账单金额与各账户金额之和不一致')
  // Only the accounts of the parts pay such a bill.
  return { money: sum('money'), charge_amount: sum('charge_amount'), ...clearedFields }
}
