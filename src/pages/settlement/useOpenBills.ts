import { reactive } from 'vue'
import { FinanceServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { type OpenBill, toOpenBills } from '@/components/settlement/openBills'

/**
 * Loads the open receivables (1) or payables (2) of a counterparty. `bills` is filled when `record` is loaded. `start` is
 * the initial amount to be settled of each.
 */
export function useOpenBills(cancellation_type: 1 | 2, payee_id: string | undefined, start: 0 | '' = '') {
  const bills = reactive<OpenBill[]>([])
  const record = useRecord({
    service: FinanceServiceUrl,
    action: 'GetCancellation',
    fields: () => ({ cancellation_type, payee_id }),
    onLoaded: ({ cancellation_list }) => {
      bills.splice(0, bills.length, ...toOpenBills(cancellation_list, start))
    },
  })
  return { bills, record }
}
