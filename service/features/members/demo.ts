import { balanceFlows, creditFlows } from '../../../src/shared/memberFlows'
import { birthdayCalendars } from '../../../src/shared/staff'
import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { documentTypes } from '../../../src/shared/documents'
import { userTypes } from '../../../src/shared/users'
import { user as users } from '../../core'
import type { SeedContext } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { employee } from '../../records/masterData/staff'
import { tradeSides } from '../../records/deals/tradeSides'
import { product, warehouse } from '../../records/goods/products'
import { memberBalance, memberCredit } from '../../records/members/balanceAndPoints'
import { memberLevel, savePointsRules } from '../../records/members/members'
import { saveShopRights } from '../../records/members/shops'
import { closeDocument } from '../trade/closing'
import { saveDocument } from '../trade/documents'

export const dependsOn = ['trade', 'staff']

const levels: [name: string, discount: number | '', remark: string][] = [
  ['普通会员', '', '办卡即享积分'],
  ['银卡会员', 9.5, '累计消费满1000元'],
  ['金卡会员', 8.8, '累计消费满5000元'],
]

const shops = [
  { project_name: '青禾翠湖店', director: '周禾', contact_number: '13700000001', address: '翠湖路 26 号' },
  { project_name: '青禾滇池店', director: '江晚', contact_number: '13700000006', address: '滇池路 318 号' },
]

/** Members with the balance and points of their old cards. `level` and `shop` are indexes of the lists above. */
const members: [
  daysAgo: number,
  name: string,
  sex: string,
  level: number,
  shop: number,
  birthday: string,
  balance: number,
  points: number,
  otherFields?: object,
][] = [
  [110, '苏晓晴', '女', 2, 0, '1988-06-12', 680, 420, { has_bind_wx: 1, address: '翠湖北路 8 号' }],
  [96, '马文博', '男', 1, 0, '1979-11-03', 300, 150],
  [88, '白雨桐', '女', 1, 1, '1995-02-27', 0, 60, { remark: '喜欢水彩,有新品请通知' }],
  [61, '高明远', '男', 0, 1, '', 0, 0],
  [40, '唐静怡', '女', 2, 0, '1992-09-18', 1200, 900, { email: 'tang@home.example' }],
  [25, '孟可', '男', 0, 0, '2001-04-05', 0, 0],
  [
    70,
    '邓老伯',
    '男',
    0,
    1,
    '1950-01-20',
    0,
    0,
    { status: counterpartyStatuses.disabled, remark: '已搬离本市' },
  ],
]

/** Member orders. An order without a payment stays open. */
const orders: [daysAgo: number, member: string, goods: [string, number][], payment?: object][] = [
  [34, '苏晓晴', [['水彩颜料', 2], ['水彩纸', 1]], { offset_balance: '80', offset_integral: '100' }],
  [18, '马文博', [['中性笔', 12]], { amount: '10' }],
  [2, '唐静怡', [['素描铅笔', 3], ['素描纸', 2]]],
] // prettier-ignore

/**
 * Adds demo data: two shops with members, member levels, points rules and member orders. Requires the demo data of the
 * features that the constant `dependsOn` lists above.
 */
export function seedDemo({ administrator, daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(120))
  const { company, user } = administrator
  const levelIds = levels.map(([level_name, discount_rate, remark], place) =>
    start.save(memberLevel, { level_name, discount_rate, remark, sort_id: place + 1 }),
  )
  const shopIds = shops.map(({ director, ...shop }, place) =>
    start.save(project, {
      ...shop,
      director_id: start.first(employee, { real_name: director })!.id,
      business_hours: '9:00 - 21:00',
      is_shop: 1,
      sort_id: 50 + place,
    }),
  )
  // A normal user works in the first shop, too.
  const clerks = company.all(users, { where: { user_type: userTypes.subAccount }, order: 'id', limit: 1 })
  for (const account of [user, ...clerks]) saveShopRights(start, account, { default_shop: shopIds[0]!.id })
  savePointsRules(start, {
    is_made_integral: 1,
    one_yuan_to_integral: 1,
    is_recharge_made_integral: 0,
    is_balance_made_integral: 1,
    is_cash_made_integral: 1,
    is_deduct_integral: 1,
    one_integral_to_yuan: 0.05,
  })

  const customer_type = start.first(category, { category_type: 'customertype', category_name: '客户' })!.id
  members.forEach(([ago, customer_name, sex, level, shop, birthday, balance, points, otherFields], index) => {
    const book = bookOn(daysAgo(ago))
    const project_id = shopIds[shop]!.id
    const { id: payee_id } = book.create(
      counterparty,
      {
        customer_name,
        mobile: `1368000${String(1001 + index * 37)}`,
        customer_type,
        status: counterpartyStatuses.active,
      },
      {
        serverOnly: {
          sex,
          level_id: levelIds[level]!.id,
          project_id,
          birthday,
          birthday_type: birthdayCalendars.solar,
          is_member: 1,
          ...otherFields,
        },
      },
    )
    const entry = { payee_id, project_id, date: daysAgo(ago), remark: '旧会员卡转入' }
    if (balance) book.save(memberBalance, { ...entry, flow_type: balanceFlows.raised, amount: balance })
    if (points) book.save(memberCredit, { ...entry, flow_type: creditFlows.raised, integral: points })
  })

  const side = tradeSides.sales
  const { id: warehouse_id } = start.all(warehouse, { order: 'sort_id' })[0]!
  for (const [ago, name, goods, paid] of orders) {
    const book = bookOn(daysAgo(ago))
    const member = book.first(counterparty, { customer_name: name })!
    const rate = Number(book.get(memberLevel, member.level_id).discount_rate || 10)
    const { id } = saveDocument({ book }, side, {
      op_type: documentTypes.order,
      is_member_order: 1,
      date: daysAgo(ago),
      warehouse_id,
      payee_id: member.id,
      project_id: member.project_id,
      product_list: goods.map(([product_name, quantity]) => {
        const { id: product_id, unit, sale_price } = book.first(product, { product_name })!
        return { product_id, unit, quantity, sale_price: Math.round(sale_price * rate * 10) / 100 }
      }),
    })
    if (paid)
      closeDocument({ book }, side, {
        salesId: `${id}`,
        paytype_id: `${book.first(account, { paytype_name: '微信' })!.id}`,
        account_period: daysAgo(ago - 30),
        ...paid,
      })
  }
}
