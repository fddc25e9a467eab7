import { computed, ref, watch } from 'vue'
import { joinAttachments, splitAttachments, unfinishedUpload } from '@/common/attachments'
import { ask } from '@/common/serviceClient'
import { StockServiceUrl } from '@/common/services'
import { getPms } from '@/common/session'
import { handsIn, onShow, replacePage, usePage } from '@/shell/pages'
import { useAttributeForm } from '../attributeForm/useAttributeForm'
import type { GoodsLine } from '../lines/mergeLines'
import { useLines } from '../lines/useLines'
import { useRecord } from '../record/useRecord'
import { type Check, useSave } from '../save/useSave'
import { emptyHead, headChecks } from './documentHead'
import { documentLines, formLine, payeeSummary, sumsOf } from './formLines'
import { beginningOf, type FormSide } from './formSides'

const headNames = Object.keys(emptyHead()) as (keyof ReturnType<typeof emptyHead>)[]

/** A sale or purchase while it is entered: what its form holds, where that comes from, and how it is saved. */
export function useDocument(side: FormSide) {
  const page = usePage()
  const begins = beginningOf(side, page.query)
  const { way, op_type, from } = begins
  page.title = begins.title

  const form = handsIn({
    ...emptyHead(),
    carriage: 0 as number | string,
    discount_amount: 0 as number | string,
  })
  const attached = ref(splitAttachments())
  const custom = useAttributeForm({ channel_id: side.channel_id, data_id: begins.answersOf })

  /** Lines from a picker have no discount of their own yet. */
  const undiscounted = (rows: GoodsLine[]) => {
    if (side.side === 'sales')
      for (const line of rows)
        Object.assign(line, { tax_rate: line.tax_rate || 0, tax_rate_price: line.tax_rate_price || 0 })
    return rows
  }
  const lines = useLines<GoodsLine>(side.key, undiscounted)
  const takeLines = (stored?: Record<string, any>[]) =>
    lines.set(undiscounted((stored ?? []).map((line) => formLine(side, line))))

  const { convert } = side
  const record = useRecord<Record<string, any>>({
    service: StockServiceUrl,
    exists: from > 0,
    ...(way === 'convert'
      ? {
          action: convert.from.get,
          info: convert.from.info,
          fields: () => ({ [convert.from.id]: from, ...convert.asks }),
          loaded: (info) => takeLines(info[convert.lines]),
        }
      : {
          action: side.get,
          info: side.info,
          fields: () => ({ [side.id]: from }),
          loaded(info) {
            payee = Number(info.payee_id)
            for (const name of headNames) if (info[name] != null) Object.assign(form, { [name]: info[name] })
            form.have_payee_project = Number(info.payee_project_id) > 0 ? 1 : 0
            form.carriage = Number(info.carriage) || 0
            form.discount_amount = Number(info.discount_amount) || 0
            attached.value = splitAttachments(info.attach_list)
            takeLines(info.product_list)
          },
        }),
  })

  // Whoever has served a counterparty last probably does so again.
  let payee = 0
  async function findEmployee() {
    const payee_id = Number(form.payee_id)
    if (payee_id === payee) return
    payee = payee_id
    if (!(payee_id > 0) || side.older) return
    const reply = await ask(
      StockServiceUrl,
      'GetLastPayeeEmployee',
      { payee_id, order_type: side.data_type },
      { refused: 'silent', failed: 'silent' },
    )
    if (reply?.employee_id == null || Number(form.payee_id) !== payee_id) return
    form.employee_id = reply.employee_id
    form.employee_name = reply.employee_name
  }
  onShow(findEmployee)

  const { module } = side.kinds[op_type]
  const may = {
    seeMoney: side.older || getPms(module, 'viewfinanceinfo') === 1,
    pay: side.older || getPms(module, 'payment') === 1,
  }

  const sums = computed(() =>
    sumsOf(side, lines.rows, { carriage: form.carriage, discount: form.discount_amount }),
  )
  /** A discount never takes off more than there is, also while it is typed. */
  function capDiscount() {
    if (Number(form.discount_amount) > sums.value.discount) form.discount_amount = sums.value.discount
  }
  watch(() => sums.value.goods, capDiscount)
  // The box shows what was typed before it is corrected, or it would not notice.
  watch(() => form.discount_amount, capDiscount, { flush: 'post' })

  function checks(): Check[] {
    const { warehouse, payee, date, lines: some, project, department } = headChecks(form, lines.rows)
    const unsupplied = lines.rows.some((line) => !Number(line.payee_id) || !line.payee_name)
    return [
      warehouse,
      ...(side.batch ? [] : [payee]),
      date,
      some,
      project,
      department,
      [side.batch && unsupplied, '默认供应商不能为空'],
      () => unfinishedUpload(attached.value),
      custom.check,
    ]
  }

  function fields() {
    const { have_payee_project, to_warehouse_id, to_warehouse_name, ...head } = form
    const product_data = documentLines(side, begins, lines.rows)
    return {
      ...begins.sent,
      op_type,
      ...head,
      channel_source_id: head.channel_source_id || 0,
      carriage: Number(form.carriage) || 0,
      discount_amount: sums.value.discount,
      ...joinAttachments(attached.value),
      ...custom.fields(),
      ...(side.batch && { payee_summary_list: JSON.stringify(payeeSummary(product_data)) }),
      product_data: JSON.stringify(product_data),
    }
  }

  const save = useSave({
    checks,
    service: StockServiceUrl,
    action: side.save,
    fields,
    flags: ['update_purchase_list'],
    done: '保存成功',
  })
  /** Saves, and goes on to what is paid of it. */
  const saveAndPay = () =>
    save.run({
      doneMs: 1000,
      delay: 1000,
      then: ({ id }) => replacePage(side.pages.finance, { [side.id]: id, op_type }),
    })

  return { begins, form, attached, custom, lines, record, may, sums, capDiscount, save, saveAndPay }
}
