import type { RecordOf } from '@/common/replies'
import type { StockServiceUrl } from '@/shared/services'
import { formatMoney, numFilter, formatPrice, formatQuantity } from '@/common/numbers'
import { type RecordKind, contractKinds, openRecord } from '@/common/recordPages'
import type { Row } from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type Fact, answersOf } from '@/components/record/recordView'
import type { DetailSide } from './detailSides'
import { type OpType, documentSides, ofContract } from './documentSides'

/** A sale or purchase as the stock service tells of it. */
export type Document = RecordOf<
  typeof StockServiceUrl,
  'GetSalesInfo' | 'GetPurchaseInfo',
  'SalesInfo' | 'purchaseInfo'
>
type Section = { title: string; records: LinkedRecord[] }

const above0 = (value: unknown) => Number(value) > 0

/** What a document says of itself, first what people look for; its money only to who may see that. */
export function factsOf(info: Document, side: DetailSide, op_type: OpType, money: boolean) {
  const { paid, open } = side.texts[op_type]
  const words = side.words ?? {
    employee: side.document.employee,
    channel: '渠道',
    discount: '优惠金额',
    added: '添加时间',
  }
  /** What delivers a contract is paid there. */
  const owed = money && !ofContract(info)
  const remarks = [info.remark_print, info.remark].map((text) => text ?? '')
  const first: Fact[] = [
    [paid, formatMoney(info.amount), owed],
    [open, formatMoney(info.amount_balance), owed],
    ['坏账金额', formatMoney(String(info.written_off).replace('-', '')), money && Number(info.written_off)],
    ['冲抵金额', formatMoney(info.set_off), money && Number(info.set_off)],
    ['订单状态', info.order_status_cn],
    ['交易日期', info.date],
  ]
  const more: Fact[] = [
    ['订单编号', info.order_no],
    ['仓库', info.warehouse_name],
    [words.employee, info.employee_name],
    ['子单位', info.payee_project_name],
    ['关联项目', info.project_name],
    ['关联部门', info.department_name],
    [words.channel, info.channel_source_name],
    ['运费', info.carriage, money && above0(info.carriage)],
    [words.discount, info.discount_amount, money && above0(info.discount_amount)],
    ...answersOf(info),
    ['备注', remarks.join(side.document.members ? ' ; ' : ';'), remarks.some(Boolean)],
    [words.added, info.add_time],
  ]
  return { first, more }
}

/** A line of goods, as rows of texts that stand side by side. */
export function goodsOf(line: Row, { document, unit }: DetailSide, money: boolean): LinkedRecord {
  const taxed = Number(line.tax_rate) !== 0
  const about = line.spec || taxed ? [`规格: ${line.spec || '无'}`] : []
  const tax =
    money && taxed ? [`税率:${line.tax_rate}%`, `单价(不含税):${formatPrice(line[document.price])}`] : []
  const count = `${formatQuantity(line.quantity)} ${line.unit}`
  const price = document.members
    ? [`${formatPrice(line.sale_price)} * ${count}`, `合计: ${numFilter(line.amount)}`]
    : [
        `${formatPrice(line.price_include_tax)} * ${count}`,
        `含税合计: ${numFilter(line.amount_include_tax)}${unit}`,
      ]
  return {
    lines: [
      [line.product_name],
      [...about, ...tax],
      money ? price : [`数量: ${count}`],
      above0(line.refund_quantity) ? [`退货:${formatQuantity(Number(line.refund_quantity))}`] : [],
      line.remark ? [`备注: ${line.remark}`] : [],
    ].filter((texts) => texts.length),
  }
}

/** The records that a document has led to or comes from, each kind a section of its own. */
export function linkedTo(info: Document, side: DetailSide, op_type: OpType, money: boolean): Section[] {
  const { debt, bills, advances, document, contract_type } = side
  const section = (title: string, rows: Row[] | undefined, show: (row: Row) => LinkedRecord): Section => ({
    title,
    records: (rows ?? []).map(show),
  })

  const owed = (row: Row): LinkedRecord => ({
    lines: [
      [`往来单位: ${row.payee_name}`],
      [`类别: ${row.category_name}`, `日期: ${row.date}`],
      [`${debt.word}金额: ${row.amount}元`, `${debt.word}余额: ${row.amount_balance}元`],
      [`详细事项: ${row.remark}`],
    ],
    open: () => openRecord(debt.kind, row.id),
  })
  const order = (other: OpType) => (row: Row) => ({
    lines: [
      [`订单编号: ${row.order_no}`],
      money ? [`订单金额: ${row.total_amount}`, `${debt.word}余额: ${row.amount_balance}`] : [],
      [`往来单位: ${row.payee_name}`, `日期: ${row.date}`],
      [`数量: ${formatQuantity(row.quantity)}`],
      row.remark ? [`详细事项: ${row.remark}`] : [],
    ].filter((texts) => texts.length),
    open: () => openRecord(document.side, row.id, { op_type: other }),
  })
  const paid = (kind: RecordKind) => (row: Row) => ({
    lines: [
      [`类别: ${row.category_name}`],
      [`金额: ${row.amount}元`, `日期: ${row.date}`],
      row.detail ? [`详细事项: ${row.detail}`] : [],
    ].filter((texts) => texts.length),
    open: () => openRecord(kind, row.id),
  })
  const contract = (row: Row) => ({
    lines: [
      [`合同编号: ${row.contract_no}`],
      [`合同金额: ${row.amount}元`, `日期: ${row.date}`],
      row.remark ? [`详细事项: ${row.remark}`] : [],
    ].filter((texts) => texts.length),
    open: () => openRecord(contractKinds[contract_type], row.id),
  })
  const serial = (row: Row) => ({ lines: [[row.product_name], [`序列号: ${row.serial_number}`]] })

  return [
    section(debt.title ?? `${debt.word}款`, info[debt.list], owed),
    section(bills.title, info[bills.list], paid(bills.kind)),
    section(advances.title, info[advances.list], paid(advances.kind)),
    section('退货记录', info.refund_list, order(2)),
    section('退货来源', info.source_list, order(1)),
    section('关联合同', info.contract_list, contract),
    section(side.texts[op_type].serials, info.product_sn_flow, serial),
  ]
}

/** The link to a document for somebody outside the app, as its menu needs it. */
export const shareOf = (info: Document, { document, texts, shareText }: DetailSide, op_type: OpType) => ({
  share_type: document.share_type,
  data_id: info.id,
  label: '分享订单',
  // Orders of members show there like all others.
  page: documentSides[document.side].pages.detail,
  query: { op_type },
  title: texts[op_type].share,
  text: `${info.date} ${info.payee_name}${shareText}`,
})
