import type { FormAttachments } from '@/shared/attachments'
import { pseudoAccountIds } from '@/shared/accounts'
import { isSameValue } from '@/common/numbers'
import type { AttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { HandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { type NumericValue, emptyMoneyForm, type useFormDefaults } from '@/components/moneyForm/moneyForm'
import { type PaymentPart, sumPaymentParts, usedParts } from '@/components/payment/paymentParts'
import type { BillEntrySide } from './billEntrySides'

/** How a bill is entered: paid by one account, split over several accounts, or split over several periods. */
export const entryModes = { single: 1, split: 2, periodic: 3 } as const
export type EntryMode = (typeof entryModes)[keyof typeof entryModes]

/** The pseudo account of bills that an employee's petty cash pays. */
export const pettyCashAccount = {
  paytype_id: pseudoAccountIds.pettyCash as NumericValue,
  paytype_name: '备用金账户',
}
export const noAccount = { paytype_id: 0 as NumericValue, paytype_name: '' }
/** Fields that depend on the counterparty, as they are without one. */
export const noBalances = {
  /** Open debts of the counterparty in yuan. */
  customer_balance: 0 as NumericValue,
  /** Whether the bill settles these debts: 1 or 0. Undefined until the user decides, or the bill does so by default. */
  is_receivablepayable_offset: undefined as NumericValue | undefined,
  /** Text with the balance of the counterparty's advance. */
  change_balance_name: '',
}

/** Returns the form fields of a new bill. */
export const emptyBillForm = () => ({
  ...emptyMoneyForm(),
  money: '0.00' as NumericValue,
  detail: '',
  tags: '',
  ...noBalances,
  /** Part of the related debt that is written off, in yuan. */
  bad_amount: '' as NumericValue,
  payTypeMoneyList: [] as PaymentPart[],
})
export type BillFormFields = ReturnType<typeof emptyBillForm>

/** State of the entry page: the form, the bill that it was opened for, and the record that the bill is made from. */
export interface BillEntry {
  side: BillEntrySide
  form: BillFormFields
  mode: EntryMode
  /** Id of the bill to be changed or copied. 0 for a new bill. */
  id: number
  /** Whether the form creates a copy of that bill. */
  isCopy: boolean
  /** Whether an approved bill is corrected. Its categories can't be changed. */
  isCorrection: boolean
  /** Whether that bill is split over several accounts. The accounts and categories are then those of its parts. */
  isSplit: boolean
  /** The record that the bill is made from, and its kind. */
  declare_id: number
  relation_type: number
  /** Date of this record, or of the bill that is copied. Otherwise ''. */
  sourceDate: string
  /** The counterparty of the bill to be changed or copied, and whether that bill has settled debts. */
  original: { payee_id: NumericValue; settlesDebts: boolean }
  /** Fields that can't be changed because the related record determines them. */
  locked: { payee: boolean; project: boolean }
  /** 1: petty cash pays as much of the bill as the claim's employee has, which is `total_torepaid_amount`. */
  ready_money_switch: NumericValue
  total_torepaid_amount: number
  dividePeriodValue: NumericValue
  dividePeriodNum: NumericValue
  /** The categories that the form offers as buttons. */
  choices: ReturnType<typeof useFormDefaults>
  attached: FormAttachments
  charge: HandlingCharge
  customFields: AttributeForm
}

/**
 * Returns whether the form changes a bill that has settled debts of its present counterparty. The bill keeps them, unless the
 * user switches that off. What an advance pays can't be separated from its debts: the counterparty would get nothing for it.
 */
export const hasSettledDebts = ({ id, isCopy, original, form, side }: BillEntry): boolean =>
  id > 0 &&
  !isCopy &&
  original.settlesDebts &&
  isSameValue(form.payee_id, original.payee_id) &&
  !isSameValue(form.paytype_id, side.advanceAccount.id)

/** Returns whether the user no longer wants a stored bill to settle the debts that it has settled. */
export const removesSettledDebts = (entry: BillEntry): boolean =>
  hasSettledDebts(entry) && entry.form.is_receivablepayable_offset === 0

/** Returns whether the form has a switch that lets a bill settle the open debts of its counterparty. */
export const offersOpenDebts = (entry: BillEntry): boolean =>
  Number(entry.form.customer_balance) > 0 && entry.mode !== entryModes.periodic && !hasSettledDebts(entry)

/** Returns whether the bill also settles the debts of its counterparty that are open now. */
export function settlesOpenDebts(entry: BillEntry): boolean {
  const { customer_balance, is_receivablepayable_offset: choice } = entry.form
  if (!(Number(customer_balance) > 0) || hasSettledDebts(entry)) return false
  return choice === undefined ? settlesDebtsByDefault(entry) : choice === 1
}

/**
 * Returns whether a bill settles open debts as long as the user hasn't decided about it.
 * - A new bill does if it doesn't exceed these debts, or if it only pays debts.
 * - A copy is like a new bill, but settles none if the copied bill of the same counterparty has settled none. The
 *   counterparty may pay a monthly fee, for example, and its other debts separately.
 * - A stored bill does if it has settled debts of another counterparty before.
 * - A bill that is made from another record never does.
 */
function settlesDebtsByDefault(entry: BillEntry): boolean {
  const { form, original } = entry
  if (entry.declare_id > 0 || entry.relation_type > 0) return false
  const hasOtherPayee = !isSameValue(form.payee_id, original.payee_id)
  const isStored = entry.id > 0 && !entry.isCopy
  if (isStored) return original.settlesDebts && hasOtherPayee
  if (entry.isCopy && !original.settlesDebts && !hasOtherPayee) return false
  return billAmount(entry) > 0 && (!exceedsOpenDebts(entry) || onlyPaysDebts(entry))
}

const billAmount = ({ mode, form }: BillEntry) =>
  mode === entryModes.split ? sumPaymentParts(form.payTypeMoneyList) : Number(form.money)

export const exceedsOpenDebts = (entry: BillEntry): boolean =>
  billAmount(entry) > Number(entry.form.customer_balance)

/** Returns whether the bill, or each part of a split bill, has the category for payments of debts. */
const onlyPaysDebts = ({ mode, form, side }: BillEntry) =>
  (mode === entryModes.split ? usedParts(form.payTypeMoneyList) : [form]).every(
    ({ category_name }) => category_name === side.debt.category,
  )
