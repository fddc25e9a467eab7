import type { AttachmentRecord } from '@/shared/attachments'
import { counterpartyStatuses } from '@/shared/counterparties'
import type { NumericValue } from '@/components/moneyForm/moneyForm'

/** Returns the form fields of a new counterparty. */
export const emptyCounterpartyForm = () => ({
  customer_name: '',
  contact_man: '',
  mobile: '',
  email: '',
  remark: '',
  status: counterpartyStatuses.active as NumericValue,
  sort_id: '' as NumericValue,

  // Credit periods, see `creditPeriodRules`.
  receivable_account_period_rule: '' as NumericValue,
  receivable_account_period_rule1: '' as NumericValue,
  receivable_account_period_rule2: '' as NumericValue,
  receivable_postpone_non_working_days: '' as NumericValue,
  receivable_account_period_min: '' as NumericValue,
  payable_account_period_rule: '' as NumericValue,
  payable_account_period_rule1: '' as NumericValue,
  payable_account_period_rule2: '' as NumericValue,
  payable_postpone_non_working_days: '' as NumericValue,
  payable_account_period_min: '' as NumericValue,

  invoice_title: '',
  tax_number: '',
  address: '',
  bank: '',
  bank_account: '',

  // Permissions in the portal for counterparties.
  allow_view_order_days: 90 as NumericValue,
  is_allow_login: 1 as NumericValue,
  assist_add_sales: 0 as NumericValue,
  assist_add_purchase: 0 as NumericValue,
  assist_add_contract_sales: 0 as NumericValue,
  assist_add_contract_purchase: 0 as NumericValue,
  is_show_receivable: 0 as NumericValue,
  is_show_payable: 0 as NumericValue,
})
export type CounterpartyForm = ReturnType<typeof emptyCounterpartyForm>

export interface Counterparty extends CounterpartyForm {
  id: number
  revision?: number
  customer_type: NumericValue
  customer_type_name: string
  category_id: NumericValue
  category_name: string
  login_name: string
  has_bind_wx: NumericValue
  qrcodeimage: string
  attach_list: AttachmentRecord[]
}
