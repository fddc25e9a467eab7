import { ref } from 'vue'
import { onOtherWindowChange, storage } from '@/shell/storage'
import { getTodayStartDate } from './dates'
import { type CallOptions, type Fields, callService, silent } from './serviceClient'
import { CategoryServiceUrl, UserServiceUrl } from '@/shared/services'
import { categoryStatuses } from '@/shared/categoryTypes'

// Settings, defaults and lists that the home tab loads into the storage. All other pages read them from there.

type Code = number | string

const optionNames = [
  'order_mode',
  'sales_inventory_mode',
  'purchase_inventory_mode',
  'inventory_in_out',
  'sales_minus',
  'select_product_show_zero',
  'purchased_sync_price',
  'sale_get_last_price',
  'select_product_repeat',
  'product_selector_default_type',
  'user_manage_mode',
  'profit_statistics_mode',
  'amount_thounsand_symbol',
  'is_sponsor_include_employee',
  'income_expenditure_offset_receivable_payable',
  'is_app_contact_customer_service',
  'sales_contract_amount_type',
  'purchase_contract_amount_type',
  'receivable_payable_sort_field',
  'receivable_payable_sort_type',
  'receivable_payable_cancellation_sort_field',
  'receivable_payable_cancellation_sort_type',
] as const
export type CompanyOptions = Partial<Record<(typeof optionNames)[number], Code>>

/** Returns the options of the company for documents, pickers and amounts. */
export const companyOptions = (): CompanyOptions => storage.get('erpSetInfo', {})

/** Stores the options in a company record for `companyOptions()`. Options that the record lacks stay as they are. */
export function storeCompanyOptions(company: Record<string, any>) {
  const changes = optionNames
    .filter((name) => company[name] !== undefined)
    .map((name) => [name, company[name]])
  storage.set('erpSetInfo', { ...companyOptions(), ...Object.fromEntries(changes) })
}

/** Data of the company, and the user's defaults for new records. */
export interface CompanyProfile {
  company_name: string
  user_name: string
  company_id: Code
  show_help: Code
  order_mode: Code
  audit_in_order: Code
  is_need_invoice: Code
  is_date_today: Code
  project_id: Code
  project_name: string
  payee_selector_type: Code
  [field: string]: any
}
/** Returns the stored profile, or an empty object if it hasn't been loaded yet. */
export const companyProfile = (): Partial<CompanyProfile> => storage.get('vip_info', {})

const settingsVersion = ref(0)
const notifySettingsReaders = () => void settingsVersion.value++
onOtherWindowChange((key) => key === 'customDataInfo' && notifySettingsReaders())

/**
 * Returns the settings of the book, such as which optional fields are shown or required. Templates and computed values that
 * call this function update when the settings are loaded again.
 */
export function bookSettings(): Record<string, any> {
  void settingsVersion.value // makes the caller depend on it
  return storage.get('customDataInfo', {})
}
export const isFieldShown = (field: 'project' | 'department' | 'invoice') =>
  bookSettings()[`is_${field}_show`] === 1
/** Whether a field is required. A field that isn't shown never is. */
export const isFieldRequired = (field: 'project' | 'department') =>
  isFieldShown(field) && bookSettings()[`is_${field}_required`] === 1
/** Whether a form marks the field as required. The form doesn't check it: the service refuses a save without it. */
export const isMarkedRequired = (field: 'payee' | 'account_period') =>
  bookSettings()[`is_${field}_required`] === 1
export const isSponsorRequired = () => (bookSettings().is_sponsor_required ?? 1) === 1

export interface HomeSummary {
  /** Day on which the summary was loaded. Its figures are for this day and its month. */
  day?: string
  [figure: string]: any
}
export const homeSummary = (): HomeSummary => storage.get('StatisticSummary') || { message_count: 0 }

type SummaryOptions = Pick<CallOptions, 'overlay' | 'failed'>

// The functions below load data from the services into the storage. If a call fails, the stored value stays in use.

/**
 * Loads the company record, stores its options for `companyOptions()`, and returns the record. Returns undefined if that
 * fails.
 */
export async function loadCompanyOptions() {
  const reply = await callService(UserServiceUrl, 'GetCompanyInfo', {}, { failed: 'silent' })
  if (reply) storeCompanyOptions(reply.CompanyInfo)
  return reply?.CompanyInfo as Record<string, any> | undefined
}

/** Loads the company profile, stores it for `companyProfile()`, and returns it. Returns undefined if that fails. */
export async function loadCompanyProfile() {
  const reply = await callService(UserServiceUrl, 'GetCompanyVipInfo', {}, silent)
  if (reply) storage.set('vip_info', reply.VipInfo)
  return reply?.VipInfo as CompanyProfile | undefined
}

/** Loads the settings of the book and stores them for `bookSettings()`. */
export async function loadBookSettings() {
  const reply = await callService(UserServiceUrl, 'GetBookInfo', {}, silent)
  if (!reply) return
  storage.set('customDataInfo', reply.BookInfo)
  notifySettingsReaders()
}

/** Loads what forms need after a change of the user or book, since a form may open before the home tab has loaded it. */
export const loadFormSettings = () =>
  Promise.all([loadCompanyProfile(), loadBookSettings(), loadCompanyOptions()])

/**
 * Loads the figures of the home tab, stores them for `homeSummary()`, and returns them. Returns undefined if that fails.
 * `options` are options of `callService`.
 */
export async function loadHomeSummary(options: SummaryOptions = {}): Promise<HomeSummary | undefined> {
  const day = getTodayStartDate()
  const reply = await callService(UserServiceUrl, 'GetStatisticSummary', {}, { ...silent, ...options })
  if (!reply) return
  const summary = { ...reply.StatisticSummary, day }
  storage.set('StatisticSummary', summary)
  return summary
}

/** A category as an option of a picker. */
export interface CategoryItem {
  value: Code
  label: string
  id?: Code
  have_child?: Code
}
export type CachedCategories = 'incometype' | 'expendituretype' | 'sponsor'
export const cachedCategories = (type: CachedCategories): CategoryItem[] => storage.get(type, [])

/**
 * Returns the categories of a type, such as 'incometype', from the service. Returns undefined if that fails. `filter`
 * contains further request fields: `{ status: categoryStatuses.shown }` leaves out hidden ones.
 */
export async function fetchCategories(category_type: string, filter: Fields = {}) {
  const reply = await callService(CategoryServiceUrl, 'GetCategoryList', { category_type, ...filter }, silent)
  return reply ? ((reply.CategoryList || []) as Record<string, any>[]) : undefined
}

/** Converts a row of `fetchCategories()` into an option of a picker. */
export const toCategoryItem = ({
  category_id,
  category_name,
  id,
  have_child,
}: Record<string, any>): CategoryItem => ({
  value: category_id,
  label: category_name,
  id,
  have_child,
})

/** Loads the active categories of a type and stores them for `cachedCategories(type)`. */
export async function loadCategories(type: CachedCategories) {
  const rows = await fetchCategories(type, { status: categoryStatuses.shown })
  if (!rows) return
  const items = rows.map(toCategoryItem)
  storage.set(type, type === 'sponsor' ? items.map(({ value, label }) => ({ value, label })) : items)
}
export const loadAllCategories = () =>
  Promise.all((['incometype', 'expendituretype', 'sponsor'] as const).map(loadCategories))
