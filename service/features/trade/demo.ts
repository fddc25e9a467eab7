import type { Seeder } from '../../sampleData'
import { setDepartmentApprover } from '../../sampleData/approvers'
import { account } from '../../records/basics/accounts'
import { advanceSides } from '../../records/money/advanceUse'
import { enterAdvance } from '../advances/advances'
import { category } from '../../records/basics/categories'
import { counterparty } from '../../records/basics/counterparties'
import { product, warehouse } from '../../records/goods/products'
import { department, employee } from '../../records/basics/staff'
import { takeStep } from '../../records/goods/steps'
import { closeDeal } from './closing'
import { enterDocument } from './documents'
import type { Document } from '../../records/deals/documents'
import { type TradeSide, opTypeOf, tradeSides } from '../../records/deals/sides'

export const dependsOn = ['products', 'receivables', 'advances', 'staff']

type Line = [name: string, quantity: number, price?: number, unit?: string]
interface More {
  op_type?: 1 | 2
  order_status?: 0
  relation_id?: number
  remark?: string
  carriage?: number
  discount_amount?: number
  department_id?: number
}

/** Some months of trade: sales and purchases in every state, paid in every way. */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn }) => {
  const { user } = administrator
  const start = bookOn(daysAgo(120))
  const [main] = start.all(warehouse, { order: 'sort_id' })
  const seller = start.first(employee, { real_name: '江晚' })!
  const buyer = start.first(employee, { real_name: '韩冬' })!
  const [bank, wechat] = ['对公账号', '微信'].map(
    (paytype_name) => (start.first(account, { paytype_name }) ?? start.first(account))!.id,
  ) as [number, number]
  const handler = start.first(category, { category_type: 'sponsor' })!.id
  const channel = start.first(category, { category_type: 'channel_source' })!.id
  const filed = {
    sales: start.first(category, { category_type: 'incometype', category_name: '销售出货' })!.id,
    purchase: start.first(category, { category_type: 'expendituretype', category_name: '采购进货' })!.id,
  }

  const enter = (side: TradeSide, ago: number, party: string, lines: Line[], more: More = {}): Document => {
    const book = bookOn(daysAgo(ago))
    const source = more.relation_id ? book.get(side.kind, more.relation_id) : undefined
    return enterDocument({ book }, side, {
      op_type: 1,
      date: daysAgo(ago),
      warehouse_id: main!.id,
      payee_id: book.first(counterparty, { customer_name: party })!.id,
      employee_id: (side === tradeSides.sales ? seller : buyer).id,
      channel_source_id: side === tradeSides.sales ? channel : 0,
      product_list: lines.map(([product_name, quantity, price, unit]) => {
        const found = book.first(product, { product_name })!
        const from = source?.product_list.find(({ product_id }) => product_id === found.id)
        return {
          product_id: found.id,
          unit: unit ?? found.unit,
          quantity,
          [side.price]: price ?? found[side.price],
          tax_rate: Number(found[side.tax_rate]) || 0,
          ...(from && { refund_product_id: from.id }),
        }
      }),
      ...more,
    })
  }
  /** Closes a document on a day, with what was paid at once; its goods move the same day, if they do. */
  const deal = (
    side: TradeSide,
    document: Document,
    ago: number,
    paid: number,
    more: object = {},
    moves = true,
  ) => {
    const book = bookOn(daysAgo(ago))
    const closed = closeDeal({ book }, side, {
      [side.id]: `${document.id}`,
      amount: `${paid}`,
      paytype_id: `${bank}`,
      sponsor_id: `${handler}`,
      category_id: `${filed[side.name]}`,
      date: daysAgo(ago),
      account_period: daysAgo(ago - 30),
      ...more,
    })
    if (moves) takeStep(book, side.moves[opTypeOf(closed)], closed)
    return closed
  }
  const { sales, purchase } = tradeSides

  const paper = enter(purchase, 96, '恒信纸业', [
    ['A4复印纸', 40, 76, '箱'],
    ['彩色卡纸', 120],
  ])
  deal(purchase, paper, 96, 2000)
  deal(
    purchase,
    enter(
      purchase,
      70,
      '彩虹颜料',
      [
        ['水彩颜料', 30, 40],
        ['丙烯颜料', 60, 8.8],
      ],
      { carriage: 35 },
    ),
    69,
    1000,
  )
  const boxes = deal(
    purchase,
    enter(purchase, 44, '嘉禾包装', [
      ['瓦楞纸箱', 500, 1.1],
      ['礼品袋', 200],
    ]),
    44,
    0,
  )
  deal(
    purchase,
    enter(purchase, 40, '嘉禾包装', [['瓦楞纸箱', 60, 1.1]], { op_type: 2, relation_id: boxes.id }),
    40,
    0,
  )
  deal(
    purchase,
    enter(purchase, 3, '恒信纸业', [
      ['水彩纸', 60, 26.5],
      ['素描纸', 40],
    ]),
    2,
    800,
    {},
    false,
  )
  const asked = enter(purchase, 1, '彩虹颜料', [['素描铅笔', 80, 15.5]], { remark: '库存不足,开学前到货' })
  bookOn(daysAgo(1)).patch(purchase.kind, asked.id, { quote_status: 1 })

  const school = deal(
    sales,
    enter(sales, 82, '南山小学', [
      ['水彩颜料', 20],
      ['水彩纸', 20],
      ['素描铅笔', 2],
    ]),
    80,
    1500,
  )
  deal(
    sales,
    enter(sales, 75, '南山小学', [['水彩颜料', 2]], {
      op_type: 2,
      relation_id: school.id,
      remark: '两盒漏色',
    }),
    74,
    0,
  )
  deal(
    sales,
    enter(
      sales,
      58,
      '悦读书屋',
      [
        ['文件收纳盒', 12],
        ['中性笔', 20, 26, '盒'],
      ],
      { discount_amount: 20 },
    ),
    58,
    700,
    {
      paytype_list: JSON.stringify([
        { paytype_id: bank, money: 500, charge_amount: 0 },
        { paytype_id: wechat, money: 200, charge_amount: 1.2 },
      ]),
    },
  )
  const cafe = enter(sales, 33, '云杉咖啡', [
    ['礼品袋', 120, 3.2],
    ['彩色卡纸', 30],
  ])
  enterAdvance({ book: bookOn(daysAgo(36)) } as never, advanceSides.prereceivable, {
    add_type: 'pre_receive',
    payee_id: cafe.payee_id,
    paytype_id: bank,
    amount: 600,
    date: daysAgo(36),
    remark: '新店包装定金',
  })
  deal(sales, cafe, 32, 100, { is_pre_amount_offset: '1' })
  deal(
    sales,
    enter(sales, 16, '向日葵幼儿园', [
      ['超轻黏土', 12],
      ['开学美术礼盒', 1],
    ]),
    15,
    300,
  )
  deal(
    sales,
    enter(sales, 2, '晨光文具店', [
      ['A4复印纸', 12, 104, '箱'],
      ['中性笔', 10, 25.5, '盒'],
    ]),
    1,
    1000,
    {},
    false,
  )
  enter(
    sales,
    1,
    '海棠花艺',
    [
      ['拉菲草', 40],
      ['礼品袋', 60],
    ],
    { remark: '等客户确认颜色' },
  )
  enter(
    sales,
    4,
    '蓝湾健身',
    [
      ['活动现场布置', 1],
      ['彩色卡纸', 20],
    ],
    { order_status: 0, remark: '开业活动报价' },
  )

  const marketing = start.first(department, { department_name: '市场部' })!
  setDepartmentApprover(start, user, marketing, [sales.kind.approvalCode])
  enter(
    sales,
    0,
    '北岸设计工作室',
    [
      ['油画笔', 24, 11],
      ['素描纸', 10],
    ],
    { department_id: marketing.id },
  )
}
