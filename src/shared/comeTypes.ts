import type { Operation } from './rights'

/** Storage keys under which documents keep their lines while they are being edited. */
export type LinesStorageKey =
  | 'take_select_goods'
  | 'transfer_select_goods'
  | 'purchase_order_select_goods'
  | 'sales_order_select_goods'
  | 'group_goods_select_goods'

/** Names of the lists that forms of production and packages keep only in memory while they are open. */
export type LinesMemoryKey =
  'bomMaterialList' | 'outProductData' | 'taskProcessList' | 'employeeWageList' | 'packageConsumeList'

/** Type of a product (`product_type`). An assembled product consists of others; its type may also be 3. */
export const productTypes = { goods: 1, assembled: 2, package: 4, service: 5 } as const
/** Both types of assembled products. They are treated alike. */
export const assembledProductTypes: readonly number[] = [productTypes.assembled, 3]
/** Types of product that a goods picker shows in separate tabs. Its tab for goods also contains assembled products. */
export type ProductTab = Exclude<
  (typeof productTypes)[keyof typeof productTypes],
  typeof productTypes.assembled
>

/** What goods are selected for (`op_type` of goods pickers). Only other outbound orders need the cost prices. */
export const goodsPurposes = { other: 0, outbound: 6 } as const
export type GoodsPurpose = (typeof goodsPurposes)[keyof typeof goodsPurposes]

export interface PickerPrice {
  label: '销售价' | '采购价'
  field: 'sale_price' | 'purchase_price'
  /** Right to products that the user needs to see the price. */
  right?: Operation
}

/** How a goods picker looks and behaves. */
export interface GoodsPickerSettings {
  title: string
  /** Label of the available quantity. */
  stockName: '库存' | '账面库存' | '剩余次数'
  /** Label of the quantity that the user enters. */
  quantityLabel: string
  price?: PickerPrice
  /**
   * Quantity of a product when it is ticked: the quantity in stock, 0 or 1. 'asked' also means 1, but 0 for products with
   * several units, for which the user enters it.
   */
  initialQuantity: 'stock' | 'zero' | 'one' | 'asked'
  /** Whether only one product can be chosen. */
  isSingleChoice?: boolean
  op_type?: GoodsPurpose
}

/** Settings of the goods picker and the barcode pages for a type of document. */
export interface ComeType extends GoodsPickerSettings {
  initialQuantity: 'stock' | 'zero' | 'one'
  /** Where the chosen lines are stored. */
  target: LinesStorageKey
  /** Whether no more can be chosen than there is in stock. */
  isLimitedByStock: boolean
  /** Types of product to choose from, a tab each. Without tabs the picker only shows goods. */
  tabs: ProductTab[]
  /** Whether new lines get the discount of the member. */
  hasMemberDiscount?: boolean
}

const sale: PickerPrice = { label: '销售价', field: 'sale_price', right: 'viewsaleprice' }
const purchase: PickerPrice = { label: '采购价', field: 'purchase_price', right: 'viewpurchaseprice' }
const defaults: Pick<ComeType, 'stockName' | 'tabs' | 'isLimitedByStock'> = {
  stockName: '库存',
  tabs: [productTypes.goods, productTypes.service],
  isLimitedByStock: false,
}

/** Codes of the forms that open a goods picker or a barcode page (`comeType`). */
export const comeTypeCodes = {
  stocktake: 1,
  transfer: 2,
  purchase: 3,
  purchaseReturn: 4,
  sale: 5,
  saleReturn: 6,
  assembly: 7,
  inbound: 8,
  outbound: 9,
  package: 11,
  memberSale: 12,
  bomMaterial: 20,
  outsourcedProduct: 21,
  quickTaskProduct: 22,
  quickTaskMaterial: 23,
  plannedProduct: 30,
  byProduct: 31,
  outsourcingMaterial: 32,
} as const

/** Settings of the goods picker and the barcode pages, for each form that opens them. */
export const comeTypes = {
  [comeTypeCodes.stocktake]: {
    ...defaults,
    title: '盘点产品选择',
    stockName: '账面库存',
    quantityLabel: '实盘数',
    target: 'take_select_goods',
    initialQuantity: 'stock',
    tabs: [],
  },
  [comeTypeCodes.transfer]: {
    ...defaults,
    title: '调拨产品选择',
    quantityLabel: '调拨数',
    target: 'transfer_select_goods',
    initialQuantity: 'one',
    isLimitedByStock: true,
    tabs: [],
  },
  [comeTypeCodes.purchase]: {
    ...defaults,
    title: '采购进货产品选择',
    quantityLabel: '采购数',
    price: purchase,
    target: 'purchase_order_select_goods',
    initialQuantity: 'zero',
  },
  [comeTypeCodes.purchaseReturn]: {
    ...defaults,
    title: '采购退货产品选择',
    quantityLabel: '退货数',
    price: purchase,
    target: 'purchase_order_select_goods',
    initialQuantity: 'zero',
    isLimitedByStock: true,
  },
  [comeTypeCodes.sale]: {
    ...defaults,
    title: '销售出货产品选择',
    quantityLabel: '出货数',
    price: sale,
    target: 'sales_order_select_goods',
    initialQuantity: 'one',
    isLimitedByStock: true,
  },
  [comeTypeCodes.saleReturn]: {
    ...defaults,
    title: '销售退货产品选择',
    quantityLabel: '退货数',
    price: sale,
    target: 'sales_order_select_goods',
    initialQuantity: 'one',
  },
  [comeTypeCodes.assembly]: {
    ...defaults,
    title: '组装产品选择',
    quantityLabel: '组装数',
    price: sale,
    target: 'group_goods_select_goods',
    initialQuantity: 'one',
  },
  [comeTypeCodes.inbound]: {
    ...defaults,
    title: '其它入库选择',
    quantityLabel: '入库数',
    price: purchase,
    target: 'purchase_order_select_goods',
    initialQuantity: 'zero',
  },
  [comeTypeCodes.outbound]: {
    ...defaults,
    title: '其它出库选择',
    quantityLabel: '出库数',
    price: purchase,
    target: 'purchase_order_select_goods',
    initialQuantity: 'zero',
    isLimitedByStock: true,
    op_type: goodsPurposes.outbound,
  },
  [comeTypeCodes.package]: {
    ...defaults,
    title: '套餐产品选择',
    quantityLabel: '次数',
    price: sale,
    target: 'group_goods_select_goods',
    initialQuantity: 'one',
  },
  [comeTypeCodes.memberSale]: {
    ...defaults,
    title: '销售出货产品选择',
    quantityLabel: '出货数',
    price: sale,
    target: 'sales_order_select_goods',
    initialQuantity: 'one',
    isLimitedByStock: true,
    tabs: [productTypes.goods, productTypes.service, productTypes.package],
    hasMemberDiscount: true,
  },
  [comeTypeCodes.bomMaterial]: {
    ...defaults,
    title: 'BOM物料选择',
    quantityLabel: '所需数量',
    price: { ...sale, label: '采购价', right: 'viewpurchaseprice' },
    target: 'purchase_order_select_goods',
    initialQuantity: 'one',
  },
} satisfies Record<number, ComeType>

export type ComeTypeCode = keyof typeof comeTypes

/**
 * Returns the settings of the goods picker and the barcode pages for the `comeType` in a page's query. An unknown code gives
 * those of a sale.
 */
export const comeTypeOf = (comeType: unknown): ComeType =>
  comeTypes[Number(comeType) as ComeTypeCode] ?? comeTypes[comeTypeCodes.sale]

/**
 * Returns the settings of the old goods picker for the `comeType` in a page's query. Only member sales use this picker. It
 * always offers both goods and services, and shows prices to every user.
 */
export function legacyPickerSettings(comeType: unknown): ComeType {
  const type = comeTypeOf(comeType)
  const { label, field } = type.price ?? {}
  const priceField = label === '采购价' ? 'purchase_price' : field
  return {
    ...type,
    tabs: [productTypes.goods, productTypes.service],
    price: label && priceField && { label, field: priceField },
  }
}

/** Returns the request fields that tell the service for which kind of document the user selects goods. */
export const purposeFields = ({
  op_type = goodsPurposes.other,
  title,
  hasMemberDiscount,
}: GoodsPickerSettings & Pick<ComeType, 'hasMemberDiscount'>) => ({
  op_type,
  op_type_name: title,
  ...(hasMemberDiscount && { is_member_order: 1 }),
})

const productionDefaults: Pick<GoodsPickerSettings, 'stockName' | 'price' | 'initialQuantity'> = {
  stockName: '库存',
  price: { label: '采购价', field: 'purchase_price' },
  initialQuantity: 'asked',
}

/** Settings of the production picker, which chooses several products, by its own `comeType` codes. */
export const productionPickers = {
  [comeTypeCodes.bomMaterial]: {
    ...productionDefaults,
    title: 'BOM物料选择',
    quantityLabel: '所需数量',
    target: 'bomMaterialList',
  },
  [comeTypeCodes.outsourcedProduct]: {
    ...productionDefaults,
    title: '委外产品选择',
    quantityLabel: '数量',
    target: 'outProductData',
  },
  [comeTypeCodes.quickTaskProduct]: {
    ...productionDefaults,
    title: '生产产品选择',
    quantityLabel: '数量',
    target: 'outProductData',
  },
  [comeTypeCodes.quickTaskMaterial]: {
    ...productionDefaults,
    title: 'BOM物料选择',
    quantityLabel: '所需数量',
    target: 'bomMaterialList',
  },
} satisfies Record<number, GoodsPickerSettings & { target: LinesMemoryKey }>

/** Settings of the production picker for a single product, which it returns to the form that has opened it. */
export const singleProductPickers = {
  [comeTypeCodes.plannedProduct]: {
    ...productionDefaults,
    title: '加工商品选择',
    quantityLabel: '计划数量',
    isSingleChoice: true,
  },
  [comeTypeCodes.byProduct]: {
    ...productionDefaults,
    title: '副产品商品入库选择',
    quantityLabel: '入库数量',
    isSingleChoice: true,
  },
  [comeTypeCodes.outsourcingMaterial]: {
    ...productionDefaults,
    title: '委外物料选择',
    quantityLabel: '入库数量',
    isSingleChoice: true,
  },
} satisfies Record<number, GoodsPickerSettings>

/** Settings of the picker for what is left in the packages of a member. */
export const packagePicker = {
  title: '套餐项目选择',
  stockName: '剩余次数',
  quantityLabel: '消费次数',
  initialQuantity: 'one',
  target: 'packageConsumeList',
} as const satisfies GoodsPickerSettings & { target: LinesMemoryKey }
