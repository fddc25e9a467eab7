import { chargingTypes, wageLineStatuses, workStatuses } from '../../../src/shared/wages'
import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import {
  type Kind,
  type RequestFields,
  allowedActions,
  parseList,
  fieldNamed,
  refuse,
  formatAmount,
} from '../../core'
import {
  type WageSheet,
  findWageSheetNumber,
  piecework,
  pieceworkSheet,
  timework,
  timeworkSheet,
} from '../../records/production/wages'
import { work } from '../../records/production/workReports'
import { sumBy } from './taskBasics'

// Wage sheets pay reported work. Each piece of work is paid once.

/**
 * What differs between sheets for piecework and for hourly work: kinds of record, and names of fields in requests and
 * replies.
 */
const sheetConfigs = {
  piece: {
    sheetKind: pieceworkSheet,
    lineKind: piecework,
    quantityField: 'piece_quantity',
    charging_type: chargingTypes.piece,
    numberPrefix: 'JJ',
    idField: 'piecework_id',
    numberField: 'piecework_no',
    dateField: 'piecework_date',
    module: 'production_piecework',
  },
  time: {
    sheetKind: timeworkSheet,
    lineKind: timework,
    quantityField: 'work_hour',
    charging_type: chargingTypes.time,
    numberPrefix: 'JS',
    idField: 'timework_id',
    numberField: 'timework_no',
    dateField: 'timework_date',
    module: 'production_timework',
  },
} as const
type SheetConfig = (typeof sheetConfigs)[keyof typeof sheetConfigs]

interface Line {
  id: number
  employee_name: string
  wage: number
  status: number
  work_id: number
  piece_quantity?: number
  work_hour?: number
}
const getSheetLines = (book: Context['book'], { lineKind }: SheetConfig, sheet: Pick<WageSheet, 'id'>) =>
  book.getOwned(sheet, lineKind as Kind) as unknown as Line[]
/** Returns the lines that the user can see. The wages of other employees stay hidden. */
const visibleLines = (book: Context['book'], { lineKind }: SheetConfig, lines: Line[]) =>
  lines.filter(({ id }) => book.find(lineKind as Kind, id, { includeDeleted: true }))

const joinEmployeeNames = (lines: Pick<Line, 'employee_name'>[]) =>
  [...new Set(lines.map(({ employee_name }) => employee_name))].join('、')

const sumLines = (lines: Line[]) => ({
  quantity: sumBy(lines, ({ piece_quantity = 0 }) => piece_quantity),
  work_hour: sumBy(lines, ({ work_hour = 0 }) => work_hour),
  amount: formatAmount(lines.reduce((sum, { wage }) => sum + wage, 0)),
})

/** Creates a line of a sheet from a piece of reported work. Only quantity, price and remark come from the request. */
function toSheetLine(
  { quantityField, charging_type }: SheetConfig,
  book: Context['book'],
  lineFields: RequestFields,
) {
  const reportedWork = book.get(work, lineFields.id)
  if (reportedWork.charging_type !== charging_type) refuse('工序执行记录的计费方式不一致')
  const { employee_id, employee_name, process_name, product_name } = reportedWork
  const paidQuantity = Number(lineFields[quantityField]) || 0 // pieces or hours
  const unit_price = Number(lineFields.unit_price) || 0
  if (paidQuantity < 0 || unit_price < 0) refuse(`[${employee_name}]数量和工价不能小于0`)
  return {
    work_id: reportedWork.id,
    employee_id,
    employee_name,
    task_no: reportedWork.task_name, // the tasks of the own workshop are named by their numbers
    process_name,
    product_name,
    produce_quantity: reportedWork.qualified_quantity,
    total_work_hour: reportedWork.work_hour,
    [quantityField]: paidQuantity,
    unit_price,
    amount: paidQuantity * unit_price,
    remark: lineFields.remark ?? '',
  }
}

/**
 * Refuses work that is already on a sheet, or twice on this one. The message names the line, since the other sheet may be
 * hidden from the user.
 */
function requireUnpaidWork(book: Context['book'], lines: Pick<Line, 'work_id' | 'employee_name'>[]): void {
  lines.forEach(({ work_id, employee_name }, index) => {
    const sheet_no = findWageSheetNumber(book, work_id)
    const isDuplicate = lines.findIndex((line) => line.work_id === work_id) < index
    if (sheet_no || isDuplicate)
      refuse(
        `第${index + 1}行[${employee_name}]的工序执行记录已在${isDuplicate ? '本单' : `工资单${sheet_no}`}上,请删除该行`,
      )
  })
}

/** Saves a new wage sheet. */
function saveSheet(config: SheetConfig, fields: RequestFields, { book }: Context) {
  const formRows = parseList(fields.employee_data ?? '', 'employee_data')
  if (!formRows.length) refuse('员工不能为空')
  const lines = formRows.map((row) => toSheetLine(config, book, row))
  requireUnpaidWork(book, lines)
  const sheet = book.save(config.sheetKind, {
    ...fields,
    date: fields[config.dateField] ?? '',
    sheet_no: book.nextNumber(config.numberPrefix),
    employees: joinEmployeeNames(lines),
  })
  const { date, project_id } = sheet
  book.replaceOwned(
    sheet,
    config.lineKind as Kind,
    lines.map((line) => ({ ...line, date, project_id })),
  )
  return { id: sheet.id }
}

function deleteSheet(config: SheetConfig, fields: RequestFields, { book }: Context) {
  const sheet = book.get(config.sheetKind, fields[config.idField])
  const lines = getSheetLines(book, config, sheet)
  if (visibleLines(book, config, lines).length < lines.length) refuse('该工资单含有您无权查看的员工,不能删除')
  if (lines.some(({ status }) => status === wageLineStatuses.onPayroll))
    refuse('该工资单已关联工资表,不能删除')
  book.remove(config.sheetKind, sheet.id)
}

function listSheets(config: SheetConfig, { keyword, ...page }: RequestFields, { book }: Context) {
  // A user who can see no line of a sheet doesn't see the sheet either.
  const hasVisibleLine = book.isRestricted ? { [config.lineKind.name]: true } : undefined
  const { rows, count } = book.list(config.sheetKind, { hasOwned: hasVisibleLine, keyword, page })
  return {
    rows: rows.map((sheet) => {
      const lines = visibleLines(book, config, getSheetLines(book, config, sheet))
      return {
        id: sheet.id,
        ...fieldNamed(config.numberField, sheet.sheet_no),
        ...fieldNamed(config.dateField, sheet.date),
        employees: joinEmployeeNames(lines),
        remark: sheet.remark,
        ...sumLines(lines),
      }
    }),
    count,
  }
}

function toSheetReply(config: SheetConfig, sheet: WageSheet, { book, hasRight }: Context) {
  const allLines = getSheetLines(book, config, sheet)
  const lines = visibleLines(book, config, allLines)
  if (allLines.length && !lines.length) refuse('数据不存在或已被删除')
  const sums = sumLines(lines)
  const can = allowedActions(book, config.sheetKind, sheet, hasRight)
  const isOnPayroll = allLines.some(({ status }) => status === wageLineStatuses.onPayroll)
  const hasHiddenLines = lines.length < allLines.length
  return {
    ...sheet,
    employees: joinEmployeeNames(lines),
    ...fieldNamed(config.numberField, sheet.sheet_no),
    ...fieldNamed(config.dateField, sheet.date),
    total_quantity: sums.quantity,
    total_work_hour: sums.work_hour,
    total_amount: sums.amount,
    detail_list: lines.map(({ wage: amount, ...line }) => ({
      ...line,
      amount,
      // The amount depends on the paid hours, not on the reported ones.
      total_work_hour: line.work_hour,
      related_payroll: line.status === wageLineStatuses.onPayroll ? '已关联' : '未关联',
    })),
    action_list: { ...can, delete: isOnPayroll || hasHiddenLines ? '0' : can.delete },
  }
}

const configFor = ({ charging_type }: RequestFields) =>
  charging_type === String(chargingTypes.time) ? sheetConfigs.time : sheetConfigs.piece

export const ProductionService = {
  piecework_save: actionWithRight('production_piecework.add', (fields, context) =>
    saveSheet(sheetConfigs.piece, fields, context),
  ),
  timework_save: actionWithRight('production_timework.add', (fields, context) =>
    saveSheet(sheetConfigs.time, fields, context),
  ),
  piecework_delete: actionWithRight('production_piecework.delete', (fields, context) =>
    deleteSheet(sheetConfigs.piece, fields, context),
  ),
  timework_delete: actionWithRight('production_timework.delete', (fields, context) =>
    deleteSheet(sheetConfigs.time, fields, context),
  ),
  get_piecework_list: actionWithRight('production_piecework.show', (fields, context) => {
    const { rows: PieceworkList, count: RecordCount } = listSheets(sheetConfigs.piece, fields, context)
    return { PieceworkList, RecordCount }
  }),
  get_timework_list: actionWithRight('production_timework.show', (fields, context) => {
    const { rows: TimeworkList, count: RecordCount } = listSheets(sheetConfigs.time, fields, context)
    return { TimeworkList, RecordCount }
  }),
  get_piecework_info: viewAction(pieceworkSheet, 'piecework_id', (sheet, context) => ({
    PieceworkInfo: toSheetReply(sheetConfigs.piece, sheet, context),
  })),
  get_timework_info: viewAction(timeworkSheet, 'timework_id', (sheet, context) => ({
    TimeworkInfo: toSheetReply(sheetConfigs.time, sheet, context),
  })),

  /** Reported work, one row for each employee. `status`: a code from `workStatuses`, or 0 for all. */
  get_process_execution_employee: actionWithRight(
    (fields) => `${configFor(fields).module}.show`,
    (fields, { book }) => {
      const { status, employee_id, keyword } = fields
      const where = {
        charging_type: configFor(fields).charging_type,
        unpaid: { [workStatuses.unpaid]: 1, [workStatuses.onWageSheet]: 0 }[Number(status)],
        employee_id: Number(employee_id) || undefined,
      }
      const { rows, count } = book.list(work, { where, keyword, page: fields })
      return {
        EmployeeList: rows.map((row) => ({
          ...row,
          task_no: row.task_name,
          related_payroll: findWageSheetNumber(book, row.id) || '未关联',
        })),
        RecordCount: count,
      }
    },
  ),
} satisfies Actions
