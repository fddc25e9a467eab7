import { nextTypes } from './settlementTypes'
import { showOverlay } from '@/shell/messages'
import { type PageName, returnResult, replacePage, useTimeout, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { type OpenBill, normalizeSettledAmounts } from './openBills'

type QueryFields = Record<string, string | number | undefined>

/**
 * Returns a function `(bills, extraFields)` that closes a picker of open bills, and passes the selected bills to a form.
 * `nextType` in the picker's query determines the form:
 * - '1': a new form, the page `formPage`. Its query contains `typeFields` and `formQuery`, but not `extraFields`.
 * - '2': the open form directly below the picker. It receives `typeFields` and `extraFields`, but not `formQuery`.
 * - Otherwise: like '2', but the form is two pages below the picker, because another picker is in between.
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
    const opensNewForm = nextType === String(nextTypes.openForm)
    if (!opensNewForm)
      return returnResult(
        { payee_id: Number(payee_id), payee_name, selectData, ...typeFields, ...extraFields },
        { pagesToClose: nextType === String(nextTypes.returnOnePage) ? 1 : 2 },
      )
    // The new form takes the bills from the storage, see `useSettledBills`.
    storage.set('check_select_data', selectData)
    const hideOverlay = showOverlay()
    later(600, () => {
      hideOverlay()
      replacePage(formPage, {
        isCompany: 1, // the form can't change the counterparty
        payee_id,
        payee_name,
        ...typeFields,
        ...formQuery,
      })
    })
  }
}
