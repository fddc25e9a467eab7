import { auditStatuses } from '../../../src/shared/approvals'
import { moveDirections } from '../../../src/shared/production'
import { chargingTypes } from '../../../src/shared/wages'
import { type Book, type Kind, type Shape, type StoredRecord, balance, round } from '../../core'
import { product } from '../goods/products'
import { expenditure } from '../money/bills'
import { payable } from '../money/debts'
import { taskRelationTypes } from '../money/taskBills'
import { bomCost } from './boms'
import { flowDetails, taskMove } from './taskMoves'
import {
  type Task,
  type TaskMaterial,
  type TaskProcess,
  type WorkshopTask,
  taskMaterial,
  taskProcess,
} from './tasks'

/** Returns the cost of the work reported on a procedure, in yuan. */
export const procedureCost = ({ charging_type, wage, total_work_hour, qualified_quantity }: TaskProcess) =>
  wage * (charging_type === chargingTypes.time ? total_work_hour : qualified_quantity)

const issuedQuantity = ({ issued, returned }: TaskMaterial) => issued + returned // `returned` is below 0

const sumMaterialCost = (book: Book, task: Pick<Task, 'id'>, quantityOf: (line: TaskMaterial) => number) =>
  book.getOwned(task, taskMaterial).reduce((sum, line) => sum + quantityOf(line) * line.purchase_price, 0)

/**
 * Returns the cost of a task so far, in yuan.
 * - `material`: material that was issued and not returned.
 * - `working`: reported work, and the bills and debts for the task.
 * - `total`: both together.
 */
export function calculateTaskCost(book: Book, task: Pick<Task, 'id'>) {
  const material = sumMaterialCost(book, task, issuedQuantity)
  const work = book.getOwned(task, taskProcess).reduce((sum, procedure) => sum + procedureCost(procedure), 0)
  const billedAmount = balance(book.withHiddenRecords, 'taskBills', { item: task.id }).amount
  return { material, working: work + billedAmount, total: material + work + billedAmount }
}

// Products can go into stock before all material is issued and all work is reported. So they are valued at what the task will
// have cost in the end, as far as that is known.

/** Returns the cost of a task's material in yuan. Planned material that wasn't issued yet is included. */
export const expectedMaterialCost = (book: Book, task: Pick<Task, 'id'>): number =>
  sumMaterialCost(book, task, (line) => Math.max(issuedQuantity(line), line.quantity))

/**
 * Returns what a procedure costs for a number of pieces, in yuan. Work by the hour is estimated from the reported hours, and
 * unknown before that.
 */
function expectedProcedureCost(procedure: TaskProcess, pieces: number): number {
  const { is_ended, charging_type, wage, qualified_quantity } = procedure
  const costSoFar = procedureCost(procedure)
  if (is_ended) return costSoFar
  const plannedCostPerPiece = charging_type === chargingTypes.piece ? wage : 0
  const costPerPiece = qualified_quantity ? costSoFar / qualified_quantity : plannedCostPerPiece
  return Math.max(costSoFar, costPerPiece * pieces)
}

/** A line with a product of a task. Quantities are in the unit of the line, `ratio` is the number of pieces in that unit. */
type ProducedLine = Pick<WorkshopTask, 'id' | 'product_id' | 'ratio' | 'quantity' | 'qualified_quantity'>

/** Returns how many units a task makes: the planned quantity, or more if more have passed the inspection. */
const expectedQuantity = ({ quantity, qualified_quantity }: ProducedLine) =>
  Math.max(quantity, qualified_quantity)

/**
 * Divides a cost among the products of a task. Returns the cost of one unit of each, in yuan with 4 digits, by the ids of
 * their lines.
 *
 * Products share the cost in proportion to what their bills of materials cost. If one of them has none, their sale prices
 * count instead, or without these the numbers of pieces.
 */
export function divideTaskCost(book: Book, cost: number, products: ProducedLine[]): Map<number, number> {
  const salePrice = (id: number) =>
    Number(book.withHiddenRecords.get(product, id, { includeDeleted: true }).sale_price)
  const weights = [(id: number) => bomCost(book, id), salePrice, () => 1]
    .map((weightOfPiece) => products.map(({ product_id, ratio }) => weightOfPiece(product_id) * (ratio || 1)))
    .find((weights) => weights.every((weight) => weight > 0))!
  const totalWeight = products.reduce((sum, line, index) => sum + weights[index]! * expectedQuantity(line), 0)
  return new Map(
    products.map(({ id }, index) => [id, totalWeight ? round((cost * weights[index]!) / totalWeight, 4) : 0]),
  )
}

/**
 * Sums up the pieces that a task of the own workshop has put into stock. A return takes its pieces evenly from the earlier
 * receipts. Values are in yuan.
 * - `all`: all pieces.
 * - `calculated`: those whose price wasn't entered by a user.
 */
function sumStockedPieces(book: Book, task: Pick<Task, 'id'>) {
  const all = { quantity: 0, value: 0 }
  const calculated = { quantity: 0, value: 0 }
  const productMoves = book.getOwned(task, taskMove).filter((move) => flowDetails(move).role === 'product')
  for (const move of productMoves)
    for (const { quantity, price, has_calculated_price } of move.lines)
      if (flowDetails(move).direction === moveDirections.forward)
        for (const sum of has_calculated_price ? [all, calculated] : [all]) {
          sum.quantity += quantity
          sum.value += quantity * price
        }
      else {
        const keptShare = Math.max(0, 1 - quantity / all.quantity)
        for (const sum of [all, calculated]) {
          sum.quantity *= keptShare
          sum.value *= keptShare
        }
      }
  return { all, calculated }
}

/** Returns the average value of the pieces that a task has put into stock, in yuan for one unit. 0 if there are none. */
export function averageStockedPrice(book: Book, task: Pick<Task, 'id'>): number {
  const { quantity, value } = sumStockedPieces(book, task).all
  return quantity ? round(value / quantity, 4) : 0
}

/**
 * Returns the value of the next pieces that a task of the own workshop puts into stock, in yuan for one unit.
 * - `cost`: the expected cost of the task, divided by all its pieces.
 * - `price`: differs from `cost` if the expectation has changed since earlier receipts. The next pieces make up for the
 *   difference, so that all receipts together cost as much as the task. Pieces with an entered price are left out of this.
 */
export function nextReceiptValue(book: Book, task: WorkshopTask): { price: number; cost: number } {
  const pieces = expectedQuantity(task)
  const workCost = book
    .getOwned(task, taskProcess)
    .reduce((sum, procedure) => sum + expectedProcedureCost(procedure, pieces), 0)
  const costPerPiece = (expectedMaterialCost(book, task) + workCost) / pieces

  const { calculated } = sumStockedPieces(book, task)
  const remainingPieces = pieces - task.stock_in_quantity
  const remainingCost = costPerPiece * (calculated.quantity + remainingPieces) - calculated.value
  // Nothing remains if the expectation has fallen below what the earlier receipts have cost.
  const price = remainingCost > 0 ? remainingCost / remainingPieces : costPerPiece
  return { price: round(price, 4), cost: round(costPerPiece, 4) }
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
