import { Book, type Rights, grant, role, sessions, user } from '../../core'
import type { Seeder } from '../../sampleData'
import { account } from '../../records/basics/accounts'
import { project } from '../../records/basics/projects'

export const dependsOn = ['projects']

const common = grant(['customer_list', 'payment_account', 'project_list'], ['show', 'view'])
const bills = grant(['income_list', 'expenditure_list'], ['show', 'view', 'add', 'edit'])
/** Sells at prices that it sees, and counts and moves the goods without learning what they cost. */
const trade = {
  ...grant(
    ['stock_sale_list', 'stock_sale_refund_list'],
    ['show', 'view', 'add', 'edit', 'viewfinanceinfo', 'payment'],
  ),
  ...grant(['stock_product_list'], ['show', 'view', 'add', 'edit', 'viewsaleprice']),
  ...grant(
    ['stock_purchase_list', 'stock_balance', 'stock_inventory', 'stock_allocation', 'stock_check'],
    ['show', 'view', 'add', 'edit'],
  ),
}
const office = grant(['workflow_instance_list'], ['show', 'view', 'add', 'edit', 'delete'])

/** People with different rights and data, one of them gone for a while; a role and templates of rights. */
export const seedDemo: Seeder = ({ administrator, bookOn, daysAgo }) => {
  const { company, user: founder } = administrator
  const people = new Book(company.db, company.id, { ...company.actor, now: `${daysAgo(40)} 11:00:00` })
  const own = founder.book_id
  const add = (user_name: string, real_name: string, rights: Rights, more: object = {}) => {
    const { id } = people.save(user, {
      user_name,
      real_name,
      telephone: user_name,
      book_id: own,
      is_date_today: 1,
      rights: { [own]: rights },
      ...more,
    })
    sessions.setPassword(company.db, id, sessions.digest('123456'))
    return id
  }
  // Bills are entered room by room here: who reads them by their day finds them in order.
  people.patch(user, founder.id, { account_sort_field: 2 })
  const book = bookOn(daysAgo())
  const [cash] = book.all(account, { order: 'sort_id' })
  const [first] = book.all(project, { order: 'sort_id' })
  add('13800000003', '沈砚', { ...common, ...bills, ...office }, { is_bind_weixin: 1 })
  add(
    '13800000004',
    '陆晴',
    { ...common, ...trade, ...office },
    {
      scopes: {
        [own]: {
          classes: {
            paytype: { mode: 1, items: [{ data_id: cash!.id, data_name: cash!.paytype_name }] },
            project: { mode: 2, items: [{ data_id: first!.id, data_name: first!.project_name }] },
          },
          is_restrict_project_data: 0,
          is_restrict_department_data: 0,
        },
      },
    },
  )
  add('13800000005', '顾遥', { ...common, ...bills }, { is_lock: 1 })

  people.save(role, { role_name: '会计', remark: '记账和对账', rights: { [own]: { ...common, ...bills } } })
  const { id: clerk, role_name, rights } = people.first(user, { role_name: '出纳' })!
  people.patch(user, clerk, { role_id: people.save(role, { role_name, remark: '收款和付款', rights }).id })
  const template = (role_name: string, remark: string, rights: Rights) =>
    people.save(role, { role_name, remark, is_template: 1, rights: { 0: rights } })
  template('出纳权限', '收支记账,不能删除', { ...common, ...bills, ...office })
  template('门店店员权限', '销售和库存', { ...common, ...trade })
}
