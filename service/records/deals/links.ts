import { type Context, opens } from '../../actions'
import { type Linked, type Standing, asLink, linked } from '../../books'
import type { Document } from './documents'
import { alsoOpeningDeal, tradeSides } from './sides'

const contracts = ['salesContract', 'purchaseContract']

/** Whether the user may open a deal that something is linked to. */
export function isOpenTo(context: Context, { kind, record }: Pick<Linked, 'kind' | 'record'>): boolean {
  const side = Object.values(tradeSides).find((each) => each.kind.name === kind.name)
  return opens(context, kind, record, side && alsoOpeningDeal(side)(record as unknown as Document))
}

/** The deals that a bill or debt belongs to, and those that count it in their profit, as many as its user may open. */
export function dealsOf(context: Context, record: Standing) {
  const rows = (by: string, ...kinds: string[]) =>
    linked(context.book, record, by, ...kinds)
      .filter((deal) => isOpenTo(context, deal))
      .map(asLink)
  return {
    sales_list: rows('owner_id', 'sales'),
    purchase_list: rows('owner_id', 'purchase'),
    contract_list: rows('contract_id', ...contracts),
    sales_profit_list: rows('profit', 'sales'),
    contract_profit_list: rows('profit', ...contracts),
  }
}
