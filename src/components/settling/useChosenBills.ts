import { computed, reactive } from 'vue'
import { useResultFields, onShow, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { type CancellationRow, cancellationLists, sumSettled } from './cancellation'

/**
 * The debts that a form settles: a picker writes them into the form, or has left them in the storage as it gave way to
 * it. Without any there is nothing to save.
 */
export function useChosenBills() {
  const { query } = usePage()
  const picked = useResultFields({ comeType: query.comeType ?? 0, selectData: [] as CancellationRow[] })
  const chosen = reactive({
    /** The form was opened for one counterparty: only its bills can be chosen anew. */
    isCompany: query.isCompany === '1',
    sum: computed(() => sumSettled(picked.selectData)),
    count: computed(() => picked.selectData.length),
    /** What the counterparty is called on the form. */
    called: (payee_name: string) =>
      payee_name && Number(picked.comeType) > 0 ? `${payee_name}(核销金额:${chosen.sum}元)` : payee_name,
    bills: computed(() => picked.selectData),
    fields: () => cancellationLists(picked.selectData),
    forget() {
      chosen.isCompany = false
      Object.assign(picked, { comeType: 0, selectData: [] })
    },
  })
  onShow(() => {
    const left = chosen.isCompany ? storage.get<CancellationRow[]>('check_select_data', []) : []
    if (!left.length) return
    picked.selectData = left
    storage.set('check_select_data', '')
  })
  return chosen
}
