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

// Staff who work away from the office punch in their own program. The company says who does so, where, when and what a
// punch has to hold.

/** What a punch asks of the staff, each 0 or 1. A book has one such rule. */
export const punchRule = defineKind(
  'punchRule',
  {
    is_photo_show: int,
    is_photo_required: int,
    /** The photo may come from the album. */
    is_photo_choose: int,
    is_video_show: int,
    is_video_required: int,
    is_video_choose: int,
    is_remark_required: int,
    /** The staff may delete punches of their own. */
    is_employee_delete: int,
    is_attach_show: int,
    /** Punches are tied to places; and those outside a place's range or hours are taken all the same. */
    is_enable_address_punch: int,
    is_exceed_address_time_punch: int,
  },
  { dataset: 'punch' },
)

const nowhere = '请选择打卡地址'

/** Where the staff linked to it may punch, from how far away and at which hours. */
export const punchPlace = defineKind(
  'punchPlace',
  {
    /** 1: only from within the range; 2: from anywhere. */
    is_address_limited: { ...int, default: 1 },
    /** In metres, as typed: it may wait there for the day on which the place is limited. */
    punch_range: text,
    address: text,
    longitude: rate,
    latitude: rate,
    address_alias: text,
    /** 1 on, 2 off. */
    status: { ...int, default: 1 },
    time_list: rows({ begin_time: text, end_time: text }),
  },
  {
    title: '打卡地址',
    dataset: 'punch',
    module: 'punch_rule_settings',
    nameField: 'address',
    required: { address: nowhere, longitude: nowhere, latitude: nowhere },
  },
)
export type PunchPlace = StoredRecord<(typeof punchPlace)['shape']>

/** Somebody who takes part. Who is enrolled no more was so until then. */
export const punchStaff = defineKind(
  'punchStaff',
  { employee_id: idOf('employee'), employee_name: text },
  { title: '打卡员工', dataset: 'punch', module: 'punch_employee_list', nameField: 'employee_name' },
)

/** That somebody who takes part may punch at a place. */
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

/** Somebody takes part no more, and may punch nowhere. */
export function endPunching(book: Book, employee_id: number): void {
  const where = { employee_id }
  for (const { id } of book.all(punchLink, { where })) book.remove(punchLink, id)
  for (const { id } of book.all(punchStaff, { where })) book.remove(punchStaff, id)
}

/** One punch, as the staff's own program has sent it. */
export const punch = defineKind(
  'punch',
  {
    employee_id: idOf('employee'),
    employee_name: text,
    /** 1 valid, 2 invalid. */
    status_int: int,
    date,
    address: text,
    longitude: rate,
    latitude: rate,
    remark: text,
    /** Lists of { url }, as JSON. */
    pictures: text,
    videos: text,
    attach_list: attachments,
  },
  { title: '打卡记录', dataset: 'punch', module: 'punch_list', status: 'status_int' },
)
export type Punch = StoredRecord<(typeof punch)['shape']>
