/** Somewhere the staff may punch. */
export interface Place {
  id: number
  /** 1: only from within the range; 2: from anywhere. */
  is_address_limited: number
  /** In metres, as typed. */
  punch_range: string
  address: string
  longitude: number | string
  latitude: number | string
  address_alias: string
  /** 1 on, 2 off. */
  status: number
  time_list: { begin_time: string; end_time: string }[]
}

export const ranges = [
  { value: 1, label: '限制' },
  { value: 2, label: '不限制' },
]
export const states = [
  { value: 1, label: '开启' },
  { value: 2, label: '关闭' },
]
