import { type Book, type Stored, attachments, code, date, idOf, kind, rate, rows, text } from '../../books'

// Staff who work away from the office punch in their own program. The company says who does so, where, when and what a
// punch has to hold.

/** What a punch asks of the staff, each 0 or 1. A book has one such rule. */
export const punchRule = kind(
  'punchRule',
  {
    is_photo_show: code,
    is_photo_required: code,
    /** The photo may come from the album. */
    is_photo_choose: code,
    is_video_show: code,
    is_video_required: code,
    is_video_choose: code,
    is_remark_required: code,
    /** The staff may delete punches of their own. */
    is_employee_delete: code,
    is_attach_show: code,
    /** Punches are tied to places; and those outside a place's range or hours are taken all the same. */
    is_enable_address_punch: code,
    is_exceed_address_time_punch: code,
  },
  { data: 'punch' },
)

const nowhere = '请选择打卡地址'

/** Where the staff linked to it may punch, from how far away and at which hours. */
export const punchPlace = kind(
  'punchPlace',
  {
    /** 1: only from within the range; 2: from anywhere. */
    is_address_limited: { ...code, empty: 1 },
    /** In metres, as typed: it may wait there for the day on which the place is limited. */
    punch_range: text,
    address: text,
    longitude: rate,
    latitude: rate,
    address_alias: text,
    /** 1 on, 2 off. */
    status: { ...code, empty: 1 },
    time_list: rows({ begin_time: text, end_time: text }),
  },
  {
    title: '打卡地址',
    data: 'punch',
    module: 'punch_rule_settings',
    called: 'address',
    required: { address: nowhere, longitude: nowhere, latitude: nowhere },
  },
)
export type PunchPlace = Stored<(typeof punchPlace)['shape']>

/** Somebody who takes part. Who is enrolled no more was so until then. */
export const punchStaff = kind(
  'punchStaff',
  { employee_id: idOf('employee'), employee_name: text },
  { title: '打卡员工', data: 'punch', module: 'punch_employee_list', called: 'employee_name' },
)

/** That somebody who takes part may punch at a place. */
export const punchLink = kind(
  'punchLink',
  {
    address_id: idOf('punchPlace'),
    address_name: text,
    employee_id: idOf('employee'),
    employee_name: text,
  },
  { data: 'punch', relation_id: 'address_id' },
)

/** Somebody takes part no more, and may punch nowhere. */
export function endPunching(book: Book, employee_id: number): void {
  const where = { employee_id }
  for (const { id } of book.all(punchLink, { where })) book.remove(punchLink, id)
  for (const { id } of book.all(punchStaff, { where })) book.remove(punchStaff, id)
}

/** One punch, as the staff's own program has sent it. */
export const punch = kind(
  'punch',
  {
    employee_id: idOf('employee'),
    employee_name: text,
    /** 1 valid, 2 invalid. */
    status_int: code,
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
  { title: '打卡记录', data: 'punch', module: 'punch_list', status: 'status_int' },
)
export type Punch = Stored<(typeof punch)['shape']>
