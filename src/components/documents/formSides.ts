import type { ComeTypeCode, LinesStorageKey } from '@/shared/comeTypes'
import type { Query } from '@/shell/pages'
import type { HeadRows } from './documentHead'
import { type DocumentTwin, documentSides, type OpType, typeAsked } from './documentSides'

// What the editors of sales and purchases differ in, and the ways to begin a document.

export interface FormSide extends DocumentTwin {
  save: 'SaveSales' | 'SavePurchase'
  /** Where its lines lie while it is open. */
  key: LinesStorageKey
  comeTypes: Record<OpType, ComeTypeCode>
  price: 'sale_price' | 'purchase_price'
  /** The tax rate of a line as the form holds it; stored lines call it `tax_rate`. */
  rate: 'sale_tax_rate' | 'purchase_tax_rate'
  channel_id: 6 | 7
  employee: '销售员' | '采购员'
  /** The title of the lines, and how more are added. */
  captions: Record<OpType, [title: string, add: string]>
  /** What a query says of a return that is made from a document. */
  refund: { tag: 'refundSalesTag' | 'refundPurchaseTag'; id: 'refundSalesId' | 'refundPurchaseId' }
  /** A document made from one of the other side, whose goods come along. */
  convert: {
    tag: 'purchase_sales' | 'sales_purchase'
    from: DocumentTwin
    asks: Record<string, 1>
    lines: 'sale_product_list' | 'purchase_product_list'
    sent: 'purchase_id' | 'sales_id'
  }
  /** An older form of sales that knows less: no remarks of lines, no other files, no rights. */
  older?: boolean
  /** Its title, whatever it begins with. */
  title?: string
  /** The rows of its head, below whom it is with. */
  head?: HeadRows
  /** What every save says besides. */
  sent?: Record<string, 1>
}

const purchase: FormSide = {
  ...documentSides.purchase,
  save: 'SavePurchase',
  key: 'purchase_order_select_goods',
  comeTypes: { 1: 3, 2: 4 },
  price: 'purchase_price',
  rate: 'purchase_tax_rate',
  channel_id: 7,
  employee: '采购员',
  captions: { 1: ['采购进货产品列表', '添加产品'], 2: ['采购退货产品列表', '添加采购退货产品'] },
  refund: { tag: 'refundPurchaseTag', id: 'refundPurchaseId' },
  convert: {
    tag: 'sales_purchase',
    from: documentSides.sales,
    asks: { purchase: 1 },
    lines: 'purchase_product_list',
    sent: 'sales_id',
  },
}
const sales: FormSide = {
  ...documentSides.sales,
  save: 'SaveSales',
  key: 'sales_order_select_goods',
  comeTypes: { 1: 5, 2: 6 },
  price: 'sale_price',
  rate: 'sale_tax_rate',
  channel_id: 6,
  employee: '销售员',
  captions: {
    1: ['销售出货产品列表', '添加销售出货产品'],
    2: ['销售退货产品列表', '添加销售退货产品'],
  },
  refund: { tag: 'refundSalesTag', id: 'refundSalesId' },
  convert: {
    tag: 'purchase_sales',
    from: documentSides.purchase,
    asks: { sale: 1 },
    lines: 'sale_product_list',
    sent: 'purchase_id',
  },
}
export const formSides = {
  sales,
  purchase,
  olderSales: { ...sales, older: true },
  members: {
    ...sales,
    ...documentSides.members,
    older: true,
    title: '编辑销售开单',
    comeTypes: { 1: 12, 2: 6 },
    captions: {
      1: ['销售开单产品列表', '添加销售开单产品'],
      2: ['销售开单产品列表', '添加销售开单产品'],
    },
    head: {
      date: '时间',
      warehouse: '仓库',
      employee: '销售员',
      shop: '项目/门店',
      channel_source: '渠道来源',
      remark_print: '备注(打印)',
      remark: '备注(不打印)',
    },
    sent: { is_member_order: 1 },
  },
} satisfies Record<string, FormSide>

/** How a document begins: as a new one, or with what another holds. */
export interface Beginning {
  way: 'new' | 'stored' | 'copy' | 'refund' | 'convert'
  op_type: OpType
  /** The document that fills the form, or 0. */
  from: number
  title: string
  /** The title of the lines, and how more are added. With a purchase nothing else goes back. */
  caption: [title: string, add: string]
  adds: boolean
  /** The document whose answers to the company's own questions the form starts with. */
  answersOf: number
  /** What the save says besides the form. */
  sent: Record<string, number>
}

export function beginningOf(side: FormSide, query: Query): Beginning {
  const op_type = typeAsked(query)
  const { what } = side.kinds[op_type]
  const usual = {
    op_type,
    from: 0,
    title: `编辑${what}`,
    caption: side.captions[op_type],
    adds: true,
    answersOf: 0,
    sent: {},
  }
  const id = Number(query[side.id]) || 0
  const source = Number(query[side.refund.id]) || 0
  const converted = Number(query[side.convert.from.id]) || 0
  const offer: Partial<Beginning> =
    side.side === 'sales' && !side.older && op_type === 1 && query.offer === '1'
      ? { title: '编辑报价单', caption: ['报价单产品列表', '添加报价单产品'], sent: { order_status: 0 } }
      : {}

  if (id > 0 && query.copy_tag === '1')
    return { ...usual, ...offer, way: 'copy', title: `复制${what}`, from: id, answersOf: id }
  if (id > 0)
    return {
      ...usual,
      ...offer,
      way: 'stored',
      from: id,
      answersOf: id,
      sent: { ...offer.sent, [side.id]: id },
    }
  if (side.older) return { ...usual, way: 'new' }
  if (query[side.refund.tag] === '1' && source > 0 && op_type === 2)
    return {
      ...usual,
      way: 'refund',
      from: source,
      adds: side.side === 'sales',
      sent: { relation_id: source },
    }
  if (query[side.convert.tag] === '1' && converted > 0)
    return { ...usual, ...offer, way: 'convert', from: converted, sent: { [side.convert.sent]: converted } }
  return { ...usual, ...offer, way: 'new' }
}
