import { auditStatuses } from '../../../src/shared/approvals'
import { isReturn } from '../../../src/shared/documents'
import { profitLinkTypes } from '../../../src/shared/profit'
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
  [profitLinkTypes.expense]: { kind: 'expenditure', name: '其它支出', figure: 'other_expenditure' },
  [profitLinkTypes.income]: { kind: 'income', name: '其它收入', figure: 'other_income' },
  [profitLinkTypes.payable]: { kind: 'payable', name: '其它应付款', figure: 'other_payable' },
  [profitLinkTypes.receivable]: { kind: 'receivable', name: '其它应收款', figure: 'other_receivable' },
  [profitLinkTypes.purchase]: { kind: 'purchase', name: '原材料', figure: 'material_amount' },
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

defineLedger('profit')
/**
 * Returns one posting to the ledger `profit` for each record in `profit_links`. From these postings, the page of a linked
 * record finds the documents that count it. The ledger contains no amounts.
 */
export const profitLinkEffects = ({ profit_links }: HasProfitLinks): Effect[] =>
  profit_links.map(({ relation_id, relation_type }) => ({
    ledger: 'profit',
    item: relation_id,
    flow: relation_type,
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
    return { ...record, amount: isReturn(record) ? -amount : amount }
  })
}

const amountOf = (kind: Kind, record: object) => Number(columnValue(kind, record, 'amount'))

/** Returns how much of a record counts already: as goods or money of the deal itself, or of another linked record. */
function amountCountedElsewhere(
  { withHiddenRecords }: Book,
  { id, contract_id, profit_links }: Deal,
  kind: Kind,
  record: any,
): number {
  const purchaseKindName = profitLinkKinds[profitLinkTypes.purchase].kind
  // The lines of an order that delivers the contract count already.
  if (kind.name === purchaseKindName) return record.contract_id === id ? amountOf(kind, record) : 0

  const linkedIds = (...types: number[]) =>
    profit_links.filter(({ relation_type }) => types.includes(relation_type)).map((link) => link.relation_id)
  const linkedPurchases = linkedIds(profitLinkTypes.purchase).map(
    (purchaseId) => withHiddenRecords.find(kinds.get(purchaseKindName)!, purchaseId) as Deal | undefined,
  )
  // The goods of these documents and contracts count, so what was paid or is owed for them doesn't.
  const countedDealIds = [
    id,
    contract_id,
    ...linkedPurchases.flatMap((purchase) => [purchase?.id, purchase?.contract_id]),
  ].filter(Boolean)
  const belongsToCountedDeal = (bill: { owner_id: number; contract_id?: number }) =>
    countedDealIds.includes(bill.owner_id) || countedDealIds.includes(bill.contract_id)
  if (belongsToCountedDeal(record)) return amountOf(kind, record)

  // The part of a bill that settles a counted debt counts already.
  const linkedDebtIds = linkedIds(profitLinkTypes.payable, profitLinkTypes.receivable)
  const settledDebts: { id: number; money: number }[] = record.settled_list ?? []
  return settledDebts.reduce((sum, { id: debtId, money }) => {
    const debt = withHiddenRecords.find(receivable, debtId) ?? withHiddenRecords.find(payable, debtId)
    const isCounted = linkedDebtIds.includes(debtId) || (debt && belongsToCountedDeal(debt))
    return isCounted ? sum + money : sum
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
      const record = book.withHiddenRecords.find(kind, relation_id)
      return record && amountCountedElsewhere(book, deal, kind, record) ? relation_id : 0
    })
    .filter(Boolean)

/**
 * Returns the total of the records that users have included in the profit of a deal, in yuan.
 * - `deal`: the document or contract.
 * - `type`: only records of this type count.
 * - Records that aren't approved don't count. Expenses and purchases are positive, purchase returns negative.
 */
export function sumProfitLinks(book: Book, deal: Deal, type: ProfitLinkType): number {
  const approved = listProfitLinks(book.withHiddenRecords, deal, type).filter(
    ({ audit_status }) => audit_status === auditStatuses.approved,
  )
  return round(approved.reduce((sum: number, each: { amount: number }) => sum + each.amount, 0))
}
