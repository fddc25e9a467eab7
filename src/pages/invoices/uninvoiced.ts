import { reactive } from 'vue'
import type { RowOf } from '@/common/replies'
import { ContractInvoiceServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { type CancellationRow, settledOf } from '@/components/settling/cancellation'
import { type OpenBill, openBills } from '@/components/settling/openBills'
import { usePage } from '@/shell/pages'

/** A bill as the service tells what of it is still to be invoiced. */
export type Uninvoiced = RowOf<typeof ContractInvoiceServiceUrl, 'GetInvoiceUnOpenedList', 'unopened_list'>

interface Party {
  payee_id?: string
  payee_name?: string
}

/** The same as pickers hand it over: with the sort of bill in the category's place. */
export const toEntries = ({ payee_id, payee_name }: Party, rows: Uninvoiced[]): OpenBill[] =>
  openBills(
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

/** The bills that await an invoice, of the counterparty that the page was opened for. */
export function useUninvoiced(loaded?: (bills: OpenBill[]) => unknown) {
  const { query } = usePage()
  const bills = reactive<OpenBill[]>([])
  const record = useRecord({
    service: ContractInvoiceServiceUrl,
    action: 'GetInvoiceUnOpenedList',
    fields: () => ({ invoice_type: query.invoice_type, payee_id: query.payee_id }),
    loaded({ unopened_list }) {
      bills.splice(0, bills.length, ...toEntries(query, unopened_list))
      loaded?.(bills)
    },
  })
  return { bills, record }
}

/** The bills of an invoice, how much it takes of each, and of which sort they are. */
export const invoiceLists = (bills: (CancellationRow & { category_id?: number | string })[]) => ({
  invoice_data_ids: bills.map(({ id }) => id).join(),
  invoice_amount: bills.map(settledOf).join(),
  invoice_data_type: bills.map(({ category_id }) => category_id).join(),
})
