import { type Actions, actionWithRight } from '../../actions'
import { type Book, type StoredRecord, jsonPath, refuse, parsePage } from '../../core'
import { employee } from '../../records/basics/staff'
import { endPunching, punchLink, punchPlace, punchStaff } from '../../records/office/attendance'
import { eitherSide } from './places'

// Who takes part, and which places go with whom.

interface Enrolled {
  id: number
  employee_id: number
  employee_name: string
  add_time: string
  address_count: number
}

type Link = StoredRecord<(typeof punchLink)['shape']>
const shownLink = ({ id, address_id, address_name: address, employee_id, employee_name }: Link) => ({
  id,
  address_id,
  address,
  employee_id,
  employee_name,
})

/** Those that a picker of staff offers: whoever has left the company isn't among them. */
const inService = (book: Book) =>
  new Set(
    book
      .query<{ id: number }>(
        `select id from records where book = @book and kind = 'employee' and deleted = 0 and status = 1`,
      )
      .map(({ id }) => id),
  )

interface Ticking<Row> {
  /** What stands, and what of it the picker shows a tick for. */
  standing: Row[]
  idOf: (row: Row) => number
  /** Whether the picker has offered it. What it hasn't stays. */
  offers?: (id: number) => boolean
  add: (id: number) => void
  end: (row: Row) => void
}
/**
 * A picker of several sends all that is ticked in it: the rest ends. Where it tells what was ticked `before`, only what its
 * user has changed is done.
 */
function tick<Row>(
  ids: string | undefined,
  before: string | undefined,
  { standing, idOf, offers = () => true, add, end }: Ticking<Row>,
): void {
  const among = (text = '') => new Set(text.split(',').map(Number).filter(Boolean))
  const [ticked, known] = [among(ids), among(before)]
  for (const row of standing) {
    const id = idOf(row)
    if (!ticked.delete(id) && offers(id) && (before === undefined || known.has(id))) end(row)
  }
  for (const id of ticked) if (!known.has(id)) add(id)
}

function link(book: Book, address_id: number, employee_id: number): void {
  if (!book.first(punchStaff, { employee_id })) refuse('该员工未参加外勤打卡,请先在打卡员工中添加')
  book.save(punchLink, { address_id, employee_id })
}

export const EmployeeService = {
  /** In the order of the register; with `status` 1 those alone who are still in service. */
  GetFieldPunchEmployeeList: actionWithRight(eitherSide, (fields, { book }) => {
    const { size, offset } = parsePage(fields)
    const rows = book.query<Enrolled & { count: number }>(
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
      const offered = inService(book)
      tick(employee_id, ticked_before, {
        standing: book.all(punchStaff),
        idOf: (each) => each.employee_id,
        offers: (id) => offered.has(id),
        add(id) {
          requireRight('punch_employee_list.add')
          book.save(punchStaff, { employee_id: id })
        },
        end(enrolled) {
          requireRight('punch_employee_list.delete')
          endPunching(book, enrolled.employee_id)
        },
      })
    },
  ),

  DeleteFieldPunchEmployee: actionWithRight('punch_employee_list.delete', ({ id }, { book }) =>
    endPunching(book, book.get(punchStaff, id).employee_id),
  ),

  /** The links of one place, or of one person. */
  GetFieldPunchAddressEmployeeList: actionWithRight(
    eitherSide,
    ({ address_id, employee_id, ...page }, { book }) => {
      const where = { address_id, employee_id }
      const { rows, count } = book.list(punchLink, { where, order: 'id', page })
      return { AddressEmployeeList: rows.map(shownLink), RecordCount: count }
    },
  ),

  /** Who may punch at a place. */
  SaveFieldPunchAddressEmployee: actionWithRight(
    'punch_rule_settings.edit',
    ({ address_id, employee_ids, ticked_before }, { book }) => {
      const { id } = book.get(punchPlace, address_id)
      const offered = inService(book)
      tick(employee_ids, ticked_before, {
        standing: book.all(punchLink, { where: { address_id: id } }),
        idOf: (link) => link.employee_id,
        offers: (employee_id) => offered.has(employee_id),
        add: (employee_id) => link(book, id, employee_id),
        end: (link) => book.remove(punchLink, link.id),
      })
    },
  ),

  /** Where somebody may punch. */
  SaveFieldPunchAddressEmployee2: actionWithRight(
    'punch_employee_list.edit',
    ({ employee_id, address_ids, ticked_before }, { book }) => {
      const { id } = book.get(employee, employee_id)
      tick(address_ids, ticked_before, {
        standing: book.all(punchLink, { where: { employee_id: id } }),
        idOf: (link) => link.address_id,
        add: (address_id) => link(book, address_id, id),
        end: (link) => book.remove(punchLink, link.id),
      })
    },
  ),

  DeleteFieldPunchAddressEmployee: actionWithRight(
    ['punch_rule_settings.edit', 'punch_employee_list.edit'],
    ({ id }, { book }) => book.remove(punchLink, id),
  ),
} satisfies Actions
