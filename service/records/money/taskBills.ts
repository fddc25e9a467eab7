import { type Book, type Effect, kinds } from '../../core'

// A bill or a debt may be what a task costs that a supplier works on: it says so by the task's id and a code of its side.

export const taskCodes: Record<string, number> = { expenditure: 12, payable: 4 }

interface Linked {
  relation_id: number
  relation_type: number
}
const isFor = (side: string, { relation_id, relation_type }: Linked) =>
  relation_id > 0 && relation_type === taskCodes[side]

/** It holds its task from its entry on, also while it awaits approval. */
export const madeForTask =
  (side: string) =>
  (record: Linked): Effect[] =>
    isFor(side, record) ? [{ ledger: 'taskBills', item: record.relation_id, quantity: 1 }] : []

/** What the task costs by it. */
export const costsTask = (side: string, record: Linked, amount: number): Effect[] =>
  isFor(side, record) ? [{ ledger: 'taskBills', item: record.relation_id, amount }] : []

/** Nobody makes a bill for a task that he may not see. */
export function refuseHiddenTask(book: Book, side: string, record: Linked, old?: Linked): void {
  if (isFor(side, record) && old?.relation_id !== record.relation_id)
    book.get(kinds.get('outTask')!, record.relation_id)
}
