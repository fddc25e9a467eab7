import { computed, reactive } from 'vue'
import { useResultFields, onShow, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { type SettledBill, settlementRequestFields, sumSettledAmounts } from './settledBills'

/**
 * Provides the debts or bills that a form settles, after the user has selected them on a picker page. Returns a reactive
 * object:
 * - `bills`, their `count`, and the `sum` of their amounts in yuan. Without a selection, they are [], 0 and 0.
 * - `requestFields()` returns the fields to send when the form is saved.
 * - `clear()` removes the bills, for a form that stays open for the next record.
 */
export function useSettledBills() {
  const { query } = usePage()
  const results = useResultFields({ comeType: query.comeType ?? 0, selectData: [] as SettledBill[] })
  const settled = reactive({
    /** Whether the form was opened for one counterparty. The user can then change the bills, but not the counterparty. */
    isCompany: query.isCompany === '1',
    sum: computed(() => sumSettledAmounts(results.selectData)),
    count: computed(() => results.selectData.length),
    /** The counterparty's name for the form, with the settled amount. */
    payeeLabel(payee_name: string): string {
      const settlesBills = Number(results.comeType) > 0
      return payee_name && settlesBills ? `${payee_name}(核销金额:${settled.sum}元)` : payee_name
    },
    bills: computed(() => results.selectData),
    requestFields: () => settlementRequestFields(results.selectData),
    clear() {
      settled.isCompany = false
      Object.assign(results, { comeType: 0, selectData: [] })
    },
  })
  // A picker that opens the form as a new page leaves the selected bills in the storage.
  onShow(() => {
    const selectedBills = settled.isCompany ? storage.get<SettledBill[]>('check_select_data', []) : []
    if (!selectedBills.length) return
    results.selectData = selectedBills
    storage.set('check_select_data', '')
  })
  return settled
}
