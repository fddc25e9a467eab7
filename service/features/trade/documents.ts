import { prorate } from '../../../src/shared/documentTotals'
import { userTypes } from '../../../src/shared/users'
import {
  documentTypes,
  type DocumentType,
  isReturn,
  orderStatuses,
  lastEmployeeSources,
  quoteStatuses,
  tradeSideCodes,
} from '../../../src/shared/documents'
import { isSettingOn } from '../../../src/shared/settings'
import { sortOrderCodes } from '../../../src/shared/reports'
import { type Actions, type Context, approvalActions, signedInAction, actionWithRight } from '../../actions'
import {
  type Book,
  type RecordInput,
  type RequestFields,
  type Right,
  accountBook,
  omitServerOnly,
  attachments,
  balance,
  moneyRight,
  parseList,
  logOperation,
  moduleOf,
  jsonPath,
  refuse,
  requireNoPeriodLock,
  round,
  user as users,
  formatAmount,
  isAdministrator,
  positiveId,
} from '../../core'
import type { Filter } from '../../core/query'
import { isAvailable } from '../../core/references'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
  sharedCustomFieldValues,
} from '../../records/masterData/customFieldValues'
import { department, employee } from '../../records/masterData/staff'
import { updateSoldCosts } from '../../records/costs/soldCosts'
import { findContractToDeliver, toContractDeliveryLines } from '../../records/deals/contractDelivery'
import { closeAndMoveGoods, updateMovedGoods } from '../../records/deals/closeDocument'
import {
  type Document,
  type DocumentLine,
  usesPurchaseList,
  documentSign,
} from '../../records/deals/documents'
import { commissionModes, updateCommissions } from '../../records/deals/commissions'
import { toFormerLines } from '../../records/deals/lineCosts'
import { collectPriceChanges } from '../../records/deals/priceChanges'
import { redateMoney } from '../../records/deals/payment'
import { parsePurchaseListReference } from '../../records/deals/purchaseBills'
import { replaceSeller, updateReturns } from '../../records/deals/returnedSales'
import { redateCardEntries } from '../../records/members/cardPayment'
import { requireMember } from '../../records/members/members'
import { type TradeSide, moneyModule, parseDocumentType, tradeSides } from '../../records/deals/tradeSides'
import {
  hasPendingGoods,
  documentPaidAmount,
  toDocumentReply,
  hideRowAmounts,
} from '../../records/deals/documentReply'

// Saves and lists sales and purchases.

type Fields = Record<string, unknown>

/** Returns fields of the sold line that a returned line takes over. */
const soldGoodsFields = ({ product_type, spec, ratio, measured }: DocumentLine) => ({
  product_type,
  spec,
  ratio,
  measured,
})

/** Returns the status of a document when it is saved. Only sales can be quotations. */
const statusOnSave = ({ name }: TradeSide, op_type: DocumentType, { order_status }: Fields) =>
  name === 'sales' && op_type === documentTypes.order && `${order_status}` === String(orderStatuses.quotation)
    ? orderStatuses.quotation
    : orderStatuses.tentative

/** Returns whether a request is about members' orders, which have their own list and rights. */
const isMemberOrderRequest = ({ name }: TradeSide, { is_member_order }: Fields) =>
  name === 'sales' && Number(is_member_order) === 1

/**
 * Saves a sales or purchase document from the fields of a request, with its lines in `product_list`. Creates a new document
 * if `id` is empty or 0. Moves no goods and no money: that happens when the document is closed. Returns the saved document.
 */
export function saveDocument(
  { book }: Pick<Context, 'book'>,
  side: TradeSide,
  fields: RecordInput<TradeSide['kind']['shape']>,
): Document {
  const { kind } = side
  const stored = Number(fields.id) > 0 ? book.get(kind, Number(fields.id)) : undefined
  const op_type = parseDocumentType(stored ?? fields)
  const isNewReturn = !stored && op_type === documentTypes.return && Number(fields.relation_id) > 0
  const originalDocument = isNewReturn ? book.get(kind, Number(fields.relation_id)) : undefined
  const canBeReturned =
    originalDocument?.op_type === documentTypes.order &&
    originalDocument.order_status === orderStatuses.closed
  if (originalDocument && !canBeReturned) refuse('该订单尚未成交,不能退货')

  const is_member_order = stored?.is_member_order ?? (isMemberOrderRequest(side, fields) ? 1 : 0)
  if (is_member_order) requireMember(book, String(fields.payee_id ?? stored!.payee_id))
  const requestLines = omitServerOnly(kind.shape, { product_list: fields.product_list ?? '' })
    .product_list as Fields[]
  const contract = findContractToDeliver(
    book,
    side,
    stored?.contract_id ?? (op_type === documentTypes.order ? fields.contract_id : 0),
  )
  const lines: Fields[] = contract ? toContractDeliveryLines(contract, requestLines, stored) : requestLines
  const mayUsePurchaseList = usesPurchaseList(side.name, op_type) && !contract
  const product_list = lines.map(({ refund_product_id, ...requestLine }) => {
    const { bill_id: _, ...line } = requestLine
    const soldLine = originalDocument?.product_list.find(
      ({ id, product_id }) => id === Number(refund_product_id) && product_id === Number(line.product_id),
    )
    if (Number(refund_product_id) && !stored && !soldLine) refuse('退货产品不在原订单中')
    return {
      ...line,
      // A stored line keeps its references, whatever the form sends.
      ...(mayUsePurchaseList && parsePurchaseListReference(book, requestLine)),
      ...(soldLine && { ...soldGoodsFields(soldLine), refund_product_id: soldLine.id }),
    }
  })
  const saved = book.save(
    kind,
    {
      ...fields,
      op_type,
      order_status: statusOnSave(side, op_type, fields),
      relation_id: stored?.relation_id ?? originalDocument?.id ?? 0,
      contract_id: contract?.id ?? 0,
      is_member_order,
      // All orders of a contract have its custom field values.
      ...(contract && { answers: sharedCustomFieldValues(fields, contract.id) }),
    },
    stored?.id,
    {
      source: originalDocument ?? contract,
      serverOnly: {
        product_list,
        order_no: stored?.order_no ?? book.nextNumber(side.numberPrefixes[op_type]),
        // An order that delivers a contract is closed again with every save.
        ...(stored?.order_status === orderStatuses.closed && { former_lines: toFormerLines(book, stored) }),
        ...(stored && {
          quoted_price_list: collectPriceChanges(book, stored, product_list, side.priceField),
        }),
      },
    },
  )
  if (stored) updateMovedGoods(book, stored, saved)
  // Raises the revision, so that others who have the form open don't deliver the same goods again.
  if (contract) book.patch(side.contract.kind, contract.id, {})
  requireUniqueCustomFields(book, kind, saved)
  return stored && side.name === 'sales' ? updateEnteredCommissions(book, stored, saved) : saved
}

/**
 * Updates the commissions that a user has entered for the lines of a sale. They change in proportion to the amount of their line. A
 * new seller of the sale replaces the former one, but not another employee who was entered for a line.
 */
function updateEnteredCommissions(book: Book, former: Document, saved: Document): Document {
  const isEntered = ({ commission_mode }: DocumentLine) => commission_mode === commissionModes.entered
  if (!saved.product_list.some(isEntered)) return saved
  const lines = replaceSeller({ ...saved, employee_id: former.employee_id }, saved)
  const product_list = lines.map((line) => {
    const formerAmount = former.product_list.find(({ id }) => id === line.id)?.amount
    if (!isEntered(line) || !formerAmount) return line
    const inProportion = (commission: number) => round((commission * line.amount) / formerAmount)
    return {
      ...line,
      sales_commission_amount: inProportion(line.sales_commission_amount),
      technical_installation_fee: inProportion(line.technical_installation_fee),
    }
  })
  return book.patch(tradeSides.sales.kind, saved.id, { product_list })
}

function saveAndDeliver(context: Context, side: TradeSide, fields: RequestFields) {
  const { product_data, ...head } = fields
  const former = context.book.find(side.kind, fields[side.idField])
  const saved = saveDocument(context, side, { ...head, id: fields[side.idField], product_list: product_data })
  // An order that delivers a contract needs no separate payment, so it is closed at once.
  if (saved.contract_id) {
    const closed = closeAndMoveGoods(context.book, side, saved)
    if (former && side.name === 'sales') updateReturns(context.book, closed, former)
  }
  return { id: saved.id }
}

/**
 * Returns the right that a save requires: for the kind of document that it becomes. To change a document, the right for its
 * current kind is required, too. Orders that deliver contracts can be saved with the contract's right.
 */
const rightToSave =
  (side: TradeSide) =>
  (fields: RequestFields, { book, requireRight, hasRight }: Context): Right => {
    const stored = Number(fields[side.idField]) > 0 ? book.find(side.kind, fields[side.idField]) : undefined
    const contractRight = `${side.contract.module}.edit` as const
    if (Number(stored?.contract_id ?? fields.contract_id) > 0 && hasRight(contractRight)) return contractRight
    if (stored) requireRight(`${moduleOf(side.kind, stored)}.edit`)
    const op_type = parseDocumentType(stored ?? fields)
    const is_member_order = stored?.is_member_order ?? (isMemberOrderRequest(side, fields) ? 1 : 0)
    const newDocument = { op_type, order_status: statusOnSave(side, op_type, fields), is_member_order }
    return `${moduleOf(side.kind, newDocument)}.${stored ? 'edit' : 'add'}`
  }

/**
 * Saves one purchase for each supplier (or sub-unit) in the lines. Discount and carriage of the batch are divided in
 * proportion to the amounts.
 */
function savePurchaseBatch(
  context: Context,
  { product_data, discount_amount, carriage, ...head }: RequestFields,
) {
  const side = tradeSides.purchase
  const lines = parseList(product_data ?? '', 'product_data')
  if (!lines.length) refuse('请添加产品')
  if (lines.some(({ payee_id }) => !(Number(payee_id) > 0))) refuse('默认供应商不能为空')
  const linesBySupplier = new Map<string, typeof lines>()
  for (const line of lines) {
    const supplier = `${line.payee_id} ${line.payee_project_id || 0}`
    linesBySupplier.set(supplier, [...(linesBySupplier.get(supplier) ?? []), line])
  }
  const lineGroups = [...linesBySupplier.values()]
  const amounts = lineGroups.map((group) => group.reduce((sum, { amount }) => sum + (Number(amount) || 0), 0))
  const discounts = prorate(Number(discount_amount) || 0, amounts)
  const carriages = prorate(Number(carriage) || 0, amounts)
  const ids = lineGroups.map((group, index) => {
    const { payee_id, payee_project_id = 0 } = group[0]!
    const newPurchase = {
      ...head,
      discount_amount: discounts[index],
      carriage: carriages[index],
      payee_id,
      payee_name: '', // names are filled in for their ids
      payee_project_id,
      payee_project_name: '',
      id: 0,
      op_type: documentTypes.order,
      product_list: group,
    }
    return saveDocument(context, side, newPurchase).id
  })
  return { id: ids[0] }
}

const sortOrders: Record<number, '-add_time' | '-date'> = {
  [sortOrderCodes.entryTime]: '-add_time',
  [sortOrderCodes.date]: '-date',
}

function listDocuments(side: TradeSide, fields: RequestFields, context: Context) {
  const { book, user, company, hasRight } = context
  const { kind } = side
  const isQuotationList = fields.order_status === String(orderStatuses.quotation)
  const op_type = parseDocumentType(fields)
  const is_member_order = memberOrderFilter(side, fields, hasRight)
  // Users who can only see contracts get the orders that deliver contracts.
  const onlyDeliveries =
    fields.from === 'contract' || (!is_member_order && !hasRight(rightToListKind(side, fields)))
  const canSeeAmounts = (document: { is_member_order?: unknown }) =>
    isQuotationList ||
    hasRight(moneyRight(moneyModule(side, { op_type: fields.op_type, ...document }), 'viewfinanceinfo')) ||
    Number(document.is_member_order) === 1 ||
    (onlyDeliveries && hasRight(`${side.contract.module}.viewfinanceinfo`))
  // Totals are shown only if the user can see the amounts of all documents in the list.
  const listedMemberOrderValues = is_member_order === undefined ? [0, 1] : [is_member_order]
  const canSeeTotals = listedMemberOrderValues.every((value) => canSeeAmounts({ is_member_order: value }))
  // A company can let employees see only the quotations that they have created themselves.
  const onlyOwnQuotations =
    isQuotationList &&
    !isAdministrator(user) &&
    company.get(accountBook, book.id).is_show_quotation_self === 1
  const query: Filter<typeof kind.shape> = {
    where: {
      op_type,
      order_status: fields.order_status || { not: orderStatuses.quotation },
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
      payee_id: positiveId(fields.payee_id),
      payee_project_id: positiveId(fields.payee_project_id),
      project_id: positiveId(fields.project_id),
      channel_source_id: positiveId(fields.channel_source_id),
      employee_id: positiveId(fields.employee_id),
      is_member_order,
      contract_id: onlyDeliveries ? { from: 1 } : '',
      user_id: onlyOwnQuotations ? user.id : '',
    },
    keyword: fields.keyword,
  }
  const { rows, count, ...sums } = book.list(kind, {
    ...query,
    order: sortOrders[Number(fields.sort_order)] ?? '-add_time',
    page: fields,
    sum: ['total_amount', 'open_amount', 'written_off', 'set_off'],
    // Orders that deliver contracts have no paid or open amount.
    subtotals: {
      withoutContract: ['total_amount', { contract_id: 0 }],
      closedWithoutContract: ['total_amount', { contract_id: 0, order_status: orderStatuses.closed }],
    },
  })
  const formatCustomFields = createCustomFieldFormatter(book)
  const administratorIds = findAdministratorIds(company)
  const { withoutContract, closedWithoutContract } = sums
  const notClosedTotal = withoutContract - closedWithoutContract
  const totals = {
    total_amount: formatAmount(sums.total_amount),
    amount: formatAmount(documentPaidAmount(closedWithoutContract, { ...sums, op_type })),
    amount_balance: formatAmount(notClosedTotal + documentSign({ op_type }) * sums.open_amount),
  }
  return {
    rows: rows.map((document) => {
      const reply = toDocumentReply(side, document)
      const hasMovedAllGoods = hasPendingGoods(book, document) ? 0 : 1
      return {
        ...(canSeeAmounts(document) ? reply : hideRowAmounts(reply)),
        attribute: formatCustomFields(document).attribute,
        is_employee_add: administratorIds.has(document.user_id) ? 0 : 1,
        is_stock_out: hasMovedAllGoods,
        is_stock_in: hasMovedAllGoods,
        quote_status_cn: document.quote_status ? '已发送报价单' : '',
      }
    }),
    RecordCount: count,
    ...(canSeeTotals ? totals : hideRowAmounts(totals)),
  }
}

const findAdministratorIds = (company: Context['company']) =>
  new Set(
    company
      .query<{ id: number }>(
        `select id from records where book = @book and kind = 'user' and fields ->> ${jsonPath(users, 'user_type')} = ${userTypes.administrator}`,
      )
      .map(({ id }) => id),
  )

/**
 * Returns the rights with which a list can be loaded; one of them is enough. Orders that deliver contracts can be listed
 * with the contract's right. A search for orders includes those of members.
 */
const rightsToList =
  (side: TradeSide) =>
  (fields: RequestFields): Right[] => {
    if (isMemberOrderRequest(side, fields)) return ['member_sale_list.show', 'consume_list.show']
    const rights = [rightToListKind(side, fields)]
    const mayIncludeDeliveries =
      parseDocumentType(fields) === documentTypes.order &&
      fields.order_status !== String(orderStatuses.quotation)
    if (mayIncludeDeliveries || fields.from === 'contract') rights.push(`${side.contract.module}.show`)
    if (side.name === 'sales' && isSearch(fields)) rights.push('member_sale_list.show')
    return rights
  }
const rightToListKind = ({ kind }: TradeSide, { op_type, order_status }: RequestFields): Right =>
  `${moduleOf(kind, { op_type, order_status: order_status || orderStatuses.tentative })}.show`

/** Returns whether a request is a search. A search includes members' orders, which other lists leave out. */
const isSearch = ({ keyword, payee_id, project_id, channel_source_id }: RequestFields) =>
  !!keyword?.trim() || [payee_id, project_id, channel_source_id].some((id) => Number(id) > 0)

/** Returns 1 if only members' orders are to be listed, 0 for only the others, undefined for all. */
function memberOrderFilter(
  side: TradeSide,
  fields: RequestFields,
  hasRight: Context['hasRight'],
): 0 | 1 | undefined {
  if (side.name !== 'sales') return
  if (isMemberOrderRequest(side, fields)) return 1
  if (!isSearch(fields) || !hasRight('member_sale_list.show')) return 0
  return hasRight(rightToListKind(side, fields)) ? undefined : 1
}

/** Saves date, employee, remarks and additional attachments of a document, even if it is closed. */
function saveRemarks(context: Context, fields: RequestFields) {
  const { book, requireRight } = context
  const side = fields.data_type === String(tradeSideCodes.purchase) ? tradeSides.purchase : tradeSides.sales
  const document = book.get(side.kind, fields.data_id)
  requireRight(`${moduleOf(side.kind, document)}.edit`)
  const { date, employee_id, remark, remark_print } = fields
  const newEmployee =
    Number(employee_id) > 0
      ? book.withHiddenRecords.get(employee, employee_id, { includeDeleted: true })
      : undefined
  if (date === '') refuse('请选择时间')
  // A tentative order may be moved out of a locked month, since it can't be closed there. A closed one stays.
  if (document.order_status === orderStatuses.closed && date && date !== document.date)
    requireNoPeriodLock(book.withHiddenRecords, side.kind, document)
  const newAttachments = attachments.fromRequest!(fields)
  const isSale = side.name === 'sales'
  const hasNewSeller = isSale && employee_id !== undefined && Number(employee_id) !== document.employee_id
  const changed = book.patchAsUser(side.kind, document.id, {
    ...(hasNewSeller && {
      product_list: replaceSeller(document, {
        employee_id: newEmployee?.id ?? 0,
        employee_name: newEmployee?.real_name ?? '',
      }),
    }),
    date,
    employee_id,
    employee_name: newEmployee?.real_name ?? fields.employee_name,
    remark,
    remark_print,
    ...(newAttachments && { attach_list: [...document.attach_list, ...newAttachments] }),
  })
  const hasNewDateOrEmployee = changed.date !== document.date || changed.employee_id !== document.employee_id
  if (hasNewDateOrEmployee && isSale && document.order_status === orderStatuses.closed)
    updateCommissions(book, changed, { number: document.order_no, isReturn: isReturn(document) })
  if (hasNewSeller) updateReturns(book, changed, document)
  updateMovedGoods(book, document, changed)
  if (changed.date !== document.date) {
    redateMoney(book, side, changed, document.date)
    if (isSale) redateCardEntries(book, changed)
    if (isSale) updateSoldCosts(changed, book.withHiddenRecords)
  }
  const details = [changed.order_no, changed.date, changed.employee_name].filter(Boolean).join(' ')
  logOperation(book, `修改${side.kind.variantTitles![parseDocumentType(document)]}备注`, details)
}

/**
 * Returns the employee of the latest document with a counterparty, and his department, if he has one. Undefined if he has left.
 * `order_type` is a code from `lastEmployeeSources` as text.
 */
function findLastEmployee(book: Book, payee_id: string | undefined, order_type: string | undefined) {
  const kindsBySource: Record<string, string[]> = {
    [lastEmployeeSources.sales]: ['sales'],
    [lastEmployeeSources.purchase]: ['purchase'],
  }
  const allKinds = ['salesContract', 'purchaseContract', 'sales', 'purchase', 'purchaseBill']
  const kinds = kindsBySource[order_type ?? ''] ?? allKinds
  const [last] = book.withHiddenRecords.query<{ employee_id: number; employee_name: string }>(
    `select employee_id, fields ->> '$.employee_name' as employee_name from records
     where book = @book and deleted = 0 and kind in (select value from json_each(@kinds)) and payee_id = @payee
       and payee_id > 0 and employee_id > 0 order by id desc limit 1`,
    { kinds: JSON.stringify(kinds), payee: Number(payee_id) || 0 },
  )
  if (!last || !isAvailable(book, last.employee_id)) return
  const home = book.find(department, book.get(employee, last.employee_id).department_id)
  return { ...last, department_id: home?.id, department_name: home?.department_name }
}

const { sales, purchase } = tradeSides

export const StockService = {
  SaveSales: actionWithRight(rightToSave(sales), (fields, context) => saveAndDeliver(context, sales, fields)),
  SavePurchase: actionWithRight(rightToSave(purchase), (fields, context) =>
    saveAndDeliver(context, purchase, fields),
  ),
  BatchPurchase: actionWithRight('stock_purchase_list.add', (fields, context) =>
    savePurchaseBatch(context, fields),
  ),

  GetSalesList: actionWithRight(rightsToList(sales), (fields, context) => {
    const { rows, ...totals } = listDocuments(sales, fields, context)
    return { SalesList: rows, ...totals }
  }),
  GetPurchaseList: actionWithRight(rightsToList(purchase), (fields, context) => {
    const { rows, ...totals } = listDocuments(purchase, fields, context)
    return { PurchaseList: rows, ...totals }
  }),

  SaveRemark: signedInAction((fields, context) => saveRemarks(context, fields)),

  SendPurchaseQuote: actionWithRight('stock_purchase_list.edit', ({ purchaseId }, { book }) => {
    const { order_no } = book.patchAsUser(purchase.kind, purchaseId, { quote_status: quoteStatuses.sent })
    logOperation(book, '发送报价单', order_no)
  }),

  GetLastPayeeEmployee: signedInAction(({ payee_id, order_type }, { book, settings }) =>
    isSettingOn(settings, 'is_sync_last_payee_employee')
      ? findLastEmployee(book, payee_id, order_type)
      : undefined,
  ),

  /** Returns the number of all pieces in stock. 0 without the right to see the stock. */
  GetTotalStockCount: signedInAction((_, { book, hasRight }) => ({
    total_stock_count: hasRight('stock_balance.show') ? balance(book, 'stock').quantity : 0,
  })),

  ...approvalActions(sales.kind, 'salesId', { audit: 'AuditSales', remove: 'DeleteSales' }),
  ...approvalActions(purchase.kind, 'purchaseId', { audit: 'AuditPurchase', remove: 'DeletePurchase' }),
} satisfies Actions
