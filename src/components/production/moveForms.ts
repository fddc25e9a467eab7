import type { Flag } from '@/shared/flagNames'
import { moveDirections, workshopTypes } from '@/shared/production'
import { roundTo8Digits, roundTo6Digits, formatQuantity } from '@/common/numbers'
import type { LineTexts } from '../documents/lineTexts'

// Configurations of `<MoveForm>`, the form for goods that are moved, used or inspected in a task.

export type MovedLine = Record<string, any>
/** The values that the user has entered for a line, by the name of the input. */
export type EnteredValues = Record<string, number | string>

/** A number input on the card of a line. */
export interface MoveInput {
  /** The request field that contains the value. */
  name: string
  label: string
  placeholder?: string
  /** The field of the line with the initial value. */
  initialField?: string
  /** The field of the line with the maximum. */
  maxField?: string
  /** Shows the button "全部", which enters the maximum. */
  hasFillButton?: boolean
  /** The input contains a price, not a quantity. */
  isPrice?: boolean
}

export interface MoveFormConfig {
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
    /** The request field that contains the lines. */
    lines: 'material_data' | 'product_data'
    flags: Flag[]
  }
  /** Request fields for loading and saving. */
  fields?: Record<string, number>
  /** Request fields for loading only. */
  loadFields?: Record<string, number>
  /** Without a label, the form has no warehouse or employee. */
  warehouseLabel?: string
  employeeLabel?: string
  /** The maximums depend on the warehouse, so the lines load again when the user selects another one. */
  hasLimitsByWarehouse?: boolean
  /** Label of the checkbox that enters all maximums. */
  fillAllLabel?: string
  texts: (line: MovedLine) => LineTexts
  inputs: MoveInput[]
  /** Message if no quantity was entered. */
  emptyError?: string
  /** Shown instead of the lines if there are none. */
  noLinesText?: string
  /** Texts beside the save button, calculated from the entered values. */
  totals?: (entered: EnteredValues[]) => string[]
}

const sumBy = (entered: EnteredValues[], value: (line: EnteredValues) => number) =>
  roundTo8Digits(entered.reduce((sum, line) => sum + value(line), 0))
/** Adds up one input of all lines, such as `inbound_quantity`. */
export const totalQuantity = (entered: EnteredValues[], field: string) =>
  sumBy(entered, (line) => Number(line[field]) || 0)

const productTexts = ({ product_img, spec, unit }: MovedLine) => ({
  picture: product_img as string,
  about: [`规格 : ${spec || '未设置'}`, `单位 : ${unit || '未设置'}`],
})

/** Quantity of a material that still has to be issued to the task. */
const quantityToIssue = ({ quantity, received_quantity: received, returned_quantity: returned }: MovedLine) =>
  roundTo6Digits(Number(quantity) - Number(received) + Number(returned))
/** Returns a message if the warehouse doesn't have enough of a material. `max` can also be lower for other reasons. */
const shortageNotes = (toIssue: unknown, max: unknown, stock: unknown) =>
  Number(toIssue) > Math.max(Number(max), Number(stock) || 0)
    ? ['该仓库的库存不足,请换仓库,或先采购入库']
    : undefined

/**
 * Returns the figures for the card of a material: planned, issued and returned quantity, and the quantity still to be
 * issued. `plannedLabel` is the label of the planned quantity.
 */
export const materialFigures = (line: MovedLine, plannedLabel: string): LineTexts['figures'] => [
  [line.quantity, plannedLabel],
  [line.received_quantity, '领料数'],
  [line.returned_quantity, '退料数'],
  [quantityToIssue(line), '未领料数'],
]

/**
 * Returns the configuration of `<MoveForm>` for the material of a production task.
 * - `task_type`: a code from `workshopTypes`.
 * - `op_type`: `forward` takes material out of the warehouse, `back` returns it.
 */
export function materialMoveForm(task_type: number, op_type: number): MoveFormConfig {
  const isIssue = op_type === moveDirections.forward
  const verb = isIssue ? '领' : '退'
  const title = `${task_type === workshopTypes.own ? '生产' : '委外'}${verb}料`
  return {
    title,
    load: { action: 'get_task_material_list', rows: 'MaterialList' },
    save: {
      action: 'task_material_picking',
      lines: 'material_data',
      flags: [
        'sync_task_material_manage',
        task_type === workshopTypes.own ? 'sync_task_detail' : 'sync_out_task_detail',
      ],
    },
    fields: { task_type, op_type },
    warehouseLabel: `${verb}料仓库`,
    employeeLabel: `${verb}料人`,
    hasLimitsByWarehouse: true,
    fillAllLabel: `一键${title}`,
    texts: (line) => ({
      ...productTexts(line),
      figures: [
        [line.stock_count, '库存'],
        [line.quantity, '所需数量'],
        [line.received_quantity, '已领料数'],
        [line.max_picking, `最大可${verb}`],
      ],
      notes: isIssue ? shortageNotes(quantityToIssue(line), line.max_picking, line.stock_count) : undefined,
    }),
    inputs: [
      {
        name: 'picking_quantity',
        label: `本次${verb}料`,
        placeholder: '请输入数量',
        maxField: 'max_picking',
        hasFillButton: true,
      },
    ],
    emptyError: '领料总数不能等于0',
    noLinesText: '该任务还没有物料,请先返回添加物料',
  }
}

/** Records how much of a task's material was used and scrapped. */
export const materialUseForm: MoveFormConfig = {
  title: '用料登记',
  load: { action: 'get_task_material_list', rows: 'MaterialList' },
  save: {
    action: 'task_material_used',
    lines: 'material_data',
    flags: ['sync_task_material_manage', 'sync_task_detail'],
  },
  loadFields: { task_type: workshopTypes.own },
  texts: (line) => ({
    ...productTexts(line),
    figures: [
      [line.received_quantity, '已领料数'],
      [line.used_quantity, '已用料数'],
      [line.waste_quantity, '已报废数'],
      [line.remain_quantity, '可用料'],
    ],
  }),
  inputs: [
    {
      name: 'used_quantity',
      label: '本次用料',
      placeholder: '填写本次用料',
      maxField: 'remain_quantity',
      hasFillButton: true,
    },
    { name: 'waste_quantity', label: '本次废料', placeholder: '填写本次废料' },
  ],
}

const productFlags: Flag[] = ['sync_out_task_storage_manage', 'sync_out_task_detail']

/** Records how many of the products that a supplier has returned are good. */
export const outsourcedInspectionForm: MoveFormConfig = {
  title: '产品验收',
  load: { action: 'get_outsourcing_product_list', rows: 'ProductList' },
  save: { action: 'outsourcing_acceptance_save', lines: 'product_data', flags: productFlags },
  texts: (line) => ({
    ...productTexts(line),
    figures: [
      [line.quantity, '计划入库数'],
      [line.qualified_quantity, '已合格数'],
      [line.unqualified_quantity, '不合格数'],
    ],
  }),
  inputs: [
    { name: 'qualified_quantity', label: '本次合格数', placeholder: '请输入本次合格数' },
    { name: 'unqualified_quantity', label: '本次不合格数', placeholder: '请输入本次不合格数' },
  ],
  emptyError: '验收总数不能等于0',
  totals: (entered) => [
    `合格总数量: ${formatQuantity(totalQuantity(entered, 'qualified_quantity'))}`,
    `不合格总量: ${formatQuantity(totalQuantity(entered, 'unqualified_quantity'))}`,
  ],
}

/**
 * Returns the configuration of `<MoveForm>` for the products of an outsourced task.
 * - `op_type`: `forward` puts products from the supplier into stock, `back` returns products to the supplier.
 */
export function outsourcedMoveForm(op_type: number): MoveFormConfig {
  const isReceipt = op_type === moveDirections.forward
  const verb = isReceipt ? '入库' : '退库'
  const totalLabel = `本次${verb}数总量`
  const lineAmount = ({ inbound_quantity: quantity, unit_price }: EnteredValues) =>
    (Number(quantity) || 0) * (Number(unit_price) || 0)
  return {
    title: `产品${verb}`,
    load: { action: 'get_outsourcing_product_list', rows: 'ProductList' },
    save: { action: 'outsourcing_inbound', lines: 'product_data', flags: productFlags },
    fields: { op_type },
    warehouseLabel: '仓库',
    texts: (line) => ({
      ...productTexts(line),
      figures: [
        [line.quantity, '计划入库数'],
        [line.stock_in_quantity, '已入库数'],
        [line.max_inbound, isReceipt ? '待入库数' : '可退库数'],
      ],
      notes: isReceipt && !Number(line.max_inbound) ? ['没有待入库的合格品,请先验收'] : undefined,
    }),
    inputs: [
      { name: 'unit_price', label: `${verb}价格`, initialField: 'unit_price', isPrice: true },
      { name: 'inbound_quantity', label: `${verb}数`, initialField: 'max_inbound' },
    ],
    emptyError: `${totalLabel}不能为0`,
    totals: (entered) => [
      `${totalLabel}: ${formatQuantity(totalQuantity(entered, 'inbound_quantity'))}`,
      `本次${verb}总金额: ${sumBy(entered, lineAmount)}`,
    ],
  }
}

/** Takes material for a quick task out of stock. */
export const quickMaterialForm: MoveFormConfig = {
  title: '原材料出库',
  load: { action: 'get_rapid_task_material_list', rows: 'MaterialList' },
  save: {
    action: 'rapid_task_outbound',
    lines: 'material_data',
    // The list of tasks shows their costs.
    flags: ['sync_fast_task_detail_info', 'sync_fast_task_manage'],
  },
  warehouseLabel: '领料仓库',
  hasLimitsByWarehouse: true,
  fillAllLabel: '一键全选出库',
  texts: (line) => ({
    ...productTexts(line),
    figures: [
      [line.purchase_price, '采购价'],
      [line.stock_count, '库存'],
      [line.remain_quantity, '待出库数'],
      [line.max_outbound, '最大可出库'],
    ],
    notes: shortageNotes(line.remain_quantity, line.max_outbound, line.stock_count),
  }),
  inputs: [
    {
      name: 'outbound_quantity',
      label: '本次出库数',
      placeholder: '请输入数量',
      maxField: 'max_outbound',
      hasFillButton: true,
    },
  ],
  emptyError: '出库总数不能等于0',
}

/** Puts products of a quick task into stock. */
export const quickProductForm: MoveFormConfig = {
  title: '成品入库',
  load: { action: 'get_rapid_task_product_list', rows: 'ProductList' },
  save: { action: 'rapid_task_inbound', lines: 'product_data', flags: ['sync_fast_task_detail_info'] },
  warehouseLabel: '入库仓库',
  hasLimitsByWarehouse: true,
  fillAllLabel: '一键全选入库',
  texts: (line) => ({
    ...productTexts(line),
    figures: [
      [line.sale_price, '销售价'],
      [line.purchase_price, '生产价'],
      [line.remain_quantity, '待入库数量'],
    ],
  }),
  inputs: [
    {
      name: 'inbound_quantity',
      label: '本次入库数',
      placeholder: '请输入数量',
      maxField: 'remain_quantity',
      hasFillButton: true,
    },
  ],
  emptyError: '入库总数不能等于0',
}
