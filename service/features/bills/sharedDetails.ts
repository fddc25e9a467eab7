import type { DocumentSide } from '../../../src/shared/documentTotals'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { formatPrice, formatQuantity } from '../../../src/shared/rounding'
import type { Context } from '../../actions'
import { type Kind, formatAmount, round, titleOf } from '../../core'
import type { Contract } from '../../records/deals/contracts'
import { listDealMoney } from '../../records/deals/dealMoney'
import { toDocumentReply } from '../../records/deals/documentReply'
import type { Document } from '../../records/deals/documents'
import { type TradeSide, tradeSides } from '../../records/deals/tradeSides'
import { linePrice } from '../../records/goods/lineAmounts'
import type { Bill } from '../../records/money/bills'

// What people outside the company see of a record that was shared with them. Costs, profits, accounts, employees, approvals,
// internal remarks and files are left out.

type LabelledText = [label: string, text: string]

/** Describes a bill, a sales or purchase document, or a contract. Rows without a text aren't shown. */
export function describeForOthers(context: Context, kind: Kind, record: any) {
  const title = titleOf(kind, record)
  for (const side of Object.values(tradeSides)) {
    if (kind.name === side.kind.name) return { title, ...describeDocument(side, record) }
    if (kind.name === side.contract.kind.name) return { title, ...describeContract(context, side, record) }
  }
  return { title, ...describeBill(record) }
}

const describeBill = (bill: Bill) => ({
  total_amount: formatAmount(bill.money),
  rows: [
    ['日期', bill.date],
    ['来往单位', bill.payee_name],
    ['子单位', bill.payee_project_name],
    ['类别', bill.category_name],
    ['详细事项', bill.detail],
  ] satisfies LabelledText[],
  product_list: [],
  sums: [],
})

function describeDocument(side: TradeSide, document: Document) {
  const { order_no, order_status, op_type, contract_id, written_off } = document
  const { amount, amount_balance, set_off, order_status_cn } = toDocumentReply(side, document)
  const isMoneyReceived = (side.name === 'sales') === (op_type === documentTypes.order)
  // An order that delivers a contract is paid with the contract.
  const hasPayments = order_status === orderStatuses.closed && !contract_id
  return {
    ...(order_status === orderStatuses.quotation && { title: order_status_cn }),
    ...describeDeal(document, order_no, side.name, [
      [isMoneyReceived ? '已收金额' : '已付金额', hasPayments ? amount : ''],
      ['冲抵金额', Number(set_off) ? set_off : ''],
      ['减免金额', written_off ? formatAmount(Math.abs(written_off)) : ''],
      [isMoneyReceived ? '应收余额' : '应付余额', hasPayments ? amount_balance : ''],
    ]),
  }
}

function describeContract(context: Context, side: TradeSide, contract: Contract) {
  const ofContract = { where: { contract_id: contract.id } }
  const { paid } = listDealMoney(
    context,
    side,
    context.book.all(side.bills.kind, ofContract),
    context.book.all(side.debts.kind, ofContract),
  )
  // The lines of all contracts have their price in the same field as those of sales.
  return describeDeal(contract, contract.contract_no, 'sales', [
    [side.name === 'sales' ? '已收金额' : '已付金额', formatAmount(paid)],
  ])
}

/** Describes what documents and contracts have in common. `priceSide` says which field of the lines contains the price. */
function describeDeal(
  deal: Document | Contract,
  number: string,
  priceSide: DocumentSide,
  payments: LabelledText[],
) {
  const carriage = 'carriage' in deal ? deal.carriage : 0
  return {
    total_amount: formatAmount(deal.total_amount),
    rows: [
      ['单号', number],
      ['日期', deal.date],
      ['来往单位', deal.payee_name],
      ['子单位', deal.payee_project_name],
      ['备注', deal.remark_print],
    ] satisfies LabelledText[],
    product_list: deal.product_list.map((line) => ({
      product_name: line.product_name,
      spec: line.spec,
      quantity: `${formatQuantity(line.quantity)} ${line.unit}`,
      price: `${formatPrice(round(linePrice(priceSide, line) * (1 + line.tax_rate / 100), 8))}`,
      amount: formatAmount(line.amount),
    })),
    sums: [
      ['运费', carriage ? formatAmount(carriage) : ''],
      ['优惠金额', deal.discount_amount ? formatAmount(-deal.discount_amount) : ''],
      ['合计', formatAmount(deal.total_amount)],
      ...payments,
    ] satisfies LabelledText[],
  }
}
