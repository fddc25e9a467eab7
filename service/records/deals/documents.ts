import {
  type DocumentSide,
  calculateDocumentTotals,
  calculateLineTotals,
} from '../../../src/shared/documentTotals'
import {
  type Book,
  type BalanceRule,
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  rowsWithIds,
  money,
  serverOnly,
  price,
  quantity,
  rate,
  refuse,
  round,
  rows,
  text,
  formatAmount,
} from '../../core'
import type { ModuleKey } from '../../../src/shared/rights'
import { concerning } from '../basics/concerning'
import { netAmounts, priceOf } from '../goods/amounts'
import { goods, measured, piecesOf } from '../goods/goodsLines'
import { priceMode, saying } from '../goods/prices'
import { debtFlows } from '../money/debts'
import { commissions } from './commission'
import { delivered } from './contractLedgers'
import { linking, profitable } from './profitLinks'
import { purchaseBill } from './purchaseBills'

// Sales and purchases: orders, their returns, and quotations. Until its money is settled a document moves nothing.

/** How far a document has come. */
export const dealt = { quoted: 0, intended: 1, closed: 2 }

/** How a closed document moves its goods: as the company wanted it when the deal was made. */
export const stockModes = { waits: 1, atOnce: 2, none: 3 }

defineLedger('trade', undefined, { owner: 'record' })
/**
 * What the ledger 'trade' says of a line: the item is the product, the party the counterparty, the quantity in the
 * product's smallest unit, the amount without tax, of sales also without the discount on the whole, its cost as charge.
 * Returns add up like sales; the flow tells them.
 */
export const tradeFlows = {
  sales: { 1: { closed: 1, open: 11 }, 2: { closed: 2, open: 12 } },
  purchase: { 1: { closed: 3, open: 13 }, 2: { closed: 4, open: 14 } },
} as const

/** The same of whole sales: the item is the employee who has made one. */
defineLedger('soldBy', undefined, { owner: 'record' })

/** One line, of a contract too. */
export const tradeLine = {
  ...goods,
  /** Without tax, for one of its unit. */
  sale_price: price,
  /** In percent. */
  tax_rate: rate,
  tax: money,
  /** With tax. */
  amount: price,
  remark: text,
  /** What one of it has cost, as reckoned when the deal was made. */
  cost: serverOnly(price),
  ...commissions,
  /** Of what is bought, the line of the purchase list that it buys. */
  bill_id: int,
}
/** Whether somebody has said what a line has cost (1), and what it brings: see `commissionModes`. */
const corrected = { cost_said: serverOnly(int), commission_mode: serverOnly(int) }
const line = {
  ...tradeLine,
  ...corrected,
  /** Each side has its own price. */
  purchase_price: price,
  /** In a return, the line of the document whose goods come back. */
  refund_product_id: int,
  /** The line of a contract that it delivers. */
  contract_product_id: int,
}

/** What is told of a deal, in an order or a contract. */
export const deal = {
  date,
  ...concerning,
  employee_name: text,
  channel_source_id: idOf('category.channel_source', { isWeak: true }),
  channel_source_name: text,
  remark: text,
  remark_print: text,
  discount_amount: money,
  quantity,
  total_amount: money,
  tax_amount: money,
  /** The names of its products, for the search. */
  goods_names: text,
  /** Whether its quotation sheet was sent, and how its prices have changed since. */
  quote_status: serverOnly(int),
  quoted_price_list: serverOnly(
    rows({ product_name: text, old_price: price, new_price: price, add_time: text, remark: text }),
  ),
  ...profitable,
  attach_list: attachments,
  answers: customFieldValues,
}
/** What the lines of a deal that was taken back have cost and brought, and for which goods. */
const formerLines = rows({
  line_id: int,
  product_id: int,
  unit: text,
  quantity,
  amount: price,
  /** Who has sold it. */
  employee_id: int,
  cost: price,
  ...commissions,
  ...corrected,
  /** How many pieces had left, or come, without serial numbers. */
  moved: quantity,
  /** How many others had got theirs where they lay, or could. -1: nobody knows. */
  nameable: { ...quantity, default: -1 },
})
const packaged = { product_id: idOf('product', { hasFixedName: true }), product_name: text }
/** What was entered for staff besides, likewise. It holds whom it names, as it did while the deal stood. */
const formerCommissions = rows({
  employee_id: idOf('employee'),
  employee_name: text,
  project_id: idOf('project'),
  project_name: text,
  category_id: int,
  category_name: text,
  sponsor_id: int,
  sponsor_name: text,
  date,
  amount: money,
  remark: text,
  data_type_cn: text,
})
/**
 * What the deal of a member has given that was taken back: the points for what was paid in cash or from the balance, by
 * their flow, and the packages, each with its uses and its last day.
 */
const formerCard = {
  former_points: serverOnly(rows({ flow_type: int, amount: money, integral: rate })),
  former_packages: serverOnly(
    rows({
      ...packaged,
      date,
      last_day: date,
      product_list: rows({ ...packaged, spec: text, unit: text, quantity }),
    }),
  ),
}
/** What follows from its lines, besides money. */
export const summed = (lines: { quantity: number; product_name: string }[]) => ({
  quantity: round(
    lines.reduce((sum, { quantity }) => sum + quantity, 0),
    6,
  ),
  goods_names: [...new Set(lines.map(({ product_name }) => product_name))].join(' '),
})

const debtsOf = { sales: 'receivable', purchase: 'payable' }

const shapeOf = (side: DocumentSide) => ({
  /** 1 a sale or purchase, 2 a return. */
  op_type: { ...int, default: 1 },
  order_no: serverOnly(text),
  order_status: { ...int, default: dealt.intended },
  ...deal,
  warehouse_id: idOf('warehouse'),
  warehouse_name: text,
  carriage: money,
  product_list: rowsWithIds(line),
  /** No page tells them: they are there for when the deal is made again. */
  former_lines: serverOnly(formerLines),
  former_commissions: serverOnly(formerCommissions),
  ...formerCard,
  /** The document whose goods come back. */
  relation_id: int,
  /** The one of the other side that it was made from. */
  purchase_id: int,
  sales_id: int,
  /** The contract that it delivers: its money is the contract's. */
  contract_id: idOf(`${side}Contract`),
  is_member_order: int,
  stock_mode: serverOnly(int),
  /** On which day its date was said: one to come sets prices from then on. */
  dated: serverOnly(date),
  /** 2 where the company didn't want its products to show what this purchase has paid. */
  price_mode: serverOnly(int),
  /** The debt that its deal has left, and what is open of it. */
  debt_id: serverOnly(int),
  open_amount: fromLedger(debtsOf[side], 'amount', undefined, 'debt_id'),
  /** What nobody will pay any more, below 0. */
  written_off: fromLedger(debtsOf[side], 'amount', debtFlows.writtenOff, 'debt_id'),
  /** What goods that came back have settled of it, in place of money. Of a return it is below 0. */
  set_off: fromLedger('setOff', 'amount', undefined, 'debt_id'),
})
export type Document = StoredRecord<ReturnType<typeof shapeOf>>
export type DocumentLine = Document['product_list'][number]

const asPriced = (side: DocumentSide) => (line: DocumentLine) => ({
  price: priceOf(side, line),
  rate: line.tax_rate,
  quantity: line.quantity,
})

/** What all of a line has cost, in whole cents: whoever adds lines up comes to the same. */
export const costIn = ({ cost, quantity }: Pick<DocumentLine, 'cost' | 'quantity'>) => round(cost * quantity)

/** The debt of a return is below 0, its total isn't. What was paid too much of either is open below 0. */
export const wayOf = ({ op_type }: { op_type: number }) => (op_type === 2 ? -1 : 1)

/** What is open of a document: all of it before the deal, and nothing of what a contract pays. */
export const openOf = (document: Document) => {
  const { total_amount, open_amount, order_status, contract_id } = document
  if (contract_id) return 0
  return order_status === dealt.closed ? wayOf(document) * open_amount : total_amount
}

const declare = (
  side: DocumentSide,
  title: string,
  approval: number,
  share: number,
  moduleOf: (document: Document) => ModuleKey,
) =>
  defineKind(side, shapeOf(side), {
    title: `${title.slice(0, 2)}单`,
    variantTitles: { 1: title, 2: `${title.slice(0, 2)}退货单` },
    variantField: 'op_type',
    linkDetails: (document) => ({ amount_balance: formatAmount(openOf(document)) }),
    dataset: side,
    module: side === 'sales' ? 'stock_sale_list' : 'stock_purchase_list',
    moduleOf,
    // Whoever may see contracts sees the orders that deliver them, and what members consume is also what was sold to them.
    alternativeViewRights: ({ contract_id, is_member_order }) =>
      contract_id
        ? `contract_list${side === 'sales' ? 1 : 2}.view`
        : is_member_order
          ? 'consume_list.view'
          : undefined,
    shareType: share,
    approvalCode: approval,
    required: {
      warehouse_id: '请选择仓库',
      payee_id: '请选择来往单位',
      date: '请选择时间',
      product_list: '请添加产品',
    },
    searchFields: ['order_no', 'payee_name', 'remark', 'remark_print', 'goods_names'],
    amount: 'total_amount',
    type: 'op_type',
    status: 'order_status',
    number: 'order_no',
    lines: 'product_list',
    parent_id: 'debt_id',
    category_id: 'channel_source_id',
    // What delivers a contract is closed from its save on, and can be changed until approvers have passed it.
    lockReason: ({ order_status, audit_status }) =>
      order_status === dealt.closed && audit_status === 3 ? '该订单已成交,请先变更订单状态' : undefined,
    deriveFields(document, book) {
      const { carriage, discount_amount: discount } = document
      if (carriage < 0 || discount < 0) refuse('运费和折扣金额不能小于0')
      const product_list = measured(book, document.product_list).map((line) => {
        const price = priceOf(side, line)
        if (price < 0 || line.tax_rate < 0) refuse(`[${line.product_name}]的价格和税率不能小于0`)
        if (line.quantity < 0 || (side === 'sales' && !line.quantity))
          refuse(`[${line.product_name}]的数量必须大于0`)
        return { ...line, ...calculateLineTotals(side, asPriced(side)(line)) }
      })
      const sums = calculateDocumentTotals(product_list.map(asPriced(side)), { carriage, discount })
      return {
        product_list,
        ...summed(product_list),
        tax_amount: sums.tax,
        discount_amount: sums.discount,
        total_amount: money.parse(sums.total, '订单总额'),
      }
    },
    ...(side === 'purchase' && {
      costPrices: paidPrices,
      // Older purchases don't know what the company wanted: that is taken to be what it wants now.
      migrateFields: ({ price_mode, dated, order_status, last_modify_time }: Document, book: Book) =>
        order_status === dealt.closed
          ? { price_mode: price_mode || priceMode(book), dated: dated || last_modify_time.slice(0, 10) }
          : {},
    }),
    immediateEffects: (document) => [
      ...document.product_list.flatMap((line) => reserved(side, document, line)),
      // Taken back, its deal delivers nothing until it is saved again.
      ...(document.contract_id && document.order_status === dealt.closed ? delivered(document) : []),
    ],
    effects(document) {
      const { op_type, order_status, payee_id: party, product_list } = document
      if (order_status === dealt.quoted) return []
      const flows = tradeFlows[side][op_type === 2 ? 2 : 1]
      const flow = order_status === dealt.closed ? flows.closed : flows.open
      const amounts = netAmounts(side, document)
      const traded = product_list.map((line, place) => ({
        ledger: 'trade',
        item: line.product_id,
        party,
        quantity: piecesOf(line),
        amount: amounts[place]!,
        charge: costIn(line),
        flow,
      }))
      const sum = (of: 'quantity' | 'amount' | 'charge') =>
        round(
          traded.reduce((total, each) => total + each[of], 0),
          6,
        )
      const sale = { quantity: sum('quantity'), amount: sum('amount'), charge: sum('charge') }
      const bySeller = { ledger: 'soldBy', item: document.employee_id, party, ...sale, flow }
      return [...traded, ...(side === 'sales' ? [bySeller] : []), ...linking(document)]
    },
  })

/** What a purchase has paid: without tax, and before carriage and discount. */
const paidPrices = (purchase: Document) =>
  purchase.op_type === 1 && purchase.order_status === dealt.closed
    ? saying(
        purchase,
        purchase.product_list.map(({ purchase_price: price, ...line }) => ({ ...line, price })),
      )
    : []

/** Only purchases buy what the purchase list wants. */
export const buysWanted = (side: DocumentSide, op_type: number) => side === 'purchase' && op_type === 1

/** What a line takes from its save on: goods that come back can't come back twice, what was bought isn't bought again. */
function reserved(side: DocumentSide, { op_type }: Document, line: DocumentLine): Effect[] {
  const pieces = piecesOf(line)
  return [
    ...(op_type === 1 ? [{ ledger: `${side}.kept`, item: line.id, quantity: pieces }] : []),
    ...(line.refund_product_id
      ? [{ ledger: `${side}.kept`, item: line.refund_product_id, quantity: -pieces }]
      : []),
    ...(line.bill_id && buysWanted(side, op_type)
      ? [{ ledger: 'bought', item: line.bill_id, quantity: 1 }]
      : []),
  ]
}

export const sales = declare('sales', '销售出货单', 11, 4, ({ op_type, order_status, is_member_order }) =>
  Number(is_member_order) === 1
    ? 'member_sale_list'
    : Number(op_type) === 2
      ? 'stock_sale_refund_list'
      : Number(order_status) === dealt.quoted
        ? 'stock_quotation_list'
        : 'stock_sale_list',
)
export const purchase = declare('purchase', '采购进货单', 12, 5, ({ op_type }) =>
  Number(op_type) === 2 ? 'stock_purchase_refund_list' : 'stock_purchase_list',
)

// How much of each line its counterparty has kept: the item is the line.
const kept =
  (told: string): BalanceRule =>
  ({ now, before }) =>
    now.quantity < 0 && now.quantity < before.quantity ? told : undefined
defineLedger('sales.kept', kept('退货数量不能大于销售数量'))
defineLedger('purchase.kept', kept('退货数量不能大于采购数量'))

// The lines of the purchase list that purchases have taken: the item is the line, the quantity 0 or 1.
defineLedger('bought', ({ now, before, item, book }) => {
  if (now.quantity <= 1 || now.quantity <= before.quantity) return
  const wanted = book.find(purchaseBill, item, true)
  const told = wanted ? `[${wanted.product_name}]${wanted.quantity}${wanted.unit}` : '产品'
  return `采购清单中的${told}已被采购,请删除该行`
})
