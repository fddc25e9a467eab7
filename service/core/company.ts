import { userTypes } from '../../src/shared/users'
import {
  billSortDirections,
  dateSortFields,
  numberingRules,
  partyPickerFilters,
} from '../../src/shared/settings'
import { projectFigureBases } from '../../src/shared/profit'
import { type Values, jsonValue, int, idOf, phone, text } from './fields'
import { defineKind, jsonPath, type StoredRecord } from './kind'
import type { Rights } from './rights'
import { scopes } from './visibility'

/** The company itself, with its settings. It is stored outside of all account books. */
export const company = defineKind(
  'company',
  {
    company_name: text,
    address: text,
    link_man: text,
    tel: text,
    order_mode: int,
    sales_inventory_mode: int,
    purchase_inventory_mode: int,
    inventory_in_out: int,
    sales_minus: int,
    select_product_show_zero: int,
    purchased_sync_price: int,
    sale_get_last_price: int,
    select_product_repeat: int,
    product_selector_default_type: int,
    user_manage_mode: int,
    profit_statistics_mode: int,
    amount_thounsand_symbol: int,
    is_sponsor_include_employee: int,
    sales_contract_amount_type: int,
    purchase_contract_amount_type: int,
    /** 1: contracts that approvers have passed can still be edited. */
    contract_audited_edit: int,
    receivable_payable_sort_field: int,
    receivable_payable_sort_type: int,
    receivable_payable_cancellation_sort_field: int,
    receivable_payable_cancellation_sort_type: int,
    is_app_contact_customer_service: int,
    /** How lists of products are sorted: by name (1) or number (2), ascending (1) or descending (2). */
    product_sort_field: int,
    product_sort_type: int,
    /** 1: a new order starts with the employee of the last one. */
    is_sync_last_payee_employee: int,
    /** 1: profits include tax. */
    profit_include_tax: int,
    /** Cost price of sold goods, and of other outbound goods: 1 last purchase price, 2 average purchase price, 3 none. */
    sales_order_cost_type: int,
    outbound_order_cost_type: int,
    /** 1: the value of the stock includes goods with a negative quantity. */
    minus_stock_is_stat: int,
    /** How many minutes after the entry of a record its approvers are notified outside of the app. */
    wx_notice_interval: int,
    /** 1: new bills are checked for duplicates, by the criteria whose codes are in the next field. */
    is_duplicate_bill_judgment: int,
    duplicate_bill_judgment: text,
    /** 1: only its creator and the administrator may change such a record. */
    bill_modify_only_self: int,
    account_modify_only_self: int,
    memorandum_modify_only_self: int,
    other_module_modify_only_self: int,
    /** How financial records and orders are numbered: by day (1), month (2) or year (3), and with how many digits. */
    finance_voucher_rule: { ...int, default: numberingRules.daily },
    finance_voucher_id_length: { ...int, default: 4 },
    finance_voucher_year_length: { ...int, default: 2 },
    order_voucher_rule: { ...int, default: numberingRules.daily },
    order_voucher_id_length: { ...int, default: 4 },
    order_voucher_year_length: { ...int, default: 2 },
    /** 1: bills can settle open debts of their counterparty. */
    income_expenditure_offset_receivable_payable: { ...int, default: 1 },
    receivable_payable_balance_minus: int,
    show_help: int,
    /** 1: the figures of projects include goods that were moved without an order. */
    project_include_inoutbound: int,
    /** Date by which the figures of projects are calculated: 1 date of the deal, 2 date of payment. */
    project_detail_show_type: { ...int, default: projectFigureBases.deal },
  },
  { dataset: false, required: { company_name: '公司名称不能为空' } },
)

export type CompanySettings = Values<(typeof company)['shape']>

/** Switches of a book that show optional fields in its forms or make them required; 0 or 1. */
const formSwitches = {
  is_project_show: int,
  is_project_required: int,
  is_department_show: int,
  is_department_required: int,
  is_invoice_show: int,
  is_invoice_required: int,
  is_account_period_required: int,
  is_petty_cash_offset: int,
  is_product_barcode_show: int,
  is_product_barcode_required: int,
  is_product_sale_tax_rate_show: int,
  is_product_sale_tax_rate_required: int,
  is_product_purchase_tax_rate_show: int,
  is_product_purchase_tax_rate_required: int,
  is_product_sales_commission_amount_show: int,
  is_product_sales_commission_amount_required: int,
  is_product_sales_commission_rate_show: int,
  is_product_sales_commission_rate_required: int,
  is_product_technical_installation_fee_show: int,
  is_product_technical_installation_fee_required: int,
  is_product_technical_installation_fee_rate_show: int,
  is_product_technical_installation_fee_rate_required: int,
  is_product_technical_erector_show: int,
  is_product_technical_erector_required: int,
  is_product_stock_forewarn_show: int,
  is_product_stock_forewarn_required: int,
  is_show_quotation_self: int,
  is_payee_required: int,
  is_invoice_no_required: int,
  is_sponsor_required: int,
}

export const accountBook = defineKind(
  'accountBook',
  {
    book_name: text,
    remark: text,
    ...formSwitches,
    /** The areas of the function menu that are hidden, by `nav_name`. */
    locks: jsonValue<string[]>([]),
  },
  { title: '账本', dataset: false, required: { book_name: '请输入账本名称' }, nameField: 'book_name' },
)
/** Whether a user is an administrator of the company. Administrators have all rights. */
export const isAdministrator = ({ user_type }: { user_type: number }) => user_type === userTypes.administrator

/** A user's defaults for new records, lists and pickers, in all books. */
export const userDefaults = {
  is_need_invoice: int,
  is_date_today: int,
  account_sort_field: { ...int, default: dateSortFields.entryTime },
  account_sort_type: { ...int, default: billSortDirections.newestFirst },
  payee_selector_type: { ...int, default: partyPickerFilters.all },
}

/** Rights of a sub-account or a role, by the book's id. */
const rightsByBook = {
  rights: jsonValue<Record<number, Rights>>({}),
  /** The rights before the last change of the books. They apply again if a book is given back. */
  former_rights: jsonValue<Record<number, Rights>>({}),
}

/**
 * A role: rights in account books, by the book's id. Users have the rights of their role if the company works with roles.
 * Templates have rights under the id 0, from which they are copied.
 */
export const role = defineKind(
  'role',
  { role_name: text, remark: text, is_template: int, ...rightsByBook },
  {
    title: '角色',
    dataset: false,
    type: 'is_template',
    required: { role_name: '角色名称不能为空' },
    nameField: 'role_name',
  },
)
export type Role = StoredRecord<(typeof role)['shape']>

export const user = defineKind(
  'user',
  {
    /** The login name. */
    user_name: text,
    real_name: text,
    telephone: phone,
    /** 1: administrator of the company, with all rights in all books. */
    user_type: int,
    is_lock: int,
    /** The role that determines the rights, if the company works with roles. */
    role_id: idOf('role'),
    role_name: text,
    // Notifications outside of the app.
    is_bind_weixin: int,
    is_subscribe_bill_audit: { ...int, default: 1 },
    is_subscribe_report: { ...int, default: 1 },
    is_subscribe_reimbursement_audited: int,
    is_command_password: int,
    is_fingerprint_password: int,
    /** Id of the last used book. */
    book_id: int,
    /** The tiles on the home page, if the user has chosen any. */
    home_grid: jsonValue<{ module_id: string; module_name: string }[]>([]),
    ...rightsByBook,
    /** Restrictions of what a sub-account can see, by the book's id. */
    scopes,
    ...userDefaults,
  },
  {
    title: '子账号',
    dataset: false,
    nameField: 'user_name',
    unversionedFields: [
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
/**
 * Returns the SQL expression for the display name of a user: the real name, or else the login name. `table` is the alias.
 */
export const displayNameSql = (table: string) =>
  `coalesce(nullif(${table}.fields ->> ${jsonPath(user, 'real_name')}, ''), ${table}.fields ->> ${jsonPath(user, 'user_name')})`
export type User = StoredRecord<(typeof user)['shape']>
