import type { FormAttachments } from '@/shared/attachments'
import { pseudoAccountIds } from '@/shared/accounts'
import type { AttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { HandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { type NumericValue, emptyMoneyForm, type useFormDefaults } from '@/components/moneyForm/moneyForm'
import type { PaymentPart } from '@/components/payment/paymentParts'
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
  /** Open debts of the counterparty in yuan, and whether this bill settles them (1). */
  customer_balance: 0 as NumericValue,
  is_receivablepayable_offset: 0 as NumericValue,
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

/** Returns whether the bill also settles the open debts of its counterparty. */
export const settlesOpenDebts = ({ customer_balance, is_receivablepayable_offset }: BillFormFields) =>
  Number(customer_balance) > 0 && is_receivablepayable_offset === 1
