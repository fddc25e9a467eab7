import { type Book, type Kind, type Shape, type StoredRecord, balance, round } from '../../core'
import { expenditure } from '../money/bills'
import { payable } from '../money/debts'
import { taskCodes } from '../money/taskBills'
import { charging } from './boms'
import { type Task, type TaskProcess, taskMaterial, taskProcess } from './tasks'

/** What the work that was reported on a procedure comes to. */
export const workCost = ({ charging_type, wage, total_work_hour, qualified_quantity }: TaskProcess) =>
  wage * (charging_type === charging.time ? total_work_hour : qualified_quantity)

/**
 * What a task has cost so far: the material that it has kept, at the prices of its lines, the work, and the bills and debts
 * that were made for it. `atLeastPlanned` also counts material of its plan that hasn't been issued yet.
 */
export function taskCost(book: Book, task: Pick<Task, 'id'>, { atLeastPlanned = false } = {}) {
  const material = book
    .getOwned(task, taskMaterial)
    .reduce((sum, { issued, returned, quantity, purchase_price }) => {
      const kept = issued + returned
      return sum + (atLeastPlanned ? Math.max(kept, quantity) : kept) * purchase_price
    }, 0)
  const work = book.getOwned(task, taskProcess).reduce((sum, each) => sum + workCost(each), 0)
  const billed = balance(book.unrestricted, 'taskBills', { item: task.id }).amount
  return { material, working: work + billed, total: material + work + billed }
}

/** The share that one piece has of what its task has cost. What several products have cost together tells it of none. */
export function eachOf(sum: number, made: { quantity: number | string }[]): number {
  const quantity = made.length === 1 ? Number(made[0]!.quantity) : 0
  return quantity > 0 ? round(sum / quantity, 4) : 0
}

const linked = <S extends Shape>(book: Book, kind: Kind<S>, relation_id: number): StoredRecord<S>[] =>
  book.unrestricted.all(kind, {
    where: { relation_type: taskCodes[kind.name], relation_id, audit_status: 3 } as object,
  })

/** What has been paid of that: bills wholly, and of debts what isn't open any more. */
export const paidOf = (book: Book, { id }: Pick<Task, 'id'>) =>
  round(
    linked(book, expenditure, id).reduce((sum, { money }) => sum + money, 0) +
      linked(book, payable, id).reduce((sum, { amount, amount_balance }) => sum + amount - amount_balance, 0),
  )
