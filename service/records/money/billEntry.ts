import { billRelationTypes } from '../../../src/shared/bills'
import type { Context } from '../../actions'
import { type Book, type RecordInput, refuse, round } from '../../core'
import { category } from '../masterData/categories'
import { requireUniqueCustomFields } from '../masterData/customFieldValues'
import { requirePayableClaim } from './claimPayment'
import { getSettlementSide } from './billSettlement'
import { type SettledDebt, type SettlementOrigin, findOpenDebts } from './openDebts'
import { requireVisibleTask } from './taskBills'
import { type Bill, type BillSide, billSides, expenditure } from './bills'

// Saves income and expense bills.

/** Fields of a bill: texts from a request or typed values. */
export type BillFields = RecordInput<BillSide['kind']['shape']> & {
  is_duplicate_bill_judgment?: string
  cancellation_ids?: string
}

/**
 * The debts that a bill settles:
 * - a list of selected debts
 * - 'open': open debts of the counterparty, in the order that the company has chosen
 * - 'unchanged': the debts that it has settled before, or the debt that it was made from
 */
type DebtSelection = SettledDebt[] | 'open' | 'unchanged'

/**
 * Saves an income or expense bill, and returns the bill. With `fields.id`, changes the bill with this id, otherwise creates
 * a bill. `fields` may contain texts from a request or typed values.
 * - `debts`: the debts that the bill settles. By default, the fields determine that, see `selectDebts`.
 */
export function saveBill(context: Context, side: BillSide, fields: BillFields, debts?: DebtSelection): Bill {
  const { book } = context
  const { kind } = side
  const options = { includeDeleted: true, withCorrection: true }
  const existing = Number(fields.id) > 0 ? book.get(kind, Number(fields.id), options) : undefined
  const selection = debts ?? selectDebts(book, side, fields, existing)
  const payer = {
    payee_id: Number(fields.payee_id ?? existing?.payee_id),
    payee_project_id: Number(fields.payee_project_id ?? existing?.payee_project_id) || 0,
    date: String(fields.date ?? existing?.date),
  }
  const bill = book.save(
    kind,
    {
      ...completeBillFields(fields, existing),
      ...(selection !== 'unchanged' && {
        is_receivablepayable_offset: selection === 'open' ? 1 : 0,
        ...(existing?.relation_type === billRelationTypes.debt && noRelatedDebt),
      }),
    },
    existing?.id,
    { serverOnly: { settled_list: toSettledList(book, side, payer, selection, existing?.id) } },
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
 * Returns which debts a bill settles if its caller hasn't selected them:
 * - Open debts, if the user has switched that on, or if a new bill has the built-in category for that. Forms with a switch send
 *   an empty list of debts if it is off (`cancellation_ids`).
 * - The debt that the bill was made from, also if another counterparty pays it.
 * - A changed bill keeps its debts, unless it has another counterparty. Open debts are selected again for another sub-unit.
 */
function selectDebts(book: Book, side: BillSide, fields: BillFields, existing?: Bill): DebtSelection {
  if (Number(fields.is_receivablepayable_offset) === 1) return 'open'
  if (fields.cancellation_ids === '') return []
  const isMadeFromDebt = Number((existing ?? fields).relation_type) === billRelationTypes.debt
  if (isMadeFromDebt) return 'unchanged'
  if (!existing) return paysOpenDebts(book, side, fields) ? 'open' : []
  if (!existing.settled_list.length || isChanged(fields, 'payee_id', existing)) return []
  const wasAutomatic = existing.is_receivablepayable_offset === 1
  return wasAutomatic && isChanged(fields, 'payee_project_id', existing) ? 'open' : 'unchanged'
}

/** Returns whether a new bill has the category 收回应收款 or 偿还应付款, and its counterparty has open debts. */
function paysOpenDebts(book: Book, { kind }: BillSide, fields: BillFields): boolean {
  const { ledger, debtCategory } = getSettlementSide(kind)
  return (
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

/**
 * Builds the `settled_list` of a bill, or returns undefined to keep the stored one. The save adds the counterparty, and calculates the
 * amounts of open debts. What the changed bill `billId` has settled counts as open.
 */
function toSettledList(
  book: Book,
  { kind }: BillSide,
  payer: SettlementOrigin & { payee_id: number },
  debts: DebtSelection,
  billId?: number,
) {
  if (debts === 'unchanged') return undefined
  const listVisibleDebts = () =>
    findOpenDebts(book, getSettlementSide(kind).ledger, payer.payee_id, billId, payer).map(({ id }) => ({
      id,
      money: 0,
    }))
  // Users with restricted visibility first settle the debts that they can see. For others, the save selects the debts.
  const openDebts = debts === 'open' && book.isRestricted ? listVisibleDebts() : []
  const selectedDebts: SettledDebt[] = debts === 'open' ? openDebts : debts
  return selectedDebts.map((debt) => ({ bad_amount: 0, ...debt, payee_id: 0 }))
}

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
    // With another category, the fields that belong to the former one are cleared unless they are sent, too.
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
