import { type OpenBill, handedOver } from '@/components/settling/openBills'
import { overlay } from '@/shell/messages'
import { type PageName, handBack, replacePage, useLater, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'

/**
 * Where the chosen amounts go, by the `nextType` that the page was opened with: 1 on to the form that takes this page's
 * place, 2 into the form below, else into the one below the picker of counterparties. All bills go along.
 */
export function useHandOver(form: PageName) {
  const { payee_id, payee_name, comeType, nextType } = usePage().query
  const later = useLater()
  return (bills: OpenBill[], have_payee_project: unknown) => {
    const selectData = handedOver(bills)
    if (nextType !== '1')
      return handBack(
        { payee_id: Number(payee_id), payee_name, selectData, comeType, have_payee_project },
        nextType === '2' ? 1 : 2,
      )
    storage.set('check_select_data', selectData)
    const lift = overlay()
    later(600, () => {
      lift()
      replacePage(form, { isCompany: 1, payee_id, payee_name, comeType })
    })
  }
}
