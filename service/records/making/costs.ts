import { type Book, balance } from '../../books'
import { charging } from './boms'
import { type Task, type TaskProcess, taskMaterial, taskProcess } from './tasks'

/** What the work that was reported on a procedure comes to. */
export const workCost = ({ charging_type, wage, total_work_hour, qualified_quantity }: TaskProcess) =>
  wage * (charging_type === charging.time ? total_work_hour : qualified_quantity)

/**
 * What a task has cost so far: the material that it has kept, at the prices of its lines, the work, and the bills and debts
 * that were made for it.
 */
export function costOf(book: Book, task: Pick<Task, 'id'>) {
  const material = book
    .owned(task, taskMaterial)
    .reduce((sum, { issued, returned, purchase_price }) => sum + (issued + returned) * purchase_price, 0)
  const work = book.owned(task, taskProcess).reduce((sum, each) => sum + workCost(each), 0)
  const billed = balance(book.whole, 'taskBills', { item: task.id }).amount
  return { material, working: work + billed, total: material + work + billed }
}
