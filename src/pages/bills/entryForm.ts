import type { FormAttachments } from '@/shared/attachments'
import type { AttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { HandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { type Code, emptyMoneyForm, type useUsualChoices } from '@/components/moneyForm/moneyForm'
import type { Part } from '@/components/payment/parts'
import type { Side } from './entrySides'

/** Over one account, over several, or spread over periods. */
export type Mode = 1 | 2 | 3

/** What employees hold of the company's cash pays like an account. */
export const pettyCash = { paytype_id: -3 as Code, paytype_name: '备用金账户' }
export const noAccount = { paytype_id: 0 as Code, paytype_name: '' }
/** What a bill knows of its counterparty besides the name. */
export const noBalances = {
  /** What is open between the company and the counterparty, and whether this bill settles it. */
  customer_balance: 0 as Code,
  is_receivablepayable_offset: 0 as Code,
  /** What is left of the counterparty's advance, in words. */
  change_balance_name: '',
}

/** What the form holds. Pickers write into it by these names. */
export const emptyForm = () => ({
  ...emptyMoneyForm(),
  money: '0.00' as Code,
  detail: '',
  tags: '',
  ...noBalances,
  /** The part of the debt behind the bill that nobody pays any more. */
  bad_amount: '' as Code,
  payTypeMoneyList: [] as Part[],
})
export type EntryForm = ReturnType<typeof emptyForm>

/** What a page holds of the bill that it enters. */
export interface Entry {
  side: Side
  form: EntryForm
  mode: Mode
  /** The bill that the page was opened with; 0 for a new one. */
  id: number
  /** A copy of that bill: it will be a new one. */
  copy: boolean
  /** That bill has been approved and is put right: its categories stay. */
  correction: boolean
  /** That bill went over several accounts: its parts have its accounts and categories. */
  merged: boolean
  /** The record that the bill is made from, and its kind. */
  declare_id: number
  relation_type: number
  /** What that record has decided for good. */
  locked: { payee: boolean; project: boolean }
  /** On: the petty cash that the claim's employee still holds pays as much as there is. */
  ready_money_switch: Code
  total_torepaid_amount: number
  dividePeriodValue: Code
  dividePeriodNum: Code
  /** The categories to tap. */
  choices: ReturnType<typeof useUsualChoices>
  attached: FormAttachments
  charge: HandlingCharge
  custom: AttributeForm
}

/** Whether the bill settles what is open with its counterparty. */
export const offsets = ({ customer_balance, is_receivablepayable_offset }: EntryForm) =>
  Number(customer_balance) > 0 && is_receivablepayable_offset === 1
