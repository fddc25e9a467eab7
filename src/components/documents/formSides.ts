import { type ComeTypeCode, type LinesStorageKey, comeTypeCodes } from '@/shared/comeTypes'
import { documentTypes, type DocumentType, orderStatuses } from '@/shared/documents'
import { channelIds, type ChannelId } from '@/shared/customFields'
import type { Query } from '@/shell/pages'
import type { HeadRows } from './documentHead'
import { type TradeSide, tradeSides, parseDocumentType } from './tradeSides'

// What differs between the forms of sales, purchases and members' orders, and the ways to start a document.

export interface FormSide extends TradeSide {
  saveAction: 'SaveSales' | 'SavePurchase'
  /** Storage key of its lines while the form is open. */
  linesKey: LinesStorageKey
  comeTypes: Record<DocumentType, ComeTypeCode>
  priceField: 'sale_price' | 'purchase_price'
  /** Tax rate of a line in the form. Stored lines call it `tax_rate`. */
  taxRateField: 'sale_tax_rate' | 'purchase_tax_rate'
  channel_id: ChannelId
  employee: '销售员' | '采购员'
  /** Title of the lines, and label of the button that adds more. */
  captions: Record<DocumentType, [title: string, add: string]>
  /** Query fields that start a return of a document. */
  refund: { tag: 'refundSalesTag' | 'refundPurchaseTag'; id: 'refundSalesId' | 'refundPurchaseId' }
  /** Query and request fields for a document that is created from one of the other side, with its goods. */
  convert: {
    tag: 'purchase_sales' | 'sales_purchase'
    from: TradeSide
    loadFields: Record<string, 1>
    lines: 'sale_product_list' | 'purchase_product_list'
    sourceIdField: 'purchase_id' | 'sales_id'
  }
  /** An older form for sales: without remarks of lines, other files than pictures, and checks of rights. */
  isOlderForm?: boolean
  /** Page title, if it is always the same. */
  title?: string
  /** Rows of its head below the counterparty. */
  head?: HeadRows
  /** Fields that every save sends. */
  fixedRequestFields?: Record<string, 1>
}

const purchase: FormSide = {
  ...tradeSides.purchase,
  saveAction: 'SavePurchase',
  linesKey: 'purchase_order_select_goods',
  comeTypes: {
    [documentTypes.order]: comeTypeCodes.purchase,
    [documentTypes.return]: comeTypeCodes.purchaseReturn,
  },
  priceField: 'purchase_price',
  taxRateField: 'purchase_tax_rate',
  channel_id: channelIds.purchase,
  employee: '采购员',
  captions: {
    [documentTypes.order]: ['采购进货产品列表', '添加产品'],
    [documentTypes.return]: ['采购退货产品列表', '添加采购退货产品'],
  },
  refund: { tag: 'refundPurchaseTag', id: 'refundPurchaseId' },
  convert: {
    tag: 'sales_purchase',
    from: tradeSides.sales,
    loadFields: { purchase: 1 },
    lines: 'purchase_product_list',
    sourceIdField: 'sales_id',
  },
}
const sales: FormSide = {
  ...tradeSides.sales,
  saveAction: 'SaveSales',
  linesKey: 'sales_order_select_goods',
  comeTypes: { [documentTypes.order]: comeTypeCodes.sale, [documentTypes.return]: comeTypeCodes.saleReturn },
  priceField: 'sale_price',
  taxRateField: 'sale_tax_rate',
  channel_id: channelIds.sales,
  employee: '销售员',
  captions: {
    [documentTypes.order]: ['销售出货产品列表', '添加销售出货产品'],
    [documentTypes.return]: ['销售退货产品列表', '添加销售退货产品'],
  },
  refund: { tag: 'refundSalesTag', id: 'refundSalesId' },
  convert: {
    tag: 'purchase_sales',
    from: tradeSides.purchase,
    loadFields: { sale: 1 },
    lines: 'sale_product_list',
    sourceIdField: 'purchase_id',
  },
}
export const formSides = {
  sales,
  purchase,
  olderSales: { ...sales, isOlderForm: true },
  members: {
    ...sales,
    ...tradeSides.members,
    isOlderForm: true,
    title: '编辑销售开单',
    comeTypes: {
      [documentTypes.order]: comeTypeCodes.memberSale,
      [documentTypes.return]: comeTypeCodes.saleReturn,
    },
    captions: {
      [documentTypes.order]: ['销售开单产品列表', '添加销售开单产品'],
      [documentTypes.return]: ['销售开单产品列表', '添加销售开单产品'],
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
    fixedRequestFields: { is_member_order: 1 },
  },
} satisfies Record<string, FormSide>

/** How a form starts: empty, or filled from a stored document. */
export interface DocumentStart {
  mode: 'new' | 'stored' | 'copy' | 'refund' | 'convert'
  op_type: DocumentType
  /** Id of the document that fills the form, or 0. */
  sourceId: number
  /** Additional fields of the request that loads this document. By them, the service knows which form starts with it. */
  loadFields: Record<string, 1>
  title: string
  /** Title of the lines, and label of the button that adds more. */
  caption: [title: string, add: string]
  canAddGoods: boolean
  /** Id of the document from which the company's custom fields are copied, or 0. */
  customFieldsFrom: number
  /** Additional fields of the save. */
  requestFields: Record<string, number>
}

/**
 * Reads from a page's query how its form starts: with a new document, a stored one, a copy, a return, or a document that is
 * converted from the other side.
 */
export function parseDocumentStart(side: FormSide, query: Query): DocumentStart {
  const op_type = parseDocumentType(query)
  const { label } = side.kinds[op_type]
  const defaults = {
    op_type,
    sourceId: 0,
    loadFields: {},
    title: `编辑${label}`,
    caption: side.captions[op_type],
    canAddGoods: true,
    customFieldsFrom: 0,
    requestFields: {},
  }
  const id = Number(query[side.idField]) || 0
  const returnedId = Number(query[side.refund.id]) || 0
  const convertedId = Number(query[side.convert.from.idField]) || 0
  const canBeQuotation = side.name === 'sales' && !side.isOlderForm && op_type === documentTypes.order
  const quotationFields: Partial<DocumentStart> =
    canBeQuotation && query.offer === '1'
      ? {
          title: '编辑报价单',
          caption: ['报价单产品列表', '添加报价单产品'],
          requestFields: { order_status: orderStatuses.quotation },
        }
      : {}

  if (id > 0 && query.copy_tag === '1')
    return {
      ...defaults,
      ...quotationFields,
      mode: 'copy',
      title: `复制${label}`,
      sourceId: id,
      loadFields: { copy: 1 },
      customFieldsFrom: id,
    }
  if (id > 0)
    return {
      ...defaults,
      ...quotationFields,
      mode: 'stored',
      sourceId: id,
      customFieldsFrom: id,
      requestFields: { ...quotationFields.requestFields, [side.idField]: id },
    }
  // The older form can't return or convert a document.
  if (side.isOlderForm) return { ...defaults, mode: 'new' }
  const isReturnOfDocument =
    query[side.refund.tag] === '1' && returnedId > 0 && op_type === documentTypes.return
  if (isReturnOfDocument)
    return {
      ...defaults,
      mode: 'refund',
      sourceId: returnedId,
      loadFields: { refund: 1 },
      // The return of a purchase only contains goods of this purchase.
      canAddGoods: side.name === 'sales',
      requestFields: { relation_id: returnedId },
    }
  const isConversion = query[side.convert.tag] === '1' && convertedId > 0
  if (isConversion)
    return {
      ...defaults,
      ...quotationFields,
      mode: 'convert',
      sourceId: convertedId,
      loadFields: side.convert.loadFields,
      requestFields: { [side.convert.sourceIdField]: convertedId },
    }
  return { ...defaults, ...quotationFields, mode: 'new' }
}
