import { expect, test } from 'vitest'
import { categoryStatuses } from '../../../src/shared/categoryTypes'
import { employeeStatuses } from '../../../src/shared/staff'
import { rightsFor, user } from '../../core'
import { openCompany } from '../../testing'
import { account } from './accounts'
import { category } from './categories'
import { project } from './projects'
import { employee } from './staff'
import { getUserBookDefaults } from './userBookDefaults'

test("the book's own account and handler replace deleted defaults", () => {
  const { book, company, ask } = openCompany()
  const { id } = company.first(user, { user_type: 1 })!
  const gone = [
    book.save(account, { paytype_name: '旧卡' }),
    book.save(category, { category_type: 'sponsor', category_name: '旧人' }),
  ]
  const [paytype_id, sponsor_id] = gone.map((each) => each.id)
  ask('UserService.SaveUserSetting', { paytype_id, sponsor_id })
  ask('CategoryService.DeleteCategory', { category_type: 'paytype', category_id: paytype_id })
  ask('CategoryService.DeleteCategory', { category_type: 'sponsor', category_id: sponsor_id })
  const first = (category_type: string) =>
    ask('CategoryService.GetCategoryList', { category_type }).CategoryList.find(
      (each: any) => each.is_default === 1,
    )
  expect(getUserBookDefaults(book, id).paytype_id).toBe(0)
  expect([first('paytype').category_name, first('sponsor').category_name]).toEqual(['现金', '公司'])
  ask('UserService.SaveUserSetting', { sponsor_id: 0 })
  expect(first('sponsor')).toBeUndefined()
})

test('the default handler can be an employee, if the company lets employees handle bills', () => {
  const { book, ask } = openCompany()
  ask('UserService.SaveUserSetting', { sponsor_id: book.save(employee, { real_name: '江晚' }).id })
  const findDefault = (filter: object) =>
    ask('CategoryService.GetCategoryList', { category_type: 'sponsor', ...filter }).CategoryList.find(
      (each: any) => each.is_default === 1,
    )?.category_name
  const inForm = { status: categoryStatuses.shown }
  ask('UserService.SaveCompanyInfo', { is_sponsor_include_employee: 1 })
  expect([findDefault(inForm), findDefault({})]).toEqual(['江晚', undefined])
  ask('UserService.SaveCompanyInfo', { is_sponsor_include_employee: 2 })
  expect(findDefault(inForm)).toBeUndefined()
})

test('a default project or invoice switch only applies while users could choose it', () => {
  const { book, ask } = openCompany()
  const project_id = book.save(project, { project_name: '花房' }).id
  ask('UserService.SaveUserSetting', { project_id, is_need_invoice: 1 })
  const { book_name } = ask('UserService.GetBookInfo').BookInfo
  const defaults = () => {
    const { VipInfo } = ask('UserService.GetCompanyVipInfo')
    return [VipInfo.project_name, VipInfo.is_need_invoice]
  }
  const showFields = (shown: 0 | 1) =>
    ask('UserService.SaveBook', { book_name, is_project_show: shown, is_invoice_show: shown })
  showFields(1)
  expect(defaults()).toEqual(['花房', 1])
  showFields(0)
  expect(defaults()).toEqual(['', 0])
  showFields(1)
  ask('FinanceService.SaveAccountSealProject', { project_id })
  expect(defaults()).toEqual(['', 1])
})

test('defaults that can’t be used for a while survive a change of other defaults', () => {
  const { ask, book, addUser } = openCompany()
  const clerk = addUser(rightsFor(['income_list'], ['add']))
  const addCategory = (category_type: string) =>
    book.save(category, { category_type, category_name: '展会' }).id
  const chosen = {
    income_category_id: addCategory('incometype'),
    expenditure_category_id: addCategory('expendituretype'),
    paytype_id: book.save(account, { paytype_name: '旧卡' }).id,
    sponsor_id: book.save(employee, { real_name: '江晚' }).id,
    project_id: book.save(project, { project_name: '花房' }).id,
  }
  const { income_category_id, expenditure_category_id, paytype_id, sponsor_id, project_id } = chosen
  clerk.ask('UserService.SaveUserSetting', chosen)

  const setAvailable = (isAvailable: boolean) => {
    const status = isAvailable ? categoryStatuses.shown : categoryStatuses.hidden
    for (const id of [income_category_id, expenditure_category_id]) book.patch(category, id, { status })
    const hidden = isAvailable ? [] : [{ data_id: paytype_id, data_name: '旧卡' }]
    const scope = { id: clerk.id, user_select_data_mode_paytype: 2, paytype_data: hidden }
    ask('UserService.SaveUser_Step5', scope)
    book.patch(employee, sponsor_id, {
      status: isAvailable ? employeeStatuses.employed : employeeStatuses.left,
    })
    if (!isAvailable) return ask('FinanceService.SaveAccountSealProject', { project_id })
    const [{ id: seal_id }] = ask('FinanceService.GetAccountSealProjectList').SealList
    ask('FinanceService.DeleteAccountSealProject', { seal_id })
  }
  const applied = () => {
    const lists = ['incometype', 'expendituretype', 'paytype', 'sponsor'].map((category_type) =>
      clerk.ask('CategoryService.GetCategoryList', { category_type, status: categoryStatuses.shown }),
    )
    return [
      ...lists.map(
        ({ CategoryList }) => CategoryList.find((each: any) => each.is_default === 1)?.category_id,
      ),
      clerk.ask('UserService.GetCompanyVipInfo').VipInfo.project_id,
    ]
  }
  ask('UserService.SaveCompanyInfo', { is_sponsor_include_employee: 1 })
  expect(applied()).toEqual(Object.values(chosen))
  setAvailable(false)
  for (const id of applied()) expect(Object.values(chosen)).not.toContain(id)
  // The form sends back all defaults that it has loaded.
  const { UserInfo } = clerk.ask('UserService.GetUserInfo', { id: clerk.id })
  clerk.ask('UserService.SaveUserSetting', { ...UserInfo, is_date_today: 1 })
  setAvailable(true)
  expect(applied()).toEqual(Object.values(chosen))
})
