import { joinAttachments } from '@/shared/attachments'
import { billRelationTypes } from '@/shared/bills'
import { isSameValue } from '@/common/numbers'
import { instalmentPageQuery } from '@/components/moneyForm/instalments'
import { emptyCategory } from '@/components/moneyForm/moneyForm'
import { usedParts, sumPaymentParts } from '@/components/payment/paymentParts'
import {
  type BillEntry,
  type BillFormFields,
  noAccount,
  offersOpenDebts,
  removesSettledDebts,
  settlesOpenDebts,
  pettyCashAccount,
  entryModes,
} from './billEntryForm'
import type { BillEntrySide } from './billEntrySides'

export const categoryFields = ['category_id', 'category_name', 'category_id2', 'category_name2'] as const
export const accountFields = ['paytype_id', 'paytype_name'] as const
/** Fields that are sent for all modes. */
const commonFields = [
  'is_need_invoice',
  'detail',
  'sponsor_id',
  'sponsor_name',
  'payee_id',
  'payee_name',
  'payee_project_id',
  'payee_project_name',
  'project_id',
  'project_name',
  'department_id',
  'department_name',
] as const

export const pickFields = <T extends object, Name extends keyof T>(from: T, names: readonly Name[]) =>
  Object.fromEntries(names.map((name) => [name, from[name]])) as Pick<T, Name>

/** Returns the request fields that save the entered bill. For a bill in instalments, use `instalmentPageData` instead. */
export function billRequestFields(entry: BillEntry) {
  const { side, form, declare_id: sourceId, relation_type, customFields } = entry
  const settlesNoDebts = removesSettledDebts(entry) || (offersOpenDebts(entry) && !settlesOpenDebts(entry))
  return {
    [side.dateField]: form.date,
    ...pickFields(form, commonFields),
    tags: form.tags,
    ...(entry.mode === entryModes.single ? singleAccountFields(entry) : splitAccountFields(form)),
    ...joinAttachments(entry.attached),
    ...(sourceId > 0 && { relation_id: sourceId, relation_type }),
    is_receivablepayable_offset: settlesOpenDebts(entry) ? 1 : undefined,
    cancellation_ids: settlesNoDebts ? '' : undefined,
    is_duplicate_bill_judgment: 1, // the service looks for similar bills first
    ...customFields.requestFields(),
  }
}

function singleAccountFields(entry: BillEntry) {
  const { side, form, id, isCopy, charge, total_torepaid_amount: availablePettyCash } = entry
  const paysDebt = entry.relation_type === billRelationTypes.debt
  const usesPettyCash = entry.ready_money_switch === 1
  return {
    [side.idField]: isCopy ? 0 : id || undefined, // a copy sends 0, a new bill sends no id
    money: form.money,
    ...pickFields(form, [...categoryFields, ...accountFields]),
    ...charge.requestFields(),
    // The part of the debt that is written off.
    bad_amount: paysDebt && Number(form.bad_amount) > 0 ? form.bad_amount : undefined,
    ...(side.label === '支出' && { is_petty_cash_offset: usesPettyCash ? 1 : 2 }), // 1 yes, 2 no
    // The amount that the form has shown. The service refuses the bill if there is less petty cash now.
    petty_cash_amount: !id && usesPettyCash ? Math.min(Number(form.money), availablePettyCash) : undefined,
  }
}

function splitAccountFields({ payTypeMoneyList: parts }: BillFormFields) {
  const paytype_list = usedParts(parts).map((part) => ({
    ...pickFields(part, accountFields),
    money: part.bill_money,
    charge_id: part.charge_id,
    charge_amount: part.charge_money,
    ...pickFields(part, categoryFields),
  }))
  const manyCategories = { category_id: 0, category_name: '多类别', category_id2: 0, category_name2: '' }
  return { money: sumPaymentParts(parts), ...manyCategories, paytype_list }
}

/** Returns the entered bill as data for the page that shows and saves its instalments. */
export const instalmentPageData = ({ side, form, attached, customFields, ...entry }: BillEntry) => ({
  ...instalmentPageQuery(entry),
  money: form.money,
  [side.dateField]: form.date,
  ...pickFields(form, [...commonFields, ...categoryFields, ...accountFields]),
  tags: form.tags,
  ...joinAttachments(attached),
  attributeFormData: customFields.toKeyValueList(),
})

/**
 * Converts a stored bill to fields of the entry form. `isCopy` leaves out what a copy can't take over, such as payment by
 * petty cash.
 */
export function toBillForm(
  bill: Record<string, any>,
  side: BillEntrySide,
  isCopy: boolean,
): Partial<BillFormFields> {
  const isSplit = bill.is_merge_parent === 1
  const isPaidByPettyCash = isSameValue(bill.paytype_id, pettyCashAccount.paytype_id)
  return {
    ...pickFields(bill as BillFormFields, [
      'money',
      'tags',
      ...commonFields,
      ...categoryFields,
      ...accountFields,
    ]),
    date: bill[side.dateField],
    have_payee_project: Number(bill.payee_project_id) > 0 ? 1 : 0, // shows the row for the sub-unit
    // A copy isn't split, and isn't paid by petty cash, because it belongs to no expense claim.
    ...(isCopy && isSplit && emptyCategory),
    ...(isCopy && isPaidByPettyCash && noAccount),
  }
}
