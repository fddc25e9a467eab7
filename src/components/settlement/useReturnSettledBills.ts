import { showOverlay } from '@/shell/messages'
import { type PageName, returnResult, replacePage, useTimeout, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { type OpenBill, normalizeSettledAmounts } from './openBills'

type QueryFields = Record<string, string | number | undefined>

/**
 * Returns a function `(bills, extraFields)` for a picker page on which the user enters how much of each open bill to settle.
 * The function closes the picker and passes the bills to a form. The page's query field `nextType` says where that form is.
 * '1': it isn't open yet, so `formPage` opens in place of the picker, with `formQuery` in its query. '2': it is the page
 * below the picker. Any other value: it is two pages below. The form also gets `typeFields` and, if it was open before,
 * `extraFields`.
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
