import type { RecordOf } from '@/common/replies'
import type { StockServiceUrl } from '@/shared/services'
import { documentTypes, type DocumentType } from '@/shared/documents'
import { formatMoney, roundToCents, formatPrice, formatQuantity } from '@/common/numbers'
import { type RecordKind, contractKinds, openRecord } from '@/common/recordPages'
import type { Row } from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type DetailRow, customFieldRows } from '@/components/record/recordView'
import type { DetailSide } from './detailSides'
import { tradeSides, deliversContract } from './tradeSides'

/** A sales or purchase document as the service returns it. */
export type Document = RecordOf<
  typeof StockServiceUrl,
  'GetSalesInfo' | 'GetPurchaseInfo',
  'SalesInfo' | 'purchaseInfo'
>
type Section = { title: string; records: LinkedRecord[] }

const isPositive = (value: unknown) => Number(value) > 0

/**
 * Returns the rows for the detail page of a document, each with label, value and condition.
 * - `first`: rows for the top of the page. `more`: rows for below the goods.
 * - `op_type`: 1 sale or purchase, 2 return.
 * - `canSeeAmounts`: false hides rows with amounts. Hidden rows stay in the arrays, and `<DetailRows>` skips them.
 */
export function documentDetailRows(
  info: Document,
  side: DetailSide,
  op_type: DocumentType,
  canSeeAmounts: boolean,
) {
  const { paid, open } = side.texts[op_type]
  const labels = side.labels ?? {
    employee: side.document.employee,
    channel: '渠道',
    discount: '优惠金额',
    added: '添加时间',
  }
  /** The money of an order that delivers a contract is booked for the contract. */
  const hasOwnMoney = canSeeAmounts && !deliversContract(info)
  const writtenOff = String(info.written_off).replace('-', '') // shown without its sign
  const remarks = [info.remark_print, info.remark].map((text) => text ?? '')
  const first: DetailRow[] = [
    [paid, formatMoney(info.amount), hasOwnMoney],
    [open, formatMoney(info.amount_balance), hasOwnMoney],
    ['坏账金额', formatMoney(writtenOff), canSeeAmounts && Number(writtenOff)],
    ['冲抵金额', formatMoney(info.set_off), canSeeAmounts && Number(info.set_off)],
    ['订单状态', info.order_status_cn],
    ['交易日期', info.date],
  ]
  const more: DetailRow[] = [
    ['订单编号', info.order_no],
    ['仓库', info.warehouse_name],
    [labels.employee, info.employee_name],
    ['子单位', info.payee_project_name],
    ['关联项目', info.project_name],
    ['关联部门', info.department_name],
    [labels.channel, info.channel_source_name],
    ['运费', info.carriage, canSeeAmounts && isPositive(info.carriage)],
    [labels.discount, info.discount_amount, canSeeAmounts && isPositive(info.discount_amount)],
    ...customFieldRows(info),
    ['备注', remarks.join(side.document.isForMembers ? ' ; ' : ';'), remarks.some(Boolean)],
    [labels.added, info.add_time],
  ]
  return { first, more }
}

/**
 * Converts a line of a document to an entry of `<LinkedRecords>`, for the detail page. Without `canSeeAmounts`, prices and
 * amounts are left out.
 */
export function toLineRecord(
  line: Row,
  { document, unit: amountUnit }: DetailSide,
  canSeeAmounts: boolean,
): LinkedRecord {
  const hasTax = Number(line.tax_rate) !== 0
  const specTexts = line.spec || hasTax ? [`规格: ${line.spec || '无'}`] : []
  const taxTexts =
    canSeeAmounts && hasTax
      ? [`税率:${line.tax_rate}%`, `单价(不含税):${formatPrice(line[document.priceField])}`]
      : []
  const quantityText = `${formatQuantity(line.quantity)} ${line.unit}`
  const priceTexts = document.isForMembers
    ? [`${formatPrice(line.sale_price)} * ${quantityText}`, `合计: ${roundToCents(line.amount)}`]
    : [
        `${formatPrice(line.price_include_tax)} * ${quantityText}`,
        `含税合计: ${roundToCents(line.amount_include_tax)}${amountUnit}`,
      ]
  return {
    lines: [
      [line.product_name],
      [...specTexts, ...taxTexts],
      canSeeAmounts ? priceTexts : [`数量: ${quantityText}`],
      isPositive(line.refund_quantity) ? [`退货:${formatQuantity(Number(line.refund_quantity))}`] : [],
      line.remark ? [`备注: ${line.remark}`] : [],
    ].filter((texts) => texts.length),
  }
}

/**
 * Returns the sections of a detail page that list records linked to a document or contract, such as debts and bills.
 * - `op_type`: 1 sale or purchase, 2 return.
 * - `canSeeAmounts`: false hides the amounts of linked orders and returns.
 * - Sections without records are included. `<RecordPage>` hides them.
 */
export function documentRecordSections(
  info: Document,
  side: DetailSide,
  op_type: DocumentType,
  canSeeAmounts: boolean,
): Section[] {
  const { debt, bills, advances, document, contract_type } = side
  const section = (
    title: string,
    rows: Row[] | undefined,
    toRecord: (row: Row) => LinkedRecord,
  ): Section => ({
    title,
    records: (rows ?? []).map(toRecord),
  })

  const toDebtRecord = (row: Row): LinkedRecord => ({
    lines: [
      [`往来单位: ${row.payee_name}`],
      [`类别: ${row.category_name}`, `日期: ${row.date}`],
      [`${debt.word}金额: ${row.amount}元`, `${debt.word}余额: ${row.amount_balance}元`],
      [`详细事项: ${row.remark}`],
    ],
    open: () => openRecord(debt.kind, row.id),
  })
  const toDocumentRecord = (linkedType: DocumentType) => (row: Row) => ({
    lines: [
      [`订单编号: ${row.order_no}`],
      canSeeAmounts ? [`订单金额: ${row.total_amount}`, `${debt.word}余额: ${row.amount_balance}`] : [],
      [`往来单位: ${row.payee_name}`, `日期: ${row.date}`],
      [`数量: ${formatQuantity(row.quantity)}`],
      row.remark ? [`详细事项: ${row.remark}`] : [],
    ].filter((texts) => texts.length),
    open: () => openRecord(document.name, row.id, { op_type: linkedType }),
  })
  const toBillRecord = (kind: RecordKind) => (row: Row) => ({
    lines: [
      [`类别: ${row.category_name}`],
      [`金额: ${row.amount}元`, `日期: ${row.date}`],
      row.detail ? [`详细事项: ${row.detail}`] : [],
    ].filter((texts) => texts.length),
    open: () => openRecord(kind, row.id),
  })
  const toContractRecord = (row: Row) => ({
    lines: [
      [`合同编号: ${row.contract_no}`],
      [`合同金额: ${row.amount}元`, `日期: ${row.date}`],
      row.remark ? [`详细事项: ${row.remark}`] : [],
    ].filter((texts) => texts.length),
    open: () => openRecord(contractKinds[contract_type], row.id),
  })
  const toSerialNumberRecord = (row: Row) => ({
    lines: [[row.product_name], [`序列号: ${row.serial_number}`]],
  })

  return [
    section(debt.title ?? `${debt.word}款`, info[debt.list], toDebtRecord),
    section(bills.title, info[bills.list], toBillRecord(bills.kind)),
    section(advances.title, info[advances.list], toBillRecord(advances.kind)),
    section('退货记录', info.refund_list, toDocumentRecord(documentTypes.return)),
    section('退货来源', info.source_list, toDocumentRecord(documentTypes.order)),
    section('关联合同', info.contract_list, toContractRecord),
    section(side.texts[op_type].serials, info.product_sn_flow, toSerialNumberRecord),
  ]
}

/**
 * Returns the properties of `<ShareMenu>` for a document: what is shared, and the title, text and page of the link.
 * - `op_type`: 1 sale or purchase, 2 return.
 */
export const documentShareLink = (
  info: Document,
  { document, texts, shareText }: DetailSide,
  op_type: DocumentType,
) => ({
  share_type: document.share_type,
  data_id: info.id,
  label: '分享订单',
  // Links to members' orders open the page for all orders, too.
  page: tradeSides[document.name].pages.detail,
  query: { op_type },
  title: texts[op_type].share,
  text: `${info.date} ${info.payee_name}${shareText}`,
})
