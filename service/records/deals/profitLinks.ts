import {
  type Book,
  type Effect,
  type Kind,
  type StoredRecord,
  int,
  idOf,
  kinds,
  defineLedger,
  serverOnly,
  round,
  rows,
} from '../../core'
import { columnValue } from '../../core/kind'
import { payable, receivable } from '../money/debts'

// What an order or contract has earned or cost besides its goods: bills, debts and purchases that somebody has linked to it.
// Of each only its id is kept. Its name and amount are those of now, and it counts while it stands.

/** The kinds that can be linked, by the codes that pages have for them, each with the figure that it is part of. */
export const linkKinds = {
  1: { kind: 'expenditure', name: '其它支出', figure: 'other_expenditure' },
  2: { kind: 'income', name: '其它收入', figure: 'other_income' },
  3: { kind: 'payable', name: '其它应付款', figure: 'other_payable' },
  4: { kind: 'receivable', name: '其它应收款', figure: 'other_receivable' },
  6: { kind: 'purchase', name: '原材料', figure: 'material_amount' },
} as const
export type LinkType = keyof typeof linkKinds

/** The profit sheet says it, and no form. */
export const profitable = {
  /** Whether what it has earned is told with tax (1) or without (2), where that isn't as the company wants it. */
  profit_include_tax: serverOnly(int),
  profit_links: serverOnly(
    rows({
      relation_type: int,
      relation_id: idOf(
        Object.values(linkKinds).map(({ kind }) => kind),
        { isWeak: true },
      ),
    }),
  ),
}
export interface Profitable {
  profit_links: { relation_type: number; relation_id: number }[]
}

/** Item is the linked record: so it finds what counts it. */
defineLedger('profit')
export const linking = ({ profit_links }: Profitable): Effect[] =>
  profit_links.map(({ relation_id: item, relation_type: flow }) => ({
    ledger: 'profit',
    item,
    flow,
    quantity: 1,
  }))

type Linked = StoredRecord<any> & { amount: number }
interface Deal extends Profitable {
  id: number
  /** The contract that an order delivers. */
  contract_id?: number
}

/**
 * The records of a kind that are linked to an order or contract, as far as they are there and the book's user sees them.
 * Each comes with what it counts: money counts once, whatever was linked to what and settled since.
 */
export function profitLinksOf(book: Book, deal: Deal, type: LinkType): Linked[] {
  const kind = kinds.get(linkKinds[type].kind)!
  return deal.profit_links.flatMap(({ relation_type, relation_id }) => {
    const found: any = relation_type === type ? book.find(kind, relation_id) : undefined
    if (!found) return []
    const amount = round(worthOf(kind, found) - countedBefore(book, deal, kind, found))
    return { ...found, amount: found.op_type === 2 ? -amount : amount }
  })
}

const worthOf = (kind: Kind, record: object) => Number(columnValue(kind, record, 'amount'))

/** How much of a record counts already, as goods or money of the deal itself or of something else that is linked to it. */
function countedBefore(
  { unrestricted: whole }: Book,
  { id, contract_id, profit_links }: Deal,
  kind: Kind,
  found: any,
): number {
  // An order that delivers the contract brings what its lines say.
  if (kind.name === linkKinds[6].kind) return found.contract_id === id ? worthOf(kind, found) : 0
  const linked = (...types: number[]) =>
    profit_links.filter(({ relation_type }) => types.includes(relation_type)).map((link) => link.relation_id)
  const orders = linked(6).map(
    (order) => whole.find(kinds.get(linkKinds[6].kind)!, order) as Deal | undefined,
  )
  const deals = [id, contract_id, ...orders.flatMap((order) => [order?.id, order?.contract_id])].filter(
    Boolean,
  )
  const debts = linked(3, 4)
  const isOf = (of: { owner_id: number; contract_id?: number }) =>
    deals.includes(of.owner_id) || deals.includes(of.contract_id)
  if (isOf(found)) return worthOf(kind, found)
  const settled: { id: number; money: number }[] = found.settled_list ?? []
  return settled.reduce((sum, { id, money }) => {
    const debt = whole.find(receivable, id) ?? whole.find(payable, id)
    return debts.includes(id) || (debt && isOf(debt)) ? sum + money : sum
  }, 0)
}

/** The linked records of which some counts already: nobody links such. */
export const countedTwice = (book: Book, deal: Deal): number[] =>
  deal.profit_links
    .map(({ relation_id, relation_type }) => {
      const kind = kinds.get(linkKinds[relation_type as LinkType].kind)!
      const found = book.unrestricted.find(kind, relation_id)
      return found && countedBefore(book, deal, kind, found) ? relation_id : 0
    })
    .filter(Boolean)

/** What they come to. */
export function linkedSum(book: Book, deal: Deal, type: LinkType): number {
  const standing = profitLinksOf(book.unrestricted, deal, type).filter(
    ({ audit_status }) => audit_status === 3,
  )
  return round(standing.reduce((sum: number, each: { amount: number }) => sum + each.amount, 0))
}
