import { employeeStatuses } from '../../../src/shared/staff'
import { type Actions, actionWithRight } from '../../actions'
import { type Book, type StoredRecord, jsonPath, refuse, parsePage } from '../../core'
import { employee } from '../../records/masterData/staff'
import { removePunchStaff, punchLink, punchPlace, punchStaff } from '../../records/office/attendance'
import { attendanceRights } from './places'

// Employees who are enrolled for attendance, and the places where they can punch.

interface EnrolledEmployee {
  id: number
  employee_id: number
  employee_name: string
  add_time: string
  address_count: number
}

type PunchLink = StoredRecord<(typeof punchLink)['shape']>
const toLinkReply = ({ id, address_id, address_name: address, employee_id, employee_name }: PunchLink) => ({
  id,
  address_id,
  address,
  employee_id,
  employee_name,
})

/** Returns the ids of all employees who haven't left. Pickers only offer these. */
const findEmployedIds = (book: Book) =>
  new Set(
    book
      .query<{ id: number }>(
        `select id from records where book = @book and kind = 'employee' and deleted = 0 and status = ${employeeStatuses.employed}`,
      )
      .map(({ id }) => id),
  )

interface SelectionChanges<Row> {
  /** Rows that are stored now. */
  currentRows: Row[]
  idOf: (row: Row) => number
  /** Whether the picker has offered this row. Others are kept. */
  isOffered?: (id: number) => boolean
  add: (id: number) => void
  remove: (row: Row) => void
}
/**
 * Saves the selection of a picker, which sends all selected ids: adds new ones and removes the others. If the request also
 * contains the ids that were selected before (`oldSelection`), only what the user has changed is saved.
 */
function saveSelection<Row>(
  selection: string | undefined,
  oldSelection: string | undefined,
  { currentRows, idOf, isOffered = () => true, add, remove }: SelectionChanges<Row>,
): void {
  const parseIds = (text = '') => new Set(text.split(',').map(Number).filter(Boolean))
  const [newIds, oldIds] = [parseIds(selection), parseIds(oldSelection)]
  const currentIds = new Set(currentRows.map(idOf))
  for (const row of currentRows) {
    const id = idOf(row)
    const wasDeselected = !newIds.has(id) && (oldSelection === undefined || oldIds.has(id))
    if (wasDeselected && isOffered(id)) remove(row)
  }
  // What another user has removed meanwhile isn't added again.
  for (const id of newIds) if (!currentIds.has(id) && !oldIds.has(id)) add(id)
}

function linkEmployee(book: Book, address_id: number, employee_id: number): void {
  if (!book.first(punchStaff, { employee_id })) refuse('该员工未参加外勤打卡,请先在打卡员工中添加')
  book.save(punchLink, { address_id, employee_id })
}

export const EmployeeService = {
  /** In the order of the staff list. `status` is that of the employees, or 0 for all. */
  GetFieldPunchEmployeeList: actionWithRight(attendanceRights, (fields, { book }) => {
    const { size, offset } = parsePage(fields)
    const rows = book.query<EnrolledEmployee & { count: number }>(
      `select enrolled.id, enrolled.employee_id, person.fields ->> ${jsonPath(employee, 'real_name')} as employee_name,
         enrolled.add_time, coalesce(places, 0) as address_count, count(*) over () as count
       from records enrolled join records person on person.id = enrolled.employee_id
       left join (select employee_id as linked, count(*) as places from records
         where book = @book and kind = 'punchLink' and deleted = 0 group by employee_id)
         on linked = enrolled.employee_id
       where enrolled.book = @book and enrolled.kind = 'punchStaff' and enrolled.deleted = 0
         and (@status = 0 or person.status = @status)
       order by person.fields ->> ${jsonPath(employee, 'sort_id')}, person.id limit @size offset @offset`,
      { status: Number(fields.status) || 0, size, offset },
    )
    return {
      EmployeeList: rows.map(({ count: _, ...row }) => row),
      RecordCount: rows[0]?.count ?? 0,
    }
  }),

  SaveFieldPunchEmployee: actionWithRight(
    ['punch_employee_list.add', 'punch_employee_list.delete'],
    ({ employee_id, ticked_before }, { book, requireRight }) => {
      const employedIds = findEmployedIds(book)
      saveSelection(employee_id, ticked_before, {
        currentRows: book.all(punchStaff),
        idOf: (enrolled) => enrolled.employee_id,
        isOffered: (id) => employedIds.has(id),
        add(id) {
          requireRight('punch_employee_list.add')
          book.save(punchStaff, { employee_id: id })
        },
        remove(enrolled) {
          requireRight('punch_employee_list.delete')
          removePunchStaff(book, enrolled.employee_id)
        },
      })
    },
  ),

  DeleteFieldPunchEmployee: actionWithRight('punch_employee_list.delete', ({ id }, { book }) =>
    removePunchStaff(book, book.get(punchStaff, id).employee_id),
  ),

  /** Links between places and employees, of one place or one employee. */
  GetFieldPunchAddressEmployeeList: actionWithRight(
    attendanceRights,
    ({ address_id, employee_id, ...page }, { book }) => {
      const where = { address_id, employee_id }
      const { rows, count } = book.list(punchLink, { where, order: 'id', page })
      return { AddressEmployeeList: rows.map(toLinkReply), RecordCount: count }
    },
  ),

  /** Sets the employees who can punch at a place. */
  SaveFieldPunchAddressEmployee: actionWithRight(
    'punch_rule_settings.edit',
    ({ address_id, employee_ids, ticked_before }, { book }) => {
      const { id } = book.get(punchPlace, address_id)
      const employedIds = findEmployedIds(book)
      saveSelection(employee_ids, ticked_before, {
        currentRows: book.all(punchLink, { where: { address_id: id } }),
        idOf: (link) => link.employee_id,
        isOffered: (employee_id) => employedIds.has(employee_id),
        add: (employee_id) => linkEmployee(book, id, employee_id),
        remove: (link) => book.remove(punchLink, link.id),
      })
    },
  ),

  /** Sets the places where an employee can punch. */
  SaveFieldPunchAddressEmployee2: actionWithRight(
    'punch_employee_list.edit',
    ({ employee_id, address_ids, ticked_before }, { book }) => {
      const { id } = book.get(employee, employee_id)
      saveSelection(address_ids, ticked_before, {
        currentRows: book.all(punchLink, { where: { employee_id: id } }),
        idOf: (link) => link.address_id,
        add: (address_id) => linkEmployee(book, address_id, id),
        remove: (link) => book.remove(punchLink, link.id),
      })
    },
  ),

  DeleteFieldPunchAddressEmployee: actionWithRight(
    ['punch_rule_settings.edit', 'punch_employee_list.edit'],
    ({ id }, { book }) => book.remove(punchLink, id),
  ),
} satisfies Actions
