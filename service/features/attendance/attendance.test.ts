import { expect, test } from 'vitest'
import { employee } from '../../records/masterData/staff'
import { punch, punchStaff } from '../../records/office/attendance'
import { Book, company as companies, rightsFor } from '../../core'
import { openCompany } from '../../testing'

const today = '2026-03-15'

function open() {
  const company = openCompany(today)
  const { book, addUser } = company
  const ask = (action: string, fields?: object) => company.ask(`EmployeeService.${action}`, fields)
  const people = book.all(employee, { order: 'id' })
  const idOf = (name: string) => people.find(({ real_name }) => real_name === name)!.id
  const enrol = (...names: string[]) => ask('SaveFieldPunchEmployee', { employee_id: names.map(idOf).join() })
  const enrolled = (more: object = {}) =>
    ask('GetFieldPunchEmployeeList', { pageSize: 100, pageIndex: 1, ...more }).EmployeeList.map(
      (each: any) => [each.employee_name, each.address_count],
    )
  const place = (address: string, more: object = {}) => {
    const spot = { address, longitude: 120.1, latitude: 30.2, is_address_limited: 2, status: 1 }
    return ask('SaveFieldPunchAddress', { ...spot, time_list: [], ...more }).id as number
  }
  const punched = (name: string, date: string, status_int = 1) =>
    book.save(punch, { employee_id: idOf(name), status_int, date, address: '南山路' }).id
  return { ...company, ask, addUser, idOf, enrol, enrolled, place, punched }
}

test('the selected ids replace all links that the picker offers', () => {
  const { ask, book, idOf, enrol, enrolled, place } = open()
  enrol('周禾', '陆远', '江晚')
  const [gate, hall] = [place('校门'), place('大厅')]
  const links = (fields: object) =>
    ask('GetFieldPunchAddressEmployeeList', { pageSize: 100, pageIndex: 1, ...fields }).AddressEmployeeList
  const staffAt = (address_id: number) => links({ address_id }).map((each: any) => each.employee_name)
  const placesOf = (name: string) => links({ employee_id: idOf(name) }).map((each: any) => each.address)

  ask('SaveFieldPunchAddressEmployee', {
    address_id: gate,
    employee_ids: [idOf('周禾'), idOf('江晚')].join(),
  })
  ask('SaveFieldPunchAddressEmployee2', { employee_id: idOf('江晚'), address_ids: hall })
  expect([staffAt(gate), staffAt(hall), placesOf('江晚')]).toEqual([['周禾'], ['江晚'], ['大厅']])
  expect(enrolled()).toEqual([
    ['周禾', 1],
    ['陆远', 0],
    ['江晚', 1],
  ])

  // The picker doesn't offer employees who have left, so they can't be unselected.
  book.patch(employee, idOf('周禾'), { status: 2 })
  expect(enrolled({ status: 1 })).toEqual([
    ['陆远', 0],
    ['江晚', 1],
  ])
  ask('SaveFieldPunchAddressEmployee', { address_id: gate, employee_ids: idOf('陆远') })
  enrol('江晚')
  expect(staffAt(gate)).toEqual(['周禾'])
  expect(enrolled()).toEqual([
    ['周禾', 1],
    ['江晚', 1],
  ])
  expect(() =>
    ask('SaveFieldPunchAddressEmployee', { address_id: gate, employee_ids: idOf('陆远') }),
  ).toThrow('未参加外勤打卡')

  // Changes that other users made while the picker was open are kept.
  const [before, after] = [
    ['江晚', '韩冬'],
    ['江晚', '韩冬', '陆远'],
  ].map((names) => names.map(idOf).join())
  ask('SaveFieldPunchEmployee', { employee_id: after, ticked_before: before })
  expect(enrolled().map(([name]: string[]) => name)).toEqual(['周禾', '陆远', '江晚'])
  ask('SaveFieldPunchEmployee', { employee_id: before, ticked_before: after })

  // Deleting a place or an enrolment deletes its links, but not the punches.
  ask('DeleteFieldPunchAddress', { address_id: hall })
  expect(enrolled()).toEqual([
    ['周禾', 1],
    ['江晚', 0],
  ])
  ask('DeleteFieldPunchEmployee', { id: book.first(punchStaff, { employee_id: idOf('周禾') })!.id })
  expect(staffAt(gate)).toEqual([])
  enrol()
  expect(enrolled()).toEqual([])
})

test('the daily counts contain employees enrolled by then and valid punches, regardless of the filters', () => {
  const { db, book, company, ask, addUser, idOf, enrolled, place, punched } = open()
  const enrolOn = (day: string, name: string) =>
    new Book(db, book.id, { ...book.actor, now: `${day} 09:00:00` }).save(punchStaff, {
      employee_id: idOf(name),
    })
  enrolOn('2026-03-08', '周禾')
  const { id } = enrolOn('2026-03-08', '陆远')
  enrolOn('2026-03-10', '江晚')
  for (const [name, date, status] of [
    ['周禾', '2026-03-09 08:55', 1],
    ['周禾', '2026-03-09 18:02', 1],
    ['陆远', '2026-03-09 09:30', 2],
    ['韩冬', '2026-03-09 09:00', 1], // no longer enrolled
    ['江晚', '2026-03-10 09:00', 1],
  ] as const)
    punched(name, date, status)
  ask('DeleteFieldPunchEmployee', { id })

  const day = (date: string, more: object = {}) =>
    ask('GetFieldPunchList', { pageSize: 20, pageIndex: 1, start_time: date, end_time: date, ...more })
  const counts = { punch_count: 2, punched_count: 1, to_punch_count: 1 }
  expect(day('2026-3-9')).toMatchObject({ RecordCount: 4, ...counts })
  expect(day('2026-3-9', { employee_id: idOf('陆远'), status: 2 })).toMatchObject({
    RecordCount: 1,
    ...counts,
  })
  expect(day('2026-3-10')).toMatchObject({ punch_count: 3, punched_count: 1, to_punch_count: 2 })
  expect(day('2026-3-15')).toMatchObject({ RecordCount: 0, punch_count: 2, punched_count: 0 })

  // Employees who leave are removed, even if another user has enrolled them. If they return, they have to be enrolled again.
  ask('SaveFieldPunchAddressEmployee', { address_id: place('校门'), employee_ids: idOf('江晚') })
  new Book(db, 0, book.actor).patch(companies, company.id, { other_module_modify_only_self: 1 })
  const clerk = addUser(rightsFor(['employee_list']))
  db.prepare('update records set user_id = ? where id = ?').run(clerk.id, idOf('江晚'))
  const mark = (status: number) =>
    clerk.ask('EmployeeService.SaveEmployee', { employeeId: idOf('江晚'), status })
  mark(2)
  expect(enrolled()).toEqual([['周禾', 0]])
  expect(day('2026-3-15')).toMatchObject({ punch_count: 1 })
  mark(1)
  expect(day('2026-3-15')).toMatchObject({ punch_count: 1 })
  expect(day('2026-3-10')).toMatchObject({ punch_count: 3, punched_count: 1 })

  const month = { employee_id: idOf('周禾'), is_employee: 1 }
  expect(day('2026-3', month)).toMatchObject({ RecordCount: 2, valid_count: 2, invalid_count: 0 })
  expect(day('2026-02', month)).toMatchObject({ RecordCount: 0, valid_count: 0 })
})

test('opening a punch marks it as read only for this user', () => {
  const { ask, addUser, punched } = open()
  const [first, second] = [punched('周禾', '2026-03-09 09:00'), punched('陆远', '2026-03-10 09:00')]
  const colleague = addUser(rightsFor(['punch_list'])).ask
  ask('GetFieldPunchInfo', { punch_id: first })
  const read = (rows: any) => rows.FieldPunchList.map((row: any) => [row.id, row.is_read])
  expect(read(ask('GetFieldPunchList'))).toEqual([
    [second, 1],
    [first, 2],
  ])
  expect(read(ask('GetFieldPunchList', { is_read: 1 }))).toEqual([[second, 1]])
  expect(read(colleague('EmployeeService.GetFieldPunchList', { is_read: 2 }))).toEqual([])
})

test('a place needs an address and a range of at least 100 metres', () => {
  const { place, ask, addUser } = open()
  const limited = (punch_range: string) => place('校门', { is_address_limited: 1, punch_range })
  for (const range of ['', '99.9', '一百'])
    expect(() => limited(range), range).toThrow('打卡范围不能小于100米')
  expect(() => place('校门', { latitude: 0 })).toThrow('请选择打卡地址')
  const id = limited('100')
  place('大厅', { punch_range: '不限', time_list: [{ begin_time: '09:00', end_time: '12:00' }] })
  expect(ask('GetFieldPunchAddressList').AddressList).toMatchObject([
    { address: '大厅', punch_time: '09:00-12:00', status_cn: '开启', employee_count: 0 },
    { id, address: '校门', punch_time: '' },
  ])

  // The right to see places isn't enough to change them.
  const reader = addUser(rightsFor(['punch_rule_settings'], ['show'])).ask
  const flags = reader('EmployeeService.GetFieldPunchAddressInfo', { address_id: id }).AddressInfo.action_list
  expect([flags.edit, flags.delete]).toEqual(['0', '0'])
  for (const [action, fields] of [
    ['SaveFieldPunchAddress', { address_id: id, status: 2 }],
    ['SaveFieldPunchRule', { is_photo_show: 1 }],
    ['SaveFieldPunchAddressEmployee', { address_id: id }],
    ['DeleteFieldPunchAddress', { address_id: id }],
  ] as const)
    expect(() => reader(`EmployeeService.${action}`, fields), action).toThrow('暂无该权限')
})

test('rejects a punch rule that was loaded before another change', () => {
  const { ask } = open()
  const { id, revision } = ask('GetFieldPunchRule').FieldPunchRule
  const seen = `${id}:${revision}`
  const first = ask('SaveFieldPunchRule', { is_photo_show: 1, seen })
  expect(() => ask('SaveFieldPunchRule', { is_photo_show: 0, seen })).toThrow('该数据已被修改')
  ask('SaveFieldPunchRule', { is_video_show: 1, seen: first.seen })
  expect(ask('GetFieldPunchRule').FieldPunchRule).toMatchObject({ is_photo_show: 1, is_video_show: 1 })
})
