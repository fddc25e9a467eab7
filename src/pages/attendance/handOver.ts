import { type Fields, callService } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import { type PageName, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

interface Chosen {
  action: string
  /** The reply's field that holds the rows. */
  rows: string
  fields?: Fields
}

/**
 * Opens a picker of several with what is chosen now, for it to tick. What it sends back is the whole new choice, so it gets
 * everything, whatever a list has loaded of it.
 */
export async function pickFrom(picker: PageName, { action, rows, fields }: Chosen, query: Fields = {}) {
  const chosen: object[] = []
  const size = 100
  for (let pageIndex = 1, count = Infinity; chosen.length < count; pageIndex++) {
    const page = { ...fields, pageSize: size, pageIndex }
    const reply = await callService(EmployeeServiceUrl, action, page, { overlay: true })
    if (!reply) return
    const found: object[] = reply[rows] || []
    chosen.push(...found)
    if (found.length < size) break
    if (pageIndex === 1) count = Number(reply.RecordCount) // some services tell it there alone
  }
  storage.set('dataPremissionList', chosen)
  openPage(picker, query as Record<string, string>)
}
