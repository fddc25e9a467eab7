import { shallowRef, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'
import { type Query, usePage } from '@/shell/pages'
import { useAttributeForm } from '../attributeForm/useAttributeForm'
import type { GoodsLine } from '../lines/mergeLines'
import { useLines } from '../lines/useLines'
import { headChecks } from './documentHead'
import { documentLine, formLine } from './formLines'
import { beginningOf, type FormSide } from './formSides'
import { emptyOrder, orderFields, orderRights } from './order'
import { besides, leftOf, mostBack, refundOf } from './refunds'
import { useGoodsForm } from './useGoodsForm'
import { useLastEmployee } from './useLastEmployee'

/** A member is chosen before the form opens, and served today. */
const ofMember = ({ payee_id, payee_name = '' }: Query) => ({
  payee_id: Number(payee_id) || 0,
  payee_name,
  date: getTodayStartDate(),
})

/** A sale or purchase while it is entered: what its form holds, where that comes from, and how it is saved. */
export function useDocument(side: FormSide) {
  const page = usePage()
  const begins = beginningOf(side, page.query)
  const { op_type, from } = begins
  page.title = side.title ?? begins.title

  /** Lines from a picker have no discount of their own yet. */
  const undiscounted = (rows: GoodsLine[]) => {
    if (side.side === 'sales')
      for (const line of rows)
        Object.assign(line, { tax_rate: line.tax_rate || 0, tax_rate_price: line.tax_rate_price || 0 })
    return rows
  }
  /** What is still there of the order whose goods come back. */
  const order = shallowRef<Record<string, any>>()
  const lineOf = (stored: Record<string, any>) => undiscounted([formLine(side, stored)])[0]!
  const lines = useLines<GoodsLine>(side.key, (rows) => {
    undiscounted(rows)
    if (order.value) rows.splice(0, rows.length, ...besides(order.value, rows, lineOf))
  })
  const custom = useAttributeForm({ channel_id: side.channel_id, data_id: begins.answersOf })

  const convert = begins.way === 'convert' && side.convert
  const source = convert ? convert.from : side
  const { form, attached, record, save } = useGoodsForm({
    head: { ...emptyOrder(), ...(side.members && ofMember(page.query)) },
    load: {
      action: source.get,
      info: source.info,
      exists: from > 0,
      reenters: begins.way !== 'stored',
      fields: () => ({ [source.id]: from, ...(convert && convert.asks) }),
    },
    taken(info) {
      if (convert) return { product_list: info[convert.lines] }
      served(info.payee_id)
      const taken = begins.way === 'refund' ? (order.value = leftOf(info)) : info
      return {
        ...taken,
        have_payee_project: Number(info.payee_project_id) > 0 ? 1 : 0,
        carriage: Number(taken.carriage) || 0,
        discount_amount: Number(taken.discount_amount) || 0,
      }
    },
    lists: {
      product: {
        lines,
        line: lineOf,
        sent: (line) => documentLine(side, begins, line),
      },
    },
    custom,
    checks(form) {
      const { warehouse, payee, date, lines: some, project, department } = headChecks(form, lines.rows)
      return [warehouse, payee, date, some, ...(side.members ? [] : [project, department])]
    },
    action: side.save,
    fields: (form) => ({ ...begins.sent, ...side.sent, op_type, ...orderFields(side, form, lines.rows) }),
    flags: ['update_purchase_list'],
    done: '保存成功',
  })
  // Until somebody types them, they follow the goods that come back.
  watch(
    () => order.value && refundOf(order.value, lines.rows),
    (now, before) => {
      for (const name of ['carriage', 'discount_amount'] as const)
        if (now && before && Number(form[name]) === before[name]) form[name] = now[name]
    },
  )
  const served = side.older ? () => {} : useLastEmployee(form, side.data_type)
  const may = side.older ? { seeMoney: true, pay: true } : orderRights(side, op_type)

  const most = (line: GoodsLine) => (order.value ? mostBack(order.value, line) : Infinity)
  return { begins, form, attached, custom, lines, most, record, may, save }
}
