import { billRelationTypes } from '../../../src/shared/bills'
import { debtRelationTypes } from '../../../src/shared/debts'
import { type Book, type Effect, kinds } from '../../core'

// An expense bill or a payable can be a cost of an outsourcing task. Its `relation_id` is then the task, and its
// `relation_type` the code in this table.

export const taskRelationTypes: Record<string, number> = {
  expenditure: billRelationTypes.outsourcing,
  payable: debtRelationTypes.outsourcing,
}

interface TaskLink {
  relation_id: number
  relation_type: number
}
const isForTask = (side: string, { relation_id, relation_type }: TaskLink) =>
  relation_id > 0 && relation_type === taskRelationTypes[side]

/**
 * Creates a function that counts a bill or a debt for its outsourcing task. It counts from its entry on, also while it
 * awaits approval. `side` is the kind of record.
 */
export const taskBillCountEffects =
  (side: string) =>
  (record: TaskLink): Effect[] =>
    isForTask(side, record) ? [{ ledger: 'taskBills', item: record.relation_id, quantity: 1 }] : []

/** Adds an amount to the costs of the outsourcing task that a bill or a debt belongs to. No postings for other records. */
export const taskCostEffects = (side: string, record: TaskLink, amount: number): Effect[] =>
  isForTask(side, record) ? [{ ledger: 'taskBills', item: record.relation_id, amount }] : []

/**
 * Throws a refusal if a bill or debt belongs to an outsourcing task that the user can't see.
 * - `kindName`: the kind of `record`: 'expenditure' or 'payable'. Records of other kinds have no task, and always pass.
 * - `previous`: the record before a change. If it belongs to the same task, nothing is checked.
 */
export function requireVisibleTask(
  book: Book,
  kindName: string,
  record: TaskLink,
  previous?: TaskLink,
): void {
  if (isForTask(kindName, record) && previous?.relation_id !== record.relation_id)
    book.get(kinds.get('outTask')!, record.relation_id)
}
