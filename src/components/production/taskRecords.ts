import { formatPrice, formatQuantity } from '@/common/numbers'
import type { Flag } from '@/shared/flagNames'
import { moveDirections, inspectionTypes, workshopTypes } from '@/shared/production'
import { openPage } from '@/shell/pages'
import type { DetailRow } from '../record/recordView'

// Configurations of `<RecordList>` and `<RecordDetail>`, the pages with the records of a task: stock movements, used
// material, inspections and work reports.

type Row = Record<string, any>

/** Texts of a `<RecordCard>`. Missing ones don't show; an empty `remark` shows a placeholder. */
export interface CardTexts {
  title: string
  badge?: string
  lines: string[][]
  figures?: [value: unknown, label: string][]
  remark?: string
}

/** Configuration of a `<RecordList>`. */
export interface RecordListConfig {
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
  /** Request fields other than the id of the task. */
  fields?: Record<string, string | number>
  flags?: Flag[]
  toCard: (row: Row) => CardTexts
  open?: (row: Row) => unknown
  /** Set if records can be deleted in the list. */
  remove?: {
    action: 'task_inbound_delete' | 'task_byproduct_inbound_delete' | 'outsourcing_acceptance_delete'
    id: 'inbound_id' | 'acceptance_id'
    flags: Flag[]
  }
}

/** Configuration of a `<RecordDetail>`. */
export interface RecordDetailConfig {
  title: string
  action:
    | 'get_task_material_picking_detail'
    | 'get_task_material_used_detail'
    | 'get_outsourcing_inbound_detail'
    | 'get_rapid_task_outbound_detail'
    | 'get_rapid_task_inbound_detail'
  /** Name of the id in the page's query and in requests. */
  idField: 'picking_id' | 'used_id' | 'inbound_id' | 'outbound_id'
  /** Number of lines to request, for actions that return them in pages. */
  pageSize?: number
  infoRows: (reply: Row) => DetailRow[]
  lines: (reply: Row) => Row[]
  /** Returns the texts of a line below its product. */
  lineTexts: (line: Row) => string[]
  remove:
    | 'task_material_picking_delete'
    | 'task_material_used_delete'
    | 'outsourcing_inbound_delete'
    | 'rapid_task_outbound_delete'
    | 'rapid_task_inbound_delete'
  flags: Flag[]
}

const directionName = (op_type: unknown) => (Number(op_type) === moveDirections.forward ? '领' : '退')

/**
 * Returns the configuration of the page that lists the movements of a task's material.
 * - `task_type`: a code from `workshopTypes`.
 * - `op_type`: `forward` for material issued to the task, `back` for material returned to the warehouse.
 */
export function materialMoveList(task_type: number, op_type: number): RecordListConfig {
  const verb = directionName(op_type)
  return {
    title: `${verb}料记录`,
    action: 'get_task_material_picking_list',
    rows: 'PickingList',
    fields: { task_type, op_type },
    flags: ['sync_task_material_receive_record'],
    toCard: (row) => ({
      title: `${verb}料时间：${row.add_time}`,
      badge: '查看',
      lines: [
        [
          `${op_type === moveDirections.forward ? '出' : '入'}货仓库 : ${row.warehouse_name}`,
          `${verb}料人: ${row.employee_name}`,
        ],
      ],
      remark: row.remark,
    }),
    open: ({ id: picking_id }) =>
      openPage('mrpTaskMaterialReceiveRecordDetail', { picking_id, task_type, op_type }),
  }
}
/**
 * Returns the configuration of the detail page for one movement of a task's material.
 * - `task_type`: a code from `workshopTypes`.
 * - `op_type`: `forward` for material issued to the task, `back` for material returned to the warehouse.
 */
export function materialMoveDetail(task_type: number, op_type: number): RecordDetailConfig {
  const verb = directionName(op_type)
  return {
    title: `${verb}料明细`,
    action: 'get_task_material_picking_detail',
    idField: 'picking_id',
    infoRows: ({ PickingInfo: info }) => [
      [`${verb}料仓库`, info.warehouse_name],
      [`${verb}料人`, info.employee_name],
      [`${verb}料时间`, info.add_time],
    ],
    lines: ({ DetailList }) => DetailList,
    lineTexts: (line) => [`本次${verb}料 : ${formatQuantity(line.quantity)}`],
    remove: 'task_material_picking_delete',
    flags: [
      'sync_task_material_manage',
      'sync_task_material_receive_record',
      task_type === workshopTypes.own ? 'sync_task_detail' : 'sync_out_task_detail',
    ],
  }
}

/** Reports of used and scrapped material. */
export const materialUseList: RecordListConfig = {
  title: '用料记录',
  action: 'get_task_material_used_list',
  rows: 'UsedList',
  flags: ['sync_task_material_use_record'],
  toCard: (row) => ({
    title: `登记时间：${row.add_time}`,
    badge: '明细',
    lines: [[`登记人：${row.user_name}`]],
  }),
  open: ({ id: used_id }) => openPage('mrpTaskMaterialUseRecordDetail', { used_id }),
}
export const materialUseDetail: RecordDetailConfig = {
  title: '用料明细',
  action: 'get_task_material_used_detail',
  idField: 'used_id',
  infoRows: ({ UsedInfo: info }) => [
    ['登记人', info.user_name],
    ['领料时间', info.add_time],
  ],
  lines: ({ DetailList }) => DetailList,
  lineTexts: (line) => [
    `本次领料 : ${formatQuantity(line.used_quantity)}`,
    `本次废料 : ${formatQuantity(line.waste_quantity)}`,
  ],
  remove: 'task_material_used_delete',
  flags: ['sync_task_material_manage', 'sync_task_detail', 'sync_task_material_use_record'],
}

/**
 * Returns the configuration of the page that lists the stock movements of a task's products.
 * - `op_type`: `forward` for products put into stock, `back` for products taken out again.
 */
export function productMoveList(op_type: number): RecordListConfig {
  const isReceipt = op_type === moveDirections.forward
  const verb = isReceipt ? '入库' : '退库'
  return {
    title: isReceipt ? '入库记录' : '成品退库记录',
    action: 'get_task_inbound_list',
    rows: 'InboundList',
    fields: { op_type },
    flags: ['sync_task_storage_manage'],
    toCard: (row) => ({
      title: `${verb}时间: ${row.add_time}`,
      badge: `成品${verb}`,
      lines: [
        [`${verb}仓库 : ${row.warehouse_name}`, `${verb}人员：${row.employee_name}`],
        [`${verb}数量 : ${formatQuantity(row.quantity)}`, `${verb}单价：${formatPrice(row.unit_price)}`],
      ],
      remark: row.remark,
    }),
    remove: { action: 'task_inbound_delete', id: 'inbound_id', flags: ['sync_task_detail'] },
  }
}

/** By-products that a task has stocked in. */
export const byproductList: RecordListConfig = {
  title: '副产品入库记录',
  action: 'get_task_byproduct_inbound_list',
  rows: 'InboundList',
  toCard: (row) => ({
    title: `产品: ${row.product_name}`,
    lines: [
      [`入库仓库 : ${row.warehouse_name}`, `入库时间：${row.add_time}`],
      [`入库数量 : ${formatQuantity(row.quantity)}`, `入库单价：${formatPrice(row.unit_price)}`],
    ],
    remark: row.remark,
  }),
  remove: { action: 'task_byproduct_inbound_delete', id: 'inbound_id', flags: ['sync_task_detail'] },
}

/** Inspections of a task's product and procedures. */
export const inspectionList: RecordListConfig = {
  title: '验收记录',
  action: 'get_task_acceptance_list',
  rows: 'AcceptanceList',
  flags: ['sync_task_check_manage'],
  toCard: (row) => ({
    title: `验收日期：${row.acceptance_date}`,
    lines: [
      [`验收人 : ${row.employee_name}`, `验收类型 : ${inspectionTypeName(row)}`],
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
export const inspectionTypeName = ({ acceptance_type }: Row) =>
  Number(acceptance_type) === inspectionTypes.procedure ? '工序' : '成品'

/** Returns the configuration of the page that lists the work reports for one procedure (`task_process_id`) of a task. */
export const workReportList = (task_id: string, task_process_id: string): RecordListConfig => ({
  title: '执行明细',
  action: 'get_process_execution_list',
  rows: 'ExecutionList',
  fields: { task_process_id },
  flags: ['sync_mrp_task_procedure_record'],
  toCard: (row) => ({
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

const outsourcingFlags: Flag[] = ['sync_out_task_storage_manage', 'sync_out_task_detail']

/** Inspections of products that a supplier has returned. */
export const outsourcedInspectionList: RecordListConfig = {
  title: '验收记录',
  action: 'get_outsourcing_acceptance_list',
  rows: 'AcceptanceList',
  toCard: (row) => ({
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
  remove: { action: 'outsourcing_acceptance_delete', id: 'acceptance_id', flags: outsourcingFlags },
}

/**
 * Returns the configuration of the page that lists the stock movements of products in outsourced tasks.
 * - `op_type`: `forward` for products from the supplier put into stock, `back` for products returned to the supplier.
 */
export function outsourcedMoveList(op_type: number): RecordListConfig {
  const verb = op_type === moveDirections.forward ? '入库' : '退库'
  return {
    title: `${verb}记录`,
    action: 'get_outsourcing_inbound_list',
    rows: 'InboundList',
    fields: { op_type },
    flags: ['sync_out_task_put_storage_record'],
    toCard: (row) => ({
      title: `${verb}时间: ${row.add_time}`,
      badge: '明细',
      lines: [[`${verb}仓库 : ${row.warehouse_name}`]],
      remark: row.remark,
    }),
    open: ({ id: inbound_id }) => openPage('mrpOutTaskPutStorageRecordDetail', { inbound_id, op_type }),
  }
}
/**
 * Returns the configuration of the detail page for one stock movement of products in an outsourced task.
 * - `op_type`: `forward` for products from the supplier put into stock, `back` for products returned to the supplier.
 */
export function outsourcedMoveDetail(op_type: number): RecordDetailConfig {
  const verb = op_type === moveDirections.forward ? '入库' : '退库'
  return {
    title: `${verb}记录详情`,
    action: 'get_outsourcing_inbound_detail',
    idField: 'inbound_id',
    infoRows: ({ InboundInfo: info }) => [
      [`${verb}仓库`, info.warehouse_name],
      [`${verb}时间`, info.add_time],
      ['备注', info.remark || '暂无备注'],
    ],
    lines: ({ DetailList }) => DetailList,
    lineTexts: (line) => [
      `${verb}价格 : ${formatPrice(line.unit_price)}`,
      `${verb}数量 : ${formatQuantity(line.quantity)}`,
    ],
    remove: 'outsourcing_inbound_delete',
    flags: ['sync_out_task_put_storage_record', ...outsourcingFlags],
  }
}

/** Returns the detail page of a stock movement of a quick task. */
const quickMoveDetail = (
  direction: 'outbound' | 'inbound',
  verb: '出库' | '入库',
  priceLabel: string,
): RecordDetailConfig => ({
  title: `${verb}详情`,
  action: `get_rapid_task_${direction}_detail`,
  idField: `${direction}_id`,
  pageSize: 100,
  infoRows: (info) => [
    [`${verb}仓库`, info.warehouse_name],
    [`${verb}时间`, info.add_time],
    ['备注', info.remark || '暂无备注'],
  ],
  lines: (info) => info[direction === 'outbound' ? 'OutboundList' : 'InboundList'],
  lineTexts: (line) => [
    `${priceLabel} : ${formatPrice(line.purchase_price)}`,
    `本次${verb}数 : ${formatQuantity(line.quantity)}`,
  ],
  remove: `rapid_task_${direction}_delete`,
  flags: ['sync_fast_task_manage', 'sync_fast_task_detail_info', 'sync_fast_task_material_record'],
})
export const quickMaterialMoveDetail = quickMoveDetail('outbound', '出库', '采购价')
export const quickProductMoveDetail = quickMoveDetail('inbound', '入库', '生产价')
