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
import { charging } from '../../records/making/boms'
import {
  type WageSheet,
  piecework,
  pieceworkSheet,
  timework,
  timeworkSheet,
} from '../../records/making/wages'
import { work } from '../../records/making/work'
import { sumOf } from './planning'

// Wage sheets pay reported work, each piece of it once.

/** What sheets for pieces and for hours call the same things. */
const sides = {
  piece: {
    sheet: pieceworkSheet,
    line: piecework,
    paid: 'piece_quantity',
    charging_type: charging.piece,
    letters: 'JJ',
    id: 'piecework_id',
    no: 'piecework_no',
    date: 'piecework_date',
    module: 'production_piecework',
  },
  time: {
    sheet: timeworkSheet,
    line: timework,
    paid: 'work_hour',
    charging_type: charging.time,
    letters: 'JS',
    id: 'timework_id',
    no: 'timework_no',
    date: 'timework_date',
    module: 'production_timework',
  },
} as const
type Side = (typeof sides)[keyof typeof sides]

interface Line {
  id: number
  employee_name: string
  wage: number
  status: number
  work_id: number
  piece_quantity?: number
  work_hour?: number
}
const linesOf = (book: Context['book'], { line }: Side, sheet: Pick<WageSheet, 'id'>) =>
  book.getOwned(sheet, line as Kind) as unknown as Line[]
/** Those that its reader may see: a sheet tells him nothing of what others earn. */
const seenIn = (book: Context['book'], { line }: Side, lines: Line[]) =>
  lines.filter(({ id }) => book.find(line as Kind, id, true))

const namesIn = (lines: Pick<Line, 'employee_name'>[]) =>
  [...new Set(lines.map(({ employee_name }) => employee_name))].join('、')

const totals = (lines: Line[]) => ({
  quantity: sumOf(lines, ({ piece_quantity = 0 }) => piece_quantity),
  work_hour: sumOf(lines, ({ work_hour = 0 }) => work_hour),
  amount: formatAmount(lines.reduce((sum, { wage }) => sum + wage, 0)),
})

/** A line pays what somebody has reported: whose work that is, and on what, the report tells. */
function payable({ paid, charging_type }: Side, book: Context['book'], given: RequestFields) {
  const done = book.get(work, given.id)
  if (done.charging_type !== charging_type) refuse('工序执行记录的计费方式不一致')
  const { employee_id, employee_name, task_name: task_no, process_name, product_name } = done
  const [count, price] = [Number(given[paid]) || 0, Number(given.unit_price) || 0]
  if (count < 0 || price < 0) refuse(`[${employee_name}]数量和工价不能小于0`)
  return {
    work_id: done.id,
    employee_id,
    employee_name,
    task_no,
    process_name,
    product_name,
    produce_quantity: done.qualified_quantity,
    total_work_hour: done.work_hour,
    [paid]: count,
    unit_price: price,
    amount: count * price,
    remark: given.remark ?? '',
  }
}

/** Work that is on a sheet already, a colleague's maybe, is for nobody to pay again: that line goes, and not that sheet. */
function refusePaid(book: Context['book'], lines: Pick<Line, 'work_id' | 'employee_name'>[]): void {
  lines.forEach(({ work_id, employee_name }, index) => {
    const { sheet_no } = book.get(work, work_id)
    const again = lines.findIndex((each) => each.work_id === work_id) < index
    if (sheet_no || again)
      refuse(
        `第${index + 1}行[${employee_name}]的工序执行记录已在${again ? '本单' : `工资单${sheet_no}`}上,请删除该行`,
      )
  })
}

function save(side: Side, fields: RequestFields, { book }: Context) {
  const given = parseList(fields.employee_data ?? '', 'employee_data')
  if (!given.length) refuse('员工不能为空')
  const lines = given.map((each) => payable(side, book, each))
  refusePaid(book, lines)
  const saved = book.save(side.sheet, {
    ...fields,
    date: fields[side.date] ?? '',
    sheet_no: book.nextNumber(side.letters),
    employees: namesIn(lines),
  })
  const { date, project_id } = saved
  book.setOwned(
    saved,
    side.line as Kind,
    lines.map((line) => ({ ...line, date, project_id })),
  )
  mark(book, lines, 2, saved.sheet_no)
  return { id: saved.id }
}

/** Lists find work by whether a sheet pays it. */
const mark = (book: Context['book'], lines: Pick<Line, 'work_id'>[], status: 1 | 2, sheet_no: string) =>
  lines.forEach(({ work_id }) => book.patch(work, work_id, { status, sheet_no }))

function remove(side: Side, fields: RequestFields, { book }: Context) {
  const sheet = book.get(side.sheet, fields[side.id])
  const lines = linesOf(book, side, sheet)
  if (seenIn(book, side, lines).length < lines.length) refuse('该工资单含有您无权查看的员工,不能删除')
  if (lines.some(({ status }) => status === 1)) refuse('该工资单已关联工资表,不能删除')
  book.remove(side.sheet, sheet.id)
  mark(book, lines, 1, '')
}

function list(side: Side, { keyword, ...page }: RequestFields, { book }: Context) {
  // Whoever sees nobody on a sheet doesn't see the sheet.
  const owning = book.isRestricted ? { [side.line.name]: true } : undefined
  const { rows, count } = book.list(side.sheet, { hasOwned: owning, keyword, page })
  return {
    rows: rows.map((each) => {
      const lines = seenIn(book, side, linesOf(book, side, each))
      return {
        id: each.id,
        ...fieldNamed(side.no, each.sheet_no),
        ...fieldNamed(side.date, each.date),
        employees: namesIn(lines),
        remark: each.remark,
        ...totals(lines),
      }
    }),
    count,
  }
}

function detail(side: Side, sheet: WageSheet, { book, hasRight }: Context) {
  const all = linesOf(book, side, sheet)
  const lines = seenIn(book, side, all)
  if (all.length && !lines.length) refuse('数据不存在或已被删除')
  const sums = totals(lines)
  const can = allowedActions(book, side.sheet, sheet, hasRight)
  const onPayroll = all.some(({ status }) => status === 1)
  return {
    ...sheet,
    employees: namesIn(lines),
    ...fieldNamed(side.no, sheet.sheet_no),
    ...fieldNamed(side.date, sheet.date),
    total_quantity: sums.quantity,
    total_work_hour: sums.work_hour,
    total_amount: sums.amount,
    detail_list: lines.map(({ wage: amount, ...line }) => ({
      ...line,
      amount,
      // The hours that it pays: its amount follows from them, whatever was reported.
      total_work_hour: line.work_hour,
      related_payroll: line.status === 1 ? '已关联' : '未关联',
    })),
    action_list: { ...can, delete: onPayroll || lines.length < all.length ? '0' : can.delete },
  }
}

const sideOf = ({ charging_type }: RequestFields) => (charging_type === '2' ? sides.time : sides.piece)

export const ProductionService = {
  piecework_save: actionWithRight('production_piecework.add', (fields, context) =>
    save(sides.piece, fields, context),
  ),
  timework_save: actionWithRight('production_timework.add', (fields, context) =>
    save(sides.time, fields, context),
  ),
  piecework_delete: actionWithRight('production_piecework.delete', (fields, context) =>
    remove(sides.piece, fields, context),
  ),
  timework_delete: actionWithRight('production_timework.delete', (fields, context) =>
    remove(sides.time, fields, context),
  ),
  get_piecework_list: actionWithRight('production_piecework.show', (fields, context) => {
    const { rows: PieceworkList, count: RecordCount } = list(sides.piece, fields, context)
    return { PieceworkList, RecordCount }
  }),
  get_timework_list: actionWithRight('production_timework.show', (fields, context) => {
    const { rows: TimeworkList, count: RecordCount } = list(sides.time, fields, context)
    return { TimeworkList, RecordCount }
  }),
  get_piecework_info: viewAction(pieceworkSheet, 'piecework_id', (sheet, context) => ({
    PieceworkInfo: detail(sides.piece, sheet, context),
  })),
  get_timework_info: viewAction(timeworkSheet, 'timework_id', (sheet, context) => ({
    TimeworkInfo: detail(sides.time, sheet, context),
  })),

  /** Reported work, one row for each employee: all (`status` 0), what no sheet pays yet (1), or what one does (2). */
  get_process_execution_employee: actionWithRight(
    (fields) => `${sideOf(fields).module}.show`,
    ({ charging_type: _, status, employee_id, keyword, ...page }, { book }) => {
      const where = {
        charging_type: sideOf({ charging_type: _ }).charging_type,
        status: Number(status) > 0 ? status : undefined,
        employee_id: Number(employee_id) || undefined,
      }
      const { rows, count } = book.list(work, { where, keyword, page })
      return {
        EmployeeList: rows.map((each) => ({
          ...each,
          task_no: each.task_name,
          related_payroll: each.sheet_no || '未关联',
        })),
        RecordCount: count,
      }
    },
  ),
} satisfies Actions
