import { monthRange } from '../../../src/shared/calendar'
import { employeeStatuses } from '../../../src/shared/staff'
import { punchStatuses, punchReadStates } from '../../../src/shared/office'
import { type Actions, actionWithRight } from '../../actions'
import { type Book, type RequestFields, type Right, markAsRead, findReadIds, positiveId } from '../../core'
import { type Punch, punch } from '../../records/office/attendance'

/** One menu entry lists all punches, another one those of an employee. */
const punchListRights: Right[] = ['punch_list.show', 'punch_employee_list.show']

/**
 * Parses the period of a request. Dates and months may lack leading zeros (2024-3-5, 2024-3). A month becomes all of its
 * days.
 */
function parsePeriod({ start_time = '', end_time = start_time }: RequestFields) {
  const addLeadingZeros = (text: string) => text.trim().replace(/\b\d\b/g, '0$&')
  const [from, to] = [addLeadingZeros(start_time), addLeadingZeros(end_time)]
  const isMonth = (text: string) => /^\d{4}-\d\d$/.test(text)
  return {
    from: isMonth(from) ? monthRange(from).from : from,
    to: isMonth(to) ? monthRange(to).to : to,
  }
}

/**
 * Counts the employees who had to punch on a day, because they were enrolled and employed, and those of them with a valid
 * punch.
 */
function countAttendance(book: Book, day: string) {
  // An enrolment that was deleted ended with its last change, and so did the work of an employee who has left.
  const endOfDay = `${day}~` // sorts after all times of the day
  const [counts] = book.query<{ due: number; punched: number }>(
    `with due as (select distinct employee_id from records enrolled
       where book = @book and kind = 'punchStaff' and add_time <= @endOfDay
         and (deleted = 0 or last_modify_time > @endOfDay)
         and not exists (select 1 from records where id = enrolled.employee_id and status = ${employeeStatuses.left} and last_modify_time <= @endOfDay))
     select count(*) as due, count(*) filter (where employee_id in (select employee_id from records
       where book = @book and kind = 'punch' and deleted = 0 and date between @day and @endOfDay and status = ${punchStatuses.valid})) as punched
     from due`,
    { day, endOfDay },
  )
  const { due, punched } = counts!
  return { punch_count: due, punched_count: punched, to_punch_count: due - punched }
}

const toPunchReply = (record: Punch) => ({
  ...record,
  status_cn: record.status_int === punchStatuses.valid ? '有效打卡' : '无效打卡',
})

/** Read state by its code in filters and rows. */
const isReadByCode: Record<string, boolean> = {
  [punchReadStates.unread]: false,
  [punchReadStates.read]: true,
}

export const EmployeeService = {
  /** With `is_employee` 1: the month of one employee. */
  GetFieldPunchList: actionWithRight(punchListRights, (fields, { book }) => {
    const isEmployeeMonth = fields.is_employee === '1'
    const date = parsePeriod(fields)
    const isSingleDay = !!date.from && date.from === date.to
    const where = { employee_id: positiveId(fields.employee_id), date }
    const { rows, count } = book.list(punch, {
      where: { ...where, status_int: positiveId(fields.status) },
      isRead: isReadByCode[fields.is_read ?? ''],
      order: '-date',
      page: fields,
    })
    const countByStatus = (status_int: number) =>
      book.totals(punch, { where: { ...where, status_int } }).count
    const readIds = findReadIds(
      book,
      rows.map(({ id }) => id),
    )
    return {
      FieldPunchList: rows.map((row) => ({
        ...toPunchReply(row),
        is_read: readIds.has(row.id) ? punchReadStates.read : punchReadStates.unread,
        is_read_cn: readIds.has(row.id) ? '已读' : '未读',
      })),
      RecordCount: count,
      ...(isEmployeeMonth && {
        valid_count: countByStatus(punchStatuses.valid),
        invalid_count: countByStatus(punchStatuses.invalid),
      }),
      ...(!isEmployeeMonth && isSingleDay && countAttendance(book, date.from)),
    }
  }),

  GetFieldPunchInfo: actionWithRight(punchListRights, ({ punch_id }, { book }) => {
    const record = book.get(punch, punch_id)
    markAsRead(book, record.id)
    return { FieldPunchInfo: { ...toPunchReply(record), action_list: { delete: 0 } } }
  }),
} satisfies Actions
