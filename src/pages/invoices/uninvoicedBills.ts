import { reactive } from 'vue'
import type { RowOf } from '@/common/replies'
import { ContractInvoiceServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { type SettledBill, settledAmount } from '@/components/settlement/settledBills'
import { type OpenBill, toOpenBills } from '@/components/settlement/openBills'
import { usePage } from '@/shell/pages'

/** A bill, debt or contract with an amount that is still to be invoiced. */
export type UninvoicedBill = RowOf<
  typeof ContractInvoiceServiceUrl,
  'GetInvoiceUnOpenedList',
  'unopened_list'
>

interface Party {
  payee_id?: string
  payee_name?: string
}

/**
 * Converts uninvoiced bills of a counterparty into rows of the bill picker. `amount_balance` is the amount that isn't
 * invoiced yet.
 */
export const toPickerBills = ({ payee_id, payee_name }: Party, rows: UninvoicedBill[]): OpenBill[] =>
  toOpenBills(
    rows.map((row) => ({
      ...row,
      payee_id,
      payee_name,
      id: row.data_id,
      amount_balance: row.unopened_amount,
      category_id: row.data_type_id,
      category_name: row.data_type_name,
      remark: row.detail,
      add_time: row.date,
    })),
    { initialAmount: 0 },
  )

/**
 * Loads the uninvoiced bills of a counterparty. Takes `payee_id` and `invoice_type` from the page's query. `onLoaded` is
 * called after loading, for example to fill in amounts. Returns:
 * - `bills`: reactive list of the bills, empty until they are loaded
 * - `record`: loading state for `<RecordGate>`
 */
export function useUninvoicedBills(onLoaded?: (bills: OpenBill[]) => unknown) {
  const { query } = usePage()
  const bills = reactive<OpenBill[]>([])
  const record = useRecord({
    service: ContractInvoiceServiceUrl,
    action: 'GetInvoiceUnOpenedList',
    fields: () => ({ invoice_type: query.invoice_type, payee_id: query.payee_id }),
    onLoaded({ unopened_list }) {
      bills.splice(0, bills.length, ...toPickerBills(query, unopened_list))
      onLoaded?.(bills)
    },
  })
  return { bills, record }
}

/**
 * Returns the request fields with the bills that an invoice covers: ids, invoiced amounts and kinds, each joined by commas.
 */
export const invoiceBillsRequestFields = (bills: (SettledBill & { category_id?: number | string })[]) => ({
  invoice_data_ids: bills.map(({ id }) => id).join(),
  invoice_amount: bills.map(settledAmount).join(),
  invoice_data_type: bills.map(({ category_id }) => category_id).join(),
})
