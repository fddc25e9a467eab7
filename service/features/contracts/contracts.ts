import {
  type Actions,
  type Context,
  selectActions,
  approvalActions,
  actionWithRight,
  canOpen,
  viewAction,
} from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  allowedActions,
  toLinkRow,
  balance,
  isReservedForCreator,
  parseList,
  logOperation,
  refuse,
  round,
  approvalTrail,
  formatAmount,
} from '../../core'
import type { Filter } from '../../core/query'
import { answered, checkAnswers } from '../../records/basics/answers'
import { keepCommissions } from '../../records/deals/commission'
import { tellsMoney } from '../../records/deals/links'
import { type Contract, type ContractLine, isBegun } from '../../records/deals/contracts'
import { type Document, dealt } from '../../records/deals/documents'
import { changesProfit, seesProfit } from '../../records/deals/profit'
import { priceChanges } from '../../records/deals/quotes'
import { inState, shownContract, sideOfContract } from '../../records/deals/shownContract'
import { withoutAnyMoney, withoutMoney } from '../../records/deals/shownDocument'
import { moneyOf } from '../../records/deals/shownMoney'
import { type TradeSide, tradeSides } from '../../records/deals/sides'
import { product } from '../../records/goods/products'
import { hasStock } from '../../records/goods/stock'
import { decimals } from '../../records/goods/units'
import { payContract } from './payment'

// Contracts with customers (1) and with suppliers (2): entered, listed, quoted and approved.

const sideOf = (contract_type: string | undefined): TradeSide =>
  contract_type === '2' ? tradeSides.purchase : tradeSides.sales

function save({ book }: Context, { contractId, product_data, ...fields }: RequestFields) {
  const side = Number(contractId) > 0 ? sideOfContract(book, contractId) : sideOf(fields.contract_type)
  const { kind } = side.contract
  const old = Number(contractId) > 0 ? book.get(kind, contractId) : undefined
  const product_list = parseList(product_data ?? '', 'product_data').map(({ bill_id, ...line }) => {
    // A stored line keeps what it was made from, whatever the form says of that.
    return {
      ...line,
      ...(Number(bill_id) > 0 && side === tradeSides.purchase && { bill_id: Number(bill_id) }),
    }
  })
  // Whoever was told other prices is to see how they have changed.
  const changes = old?.quote_status ? priceChanges(book, old, product_list, 'sale_price') : undefined
  const isNew = changes && changes.length > old!.quoted_price_list.length
  const saved = book.save(kind, { ...fields, product_list }, old?.id, {
    draft: fields.status === '0',
    serverOnly: {
      contract_no: old?.contract_no ?? book.nextNumber('HT'),
      quoted_price_list: changes,
      quote_status: isNew ? 2 : undefined,
    },
  })
  if (saved.audit_status !== 3 && isBegun(book, saved))
    refuse('该合同已交付或已处理财务,不能改为草稿或重新审核')
  checkAnswers(book, kind, saved)
  keepCommissions(book, saved, { number: saved.contract_no })
  return { id: saved.id }
}

const saving = ({ contractId, contract_type }: RequestFields, { book }: Context): Right =>
  Number(contractId) > 0
    ? `${sideOfContract(book, contractId).contract.module}.edit`
    : `${sideOf(contract_type).contract.module}.add`

const orders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  2: '-date',
  3: '-last_modify_time',
}

function list(fields: RequestFields, { book, hasRight }: Context) {
  const side = sideOf(fields.contract_type)
  const { kind, module } = side.contract
  const above0 = (id: string | undefined) => (Number(id) > 0 ? id : '')
  const query: Filter<typeof kind.shape> = {
    where: {
      ...inState(fields.deliver_status),
      date: { from: fields.start_time, to: fields.end_time },
      payee_id: above0(fields.payee_id),
      payee_project_id: above0(fields.payee_project_id),
      project_id: above0(fields.project_id),
      channel_source_id: above0(fields.channel_source_id),
    },
    keyword: fields.keyword,
  }
  const { rows, count, ...sums } = book.list(kind, {
    ...query,
    order: orders[Number(fields.sort_order)] ?? '-add_time',
    page: fields,
    sum: ['quantity', 'goods_delivered', 'total_amount', 'amount_balance'],
  })
  // Of those that don't stand yet all is open.
  const waiting = [0, 1, 2].filter((status) =>
    [query.where!.audit_status ?? status].flat().some((asked) => Number(asked) === status),
  )
  const whole = waiting.length
    ? book.totals(kind, { ...query, where: { ...query.where, audit_status: waiting } }, 'total_amount')
    : { total_amount: 0 }
  const masked = hasRight(`${module}.viewfinanceinfo`) ? same : withoutMoney
  const answersOf = answered(book)
  return {
    ContractList: rows.map((contract) => ({
      ...masked(shownContract(contract)),
      attribute: answersOf(contract).attribute,
    })),
    RecordCount: count,
    total_quantity: sums.quantity,
    total_deliver_quantity: round(-sums.goods_delivered, 6),
    ...masked({
      total_amount: formatAmount(sums.total_amount),
      amount_balance: formatAmount(sums.amount_balance + whole.total_amount),
    }),
  }
}
const same = <Shown extends object>(shown: Shown) => shown

/** What every line tells besides itself. */
function linesOf(context: Context, side: TradeSide, lines: ContractLine[]) {
  const { book } = context
  const allows = decimals(book)
  const sees = seesProfit(context, side.contract.module)
  return lines.map(({ cost, measured: _, reckoned: __, ...line }) => {
    const found = book.unrestricted.get(product, line.product_id, true)
    const lying = hasStock(line.product_type)
      ? balance(book.unrestricted, 'stock', { item: line.product_id }).quantity
      : 0
    const bought = side === tradeSides.purchase
    return {
      ...line,
      purchase_price: bought ? cost || line.sale_price : sees ? cost : 0,
      tax: formatAmount(line.tax),
      price_include_tax: round(line.sale_price * (1 + line.tax_rate / 100), 8),
      amount_include_tax: formatAmount(line.amount),
      stock_count: round(lying / (line.ratio || 1), 6),
      allow_decimal: allows(line.unit, found.unit),
    }
  })
}

/** The orders that deliver a contract, those among them that await somebody, too. */
const deliveriesOf = (book: Book, { kind }: TradeSide, { id }: Contract) =>
  book.all(kind, { where: { contract_id: id, op_type: 1 }, order: 'id' })
const delivers = ({ order_status, audit_status }: Document) =>
  order_status === dealt.closed && (audit_status === 1 || audit_status === 3)

/** What is still to be delivered: the lines with what is left of each, and of the discount on the whole. */
function rest(book: Book, side: TradeSide, contract: Contract) {
  const given = deliveriesOf(book.unrestricted, side, contract).filter(delivers)
  const discount = given.reduce((left, each) => left - each.discount_amount, contract.discount_amount)
  return {
    discount_amount: Math.max(0, round(discount)),
    product_list: contract.product_list
      .map((line) => ({
        ...line,
        quantity: balance(book.unrestricted, 'contract.lines', { item: line.id }).quantity,
      }))
      .filter(({ quantity }) => quantity > 0),
  }
}

const deliveryLists = { sales: 'sale_list', purchase: 'purchase_list' } as const

function detail(side: TradeSide, contract: Contract, context: Context, { is_deliver }: RequestFields) {
  const { book, hasRight } = context
  const { kind, module } = side.contract
  const whole = is_deliver === '1' ? { ...contract, ...rest(book, side, contract) } : contract
  const booked = { where: { contract_id: contract.id }, order: 'id' } as const
  const money = moneyOf(
    context,
    side,
    book.unrestricted.all(side.bills.kind, booked),
    book.unrestricted.all(side.debts.kind, booked),
  )
  const can = allowedActions(book, kind, contract, hasRight)
  const stands = contract.audit_status === 3
  const begun = isBegun(book, contract)
  const flag = (open: boolean) => (open && !contract.is_recyclebin ? '1' : '0')
  const deliver = flag(stands && contract.goods_balance > 0 && hasRight(`${module}.edit`))
  const shown = {
    ...shownContract(whole),
    amount: formatAmount(money.paid),
    ...answered(book)(contract),
    product_list: linesOf(context, side, whole.product_list),
    quoted_price_list: contract.quoted_price_list,
    [deliveryLists[side.name]]: deliveriesOf(book, side, contract)
      .filter((order) => canOpen(context, side.kind, order))
      .map((order) => ({
        ...toLinkRow({ kind: side.kind, record: order }),
        quantity: delivers(order) ? order.quantity : 0,
        detail: [!delivers(order) && '未交付', order.remark || order.goods_names].filter(Boolean).join(','),
      })),
    ...money.lists,
    ...approvalTrail(book.approval(kind, contract.id)),
    action_list: {
      ...can,
      delete: flag(can.delete === '1' && !begun),
      sales_deliver: side === tradeSides.sales ? deliver : '0',
      purchase_deliver: side === tradeSides.purchase ? deliver : '0',
      payment: flag(stands && contract.amount_balance > 0 && hasRight(`${module}.payment`)),
      commission: flag(stands && seesProfit(context, module)),
      ...changesProfit(context, module, kind, contract),
      quote: flag(!begun && hasRight(`${module}.edit`) && !isReservedForCreator(book, kind, contract)),
    },
  }
  return tellsMoney(context, { kind, record: contract }) ? shown : withoutAnyMoney(shown)
}

/** Tells a contract's prices to its counterparty: from now on their changes are kept. */
function sendQuote({ book }: Context, { kind }: TradeSide['contract'], id: string | undefined): void {
  const contract = book.patchAsUser(kind, id, { quote_status: 1 })
  logOperation(book, '发送报价单', contract.contract_no)
}

/** The actions that name a contract of either side by its id alone. */
const actionsOf = (side: TradeSide) => {
  const { kind, module } = side.contract
  return {
    GetContractInfo: viewAction(kind, 'contractId', (contract, context, fields) => ({
      ContactInfo: detail(side, contract, context, fields),
    })),
    SendContractQuote: actionWithRight(`${module}.edit`, ({ contractId }, context) =>
      sendQuote(context, side.contract, contractId),
    ),
    ContractPayment: actionWithRight(`${module}.payment`, (fields, context) =>
      payContract(context, side, fields),
    ),
    ...approvalActions(kind, 'contractId', { audit: 'AuditContract', remove: 'DeleteContract' }),
  }
}
const [sales, purchase] = [actionsOf(tradeSides.sales), actionsOf(tradeSides.purchase)]

export const ContractInvoiceService = {
  SaveContract: actionWithRight(saving, (fields, context) => save(context, fields)),
  GetContractList: actionWithRight(
    ({ contract_type }) => `${sideOf(contract_type).contract.module}.show`,
    list,
  ),
  ...selectActions(sales, ({ contractId }, { book }) =>
    sideOfContract(book, contractId) === tradeSides.purchase ? purchase : sales,
  ),
} satisfies Actions
