import { reactive } from 'vue'
import { FinanceServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { type OpenBill, toOpenBills } from '@/components/settlement/openBills'

/**
 * Loads the open receivables (`cancellation_type` 1) or payables (2) of a counterparty, for a picker in which the user
 * enters how much of each to settle. `record` is the loading state for `<RecordGate>`; until it is ready, `bills` is empty.
 * `initialAmount` is the amount that each bill starts with.
 */
export function useOpenBills(
  cancellation_type: 1 | 2,
  payee_id: string | undefined,
  initialAmount: 0 | '' = '',
) {
  const bills = reactive<OpenBill[]>([])
  const record = useRecord({
    service: FinanceServiceUrl,
    action: 'GetCancellation',
    fields: () => ({ cancellation_type, payee_id }),
    onLoaded: ({ cancellation_list }) => {
      bills.splice(0, bills.length, ...toOpenBills(cancellation_list, initialAmount))
    },
  })
  return { bills, record }
}
