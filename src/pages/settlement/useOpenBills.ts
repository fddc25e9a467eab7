import { reactive } from 'vue'
import { FinanceServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { type OpenBill, openBills } from '@/components/settling/openBills'

/** The open receivables (1) or payables (2) of the counterparty that the page was opened for. */
export function useOpenBills(cancellation_type: 1 | 2, payee_id: string | undefined, start: 0 | '' = '') {
  const bills = reactive<OpenBill[]>([])
  const record = useRecord({
    service: FinanceServiceUrl,
    action: 'GetCancellation',
    fields: () => ({ cancellation_type, payee_id }),
    loaded: ({ cancellation_list }) => {
      bills.splice(0, bills.length, ...openBills(cancellation_list, start))
    },
  })
  return { bills, record }
}
