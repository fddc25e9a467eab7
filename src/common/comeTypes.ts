import type { Operation } from './rights'

/** The storage keys under which documents keep their lines while they are open. */
export type LineKey =
  | 'take_select_goods'
  | 'transfer_select_goods'
  | 'purchase_order_select_goods'
  | 'sales_order_select_goods'
  | 'group_goods_select_goods'

/** The lists of production and of packages, which lie in memory alone while their form is open. */
export const memoryKeys = [
  'bomMaterialList',
  'outProductData',
  'taskProcessList',
  'employeeWageList',
  'packageConsumeList',
] as const
export type MemoryKey = (typeof memoryKeys)[number]

/** What a product is: 2 and 3 are put together from others. */
export const productTypes = { goods: 1, assembled: 2, package: 4, service: 5 } as const

export interface PriceShown {
  label: '销售价' | '采购价'
  field: 'sale_price' | 'purchase_price'
  /** The right to products without which nobody sees it. */
  right: Operation
}

/** What a document asks of the pages that collect its goods. */
export interface ComeType {
  title: string
  stockName: '库存' | '账面库存'
  quantityName: string
  /** Stock takes and transfers show none. */
  price?: PriceShown
  /** Where the lines go. */
  target: LineKey
  /** What the first tick does to the quantity: takes the stock, leaves it at 0, or makes it 1. */
  firstTap: 'stock' | 'zero' | 'one'
  /** Never more than there is in stock. */
  guarded: boolean
  /** The sorts of product to choose from; without any the page only says that it lists products. */
  tabs: (1 | 4 | 5)[]
  op_type: 0 | 6
}

const sale: PriceShown = { label: '销售价', field: 'sale_price', right: 'viewsaleprice' }
const purchase: PriceShown = { label: '采购价', field: 'purchase_price', right: 'viewpurchaseprice' }
const usual: Pick<ComeType, 'stockName' | 'tabs' | 'op_type' | 'guarded'> = {
  stockName: '库存',
  tabs: [1, 5],
  op_type: 0,
  guarded: false,
}

/** Documents by the code with which they open the goods picker and the two barcode pages. */
export const comeTypes = {
  1: {
    ...usual,
    title: '盘点产品选择',
    stockName: '账面库存',
    quantityName: '实盘数',
    target: 'take_select_goods',
    firstTap: 'stock',
    tabs: [],
  },
  2: {
    ...usual,
    title: '调拨产品选择',
    quantityName: '调拨数',
    target: 'transfer_select_goods',
    firstTap: 'one',
    guarded: true,
    tabs: [],
  },
  3: {
    ...usual,
    title: '采购进货产品选择',
    quantityName: '采购数',
    price: purchase,
    target: 'purchase_order_select_goods',
    firstTap: 'zero',
  },
  4: {
    ...usual,
    title: '采购退货产品选择',
    quantityName: '退货数',
    price: purchase,
    target: 'purchase_order_select_goods',
    firstTap: 'zero',
    guarded: true,
  },
  5: {
    ...usual,
    title: '销售出货产品选择',
    quantityName: '出货数',
    price: sale,
    target: 'sales_order_select_goods',
    firstTap: 'one',
    guarded: true,
  },
  6: {
    ...usual,
    title: '销售退货产品选择',
    quantityName: '退货数',
    price: sale,
    target: 'sales_order_select_goods',
    firstTap: 'one',
  },
  7: {
    ...usual,
    title: '组装产品选择',
    quantityName: '组装数',
    price: sale,
    target: 'group_goods_select_goods',
    firstTap: 'one',
  },
  8: {
    ...usual,
    title: '其它入库选择',
    quantityName: '入库数',
    price: purchase,
    target: 'purchase_order_select_goods',
    firstTap: 'zero',
  },
  9: {
    ...usual,
    title: '其它出库选择',
    quantityName: '出库数',
    price: purchase,
    target: 'purchase_order_select_goods',
    firstTap: 'zero',
    guarded: true,
    op_type: 6,
  },
  11: {
    ...usual,
    title: '套餐产品选择',
    quantityName: '次数',
    price: sale,
    target: 'group_goods_select_goods',
    firstTap: 'one',
  },
  12: {
    ...usual,
    title: '销售出货产品选择',
    quantityName: '出货数',
    price: sale,
    target: 'sales_order_select_goods',
    firstTap: 'one',
    guarded: true,
    tabs: [1, 5, 4],
  },
  20: {
    ...usual,
    title: 'BOM物料选择',
    quantityName: '所需数量',
    price: { ...sale, label: '采购价', right: 'viewpurchaseprice' },
    target: 'purchase_order_select_goods',
    firstTap: 'one',
  },
} satisfies Record<number, ComeType>

export type ComeTypeCode = keyof typeof comeTypes

/** The document behind a code of a page's query; one that nobody knows is a sale. */
export const comeTypeOf = (code: unknown): ComeType => comeTypes[Number(code) as ComeTypeCode] ?? comeTypes[5]

/** By this the service tells what goods are chosen for: what it offers, and at which price. */
export const purposeOf = ({ op_type, title }: ComeType) => ({ op_type, op_type_name: title })
