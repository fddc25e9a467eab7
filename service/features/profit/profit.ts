import { type Actions, type Context, actionWithRight, canOpen } from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  moneyRight,
  kinds,
  parseList,
  money,
  pickFields,
  price,
  refuse,
  requireCreator,
  round,
  formatAmount,
} from '../../core'
import type { ModuleKey } from '../../../src/shared/rights'
import { isApproved } from '../../../src/shared/approvals'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { onOffSettings } from '../../../src/shared/settings'
import { profitLinkTypes } from '../../../src/shared/profit'
import { employee } from '../../records/masterData/staff'
import {
  commission,
  commissionModes,
  commissionFields,
  listManualCommissions,
  updateCommissions,
} from '../../records/deals/commissions'
import { updateContractCommissions, updateDeliveryCommissions } from '../../records/deals/contractCommissions'
import { contractLineCosts } from '../../records/deals/contractDelivery'
import type { Contract } from '../../records/deals/contracts'
import { type Document, sales } from '../../records/deals/documents'
import { netLineAmounts } from '../../records/goods/lineAmounts'
import { allowedProfitActions, calculateProfitSheet, canSeeProfit } from '../../records/deals/profit'
import {
  type ProfitLinkType,
  findDoubleCountedLinks,
  profitLinkKinds,
  listProfitLinks,
} from '../../records/deals/profitLinks'
import { getContractSide } from '../../records/deals/contractReply'
import { updateReturns } from '../../records/deals/returnedSales'
import { moneyModule, tradeSides } from '../../records/deals/tradeSides'

// Service actions for the profit of a sales order or a contract, and for what users enter to calculate it: costs of the
// goods, linked bills and debts, and commissions.

interface Deal {
  kind: Kind
  record: Document | Contract
  number: string
  /** False for a purchase contract: its lines are costs. */
  isSale: boolean
  isReturn: boolean
  /** Total of an order's lines without tax, in yuan. */
  amountBeforeTax?: number
  /** The order is closed, or the contract approved. Only then it has a profit. */
  isInEffect: boolean
}
/** Differences between orders and contracts. */
interface DealConfig {
  /** The module whose rights apply to the deal. */
  module(fields: RequestFields, book: Book): ModuleKey
  findDeal(fields: RequestFields, book: Book): Deal
}

const orderConfig: DealConfig = {
  module: ({ salesId }, book) => moneyModule(tradeSides.sales, book.find(sales, salesId)),
  findDeal({ salesId }, book) {
    const record = book.get(sales, salesId)
    return {
      kind: sales,
      record,
      number: record.order_no,
      isSale: true,
      isReturn: record.op_type === documentTypes.return,
      amountBeforeTax: round(netLineAmounts('sales', record).reduce((sum, amount) => sum + amount, 0)),
      isInEffect: isApproved(record) && record.order_status === orderStatuses.closed,
    }
  },
}
const contractConfig: DealConfig = {
  module: ({ contractId }, book) => getContractSide(book, contractId).contract.module,
  findDeal({ contractId }, book) {
    const { name, contract } = getContractSide(book, contractId)
    const record = book.get(contract.kind, contractId)
    return {
      kind: contract.kind,
      record,
      number: record.contract_no,
      isSale: name === 'sales',
      isReturn: false,
      isInEffect: isApproved(record),
    }
  },
}

/**
 * Makes a service action on the profit of a deal. Refuses users without the right to see it, and deals that aren't in
 * effect.
 */
const profitAction = <Reply extends object | void>(
  config: DealConfig,
  run: (deal: Deal, context: Context, fields: RequestFields) => Reply,
) =>
  actionWithRight(
    (fields, { book }) => moneyRight(config.module(fields, book), 'viewfinanceinfo'),
    (fields, context) => {
      if (!canSeeProfit(context, config.module(fields, context.book))) refuse('暂无该权限')
      const deal = config.findDeal(fields, context.book)
      if (!deal.isInEffect) refuse('该单据尚未成交或审核通过,不能核算利润')
      return run(deal, context, fields)
    },
  )

/** Makes a profit action that returns a list, with the deal's revision and whether the user can edit the list. */
const profitListAction = <Reply extends object>(
  config: DealConfig,
  run: (deal: Deal, context: Context, fields: RequestFields) => Reply,
) =>
  profitAction(config, (deal, context, fields) => ({
    ...run(deal, context, fields),
    revision: deal.record.revision,
    action_list: allowedProfitActions(context, config.module(fields, context.book), deal.kind, deal.record),
  }))

/** Makes a profit action that changes data. It also needs the right to edit the deal. */
const profitSaveAction = (
  config: DealConfig,
  run: (deal: Deal, context: Context, fields: RequestFields) => void,
) =>
  profitAction(config, (deal, context, fields) => {
    const { requireRight, book } = context
    requireRight(`${config.module(fields, book)}.edit`)
    requireCreator(book, deal.kind, deal.record)
    run(deal, context, fields)
  })

const includesTax = ({ record }: Deal, { settings }: Context) =>
  (record.profit_include_tax || settings.profit_include_tax) !== onOffSettings.off

/** Returns the profit of a deal with its parts, its revision, and whether the user can edit it. */
function toProfitReply(deal: Deal, context: Context, module: ModuleKey) {
  const { kind, record, isSale, isReturn, amountBeforeTax } = deal
  const contractCosts =
    isSale && kind !== sales ? contractLineCosts(context.book, record as Contract) : undefined
  // Goods of a purchase contract cost their own price, unless a user has entered another cost.
  const product_list = record.product_list.map((line) => ({
    ...line,
    cost: isSale ? (contractCosts?.get(line.id) ?? line.cost) : line.cost || line.sale_price,
  }))
  return {
    ...calculateProfitSheet(
      context.book,
      { ...record, product_list },
      { isSale, isReturn, amountBeforeTax, includesTax: includesTax(deal, context) },
    ),
    revision: record.revision,
    action_list: allowedProfitActions(context, module, kind, record),
  }
}

/** Saves whether the profit includes tax (1) or not (2). */
function saveTaxSetting(
  { kind, record }: Deal,
  { book }: Context,
  { profit_include_tax }: RequestFields,
): void {
  book.patch(kind, record.id, {
    profit_include_tax:
      profit_include_tax === String(onOffSettings.off) ? onOffSettings.off : onOffSettings.on,
  })
}

/** Reads the type of the linked records. It is missing in requests of older pages, which only know expenses. */
const parseLinkType = ({ relation_type }: RequestFields): ProfitLinkType => {
  const type = Number(relation_type || profitLinkTypes.expense) as ProfitLinkType
  return type in profitLinkKinds ? type : refuse('不支持关联该类型的单据')
}

/** Returns the linked records of a type that the user can open. */
const visibleLinks = ({ record }: Deal, context: Context, type: ProfitLinkType) =>
  listProfitLinks(context.book, record, type).filter((linked) =>
    canOpen(context, kinds.get(profitLinkKinds[type].kind)!, linked),
  )

function toLinkReplies(deal: Deal, context: Context, fields: RequestFields) {
  const type = parseLinkType(fields)
  const isBill = type === profitLinkTypes.expense || type === profitLinkTypes.income
  return visibleLinks(deal, context, type).map((linked) => ({
    relation_id: linked.id,
    relation_type: type,
    relation_type_name: profitLinkKinds[type].name,
    date: linked.date,
    amount: formatAmount(linked.amount),
    remark: linked.detail ?? linked.remark,
    // Rows of debts and purchases show the counterparty instead of a category.
    category_name: isBill ? linked.category_name : linked.payee_name,
  }))
}

/** Replaces the linked records of one type. Those that the user can't open stay linked. */
function saveLinks(deal: Deal, context: Context, fields: RequestFields): void {
  const { kind, record } = deal
  const { book } = context
  const type = parseLinkType(fields)
  const requestedIds = new Set(
    parseList(fields.relation_data ?? '', 'relation_data').map((row) => Number(row.relation_id)),
  )
  // Refuses ids of records that don't exist or that the user can't see.
  for (const id of requestedIds) book.get(kinds.get(profitLinkKinds[type].kind)!, id)

  const visibleIds = visibleLinks(deal, context, type).map(({ id }) => id as number)
  const replacedIds = new Set([...visibleIds, ...requestedIds])
  const profit_links = [
    ...record.profit_links.filter(
      ({ relation_type, relation_id }) => relation_type !== type || !replacedIds.has(relation_id),
    ),
    ...[...requestedIds].map((relation_id) => ({ relation_type: type, relation_id })),
  ]
  // Links that already count twice don't prevent other changes.
  const doubleCountedBefore = findDoubleCountedLinks(book, record)
  const doubleCounted = findDoubleCountedLinks(book, { ...record, profit_links })
  if (doubleCounted.some((id) => !doubleCountedBefore.includes(id)))
    refuse('该单据属于本单或已关联的单据,已计入利润,不能重复关联')
  // The links count in no month, only in the profit of the deal.
  book.patch(kind, record.id, { profit_links }, { ignorePeriodLocks: true })
}

/** Fields of a line with its commissions. If a user changes one, products no longer determine them. */
const enteredCommissionFields = [
  'sales_commission_amount',
  'sales_employee_id',
  'technical_installation_fee',
  'technical_erector_id',
] as const

/** Saves the cost prices and commissions of the deal's lines. Their other fields don't change. */
function saveLines(deal: Deal, { book }: Context, { product_data }: RequestFields): void {
  const { kind, record, isSale, number, isReturn } = deal
  // The lines of a correction that awaits approval will replace these, so new costs would be lost.
  if (record.has_correction) refuse('该单据有修改待审核,请在审核后再核算')
  const requestedLines = new Map(
    parseList(product_data ?? '', 'product_data').map((line) => [Number(line.id), line]),
  )
  const employeeName = (id: number) =>
    id ? book.withHiddenRecords.get(employee, id, { includeDeleted: true }).real_name : ''
  const product_list = record.product_list.map((line) => {
    const requested = requestedLines.get(line.id)
    if (!requested) return line
    const { purchase_price = line.cost, shown_price = line.cost } = requested
    const isEntered = Number(purchase_price) !== Number(shown_price)
    const cost = isEntered ? price.parse(purchase_price, '采购价') : line.cost
    if (cost < 0) refuse('采购价必须大于0')
    const commissions = pickFields(commissionFields, { ...line, ...requested })
    // Only entered commissions are limited to the amount of the line. Those that come from the product may be higher.
    for (const field of ['sales_commission_amount', 'technical_installation_fee'] as const) {
      const amount = Number(commissions[field])
      if (amount !== line[field] && !(amount >= 0 && amount <= line.amount))
        refuse(`[${line.product_name}]的提成不能大于产品金额并且不能小于0`)
    }
    const hasNewCommissions = enteredCommissionFields.some(
      (field) => Number(commissions[field]) !== line[field],
    )
    return {
      ...line,
      ...commissions,
      ...(hasNewCommissions && { commission_mode: commissionModes.entered }),
      ...(isEntered && { cost_said: 1 }),
      sales_employee_name: employeeName(Number(commissions.sales_employee_id)),
      technical_erector_name: employeeName(Number(commissions.technical_erector_id)),
      // Lines of purchase contracts cost their own price, unless another one was entered. 0 stands for that.
      cost: !isSale && cost === line.sale_price ? 0 : cost,
    }
  })
  const changed = book.patch(kind, record.id, { product_list }) as typeof record
  if (!isSalesContract(deal)) {
    updateCommissions(book, changed, { number, isReturn })
    if (kind === sales) updateReturns(book, changed as Document)
    return
  }
  updateContractCommissions(book, changed as Contract)
  const hasNewCommissions = product_list.some((line, index) =>
    enteredCommissionFields.some((field) => Number(line[field]) !== record.product_list[index]![field]),
  )
  updateDeliveryCommissions(book, changed as Contract, { refusesLocked: hasNewCommissions })
}
/** Returns whether the orders that deliver the deal earn its commissions. */
const isSalesContract = ({ kind }: Deal) => kind === tradeSides.sales.contract.kind

/** Returns a function that checks whether the user can see a commission. */
const canSeeCommission =
  ({ book }: Context) =>
  ({ id }: { id: number }) =>
    !!book.find(commission, id)

/** Returns the manually entered commissions of a deal that the user can see. */
function manualCommissions({ record }: Deal, context: Context) {
  return listManualCommissions(context.book, record)
    .filter(canSeeCommission(context))
    .map(({ amount, ...fields }) => ({ ...fields, amount: formatAmount(amount) }))
}

/** Replaces the manually entered commissions of a deal. Those that the user can't see stay. */
function saveManualCommissions(deal: Deal, context: Context, { commission_data }: RequestFields): void {
  const { kind, record, number, isReturn } = deal
  const { book } = context
  const canSee = canSeeCommission(context)
  const hiddenCommissions = listManualCommissions(book, record).filter((stored) => !canSee(stored))
  const hiddenIds = hiddenCommissions.map(({ id }) => id)
  const enteredCommissions = parseList(commission_data ?? '', 'commission_data').map((row) => {
    if (!(money.parse(row.amount, '金额') > 0)) refuse('输入金额不能为0')
    return {
      ...row,
      earning: 0, // entered by hand, not calculated from lines
      data_type_cn: row.category_name,
      status: undefined, // users can't change here whether it was paid
    }
  })
  if (enteredCommissions.some(({ id }) => hiddenIds.includes(Number(id)))) refuse('数据不存在或已被删除')
  const manualCommissions = [...hiddenCommissions, ...enteredCommissions]
  if (isSalesContract(deal)) updateContractCommissions(book, record as Contract, manualCommissions)
  else updateCommissions(book, record, { number, isReturn }, manualCommissions)
  // Raises the revision of the deal, so that users who have the old list open can't overwrite this change.
  book.patchRaw(kind, record.id, {})
}

export const StockService = {
  GetSalesProfitInfo: profitAction(orderConfig, (deal, context, fields) => ({
    SalesProfitInfo: toProfitReply(deal, context, orderConfig.module(fields, context.book)),
  })),
  SaveSalesProfit: profitSaveAction(orderConfig, saveTaxSetting),
  GetSalesRelation: profitListAction(orderConfig, (deal, context, fields) => ({
    SalesRelationList: toLinkReplies(deal, context, fields),
  })),
  SaveSalesRelation: profitSaveAction(orderConfig, saveLinks),
  SaveSalesCommission: profitSaveAction(orderConfig, saveLines),
  GetSalesOtherCommission: profitListAction(orderConfig, (deal, context) => ({
    SalesOtherCommissionList: manualCommissions(deal, context),
  })),
  SaveSalesOtherCommission: profitSaveAction(orderConfig, saveManualCommissions),
} satisfies Actions

export const ContractInvoiceService = {
  GetContractProfitInfo: profitAction(contractConfig, (deal, context, fields) => ({
    ContractProfitInfo: toProfitReply(deal, context, contractConfig.module(fields, context.book)),
  })),
  SaveContractProfit: profitSaveAction(contractConfig, saveTaxSetting),
  GetContractRelation: profitListAction(contractConfig, (deal, context, fields) => ({
    ContractRelationList: toLinkReplies(deal, context, fields),
  })),
  SaveContractRelation: profitSaveAction(contractConfig, saveLinks),
  SaveContractCommission: profitSaveAction(contractConfig, saveLines),
  GetContractOtherCommission: profitListAction(contractConfig, (deal, context) => ({
    ContractOtherCommissionList: manualCommissions(deal, context),
  })),
  SaveContractOtherCommission: profitSaveAction(contractConfig, saveManualCommissions),
} satisfies Actions
