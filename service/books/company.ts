import { type Values, anything, code, idOf, phone, text } from './fields'
import { kind, path, type Stored } from './kind'
import type { Rights } from './rights'
import { scopes } from './scope'

/** The company itself, kept outside every book. Its settings are those of the trade and company settings pages. */
export const company = kind(
  'company',
  {
    company_name: text,
    address: text,
    link_man: text,
    tel: text,
    order_mode: code,
    sales_inventory_mode: code,
    purchase_inventory_mode: code,
    inventory_in_out: code,
    sales_minus: code,
    select_product_show_zero: code,
    purchased_sync_price: code,
    sale_get_last_price: code,
    select_product_repeat: code,
    product_selector_default_type: code,
    user_manage_mode: code,
    profit_statistics_mode: code,
    amount_thounsand_symbol: code,
    is_sponsor_include_employee: code,
    sales_contract_amount_type: code,
    purchase_contract_amount_type: code,
    /** 1: contracts that approvers have passed can still be edited. */
    contract_audited_edit: code,
    receivable_payable_sort_field: code,
    receivable_payable_sort_type: code,
    receivable_payable_cancellation_sort_field: code,
    receivable_payable_cancellation_sort_type: code,
    is_app_contact_customer_service: code,
    /** What lists of products are sorted by, 1 name or 2 number, and how: 1 up, 2 down. */
    product_sort_field: code,
    product_sort_type: code,
    /** 1: a new order begins with the employee of the last one. */
    is_sync_last_payee_employee: code,
    /** 1: what was earned holds the tax. */
    profit_include_tax: code,
    /** What sold goods cost, and those that went out otherwise: 1 the last purchase price, 2 the average one, 3 nothing. */
    sales_order_cost_type: code,
    outbound_order_cost_type: code,
    /** 1: balances count goods of which there are less than none. */
    minus_stock_is_stat: code,
    /** How many minutes after its entry a record's approvers are told outside the app. */
    wx_notice_interval: code,
    /** 1: new bills are compared with those that stand, by the criteria whose codes follow. */
    is_duplicate_bill_judgment: code,
    duplicate_bill_judgment: text,
    /** 1: only who has entered such a record may change it, besides the administrator. */
    bill_modify_only_self: code,
    account_modify_only_self: code,
    memorandum_modify_only_self: code,
    other_module_modify_only_self: code,
    /** How money's records and orders are numbered: by the day (1), the month or the year, and with how many digits. */
    finance_voucher_rule: { ...code, empty: 1 },
    finance_voucher_id_length: { ...code, empty: 4 },
    finance_voucher_year_length: { ...code, empty: 2 },
    order_voucher_rule: { ...code, empty: 1 },
    order_voucher_id_length: { ...code, empty: 4 },
    order_voucher_year_length: { ...code, empty: 2 },
    /** 1: bills may settle what is open with their counterparty. */
    income_expenditure_offset_receivable_payable: { ...code, empty: 1 },
    receivable_payable_balance_minus: code,
    show_help: code,
    /** 1: the figures of projects hold goods that came in and went out besides orders. */
    project_include_inoutbound: code,
    /** What a project's figures go by: 1 the day of the deal, 2 the day of payment. */
    project_detail_show_type: { ...code, empty: 1 },
  },
  { data: false, required: { company_name: '公司名称不能为空' } },
)

export type Settings = Values<(typeof company)['shape']>

/** Switches that show or require optional fields on a book's forms, each 0 or 1. */
const switches = {
  is_project_show: code,
  is_project_required: code,
  is_department_show: code,
  is_department_required: code,
  is_invoice_show: code,
  is_invoice_required: code,
  is_account_period_required: code,
  is_petty_cash_offset: code,
  is_product_barcode_show: code,
  is_product_barcode_required: code,
  is_product_sale_tax_rate_show: code,
  is_product_sale_tax_rate_required: code,
  is_product_purchase_tax_rate_show: code,
  is_product_purchase_tax_rate_required: code,
  is_product_sales_commission_amount_show: code,
  is_product_sales_commission_amount_required: code,
  is_product_sales_commission_rate_show: code,
  is_product_sales_commission_rate_required: code,
  is_product_technical_installation_fee_show: code,
  is_product_technical_installation_fee_required: code,
  is_product_technical_installation_fee_rate_show: code,
  is_product_technical_installation_fee_rate_required: code,
  is_product_technical_erector_show: code,
  is_product_technical_erector_required: code,
  is_product_stock_forewarn_show: code,
  is_product_stock_forewarn_required: code,
  is_show_quotation_self: code,
  is_payee_required: code,
  is_invoice_no_required: code,
  is_sponsor_required: code,
}

export const accountBook = kind(
  'accountBook',
  {
    book_name: text,
    remark: text,
    ...switches,
    /** The areas of the function menu that are switched off, by `nav_name`. */
    locks: anything<string[]>([]),
  },
  { title: '账本', data: false, required: { book_name: '请输入账本名称' }, called: 'book_name' },
)

/** What a user's new records start with in every book, and how lists and pickers begin. */
export const userDefaults = {
  is_need_invoice: code,
  is_date_today: code,
  account_sort_field: { ...code, empty: 1 },
  account_sort_type: { ...code, empty: 1 },
  payee_selector_type: { ...code, empty: 1 },
}

/**
 * A named set of account books with rights in each, which users take as a whole where the company works with roles.
 * A template belongs to no book: its rights, under 0, are only copied from.
 */
export const role = kind(
  'role',
  { role_name: text, remark: text, is_template: code, rights: anything<Record<number, Rights>>({}) },
  {
    title: '角色',
    data: false,
    type: 'is_template',
    required: { role_name: '角色名称不能为空' },
    called: 'role_name',
  },
)
export type Role = Stored<(typeof role)['shape']>

export const user = kind(
  'user',
  {
    /** The login name. */
    user_name: text,
    real_name: text,
    telephone: phone,
    /** 1: the company's administrator, who may do everything in every book. */
    user_type: code,
    is_lock: code,
    /** Whose rights it has, where the company works with roles. */
    role_id: idOf('role'),
    role_name: text,
    // Notices outside the app.
    is_bind_weixin: code,
    is_subscribe_bill_audit: { ...code, empty: 1 },
    is_subscribe_report: { ...code, empty: 1 },
    is_subscribe_reimbursement_audited: code,
    is_command_password: code,
    is_fingerprint_password: code,
    /** The book last worked in. */
    book_id: code,
    /** The tiles of the home grid, once the user has chosen some. */
    home_grid: anything<{ module_id: string; module_name: string }[]>([]),
    /** The books of a sub-account, and what it may do in each. */
    rights: anything<Record<number, Rights>>({}),
    /** What it works with in each of them. */
    scopes,
    ...userDefaults,
  },
  {
    title: '子账号',
    data: false,
    called: 'user_name',
    aside: [
      'is_bind_weixin',
      'is_subscribe_bill_audit',
      'is_subscribe_report',
      'is_subscribe_reimbursement_audited',
      'is_command_password',
      'is_fingerprint_password',
      'book_id',
      'home_grid',
      ...(Object.keys(userDefaults) as (keyof typeof userDefaults)[]),
    ],
  },
)
/** What people call an account, in a question whose row has this name. */
export const calledAs = (row: string) =>
  `coalesce(nullif(${row}.fields ->> ${path(user, 'real_name')}, ''), ${row}.fields ->> ${path(user, 'user_name')})`
export type User = Stored<(typeof user)['shape']>
