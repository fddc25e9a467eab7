import { punchPlaceStatuses } from '@/shared/office'

/** Place where employees can punch. */
export interface PunchPlace {
  id: number
  /** 1: only within the range; 2: from anywhere. */
  is_address_limited: number
  /** In metres, as entered. */
  punch_range: string
  address: string
  longitude: number | string
  latitude: number | string
  address_alias: string
  /** A code from `punchPlaceStatuses`. */
  status: number
  time_list: { begin_time: string; end_time: string }[]
}

export const rangeOptions = [
  { value: 1, label: '限制' },
  { value: 2, label: '不限制' },
]
export const statusOptions = [
  { value: punchPlaceStatuses.on, label: '开启' },
  { value: punchPlaceStatuses.off, label: '关闭' },
]
