import { shallowRef, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'
import { documentTypes } from '@/shared/documents'
import { type Query, usePage } from '@/shell/pages'
import { useAttributeForm } from '../attributeForm/useAttributeForm'
import type { GoodsLine } from '../lines/mergeLines'
import { useFormLines } from '../lines/useFormLines'
import { useDefaultDate } from '../rows/useDefaultDate'
import { headChecks } from './documentHead'
import { documentLineRequestFields, toFormLine, toReturnLine } from './formLines'
import { parseDocumentStart, type FormSide } from './formSides'
import { emptyOrderForm, orderRequestFields, orderPermissions } from './orderForm'
import {
  linkReturnLines,
  toReturnableOrder,
  maxReturnQuantity,
  calculateReturnedCharges,
} from './returnLines'
import { deliversContract } from './tradeSides'
import { useCustomerPrices } from './useCustomerPrices'
import { useGoodsForm } from './useGoodsForm'
import { useLastEmployee } from './useLastEmployee'

/** Initial fields for a member's order. The member was picked on the page before. */
const memberFields = ({ payee_id, payee_name = '' }: Query) => ({
  payee_id: Number(payee_id) || 0,
  payee_name,
  date: getTodayStartDate(),
})

/**
 * Provides the form of a sales or purchase document: its fields and lines, filled as the page's query says, and its save.
 */
export function useDocumentForm(side: FormSide) {
  const page = usePage()
  const start = parseDocumentStart(side, page.query)
  const { op_type, sourceId } = start
  page.title = side.title ?? start.title

  /** Adds an empty discount to sales lines without one. Changes and returns `rows`. */
  const addEmptyDiscounts = (rows: GoodsLine[]) => {
    if (side.name === 'sales')
      for (const line of rows)
        Object.assign(line, { tax_rate: line.tax_rate || 0, tax_rate_price: line.tax_rate_price || 0 })
    return rows
  }
  /** The document that fills the form. Of an order whose goods are returned, only what was not returned before. */
  const loaded = shallowRef<Record<string, any>>({ product_list: [] })
  const isReturnOfOrder =
    start.mode === 'refund' || (start.mode === 'stored' && op_type === documentTypes.return)
  const toLine = (stored: Record<string, any>) =>
    addEmptyDiscounts([(isReturnOfOrder ? toReturnLine : toFormLine)(side, stored)])[0]!
  const lines = useFormLines<GoodsLine>(side.linesKey, (rows) => {
    addEmptyDiscounts(rows)
    if (start.mode === 'refund') rows.splice(0, rows.length, ...linkReturnLines(loaded.value, rows, toLine))
  })
  const custom = useAttributeForm({ channel_id: side.channel_id, data_id: start.customFieldsFrom })

  /** For a document that is created from one of the other side: how its goods are loaded. */
  const conversion = start.mode === 'convert' && side.convert
  const source = conversion ? conversion.from : side
  const { form, attached, record, save } = useGoodsForm({
    head: { ...emptyOrderForm(), ...(side.isForMembers && memberFields(page.query)) },
    load: {
      action: source.loadAction,
      info: source.infoField,
      exists: sourceId > 0,
      allowsDeleted: start.mode !== 'stored',
      fields: () => ({ [source.idField]: sourceId, ...start.loadFields }),
    },
    toFormFields(info) {
      // These lines are new, with the usual prices of their products.
      if (conversion)
        return { product_list: info[conversion.lines].map((line: object) => ({ ...line, id: undefined })) }
      keepEmployeeOf(info.payee_id)
      keepPricesOf(info.payee_id)
      loaded.value = start.mode === 'refund' ? toReturnableOrder(info) : info
      return {
        ...loaded.value,
        have_payee_project: Number(info.payee_project_id) > 0 ? 1 : 0,
        carriage: Number(loaded.value.carriage) || 0,
        discount_amount: Number(loaded.value.discount_amount) || 0,
      }
    },
    lists: {
      product: {
        lines,
        toFormLine: toLine,
        toRequestLine: (line) => documentLineRequestFields(side, start, line),
      },
    },
    custom,
    checks(form) {
      const { warehouse, payee, date, lines: linesCheck, project, department } = headChecks(form, lines.rows)
      return [warehouse, payee, date, linesCheck, ...(side.isForMembers ? [] : [project, department])]
    },
    action: side.saveAction,
    fields: (form) => ({
      ...start.requestFields,
      ...side.fixedRequestFields,
      op_type,
      ...orderRequestFields(side, form, lines.rows),
    }),
    flags: ['update_purchase_list'],
    successMessage: '保存成功',
  })
  // Carriage and discount follow the returned goods until the user changes them.
  watch(
    () => calculateReturnedCharges(loaded.value, lines.rows),
    (charges, previousCharges) => {
      for (const name of ['carriage', 'discount_amount'] as const) {
        const wasChangedByUser = Number(form[name]) !== previousCharges[name]
        if (!wasChangedByUser) form[name] = charges[name]
      }
    },
  )
  if (side.isForMembers && !sourceId) useDefaultDate(form, () => [lines.rows, custom, attached.value])
  const keepEmployeeOf = side.isOlderForm ? () => {} : useLastEmployee(form, side.data_type)
  /** The prices of a return are those of the sale, and the prices of a delivery those of the contract. */
  const keepsPrices = () => op_type === documentTypes.return || deliversContract(record.info)
  const keepPricesOf =
    side.name === 'sales' && !side.isForMembers
      ? useCustomerPrices(form, lines, { comeType: side.comeTypes[op_type], keepsPrices })
      : () => {}
  const permissions = side.isOlderForm
    ? { canSeeAmounts: true, canPay: true }
    : orderPermissions(side, op_type)

  const maxQuantity = (line: GoodsLine) =>
    start.mode === 'refund' ? maxReturnQuantity(loaded.value, line, lines.rows) : Infinity
  return { start, form, attached, custom, lines, maxQuantity, record, permissions, save }
}
