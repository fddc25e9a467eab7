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
 * Converts uninvoiced bills of a counterparty to rows of the bill picker. `amount_balance` is the amount that isn't invoiced
 * yet; `category_id` and `category_name` are the kind of bill.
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
    0,
  )

/**
 * Loads the bills that aren't invoiced yet. Invoice type and counterparty come from the page's query (`invoice_type`,
 * `payee_id`). Returns the reactive list `bills`, and `record` with the loading state (see `useRecord`). `onLoaded` is
 * called with the loaded bills, for example to preselect amounts.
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
 * Returns the request fields for the bills that an invoice covers: their ids, the invoiced amount of each bill, and their
 * kinds. Each field is a list separated by commas.
 */
export const invoiceBillsRequestFields = (bills: (SettledBill & { category_id?: number | string })[]) => ({
  invoice_data_ids: bills.map(({ id }) => id).join(),
  invoice_amount: bills.map(settledAmount).join(),
  invoice_data_type: bills.map(({ category_id }) => category_id).join(),
})
