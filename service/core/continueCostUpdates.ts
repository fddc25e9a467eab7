import { Book } from './book'
import { type CostUpdate, runCostUpdateStep } from './costUpdates'
import { sql, type Db } from './database'
import { transact } from './ledgers'

/**
 * Runs the next step of an unfinished cost update. Returns false if there is none. `now` is the current time, such as
 * '2026-03-15 09:00:00'.
 */
export function continueCostUpdates(db: Db, now: string): boolean {
  const findNext = () => sql(db, 'select * from cost_updates limit 1').get() as CostUpdate | undefined
  // Mostly there is nothing to do. Then the file needn't be locked.
  if (!findNext()) return false
  transact(db, () => {
    const next = findNext()
    if (next) runCostUpdateStep(new Book(db, next.book, { user: { id: 0, name: '' }, now }), next)
  })
  return true
}
