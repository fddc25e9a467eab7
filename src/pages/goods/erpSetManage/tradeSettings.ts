import { costTypes, onOffSettings, orderModes, productSortFields, sortDirections } from '@/shared/settings'
import type { Setting } from '@/components/settings/settings'

type Options = Setting['options']

const onOff: Options = [
  [onOffSettings.on, '开启'],
  [onOffSettings.off, '关闭'],
]
const stock: Options = [
  [onOffSettings.on, '减库存'],
  [onOffSettings.off, '不减库存'],
]
const costs: Options = [
  [costTypes.latestPurchase, '按最新采购价'],
  [costTypes.averagePurchase, '加权平均采购价'],
  [costTypes.zero, '默认采购价为0'],
]
const noFlow = '( 选择不减库存时，开单将不产生库存流水 )'

/** Settings for documents, stock and the goods picker. The settings page of projects doesn't show them. */
export const documentSettings: Setting[] = [
  {
    field: 'order_mode',
    label: '开单模式',
    note: '( 简易模式开单仅有单价、数量等必要字段 )',
    options: [
      [orderModes.allFields, '完整模式'],
      [orderModes.fewFields, '简易模式'],
    ],
  },
  {
    field: 'select_product_show_zero',
    label: '开单选择产品显示零库存',
    note: '( 开单选择产品是否显示零库存产品 )',
    options: [
      [1, '显示'],
      [2, '不显示'],
    ],
  },
  {
    field: 'select_product_repeat',
    label: '开单允许选择重复产品',
    note: '( 开单选择产品是否允许选择重复产品 )',
    options: [
      [1, '允许'],
      [2, '不允许'],
    ],
  },
  {
    field: 'inventory_in_out',
    label: '出/入库操作',
    note: '( 订单是否需要出入库操作后增减库存 )',
    options: [
      [1, '需要'],
      [2, '不需要'],
    ],
  },
  {
    field: 'product_sort_field',
    label: '产品默认排序方式',
    note: '( 产品列表默认排序字段设置 )',
    options: [
      [productSortFields.name, '产品'],
      [productSortFields.number, '序号'],
    ],
  },
  {
    field: 'product_sort_type',
    label: '排序方向',
    joined: true,
    options: [
      [sortDirections.ascending, '正序'],
      [sortDirections.descending, '倒序'],
    ],
  },
  { field: 'sales_inventory_mode', label: '销售单增减库存', note: noFlow, options: stock },
  {
    field: 'sales_minus',
    label: '销售负库存开单',
    note: '( 开启时，无库存时可开单 )',
    options: onOff,
  },
  { field: 'sale_get_last_price', label: '销售获取上次的价格', options: onOff },
  { field: 'purchase_inventory_mode', label: '采购单增减库存', note: noFlow, options: stock },
  { field: 'purchased_sync_price', label: '采购进货同步更新产品采购价', options: onOff },
]

/** Settings for statistics and cost prices. */
export const statisticSettings: Setting[] = [
  { field: 'project_include_inoutbound', label: '项目统计是否包含其它出入库', options: onOff },
  {
    field: 'product_selector_default_type',
    label: '开单选择产品默认选择',
    options: [
      [1, '产品'],
      [5, '服务'],
    ],
  },
  { field: 'is_sync_last_payee_employee', label: '同步上一个订单员工', options: onOff },
  {
    field: 'profit_include_tax',
    label: '成本利润核算是否含税',
    note: '( 含税时成本利润核算收入将包含税额 )',
    options: [
      [1, '含税'],
      [2, '不含税'],
    ],
  },
  {
    field: 'sales_order_cost_type',
    label: '销售订单采购成本',
    note: '( 销售订单产品的默认采购价 )',
    options: costs,
  },
  {
    field: 'outbound_order_cost_type',
    label: '其它出库订单采购成本',
    note: '( 其它出库订单产品的默认采购价 )',
    options: costs,
  },
  {
    field: 'minus_stock_is_stat',
    label: '负库存统计在库存余额中',
    note: '( 负库存产品是否统计在库存余额中 )',
    options: [
      [1, '统计'],
      [2, '不统计'],
    ],
  },
]

/** Fields of all settings, in the order in which they are sent. */
export const settingFields = [
  'order_mode',
  'sales_inventory_mode',
  'purchase_inventory_mode',
  'inventory_in_out',
  'product_sort_type',
  'product_sort_field',
  'sales_minus',
  'select_product_repeat',
  'select_product_show_zero',
  'purchased_sync_price',
  'sale_get_last_price',
  'project_include_inoutbound',
  'product_selector_default_type',
  'is_sync_last_payee_employee',
  'profit_include_tax',
  'sales_order_cost_type',
  'outbound_order_cost_type',
  'minus_stock_is_stat',
]
