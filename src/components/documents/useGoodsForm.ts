import { ref } from 'vue'
import { joinAttachments, splitAttachments, uploadError } from '@/shared/attachments'
import { StockServiceUrl } from '@/shared/services'
import { useResultFields } from '@/shell/pages'
import type { AttributeForm } from '../attributeForm/useAttributeForm'
import type { FormLines } from '../lines/useFormLines'
import { type RecordOptions, useRecord } from '../record/useRecord'
import { type SaveCheck, type SaveOptions, useSave } from '../save/useSave'

type Row = Record<string, any>

/** Lines of a form, and how they are loaded and saved. */
interface FormList {
  lines: FormLines<any>
  /** Converts a stored line for the form. Without it, the line is used as it is. */
  toFormLine?: (stored: Row) => object
  /** Returns the request fields for a line. */
  toRequestLine: (line: any) => object
}

interface GoodsFormOptions<Head extends object> extends Omit<SaveOptions, 'service' | 'checks' | 'fields'> {
  service?: string
  /** The empty fields of the form. Pickers write their results into them. */
  head: Head
  /** The record that fills the form. Without it, the form is always empty. */
  load?: Pick<RecordOptions, 'action' | 'info' | 'fields' | 'exists' | 'allowsDeleted'> & { service?: string }
  /** Converts the loaded record if its fields have other names than those of the form. */
  toFormFields?: (info: Row) => Row
  /** The form's lists of lines, by name. `product` is loaded from `product_list` and sent as `product_data`. */
  lists: Record<string, FormList>
  /** The company's custom fields. */
  custom?: AttributeForm
  /** How attachments are sent. False for a form without attachments. */
  files?: Parameters<typeof joinAttachments>[1] | false
  checks: (form: Head) => SaveCheck[]
  /** Request fields other than lines, attachments and custom fields. */
  fields: (form: Head) => Row
}

/**
 * Provides a form with lines of goods, such as a stock transfer.
 * - `form`: the fields of the form, without the lines.
 * - `attached`: the attachments.
 * - `record`: the loading state of the stored record, see `useRecord`.
 * - `save.run()`: checks the form and sends it, see `useSave`.
 *
 *     const lines = useFormLines('transfer_select_goods')
 *     const { form, attached, record, save } = useGoodsForm({
 *       // The form when it is empty.
 *       head: { warehouse_id: 0, remark: '' },
 *       // The stored record that fills the form. If `exists` is false, the form stays empty.
 *       load: { action: 'GetAllocationInfo', info: 'allocationInfo', fields: () => ({ allocationId: id }), exists: id > 0 },
 *       // The lines of goods. They are loaded from `product_list` and sent as `product_data`.
 *       lists: { product: { lines, toRequestLine: toStockRequestLine } },
 *       // If a condition is true, its message is shown and the form isn't sent.
 *       checks: (form) => [[!form.warehouse_id, '请选择仓库']],
 *       // The request that saves the form. Lines and attachments are added to its fields.
 *       action: 'SaveAllocation',
 *       fields: (form) => ({ ...form, allocationId: id }),
 *     })
 */
export function useGoodsForm<Head extends object>(options: GoodsFormOptions<Head>) {
  const {
    service = StockServiceUrl,
    head,
    load,
    toFormFields,
    lists,
    custom,
    files,
    checks,
    fields,
    ...saveOptions
  } = options
  const form = useResultFields(head)
  const attached = ref(splitAttachments())

  const record = useRecord({
    service,
    ...(load ?? { action: '', fields: () => ({}), exists: false }),
    onLoaded(info) {
      const fieldsToLoad = toFormFields?.(info) ?? info
      for (const name of Object.keys(form))
        if (fieldsToLoad[name] != null) Object.assign(form, { [name]: fieldsToLoad[name] })
      attached.value = splitAttachments(fieldsToLoad.attach_list)
      for (const [name, { lines, toFormLine = (stored: Row) => stored }] of Object.entries(lists))
        lines.set((fieldsToLoad[`${name}_list`] ?? []).map((stored: Row) => toFormLine(stored)))
    },
  })

  const save = useSave({
    ...saveOptions,
    service,
    checks: () => [...checks(form as Head), () => uploadError(attached.value), () => custom?.findError()],
    fields: () => ({
      ...fields(form as Head),
      ...(files !== false && joinAttachments(attached.value, files)),
      ...custom?.requestFields(),
      ...Object.fromEntries(
        Object.entries(lists).map(([name, { lines, toRequestLine }]) => [
          `${name}_data`,
          JSON.stringify(lines.rows.map((line) => toRequestLine(line))),
        ]),
      ),
    }),
  })
  return { form, attached, record, save }
}
