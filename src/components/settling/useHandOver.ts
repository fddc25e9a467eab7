import { showOverlay } from '@/shell/messages'
import { type PageName, returnResult, replacePage, useTimeout, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { type OpenBill, handedOver } from './openBills'

type Given = Record<string, string | number | undefined>

/**
 * Where the chosen amounts go, by the `nextType` that the page was opened with: 1 on to the form that takes this page's
 * place, 2 into the form below, else into the one below the picker of counterparties. All bills go along, and what `kind`
 * they are; `opened` is what the form wants to know besides.
 */
export function useHandOver(form: PageName, kind: Given, opened: Given = {}) {
  const { payee_id, payee_name, nextType } = usePage().query
  const later = useTimeout()
  return (bills: OpenBill[], more: object = {}) => {
    const selectData = handedOver(bills)
    if (nextType !== '1')
      return returnResult(
        { payee_id: Number(payee_id), payee_name, selectData, ...kind, ...more },
        nextType === '2' ? 1 : 2,
      )
    storage.set('check_select_data', selectData)
    const lift = showOverlay()
    later(600, () => {
      lift()
      replacePage(form, { isCompany: 1, payee_id, payee_name, ...kind, ...opened })
    })
  }
}
