import type { Operation } from './rights'

/** The storage keys under which documents keep their lines while they are open. */
export type LineKey =
  | 'take_select_goods'
  | 'transfer_select_goods'
  | 'purchase_order_select_goods'
  | 'sales_order_select_goods'
  | 'group_goods_select_goods'

/** The lists of production and of packages, which lie in memory alone while their form is open. */
export type MemoryKey =
  'bomMaterialList' | 'outProductData' | 'taskProcessList' | 'employeeWageList' | 'packageConsumeList'

/** What a product is: 2 and 3 are put together from others. */
export const productTypes = { goods: 1, assembled: 2, package: 4, service: 5 } as const

export interface PriceShown {
  label: '销售价' | '采购价'
  field: 'sale_price' | 'purchase_price'
  /** The right to products without which nobody sees it. */
  right?: Operation
}

/** What a picker of goods shows of them, and what a tick does. */
export interface GoodsPick {
  title: string
  /** What it calls that which there is of a product. */
  stockName: '库存' | '账面库存' | '剩余次数'
  quantityName: string
  price?: PriceShown
  /**
   * What the first tick does to the quantity: takes the stock, leaves it at 0, or makes it 1. With 'asked' it is 1 too,
   * but what comes in several units starts at 0.
   */
  firstTap: 'stock' | 'zero' | 'one' | 'asked'
  /** A tick takes the place of the one before. */
  single?: boolean
  op_type?: 0 | 6
}

/** What a document asks of the pages that collect its goods. */
export interface ComeType extends GoodsPick {
  firstTap: 'stock' | 'zero' | 'one'
  /** Where the lines go. */
  target: LineKey
  /** Never more than there is in stock. */
  guarded: boolean
  /** The sorts of product to choose from; without any the page only says that it lists products. */
  tabs: (1 | 4 | 5)[]
  /** New lines are sold at a member's discount. */
  discounted?: boolean
}

const sale: PriceShown = { label: '销售价', field: 'sale_price', right: 'viewsaleprice' }
const purchase: PriceShown = { label: '采购价', field: 'purchase_price', right: 'viewpurchaseprice' }
const usual: Pick<ComeType, 'stockName' | 'tabs' | 'guarded'> = {
  stockName: '库存',
  tabs: [1, 5],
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
    discounted: true,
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

/** The same for an older picker, which knows no rights, and offers services for every document. */
export function olderTypeOf(code: unknown): ComeType {
  const type = comeTypeOf(code)
  const { label, field } = type.price ?? {}
  const shown = label === '采购价' ? 'purchase_price' : field
  return { ...type, tabs: [1, 5], price: label && shown && { label, field: shown } }
}

/** By this the service tells what goods are chosen for: what it offers, and at which price. */
export const purposeOf = ({ op_type = 0, title }: GoodsPick) => ({ op_type, op_type_name: title })

const planned: Pick<GoodsPick, 'stockName' | 'price' | 'firstTap'> = {
  stockName: '库存',
  price: { label: '采购价', field: 'purchase_price' },
  firstTap: 'asked',
}

/** What production chooses several goods for, by the codes of its own picker, and the list that they go to. */
export const productionTypes = {
  20: { ...planned, title: 'BOM物料选择', quantityName: '所需数量', target: 'bomMaterialList' },
  21: { ...planned, title: '委外产品选择', quantityName: '数量', target: 'outProductData' },
  22: { ...planned, title: '生产产品选择', quantityName: '数量', target: 'outProductData' },
  23: { ...planned, title: 'BOM物料选择', quantityName: '所需数量', target: 'bomMaterialList' },
} satisfies Record<number, GoodsPick & { target: MemoryKey }>

/** What it chooses a single product for, which is written into the form below. */
export const taskTypes = {
  30: { ...planned, title: '加工商品选择', quantityName: '计划数量', single: true },
  31: { ...planned, title: '副产品商品入库选择', quantityName: '入库数量', single: true },
  32: { ...planned, title: '委外物料选择', quantityName: '入库数量', single: true },
} satisfies Record<number, GoodsPick>

/** Uses of what a member's packages still hold. */
export const packageUse = {
  title: '套餐项目选择',
  stockName: '剩余次数',
  quantityName: '消费次数',
  firstTap: 'one',
  target: 'packageConsumeList',
} as const satisfies GoodsPick & { target: MemoryKey }
