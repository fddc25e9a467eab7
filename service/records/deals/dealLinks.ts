import type { ModuleKey } from '../../../src/shared/rights'
import { orderStatuses } from '../../../src/shared/documents'
import { type Context, canOpen } from '../../actions'
import {
  type LinkedRecord,
  type BaseRecord,
  accountBook,
  isAdministrator,
  toLinkRow,
  moneyRight,
  maskedAmount,
  findLinked,
  refuse,
} from '../../core'
import { type Document } from './documents'
import { hideRowAmounts } from './documentReply'
import { moneyModule, tradeSides } from './tradeSides'

const contractKinds = ['salesContract', 'purchaseContract']

/**
 * Returns the modules whose rights show the amounts of a document or contract: for an order that delivers a contract also
 * the contract's module. Empty for other records.
 */
function moneyModules({ kind, record }: Pick<LinkedRecord, 'kind' | 'record'>): ModuleKey[] {
  const side = Object.values(tradeSides).find((each) =>
    [each.kind, each.contract.kind].some(({ name }) => name === kind.name),
  )
  if (!side) return []
  if (side.contract.kind.name === kind.name) return [side.contract.module]
  const document = record as unknown as Document
  return [moneyModule(side, document), ...(document.contract_id ? [side.contract.module] : [])]
}

/**
 * Returns whether a reply to the user may contain the amounts of a document or contract. The user needs one of these rights:
 * to view amounts, to edit, to settle or to add such records. Always true for quotations, members' orders and other kinds of
 * record.
 */
export function canSendAmounts({ hasRight }: Context, deal: Pick<LinkedRecord, 'kind' | 'record'>): boolean {
  const modules = moneyModules(deal)
  if (!modules.length) return true
  const { order_status, is_member_order } = deal.record as unknown as Document
  const isContract = contractKinds.includes(deal.kind.name)
  const isQuotation = !isContract && order_status === orderStatuses.quotation
  if (is_member_order === 1 || isQuotation) return true

  const canUseAmounts = modules.some(
    (module) =>
      hasRight(`${module}.edit`) ||
      hasRight(moneyRight(module, 'viewfinanceinfo')) ||
      hasRight(moneyRight(module, 'payment')),
  )
  // The form for a new document can start with the lines and prices of this one, e.g. for a copy or a return.
  const documentModules = Object.values(tradeSides).flatMap((side) => Object.values(side.modules))
  const modulesOfNewDocuments = isContract ? [modules[0]!] : [modules[0]!, ...documentModules]
  return canUseAmounts || modulesOfNewDocuments.some((module) => hasRight(`${module}.add`))
}

/**
 * Throws a refusal if `record` is a quotation that the user may not see. A company can reserve quotations for their creators,
 * approvers and administrators.
 */
export function requireVisibleQuotation({ book, company, user }: Context, record: BaseRecord): void {
  const isReserved =
    (record as Partial<Document>).order_status === orderStatuses.quotation &&
    company.get(accountBook, book.id).is_show_quotation_self === 1
  if (isReserved && !isAdministrator(user) && !book.isInvolved(record, user.id))
    refuse('该报价单仅录入员可见')
}

/**
 * Returns whether lists on other records' pages show the amounts of a document or contract: to its creator, and to users
 * with the right to view amounts.
 */
function canSeeLinkedAmounts(
  { hasRight, user }: Context,
  deal: Pick<LinkedRecord, 'kind' | 'record'>,
): boolean {
  const modules = moneyModules(deal)
  const { is_member_order, user_id } = deal.record
  return (
    !modules.length ||
    is_member_order === 1 ||
    user_id === user.id ||
    modules.some((module) => hasRight(moneyRight(module, 'viewfinanceinfo')))
  )
}

/**
 * Returns a row that stands for a linked document or contract on another record's page. If the user can't see the amounts of
 * `link`, they are replaced by `maskedAmount`.
 */
export const maskLinkedAmounts = <Row extends object>(
  context: Context,
  link: Pick<LinkedRecord, 'kind' | 'record'>,
  row: Row,
): Row => (canSeeLinkedAmounts(context, link) ? row : hideRowAmounts(row, maskedAmount))

/**
 * Lists the documents and contracts that are linked to a record and that the user can open. `by` is the field or ledger that
 * links them, `kinds` are the names of their kinds.
 */
export const listLinkedDeals = (context: Context, record: BaseRecord, by: string, ...kinds: string[]) =>
  findLinked(context.book, record, by, ...kinds)
    .filter((deal) => canOpen(context, deal.kind, deal.record))
    .map((deal) => maskLinkedAmounts(context, deal, toLinkRow(deal)))

/**
 * Returns reply fields that list the documents and contracts of a bill or debt. Leaves out records that the user can't open.
 * - `sales_list`, `purchase_list` and `contract_list`: the bill or debt belongs to these records.
 * - `sales_profit_list` and `contract_profit_list`: the profit of these records includes the bill or debt.
 */
export function listDealsOfBill(context: Context, record: BaseRecord) {
  return {
    sales_list: listLinkedDeals(context, record, 'owner_id', 'sales'),
    purchase_list: listLinkedDeals(context, record, 'owner_id', 'purchase'),
    contract_list: listLinkedDeals(context, record, 'contract_id', ...contractKinds),
    sales_profit_list: listLinkedDeals(context, record, 'profit', 'sales'),
    contract_profit_list: listLinkedDeals(context, record, 'profit', ...contractKinds),
  }
}
