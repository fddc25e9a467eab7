import { billRelationTypes } from '../../../src/shared/bills'
import type { Context } from '../../actions'
import { type RecordInput, refuse, round } from '../../core'
import { category } from '../masterData/categories'
import { requireUniqueCustomFields } from '../masterData/customFieldValues'
import { requirePayableClaim } from './claimPayment'
import { getSettlementSide } from './billSettlement'
import { debtSides } from './debts'
import { type SettledDebt, findOpenDebts } from './openDebts'
import { requireVisibleTask } from './taskBills'
import { type Bill, type BillSide, billSides, expenditure } from './bills'

// Saves income and expense bills.

/** Fields of a bill: texts from a request or typed values. */
export type BillFields = RecordInput<BillSide['kind']['shape']> & { is_duplicate_bill_judgment?: string }

/**
 * Saves an income or expense bill, and returns the bill. With `fields.id`, changes the bill with this id, otherwise creates
 * a bill. `fields` may contain texts from a request or typed values.
 * The bill settles these debts:
 * - With `debts`: these debts. An empty list separates a changed bill from the debts that it has settled.
 * - With the `relation_type` of a debt: the debt with the id `relation_id`.
 * - With `is_receivablepayable_offset` 1, or the category 收回应收款 or 偿还应付款 (see `settlesByCategory`): open debts of its
 *   counterparty, if the company's settings allow this.
 * - Otherwise: none for a new bill. A changed bill keeps its debts, unless its counterparty changes.
 */
export function saveBill(context: Context, side: BillSide, fields: BillFields, debts?: SettledDebt[]): Bill {
  const { book } = context
  const { kind } = side
  const options = { includeDeleted: true, withCorrection: true }
  const existing = Number(fields.id) > 0 ? book.get(kind, Number(fields.id), options) : undefined
  const settlesOpenDebts =
    Number(fields.is_receivablepayable_offset) === 1 ||
    (!existing && !debts && settlesByCategory(context, side, fields))
  // The debts that a bill has settled don't fit another counterparty, and open debts are selected for its sub-unit.
  const selectsDebtsAgain =
    settlesOpenDebts ||
    isChanged(fields, 'payee_id', existing) ||
    (existing?.is_receivablepayable_offset === 1 && isChanged(fields, 'payee_project_id', existing))
  // Users with restricted visibility first settle the debts that they can see.
  const visibleDebts =
    settlesOpenDebts && !existing && book.isRestricted
      ? findOpenDebts(book, getSettlementSide(kind).ledger, Number(fields.payee_id))
      : []
  const preferredDebts = visibleDebts.map(({ id }) => ({ id, money: 0 }))
  const selectedDebts = debts ?? (selectsDebtsAgain ? preferredDebts : undefined) // undefined keeps the former ones
  const leavesRelatedDebt =
    existing?.relation_type === billRelationTypes.debt && (settlesOpenDebts || debts?.length === 0)
  const bill = book.save(
    kind,
    {
      ...completeBillFields(fields, existing),
      ...(settlesOpenDebts && { is_receivablepayable_offset: 1 }),
      ...(debts && { is_receivablepayable_offset: 0 }),
      ...(leavesRelatedDebt && noRelatedDebt),
    },
    existing?.id,
    { serverOnly: { settled_list: selectedDebts && toSettledList(selectedDebts) } },
  )

  // These checks need the complete bill.
  if (!bill.paytype_id && !bill.paytype_list.length) refuse('支付账户不能为空')
  if ([bill, ...bill.paytype_list].some(({ charge_amount }) => charge_amount < 0)) refuse('手续费不能小于0')
  requireVisibleTask(book, kind.name, bill, existing)
  if (kind === expenditure && bill.relation_type === billRelationTypes.expenseClaim)
    requirePayableClaim(book, bill)
  requireUniqueCustomFields(book, kind, bill)
  return bill
}

/**
 * Returns whether a new bill settles open debts because it has the built-in category for that. The form for bills has a switch,
 * which decides instead. It is missing if an expense claim or an advance is paid, if a member pays at the counter, and for users who
 * may not see debts.
 */
function settlesByCategory({ book, hasRight }: Context, { kind }: BillSide, fields: BillFields): boolean {
  const { ledger, debtCategory } = getSettlementSide(kind)
  const { none, expenseClaim, memberPayment } = billRelationTypes
  const settlingTypes: number[] = [none, expenseClaim, memberPayment]
  const relationType = Number(fields.relation_type) || none
  const hasSwitch =
    relationType === none &&
    isFromEntryForm(fields) &&
    !(Number(fields.paytype_id) < 0) &&
    hasRight(`${debtSides[ledger].module}.show`)
  return (
    !hasSwitch &&
    settlingTypes.includes(relationType) &&
    book.find(category, Number(fields.category_id))?.category_name === debtCategory &&
    Number(fields.money) > 0 &&
    findOpenDebts(book.withHiddenRecords, ledger, Number(fields.payee_id)).some(({ open }) => open > 0)
  )
}

/** Only the entry forms ask for a check for duplicates. */
const isFromEntryForm = (fields: BillFields) => fields.is_duplicate_bill_judgment !== undefined

/** Fields of a bill that was made from a debt, and no longer settles it. */
const noRelatedDebt = { relation_id: 0, relation_type: billRelationTypes.none, bad_amount: 0 }

/**
 * Refuses a bill if its handling charge is above its amount. If several accounts pay the bill, compares the charge and the
 * amount of each account. Users with the right to add such bills are never refused.
 */
export function requireChargeWithinAmount({ hasRight }: Context, { module }: BillSide, bill: Bill): void {
  const parts = bill.paytype_list.length ? bill.paytype_list : [bill]
  const isAboveAmount = parts.some(({ money, charge_amount }) => charge_amount > Math.max(money, 0))
  if (isAboveAmount && !hasRight(`${module}.add`)) refuse('输入金额不能小于手续费')
}

/** Builds the `settled_list` of a bill. The save itself adds the counterparty. */
const toSettledList = (debts: SettledDebt[]) => debts.map((debt) => ({ bad_amount: 0, ...debt, payee_id: 0 }))

/** Returns whether a request changes this field of an existing bill. */
const isChanged = (
  fields: BillFields,
  name: 'category_id' | 'payee_id' | 'payee_project_id',
  existing?: Bill,
) => !!existing && fields[name] !== undefined && Number(fields[name]) !== existing[name]

/** Returns the fields to save: those of the request, with fields that depend on them, and without fields that can't change. */
function completeBillFields(fields: BillFields, existing?: Bill): BillFields {
  // The rows of both sides have the same fields.
  const accountRows: Bill['paytype_list'] = billSides.income.kind.shape.paytype_list.parse(
    fields.paytype_list ?? '',
    'paytype_list',
  )
  return {
    ...fields,
    // The form sends 2 if no petty cash pays. Bills that were made by other pages have 0.
    ...(existing?.is_petty_cash_offset === 0 &&
      Number(fields.is_petty_cash_offset) === 2 && { is_petty_cash_offset: 0 }),
    // The record that a bill was made from can't be changed, because the bill has paid for it.
    ...(existing && { relation_id: undefined, relation_type: undefined }),
    // The entry forms send a charge only if there is one. The small edit forms never send it, and leave it unchanged.
    ...(isFromEntryForm(fields) && {
      charge_id: fields.charge_id ?? 0,
      charge_amount: fields.charge_amount ?? 0,
    }),
    // With another counterparty or category, the fields that belong to the former one are cleared unless they are sent, too.
    // A bill that has settled no debts doesn't begin to do so by itself.
    ...((isChanged(fields, 'payee_id', existing) || !existing?.settled_list.length) && {
      is_receivablepayable_offset: fields.is_receivablepayable_offset ?? 0,
    }),
    ...(isChanged(fields, 'category_id', existing) && {
      category_id2: fields.category_id2 ?? 0,
      category_name2: fields.category_name2 ?? '',
    }),
    ...(Number(fields.bad_amount) > 0 && subtractWriteOff(fields)),
    ...fieldsOfSplitBill(fields, accountRows, existing),
  }
}

/** Subtracts the written-off part from the amount, because it moves no money. */
function subtractWriteOff({ money, bad_amount }: BillFields) {
  const paidAmount = round(Number(money) - Number(bad_amount))
  if (paidAmount < 0) refuse('坏账金额不能大于实收金额')
  return { money: paidAmount }
}

/** The accounts of a split bill are those of its parts. It can't write off debts or use petty cash. */
const unusedInSplitBill = { paytype_id: 0, bad_amount: 0, is_petty_cash_offset: 0 }

/**
 * Returns the fields that differ for a bill that is split over several accounts, and none for other bills. The rows of a
 * split bill contain the categories, accounts and charges. They can't be changed later.
 */
function fieldsOfSplitBill(fields: BillFields, accountRows: Bill['paytype_list'], existing?: Bill) {
  if (existing?.paytype_list.length) {
    if (Number(fields.money ?? existing.money) !== existing.money)
      refuse('多账户账单不能修改金额,请删除后重新添加')
    // undefined keeps the stored value, whatever the request contains.
    const keptFields = [...Object.keys(existing.paytype_list[0]!), 'paytype_list']
    return { ...Object.fromEntries(keptFields.map((name) => [name, undefined])), ...unusedInSplitBill }
  }
  if (!accountRows.length) return
  if (existing) refuse('不能多笔账单更新')
  const sumOf = (name: 'money' | 'charge_amount') =>
    round(accountRows.reduce((sum, row) => sum + row[name], 0))
  if (sumOf('money') !== Number(fields.money)) refuse('账单金额与各账户金额之和不一致')
  return { money: sumOf('money'), charge_amount: sumOf('charge_amount'), ...unusedInSplitBill }
}
