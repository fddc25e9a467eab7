import { formatPrice, formatQuantity } from '@/common/numbers'
import type { Flag } from '@/shared/flagNames'
import { openPage } from '@/shell/pages'
import type { Fact } from '../record/recordView'

// The records of what was done in a task: their lists, and the page of each. What the kinds of record differ in stands
// in these tables.

type Row = Record<string, any>

/** What a card says; `remark` and `mark` only where there are any. */
export interface CardTexts {
  title: string
  mark?: string
  lines: string[][]
  figures?: [value: unknown, label: string][]
  remark?: string
}

/** The records of one kind in a task. */
export interface RecordList {
  title: string
  action:
    | 'get_task_material_picking_list'
    | 'get_task_material_used_list'
    | 'get_task_inbound_list'
    | 'get_task_byproduct_inbound_list'
    | 'get_task_acceptance_list'
    | 'get_process_execution_list'
    | 'get_outsourcing_acceptance_list'
    | 'get_outsourcing_inbound_list'
  rows: 'PickingList' | 'UsedList' | 'InboundList' | 'AcceptanceList' | 'ExecutionList'
  /** What the request says besides the task. */
  fields?: Record<string, string | number>
  flags?: Flag[]
  card: (row: Row) => CardTexts
  open?: (row: Row) => unknown
  /** Deletes a record in its list. */
  remove?: {
    action: 'task_inbound_delete' | 'task_byproduct_inbound_delete' | 'outsourcing_acceptance_delete'
    id: 'inbound_id' | 'acceptance_id'
    flags: Flag[]
  }
}

/** The page of a record: what moved, when and where, line by line. */
export interface RecordDetail {
  title: string
  action:
    | 'get_task_material_picking_detail'
    | 'get_task_material_used_detail'
    | 'get_outsourcing_inbound_detail'
    | 'get_rapid_task_outbound_detail'
    | 'get_rapid_task_inbound_detail'
  /** The name under which the page and its requests know it. */
  id: 'picking_id' | 'used_id' | 'inbound_id' | 'outbound_id'
  /** How many lines it asks for, where services send them page by page. */
  size?: number
  facts: (reply: Row) => Fact[]
  lines: (reply: Row) => Row[]
  /** What a line says of what moved. */
  moved: (line: Row) => string[]
  remove:
    | 'task_material_picking_delete'
    | 'task_material_used_delete'
    | 'outsourcing_inbound_delete'
    | 'rapid_task_outbound_delete'
    | 'rapid_task_inbound_delete'
  flags: Flag[]
}

const wordOf = (op_type: unknown) => (Number(op_type) === 1 ? '领' : '退')

/** Material that was issued to a task (`op_type` 1), or came back (2). */
export function pickings(task_type: number, op_type: number): RecordList {
  const word = wordOf(op_type)
  return {
    title: `${word}料记录`,
    action: 'get_task_material_picking_list',
    rows: 'PickingList',
    fields: { task_type, op_type },
    flags: ['sync_task_material_receive_record'],
    card: (row) => ({
      title: `${word}料时间：${row.add_time}`,
      mark: '查看',
      lines: [
        [`${op_type === 1 ? '出' : '入'}货仓库 : ${row.warehouse_name}`, `${word}料人: ${row.employee_name}`],
      ],
      remark: row.remark,
    }),
    open: ({ id: picking_id }) =>
      openPage('mrpTaskMaterialReceiveRecordDetail', { picking_id, task_type, op_type }),
  }
}
export function picking(task_type: number, op_type: number): RecordDetail {
  const word = wordOf(op_type)
  return {
    title: `${word}料明细`,
    action: 'get_task_material_picking_detail',
    id: 'picking_id',
    facts: ({ PickingInfo: of }) => [
      [`${word}料仓库`, of.warehouse_name],
      [`${word}料人`, of.employee_name],
      [`${word}料时间`, of.add_time],
    ],
    lines: ({ DetailList }) => DetailList,
    moved: (line) => [`本次${word}料 : ${formatQuantity(line.quantity)}`],
    remove: 'task_material_picking_delete',
    flags: [
      'sync_task_material_manage',
      'sync_task_material_receive_record',
      task_type === 1 ? 'sync_task_detail' : 'sync_out_task_detail',
    ],
  }
}

/** Material that was used in a task, or spoilt. */
export const uses: RecordList = {
  title: '用料记录',
  action: 'get_task_material_used_list',
  rows: 'UsedList',
  flags: ['sync_task_material_use_record'],
  card: (row) => ({
    title: `登记时间：${row.add_time}`,
    mark: '明细',
    lines: [[`登记人：${row.user_name}`]],
  }),
  open: ({ id: used_id }) => openPage('mrpTaskMaterialUseRecordDetail', { used_id }),
}
export const use: RecordDetail = {
  title: '用料明细',
  action: 'get_task_material_used_detail',
  id: 'used_id',
  facts: ({ UsedInfo: of }) => [
    ['登记人', of.user_name],
    ['领料时间', of.add_time],
  ],
  lines: ({ DetailList }) => DetailList,
  moved: (line) => [
    `本次领料 : ${formatQuantity(line.used_quantity)}`,
    `本次废料 : ${formatQuantity(line.waste_quantity)}`,
  ],
  remove: 'task_material_used_delete',
  flags: ['sync_task_material_manage', 'sync_task_detail', 'sync_task_material_use_record'],
}

/** Products of a task that went into stock (`op_type` 1), or back out of it (2). */
export function stored(op_type: number): RecordList {
  const word = op_type === 1 ? '入库' : '退库'
  return {
    title: op_type === 1 ? '入库记录' : '成品退库记录',
    action: 'get_task_inbound_list',
    rows: 'InboundList',
    fields: { op_type },
    flags: ['sync_task_storage_manage'],
    card: (row) => ({
      title: `${word}时间: ${row.add_time}`,
      mark: `成品${word}`,
      lines: [
        [`${word}仓库 : ${row.warehouse_name}`, `${word}人员：${row.employee_name}`],
        [`${word}数量 : ${formatQuantity(row.quantity)}`, `${word}单价：${formatPrice(row.unit_price)}`],
      ],
      remark: row.remark,
    }),
    remove: { action: 'task_inbound_delete', id: 'inbound_id', flags: ['sync_task_detail'] },
  }
}

/** What came out of a task beside its product. */
export const byproducts: RecordList = {
  title: '副产品入库记录',
  action: 'get_task_byproduct_inbound_list',
  rows: 'InboundList',
  card: (row) => ({
    title: `产品: ${row.product_name}`,
    lines: [
      [`入库仓库 : ${row.warehouse_name}`, `入库时间：${row.add_time}`],
      [`入库数量 : ${formatQuantity(row.quantity)}`, `入库单价：${formatPrice(row.unit_price)}`],
    ],
    remark: row.remark,
  }),
  remove: { action: 'task_byproduct_inbound_delete', id: 'inbound_id', flags: ['sync_task_detail'] },
}

/** How good the product and the procedures of a task were found. */
export const checks: RecordList = {
  title: '验收记录',
  action: 'get_task_acceptance_list',
  rows: 'AcceptanceList',
  flags: ['sync_task_check_manage'],
  card: (row) => ({
    title: `验收日期：${row.acceptance_date}`,
    lines: [
      [`验收人 : ${row.employee_name}`, `验收类型 : ${checkedName(row)}`],
      ...(row.process_name ? [[`验收工序 : ${row.process_name}`]] : []),
      [`备注 : ${row.remark || '暂无备注'}`],
    ],
    figures: [
      [row.qualified_quantity, '合格数'],
      [row.unqualified_quantity, '不合格数'],
      [row.waste_quantity, '报废数'],
    ],
  }),
  open: ({ id: acceptance_id }) => openPage('mrpTaskCheckDetail', { acceptance_id }),
}
export const checkedName = ({ acceptance_type }: Row) => (Number(acceptance_type) === 2 ? '工序' : '成品')

/** The work that was reported on a procedure of a task. */
export const executions = (task_id: string, task_process_id: string): RecordList => ({
  title: '执行明细',
  action: 'get_process_execution_list',
  rows: 'ExecutionList',
  fields: { task_process_id },
  flags: ['sync_mrp_task_procedure_record'],
  card: (row) => ({
    title: `汇报时间：${row.add_time}`,
    lines: [
      [`检查人员 : ${row.employee_name}`],
      [`开始时间 : ${row.start_time}`],
      [`结束时间 : ${row.end_time}`],
    ],
    figures: [
      [row.qualified_quantity, '合格数'],
      [row.waste_quantity, '报废数'],
      ...(Number(row.work_hour) ? [[row.work_hour, '时长'] as [unknown, string]] : []),
    ],
  }),
  open: ({ id: execution_id }) =>
    openPage('mrpTaskProcedureRecordDetail', { task_id, task_process_id, execution_id }),
})

const outFlags: Flag[] = ['sync_out_task_storage_manage', 'sync_out_task_detail']

/** What was accepted of what a supplier has made. */
export const outChecks: RecordList = {
  title: '验收记录',
  action: 'get_outsourcing_acceptance_list',
  rows: 'AcceptanceList',
  card: (row) => ({
    title: `产品名称: ${row.product_name}`,
    lines: [
      [
        `本次合格数 : ${formatQuantity(row.qualified_quantity)}`,
        `本次不合格数：${formatQuantity(row.unqualified_quantity)}`,
      ],
      [`验收时间 : ${row.add_time}`],
    ],
    remark: row.remark,
  }),
  remove: { action: 'outsourcing_acceptance_delete', id: 'acceptance_id', flags: outFlags },
}

/** What a supplier has made and went into stock, or back out of it. */
export function outStored(op_type: number): RecordList {
  const word = op_type === 1 ? '入库' : '退库'
  return {
    title: `${word}记录`,
    action: 'get_outsourcing_inbound_list',
    rows: 'InboundList',
    fields: { op_type },
    flags: ['sync_out_task_put_storage_record'],
    card: (row) => ({
      title: `${word}时间: ${row.add_time}`,
      mark: '明细',
      lines: [[`${word}仓库 : ${row.warehouse_name}`]],
      remark: row.remark,
    }),
    open: ({ id: inbound_id }) => openPage('mrpOutTaskPutStorageRecordDetail', { inbound_id, op_type }),
  }
}
export function outStoredOne(op_type: number): RecordDetail {
  const word = op_type === 1 ? '入库' : '退库'
  return {
    title: `${word}记录详情`,
    action: 'get_outsourcing_inbound_detail',
    id: 'inbound_id',
    facts: ({ InboundInfo: of }) => [
      [`${word}仓库`, of.warehouse_name],
      [`${word}时间`, of.add_time],
      ['备注', of.remark || '暂无备注'],
    ],
    lines: ({ DetailList }) => DetailList,
    moved: (line) => [
      `${word}价格 : ${formatPrice(line.unit_price)}`,
      `${word}数量 : ${formatQuantity(line.quantity)}`,
    ],
    remove: 'outsourcing_inbound_delete',
    flags: ['sync_out_task_put_storage_record', ...outFlags],
  }
}

/** The goods that one movement of a quick task took out of stock, or put into it. */
const quickOne = (way: 'outbound' | 'inbound', word: '出库' | '入库', price: string): RecordDetail => ({
  title: `${word}详情`,
  action: `get_rapid_task_${way}_detail`,
  id: `${way}_id`,
  size: 100,
  facts: (of) => [
    [`${word}仓库`, of.warehouse_name],
    [`${word}时间`, of.add_time],
    ['备注', of.remark || '暂无备注'],
  ],
  lines: (of) => of[way === 'outbound' ? 'OutboundList' : 'InboundList'],
  moved: (line) => [
    `${price} : ${formatPrice(line.purchase_price)}`,
    `本次${word}数 : ${formatQuantity(line.quantity)}`,
  ],
  remove: `rapid_task_${way}_delete`,
  flags: ['sync_fast_task_manage', 'sync_fast_task_detail_info', 'sync_fast_task_material_record'],
})
export const quickOutOne = quickOne('outbound', '出库', '采购价')
export const quickInOne = quickOne('inbound', '入库', '生产价')
