import type { ModuleKey } from '../../../src/shared/rights'
import { type Context, canOpen } from '../../actions'
import {
  type LinkedRecord,
  type BaseRecord,
  toLinkRow,
  moneyRight,
  maskedAmount,
  findLinked,
} from '../../core'
import { type Document, dealt } from './documents'
import { withoutMoney } from './shownDocument'
import { moneyModule, tradeSides } from './sides'

const contracts = ['salesContract', 'purchaseContract']

/** The modules whose rights show the money of an order or a contract. For what delivers a contract, the contract's do, too. */
function modulesOf({ kind, record }: Pick<LinkedRecord, 'kind' | 'record'>): ModuleKey[] {
  const side = Object.values(tradeSides).find((each) =>
    [each.kind, each.contract.kind].some(({ name }) => name === kind.name),
  )
  if (!side) return []
  if (side.contract.kind.name === kind.name) return [side.contract.module]
  const document = record as unknown as Document
  return [moneyModule(side, document), ...(document.contract_id ? [side.contract.module] : [])]
}

/**
 * Whether the reply for an order or contract tells its reader what it comes to. Forms ask for no right to see money: whoever
 * enters or settles such gets it. Orders of members never hide theirs.
 */
export function tellsMoney({ hasRight }: Context, deal: Pick<LinkedRecord, 'kind' | 'record'>): boolean {
  const modules = modulesOf(deal)
  const { order_status, is_member_order } = deal.record as unknown as Document
  const isContract = contracts.includes(deal.kind.name)
  const entered = Object.values(tradeSides).flatMap((side) => Object.values(side.modules))
  const uses = (module: ModuleKey) =>
    hasRight(`${module}.edit`) ||
    hasRight(moneyRight(module, 'viewfinanceinfo')) ||
    hasRight(moneyRight(module, 'payment'))
  return (
    !modules.length ||
    is_member_order === 1 ||
    (!isContract && order_status === dealt.quoted) ||
    modules.some(uses) ||
    [modules[0]!, ...(isContract ? [] : entered)].some((module) => hasRight(`${module}.add`))
  )
}

/**
 * Whether its page shows that, other than its forms: only to whoever may see the money of such. Who has made one knows it.
 */
function showsMoney({ hasRight, user }: Context, deal: Pick<LinkedRecord, 'kind' | 'record'>): boolean {
  const modules = modulesOf(deal)
  const { is_member_order, user_id } = deal.record
  return (
    !modules.length ||
    is_member_order === 1 ||
    user_id === user.id ||
    modules.some((module) => hasRight(moneyRight(module, 'viewfinanceinfo')))
  )
}

/** A row that another record's page has for a linked one: with the sums that its own page shows. */
export const asTold = <Row extends object>(
  context: Context,
  link: Pick<LinkedRecord, 'kind' | 'record'>,
  row: Row,
): Row => (showsMoney(context, link) ? row : withoutMoney(row, maskedAmount))

/** The deals that something is linked to, as many as its user may open. */
export const dealLinks = (context: Context, record: BaseRecord, by: string, ...kinds: string[]) =>
  findLinked(context.book, record, by, ...kinds)
    .filter((deal) => canOpen(context, deal.kind, deal.record))
    .map((deal) => asTold(context, deal, toLinkRow(deal)))

/** The deals that a bill or debt belongs to, and those that count it in their profit. */
export function dealsOf(context: Context, record: BaseRecord) {
  return {
    sales_list: dealLinks(context, record, 'owner_id', 'sales'),
    purchase_list: dealLinks(context, record, 'owner_id', 'purchase'),
    contract_list: dealLinks(context, record, 'contract_id', ...contracts),
    sales_profit_list: dealLinks(context, record, 'profit', 'sales'),
    contract_profit_list: dealLinks(context, record, 'profit', ...contracts),
  }
}
