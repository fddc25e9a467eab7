import { auditStatuses, hasApprovedVersion, isApproved } from '../../../src/shared/approvals'
import {
  contractAmountTypes,
  contractTypes,
  quoteStatuses,
  contractSaveStatuses,
} from '../../../src/shared/documents'
import { sortOrderCodes } from '../../../src/shared/reports'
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
  positiveId,
} from '../../core'
import type { Filter } from '../../core/query'
import { omitUnavailableReferences } from '../../core/references'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { canSendAmounts } from '../../records/deals/dealLinks'
import {
  contractLineCosts,
  divideContractAmount,
  isDelivered,
  listDeliveries,
} from '../../records/deals/contractDelivery'
import { type Contract, type ContractLine, hasDeliveriesOrBills } from '../../records/deals/contracts'
import { allowedProfitActions, canSeeProfit, toCostFields } from '../../records/deals/profit'
import { collectPriceChanges } from '../../records/deals/priceChanges'
import { parsePurchaseListReference } from '../../records/deals/purchaseBills'
import { deliveryStatusFilter, toContractReply, getContractSide } from '../../records/deals/contractReply'
import { hideAllAmounts, hideRowAmounts } from '../../records/deals/documentReply'
import { listDealMoney } from '../../records/deals/dealMoney'
import { type TradeSide, tradeSides } from '../../records/deals/tradeSides'
import { getProduct } from '../../records/goods/products'
import { isKeptInStock } from '../../records/goods/stockLedger'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import { payContract } from './payment'

// Contracts with customers (1) and with suppliers (2).

const parseContractSide = (contract_type: string | undefined): TradeSide =>
  contract_type === String(contractTypes.purchase) ? tradeSides.purchase : tradeSides.sales

function saveContract({ book }: Context, { contractId, product_data, ...fields }: RequestFields) {
  const side =
    Number(contractId) > 0 ? getContractSide(book, contractId) : parseContractSide(fields.contract_type)
  const { kind } = side.contract
  const stored = Number(contractId) > 0 ? book.get(kind, contractId, { withCorrection: true }) : undefined
  const product_list = parseList(product_data ?? '', 'product_data').map((requestLine) => {
    const { bill_id: _, ...line } = requestLine
    // A stored line keeps its references, whatever the form sends.
    return { ...line, ...(side === tradeSides.purchase && parsePurchaseListReference(book, requestLine)) }
  })
  // After a quotation was sent, price changes are recorded.
  const priceChanges = stored?.quote_status
    ? collectPriceChanges(book, stored, product_list, 'sale_price')
    : undefined
  const hasNewChanges = priceChanges && priceChanges.length > stored!.quoted_price_list.length
  const saved = book.save(kind, { ...fields, product_list }, stored?.id, {
    draft: fields.status === String(contractSaveStatuses.draft),
    serverOnly: {
      contract_no: stored?.contract_no ?? book.nextNumber('HT'),
      // Undefined fields stay as they were.
      quoted_price_list: priceChanges,
      quote_status: hasNewChanges ? quoteStatuses.changed : undefined,
    },
  })
  if (!hasApprovedVersion(saved) && hasDeliveriesOrBills(book, saved))
    refuse('该合同已交付或已处理财务,不能改为草稿')
  requireUniqueCustomFields(book, kind, saved)
  return { id: saved.id }
}

const rightToSave = ({ contractId, contract_type }: RequestFields, { book }: Context): Right =>
  Number(contractId) > 0
    ? `${getContractSide(book, contractId).contract.module}.edit`
    : `${parseContractSide(contract_type).contract.module}.add`

const sortOrders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  [sortOrderCodes.date]: '-date',
  [sortOrderCodes.lastChange]: '-last_modify_time',
}

function listContracts(fields: RequestFields, { book, hasRight }: Context) {
  const side = parseContractSide(fields.contract_type)
  const { kind, module } = side.contract
  const query: Filter<typeof kind.shape> = {
    where: {
      ...deliveryStatusFilter(fields.deliver_status),
      date: { from: fields.start_time, to: fields.end_time },
      payee_id: positiveId(fields.payee_id),
      payee_project_id: positiveId(fields.payee_project_id),
      project_id: positiveId(fields.project_id),
      channel_source_id: positiveId(fields.channel_source_id),
    },
    keyword: fields.keyword,
  }
  const { rows, count, ...sums } = book.list(kind, {
    ...query,
    order: sortOrders[Number(fields.sort_order)] ?? '-add_time',
    page: fields,
    sum: ['quantity', 'goods_delivered', 'total_amount', 'amount_balance'],
  })
  // The open amount of contracts that aren't approved is their total.
  const requestedStatuses = query.where!.audit_status
  const unapprovedStatuses = [auditStatuses.draft, auditStatuses.pending, auditStatuses.rejected].filter(
    (status) =>
      requestedStatuses === undefined || [requestedStatuses].flat().some((each) => Number(each) === status),
  )
  const unapprovedTotals = unapprovedStatuses.length
    ? book.totals(
        kind,
        { ...query, where: { ...query.where, audit_status: unapprovedStatuses } },
        'total_amount',
      )
    : { total_amount: 0 }
  const hideIfRestricted = hasRight(`${module}.viewfinanceinfo`) ? unchanged : hideRowAmounts
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    ContractList: rows.map((contract) => ({
      ...hideIfRestricted(toContractReply(contract)),
      attribute: formatCustomFields(contract).attribute,
    })),
    RecordCount: count,
    total_quantity: sums.quantity,
    total_deliver_quantity: round(-sums.goods_delivered, 6),
    ...hideIfRestricted({
      total_amount: formatAmount(sums.total_amount),
      amount_balance: formatAmount(sums.amount_balance + unapprovedTotals.total_amount),
    }),
  }
}
const unchanged = <Shown extends object>(shown: Shown) => shown

/** Converts the lines of a contract for the detail reply, with cost prices and stock. */
function toLineReplies(context: Context, side: TradeSide, contract: Contract, lines: ContractLine[]) {
  const { book } = context
  const decimalsOf = unitDecimalsLookup(book)
  const canSeeSalesCosts = side === tradeSides.sales && canSeeProfit(context, side.contract.module)
  const salesCosts = canSeeSalesCosts ? contractLineCosts(book, contract) : undefined
  return lines.map(({ cost, cost_said: _, measured: __, reckoned: ___, ...line }) => {
    const { sale_price: priceWithoutTax, tax_rate: taxPercent } = line
    const lineProduct = getProduct(book, line.product_id)
    const quantityInStock = isKeptInStock(line.product_type)
      ? balance(book.withHiddenRecords, 'stock', { item: line.product_id }).quantity
      : 0
    // Goods of a purchase contract cost their own price, unless a user has entered another cost.
    const purchaseCost = cost || priceWithoutTax
    return {
      ...line,
      ...toCostFields(side === tradeSides.purchase ? purchaseCost : (salesCosts?.get(line.id) ?? 0)),
      tax: formatAmount(line.tax),
      price_include_tax: round(priceWithoutTax * (1 + taxPercent / 100), 8),
      amount_include_tax: formatAmount(line.amount),
      stock_count: round(quantityInStock / (line.ratio || 1), 6), // in the unit of the line
      allow_decimal: decimalsOf(line.unit, lineProduct.unit),
    }
  })
}

/**
 * Returns the lines with the quantity that isn't delivered yet and the prices for it, and what is left of the discount on the
 * contract.
 */
function getUndelivered(book: Book, side: TradeSide, contract: Contract) {
  const deliveries = listDeliveries(book.withHiddenRecords, side, contract).filter(isDelivered)
  const deductDeliveries = (total: number, field: 'discount_amount' | 'total_amount') =>
    Math.max(0, round(deliveries.reduce((rest, delivery) => rest - delivery[field], total)))
  const discount_amount = deductDeliveries(contract.discount_amount, 'discount_amount')
  const undeliveredQuantity = ({ id }: ContractLine) =>
    balance(book.withHiddenRecords, 'contract.lines', { item: id }).quantity
  const lines = contract.product_list
    .map((line) => ({ ...line, quantity: undeliveredQuantity(line) }))
    .filter(({ quantity }) => quantity > 0)
  if (contract.contract_amount_type !== contractAmountTypes.entered)
    return { discount_amount, product_list: lines }
  // The total is all that is paid for the contract, so it also covers the carriage of earlier orders. The next order deducts the
  // discount.
  const amount = round(deductDeliveries(contract.total_amount, 'total_amount') + discount_amount)
  return { discount_amount, product_list: divideContractAmount(book, side, amount, lines) }
}

const deliveryLists = { sales: 'sale_list', purchase: 'purchase_list' } as const

function toDetailReply(side: TradeSide, contract: Contract, context: Context, { is_deliver }: RequestFields) {
  const { book, hasRight } = context
  const { kind, module } = side.contract
  // The approved contract is delivered and paid, also while a correction awaits approval.
  const agreed = book.get(kind, contract.id, { includeDeleted: true })
  // The form for a delivery starts with what isn't delivered yet.
  const isForDelivery = is_deliver === '1'
  const { channel_source_id, employee_id } = kind.shape
  const shownContract = isForDelivery
    ? {
        ...omitUnavailableReferences(book, { channel_source_id, employee_id }, agreed),
        ...getUndelivered(book, side, agreed),
      }
    : contract
  const ofContract = { where: { contract_id: contract.id }, order: 'id' } as const
  const money = listDealMoney(
    context,
    side,
    book.withHiddenRecords.all(side.bills.kind, ofContract),
    book.withHiddenRecords.all(side.debts.kind, ofContract),
  )
  const allowed = allowedActions(book, kind, contract, hasRight)
  const hasDeliveriesOrMoney = hasDeliveriesOrBills(book, contract)
  const flag = (isAllowed: boolean) => (isAllowed && !contract.is_recyclebin ? '1' : '0')
  const canDeliver = flag(isApproved(agreed) && agreed.goods_balance > 0 && hasRight(`${module}.edit`))
  const reply = {
    ...toContractReply(shownContract),
    amount: formatAmount(money.paid),
    ...createCustomFieldFormatter(book)(contract),
    product_list: toLineReplies(context, side, contract, shownContract.product_list),
    quoted_price_list: contract.quoted_price_list,
    [deliveryLists[side.name]]: listDeliveries(book, side, contract)
      .filter((order) => canOpen(context, side.kind, order))
      .map((order) => ({
        ...toLinkRow({ kind: side.kind, record: order }),
        quantity: isDelivered(order) ? order.quantity : 0,
        detail: [!isDelivered(order) && '未交付', order.remark || order.goods_names]
          .filter(Boolean)
          .join(','),
      })),
    ...money.lists,
    ...approvalTrail(book.approval(kind, contract.id)),
    action_list: {
      ...allowed,
      delete: flag(allowed.delete === '1' && !book.isInUse(kind, contract.id)),
      sales_deliver: side === tradeSides.sales ? canDeliver : '0',
      purchase_deliver: side === tradeSides.purchase ? canDeliver : '0',
      payment: flag(isApproved(agreed) && agreed.amount_balance > 0 && hasRight(`${module}.payment`)),
      commission: flag(isApproved(agreed) && canSeeProfit(context, module)),
      ...allowedProfitActions(context, module, kind, contract),
      quote: flag(
        !hasDeliveriesOrMoney && hasRight(`${module}.edit`) && !isReservedForCreator(book, kind, contract),
      ),
    },
  }
  return canSendAmounts(context, { kind, record: contract }) ? reply : hideAllAmounts(reply)
}

/** Marks the quotation of a contract as sent. From now on, price changes are recorded. */
function sendQuote({ book }: Context, { kind }: TradeSide['contract'], id: string | undefined): void {
  const contract = book.patchAsUser(kind, id, { quote_status: quoteStatuses.sent })
  logOperation(book, '发送报价单', contract.contract_no)
}

/** Returns the actions whose requests contain only the id of a contract, not its side. */
const actionsForSide = (side: TradeSide) => {
  const { kind, module } = side.contract
  return {
    GetContractInfo: viewAction(kind, 'contractId', (contract, context, fields) => ({
      ContactInfo: toDetailReply(side, contract, context, fields),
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
const [sales, purchase] = [actionsForSide(tradeSides.sales), actionsForSide(tradeSides.purchase)]

export const ContractInvoiceService = {
  SaveContract: actionWithRight(rightToSave, (fields, context) => saveContract(context, fields)),
  GetContractList: actionWithRight(
    ({ contract_type }) => `${parseContractSide(contract_type).contract.module}.show`,
    listContracts,
  ),
  ...selectActions(sales, ({ contractId }, { book }) =>
    getContractSide(book, contractId) === tradeSides.purchase ? purchase : sales,
  ),
} satisfies Actions
