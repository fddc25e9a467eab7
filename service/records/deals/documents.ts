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
  anyBalance,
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
import { auditStatuses, approvalCodes } from '../../../src/shared/approvals'
import { documentTypes, isReturn, orderStatuses } from '../../../src/shared/documents'
import { shareTypes } from '../../../src/shared/shares'
import { accountingDimensions } from '../masterData/accountingDimensions'
import { netLineAmounts, linePrice } from '../goods/lineAmounts'
import {
  goodsLineFields,
  resolveLineUnits,
  quantityInBaseUnit,
  stockMovementQuantity,
} from '../goods/goodsLines'
import { cancelledGoodsRows } from '../goods/stockSteps'
import { toPriceEntries } from '../goods/priceHistory'
import { hasAverageCosts, isBelow0 } from '../goods/stockLedger'
import { debtFlows } from '../money/debts'
import { commissionFields, commissionModes } from './commissions'
import { contractDeliveryEffects } from './contractLedgers'
import { profitLinkEffects, profitFields } from './profitLinks'
import { purchaseListEffects } from './purchaseBills'
import { roundingDifferenceLookup } from './returnRounding'
import { keptQuantityLookup } from './sentBackGoods'

// Documents: sales, purchases, their returns, and quotations. A document moves goods and money only when it is closed.

/** How a closed document moves its goods. The document stores it, so that later changes of the setting don't affect it. */
export const stockModes = { byStockStep: 1, immediate: 2, none: 3 }

defineLedger('trade', anyBalance, { owner: 'record', determinesCosts: hasAverageCosts })
/**
 * Flows of the ledger 'trade': by side, by `op_type`, and for closed and open documents. A posting of a line contains the
 * product as item, the counterparty as party, the quantity in base units, the amount without tax and without the discount on
 * the document, and the cost as charge. Returns post positive values; only the flow distinguishes them.
 */
export const tradeFlows = {
  sales: { [documentTypes.order]: { closed: 1, open: 11 }, [documentTypes.return]: { closed: 2, open: 12 } },
  purchase: {
    [documentTypes.order]: { closed: 3, open: 13 },
    [documentTypes.return]: { closed: 4, open: 14 },
  },
} as const

/** Totals of whole sales documents. The item is the employee who has sold the goods. */
defineLedger('soldBy', anyBalance, { owner: 'record' })

/** Fields that the lines of documents and contracts have in common. */
export const dealLineFields = {
  ...goodsLineFields,
  /** Price of one unit, without tax. */
  sale_price: price,
  /** In percent. */
  tax_rate: rate,
  tax: money,
  /** With tax. */
  amount: price,
  remark: text,
  /** Cost price of one unit, see `soldCost`. */
  cost: serverOnly(price),
  /** 1: a user has entered the cost price. */
  cost_said: serverOnly(int),
  ...commissionFields,
  /** Line of the purchase list that it buys. */
  bill_id: int,
}
const documentLineFields = {
  ...dealLineFields,
  /** A code from `commissionModes`. */
  commission_mode: serverOnly(int),
  /** Purchases have their own price field. */
  purchase_price: price,
  /** In a return: the line of the original document. */
  refund_product_id: int,
  /** In the return of used packages: share of their cost that is left with the remaining uses. */
  cost_share: serverOnly({ ...rate, default: 1 }),
  /** In the return that takes the last goods of a line: cents that it adds to tax and amount, see `returnRounding.ts`. */
  tax_difference: serverOnly(money),
  amount_difference: serverOnly(money),
  /** Line of the contract that it delivers. */
  contract_product_id: int,
}

/** Fields that documents and contracts have in common. */
export const dealFields = {
  date,
  ...accountingDimensions,
  employee_name: text,
  channel_source_id: idOf('category.channel_source', { isWeak: true }),
  channel_source_name: text,
  remark: text,
  remark_print: text,
  discount_amount: money,
  quantity,
  total_amount: money,
  tax_amount: money,
  /** Names of all products, for the search. */
  goods_names: text,
  /** Whether a quotation was sent, and how prices have changed since. */
  quote_status: serverOnly(int),
  quoted_price_list: serverOnly(
    rows({ product_name: text, old_price: price, new_price: price, add_time: text, remark: text }),
  ),
  ...profitFields,
  attach_list: attachments,
  answers: customFieldValues,
}
/** Goods that had moved without serial numbers before the document was reopened. */
const formerLineRows = rows({
  product_id: int,
  /** Number of pieces that had moved without serial number. */
  moved: quantity,
  /**
   * Serial numbers that the product's stock could have had when the document was reopened. If more are assigned at the next
   * closing, some belong to its pieces. -1: unknown.
   */
  nameable: { ...quantity, default: -1 },
})
/**
 * Manual commissions before the document was reopened. They still reference employees and projects, so that these can't be
 * deleted.
 */
const formerCommissionRows = rows({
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
/** Returns the total `quantity` of lines, and `goods_names`: each product name once, separated by spaces. */
export const summarizeLines = (lines: { quantity: number; product_name: string }[]) => ({
  quantity: round(
    lines.reduce((sum, { quantity }) => sum + quantity, 0),
    6,
  ),
  goods_names: [...new Set(lines.map(({ product_name }) => product_name))].join(' '),
})

const debtLedgers = { sales: 'receivable', purchase: 'payable' }

const documentShape = (side: DocumentSide) => ({
  /** A code from `documentTypes`. */
  op_type: { ...int, default: documentTypes.order },
  order_no: serverOnly(text),
  order_status: { ...int, default: orderStatuses.tentative },
  ...dealFields,
  warehouse_id: idOf('warehouse'),
  warehouse_name: text,
  carriage: money,
  product_list: rowsWithIds(documentLineFields),
  /** Server-only: they are restored when the document is closed again. */
  former_lines: serverOnly(formerLineRows),
  former_commissions: serverOnly(formerCommissionRows),
  /** Points that the member had earned for cash and balance, each with their flow and the paid amount. */
  former_points: serverOnly(rows({ flow_type: int, amount: money, integral: rate })),
  /** Document whose goods are returned. */
  relation_id: int,
  /** Document of the other side from which it was created. */
  purchase_id: int,
  sales_id: int,
  /** Contract that it delivers. Then money is booked for the contract only. */
  contract_id: idOf(`${side}Contract`),
  is_member_order: int,
  stock_mode: serverOnly(int),
  /** In a closed return: goods that the original document had not shipped or received by then. */
  cancelled_goods: serverOnly(cancelledGoodsRows),
  /** 2: this purchase doesn't change the prices that its products show. */
  price_mode: serverOnly(int),
  /** Debt that was booked when the document was closed, and its open amount. */
  debt_id: serverOnly(int),
  open_amount: fromLedger(debtLedgers[side], 'amount', { itemField: 'debt_id' }),
  /** Amount that was written off, negative. */
  written_off: fromLedger(debtLedgers[side], 'amount', { flow: debtFlows.writtenOff, itemField: 'debt_id' }),
  /** Amount that was settled by returned goods. Negative in a return. */
  set_off: fromLedger('setOff', 'amount', { itemField: 'debt_id' }),
})
export type Document = StoredRecord<ReturnType<typeof documentShape>>
export type DocumentLine = Document['product_list'][number]

const toPricedLine = (side: DocumentSide) => (line: DocumentLine) => ({
  price: linePrice(side, line),
  rate: line.tax_rate,
  quantity: line.quantity,
  taxDifference: line.tax_difference,
  amountDifference: line.amount_difference,
})

/** Returns the cost of a whole line in yuan. It is rounded to cents, so that sums of lines agree everywhere. */
export const calculateLineCost = ({ cost, quantity }: Pick<DocumentLine, 'cost' | 'quantity'>) =>
  round(cost * quantity)

/**
 * Returns -1 for a return and 1 for other documents. The total of a return is positive, but its debt and open amount are
 * negative.
 */
export const documentSign = (document: { op_type: number }) => (isReturn(document) ? -1 : 1)

/**
 * Returns the unpaid amount of a document in yuan, negative if too much was paid.
 * - Before the document is closed, this is its total.
 * - For an order that delivers a contract, this is 0, since the contract is paid instead.
 */
export const openDocumentAmount = (document: Document) => {
  const { total_amount, open_amount, order_status, contract_id } = document
  if (contract_id) return 0
  return order_status === orderStatuses.closed ? documentSign(document) * open_amount : total_amount
}

/** Reserves the goods that a closed document ships, until its stock steps do so. Goods that a return cancels are free again. */
function pendingGoodsEffects(side: DocumentSide, document: Document): Effect[] {
  const { order_status, stock_mode, warehouse_id, product_list, cancelled_goods } = document
  if (order_status !== orderStatuses.closed || stock_mode === stockModes.none) return []
  const shipsGoods = isReturn(document) === (side === 'purchase')
  const shippedLines = shipsGoods ? product_list : []
  return [
    ...shippedLines.map((line) => ({
      ledger: 'reserved',
      item: line.product_id,
      party: warehouse_id,
      quantity: stockMovementQuantity(line),
    })),
    ...cancelled_goods.flatMap(({ line_id, original_line_id, product_id, warehouse_id, quantity }) => [
      { ledger: 'cancelled', item: line_id, quantity },
      { ledger: 'cancelled', item: original_line_id, quantity },
      { ledger: 'reserved', item: product_id, party: warehouse_id, quantity: -quantity },
    ]),
  ]
}

const defineDocumentKind = (
  side: DocumentSide,
  title: string,
  approvalCode: number,
  shareType: number,
  moduleOf: (document: Document) => ModuleKey,
) =>
  defineKind(side, documentShape(side), {
    title: `${title.slice(0, 2)}单`,
    variantTitles: { [documentTypes.order]: title, [documentTypes.return]: `${title.slice(0, 2)}退货单` },
    variantField: 'op_type',
    linkDetails: (document) => ({ amount_balance: formatAmount(openDocumentAmount(document)) }),
    dataset: side,
    module: side === 'sales' ? 'stock_sale_list' : 'stock_purchase_list',
    moduleOf,
    // Users who can view contracts also see the orders that deliver them. Users who can view what members consume also see
    // members' orders.
    alternativeViewRights({ contract_id, is_member_order }) {
      if (contract_id) return side === 'sales' ? 'contract_list1.view' : 'contract_list2.view'
      return is_member_order ? 'consume_list.view' : undefined
    },
    shareType,
    approvalCode,
    required: {
      warehouse_id: '请选择仓库',
      payee_id: '请选择来往单位',
      date: '请选择时间',
      product_list: '请添加产品',
    },
    searchFields: ['order_no', 'payee_name', 'payee_project_name', 'remark', 'remark_print', 'goods_names'],
    amount: 'total_amount',
    type: 'op_type',
    status: 'order_status',
    number: 'order_no',
    lines: 'product_list',
    parent_id: 'debt_id',
    category_id: 'channel_source_id',
    isPlanned: ({ order_status }) => order_status !== orderStatuses.closed,
    // An order that delivers a contract is closed as soon as it is saved, and can be changed until it is approved.
    lockReason: ({ order_status, audit_status }) =>
      order_status === orderStatuses.closed && audit_status === auditStatuses.approved
        ? '该订单已成交,请先变更订单状态'
        : undefined,
    deriveFields(document, book) {
      const { carriage, discount_amount: discount } = document
      if (carriage < 0 || discount < 0) refuse('运费和折扣金额不能小于0')
      const findRoundingDifference = roundingDifferenceLookup(book, side, document)
      const product_list = resolveLineUnits(book, document.product_list).map((storedLine, index) => {
        // While its product and unit stay the same, a stored line is still the same object, and keeps what a user has entered.
        const hasNewGoods = storedLine !== document.product_list[index]
        const line = {
          ...storedLine,
          ...(hasNewGoods && {
            cost: 0,
            cost_said: 0,
            cost_share: 1,
            commission_mode: commissionModes.calculated,
          }),
          ...findRoundingDifference(storedLine),
        }
        const price = linePrice(side, line)
        if (price < 0 || line.tax_rate < 0) refuse(`[${line.product_name}]的价格和税率不能小于0`)
        if (line.quantity < 0 || (side === 'sales' && !line.quantity))
          refuse(`[${line.product_name}]的数量必须大于0`)
        return { ...line, ...calculateLineTotals(side, toPricedLine(side)(line)) }
      })
      const sums = calculateDocumentTotals(product_list.map(toPricedLine(side)), { carriage, discount })
      return {
        product_list,
        ...summarizeLines(product_list),
        tax_amount: sums.tax,
        discount_amount: sums.discount,
        total_amount: money.parse(sums.total, '订单总额'),
      }
    },
    ...(side === 'purchase' && {
      costPrices: purchasePrices,
      repricedRecord: ({ relation_id }: Document) => relation_id,
    }),
    immediateEffects: (document) => [
      ...document.product_list.flatMap((line) => keptQuantityEffects(side, document, line)),
      ...(usesPurchaseList(side, document.op_type) ? purchaseListEffects(document.product_list) : []),
      // A reopened document delivers nothing until it is closed again.
      ...(document.contract_id && document.order_status === orderStatuses.closed
        ? contractDeliveryEffects(document)
        : []),
    ],
    effects(document) {
      const { op_type, order_status, payee_id: party, product_list } = document
      if (order_status === orderStatuses.quotation) return []
      const flows =
        tradeFlows[side][op_type === documentTypes.return ? documentTypes.return : documentTypes.order]
      const flow = order_status === orderStatuses.closed ? flows.closed : flows.open
      const netAmounts = netLineAmounts(side, document)
      const lineEffects = product_list.map((line, index) => ({
        ledger: 'trade',
        item: line.product_id,
        party,
        quantity: quantityInBaseUnit(line),
        amount: netAmounts[index]!,
        charge: calculateLineCost(line),
        flow,
      }))
      const sum = (field: 'quantity' | 'amount' | 'charge') =>
        round(
          lineEffects.reduce((total, effect) => total + effect[field], 0),
          6,
        )
      const sellerEffect = {
        ledger: 'soldBy',
        item: document.employee_id,
        party,
        quantity: sum('quantity'),
        amount: sum('amount'),
        charge: sum('charge'),
        flow,
      }
      return [
        ...lineEffects,
        ...(side === 'sales' ? [sellerEffect] : []),
        ...profitLinkEffects(document),
        ...pendingGoodsEffects(side, document),
      ]
    },
  })

/**
 * Returns the unit prices that a closed purchase sets: without tax and carriage, and less the discount on the document. Goods
 * that were sent back don't count.
 */
function purchasePrices(purchase: Document, book: Book) {
  const { op_type, order_status, product_list, discount_amount } = purchase
  if (op_type !== documentTypes.order || order_status !== orderStatuses.closed) return []
  const { goods: goodsTotal } = calculateDocumentTotals(product_list.map(toPricedLine('purchase')))
  // A discount beyond the price of the goods reduces the carriage.
  const paidShare = discount_amount ? Math.max(0, 1 - discount_amount / goodsTotal) : 1
  const keptQuantity = keptQuantityLookup(book, purchase)
  return toPriceEntries(
    purchase,
    product_list.map(({ purchase_price: price, ...line }) => ({
      ...line,
      quantity: keptQuantity(line),
      price,
      cost: price * paidShare,
    })),
  )
}

/**
 * Returns whether the lines of a document may come from the purchase list. This is only true for purchases, not for returns.
 */
export const usesPurchaseList = (side: DocumentSide, op_type: number) =>
  side === 'purchase' && op_type === documentTypes.order

/** Builds the effects of a line that prevent that its goods are returned twice. */
function keptQuantityEffects(side: DocumentSide, { op_type }: Document, line: DocumentLine): Effect[] {
  const { refund_product_id: returnedLineId } = line
  const pieces = quantityInBaseUnit(line)
  const keptLedger = `${side}.kept` // what the counterparty hasn't returned
  return [
    ...(op_type === documentTypes.order ? [{ ledger: keptLedger, item: line.id, quantity: pieces }] : []),
    ...(returnedLineId ? [{ ledger: keptLedger, item: returnedLineId, quantity: -pieces }] : []),
  ]
}

export const sales = defineDocumentKind(
  'sales',
  '销售出货单',
  approvalCodes.sales,
  shareTypes.sales,
  ({ op_type, order_status, is_member_order }) => {
    if (Number(is_member_order) === 1) return 'member_sale_list'
    if (Number(op_type) === documentTypes.return) return 'stock_sale_refund_list'
    return Number(order_status) === orderStatuses.quotation ? 'stock_quotation_list' : 'stock_sale_list'
  },
)
export const purchase = defineDocumentKind(
  'purchase',
  '采购进货单',
  approvalCodes.purchase,
  shareTypes.purchase,
  ({ op_type }) =>
    Number(op_type) === documentTypes.return ? 'stock_purchase_refund_list' : 'stock_purchase_list',
)

// Quantity of a line that its counterparty still has, in base units. The item is the line.
const keptQuantityRule =
  (message: string): BalanceRule =>
  ({ now, before }) =>
    isBelow0(now.quantity) && now.quantity < before.quantity ? message : undefined
defineLedger('sales.kept', keptQuantityRule('退货数量不能大于销售数量'))
defineLedger('purchase.kept', keptQuantityRule('退货数量不能大于采购数量'))
