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
import { employee } from '../../records/basics/staff'
import {
  commission,
  commissionModes,
  commissions,
  enteredCommissions,
  keepCommissions,
} from '../../records/deals/commission'
import type { Contract } from '../../records/deals/contracts'
import { type Document, dealt, sales } from '../../records/deals/documents'
import { netAmounts } from '../../records/goods/amounts'
import { changesProfit, dealProfit, seesProfit } from '../../records/deals/profit'
import { type LinkType, countedTwice, linkKinds, profitLinksOf } from '../../records/deals/profitLinks'
import { sideOfContract } from '../../records/deals/shownContract'
import { moneyModule, tradeSides } from '../../records/deals/sides'

// What an order or a contract has earned, and what people enter for that: what its goods have cost, what was paid or
// received besides, and what staff gets.

interface Deal {
  kind: Kind
  record: Document | Contract
  number: string
  /** A purchase contract has no sales: its lines are its cost. */
  sells: boolean
  returned: boolean
  /** What the lines of an order come to before tax. */
  net?: number
  stands: boolean
}
/** Where a deal is found, and whose rights open it. */
interface Source {
  module(fields: RequestFields, book: Book): ModuleKey
  deal(fields: RequestFields, book: Book): Deal
}

const order: Source = {
  module: ({ salesId }, book) => moneyModule(tradeSides.sales, book.find(sales, salesId)),
  deal({ salesId }, book) {
    const record = book.get(sales, salesId)
    return {
      kind: sales,
      record,
      number: record.order_no,
      sells: true,
      returned: record.op_type === 2,
      net: round(netAmounts('sales', record).reduce((sum, amount) => sum + amount, 0)),
      stands: record.audit_status === 3 && record.order_status === dealt.closed,
    }
  },
}
const contract: Source = {
  module: ({ contractId }, book) => sideOfContract(book, contractId).contract.module,
  deal({ contractId }, book) {
    const { name, contract } = sideOfContract(book, contractId)
    const record = book.get(contract.kind, contractId)
    return {
      kind: contract.kind,
      record,
      number: record.contract_no,
      sells: name === 'sales',
      returned: false,
      stands: record.audit_status === 3,
    }
  },
}

/** An action on the profit of a deal that stands, for who may see what it was sold for and what it has cost. */
const on = <Reply extends object | void>(
  source: Source,
  run: (deal: Deal, context: Context, fields: RequestFields) => Reply,
) =>
  actionWithRight(
    (fields, { book }) => moneyRight(source.module(fields, book), 'viewfinanceinfo'),
    (fields, context) => {
      if (!seesProfit(context, source.module(fields, context.book))) refuse('暂无该权限')
      const deal = source.deal(fields, context.book)
      if (!deal.stands) refuse('该单据尚未成交或审核通过,不能核算利润')
      return run(deal, context, fields)
    },
  )

/** The same for a list that belongs to a profit: with it, pages learn whether they may change it. */
const listing = <Reply extends object>(
  source: Source,
  run: (deal: Deal, context: Context, fields: RequestFields) => Reply,
) =>
  on(source, (deal, context, fields) => ({
    ...run(deal, context, fields),
    revision: deal.record.revision,
    action_list: changesProfit(context, source.module(fields, context.book), deal.kind, deal.record),
  }))

/** The same for a change: whoever may only look changes nothing here either. */
const changing = (source: Source, run: (deal: Deal, context: Context, fields: RequestFields) => void) =>
  on(source, (deal, context, fields) => {
    const { requireRight, book } = context
    requireRight(`${source.module(fields, book)}.edit`)
    requireCreator(book, deal.kind, deal.record)
    run(deal, context, fields)
  })

const isTaxed = ({ record }: Deal, { settings }: Context) =>
  (record.profit_include_tax || settings.profit_include_tax) !== 2

function sheet(deal: Deal, context: Context, module: ModuleKey) {
  const { kind, record, sells, returned, net } = deal
  const product_list = record.product_list.map((line) => ({
    ...line,
    cost: sells ? line.cost : line.cost || line.sale_price,
  }))
  return {
    ...dealProfit(
      context.book,
      { ...record, product_list },
      { sells, returned, net, taxed: isTaxed(deal, context) },
    ),
    revision: record.revision,
    action_list: changesProfit(context, module, kind, record),
  }
}

function saveBasis({ kind, record }: Deal, { book }: Context, { profit_include_tax }: RequestFields): void {
  book.patch(kind, record.id, { profit_include_tax: profit_include_tax === '2' ? 2 : 1 })
}

/** An older page knows expenses alone, and doesn't name them. */
const typeOf = ({ relation_type }: RequestFields): LinkType => {
  const type = Number(relation_type || 1) as LinkType
  return type in linkKinds ? type : refuse('不支持关联该类型的单据')
}

/** The linked records of a kind that the user may open. */
const openLinks = ({ record }: Deal, context: Context, type: LinkType) =>
  profitLinksOf(context.book, record, type).filter((found) =>
    canOpen(context, kinds.get(linkKinds[type].kind)!, found),
  )

function links(deal: Deal, context: Context, fields: RequestFields) {
  const type = typeOf(fields)
  return openLinks(deal, context, type).map((found) => ({
    relation_id: found.id,
    relation_type: type,
    relation_type_name: linkKinds[type].name,
    date: found.date,
    amount: formatAmount(found.amount),
    remark: found.detail ?? found.remark,
    category_name: type <= 2 ? found.category_name : found.payee_name,
  }))
}

/** The links of one kind become those of a list, each record once. What the user may not open stays linked. */
function saveLinks(deal: Deal, context: Context, fields: RequestFields): void {
  const [{ kind, record }, { book }] = [deal, context]
  const type = typeOf(fields)
  const ids = new Set(
    parseList(fields.relation_data ?? '', 'relation_data').map((row) => Number(row.relation_id)),
  )
  const told = new Set([...openLinks(deal, context, type).map(({ id }) => id as number), ...ids])
  const kept = record.profit_links.filter(
    ({ relation_type, relation_id }) => relation_type !== type || !told.has(relation_id),
  )
  for (const id of ids) book.get(kinds.get(linkKinds[type].kind)!, id)
  const listed = [...ids].map((relation_id) => ({ relation_type: type, relation_id }))
  const profit_links = [...kept, ...listed]
  const before = countedTwice(book, record)
  if (countedTwice(book, { ...record, profit_links }).some((id) => !before.includes(id)))
    refuse('该单据属于本单或已关联的单据,已计入利润,不能重复关联')
  book.patch(kind, record.id, { profit_links })
}

/** What a line brings, and to whom. */
const earned = [
  'sales_commission_amount',
  'sales_employee_id',
  'technical_installation_fee',
  'technical_erector_id',
] as const

/** What goods have cost, and what they bring to whom: the only fields of its lines that these pages change. */
function saveLines(deal: Deal, { book }: Context, { product_data }: RequestFields): void {
  const { kind, record, sells, number, returned } = deal
  const given = new Map(parseList(product_data ?? '', 'product_data').map((line) => [Number(line.id), line]))
  const nameOf = (id: number) => (id ? book.unrestricted.get(employee, id, true).real_name : '')
  const product_list = record.product_list.map((line) => {
    const sent = given.get(line.id)
    if (!sent) return line
    const cost = price.parse(sent.purchase_price ?? line.cost, '采购价')
    if (cost < 0) refuse('采购价必须大于0')
    const brings = pickFields(commissions, { ...line, ...sent })
    // What a product says of itself may come to more than a line: only what somebody has entered here is held to that.
    for (const field of ['sales_commission_amount', 'technical_installation_fee'] as const) {
      const amount = Number(brings[field])
      if (amount !== line[field] && !(amount >= 0 && amount <= line.amount))
        refuse(`[${line.product_name}]的提成不能大于产品金额并且不能小于0`)
    }
    const isTyped = earned.some((field) => Number(brings[field]) !== line[field])
    return {
      ...line,
      ...brings,
      ...(isTyped && { commission_mode: commissionModes.typed }),
      ...(cost !== line.cost && { cost_said: 1 }),
      sales_employee_name: nameOf(Number(brings.sales_employee_id)),
      technical_erector_name: nameOf(Number(brings.technical_erector_id)),
      // What was bought goes on costing its own price until somebody says otherwise.
      cost: !sells && cost === line.sale_price ? 0 : cost,
    }
  })
  keepCommissions(book, book.patch(kind, record.id, { product_list }) as typeof record, { number, returned })
}

/** What was entered for staff besides, as far as the user may see it. */
const isSeen =
  ({ book }: Context) =>
  ({ id }: { id: number }) =>
    !!book.find(commission, id)

function others({ record }: Deal, context: Context) {
  return enteredCommissions(context.book, record)
    .filter(isSeen(context))
    .map(({ amount, ...each }) => ({ ...each, amount: formatAmount(amount) }))
}

/** They become those of a list. What the user may not see stays. */
function saveOthers(
  { kind, record, number, returned }: Deal,
  context: Context,
  { commission_data }: RequestFields,
): void {
  const { book } = context
  const seen = isSeen(context)
  const unseen = enteredCommissions(book, record).filter((each) => !seen(each))
  const entered = parseList(commission_data ?? '', 'commission_data').map((item) => {
    if (!(money.parse(item.amount, '金额') > 0)) refuse('输入金额不能为0')
    return { ...item, earning: 0, data_type_cn: item.category_name, status: undefined }
  })
  if (entered.some((item) => unseen.some(({ id }) => id === Number(item.id)))) refuse('数据不存在或已被删除')
  keepCommissions(book, record, { number, returned }, [...unseen, ...entered])
  // Whoever has the list open hasn't seen this change of it.
  book.patchRaw(kind, record.id, {})
}

export const StockService = {
  GetSalesProfitInfo: on(order, (deal, context, fields) => ({
    SalesProfitInfo: sheet(deal, context, order.module(fields, context.book)),
  })),
  SaveSalesProfit: changing(order, saveBasis),
  GetSalesRelation: listing(order, (deal, context, fields) => ({
    SalesRelationList: links(deal, context, fields),
  })),
  SaveSalesRelation: changing(order, saveLinks),
  SaveSalesCommission: changing(order, saveLines),
  GetSalesOtherCommission: listing(order, (deal, context) => ({
    SalesOtherCommissionList: others(deal, context),
  })),
  SaveSalesOtherCommission: changing(order, saveOthers),
} satisfies Actions

export const ContractInvoiceService = {
  GetContractProfitInfo: on(contract, (deal, context, fields) => ({
    ContractProfitInfo: sheet(deal, context, contract.module(fields, context.book)),
  })),
  SaveContractProfit: changing(contract, saveBasis),
  GetContractRelation: listing(contract, (deal, context, fields) => ({
    ContractRelationList: links(deal, context, fields),
  })),
  SaveContractRelation: changing(contract, saveLinks),
  SaveContractCommission: changing(contract, saveLines),
  GetContractOtherCommission: listing(contract, (deal, context) => ({
    ContractOtherCommissionList: others(deal, context),
  })),
  SaveContractOtherCommission: changing(contract, saveOthers),
} satisfies Actions
