import type { AttachmentRecord } from '@/shared/attachments'

/** A punch of an employee. */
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
  /** JSON list of { url }. */
  pictures: string
  videos: string
  attach_list: AttachmentRecord[]
  /** In lists: a code from `punchReadStates`. */
  is_read: number
  is_read_cn: string
}

/**
 * Returns the URLs of a punch's pictures or videos, which are stored like '[{"url":"/a.jpg"}]'. Returns [] for invalid text.
 */
export function parseUrls(json: string): string[] {
  try {
    const list: ({ url?: string } | null)[] = JSON.parse(json)
    return list.flatMap((each) => each?.url ?? [])
  } catch {
    return []
  }
}
