import type { AttachmentRecord } from '@/shared/attachments'

type Code = number | string

/** What the editor of a counterparty keeps, as a new one starts. */
export const newCounterparty = () => ({
  customer_name: '',
  contact_man: '',
  mobile: '',
  email: '',
  remark: '',
  /** 1 in use, 2 stopped. */
  status: 1 as Code,
  sort_id: '' as Code,

  // When its bills fall due. Rule 2: on a day of the month; else after so many days.
  receivable_account_period_rule: '' as Code,
  receivable_account_period_rule1: '' as Code,
  receivable_account_period_rule2: '' as Code,
  receivable_postpone_non_working_days: '' as Code,
  receivable_account_period_min: '' as Code,
  payable_account_period_rule: '' as Code,
  payable_account_period_rule1: '' as Code,
  payable_account_period_rule2: '' as Code,
  payable_postpone_non_working_days: '' as Code,
  payable_account_period_min: '' as Code,

  invoice_title: '',
  tax_number: '',
  address: '',
  bank: '',
  bank_account: '',

  // What it sees and does in its own portal.
  allow_view_order_days: 90 as Code,
  is_allow_login: 1 as Code,
  assist_add_sales: 0 as Code,
  assist_add_purchase: 0 as Code,
  assist_add_contract_sales: 0 as Code,
  assist_add_contract_purchase: 0 as Code,
  is_show_receivable: 0 as Code,
  is_show_payable: 0 as Code,
})
export type CounterpartyForm = ReturnType<typeof newCounterparty>

export interface Counterparty extends CounterpartyForm {
  id: number
  revision: number
  customer_type: Code
  customer_type_name: string
  category_id: Code
  category_name: string
  login_name: string
  has_bind_wx: Code
  qrcodeimage: string
  attach_list: AttachmentRecord[]
}
