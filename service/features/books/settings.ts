import { settingsOnByDefault } from '../../../src/shared/settings'
import { type Actions, adminAction, signedInAction } from '../../actions'
import {
  Book,
  companiesBookId,
  accountBook,
  company as companies,
  parseList,
  pickFields,
  refuse,
  updateProducts,
  user as users,
  userDefaults,
} from '../../core'
import { product } from '../../records/goods/products'
import { userBookDefaults } from '../../records/masterData/userBookDefaults'
import { changeAccessAndReassignApprovals, getAccountBooks } from '../../records/office/users'

/** Areas of the function menu that can be hidden in a book. */
const menuAreas = {
  sys_finance: '财务',
  stock_main: '进销存',
  production: '生产',
  contract_main: '合同',
  invoice_main: '发票',
  employee_main: '员工',
  member: '会员',
  asset_main: '资产',
  report_main: '汇报',
  workflow_main: 'OA审批',
  memorandum_main: '提醒',
  statistics_main: '统计',
}

/** Settings whose first option (1) is in effect until the company chooses another one. Until then, they may be stored as 0. */
const settingsWithDefault1 = [
  ...settingsOnByDefault,
  'product_selector_default_type',
  'product_sort_field',
  'product_sort_type',
  'profit_include_tax',
  'profit_statistics_mode',
  'sales_order_cost_type',
  'outbound_order_cost_type',
  'sales_contract_amount_type',
  'purchase_contract_amount_type',
  'receivable_payable_cancellation_sort_type',
] as const

/** Recalculates the costs of all products in a book. Sales keep their costs. */
function recalculateCosts(book: Book): void {
  const ids = book.selectFields(product, {}, 'id').map(({ id }) => id)
  updateProducts(book, ids, { isRebuild: true })
}

/** Settings of the company, the book and the user. */
export const UserService = {
  /** Returns the settings that are in effect. For a 0, the app shows the second option, which is mostly "off". */
  GetCompanyInfo: signedInAction((_, { settings }) => ({
    CompanyInfo: {
      ...settings,
      ...Object.fromEntries(settingsWithDefault1.map((name) => [name, settings[name] || 1])),
    },
  })),

  /** Several pages save parts of the settings. Missing fields keep their values. */
  SaveCompanyInfo: adminAction((fields, { db, settings, book, company }) => {
    changeAccessAndReassignApprovals(
      { company },
      () => void new Book(db, companiesBookId, book.actor).save(companies, fields, settings.id),
    )
    const hasNewCostType = (['sales_order_cost_type', 'purchased_sync_price'] as const).some(
      (name) => Number(fields[name] ?? settings[name]) !== settings[name],
    )
    if (hasNewCostType) getAccountBooks({ company }).forEach(recalculateCosts)
  }),

  GetBookTopNavigationList: signedInAction((_, { company, book }) => {
    const { id, revision, locks } = company.get(accountBook, book.id)
    return {
      id,
      revision,
      top_nav_list: Object.entries(menuAreas).map(([nav_name, nav_title]) => ({
        nav_name,
        nav_title,
        is_lock: locks.includes(nav_name) ? 1 : 0,
      })),
    }
  }),

  SaveBookTopNavigation: adminAction(({ top_nav_list }, { company, book }) => {
    const locks = parseList(top_nav_list ?? '', 'top_nav_list')
      .filter(({ is_lock, nav_name }) => Number(is_lock) === 1 && nav_name in menuAreas)
      .map(({ nav_name }) => String(nav_name))
    company.save(accountBook, { locks }, book.id)
  }),

  /** Empty until the user has changed the tiles. Then the app shows the default ones. */
  GetAppFunctionList: signedInAction((_, { user }) => ({ function_list: user.home_grid })),

  SaveAppFunction: signedInAction(({ function_list }, { company, user }) => {
    const home_grid = parseList(function_list ?? '', 'function_list').map(({ module_id, module_name }) => ({
      module_id: String(module_id),
      module_name: String(module_name),
    }))
    if (!home_grid.length) refuse('选择数量不能小于1个')
    if (home_grid.length > 19) refuse('选择数量不能超过19个')
    company.patch(users, user.id, { home_grid })
  }),

  /** Default values for the user's new records. Some apply to this book, the others to all books. */
  SaveUserSetting: signedInAction((fields, { company, book, user }) => {
    book.save(
      userBookDefaults,
      fields,
      book.withHiddenRecords.first(userBookDefaults, { user_id: user.id })?.id,
    )
    company.patch(users, user.id, pickFields(userDefaults, fields))
  }),
} satisfies Actions
