import { type DocumentType, documentTypes, orderStatuses, quoteStatuses } from '../../../src/shared/documents'
import type { Seeder } from '../../sampleData'
import { setDepartmentApprover } from '../../sampleData/approvers'
import { account } from '../../records/masterData/accounts'
import { advanceSides } from '../../records/money/advanceSides'
import { saveAdvance } from '../advances/advances'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { product, warehouse } from '../../records/goods/products'
import { department, employee } from '../../records/masterData/staff'
import { moveRemainingGoods } from '../../records/goods/stockSteps'
import { closeDocument } from './closing'
import { saveDocument } from './documents'
import type { Document } from '../../records/deals/documents'
import { type TradeSide, parseDocumentType, tradeSides } from '../../records/deals/tradeSides'

export const dependsOn = ['products', 'receivables', 'advances', 'staff']

type Line = [name: string, quantity: number, price?: number, unit?: string]
interface DocumentChanges {
  op_type?: DocumentType
  order_status?: typeof orderStatuses.quotation
  relation_id?: number
  remark?: string
  carriage?: number
  discount_amount?: number
  department_id?: number
}

/**
 * Adds demo data: sales and purchases in all states and with all ways of payment. Requires the demo data of the features
 * that the constant `dependsOn` lists above.
 */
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
  const categoryIds = {
    sales: start.first(category, { category_type: 'incometype', category_name: '销售出货' })!.id,
    purchase: start.first(category, { category_type: 'expendituretype', category_name: '采购进货' })!.id,
  }

  const saveSampleDocument = (
    side: TradeSide,
    ago: number,
    party: string,
    lines: Line[],
    more: DocumentChanges = {},
  ): Document => {
    const book = bookOn(daysAgo(ago))
    const source = more.relation_id ? book.get(side.kind, more.relation_id) : undefined
    return saveDocument({ book }, side, {
      op_type: documentTypes.order,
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
          [side.priceField]: price ?? found[side.priceField],
          tax_rate: Number(found[side.taxRateField]) || 0,
          ...(from && { refund_product_id: from.id }),
        }
      }),
      ...more,
    })
  }
  /**
   * Closes a document on the day `ago` days before today, with `paid` yuan paid at once. Its goods move on the same day if
   * `moves` is true.
   */
  const closeSampleDocument = (
    side: TradeSide,
    document: Document,
    ago: number,
    paid: number,
    more: object = {},
    moves = true,
  ) => {
    const book = bookOn(daysAgo(ago))
    const closed = closeDocument({ book }, side, {
      [side.idField]: `${document.id}`,
      amount: `${paid}`,
      paytype_id: `${bank}`,
      sponsor_id: `${handler}`,
      category_id: `${categoryIds[side.name]}`,
      date: daysAgo(ago),
      account_period: daysAgo(ago - 30),
      ...more,
    })
    if (moves) moveRemainingGoods(book, side.stockMoves[parseDocumentType(closed)], closed)
    return closed
  }
  const { sales, purchase } = tradeSides

  const paper = saveSampleDocument(purchase, 96, '恒信纸业', [
    ['A4复印纸', 40, 76, '箱'],
    ['彩色卡纸', 120],
  ])
  closeSampleDocument(purchase, paper, 96, 2000)
  closeSampleDocument(
    purchase,
    saveSampleDocument(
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
  const boxes = closeSampleDocument(
    purchase,
    saveSampleDocument(purchase, 44, '嘉禾包装', [
      ['瓦楞纸箱', 500, 1.1],
      ['礼品袋', 200],
    ]),
    44,
    0,
  )
  closeSampleDocument(
    purchase,
    saveSampleDocument(purchase, 40, '嘉禾包装', [['瓦楞纸箱', 60, 1.1]], {
      op_type: documentTypes.return,
      relation_id: boxes.id,
    }),
    40,
    0,
  )
  closeSampleDocument(
    purchase,
    saveSampleDocument(purchase, 3, '恒信纸业', [
      ['水彩纸', 60, 26.5],
      ['素描纸', 40],
    ]),
    2,
    800,
    {},
    false,
  )
  const asked = saveSampleDocument(purchase, 1, '彩虹颜料', [['素描铅笔', 80, 15.5]], {
    remark: '库存不足,开学前到货',
  })
  bookOn(daysAgo(1)).patch(purchase.kind, asked.id, { quote_status: quoteStatuses.sent })

  const school = closeSampleDocument(
    sales,
    saveSampleDocument(sales, 82, '南山小学', [
      ['水彩颜料', 20],
      ['水彩纸', 20],
      ['素描铅笔', 2],
    ]),
    80,
    1500,
  )
  closeSampleDocument(
    sales,
    saveSampleDocument(sales, 75, '南山小学', [['水彩颜料', 2]], {
      op_type: documentTypes.return,
      relation_id: school.id,
      remark: '两盒漏色',
    }),
    74,
    0,
  )
  closeSampleDocument(
    sales,
    saveSampleDocument(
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
  const cafe = saveSampleDocument(sales, 33, '云杉咖啡', [
    ['礼品袋', 120, 3.2],
    ['彩色卡纸', 30],
  ])
  saveAdvance({ book: bookOn(daysAgo(36)) } as never, advanceSides.prereceivable, {
    add_type: 'pre_receive',
    payee_id: cafe.payee_id,
    paytype_id: bank,
    amount: 600,
    date: daysAgo(36),
    detail: '新店包装定金',
  })
  closeSampleDocument(sales, cafe, 32, 100, { is_pre_amount_offset: '1' })
  closeSampleDocument(
    sales,
    saveSampleDocument(sales, 16, '向日葵幼儿园', [
      ['超轻黏土', 12],
      ['开学美术礼盒', 1],
    ]),
    15,
    300,
  )
  closeSampleDocument(
    sales,
    saveSampleDocument(sales, 2, '晨光文具店', [
      ['A4复印纸', 12, 104, '箱'],
      ['中性笔', 10, 25.5, '盒'],
    ]),
    1,
    1000,
    {},
    false,
  )
  saveSampleDocument(
    sales,
    1,
    '海棠花艺',
    [
      ['拉菲草', 40],
      ['礼品袋', 60],
    ],
    { remark: '等客户确认颜色' },
  )
  saveSampleDocument(
    sales,
    4,
    '蓝湾健身',
    [
      ['活动现场布置', 1],
      ['彩色卡纸', 20],
    ],
    { order_status: orderStatuses.quotation, remark: '开业活动报价' },
  )

  const marketing = start.first(department, { department_name: '市场部' })!
  setDepartmentApprover(start, user, marketing, [sales.kind.approvalCode])
  saveSampleDocument(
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
