import { type Fields, callService } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import { type PageName, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

interface SelectionSource {
  action: string
  /** Field of the reply that contains the rows. */
  rows: string
  fields?: Fields
}

/**
 * Opens `picker` with all stored records already selected. If loading the records fails, the picker doesn't open.
 * - `picker`: a page that contains `punchPicker.vue`. Other pages don't show the selection.
 * - `action`: an action of the employee service. It loads the stored records, with the request fields `fields`.
 * - `rows`: the reply's field with the records.
 * - `query`: the query of the picker page.
 */
export async function openPickerWithSelection(
  picker: PageName,
  { action, rows, fields }: SelectionSource,
  query: Fields = {},
) {
  const selected: object[] = []
  const size = 100
  for (let pageIndex = 1, count = Infinity; selected.length < count; pageIndex++) {
    const page = { ...fields, pageSize: size, pageIndex }
    const reply = await callService(EmployeeServiceUrl, action, page, { overlay: true })
    if (!reply) return
    const pageRows: object[] = reply[rows] || []
    selected.push(...pageRows)
    if (pageRows.length < size) break
    if (pageIndex === 1) count = Number(reply.RecordCount) // some services return it only with the first page
  }
  storage.set('dataPremissionList', selected) // the picker reads its selection from here
  openPage(picker, query as Record<string, string>)
}
