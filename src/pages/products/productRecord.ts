import type { AttachmentRecord } from '@/shared/attachments'
import type { Check } from '@/components/save/useSave'

type Value = string | number

/** A product as the service keeps it; its figures arrive as texts. */
export interface ProductInfo {
  id: number | string
  product_name: string
  product_type: Value
  category_id: Value
  category_name: string
  unit: string
  is_multi_unit: Value
  attach_list?: AttachmentRecord[]
  assemble_list?: Record<string, any>[]
  [field: string]: any
}

const typed = {
  product_name: '',
  bar_code: '',
  product_code: '',
  spec: '',
  remark: '',
  sort_id: '',
  sale_price: '',
  sale_tax_rate: '',
  purchase_price: '',
  purchase_tax_rate: '',
  cost_price: '',
  open_stock_forewarn: 0,
  stock_min: '',
  stock_max: '',
  is_serial_number: 0,
  sales_commission_amount: '',
  sales_commission_rate: '',
  technical_installation_fee: '',
  technical_installation_fee_rate: '',
}
/** What a form types itself; the rest comes from pickers. */
export const newProduct = (): Record<keyof typeof typed, Value> => ({ ...typed })

/** Fields that a book may show and require, with what is told of one left empty. */
export const switched = {
  barcode: { fields: ['bar_code'], told: '请填写产品条码' },
  sale_tax_rate: { fields: ['sale_tax_rate'], told: '销售税率不能为空' },
  purchase_tax_rate: { fields: ['purchase_tax_rate'], told: '采购税率不能为空' },
  sales_commission_amount: { fields: ['sales_commission_amount'], told: '销售提成金额不能为空' },
  sales_commission_rate: { fields: ['sales_commission_rate'], told: '提成比例不能为空' },
  technical_installation_fee: { fields: ['technical_installation_fee'], told: '技术安装金额不能为空' },
  technical_installation_fee_rate: {
    fields: ['technical_installation_fee_rate'],
    told: '技术安装费比率不能为空',
  },
  technical_erector: { fields: ['technical_erector_name'], told: '请选择技术安装工' },
  stock_forewarn: { fields: ['stock_min', 'stock_max'], told: '请输入库存预警' },
} as const
export type Switched = keyof typeof switched

/** The fields that stand folded away, under "展开可设置销售提成等数据". */
export const further = [
  'sales_commission_amount',
  'sales_commission_rate',
  'technical_installation_fee',
  'technical_installation_fee_rate',
  'technical_erector',
] as const satisfies Switched[]

export type BookSwitches = Record<string, unknown>
export const isShown = (switches: BookSwitches, name: string) => switches[`is_product_${name}_show`] === 1
/** What a book requires counts only where it shows. */
export const isRequired = (switches: BookSwitches, name: string) =>
  isShown(switches, name) && switches[`is_product_${name}_required`] === 1

/** A number 0 is a figure that a service knows nothing of; a text "0" was typed. */
const isEmpty = (value: unknown) => value === '' || value === 0 || value === undefined || value === null

/** What the book asks for besides. */
export const switchChecks = (product: Record<string, unknown>, switches: BookSwitches): Check[] =>
  (Object.keys(switched) as Switched[])
    .filter((name) => isRequired(switches, name))
    .map((name) => [switched[name].fields.some((field) => isEmpty(product[field])), switched[name].told])

/** What every product needs, in order. */
export function productChecks(product: Record<string, unknown>): Check[] {
  const outside = (field: string, most: number) => Number(product[field]) < 0 || Number(product[field]) > most
  const price = Number(product.sale_price) || 0
  return [
    [isEmpty(product.product_name), '请填写产品名称'],
    [isEmpty(product.category_name), '请选择产品分类'],
    [isEmpty(product.unit), '请选择产品单位'],
    [outside('sales_commission_amount', price), '销售提成金额不能大于销售金额并且不能小于0'],
    [outside('sales_commission_rate', 100), '销售提成比率不能大于100并且不能小于0'],
    [outside('technical_installation_fee', price), '技术金额不能大于销售金额并且不能小于0'],
    [outside('technical_installation_fee_rate', 100), '技术费比率不能大于100并且不能小于0'],
  ]
}

/** The units of a product in a few words: 个:盒:箱. */
export const unitSummary = (product: Record<string, any>) =>
  [
    product.unit,
    ...(product.is_multi_unit === 1 ? [product.vice_unit1, product.vice_unit2, product.vice_unit3] : []),
  ]
    .filter(Boolean)
    .join(':')
