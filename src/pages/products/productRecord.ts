import type { AttachmentRecord } from '@/shared/attachments'
import { formatQuantity } from '@/common/numbers'
import type { SaveCheck } from '@/components/save/useSave'

type Value = string | number

/** A product as the service returns it. Its numbers are texts. */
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

const emptyFields = {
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
/** Returns the fields of an empty product form that the user types. The others come from pickers. */
export const emptyProductForm = (): Record<keyof typeof emptyFields, Value> => ({ ...emptyFields })

/** Fields that a book can show and require, with the message for an empty one. */
export const optionalFields = {
  barcode: { fields: ['bar_code'], message: '请填写产品条码' },
  sale_tax_rate: { fields: ['sale_tax_rate'], message: '销售税率不能为空' },
  purchase_tax_rate: { fields: ['purchase_tax_rate'], message: '采购税率不能为空' },
  sales_commission_amount: { fields: ['sales_commission_amount'], message: '销售提成金额不能为空' },
  sales_commission_rate: { fields: ['sales_commission_rate'], message: '提成比例不能为空' },
  technical_installation_fee: { fields: ['technical_installation_fee'], message: '技术安装金额不能为空' },
  technical_installation_fee_rate: {
    fields: ['technical_installation_fee_rate'],
    message: '技术安装费比率不能为空',
  },
  technical_erector: { fields: ['technical_erector_name'], message: '请选择技术安装工' },
  stock_forewarn: { fields: ['stock_min', 'stock_max'], message: '请输入库存预警' },
} as const
export type OptionalField = keyof typeof optionalFields

/** Optional fields in the collapsed part of the form, "展开可设置销售提成等数据". */
export const commissionFields = [
  'sales_commission_amount',
  'sales_commission_rate',
  'technical_installation_fee',
  'technical_installation_fee_rate',
  'technical_erector',
] as const satisfies OptionalField[]

export type BookSettings = Record<string, unknown>
/** Returns whether a book shows an optional field, such as 'barcode'. */
export const isFieldShown = (settings: BookSettings, name: string) =>
  settings[`is_product_${name}_show`] === 1
/** Returns whether an optional field is shown and required. */
export const isFieldRequired = (settings: BookSettings, name: string) =>
  isFieldShown(settings, name) && settings[`is_product_${name}_required`] === 1

/** Forms contain the number 0 for fields that were never filled in. If the user types 0, it is a text. */
const isEmpty = (value: unknown) => value === '' || value === 0 || value === undefined || value === null

/**
 * Returns the save checks for product fields that the book's `settings` require. The checks contain the present values: call
 * this function at each save.
 */
export const requiredProductFieldChecks = (
  product: Record<string, unknown>,
  settings: BookSettings,
): SaveCheck[] =>
  (Object.keys(optionalFields) as OptionalField[])
    .filter((name) => isFieldRequired(settings, name))
    .map((name) => [
      optionalFields[name].fields.some((field) => isEmpty(product[field])),
      optionalFields[name].message,
    ])

/**
 * Returns the save checks for name, category, unit, commission and installation fee of a product. The checks contain the
 * present values: call this function at each save. `requiredProductFieldChecks` checks the fields that only some books
 * require.
 */
export function productChecks(product: Record<string, unknown>): SaveCheck[] {
  const isOutside = (field: string, max: number) => Number(product[field]) < 0 || Number(product[field]) > max
  const price = Number(product.sale_price) || 0
  return [
    [isEmpty(product.product_name), '请填写产品名称'],
    [isEmpty(product.category_name), '请选择产品分类'],
    [isEmpty(product.unit), '请选择产品单位'],
    [isOutside('sales_commission_amount', price), '销售提成金额不能大于销售金额并且不能小于0'],
    [isOutside('sales_commission_rate', 100), '销售提成比率不能大于100并且不能小于0'],
    [isOutside('technical_installation_fee', price), '技术金额不能大于销售金额并且不能小于0'],
    [isOutside('technical_installation_fee_rate', 100), '技术费比率不能大于100并且不能小于0'],
  ]
}

/** Returns the names of a product's units as one text, such as "个:盒:箱". */
export const unitSummary = (product: Record<string, any>) =>
  [
    product.unit,
    ...(product.is_multi_unit === 1 ? [product.vice_unit1, product.vice_unit2, product.vice_unit3] : []),
  ]
    .filter(Boolean)
    .join(':')

const maxNamedWarehouses = 3
/**
 * Returns the question that a user has to confirm before a product is deleted. If there is stock, the text before `question`
 * says how much, and in which warehouses if there are several.
 */
export function deletionQuestion(
  question: string,
  { unit, stock_count, warehouse_list = [] }: Pick<ProductInfo, string>,
): string {
  const quantityText = (quantity: Value) => `${formatQuantity(quantity)}${unit}`
  const stocked = (warehouse_list as { warehouse_name: string; stock_count: number }[]).filter(
    (warehouse) => warehouse.stock_count,
  )
  if (!stocked.length) return question
  const named = stocked
    .slice(0, maxNamedWarehouses)
    .map((warehouse) => `${warehouse.warehouse_name} ${quantityText(warehouse.stock_count)}`)
    .join('、')
  const more = stocked.length > maxNamedWarehouses ? `等${stocked.length}个仓库` : ''
  const places = stocked.length > 1 ? `(${named}${more})` : ''
  return `该产品还有库存${quantityText(stock_count)}${places},${question}`
}

/** Returns the question before a deleted product is restored. It says if the product loses its barcode. */
export const restoreQuestion = ({ bar_code, barcode_owner }: Pick<ProductInfo, string>) =>
  barcode_owner
    ? `条码${bar_code}已用于[${barcode_owner}],恢复后该产品没有条码。确定恢复产品?`
    : '确定恢复产品?'
