import { punchPlaceStatuses } from '../../../src/shared/office'
import { markAsRead } from '../../core'
import type { SeedContext } from '../../sampleData'
import { employee } from '../../records/masterData/staff'
import { punch, punchLink, punchPlace, punchRule, punchStaff } from '../../records/office/attendance'

const places = [
  {
    address: '南山路18号青禾商贸',
    address_alias: '门店',
    longitude: 120.15507,
    latitude: 30.27415,
    punch_range: '200',
    time_list: [
      { begin_time: '08:00', end_time: '09:30' },
      { begin_time: '17:30', end_time: '19:00' },
    ],
    photo: 'shop',
    staff: ['周禾', '陆远', '沈嘉言', '韩冬', '江晚', '谢舟', '杜若'],
  },
  {
    address: '学院路5号南山小学东门',
    longitude: 120.16312,
    latitude: 30.28104,
    punch_range: '300',
    time_list: [{ begin_time: '09:00', end_time: '17:00' }],
    photo: 'school',
    staff: ['陆远', '沈嘉言'],
  },
  {
    address: '滨江公园草坪',
    address_alias: '花艺市集',
    longitude: 120.20941,
    latitude: 30.2077,
    is_address_limited: 2,
    photo: 'market',
    staff: ['江晚', '谢舟'],
  },
  {
    address: '文二路77号云杉咖啡',
    longitude: 120.12763,
    latitude: 30.28477,
    status: punchPlaceStatuses.off,
    is_address_limited: 2,
  },
]

const remarks = ['', '到店盘点', '', '拜访客户', '送货', '', '布置现场']
const astray = { address: '滨河路212号', longitude: 120.17105, latitude: 30.24468, status_int: 2 }
const pictures = (...names: string[]) =>
  JSON.stringify(names.map((name) => ({ url: `/static/demo/${name}.jpg` })))
const note = {
  attach_id: 0,
  file_name: '送货单.jpg',
  file_path: '/static/demo/note.jpg',
  file_size: 17,
  file_ext: 'jpg',
}

/** Adds demo data: three weeks of attendance at a shop, a customer's office and a market. */
export function seedDemo({ daysAgo, pastTime, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(24))
  const idOf = new Map(start.all(employee).map(({ real_name, id }) => [real_name, id]))
  start.save(punchRule, {
    is_photo_show: 1,
    is_photo_required: 1,
    is_video_show: 1,
    is_video_choose: 1,
    is_attach_show: 1,
    is_enable_address_punch: 1,
    is_exceed_address_time_punch: 1,
  })
  const team = places[0]!.staff!
  team.forEach((name, index) =>
    bookOn(daysAgo(index < 5 ? 24 : 12)).save(punchStaff, { employee_id: idOf.get(name) }),
  )
  for (const { staff = [], photo: _, ...place } of places) {
    const { id: address_id } = start.save(punchPlace, place)
    for (const name of staff) start.save(punchLink, { address_id, employee_id: idOf.get(name) })
  }

  const atWork = team.slice(0, 6)
  for (let ago = 20; ago >= 0; ago--) {
    const weekday = new Date(daysAgo(ago)).getUTCDay()
    if (ago && (weekday === 0 || weekday === 6)) continue
    atWork.forEach((name, index) => {
      const turn = ago * 5 + index * 3
      // Some employees are on leave. Today, two haven't arrived yet.
      if (turn % 13 === 4 || (index > 4 && ago > 12) || (!ago && index > 3)) return
      const theirs = places.filter(({ staff }) => staff?.includes(name))
      const place = theirs[turn % theirs.length]!
      const { address, longitude, latitude, photo } = place
      const minute = String((turn * 7) % 60).padStart(2, '0')
      const date = `${daysAgo(ago)} 08:${minute}`
      if (!pastTime(ago, `08:${minute}`).startsWith(date)) return // in the future
      const { id } = bookOn(daysAgo(ago)).save(punch, {
        employee_id: idOf.get(name),
        date,
        remark: remarks[turn % remarks.length],
        pictures: pictures(photo!, ...(turn % 4 === 1 ? ['note'] : [])),
        videos: turn % 5 === 2 ? JSON.stringify([{ url: '/static/demo/shop.mp4' }]) : '[]',
        attach_list: turn % 6 === 3 ? [note] : [],
        ...(turn % 11 === 7 ? astray : { address, longitude, latitude, status_int: 1 }),
      })
      if (ago > 1 && turn % 9) markAsRead(bookOn(daysAgo(ago)), id)
    })
  }
}
