import { punchPlaceStatuses } from '../../../src/shared/office'
import { type Actions, actionWithRight, addOrEditRight } from '../../actions'
import { type Right, allowedActions, refuse } from '../../core'
import { type PunchPlace, punchLink, punchPlace, punchRule } from '../../records/office/attendance'

/** Two menu entries lead to these settings, employees and places. Their pages also read each other's lists. */
export const attendanceRights: Right[] = ['punch_rule_settings.show', 'punch_employee_list.show']

const formatPunchTimes = ({ time_list }: PunchPlace) =>
  time_list.map(({ begin_time, end_time }) => `${begin_time}-${end_time}`).join(' ')

export const EmployeeService = {
  GetFieldPunchRule: actionWithRight('punch_rule_settings.show', (_, { book }) => ({
    FieldPunchRule: book.getOrCreate(punchRule),
  })),

  SaveFieldPunchRule: actionWithRight('punch_rule_settings.edit', (fields, { book }) => {
    return { id: book.save(punchRule, fields, book.getOrCreate(punchRule).id).id }
  }),

  GetFieldPunchAddressList: actionWithRight(attendanceRights, (fields, { book }) => {
    const { rows, count } = book.list(punchPlace, { page: fields })
    // Each record of the kind 'punchLink' lets one employee punch at one place, its `relation_id`.
    const counts = book.query<{ place_id: number; employee_count: number }>(
      `select relation_id as place_id, count(*) as employee_count from records
       where book = @book and kind = 'punchLink' and deleted = 0 group by relation_id`,
    )
    const countsByPlaceId = new Map(counts.map(({ place_id, employee_count }) => [place_id, employee_count]))
    return {
      AddressList: rows.map((place) => ({
        ...place,
        employee_count: countsByPlaceId.get(place.id) ?? 0,
        status_cn: place.status === punchPlaceStatuses.on ? '开启' : '关闭',
        punch_time: formatPunchTimes(place),
      })),
      RecordCount: count,
    }
  }),

  GetFieldPunchAddressInfo: actionWithRight(
    'punch_rule_settings.show',
    ({ address_id }, { book, hasRight }) => {
      const place = book.get(punchPlace, address_id)
      return { AddressInfo: { ...place, action_list: allowedActions(book, punchPlace, place, hasRight) } }
    },
  ),

  SaveFieldPunchAddress: actionWithRight(
    addOrEditRight('punch_rule_settings', 'address_id'),
    (fields, { book }) => {
      const { id, is_address_limited, punch_range } = book.save(punchPlace, fields, fields.address_id)
      if (is_address_limited === 1 && !(Number(punch_range) >= 100)) refuse('打卡范围不能小于100米')
      return { id }
    },
  ),

  DeleteFieldPunchAddress: actionWithRight('punch_rule_settings.delete', ({ address_id }, { book }) => {
    const { id } = book.get(punchPlace, address_id)
    for (const link of book.all(punchLink, { where: { address_id: id } })) book.remove(punchLink, link.id)
    book.remove(punchPlace, id)
  }),
} satisfies Actions
