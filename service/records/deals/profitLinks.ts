import { type Book, type Effect, type Stored, code, idOf, kinds, ledger, round, rows } from '../../books'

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

export const profitable = {
  /** Whether what it has earned is told with tax (1) or without (2), where that isn't as the company wants it. */
  profit_include_tax: code,
  profit_links: rows({
    relation_type: code,
    relation_id: idOf(
      Object.values(linkKinds).map(({ kind }) => kind),
      { weak: true },
    ),
  }),
}
export interface Profitable {
  profit_links: { relation_type: number; relation_id: number }[]
}

/** Item is the linked record: so it finds what counts it. */
ledger('profit')
export const linking = ({ profit_links }: Profitable): Effect[] =>
  profit_links.map(({ relation_id: item, relation_type: flow }) => ({
    ledger: 'profit',
    item,
    flow,
    quantity: 1,
  }))

type Linked = Stored<any> & { amount: number }

/** The records of a kind that are linked to an order or contract, as far as they are there and the book's user sees them. */
export function profitLinksOf(book: Book, { profit_links }: Profitable, type: LinkType): Linked[] {
  const kind = kinds.get(linkKinds[type].kind)!
  return profit_links.flatMap(({ relation_type, relation_id }) => {
    const found: any = relation_type === type ? book.find(kind, relation_id) : undefined
    if (!found) return []
    const amount = found.money ?? found.total_amount ?? found.amount
    return { ...found, amount: found.op_type === 2 ? -amount : amount }
  })
}

/** What they come to. */
export function linkedSum(book: Book, deal: Profitable, type: LinkType): number {
  const standing = profitLinksOf(book.whole, deal, type).filter(({ audit_status }) => audit_status === 3)
  return round(standing.reduce((sum: number, each: { amount: number }) => sum + each.amount, 0))
}
