import type { Flag } from '@/shared/flagNames'
import { numFilterEight, numFilterSix, formatQuantity } from '@/common/numbers'
import type { LineTexts } from '../documents/lineTexts'

// What moves between warehouses and tasks, is used there or comes back to be checked: line by line, in one form. Each
// movement says in this table what is its own.

export type MovedLine = Record<string, any>
export type Typed = Record<string, number | string>

/** A box on the card of a line. */
export interface Box {
  /** As it is saved. */
  name: string
  label: string
  placeholder?: string
  /** The field of the line that it starts with. */
  start?: string
  /** The field of the line that says how much it may be at most. */
  most?: string
  /** "全部" enters that. */
  all?: boolean
  /** It tells no quantity. */
  isPrice?: boolean
}

export interface Move {
  title: string
  load: {
    action:
      | 'get_task_material_list'
      | 'get_outsourcing_product_list'
      | 'get_rapid_task_material_list'
      | 'get_rapid_task_product_list'
    rows: 'MaterialList' | 'ProductList'
  }
  save: {
    action:
      | 'task_material_picking'
      | 'task_material_used'
      | 'outsourcing_acceptance_save'
      | 'outsourcing_inbound'
      | 'rapid_task_outbound'
      | 'rapid_task_inbound'
    /** The field that holds the lines. */
    lines: 'material_data' | 'product_data'
    flags: Flag[]
  }
  /** What both requests say besides. */
  fields?: Record<string, number>
  /** What only the question for the lines does. */
  asked?: Record<string, number>
  /** The labels of warehouse and handler, where it has any. */
  warehouse?: string
  employee?: string
  /** The lines have maxima of their own in each warehouse. */
  perWarehouse?: boolean
  /** What enters all maxima at once. */
  all?: string
  texts: (line: MovedLine) => LineTexts
  boxes: Box[]
  /** Refuses a form without any quantity. */
  none?: string
  /** Stands in place of the lines where there are none. */
  empty?: string
  /** What all lines come to, beside the save button. */
  totals?: (typed: Typed[]) => string[]
}

const sumOf = (typed: Typed[], of: (line: Typed) => number) =>
  numFilterEight(typed.reduce((sum, line) => sum + of(line), 0))
export const quantityOf = (typed: Typed[], name: string) => sumOf(typed, (line) => Number(line[name]) || 0)

const about = ({ product_img, spec, unit }: MovedLine) => ({
  picture: product_img as string,
  about: [`规格 : ${spec || '未设置'}`, `单位 : ${unit || '未设置'}`],
})

/** What a task still lacks of a material. */
const lacking = ({ quantity, received_quantity: received, returned_quantity: returned }: MovedLine) =>
  numFilterSix(Number(quantity) - Number(received) + Number(returned))
/** Says where the warehouse has less of it than that. A service may have other reasons to let less of it go. */
const short = (lacks: unknown, most: unknown, stock: unknown) =>
  Number(lacks) > Math.max(Number(most), Number(stock) || 0) ? ['库存不足,请先采购或入库'] : undefined

/** How much of a material was issued to a task and came back, beside what it takes by its plan. */
export const issuedFigures = (line: MovedLine, planned: string): LineTexts['figures'] => [
  [line.quantity, planned],
  [line.received_quantity, '领料数'],
  [line.returned_quantity, '退料数'],
  [lacking(line), '未领料数'],
]

/** Material goes to a task of the workshop (`task_type` 1) or a supplier's (2), or comes back from it (`op_type` 2). */
export function materialMove(task_type: number, op_type: number): Move {
  const word = op_type === 1 ? '领' : '退'
  const title = `${task_type === 1 ? '生产' : '委外'}${word}料`
  return {
    title,
    load: { action: 'get_task_material_list', rows: 'MaterialList' },
    save: {
      action: 'task_material_picking',
      lines: 'material_data',
      flags: ['sync_task_material_manage', task_type === 1 ? 'sync_task_detail' : 'sync_out_task_detail'],
    },
    fields: { task_type, op_type },
    warehouse: `${word}料仓库`,
    employee: `${word}料人`,
    perWarehouse: true,
    all: `一键${title}`,
    texts: (line) => ({
      ...about(line),
      figures: [
        [line.stock_count, '库存'],
        [line.quantity, '所需数量'],
        [line.received_quantity, '已领料数'],
        [line.max_picking, `最大可${word}`],
      ],
      notes: op_type === 1 ? short(lacking(line), line.max_picking, line.stock_count) : undefined,
    }),
    boxes: [
      {
        name: 'picking_quantity',
        label: `本次${word}料`,
        placeholder: '请输入数量',
        most: 'max_picking',
        all: true,
      },
    ],
    none: '领料总数不能等于0',
    empty: '该任务还没有物料,请先返回添加物料',
  }
}

/** What was used of the material that lies at a task, and what was spoilt. */
export const materialUse: Move = {
  title: '用料登记',
  load: { action: 'get_task_material_list', rows: 'MaterialList' },
  save: {
    action: 'task_material_used',
    lines: 'material_data',
    flags: ['sync_task_material_manage', 'sync_task_detail'],
  },
  asked: { task_type: 1 },
  texts: (line) => ({
    ...about(line),
    figures: [
      [line.received_quantity, '已领料数'],
      [line.used_quantity, '已用料数'],
      [line.waste_quantity, '已报废数'],
      [line.remain_quantity, '可用料'],
    ],
  }),
  boxes: [
    {
      name: 'used_quantity',
      label: '本次用料',
      placeholder: '填写本次用料',
      most: 'remain_quantity',
      all: true,
    },
    { name: 'waste_quantity', label: '本次废料', placeholder: '填写本次废料' },
  ],
}

const productFlags: Flag[] = ['sync_out_task_storage_manage', 'sync_out_task_detail']

/** What a supplier has brought back: how much of it is good. */
export const outCheck: Move = {
  title: '产品验收',
  load: { action: 'get_outsourcing_product_list', rows: 'ProductList' },
  save: { action: 'outsourcing_acceptance_save', lines: 'product_data', flags: productFlags },
  texts: (line) => ({
    ...about(line),
    figures: [
      [line.quantity, '计划入库数'],
      [line.qualified_quantity, '已合格数'],
      [line.unqualified_quantity, '不合格数'],
    ],
  }),
  boxes: [
    { name: 'qualified_quantity', label: '本次合格数', placeholder: '请输入本次合格数' },
    { name: 'unqualified_quantity', label: '本次不合格数', placeholder: '请输入本次不合格数' },
  ],
  none: '验收总数不能等于0',
  totals: (typed) => [
    `合格总数量: ${formatQuantity(quantityOf(typed, 'qualified_quantity'))}`,
    `不合格总量: ${formatQuantity(quantityOf(typed, 'unqualified_quantity'))}`,
  ],
}

/** What a supplier has made goes into stock, or back out of it (`op_type` 2), each at its price. */
export function outStore(op_type: number): Move {
  const word = op_type === 1 ? '入库' : '退库'
  const total = `本次${word}数总量`
  return {
    title: `产品${word}`,
    load: { action: 'get_outsourcing_product_list', rows: 'ProductList' },
    save: { action: 'outsourcing_inbound', lines: 'product_data', flags: productFlags },
    fields: { op_type },
    warehouse: '仓库',
    texts: (line) => ({
      ...about(line),
      figures: [
        [line.quantity, '计划入库数'],
        [line.stock_in_quantity, '已入库数'],
        [line.max_inbound, op_type === 1 ? '待入库数' : '可退库数'],
      ],
      notes: op_type === 1 && !Number(line.max_inbound) ? ['没有待入库的合格品,请先验收'] : undefined,
    }),
    boxes: [
      { name: 'unit_price', label: `${word}价格`, start: 'unit_price', isPrice: true },
      { name: 'inbound_quantity', label: `${word}数`, start: 'max_inbound' },
    ],
    none: `${total}不能为0`,
    totals: (typed) => [
      `${total}: ${formatQuantity(quantityOf(typed, 'inbound_quantity'))}`,
      `本次${word}总金额: ${sumOf(typed, (line) => (Number(line.inbound_quantity) || 0) * (Number(line.unit_price) || 0))}`,
    ],
  }
}

/** The material of a quick task goes out of stock. */
export const quickOut: Move = {
  title: '原材料出库',
  load: { action: 'get_rapid_task_material_list', rows: 'MaterialList' },
  save: {
    action: 'rapid_task_outbound',
    lines: 'material_data',
    // The list tells what a task has cost.
    flags: ['sync_fast_task_detail_info', 'sync_fast_task_manage'],
  },
  warehouse: '领料仓库',
  perWarehouse: true,
  all: '一键全选出库',
  texts: (line) => ({
    ...about(line),
    figures: [
      [line.purchase_price, '采购价'],
      [line.stock_count, '库存'],
      [line.remain_quantity, '待出库数'],
      [line.max_outbound, '最大可出库'],
    ],
    notes: short(line.remain_quantity, line.max_outbound, line.stock_count),
  }),
  boxes: [
    {
      name: 'outbound_quantity',
      label: '本次出库数',
      placeholder: '请输入数量',
      most: 'max_outbound',
      all: true,
    },
  ],
  none: '出库总数不能等于0',
}

/** What a quick task has made comes into stock. */
export const quickIn: Move = {
  title: '成品入库',
  load: { action: 'get_rapid_task_product_list', rows: 'ProductList' },
  save: { action: 'rapid_task_inbound', lines: 'product_data', flags: ['sync_fast_task_detail_info'] },
  warehouse: '入库仓库',
  perWarehouse: true,
  all: '一键全选入库',
  texts: (line) => ({
    ...about(line),
    figures: [
      [line.sale_price, '销售价'],
      [line.purchase_price, '生产价'],
      [line.remain_quantity, '待入库数量'],
    ],
  }),
  boxes: [
    {
      name: 'inbound_quantity',
      label: '本次入库数',
      placeholder: '请输入数量',
      most: 'remain_quantity',
      all: true,
    },
  ],
  none: '入库总数不能等于0',
}
