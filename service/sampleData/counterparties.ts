import { counterpartyStatuses } from '../../src/shared/counterparties'
import { creditPeriodRules } from '../../src/shared/debts'
import { category } from '../records/masterData/categories'
import { counterparty, subUnit } from '../records/masterData/counterparties'
import type { SeedContext } from './'

type Row = [name: string, contact: string, group: string, more?: object]

const customers: Row[] = [
  ['晨光文具店', '陈晨', '重点', { remark: '每月初补货,先电话确认', receivable_account_period_rule1: 30 }],
  ['海棠花艺', '苏棠', '普通'],
  ['云杉咖啡', '何杉', '重点', { email: 'heshan@yunshan.example', has_bind_wx: 1, login_name: 'yunshan' }],
  ['北岸设计工作室', '顾北', '普通'],
  [
    '南山小学',
    '方老师',
    '重点',
    {
      receivable_account_period_rule: creditPeriodRules.fixedDay,
      receivable_account_period_rule2: 25,
      receivable_account_period_min: 15,
      receivable_postpone_non_working_days: 1,
      invoice_title: '南山小学',
      tax_number: '12440300000000001X',
      address: '南山路 18 号',
    },
  ],
  ['小满烘焙', '满佳', '普通'],
  ['青藤民宿', '罗青', '普通'],
  ['悦读书屋', '温悦', '重点', { receivable_account_period_rule1: 15 }],
  ['向日葵幼儿园', '葛老师', '普通'],
  ['松果摄影', '宋果', '普通'],
  ['蓝湾健身', '蓝一鸣', '普通'],
  ['拾光家居', '石光', '普通'],
  ['老街理发店', '街叔', '普通', { status: counterpartyStatuses.disabled, remark: '已搬走' }],
]

const suppliers: Row[] = [
  [
    '恒信纸业',
    '余恒',
    '重点',
    {
      payable_account_period_rule1: 45,
      invoice_title: '恒信纸业有限公司',
      tax_number: '91440300000000002K',
      bank: '工商银行城东支行',
      bank_account: '6222000000000000001',
    },
  ],
  [
    '通达物流',
    '马达',
    '重点',
    { payable_account_period_rule: creditPeriodRules.fixedDay, payable_account_period_rule2: 10 },
  ],
  ['嘉禾包装', '田禾', '普通'],
  ['星河印刷', '邢河', '普通'],
  ['彩虹颜料', '洪彩', '普通'],
  ['稳固货架', '文固', '普通'],
  ['安达快递', '安然', '普通'],
  ['旧城木器', '舒诚', '普通', { status: counterpartyStatuses.disabled, remark: '已停产' }],
]

const subUnits: Record<string, string[]> = {
  云杉咖啡: ['城东店', '大学城店', '总部'],
  南山小学: ['一年级组', '后勤处'],
  通达物流: ['市内配送', '长途专线'],
}

/** Adds sample customers and suppliers, some of them with sub-units. */
export function seedCounterparties({ daysAgo, bookOn }: SeedContext): void {
  const book = bookOn(daysAgo(150))
  const categoryId = (category_type: string, category_name: string) =>
    book.first(category, { category_type, category_name })!.id
  const portal = { allow_view_order_days: 90, is_allow_login: 1 }

  // Those without a sort number are listed from the newest to the oldest, so the customers are added last.
  for (const [tag, parties] of Object.entries({ 供应商: suppliers, 客户: customers }))
    parties.forEach(([customer_name, contact_man, group, serverOnly], index) => {
      const fields = {
        customer_name,
        customer_type: categoryId('customertype', tag),
        customer_type_name: tag,
        category_id: categoryId('customergroup', group),
        category_name: group,
        contact_man,
        mobile: `1390000${tag === '客户' ? 1 : 2}0${String(index + 1).padStart(2, '0')}`,
        sort_id: group === '重点' ? index + 1 : undefined,
        status: counterpartyStatuses.active,
        ...portal,
      }
      const { id } = book.create(counterparty, fields, { serverOnly })
      subUnits[customer_name]?.forEach((project_name, place) =>
        book.save(subUnit, { payee_id: id, project_name, status: 1, sort_id: place + 1 }),
      )
    })
}
