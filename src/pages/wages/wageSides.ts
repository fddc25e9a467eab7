import { numFilterEight } from '@/common/numbers'

// Sheets pay reported work by the piece or by the hour. They are alike but for what they call things.

export const wageSides = {
  piece: {
    charging_type: 1,
    title: '计件工资',
    get: 'get_piecework_info',
    info: 'PieceworkInfo',
    list: 'get_piecework_list',
    rows: 'PieceworkList',
    save: 'piecework_save',
    remove: 'piecework_delete',
    id: 'piecework_id',
    no: 'piecework_no',
    date: 'piecework_date',
    dated: '计件日期',
    undated: '日期不能为空',
    numbered: '计件单号',
    /** What a line pays, and what of it a list and a sheet add up. */
    paid: { field: 'piece_quantity', label: '计件数量' },
    listed: { field: 'quantity', label: '合计件数' },
    total: { field: 'total_quantity', label: '计件总数量' },
    worth: '计件总金额',
    add: '请选择未计件的工序执行记录',
    picks: '选择未记件的工序执行记录',
    pages: { detail: 'mrpTaskWageDetail', editor: 'mrpAddTaskWage', work: 'mrpTaskProcedureWage' },
  },
  time: {
    charging_type: 2,
    title: '计时工资',
    get: 'get_timework_info',
    info: 'TimeworkInfo',
    list: 'get_timework_list',
    rows: 'TimeworkList',
    save: 'timework_save',
    remove: 'timework_delete',
    id: 'timework_id',
    no: 'timework_no',
    date: 'timework_date',
    dated: '计时日期',
    undated: '计时日期不能为空',
    numbered: '计时编号',
    paid: { field: 'work_hour', label: '工作时长' },
    listed: { field: 'work_hour', label: '合计时长' },
    total: { field: 'total_work_hour', label: '总工作时长' },
    worth: '计时总金额',
    add: '请选择未计时的工序执行记录',
    picks: '选择未记时的工序执行记录',
    pages: {
      detail: 'mrpTaskTimeWageDetail',
      editor: 'mrpAddTaskTimeWage',
      work: 'mrpTaskProcedureTimeWage',
    },
  },
} as const
export type WageSide = (typeof wageSides)[keyof typeof wageSides]

/** What somebody gets for one piece of reported work, whose `id` this is. */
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

export const amountOf = ({ paid }: WageSide, line: Omit<WageLine, 'amount'>) =>
  numFilterEight(Number(line[paid.field]) * Number(line.unit_price))

/** The line that pays a report in full. */
export function wageLine(side: WageSide, work: Record<string, any>): WageLine {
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
  return { ...line, amount: amountOf(side, line) }
}

/** What is saved of a line. */
export function sentLine(side: WageSide, line: WageLine) {
  const { id, employee_id, employee_name, produce_quantity, total_work_hour, unit_price, remark } = line
  const { field } = side.paid
  return {
    id,
    employee_id,
    employee_name,
    produce_quantity,
    ...(side.charging_type === 2 && { total_work_hour }),
    [field]: line[field],
    unit_price,
    amount: amountOf(side, line),
    remark,
  }
}
