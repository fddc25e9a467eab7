import { ref } from 'vue'
import { joinAttachments, splitAttachments, unfinishedUpload } from '@/common/attachments'
import type { Flag } from '@/common/flagNames'
import { StockServiceUrl } from '@/common/services'
import type { LineKey } from '@/common/comeTypes'
import { emptyHead } from '@/components/documents/documentHead'
import type { GoodsLine } from '@/components/lines/mergeLines'
import { useLines } from '@/components/lines/useLines'
import { useRecord } from '@/components/record/useRecord'
import { type Check, useSave } from '@/components/save/useSave'
import { handsIn, usePage } from '@/shell/pages'

interface GoodsForm {
  key: LineKey
  get: string
  info: string
  save: string
  /** Names the record in requests. */
  id: string
  /** What differs between a stored line and one of the form. */
  line: (stored: Record<string, any>) => Partial<GoodsLine>
  /** What is sent of a line besides its product and unit. */
  sent: (line: GoodsLine) => object
  checks: (form: ReturnType<typeof emptyHead>, rows: GoodsLine[]) => Check[]
  /** The fields of the head besides date, warehouse, employee and remark. */
  more?: (form: ReturnType<typeof emptyHead>) => object
  flag: Flag
  done: string
}

/** A document about goods alone, as stock takes and transfers are: its form, its lines and its save. */
export function useGoodsForm(options: GoodsForm) {
  const id = Number(usePage().query.id) || 0
  const form = handsIn(emptyHead())
  const attached = ref(splitAttachments())
  const lines = useLines(options.key)

  const record = useRecord<Record<string, any>>({
    service: StockServiceUrl,
    action: options.get,
    info: options.info,
    exists: id > 0,
    fields: () => ({ [options.id]: id }),
    loaded(info) {
      for (const name of Object.keys(emptyHead()) as (keyof typeof form)[])
        if (info[name] != null) Object.assign(form, { [name]: info[name] })
      attached.value = splitAttachments(info.attach_list)
      lines.set(
        info.product_list.map((line: Record<string, any>) => {
          const { id: gid, product_id, product_name, spec, unit, ratio, sale_price, allow_decimal } = line
          const known = { gid, id: product_id, product_name, spec, unit, ratio, sale_price, allow_decimal }
          return { ...known, ...options.line(line) } as GoodsLine
        }),
      )
    },
  })

  const save = useSave({
    checks: () => [...options.checks(form, lines.rows), () => unfinishedUpload(attached.value)],
    service: StockServiceUrl,
    action: options.save,
    fields() {
      const { warehouse_id, warehouse_name, date, employee_id, employee_name, remark } = form
      return {
        ...(id && { [options.id]: id }),
        warehouse_id,
        warehouse_name,
        ...options.more?.(form),
        date,
        employee_id,
        employee_name,
        remark,
        ...joinAttachments(attached.value),
        product_data: JSON.stringify(
          lines.rows.map((line) => {
            const { gid, id: product_id, product_name, spec, unit, allow_decimal } = line
            const named = { id: gid || 0, product_id, product_name, spec, unit, allow_decimal }
            return { ...named, ...options.sent(line), remark: '' }
          }),
        ),
      }
    },
    flags: [options.flag],
    done: options.done,
  })
  return { id, form, attached, lines, record, save }
}
