import type { AttachmentRecord } from '@/shared/attachments'

/** One punch of somebody of the staff, as the service tells of it. */
export interface Punch {
  id: number
  employee_name: string
  status_int: number
  status_cn: string
  date: string
  address: string
  longitude: number
  latitude: number
  remark: string
  /** Lists of { url }, as JSON. */
  pictures: string
  videos: string
  attach_list: AttachmentRecord[]
  /** In lists: 1 unread, 2 read. */
  is_read: number
  is_read_cn: string
}

/** The addresses in such a list; none where it can't be read. */
export function urlsIn(json: string): string[] {
  try {
    const list: ({ url?: string } | null)[] = JSON.parse(json)
    return list.flatMap((each) => each?.url ?? [])
  } catch {
    return []
  }
}
