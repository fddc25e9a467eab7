import { monthRange } from '../../../src/shared/calendar'
import { type Actions, actionWithRight } from '../../actions'
import { type Book, type RequestFields, type Right, markAsRead, findReadIds } from '../../core'
import { type Punch, punch } from '../../records/office/attendance'

// The punches that the staff have sent.

/** Those of all are listed from one entry of the menu, those of one person from another. */
const readers: Right[] = ['punch_list.show', 'punch_employee_list.show']

/** Days and months come without leading zeros: 2024-3-5, 2024-3. A month is all of its days. */
function periodOf({ start_time = '', end_time = start_time }: RequestFields) {
  const [from, to] = [start_time, end_time].map((text) => text.trim().replace(/\b\d\b/g, '0$&')) as [
    string,
    string,
  ]
  const isMonth = (text: string) => /^\d{4}-\d\d$/.test(text)
  return {
    from: isMonth(from) ? monthRange(from).from : from,
    to: isMonth(to) ? monthRange(to).to : to,
  }
}

/** How many were to punch on a day, being enrolled and in service by then, and how many of them have a valid punch. */
function attendance(book: Book, day: string) {
  const [counts] = book.query<{ due: number; punched: number }>(
    `with due as (select distinct employee_id from records enrolled
       where book = @book and kind = 'punchStaff' and add_time <= @last
         and (deleted = 0 or last_modify_time > @last)
         and not exists (select 1 from records where id = enrolled.employee_id and status = 2 and last_modify_time <= @last))
     select count(*) as due, count(*) filter (where employee_id in (select employee_id from records
       where book = @book and kind = 'punch' and deleted = 0 and date between @day and @last and status = 1)) as punched
     from due`,
    { day, last: `${day}~` },
  )
  const { due, punched } = counts!
  return { punch_count: due, punched_count: punched, to_punch_count: due - punched }
}

const shownPunch = (record: Punch) => ({
  ...record,
  status_cn: record.status_int === 1 ? '有效打卡' : '无效打卡',
})

/** Whether the user has read a punch, by the code that filters and rows know. */
const readStates: Record<string, boolean> = { 1: false, 2: true }

const above0 = (text: string | undefined) => (Number(text) > 0 ? text : undefined)

export const EmployeeService = {
  /** With `is_employee` 1 the month of one person. */
  GetFieldPunchList: actionWithRight(readers, (fields, { book }) => {
    const date = periodOf(fields)
    const where = { employee_id: above0(fields.employee_id), date }
    const { rows, count } = book.list(punch, {
      where: { ...where, status_int: above0(fields.status) },
      isRead: readStates[fields.is_read ?? ''],
      order: '-date',
      page: fields,
    })
    const valid = (status_int: number) => book.totals(punch, { where: { ...where, status_int } }).count
    const read = findReadIds(
      book,
      rows.map(({ id }) => id),
    )
    return {
      FieldPunchList: rows.map((row) => ({
        ...shownPunch(row),
        is_read: read.has(row.id) ? 2 : 1,
        is_read_cn: read.has(row.id) ? '已读' : '未读',
      })),
      RecordCount: count,
      ...(fields.is_employee === '1'
        ? { valid_count: valid(1), invalid_count: valid(2) }
        : date.from && date.from === date.to && attendance(book, date.from)),
    }
  }),

  GetFieldPunchInfo: actionWithRight(readers, ({ punch_id }, { book }) => {
    const found = book.get(punch, punch_id)
    markAsRead(book, found.id)
    return { FieldPunchInfo: { ...shownPunch(found), action_list: { delete: 0 } } }
  }),
} satisfies Actions
