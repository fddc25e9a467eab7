import type { ProductCategoryType } from '@/components/categoryTree/categoryTree'

/** Splits a list of field names. */
const splitNames = (fields: string) => fields.split(' ')

const viceUnitFieldsOf = (unitIndex: 1 | 2 | 3) => [
  `vice_unit${unitIndex}`,
  `vice_unit_ratio${unitIndex}`,
  `vice_unit_is_default${unitIndex}`,
  `vice_unit_sale_price${unitIndex}`,
  `vice_unit_purchase_price${unitIndex}`,
]
/** Names of the product fields for the three larger units. */
export const viceUnitFields = [...viceUnitFieldsOf(1), ...viceUnitFieldsOf(2), ...viceUnitFieldsOf(3)]

const commissionFields = [
  'sales_commission_rate',
  'sales_commission_amount',
  'technical_installation_fee_rate',
  'technical_installation_fee',
  'technical_erector_id',
  'technical_erector_name',
]
const stockWarningFields = ['open_stock_forewarn', 'stock_min', 'stock_max']

/** What differs between the forms for goods, services and assembled products. */
export interface ProductFormConfig {
  titles: [add: string, edit: string]
  /** Heading of the first group, and labels of the name and the category. */
  labels: { heading: string; name: string; category: string }
  categoryType: ProductCategoryType
  /** Only these have opening stock and a supplier, and fields that depend on the settings of the book. */
  isKeptInStock: boolean
  /** Assembled products have parts, and only one unit. */
  isAssembled: boolean
  action: 'SaveProduct' | 'SaveProductAssemble'
  /** Names of the fields that are sent, in this order. */
  requestFields: string[]
}

export const productFormConfigs = {
  goods: {
    titles: ['新增产品', '编辑产品'],
    labels: { heading: '基本信息', name: '产品名称', category: '产品分类' },
    categoryType: 'producttype',
    isKeptInStock: true,
    isAssembled: false,
    action: 'SaveProduct',
    requestFields: [
      ...splitNames('product_name bar_code product_code category_id category_name spec unit'),
      ...splitNames('sale_price sale_tax_rate purchase_price payee_id payee_name purchase_tax_rate'),
      ...stockWarningFields,
      ...commissionFields,
      ...splitNames('cost_price remark sort_id is_multi_unit is_serial_number'),
      ...viceUnitFields,
    ],
  },
  service: {
    titles: ['新增服务', '编辑服务'],
    labels: { heading: '服务基本信息', name: '服务名称', category: '服务分类' },
    categoryType: 'servicetype',
    isKeptInStock: false,
    isAssembled: false,
    action: 'SaveProduct',
    requestFields: [
      ...splitNames('product_name bar_code product_code category_id category_name sort_id spec'),
      ...splitNames('unit sale_price sale_tax_rate purchase_price purchase_tax_rate'),
      ...stockWarningFields,
      ...commissionFields,
      ...splitNames('remark is_multi_unit is_serial_number'),
      ...viceUnitFields,
    ],
  },
  assembled: {
    titles: ['新增组装产品', '编辑组装产品'],
    labels: { heading: '基本信息', name: '产品名称', category: '产品分类' },
    categoryType: 'producttype',
    isKeptInStock: true,
    isAssembled: true,
    action: 'SaveProductAssemble',
    requestFields: [
      ...splitNames('product_name bar_code product_code category_id category_name spec unit'),
      ...splitNames('sale_price sale_tax_rate purchase_price payee_id payee_name purchase_tax_rate'),
      ...stockWarningFields,
      ...commissionFields,
      ...splitNames('remark sort_id'),
    ],
  },
} satisfies Record<string, ProductFormConfig>
