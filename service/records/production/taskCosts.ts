import { isDeepStrictEqual } from 'node:util'
import { auditStatuses } from '../../../src/shared/approvals'
import { moveDirections } from '../../../src/shared/production'
import { chargingTypes } from '../../../src/shared/wages'
import {
  type Book,
  type Kind,
  type Shape,
  type StoredRecord,
  balance,
  lockCondition,
  round,
} from '../../core'
import { costPrice } from '../goods/costPrices'
import { product } from '../goods/products'
import { isKeptInStock } from '../goods/stockLedger'
import { expenditure } from '../money/bills'
import { payable } from '../money/debts'
import { taskRelationTypes } from '../money/taskBills'
import { bomCost } from './boms'
import { type GoodsRole, type TaskMove, flowDetails, taskMove } from './taskMoves'
import {
  type Task,
  type TaskKind,
  type TaskMaterial,
  type TaskProcess,
  type WorkshopTask,
  outProduct,
  outTask,
  quickProduct,
  task,
  taskMaterial,
  taskProcess,
} from './tasks'

/** Returns the cost of the work reported on a procedure, in yuan. */
export const procedureCost = ({ charging_type, wage, total_work_hour, qualified_quantity }: TaskProcess) =>
  wage * (charging_type === chargingTypes.time ? total_work_hour : qualified_quantity)

/** A line of a stock movement, with the day and the direction of the movement. */
type MovedLine = TaskMove['lines'][number] & Pick<TaskMove, 'date'> & { isReturn: boolean }

/** Returns the movements of one line of a task, the earliest first. All by-products have the line 0. */
const listLineMoves = (moves: TaskMove[], role: GoodsRole, lineId: number): MovedLine[] =>
  moves
    .filter((move) => flowDetails(move).role === role)
    .flatMap((move) => {
      const isReturn = flowDetails(move).direction === moveDirections.back
      return move.lines.map((line) => ({ ...line, date: move.date, isReturn }))
    })
    .filter(({ line_id }) => line_id === lineId)

/**
 * Sums up what `measure` returns for the movements of a line, such as their value, without the goods that were returned. A
 * return takes its goods evenly from all earlier movements.
 */
function sumWithoutReturns(moves: MovedLine[], measure: (move: MovedLine) => number): number {
  let [quantity, sum] = [0, 0]
  // Goods that were returned, though the movement that they came with was deleted since. Later movements replace it.
  let missing = 0
  for (const move of moves)
    if (move.isReturn) {
      const returned = Math.min(move.quantity, quantity)
      missing += move.quantity - returned
      sum -= quantity && (sum * returned) / quantity
      quantity -= returned
    } else {
      const kept = Math.max(0, move.quantity - missing)
      missing -= move.quantity - kept
      quantity += kept
      sum += (measure(move) * kept) / move.quantity
    }
  return sum
}

/**
 * Returns what one unit of a material costs if it is issued to a task, in yuan: the price that a user has entered for the task,
 * or else the cost price of the product today, or on another `day`.
 */
export function materialPrice(book: Book, line: TaskMaterial, day?: string): number {
  const { product_id, ratio, purchase_price: plannedPrice, has_entered_price } = line
  return (!has_entered_price && round(costPrice(book, product_id, day) * (ratio || 1), 8)) || plannedPrice
}

const issuedQuantity = ({ issued, returned }: TaskMaterial) => round(issued + returned, 6) // `returned` is below 0

/** Returns the cost of a material that was issued to a task and not returned, in yuan. `moves` are all movements of the task. */
function issuedCost(book: Book, line: TaskMaterial, moves: TaskMove[]): number {
  if (line.has_entered_price) return issuedQuantity(line) * line.purchase_price
  // Material may be issued before its price is known.
  return sumWithoutReturns(
    listLineMoves(moves, 'material', line.id),
    ({ quantity, price, date }) => quantity * (price || materialPrice(book, line, date)),
  )
}

/** Returns the average cost of the material that a task has received and not returned, in yuan for one unit of the line. */
export function averageIssuedPrice(book: Book, line: TaskMaterial): number {
  const quantity = issuedQuantity(line)
  return (
    quantity && round(issuedCost(book, line, book.getOwned({ id: line.task_id }, taskMove)) / quantity, 8)
  )
}

/**
 * Returns the cost of a task so far, in yuan.
 * - `material`: material that was issued and not returned.
 * - `working`: reported work, and the bills and debts for the task.
 * - `total`: both together.
 */
export function calculateTaskCost(book: Book, task: Pick<Task, 'id'>) {
  const moves = book.getOwned(task, taskMove)
  const material = book
    .getOwned(task, taskMaterial)
    .reduce((sum, line) => sum + issuedCost(book, line, moves), 0)
  const billedAmount = balance(book.withHiddenRecords, 'taskBills', { item: task.id }).amount
  const working = reportedWorkCost(book, task) + billedAmount
  return { material, working, total: material + working }
}

const reportedWorkCost = (book: Book, task: Pick<Task, 'id'>) =>
  book.getOwned(task, taskProcess).reduce((sum, procedure) => sum + procedureCost(procedure), 0)

/** Returns the value of the by-products that a task has put into stock, in yuan. Its products cost less by this amount. */
const byproductValue = (book: Book, task: Pick<Task, 'id'>) =>
  sumWithoutReturns(
    listLineMoves(book.getOwned(task, taskMove), 'byproduct', 0),
    ({ quantity, price }) => quantity * price,
  )

// Products can go into stock before all material is issued and all work is reported. So they are valued at what the task will
// have cost in the end, as far as that is known. `updateReceiptCosts` corrects this when the task is completed.

/**
 * Returns the materials of a task with what they will have cost in the end: `amount` in total and `purchase_price` for one unit,
 * in yuan. Planned material that wasn't issued yet is included, at its present price.
 */
export function listMaterialsWithCost(book: Book, task: Pick<Task, 'id'>): TaskMaterial[] {
  const moves = book.getOwned(task, taskMove)
  return book.getOwned(task, taskMaterial).map((line) => {
    const issued = issuedQuantity(line)
    const missing = Math.max(0, line.quantity - issued)
    const price = missing || !issued ? materialPrice(book, line) : 0
    const amount = issuedCost(book, line, moves) + missing * price
    const purchase_price = issued ? round(amount / (issued + missing), 8) : price
    return { ...line, purchase_price, amount: round(amount, 8) }
  })
}

/** Returns the cost of a task's material in yuan. Planned material that wasn't issued yet is included. */
export const expectedMaterialCost = (book: Book, task: Pick<Task, 'id'>): number =>
  listMaterialsWithCost(book, task).reduce((sum, { amount }) => sum + amount, 0)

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
type ProducedLine = Pick<
  WorkshopTask,
  'id' | 'product_id' | 'ratio' | 'quantity' | 'qualified_quantity' | 'stock_in_quantity'
>

/** Returns how many units a task makes: the planned quantity, or more if more have passed the inspection. */
const expectedQuantity = ({ quantity, qualified_quantity }: ProducedLine) =>
  Math.max(quantity, qualified_quantity)

/**
 * Divides a cost among the products of a task. Returns the cost of one unit of each, in yuan with 4 digits, by the ids of
 * their lines.
 *
 * Products share the cost in proportion to what their bills of materials cost. If one of them has none, their sale prices
 * count instead, or without these the numbers of pieces. `quantityOf` returns how many units of a line share the cost.
 */
export function divideTaskCost(
  book: Book,
  cost: number,
  products: ProducedLine[],
  quantityOf = expectedQuantity,
): Map<number, number> {
  const salePrice = (id: number) =>
    Number(book.withHiddenRecords.get(product, id, { includeDeleted: true }).sale_price)
  const weights = [(id: number) => bomCost(book, id), salePrice, () => 1]
    .map((weightOfPiece) => products.map(({ product_id, ratio }) => weightOfPiece(product_id) * (ratio || 1)))
    .find((weights) => weights.every((weight) => weight > 0))!
  const totalWeight = products.reduce((sum, line, index) => sum + weights[index]! * quantityOf(line), 0)
  return new Map(
    products.map(({ id }, index) => [id, totalWeight ? round((cost * weights[index]!) / totalWeight, 4) : 0]),
  )
}

/** Returns the movements of the product of a task in the own workshop. The task is itself the line of its product. */
const listProductMoves = (book: Book, task: Pick<Task, 'id'>) =>
  listLineMoves(book.getOwned(task, taskMove), 'product', task.id)

/** Returns the average value of the pieces that a task has put into stock, in yuan for one unit. 0 if there are none. */
export function averageStockedPrice(book: Book, task: Pick<Task, 'id'>): number {
  const moves = listProductMoves(book, task)
  const pieces = sumWithoutReturns(moves, ({ quantity }) => quantity)
  return pieces && round(sumWithoutReturns(moves, ({ quantity, price }) => quantity * price) / pieces, 4)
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
  const productCost = expectedMaterialCost(book, task) + workCost - byproductValue(book, task)
  const costPerPiece = Math.max(0, productCost) / pieces

  const moves = listProductMoves(book, task)
  const calculatedPieces = sumWithoutReturns(moves, ({ quantity, has_calculated_price }) =>
    has_calculated_price ? quantity : 0,
  )
  const calculatedValue = sumWithoutReturns(moves, ({ quantity, price, has_calculated_price }) =>
    has_calculated_price ? quantity * price : 0,
  )
  const remainingPieces = pieces - task.stock_in_quantity
  const remainingCost = costPerPiece * (calculatedPieces + remainingPieces) - calculatedValue
  // Nothing remains if the expectation has fallen below what the earlier receipts have cost.
  const price = remainingCost > 0 ? remainingCost / remainingPieces : costPerPiece
  return { price: round(price, 4), cost: round(costPerPiece, 4) }
}

/**
 * Returns the cost of a completed task in yuan, without the work of a supplier. Material counts as it was issued, and as planned
 * if none was issued at all. Services needn't be issued.
 */
function finalCost(book: Book, task: Pick<Task, 'id'>): number {
  const materials = listMaterialsWithCost(book, task)
  const hasIssuedMaterial = materials.some(({ issued }) => issued > 0)
  const unissuedCost = materials
    .filter(({ issued, product_type }) => !issued && !(hasIssuedMaterial && isKeptInStock(product_type)))
    .reduce((sum, { amount }) => sum + amount, 0)
  return calculateTaskCost(book, task).material + unissuedCost + reportedWorkCost(book, task)
}

function listProducts(book: Book, kind: TaskKind, { id }: Task): ProducedLine[] {
  if (kind === task) return [book.get(task, id)]
  return kind === outTask ? book.getOwned({ id }, outProduct) : book.getOwned({ id }, quickProduct)
}

/** Returns the stock movements of a task that can still change, because their period and project aren't locked. */
const listUnlockedMoves = (book: Book, task: Pick<Task, 'id'>): TaskMove[] =>
  book.withHiddenRecords
    .query<{ id: number }>(
      `select each.id from records each join records whole on whole.id = each.owner_id
       where each.owner_id = @id and each.owner_id > 0 and each.kind = @kind and each.deleted = 0
         and not exists (select 1 from records seals where ${lockCondition})`,
      { id: task.id, kind: taskMove.name },
    )
    .map(({ id }) => book.withHiddenRecords.get(taskMove, id))

/**
 * Sets the value of the products that a task has put into stock to what it has cost. Call it when the task is completed: then
 * all material and work is known. Prices that a user has entered stay the same.
 */
export function updateReceiptCosts(book: Book, kind: TaskKind, completedTask: Task): void {
  const products = listProducts(book, kind, completedTask)
  const cost = finalCost(book, completedTask)
  const isCostKnown = cost > 0 && products.some(({ stock_in_quantity }) => stock_in_quantity > 0)
  if (!isCostKnown) return
  const productCost = Math.max(0, cost - byproductValue(book, completedTask))
  const unitCosts = divideTaskCost(book, productCost, products, (line) => line.stock_in_quantity)
  for (const { id, lines: oldLines } of listUnlockedMoves(book, completedTask)) {
    const lines = oldLines.map((line) => {
      const unitCost = unitCosts.get(line.line_id)
      if (!line.has_calculated_price || unitCost === undefined) return line
      // What a supplier charges for his work is entered at the receipt.
      return kind === outTask
        ? { ...line, cost: line.price + unitCost }
        : { ...line, price: unitCost, cost: unitCost }
    })
    if (!isDeepStrictEqual(lines, oldLines)) book.patch(taskMove, id, { lines })
  }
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
