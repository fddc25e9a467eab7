import { reactive } from 'vue'
import { FinanceServiceUrl } from '@/shared/services'
import type { DebtSideCode } from '@/shared/debts'
import { useRecord } from '@/components/record/useRecord'
import { type OpenBill, toOpenBills } from '@/components/settlement/openBills'

/**
 * Loads the open debts of a counterparty: receivables or payables (`cancellation_type`). `initialAmount` is the amount
 * to settle that each debt starts with. The result contains:
 * - `bills`: the debts as rows of the bill picker, in which the user enters the amounts to settle.
 * - `record`: the loading state for `<RecordGate>`.
 */
export function useOpenBills(
  cancellation_type: DebtSideCode,
  payee_id: string | undefined,
  { initialAmount = '' }: { initialAmount?: 0 | '' } = {},
) {
  const bills = reactive<OpenBill[]>([])
  const record = useRecord({
    service: FinanceServiceUrl,
    action: 'GetCancellation',
    fields: () => ({ cancellation_type, payee_id }),
    onLoaded: ({ cancellation_list }) => {
      bills.splice(0, bills.length, ...toOpenBills(cancellation_list, { initialAmount }))
    },
  })
  return { bills, record }
}
