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

// Bills, debts and purchases that users have linked to a document or contract, so that they count in its profit. Only their
// ids are stored. Name and amount are always the current ones, and only approved records count.

/**
 * Kinds of record that can be linked, by their codes in requests. `figure` is the amount of the profit sheet that they are
 * added to.
 */
export const profitLinkKinds = {
  1: { kind: 'expenditure', name: '其它支出', figure: 'other_expenditure' },
  2: { kind: 'income', name: '其它收入', figure: 'other_income' },
  3: { kind: 'payable', name: '其它应付款', figure: 'other_payable' },
  4: { kind: 'receivable', name: '其它应收款', figure: 'other_receivable' },
  6: { kind: 'purchase', name: '原材料', figure: 'material_amount' },
} as const
export type ProfitLinkType = keyof typeof profitLinkKinds

/** Server-only fields for the profit. */
export const profitFields = {
  /** Whether the profit includes tax (1) or not (2). 0: as the company's setting says. */
  profit_include_tax: serverOnly(int),
  profit_links: serverOnly(
    rows({
      relation_type: int,
      relation_id: idOf(
        Object.values(profitLinkKinds).map(({ kind }) => kind),
        { isWeak: true },
      ),
    }),
  ),
}
export interface HasProfitLinks {
  profit_links: { relation_type: number; relation_id: number }[]
}

/** The item is the linked record, so that its page can find the documents that count it. */
defineLedger('profit')
/** Returns one posting to the ledger `profit` for each record in `profit_links`. */
export const profitLinkEffects = ({ profit_links }: HasProfitLinks): Effect[] =>
  profit_links.map(({ relation_id: item, relation_type: flow }) => ({
    ledger: 'profit',
    item,
    flow,
    quantity: 1,
  }))

type Linked = StoredRecord<any> & { amount: number }
interface Deal extends HasProfitLinks {
  id: number
  /** Contract that the document delivers. */
  contract_id?: number
}

/**
 * Lists the records of one type that users have included in the profit of a document or contract.
 * - `type`: 1 expenditures, 2 income, 3 payables, 4 receivables, 6 purchases.
 * - Records that aren't approved are included. Records that the user can't see are left out.
 * - `amount` in the result is the part of a record that counts in the profit, in yuan. Expenses and purchases are positive,
 *   purchase returns negative.
 */
export function listProfitLinks(book: Book, deal: Deal, type: ProfitLinkType): Linked[] {
  const kind = kinds.get(profitLinkKinds[type].kind)!
  return deal.profit_links.flatMap(({ relation_type, relation_id }) => {
    const record: any = relation_type === type ? book.find(kind, relation_id) : undefined
    if (!record) return []
    const amount = round(amountOf(kind, record) - amountCountedElsewhere(book, deal, kind, record))
    return { ...record, amount: record.op_type === 2 ? -amount : amount }
  })
}

const amountOf = (kind: Kind, record: object) => Number(columnValue(kind, record, 'amount'))

/** Returns how much of a record counts already: as goods or money of the deal itself, or of another linked record. */
function amountCountedElsewhere(
  { unrestricted }: Book,
  { id, contract_id, profit_links }: Deal,
  kind: Kind,
  record: any,
): number {
  // The lines of an order that delivers the contract count already.
  if (kind.name === profitLinkKinds[6].kind) return record.contract_id === id ? amountOf(kind, record) : 0
  const linked = (...types: number[]) =>
    profit_links.filter(({ relation_type }) => types.includes(relation_type)).map((link) => link.relation_id)
  const orders = linked(6).map(
    (order) => unrestricted.find(kinds.get(profitLinkKinds[6].kind)!, order) as Deal | undefined,
  )
  const deals = [id, contract_id, ...orders.flatMap((order) => [order?.id, order?.contract_id])].filter(
    Boolean,
  )
  const debts = linked(3, 4)
  const belongsToDeals = (record: { owner_id: number; contract_id?: number }) =>
    deals.includes(record.owner_id) || deals.includes(record.contract_id)
  if (belongsToDeals(record)) return amountOf(kind, record)
  const settled: { id: number; money: number }[] = record.settled_list ?? []
  return settled.reduce((sum, { id, money }) => {
    const debt = unrestricted.find(receivable, id) ?? unrestricted.find(payable, id)
    return debts.includes(id) || (debt && belongsToDeals(debt)) ? sum + money : sum
  }, 0)
}

/**
 * Returns the ids of the records in `deal.profit_links` that would count twice in the profit. For example, a bill that pays
 * the document itself counts already. Call this function before links are saved, to refuse such records.
 */
export const findDoubleCountedLinks = (book: Book, deal: Deal): number[] =>
  deal.profit_links
    .map(({ relation_id, relation_type }) => {
      const kind = kinds.get(profitLinkKinds[relation_type as ProfitLinkType].kind)!
      const record = book.unrestricted.find(kind, relation_id)
      return record && amountCountedElsewhere(book, deal, kind, record) ? relation_id : 0
    })
    .filter(Boolean)

/**
 * Returns the total of the records that users have included in the profit of a deal, in yuan.
 * - `deal`: the document or contract.
 * - `type`: 1 expenditures, 2 income, 3 payables, 4 receivables, 6 purchases. Only records of this type count.
 * - Records that aren't approved don't count. Expenses and purchases are positive, purchase returns negative.
 */
export function sumProfitLinks(book: Book, deal: Deal, type: ProfitLinkType): number {
  const approved = listProfitLinks(book.unrestricted, deal, type).filter(
    ({ audit_status }) => audit_status === 3,
  )
  return round(approved.reduce((sum: number, each: { amount: number }) => sum + each.amount, 0))
}
