import { punchPlaceStatuses } from '../../../src/shared/office'
import {
  type Book,
  type StoredRecord,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  rate,
  rows,
  text,
} from '../../core'

// Employees who work outside the office record their attendance in the employee app. The company determines who does so,
// where and when.

/** What a punch has to contain. Each field is 0 or 1. An account book has one such record. */
export const punchRule = defineKind(
  'punchRule',
  {
    is_photo_show: int,
    is_photo_required: int,
    /** 1: photos can also be taken from the album. */
    is_photo_choose: int,
    is_video_show: int,
    is_video_required: int,
    is_video_choose: int,
    is_remark_required: int,
    /** 1: employees can delete their own punches. */
    is_employee_delete: int,
    is_attach_show: int,
    /** 1: employees punch at certain places. The second field also allows punches outside a place's range or hours. */
    is_enable_address_punch: int,
    is_exceed_address_time_punch: int,
  },
  { dataset: 'punch' },
)

const addressMissing = '请选择打卡地址'

/** A place where linked employees may punch, with its range and hours. */
export const punchPlace = defineKind(
  'punchPlace',
  {
    /** 1: only within the range; 2: from anywhere. */
    is_address_limited: { ...int, default: 1 },
    /** In metres, as typed. It is kept while the place has no limit. */
    punch_range: text,
    address: text,
    longitude: rate,
    latitude: rate,
    address_alias: text,
    status: { ...int, default: punchPlaceStatuses.on },
    time_list: rows({ begin_time: text, end_time: text }),
  },
  {
    title: '打卡地址',
    dataset: 'punch',
    module: 'punch_rule_settings',
    nameField: 'address',
    required: { address: addressMissing, longitude: addressMissing, latitude: addressMissing },
  },
)
export type PunchPlace = StoredRecord<(typeof punchPlace)['shape']>

/** An employee who is enrolled for attendance. Deleted records are past enrolments. */
export const punchStaff = defineKind(
  'punchStaff',
  { employee_id: idOf('employee'), employee_name: text },
  { title: '打卡员工', dataset: 'punch', module: 'punch_employee_list', nameField: 'employee_name' },
)

/** Allows an enrolled employee to punch at a place. */
export const punchLink = defineKind(
  'punchLink',
  {
    address_id: idOf('punchPlace'),
    address_name: text,
    employee_id: idOf('employee'),
    employee_name: text,
  },
  { dataset: 'punch', relation_id: 'address_id' },
)

/** Removes an employee from attendance, so that he can't record his working time any more. Past attendance records stay. */
export function removePunchStaff(book: Book, employee_id: number): void {
  const where = { employee_id }
  for (const { id } of book.all(punchLink, { where })) book.remove(punchLink, id)
  for (const { id } of book.all(punchStaff, { where })) book.remove(punchStaff, id)
}

/** A punch, as the employee app has sent it. */
export const punch = defineKind(
  'punch',
  {
    employee_id: idOf('employee'),
    employee_name: text,
    /** A code from `punchStatuses`. */
    status_int: int,
    date,
    address: text,
    longitude: rate,
    latitude: rate,
    remark: text,
    /** JSON lists of { url }. */
    pictures: text,
    videos: text,
    attach_list: attachments,
  },
  { title: '打卡记录', dataset: 'punch', module: 'punch_list', status: 'status_int' },
)
export type Punch = StoredRecord<(typeof punch)['shape']>
