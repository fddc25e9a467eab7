import { storage } from '@/shell/storage'
import { getTodayStartDate } from './dates'
import { type AskOptions, type Fields, ask } from './serviceClient'
import { CategoryServiceUrl, UserServiceUrl } from '@/shared/services'

// The records that the home tab fetches for the whole app and every page reads from storage.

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

/** The company-wide options of documents, pickers and figures. */
export const companyOptions = (): CompanyOptions => storage.get('erpSetInfo', {})

/** The one writer of the company options: what a reply lacks stays as it was. */
export function storeCompanyOptions(info: Record<string, any>) {
  const given = optionNames.filter((name) => info[name] !== undefined).map((name) => [name, info[name]])
  storage.set('erpSetInfo', { ...companyOptions(), ...Object.fromEntries(given) })
}

/** The company and the signed-in user's defaults for new records. */
export interface Profile {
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
export const profile = (): Partial<Profile> => storage.get('vip_info', {})

/** The book's switches that show or require optional fields. */
export const bookSettings = (): Record<string, any> => storage.get('customDataInfo', {})
export const isShown = (field: 'project' | 'department' | 'invoice') =>
  bookSettings()[`is_${field}_show`] === 1
/** What the book requires counts only where it shows. */
export const isRequired = (field: 'project' | 'department') =>
  isShown(field) && bookSettings()[`is_${field}_required`] === 1
/** What forms only mark, for the service to refuse a save without it. */
export const isAsked = (field: 'payee' | 'account_period') => bookSettings()[`is_${field}_required`] === 1
export const isSponsorRequired = () => (bookSettings().is_sponsor_required ?? 1) === 1

export interface HomeSummary {
  /** When it was asked for: its figures are those of that day and its month. */
  day?: string
  [figure: string]: any
}
export const homeSummary = (): HomeSummary => storage.get('StatisticSummary') || { message_count: 0 }

type Quiet = Pick<AskOptions, 'overlay' | 'refused'>

export async function loadCompanyOptions() {
  const reply = await ask(UserServiceUrl, 'GetCompanyInfo', {}, { failed: 'silent' })
  if (reply) storeCompanyOptions(reply.CompanyInfo)
  return reply?.CompanyInfo as Record<string, any> | undefined
}

export async function loadProfile() {
  const reply = await ask(UserServiceUrl, 'GetCompanyVipInfo', {}, { refused: 'silent', failed: 'silent' })
  if (reply) storage.set('vip_info', reply.VipInfo)
  return reply?.VipInfo as Profile | undefined
}

export async function loadBookSettings() {
  const reply = await ask(UserServiceUrl, 'GetBookInfo', {}, { refused: 'silent', failed: 'silent' })
  if (reply) storage.set('customDataInfo', reply.BookInfo)
}

/** For a form that may be opened before the home tab shows: it follows the user and the book, too. */
export const loadForForms = () => Promise.all([loadProfile(), loadBookSettings(), loadCompanyOptions()])

export async function loadSummary(options: Quiet = {}): Promise<HomeSummary | undefined> {
  const day = getTodayStartDate()
  const reply = await ask(
    UserServiceUrl,
    'GetStatisticSummary',
    {},
    { refused: 'silent', failed: 'silent', ...options },
  )
  if (!reply) return
  const summary = { ...reply.StatisticSummary, day }
  storage.set('StatisticSummary', summary)
  return summary
}

/** A category as pickers list it. */
export interface CategoryItem {
  value: Code
  label: string
  id?: Code
  have_child?: Code
}
export type CachedCategories = 'incometype' | 'expendituretype' | 'sponsor'
export const cachedCategories = (type: CachedCategories): CategoryItem[] => storage.get(type, [])

/** The entries of one of the book's lists of names; undefined when they could not be had. */
export async function categoryRows(category_type: string, more: Fields = {}) {
  const quiet = { refused: 'silent', failed: 'silent' } as const
  const reply = await ask(CategoryServiceUrl, 'GetCategoryList', { category_type, ...more }, quiet)
  return reply ? ((reply.CategoryList || []) as Record<string, any>[]) : undefined
}

export const toItem = ({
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

export async function loadCategories(type: CachedCategories) {
  const rows = await categoryRows(type, { status: 1 })
  if (!rows) return
  const items = rows.map(toItem)
  storage.set(type, type === 'sponsor' ? items.map(({ value, label }) => ({ value, label })) : items)
}
