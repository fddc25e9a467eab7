import { ref } from 'vue'
import { joinAttachments, splitAttachments, unfinishedUpload } from '@/shared/attachments'
import { StockServiceUrl } from '@/shared/services'
import { useResultFields } from '@/shell/pages'
import type { AttributeForm } from '../attributeForm/useAttributeForm'
import type { Lines } from '../lines/useLines'
import { type RecordOptions, useRecord } from '../record/useRecord'
import { type Check, type SaveOptions, useSave } from '../save/useSave'

type Row = Record<string, any>

/** Lines of a form, and how a record holds them. */
interface FormList {
  lines: Lines<any>
  /** A line of the form out of a stored one, where they differ. */
  line?: (stored: Row) => object
  /** What is saved of a line. */
  sent: (line: any) => object
}

interface GoodsForm<Head extends object> extends Omit<SaveOptions, 'service' | 'checks' | 'fields'> {
  service?: string
  /** Its fields as nobody has filled them in yet. Pickers write into them by their names. */
  head: Head
  /** The record that it starts with, maybe of another service. Some forms are always new. */
  load?: Pick<RecordOptions, 'action' | 'info' | 'fields' | 'exists' | 'reenters'> & { service?: string }
  /** What it takes of that record, where this isn't the same under the same names. */
  taken?: (info: Row) => Row
  /** By the name that services know them under: `product` comes as `product_list`, and is saved as `product_data`. */
  lists: Record<string, FormList>
  /** The company's own fields. */
  custom?: AttributeForm
  /** How its files are sent; false where it has none. */
  files?: Parameters<typeof joinAttachments>[1] | false
  checks: (form: Head) => Check[]
  /** What is saved besides lines, files and own fields. */
  fields: (form: Head) => Row
}

/**
 * A form about goods: its head, lines and files, the company's own fields, and its save, which looks at uploads and own
 * fields after all other checks. Another button runs the same save with changes: `save.run({ besides: { status: 1 } })`.
 *
 *     const lines = useLines('transfer_select_goods')
 *     const { form, attached, record, save } = useGoodsForm({
 *       head: emptyHead(),
 *       load: { action: 'GetAllocationInfo', info: 'allocationInfo', fields: () => ({ allocationId: id }), exists: id > 0 },
 *       lists: { product: { lines, line: (stored) => ({ … }), sent: (line) => ({ … }) } },
 *       action: 'SaveAllocation',
 *       …
 *     })
 */
export function useGoodsForm<Head extends object>(options: GoodsForm<Head>) {
  const {
    service = StockServiceUrl,
    head,
    load,
    taken,
    lists,
    custom,
    files,
    checks,
    fields,
    ...save
  } = options
  const form = useResultFields(head)
  const attached = ref(splitAttachments())

  const record = useRecord({
    service,
    ...(load ?? { action: '', fields: () => ({}), exists: false }),
    loaded(info) {
      const found = taken?.(info) ?? info
      for (const name of Object.keys(form))
        if (found[name] != null) Object.assign(form, { [name]: found[name] })
      attached.value = splitAttachments(found.attach_list)
      for (const [name, { lines, line = (stored: Row) => stored }] of Object.entries(lists))
        lines.set((found[`${name}_list`] ?? []).map((stored: Row) => line(stored)))
    },
  })

  const saving = useSave({
    ...save,
    service,
    checks: () => [...checks(form as Head), () => unfinishedUpload(attached.value), () => custom?.check()],
    fields: () => ({
      ...fields(form as Head),
      ...(files !== false && joinAttachments(attached.value, files)),
      ...custom?.fields(),
      ...Object.fromEntries(
        Object.entries(lists).map(([name, { lines, sent }]) => [
          `${name}_data`,
          JSON.stringify(lines.rows.map((line) => sent(line))),
        ]),
      ),
    }),
  })
  return { form, attached, record, save: saving }
}
