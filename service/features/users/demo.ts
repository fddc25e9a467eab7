import { scopeModes } from '../../../src/shared/users'
import { Book, type Rights, rightsFor, role, sessions, user } from '../../core'
import type { Seeder } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { project } from '../../records/masterData/projects'

export const dependsOn = ['projects']

const basicRights = rightsFor(['customer_list', 'payment_account', 'project_list'], ['show', 'view'])
const billRights = rightsFor(['income_list', 'expenditure_list'], ['show', 'view', 'add', 'edit'])
/** For shop assistants: they see sale prices, but no cost prices. */
const tradeRights = {
  ...rightsFor(
    ['stock_sale_list', 'stock_sale_refund_list'],
    ['show', 'view', 'add', 'edit', 'viewfinanceinfo', 'payment'],
  ),
  ...rightsFor(['stock_product_list'], ['show', 'view', 'add', 'edit', 'viewsaleprice']),
  ...rightsFor(
    ['stock_purchase_list', 'stock_balance', 'stock_inventory', 'stock_allocation', 'stock_check'],
    ['show', 'view', 'add', 'edit'],
  ),
}
const formRights = rightsFor(['workflow_instance_list'], ['show', 'view', 'add', 'edit', 'delete'])

/**
 * Adds demo data: users with different rights and data permissions, a role, and templates of rights. Requires the demo data
 * of the features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, bookOn, daysAgo }) => {
  const { company, user: founder } = administrator
  const companyBook = new Book(company.db, company.id, { ...company.actor, now: `${daysAgo(40)} 11:00:00` })
  const bookId = founder.book_id
  const addUser = (user_name: string, real_name: string, rights: Rights, otherFields: object = {}) => {
    const { id } = companyBook.save(user, {
      user_name,
      real_name,
      telephone: user_name,
      book_id: bookId,
      is_date_today: 1,
      rights: { [bookId]: rights },
      ...otherFields,
    })
    sessions.setPassword(company.db, id, sessions.digest('123456'))
    return id
  }
  // The demo enters bills feature by feature. So the administrator's lists are sorted by date, not by time of entry.
  companyBook.patch(user, founder.id, { account_sort_field: 2 })
  const book = bookOn(daysAgo())
  const [cash] = book.all(account, { order: 'sort_id' })
  const [first] = book.all(project, { order: 'sort_id' })
  addUser('13800000003', '沈砚', { ...basicRights, ...billRights, ...formRights }, { is_bind_weixin: 1 })
  addUser(
    '13800000004',
    '陆晴',
    { ...basicRights, ...tradeRights, ...formRights },
    {
      scopes: {
        [bookId]: {
          classes: {
            paytype: {
              mode: scopeModes.allowed,
              items: [{ data_id: cash!.id, data_name: cash!.paytype_name }],
            },
            project: {
              mode: scopeModes.forbidden,
              items: [{ data_id: first!.id, data_name: first!.project_name }],
            },
          },
          is_restrict_project_data: 0,
          is_restrict_department_data: 0,
        },
      },
    },
  )
  addUser('13800000005', '顾遥', { ...basicRights, ...billRights }, { is_lock: 1 })

  companyBook.save(role, {
    role_name: '会计',
    remark: '记账和对账',
    rights: { [bookId]: { ...basicRights, ...billRights } },
  })
  const { id: clerk, role_name, rights } = companyBook.first(user, { role_name: '出纳' })!
  companyBook.patch(user, clerk, {
    role_id: companyBook.save(role, { role_name, remark: '收款和付款', rights }).id,
  })
  const addTemplate = (role_name: string, remark: string, rights: Rights) =>
    companyBook.save(role, { role_name, remark, is_template: 1, rights: { 0: rights } })
  addTemplate('出纳权限', '收支记账,不能删除', { ...basicRights, ...billRights, ...formRights })
  addTemplate('门店店员权限', '销售和库存', { ...basicRights, ...tradeRights })
}
