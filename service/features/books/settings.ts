import { type Actions, adminAction, signedInAction } from '../../actions'
import {
  Book,
  accountBook,
  company as companies,
  parseList,
  pickFields,
  refuse,
  user as users,
  userDefaults,
} from '../../core'
import { usual } from '../../records/basics/usual'
import { changeAccess } from '../../records/office/people'

/** The areas of the function menu that a book may switch off. */
const areas = {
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

/** What a company, a book and each of their users have set up. */
export const UserService = {
  GetCompanyInfo: signedInAction((_, { settings }) => ({ CompanyInfo: settings })),

  /** Several pages share the settings, and each sends its own: what a request lacks stays as it was. */
  SaveCompanyInfo: adminAction((fields, { db, settings, book, company }) => {
    changeAccess({ company }, () => void new Book(db, 0, book.actor).save(companies, fields, settings.id))
  }),

  GetBookTopNavigationList: signedInAction((_, { company, book }) => {
    const { id, revision, locks } = company.get(accountBook, book.id)
    return {
      id,
      revision,
      top_nav_list: Object.entries(areas).map(([nav_name, nav_title]) => ({
        nav_name,
        nav_title,
        is_lock: locks.includes(nav_name) ? 1 : 0,
      })),
    }
  }),

  SaveBookTopNavigation: adminAction(({ top_nav_list }, { company, book }) => {
    const locks = parseList(top_nav_list ?? '', 'top_nav_list')
      .filter(({ is_lock, nav_name }) => Number(is_lock) === 1 && nav_name in areas)
      .map(({ nav_name }) => String(nav_name))
    company.save(accountBook, { locks }, book.id)
  }),

  /** Without tiles of one's own the app shows those that everybody starts with. */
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

  /** What the signed-in user's new records start with: some of it in this book, the rest in every one. */
  SaveUserSetting: signedInAction((fields, { company, book, user }) => {
    book.save(usual, fields, book.unrestricted.first(usual, { user_id: user.id })?.id)
    company.patch(users, user.id, pickFields(userDefaults, fields))
  }),
} satisfies Actions
