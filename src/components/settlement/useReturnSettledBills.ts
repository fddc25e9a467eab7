import { showOverlay } from '@/shell/messages'
import { type PageName, returnResult, replacePage, useTimeout, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { type OpenBill, normalizeSettledAmounts } from './openBills'

type QueryFields = Record<string, string | number | undefined>

/**
 * Returns a function that passes the selected bills from a picker page to a form, with their amounts. The page's query field
 * `nextType` decides which form: 1 opens `formPage` in place of the picker, 2 is the form below the picker, and any other
 * value the form two pages below. `typeFields` say what kind of bills they are and are always passed; `formQuery` only to a
 * new form.
 */
export function useReturnSettledBills(
  formPage: PageName,
  typeFields: QueryFields,
  formQuery: QueryFields = {},
) {
  const { payee_id, payee_name, nextType } = usePage().query
  const later = useTimeout()
  return (bills: OpenBill[], extraFields: object = {}) => {
    const selectData = normalizeSettledAmounts(bills)
    if (nextType !== '1')
      return returnResult(
        { payee_id: Number(payee_id), payee_name, selectData, ...typeFields, ...extraFields },
        nextType === '2' ? 1 : 2,
      )
    storage.set('check_select_data', selectData)
    const hideOverlay = showOverlay()
    later(600, () => {
      hideOverlay()
      replacePage(formPage, { isCompany: 1, payee_id, payee_name, ...typeFields, ...formQuery })
    })
  }
}
