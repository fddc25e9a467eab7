import type { TreeType } from '@/components/categoryTree/categoryTree'

/** Fields in their order. */
const named = (fields: string) => fields.split(' ')

const viceUnit = (place: 1 | 2 | 3) => [
  `vice_unit${place}`,
  `vice_unit_ratio${place}`,
  `vice_unit_is_default${place}`,
  `vice_unit_sale_price${place}`,
  `vice_unit_purchase_price${place}`,
]
export const viceUnits = [...viceUnit(1), ...viceUnit(2), ...viceUnit(3)]

const commission = [
  'sales_commission_rate',
  'sales_commission_amount',
  'technical_installation_fee_rate',
  'technical_installation_fee',
  'technical_erector_id',
  'technical_erector_name',
]
const warning = ['open_stock_forewarn', 'stock_min', 'stock_max']

/** What differs between the forms of goods, services and assembled products. */
export interface ProductSide {
  titles: [add: string, edit: string]
  /** What the form calls its name, its category and its heading. */
  names: { heading: string; name: string; category: string }
  tree: TreeType
  /** Goods lie in warehouses, have a supplier, and the book says which of their fields show and are required. */
  stocked: boolean
  /** Put together from others, with one unit. */
  assembled: boolean
  action: 'SaveProduct' | 'SaveProductAssemble'
  /** The fields that it sends, in order. */
  sent: string[]
}

export const productSides = {
  goods: {
    titles: ['新增产品', '编辑产品'],
    names: { heading: '基本信息', name: '产品名称', category: '产品分类' },
    tree: 'producttype',
    stocked: true,
    assembled: false,
    action: 'SaveProduct',
    sent: [
      ...named('product_name bar_code product_code category_id category_name spec unit'),
      ...named('sale_price sale_tax_rate purchase_price payee_id payee_name purchase_tax_rate'),
      ...warning,
      ...commission,
      ...named('cost_price remark sort_id is_multi_unit is_serial_number'),
      ...viceUnits,
    ],
  },
  service: {
    titles: ['新增服务', '编辑服务'],
    names: { heading: '服务基本信息', name: '服务名称', category: '服务分类' },
    tree: 'servicetype',
    stocked: false,
    assembled: false,
    action: 'SaveProduct',
    sent: [
      ...named('product_name bar_code product_code category_id category_name sort_id spec'),
      ...named('unit sale_price sale_tax_rate purchase_price purchase_tax_rate'),
      ...warning,
      ...commission,
      ...named('remark is_multi_unit is_serial_number'),
      ...viceUnits,
    ],
  },
  assembled: {
    titles: ['新增组装产品', '编辑组装产品'],
    names: { heading: '基本信息', name: '产品名称', category: '产品分类' },
    tree: 'producttype',
    stocked: true,
    assembled: true,
    action: 'SaveProductAssemble',
    sent: [
      ...named('product_name bar_code product_code category_id category_name spec unit'),
      ...named('sale_price sale_tax_rate purchase_price payee_id payee_name purchase_tax_rate'),
      ...warning,
      ...commission,
      ...named('remark sort_id'),
    ],
  },
} satisfies Record<string, ProductSide>
