type Options = [value: number, label: string][]
export interface TradeSetting {
  field: string
  title?: string
  note?: string
  options: Options
  /** What shows before the company's own value is there. */
  start?: number
}

const onOff: Options = [
  [1, '开启'],
  [2, '关闭'],
]
const stock: Options = [
  [1, '减库存'],
  [2, '不减库存'],
]
const costs: Options = [
  [1, '按最新采购价'],
  [2, '加权平均采购价'],
  [3, '默认采购价为0'],
]
const noFlow = '( 选择不减库存时，开单将不产生库存流水 )'

/** How documents treat stock and the goods picker behaves; a project's page leaves these out. */
export const documentSettings: TradeSetting[] = [
  {
    field: 'order_mode',
    title: '开单模式',
    note: '( 简易模式开单仅有单价、数量等必要字段 )',
    options: [
      [1, '完整模式'],
      [2, '简易模式'],
    ],
    start: 1,
  },
  {
    field: 'select_product_show_zero',
    title: '开单选择产品显示零库存',
    note: '( 开单选择产品是否显示零库存产品 )',
    options: [
      [1, '显示'],
      [2, '不显示'],
    ],
    start: 1,
  },
  {
    field: 'select_product_repeat',
    title: '开单允许选择重复产品',
    note: '( 开单选择产品是否允许选择重复产品 )',
    options: [
      [1, '允许'],
      [2, '不允许'],
    ],
    start: 1,
  },
  {
    field: 'inventory_in_out',
    title: '出/入库操作',
    note: '( 订单是否需要出入库操作后增减库存 )',
    options: [
      [1, '需要'],
      [2, '不需要'],
    ],
    start: 1,
  },
  {
    field: 'product_sort_field',
    title: '产品默认排序方式',
    note: '( 产品列表默认排序字段设置 )',
    options: [
      [1, '产品'],
      [2, '序号'],
    ],
    start: 1,
  },
  {
    field: 'product_sort_type',
    options: [
      [1, '正序'],
      [2, '倒序'],
    ],
    start: 1,
  },
  { field: 'sales_inventory_mode', title: '销售单增减库存', note: noFlow, options: stock, start: 1 },
  {
    field: 'sales_minus',
    title: '销售负库存开单',
    note: '( 开启时，无库存时可开单 )',
    options: onOff,
    start: 1,
  },
  { field: 'sale_get_last_price', title: '销售获取上次的价格', options: onOff, start: 1 },
  { field: 'purchase_inventory_mode', title: '采购单增减库存', note: noFlow, options: stock, start: 1 },
  { field: 'purchased_sync_price', title: '采购进货同步更新产品采购价', options: onOff, start: 1 },
]

/** What is counted, and at which cost. */
export const figureSettings: TradeSetting[] = [
  { field: 'project_include_inoutbound', title: '项目统计是否包含其它出入库', options: onOff, start: 0 },
  {
    field: 'product_selector_default_type',
    title: '开单选择产品默认选择',
    options: [
      [1, '产品'],
      [5, '服务'],
    ],
    start: 1,
  },
  { field: 'is_sync_last_payee_employee', title: '同步上一个订单员工', options: onOff },
  {
    field: 'profit_include_tax',
    title: '成本利润核算是否含税',
    note: '( 含税时成本利润核算收入将包含税额 )',
    options: [
      [1, '含税'],
      [2, '不含税'],
    ],
    start: 1,
  },
  {
    field: 'sales_order_cost_type',
    title: '销售订单采购成本',
    note: '( 销售订单产品的默认采购价 )',
    options: costs,
    start: 1,
  },
  {
    field: 'outbound_order_cost_type',
    title: '其它出库订单采购成本',
    note: '( 其它出库订单产品的默认采购价 )',
    options: costs,
    start: 1,
  },
  {
    field: 'minus_stock_is_stat',
    title: '负库存统计在库存余额中',
    note: '( 负库存产品是否统计在库存余额中 )',
    options: [
      [1, '统计'],
      [2, '不统计'],
    ],
    start: 1,
  },
]

/** Every setting, in the order in which it is sent. */
export const sentSettings = [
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

/** Of two options the second also stands for whatever isn't the first. */
export const isChosen = (value: unknown, { options }: TradeSetting, place: number) => {
  const first = Number(value) === options[0]![0]
  return options.length === 2 ? (place ? !first : first) : Number(value) === options[place]![0]
}
