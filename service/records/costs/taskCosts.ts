import { isDeepStrictEqual } from 'node:util'
import { moveDirections } from '../../../src/shared/production'
import { chargingTypes } from '../../../src/shared/wages'
import {
  type Book,
  type Kind,
  balance,
  defineCostUpdate,
  defineDependents,
  defineLedger,
  findPeriodLock,
  round,
  runBeforeCommit,
  runScheduledUpdates,
} from '../../core'
import { findMaterialCost } from '../goods/costs'
import { quantityInBaseUnit } from '../goods/goodsLines'
import { getProduct } from '../goods/products'
import { isKeptInStock } from '../goods/stockLedger'
import { bomCost } from '../production/boms'
import { type GoodsRole, type TaskMove, flowDetails, taskMove } from '../production/taskMoves'
import {
  type OutProduct,
  type OutTask,
  type QuickProduct,
  type Task,
  type TaskKind,
  type TaskMaterial,
  type TaskProcess,
  type WorkshopTask,
  notRunningMessages,
  outProduct,
  outTask,
  quickProduct,
  task,
  taskKinds,
  taskMaterial,
  taskProcess,
  taskState,
  taskStates,
} from '../production/tasks'

/** Returns the cost of the work reported on a procedure, in yuan. */
export const procedureCost = ({ charging_type, wage, total_work_hour, qualified_quantity }: TaskProcess) =>
  wage * (charging_type === chargingTypes.time ? total_work_hour : qualified_quantity)

const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** A line of a stock movement. `sign` is -1 for goods that were returned. */
interface MovedLine {
  line: TaskMove['lines'][number]
  move: TaskMove
  sign: 1 | -1
}

/** Returns the movements of one line of a task, the earliest first. All by-products have the line 0. */
const listLineMoves = (moves: TaskMove[], role: GoodsRole, lineId: number): MovedLine[] =>
  moves
    .filter((move) => flowDetails(move).role === role)
    .flatMap((move) => {
      const sign = flowDetails(move).direction === moveDirections.back ? -1 : 1
      return move.lines.map((line) => ({ line, move, sign }) as const)
    })
    .filter(({ line }) => line.line_id === lineId)

const sumQuantities = (moves: MovedLine[]) => sum(moves.map(({ line, sign }) => sign * line.quantity))
const sumValues = (moves: MovedLine[]) =>
  sum(moves.map(({ line, sign }) => sign * line.quantity * line.price))

/**
 * Returns what one unit of a material costs in a task, in yuan: the price that a user has entered for the task, or else the cost of the
 * product before a stock movement, by default now. `move` is the issue of the material. Material that wasn't issued costs what it did
 * before the first receipt of products, because these can't contain what came later.
 */
function materialPrice(book: Book, line: TaskMaterial, move?: TaskMove): number {
  const { product_id, ratio, purchase_price: plannedPrice, has_entered_price } = line
  if (has_entered_price) return plannedPrice
  const cost = findMaterialCost(book, product_id, move && { day: move.date, position: move.id })
  return round(cost * (ratio || 1), 8) || plannedPrice
}

/** Returns the cost of a material that was issued to a task and not returned, in yuan. `moves` are all movements of the task. */
const issuedCost = (line: TaskMaterial, moves: TaskMove[]) =>
  sumValues(listLineMoves(moves, 'material', line.id))

/** Returns the sum of the bills and debts for a task, in yuan. Only outsourced tasks have some. */
const billedAmount = (book: Book, { id: item }: Pick<Task, 'id'>) =>
  balance(book.withHiddenRecords, 'taskBills', { item }).amount

/**
 * Returns the cost of a task so far, in yuan.
 * - `material`: material that was issued and not returned.
 * - `working`: reported work, and the bills and debts for the task.
 * - `total`: both together.
 */
export function calculateTaskCost(book: Book, task: Pick<Task, 'id'>) {
  const moves = book.getOwned(task, taskMove)
  const material = sum(book.getOwned(task, taskMaterial).map((line) => issuedCost(line, moves)))
  const working = sum(book.getOwned(task, taskProcess).map(procedureCost)) + billedAmount(book, task)
  return { material, working, total: material + working }
}

/**
 * Returns the materials of a task with what they will have cost in the end: `amount` in total and `purchase_price` for one unit, in yuan.
 * - While the task is running, material that has still to be issued is included, at its present price.
 * - In a completed task, material counts as it was issued, or as planned if none was issued at all. Services needn't be issued.
 */
export function listMaterialsWithCost(
  book: Book,
  task: Task,
  moves: TaskMove[] = book.getOwned(task, taskMove),
): TaskMaterial[] {
  const materials = book.getOwned(task, taskMaterial)
  const hasIssuedMaterial = materials.some(({ issued }) => issued > 0)
  const firstReceipt = moves.find((move) => flowDetails(move).role !== 'material')
  return materials.map((line) => {
    const issued = round(line.issued + line.returned, 6) // `returned` is below 0
    const isIssued = line.issued || (hasIssuedMaterial && isKeptInStock(line.product_type))
    const isComplete = task.ended === taskStates.completed && isIssued
    const missing = isComplete ? 0 : Math.max(0, line.quantity - issued)
    const price = missing || !issued ? materialPrice(book, line, firstReceipt) : 0
    const amount = issuedCost(line, moves) + missing * price
    const purchase_price = issued ? round(amount / (issued + missing), 8) : price
    return { ...line, purchase_price, amount: round(amount, 8) }
  })
}

/**
 * Returns what a procedure costs if work on a number of pieces is still expected, in yuan. Work by the hour is estimated from the
 * reported hours, and unknown before that.
 */
function expectedProcedureCost(procedure: TaskProcess, pieces: number): number {
  const { is_ended, charging_type, wage, qualified_quantity } = procedure
  const costSoFar = procedureCost(procedure)
  const plannedCostPerPiece = charging_type === chargingTypes.piece ? wage : 0
  const costPerPiece = qualified_quantity ? costSoFar / qualified_quantity : plannedCostPerPiece
  return Math.max(costSoFar, is_ended ? 0 : costPerPiece * pieces)
}

/** A line with a product of a task. Quantities are in the unit of the line, `ratio` is the number of pieces in that unit. */
type ProducedLine = WorkshopTask | OutProduct | QuickProduct

/** Returns how many good units a task makes: the planned quantity without the bad ones, or more if more were accepted. */
const expectedQuantity = ({ quantity, qualified_quantity, unqualified_quantity }: ProducedLine) =>
  Math.max(quantity - unqualified_quantity, qualified_quantity) || quantity

/**
 * Returns what a task will have cost in the end, in yuan, without the prices of a supplier. Products can go into stock before all material
 * is issued and all work is reported. So while the task is running, planned material and work count, too.
 */
function expectedTaskCost(book: Book, task: Task, products: ProducedLine[], moves: TaskMove[]): number {
  const isCompleted = task.ended === taskStates.completed
  // Only tasks of the own workshop have procedures, and these make one product.
  const workCosts = book
    .getOwned(task, taskProcess)
    .map((each) => expectedProcedureCost(each, isCompleted ? 0 : expectedQuantity(products[0]!)))
  // Bills of a supplier count as far as they are higher than his prices, such as for freight.
  const pricesOfReceived = products.map(({ id }) => sumValues(listLineMoves(moves, 'product', id)))
  const { amount: plannedPrices = 0 } = task as Partial<OutTask>
  const prices = Math.max(isCompleted ? 0 : plannedPrices, sum(pricesOfReceived))
  const unpricedBills = Math.max(0, billedAmount(book, task) - prices)
  const materialCosts = listMaterialsWithCost(book, task, moves).map(({ amount }) => amount)
  return sum(materialCosts) + sum(workCosts) + unpricedBills
}

/**
 * Returns what one unit of each product of a task costs, in yuan with 4 digits, by the ids of their lines. By-products are deducted.
 *
 * Products share the cost in proportion to what their bills of materials cost. If one of them has none, their sale prices
 * count instead, or without these the numbers of pieces.
 */
function calculateUnitCosts(book: Book, task: Task, products: ProducedLine[], moves: TaskMove[]) {
  const byproductValue = sumValues(listLineMoves(moves, 'byproduct', 0))
  const cost = Math.max(0, expectedTaskCost(book, task, products, moves) - byproductValue)
  const isCompleted = task.ended === taskStates.completed
  const quantityOf = isCompleted ? (line: ProducedLine) => line.stock_in_quantity : expectedQuantity
  const salePrice = (id: number) => Number(getProduct(book, id).sale_price)
  const weights = [(id: number) => bomCost(book, id), salePrice, () => 1]
    .map((weightOfPiece) => products.map(({ product_id, ratio }) => weightOfPiece(product_id) * (ratio || 1)))
    .find((weights) => weights.every((weight) => weight > 0))!
  const totalWeight = sum(products.map((line, index) => weights[index]! * quantityOf(line)))
  return new Map<number, number>(
    products.map(({ id }, index) => [id, totalWeight ? round((cost * weights[index]!) / totalWeight, 4) : 0]),
  )
}

function listProducts(book: Book, kind: TaskKind, { id }: Task): ProducedLine[] {
  if (kind === task) return [book.get(task, id)]
  return kind === outTask ? book.getOwned({ id }, outProduct) : book.getOwned({ id }, quickProduct)
}

/**
 * Calculates the prices in all stock movements of a task again. Those that a user has entered stay, and so do all in locked periods.
 * - Materials have their cost price at the time of issue.
 * - Products share the cost of the task without its by-products.
 * - Returned goods cost the average of those that were there.
 *
 * Repaired products were mostly material of the same task. They go on costing what they did, or each repair would add to the next one.
 */
function updateTaskCosts(book: Book, taskId: number): void {
  const kind = taskKinds.find((each) => book.find(each as Kind, taskId))
  if (!kind) return // It was deleted.
  const task = book.get(kind as Kind, taskId) as Task
  const storedMoves = book.getOwned(task, taskMove)
  const moves = structuredClone(storedMoves)
  const lockedMoves = new Set(moves.filter((move) => findPeriodLock(book, taskMove, move)))
  const setPrices = (lineMoves: MovedLine[], priceOf: (move: TaskMove) => number, isRepaired = false) => {
    for (const [index, { line, move, sign }] of lineMoves.entries()) {
      if (lockedMoves.has(move) || line.has_entered_price) continue
      const earlier = lineMoves.slice(0, index)
      const earlierQuantity = sumQuantities(earlier)
      const isReturn = sign < 0 && earlierQuantity > 0
      line.price = round(isReturn ? sumValues(earlier) / earlierQuantity : priceOf(move), 8)
      line.cost = isRepaired ? 0 : line.price
    }
  }
  const materials = book.getOwned(task, taskMaterial)
  for (const material of materials)
    setPrices(listLineMoves(moves, 'material', material.id), (issue) => materialPrice(book, material, issue))

  const products = listProducts(book, kind, task)
  const unitCosts = calculateUnitCosts(book, task, products, moves)
  for (const product of products) {
    const unitCost = unitCosts.get(product.id)!
    const lineMoves = listLineMoves(moves, 'product', product.id)
    const isRepaired = materials.some(
      (line) =>
        line.product_id === product.product_id && quantityInBaseUnit(line) >= quantityInBaseUnit(product) / 2,
    )
    if (kind === outTask) {
      // What a supplier charges for his work is entered. A price that was taken over from the product includes the material.
      for (const { line, move } of lineMoves)
        if (!lockedMoves.has(move))
          line.cost = isRepaired ? 0 : line.price + (line.has_entered_price || !line.price ? unitCost : 0)
      continue
    }
    // A quick task may get no material at all. Then the planned price of its product counts.
    const plannedPrice = 'purchase_price' in product ? Number(product.purchase_price) : 0
    setPrices(lineMoves, () => unitCost || plannedPrice, isRepaired)
  }

  for (const [index, { id, lines }] of moves.entries())
    if (!isDeepStrictEqual(lines, storedMoves[index]!.lines))
      book.patch(taskMove, id, { lines }, { keepsRevision: true })
}

// Products also contain the planned material that wasn't issued, and its purchase may be entered after them.
for (const part of [taskMove, taskMaterial] as Kind[])
  defineCostUpdate(part, ({ owner_id }, book, { updatedOwners }) => {
    if (!updatedOwners.has(owner_id)) updateTaskCosts(book, owner_id)
    updatedOwners.add(owner_id)
  })

/** Updates what a task costs at the end of an action that has changed the task, its parts or its bills. */
const scheduleTaskCosts = (book: Book, id: number) =>
  runBeforeCommit(book.db, `costs of task ${id}`, () => updateTaskCosts(book, id))
for (const kind of taskKinds as Kind[]) defineDependents(kind, ({ id }, book) => scheduleTaskCosts(book, id))

// Bills and debts for a task. The item is the task, the quantity is their number, and the amount is what they cost. While
// they await approval, they count in the number only.
defineLedger(
  'taskBills',
  ({ now, before, item, book }) => {
    if (now.quantity <= before.quantity) return
    const task = book.find(outTask, item)
    if (!task) return '所选委外加工任务不存在或已被删除'
    return taskState(task) === taskStates.running ? undefined : notRunningMessages[taskState(task)]
  },
  { updateDependents: (id, book) => scheduleTaskCosts(book, id) },
)

/** Sets the price of each product of a quick task to its present cost, unless the user has entered another price. */
export function updateProductPrices({ withHiddenRecords: book }: Book, task: Task): void {
  runScheduledUpdates(book.db)
  const lines = book.getOwned(task, quickProduct)
  const unitCosts = calculateUnitCosts(book, task, lines, book.getOwned(task, taskMove))
  for (const { id, purchase_price, has_entered_price, quantity } of lines) {
    const price = (!has_entered_price && unitCosts.get(id)) || purchase_price
    if (price !== purchase_price)
      book.patch(quickProduct, id, { purchase_price: price, amount: price * quantity })
  }
}
