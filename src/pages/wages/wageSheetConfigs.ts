import { chargingTypes } from '@/shared/wages'
import { roundTo8Digits } from '@/common/numbers'

// Wage sheets pay reported work, by the piece or by the hour. Each type has a configuration for its pages.

export const wageSheetConfigs = {
  piece: {
    charging_type: chargingTypes.piece,
    title: '计件工资',
    detailAction: 'get_piecework_info',
    infoField: 'PieceworkInfo',
    listAction: 'get_piecework_list',
    listField: 'PieceworkList',
    saveAction: 'piecework_save',
    deleteAction: 'piecework_delete',
    idField: 'piecework_id',
    numberField: 'piecework_no',
    dateField: 'piecework_date',
    dateLabel: '计件日期',
    dateError: '日期不能为空',
    numberLabel: '计件单号',
    /** The paid quantity: in a line, its total in the list of sheets, and its total on the sheet. */
    lineQuantity: { field: 'piece_quantity', label: '计件数量' },
    listTotal: { field: 'quantity', label: '合计件数' },
    sheetTotal: { field: 'total_quantity', label: '计件总数量' },
    amountLabel: '计件总金额',
    addLabel: '请选择未计件的工序执行记录',
    pickerTitle: '选择未记件的工序执行记录',
    pages: { detail: 'mrpTaskWageDetail', form: 'mrpAddTaskWage', work: 'mrpTaskProcedureWage' },
  },
  time: {
    charging_type: chargingTypes.time,
    title: '计时工资',
    detailAction: 'get_timework_info',
    infoField: 'TimeworkInfo',
    listAction: 'get_timework_list',
    listField: 'TimeworkList',
    saveAction: 'timework_save',
    deleteAction: 'timework_delete',
    idField: 'timework_id',
    numberField: 'timework_no',
    dateField: 'timework_date',
    dateLabel: '计时日期',
    dateError: '计时日期不能为空',
    numberLabel: '计时编号',
    lineQuantity: { field: 'work_hour', label: '工作时长' },
    listTotal: { field: 'work_hour', label: '合计时长' },
    sheetTotal: { field: 'total_work_hour', label: '总工作时长' },
    amountLabel: '计时总金额',
    addLabel: '请选择未计时的工序执行记录',
    pickerTitle: '选择未记时的工序执行记录',
    pages: {
      detail: 'mrpTaskTimeWageDetail',
      form: 'mrpAddTaskTimeWage',
      work: 'mrpTaskProcedureTimeWage',
    },
  },
} as const
export type WageSheetConfig = (typeof wageSheetConfigs)[keyof typeof wageSheetConfigs]

/** A line of a wage sheet. `id` is that of the reported work. */
export interface WageLine {
  id: number | string
  employee_id: number | string
  employee_name: string
  task_no: string
  process_name: string
  produce_quantity: number | string
  piece_quantity: number | string
  work_hour: number | string
  total_work_hour: number | string
  unit_price: number | string
  amount: number
  remark: string
}

/** Returns the amount of a line, in yuan: its paid quantity or hours, multiplied by the price. */
export const lineAmount = ({ lineQuantity }: WageSheetConfig, line: Omit<WageLine, 'amount'>) =>
  roundTo8Digits(Number(line[lineQuantity.field]) * Number(line.unit_price))

/**
 * Converts a work report to a line of a wage sheet. The amount is the reported wage, multiplied by the qualified pieces or
 * by the hours, depending on `config`. Rejected pieces aren't paid.
 */
export function toWageLine(config: WageSheetConfig, work: Record<string, any>): WageLine {
  const { id, employee_id, employee_name, task_no, process_name, qualified_quantity, work_hour, wage } = work
  const line = {
    id,
    employee_id,
    employee_name,
    task_no,
    process_name,
    produce_quantity: qualified_quantity,
    piece_quantity: qualified_quantity,
    work_hour,
    total_work_hour: work_hour,
    unit_price: wage,
    remark: '',
  }
  return { ...line, amount: lineAmount(config, line) }
}

/** Returns the request fields of a line in a wage sheet. The amount is calculated again from quantity and price. */
export function wageLineRequestFields(config: WageSheetConfig, line: WageLine) {
  const { id, employee_id, employee_name, produce_quantity, total_work_hour, unit_price, remark } = line
  const { field: quantityField } = config.lineQuantity
  return {
    id,
    employee_id,
    employee_name,
    produce_quantity,
    ...(config.charging_type === chargingTypes.time && { total_work_hour }),
    [quantityField]: line[quantityField],
    unit_price,
    amount: lineAmount(config, line),
    remark,
  }
}
