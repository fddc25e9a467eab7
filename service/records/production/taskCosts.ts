import { auditStatuses } from '../../../src/shared/approvals'
import { chargingTypes } from '../../../src/shared/wages'
import { type Book, type Kind, type Shape, type StoredRecord, balance, round } from '../../core'
import { expenditure } from '../money/bills'
import { payable } from '../money/debts'
import { taskRelationTypes } from '../money/taskBills'
import { type Task, type TaskProcess, taskMaterial, taskProcess } from './tasks'

/** Returns the cost of the work reported on a procedure, in yuan. */
export const procedureCost = ({ charging_type, wage, total_work_hour, qualified_quantity }: TaskProcess) =>
  wage * (charging_type === chargingTypes.time ? total_work_hour : qualified_quantity)

/**
 * Returns the cost of a task so far, in yuan.
 * - `material`: material that was issued and not returned.
 * - `working`: reported work, and the bills and debts for the task.
 * - `total`: both together.
 * With `includesPlannedMaterial`, planned material that wasn't issued yet is included.
 */
export function calculateTaskCost(
  book: Book,
  task: Pick<Task, 'id'>,
  { includesPlannedMaterial = false } = {},
) {
  const material = book
    .getOwned(task, taskMaterial)
    .reduce((sum, { issued, returned, quantity, purchase_price }) => {
      const issuedNow = issued + returned // `returned` is below 0
      const countedQuantity = includesPlannedMaterial ? Math.max(issuedNow, quantity) : issuedNow
      return sum + countedQuantity * purchase_price
    }, 0)
  const work = book.getOwned(task, taskProcess).reduce((sum, procedure) => sum + procedureCost(procedure), 0)
  const billedAmount = balance(book.withHiddenRecords, 'taskBills', { item: task.id }).amount
  return { material, working: work + billedAmount, total: material + work + billedAmount }
}

/**
 * Returns the cost of one piece of a task's product, in yuan with 4 digits. Returns 0 if the task has several products, or
 * if the quantity is 0.
 */
export function costPerProduct(taskCost: number, products: { quantity: number | string }[]): number {
  const quantity = products.length === 1 ? Number(products[0]!.quantity) : 0
  return quantity > 0 ? round(taskCost / quantity, 4) : 0
}

/** Returns the approved bills or debts for a task. */
const linkedBills = <S extends Shape>(book: Book, kind: Kind<S>, relation_id: number): StoredRecord<S>[] =>
  book.withHiddenRecords.all(kind, {
    where: {
      relation_type: taskRelationTypes[kind.name],
      relation_id,
      audit_status: auditStatuses.approved,
    } as object,
  })

/** Returns how much was paid for a task, in yuan: its expense bills and the settled part of its payables. */
export const paidTaskCost = (book: Book, { id }: Pick<Task, 'id'>) =>
  round(
    linkedBills(book, expenditure, id).reduce((sum, { money }) => sum + money, 0) +
      linkedBills(book, payable, id).reduce(
        (sum, { amount, amount_balance }) => sum + amount - amount_balance,
        0,
      ),
  )
