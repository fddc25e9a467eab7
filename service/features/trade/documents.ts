import { prorate } from '../../../src/shared/documentTotals'
import { type Actions, type Context, approvalActions, signedInAction, actionWithRight } from '../../actions'
import {
  type Book,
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
  user as users,
  formatAmount,
} from '../../core'
import type { Filter } from '../../core/query'
import { answered, checkAnswers, sharedAnswers } from '../../records/basics/answers'
import { undoSteps } from '../../records/goods/steps'
import { employee } from '../../records/basics/staff'
import { contractIn, delivering } from '../../records/deals/contractDelivery'
import { deliver } from '../../records/deals/delivery'
import { type Document, type DocumentLine, buysWanted, dealt, wayOf } from '../../records/deals/documents'
import { keepCommissions } from '../../records/deals/commission'
import { formerLines } from '../../records/deals/reckoning'
import { priceChanges } from '../../records/deals/quotes'
import { memberOf } from '../../records/members/members'
import { type TradeSide, moneyModule, opTypeOf, tradeSides } from '../../records/deals/sides'
import { isWaiting, paidOf, shownDocument, withoutMoney } from '../../records/deals/shownDocument'

// What writes and lists sales and purchases, up to their deal.

type Fields = Record<string, unknown>

/** What goods are and how they were measured as they were sold, for the line with which they come back. */
const asTraded = ({ product_type, spec, ratio, measured }: DocumentLine) => ({
  product_type,
  spec,
  ratio,
  measured,
})

/** Only a sale is offered first. */
const statusOf = ({ name }: TradeSide, op_type: 1 | 2, { order_status }: Fields) =>
  name === 'sales' && op_type === 1 && `${order_status}` === '0' ? dealt.quoted : dealt.intended

/** Whether a request is about orders of members: those have a list and rights of their own. */
const isMembers = ({ name }: TradeSide, { is_member_order }: Fields) =>
  name === 'sales' && Number(is_member_order) === 1

/**
 * Enters a document, or changes the one with an `id`, with its `product_list`. Whatever makes sales and purchases ends
 * here; their deal is made by the finance step, or at once where they deliver a contract.
 */
export function enterDocument({ book }: Pick<Context, 'book'>, side: TradeSide, fields: Fields): Document {
  const { kind } = side
  const old = Number(fields.id) > 0 ? book.get(kind, Number(fields.id)) : undefined
  const op_type = opTypeOf(old ?? fields)
  const source =
    !old && op_type === 2 && Number(fields.relation_id) > 0
      ? book.get(kind, Number(fields.relation_id))
      : undefined
  if (source && (source.op_type !== 1 || source.order_status !== dealt.closed))
    refuse('该订单尚未成交,不能退货')

  const is_member_order = old?.is_member_order ?? (isMembers(side, fields) ? 1 : 0)
  if (is_member_order) memberOf(book, String(fields.payee_id ?? old!.payee_id))
  const asked = omitServerOnly(kind.shape, { product_list: fields.product_list ?? '' })
    .product_list as Fields[]
  const contract = contractIn(book, side, old?.contract_id ?? (op_type === 1 ? fields.contract_id : 0))
  const given: Fields[] = contract ? delivering(contract, asked, old) : asked
  const product_list = given.map(({ bill_id, refund_product_id, ...line }) => {
    const from = source?.product_list.find(
      ({ id, product_id }) => id === Number(refund_product_id) && product_id === Number(line.product_id),
    )
    if (Number(refund_product_id) && !old && !from) refuse('退货产品不在原订单中')
    return {
      ...line,
      // A stored line keeps what it was made from, whatever the form says of that.
      ...(Number(bill_id) > 0 && buysWanted(side.name, op_type) && { bill_id: Number(bill_id) }),
      ...(from && { ...asTraded(from), refund_product_id: from.id }),
    }
  })
  const saved = book.save(
    kind,
    {
      ...fields,
      op_type,
      order_status: statusOf(side, op_type, fields),
      relation_id: old?.relation_id ?? source?.id ?? 0,
      contract_id: contract?.id ?? 0,
      is_member_order,
      // The orders of one contract all answer as it does.
      ...(contract && { answers: sharedAnswers(fields, contract.id) }),
    },
    old?.id,
    {
      serverOnly: {
        product_list,
        order_no: old?.order_no ?? book.nextNumber(side.numbers[op_type]),
        // What delivers a contract is dealt anew with every save.
        ...(old?.order_status === dealt.closed && { former_lines: formerLines(book, old) }),
        ...(old && { quoted_price_list: priceChanges(book, old, product_list, side.price) }),
      },
    },
  )
  checkAnswers(book, kind, saved)
  return saved
}

function save(context: Context, side: TradeSide, fields: RequestFields) {
  const { product_data, ...head } = fields
  const saved = enterDocument(context, side, { ...head, id: fields[side.id], product_list: product_data })
  if (saved.contract_id) {
    undoSteps(context.book, saved)
    deliver(context.book, side, saved)
  }
  return { id: saved.id }
}

/** The right to save a document: to the sort that it becomes, and to the one that it was. Contracts are delivered with theirs. */
const savingOf =
  (side: TradeSide) =>
  (fields: RequestFields, { book, requireRight, hasRight }: Context): Right => {
    const old = Number(fields[side.id]) > 0 ? book.find(side.kind, fields[side.id]) : undefined
    const delivers = `${side.contract.module}.edit` as const
    if (Number(old?.contract_id ?? fields.contract_id) > 0 && hasRight(delivers)) return delivers
    if (old) requireRight(`${moduleOf(side.kind, old)}.edit`)
    const op_type = opTypeOf(old ?? fields)
    const is_member_order = old?.is_member_order ?? (isMembers(side, fields) ? 1 : 0)
    const sort = { op_type, order_status: statusOf(side, op_type, fields), is_member_order }
    return `${moduleOf(side.kind, sort)}.${old ? 'edit' : 'add'}`
  }

/** One document for each supplier of the lines, or each of its sub-units. What the whole batch costs besides is shared by their amounts. */
function saveBatch(context: Context, { product_data, discount_amount, carriage, ...head }: RequestFields) {
  const side = tradeSides.purchase
  const lines = parseList(product_data ?? '', 'product_data') as Fields[]
  if (!lines.length) refuse('请添加产品')
  if (lines.some(({ payee_id }) => !(Number(payee_id) > 0))) refuse('默认供应商不能为空')
  const bySupplier = new Map<string, Fields[]>()
  for (const line of lines) {
    const supplier = `${line.payee_id} ${line.payee_project_id || 0}`
    bySupplier.set(supplier, [...(bySupplier.get(supplier) ?? []), line])
  }
  const batch = [...bySupplier.values()]
  const amounts = batch.map((own) => own.reduce((sum, { amount }) => sum + (Number(amount) || 0), 0))
  const [discounts, carriages] = [discount_amount, carriage].map((sum) => prorate(Number(sum) || 0, amounts))
  const ids = batch.map((own, place) => {
    const shared = { discount_amount: discounts![place], carriage: carriages![place] }
    const { payee_id, payee_project_id = 0 } = own[0]!
    const supplier = { payee_id, payee_name: '', payee_project_id, payee_project_name: '' }
    const document = { ...head, ...shared, ...supplier, id: 0, op_type: 1, product_list: own }
    return enterDocument(context, side, document).id
  })
  return { id: ids[0] }
}

const orders: Record<number, '-add_time' | '-date'> = { 1: '-add_time', 2: '-date' }

function list(side: TradeSide, fields: RequestFields, context: Context) {
  const { book, user, company, hasRight } = context
  const { kind } = side
  const quoted = fields.order_status === '0'
  const op_type = opTypeOf(fields)
  const is_member_order = membersIn(side, fields, hasRight)
  // Whoever sees contracts alone finds what has delivered them, wherever he looks for it.
  const delivered = fields.from === 'contract' || (!is_member_order && !hasRight(ownList(side, fields)))
  const sees = (of: { is_member_order?: unknown }) =>
    quoted ||
    hasRight(moneyRight(moneyModule(side, { op_type: fields.op_type, ...of }), 'viewfinanceinfo')) ||
    Number(of.is_member_order) === 1 ||
    (delivered && hasRight(`${side.contract.module}.viewfinanceinfo`))
  const all = is_member_order === undefined ? [0, 1] : [is_member_order]
  const masked = all.every((each) => sees({ is_member_order: each })) ? same : withoutMoney
  const ownOnly =
    quoted && user.user_type !== 1 && company.get(accountBook, book.id).is_show_quotation_self === 1
  const query: Filter<typeof kind.shape> = {
    where: {
      op_type,
      order_status: fields.order_status || { not: dealt.quoted },
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
      payee_id: above0(fields.payee_id),
      payee_project_id: above0(fields.payee_project_id),
      project_id: above0(fields.project_id),
      channel_source_id: above0(fields.channel_source_id),
      employee_id: above0(fields.employee_id),
      is_member_order,
      contract_id: delivered ? { from: 1 } : '',
      user_id: ownOnly ? user.id : '',
    },
    keyword: fields.keyword,
  }
  const { rows, count, ...sums } = book.list(kind, {
    ...query,
    order: orders[Number(fields.sort_order)] ?? '-add_time',
    page: fields,
    sum: ['total_amount', 'open_amount', 'written_off', 'set_off'],
    // What delivers contracts is neither paid nor open.
    subtotals: {
      own: ['total_amount', { contract_id: 0 }],
      closed: ['total_amount', { contract_id: 0, order_status: dealt.closed }],
    },
  })
  const answersOf = answered(book)
  const administrators = new Set(
    company
      .query<{ id: number }>(
        `select id from records where book = @book and kind = 'user' and fields ->> ${jsonPath(users, 'user_type')} = 1`,
      )
      .map(({ id }) => id),
  )
  return {
    rows: rows.map((document) => {
      const moved = isWaiting(book, document) ? 0 : 1
      return {
        ...(sees(document) ? same : withoutMoney)(shownDocument(side, document)),
        attribute: answersOf(document).attribute,
        is_employee_add: administrators.has(document.user_id) ? 0 : 1,
        is_stock_out: moved,
        is_stock_in: moved,
        quote_status_cn: document.quote_status ? '已发送报价单' : '',
      }
    }),
    RecordCount: count,
    ...masked({
      total_amount: formatAmount(sums.total_amount),
      amount: formatAmount(paidOf(sums.closed, { ...sums, op_type })),
      amount_balance: formatAmount(sums.own - sums.closed + wayOf({ op_type }) * sums.open_amount),
    }),
  }
}
const same = <Shown extends object>(shown: Shown) => shown
const above0 = (id: string | undefined) => (Number(id) > 0 ? id : '')

/** What delivers contracts can be listed with the right to those alone; whoever looks for orders finds those of members. */
const showing =
  (side: TradeSide) =>
  (fields: RequestFields): Right[] => {
    if (isMembers(side, fields)) return ['member_sale_list.show', 'consume_list.show']
    const rights = [ownList(side, fields)]
    const delivers = opTypeOf(fields) === 1 && fields.order_status !== '0'
    if (delivers || fields.from === 'contract') rights.push(`${side.contract.module}.show`)
    if (side.name === 'sales' && isSearch(fields)) rights.push('member_sale_list.show')
    return rights
  }
const ownList = ({ kind }: TradeSide, { op_type, order_status }: RequestFields): Right =>
  `${moduleOf(kind, { op_type, order_status: order_status || dealt.intended })}.show`

/** A search looks among all orders; lists keep those of members apart. */
const isSearch = ({ keyword, payee_id, project_id, channel_source_id }: RequestFields) =>
  !!keyword?.trim() || [payee_id, project_id, channel_source_id].some((id) => Number(id) > 0)

/** Whether a list is about members' orders (1), the others (0), or all that the user may list. */
function membersIn(side: TradeSide, fields: RequestFields, hasRight: Context['hasRight']): 0 | 1 | undefined {
  if (side.name !== 'sales') return
  if (isMembers(side, fields)) return 1
  if (!isSearch(fields) || !hasRight('member_sale_list.show')) return 0
  return hasRight(ownList(side, fields)) ? undefined : 1
}

/** Date, employee, remarks and more files, at whatever time. */
function remark(context: Context, fields: RequestFields) {
  const { book, requireRight } = context
  const side = fields.data_type === '2' ? tradeSides.purchase : tradeSides.sales
  const document = book.get(side.kind, fields.data_id)
  requireRight(`${moduleOf(side.kind, document)}.edit`)
  const { date, employee_id, remark, remark_print } = fields
  const seller = Number(employee_id) > 0 ? book.unrestricted.get(employee, employee_id, true) : undefined
  if (date === '') refuse('请选择时间')
  // An order may leave a sealed month before its deal, which could not be made there; what was sold there stays.
  if (document.order_status === dealt.closed && date && date !== document.date)
    requireNoPeriodLock(book.unrestricted, side.kind, document)
  const added = attachments.fromRequest!(fields) as Document['attach_list'] | undefined
  const source = book.unrestricted.find(side.kind, document.relation_id)
  // What selling has brought to the one goes to the other. Returns take it from whom their sale gives it to by now.
  const sold = (line: DocumentLine) => {
    const from = source?.product_list.find(({ id }) => id === line.refund_product_id)
    if (from ? source!.contract_id : line.sales_employee_id !== document.employee_id) return line
    const { sales_employee_id, sales_employee_name } = from ?? {
      sales_employee_id: seller?.id ?? 0,
      sales_employee_name: seller?.real_name ?? '',
    }
    return { ...line, sales_employee_id, sales_employee_name }
  }
  const isSale = side.name === 'sales'
  const changed = book.patchAsUser(side.kind, document.id, {
    ...(isSale &&
      employee_id !== undefined &&
      Number(employee_id) !== document.employee_id && { product_list: document.product_list.map(sold) }),
    date,
    ...(date && date !== document.date && { dated: book.actor.now.slice(0, 10) }),
    employee_id,
    employee_name: seller?.real_name ?? fields.employee_name,
    remark,
    remark_print,
    ...(added && { attach_list: [...document.attach_list, ...added] }),
  })
  const hasMoved = changed.date !== document.date || changed.employee_id !== document.employee_id
  if (hasMoved && isSale && document.order_status === dealt.closed)
    keepCommissions(book, changed, { number: document.order_no, returned: document.op_type === 2 })
  logOperation(book, `修改${side.kind.variantTitles![opTypeOf(document)]}备注`, document.order_no)
}

/** Whom a counterparty's last document was made by. */
function lastEmployee(book: Book, payee_id: string | undefined, order_type: string | undefined) {
  const kinds = { 1: ['sales'], 2: ['purchase'] }[order_type ?? ''] ?? [
    'salesContract',
    'purchaseContract',
    'sales',
    'purchase',
    'purchaseBill',
  ]
  const [last] = book.unrestricted.query<{ employee_id: number; employee_name: string }>(
    `select employee_id, fields ->> '$.employee_name' as employee_name from records
     where book = @book and deleted = 0 and kind in (select value from json_each(@kinds)) and payee_id = @payee
       and payee_id > 0 and employee_id > 0 order by id desc limit 1`,
    { kinds: JSON.stringify(kinds), payee: Number(payee_id) || 0 },
  )
  return last
}

const { sales, purchase } = tradeSides

export const StockService = {
  SaveSales: actionWithRight(savingOf(sales), (fields, context) => save(context, sales, fields)),
  SavePurchase: actionWithRight(savingOf(purchase), (fields, context) => save(context, purchase, fields)),
  BatchPurchase: actionWithRight('stock_purchase_list.add', (fields, context) => saveBatch(context, fields)),

  GetSalesList: actionWithRight(showing(sales), (fields, context) => {
    const { rows, ...totals } = list(sales, fields, context)
    return { SalesList: rows, ...totals }
  }),
  GetPurchaseList: actionWithRight(showing(purchase), (fields, context) => {
    const { rows, ...totals } = list(purchase, fields, context)
    return { PurchaseList: rows, ...totals }
  }),

  SaveRemark: signedInAction((fields, context) => remark(context, fields)),

  SendPurchaseQuote: actionWithRight('stock_purchase_list.edit', ({ purchaseId }, { book }) => {
    const { order_no } = book.patchAsUser(purchase.kind, purchaseId, { quote_status: 1 })
    logOperation(book, '发送报价单', order_no)
  }),

  GetLastPayeeEmployee: signedInAction(({ payee_id, order_type }, { book, settings }) =>
    settings.is_sync_last_payee_employee === 2 ? undefined : lastEmployee(book, payee_id, order_type),
  ),

  /** How many pieces the company has in all, for whoever may see its stock. */
  GetTotalStockCount: signedInAction((_, { book, hasRight }) => ({
    total_stock_count: hasRight('stock_balance.show') ? balance(book, 'stock').quantity : 0,
  })),

  ...approvalActions(sales.kind, 'salesId', { audit: 'AuditSales', remove: 'DeleteSales' }),
  ...approvalActions(purchase.kind, 'purchaseId', { audit: 'AuditPurchase', remove: 'DeletePurchase' }),
} satisfies Actions
