import { auditStatuses } from '../../src/shared/approvals'
import { income } from '../records/money/bills'
import { customField } from '../records/masterData/customFields'
import { category, tag } from '../records/masterData/categories'
import type { SeedContext } from './'

const secondLevels = {
  服务收入: ['活动布置', '安装维修'],
  差旅费: ['交通', '住宿', '餐补'],
}
const tags = ['重点客户', '待补票据', '活动季']
const fields = [
  { field_title: '收据编号', control_type: 'single-text', is_showlist: 1, show_in_income: 1 },
  { field_title: '送货方式', control_type: 'select', item_option: '自提,快递,送货上门', show_in_sales: 1 },
  { field_title: '产地', control_type: 'single-text', show_in_product: 1 },
  { field_title: '签约人', control_type: 'single-text', show_in_contract: 1 },
]

/** Adds subcategories to some default categories. Run it before `seedBills`, which uses the subcategories. */
export function seedCategoryLevels({ daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(150))
  for (const [category_name, names] of Object.entries(secondLevels)) {
    const { category_type, branch_id } = start.first(category, { category_name })!
    names.forEach((name, index) =>
      start.save(category, {
        category_type,
        category_name: name,
        parent_id: branch_id, // subcategories reference this number of a category, not its id
        sort_id: index + 1,
      }),
    )
  }
}

/** Adds sample tags and custom fields, and fills them in on the newest bills. Run it after `seedBills`. */
export function seedCategories({ daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(150))
  tags.forEach((title, index) => start.save(tag, { title, sort_id: index + 1 }))
  const [receipt] = fields.map((field, index) => start.save(customField, { ...field, sort_id: index + 1 }))

  start
    .all(income, { where: { audit_status: auditStatuses.approved }, order: '-date', limit: 3 })
    .forEach((bill, index) => {
      const number = `${bill.date.slice(0, 4)}-${String(318 - index).padStart(4, '0')}`
      bookOn(bill.date).patch(income, bill.id, {
        tags: tags[index % 2]!,
        answers: { [`cf_${receipt!.id}`]: number },
      })
    })
}
