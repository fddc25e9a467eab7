import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { type Book, type Kind, type RequestFields, parseList, refuse, round, formatAmount } from '../../core'
import { findProductUnit } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import {
  numbersToTexts,
  hidePrices,
  defaultPurchasePrice,
  unitPrices,
} from '../../records/goods/productReply'
import { calculateTaskCost, costPerProduct } from '../../records/production/taskCosts'
import {
  type TaskMove,
  flowCodesFor,
  maxMaterialQuantity,
  maxProductQuantity,
  moveTaskGoods,
  stockInLineUnit,
  taskMove,
  deleteTaskMove,
} from '../../records/production/taskMoves'
import {
  type QuickProduct,
  type QuickTask,
  quickProduct,
  quickTask,
  taskMaterial,
} from '../../records/production/tasks'
import {
  allowedTaskActions,
  taskEndActions,
  toTaskReply,
  requireMovedGoodsUnchanged,
  creatorNameLookup,
  allowedTaskRecordActions,
  saveTask,
  sumBy,
  parseLineValues,
} from './taskBasics'
import { withProductPicture, maskPrices } from './lineReplies'

// Quick tasks: materials go out and products come in, without procedures, approval and inspection.

/** Replaces the lines of a task. Refuses changes that contradict goods already moved. */
function saveLines(
  book: Context['book'],
  task: QuickTask,
  kind: typeof quickProduct | typeof taskMaterial,
  lines: object[],
): void {
  const oldLines = book.getOwned(task, kind as Kind)
  const newLines = new Map(book.setOwned(task, kind as Kind, lines).map((line) => [line.id, line]))
  for (const line of oldLines) requireMovedGoodsUnchanged(line as never, newLines.get(line.id) as never)
  for (const line of newLines.values()) {
    const { product_name, quantity, stock_in_quantity = 0 } = line as Partial<QuickProduct>
    if (quantity! < stock_in_quantity) refuse(`[${product_name}]计划数量不能小于已入库数${stock_in_quantity}`)
  }
}

type PricedLine = Record<'purchase_price' | 'quantity' | 'product_id' | 'unit', number | string>

/** Cost of all planned materials, in yuan. */
const plannedCost = (materials: PricedLine[]) =>
  materials.reduce((sum, { purchase_price, quantity }) => sum + Number(purchase_price) * Number(quantity), 0)

/**
 * Sets the price of the only product to what its materials cost, unless the user has entered a price. A price counts as
 * entered if it differs from the one calculated so far (`previousPrice`) and from the cost of the product's own parts.
 */
function calculatePrice(
  book: Book,
  products: PricedLine[],
  materials: PricedLine[],
  previousPrice: number,
): PricedLine[] {
  const [{ purchase_price, product_id, unit }] = products as [PricedLine]
  const offered = defaultPurchasePrice(
    book,
    book.unrestricted.get(product, product_id, true),
    `${unit ?? ''}`,
  )
  const calculatedPrices = [0, previousPrice, offered.isFromParts ? offered.price : 0]
  if (!calculatedPrices.includes(Number(purchase_price) || 0)) return products
  const price = costPerProduct(plannedCost(materials) || 0, products)
  return price
    ? products.map((line) => ({ ...line, purchase_price: price, amount: price * Number(line.quantity) }))
    : products
}

function saveQuickTask(fields: RequestFields, context: Context) {
  const [materials, products] = [fields.material_data, fields.product_data].map((list) =>
    parseList(list ?? '', 'product_data'),
  ) as [PricedLine[], PricedLine[]]
  if (!materials.length) refuse('请选择物料信息')
  if (!products.length) refuse('请选择生产成品')
  const { book } = context
  const oldTask = Number(fields.task_id) ? book.get(quickTask, fields.task_id) : undefined
  const previousPrice = oldTask
    ? costPerProduct(plannedCost(book.getOwned(oldTask, taskMaterial)), book.getOwned(oldTask, quickProduct))
    : 0
  const task = saveTask(quickTask, fields, context) as QuickTask
  saveLines(book, task, taskMaterial, materials)
  saveLines(book, task, quickProduct, calculatePrice(book, products, materials, previousPrice))
  return { id: task.id }
}

const lineCost = ({ price, quantity }: { price: number; quantity: number }) => price * quantity

/** A stock movement as a row of a list. */
const toMoveRow = ({ id, add_time, warehouse_name, remark, lines }: TaskMove) => ({
  id,
  add_time,
  warehouse_name,
  remark,
  quantity: sumBy(lines, (line) => line.quantity),
  amount: formatAmount(lines.reduce((sum, line) => sum + lineCost(line), 0)),
})

function toQuickTaskReply(task: QuickTask, context: Context) {
  const { book } = context
  const [materials, products] = [book.getOwned(task, taskMaterial), book.getOwned(task, quickProduct)]
  const listMoves = (role: 'material' | 'product') =>
    book
      .all(taskMove, { where: { task_id: task.id, flow: flowCodesFor(role, 1, quickTask.name) } })
      .map(toMoveRow)
  return maskPrices(context, {
    TaskInfo: {
      ...toTaskReply(task),
      user_name: creatorNameLookup(context)(task),
      quantity: sumBy(products, (line) => line.quantity),
      stock_in_quantity: sumBy(products, (line) => line.stock_in_quantity),
      material_quantity: sumBy(materials, (line) => line.quantity),
      stock_out_quantity: sumBy(materials, (line) => line.issued),
      production_costs: formatAmount(calculateTaskCost(book, task).total),
      material_amount: formatAmount(plannedCost(materials)),
      product_list: products.map(withProductPicture(context)),
      material_list: materials.map(({ issued: stock_out_quantity, ...line }) => ({
        ...withProductPicture(context)(line),
        stock_out_quantity,
      })),
      inbound_list: listMoves('product'),
      outbound_list: listMoves('material'),
      action_list: allowedTaskActions(context, quickTask, task),
    },
  })
}

/** Returns the sales price of a line's unit. Empty if the user can't see it. */
function salePrice(context: Context, { product_id, unit }: QuickProduct) {
  const record = hidePrices(context.book.unrestricted.get(product, product_id, true), context)
  const productUnit = findProductUnit(record, unit)
  return numbersToTexts(unitPrices(record, productUnit?.unitIndex ?? 0, productUnit?.ratio ?? 1)).sale_price
}

const toMoveReply = (record: TaskMove, context: Context) => {
  const { id, warehouse_name, add_time, remark, lines } = record
  return {
    id,
    warehouse_name,
    add_time,
    remark,
    lines: lines.map(({ price: purchase_price, ...line }) => ({ ...line, purchase_price })),
    action_list: allowedTaskRecordActions(context, taskMove, record),
  }
}

/** Moves the lines of a task by the quantities in a form. */
function moveLines(role: 'material' | 'product', fields: RequestFields, { book }: Context) {
  const runningTask = { kind: quickTask, task: book.get(quickTask, fields.task_id) }
  const { warehouse_id, remark } = fields
  const isMaterial = role === 'material'
  const [list, field] = isMaterial
    ? [fields.material_data, 'outbound_quantity']
    : [fields.product_data, 'inbound_quantity']
  const [maxMaterial, maxProduct] = [
    maxMaterialQuantity(book, 1, Number(warehouse_id) || 0),
    maxProductQuantity(1),
  ]
  const lines = isMaterial
    ? book.getOwned(runningTask.task, taskMaterial).map((line) => ({ line, maxQuantity: maxMaterial(line) }))
    : book.getOwned(runningTask.task, quickProduct).map((line) => ({ line, maxQuantity: maxProduct(line) }))
  const valueOf = parseLineValues(
    book,
    lines.map(({ line }) => line),
    list,
    `${role}_data`,
  )
  moveTaskGoods(
    book,
    runningTask,
    { role, direction: 1, warehouse_id, remark },
    lines.map(({ line, maxQuantity }) => ({
      line,
      maxQuantity,
      quantity: valueOf(line.id, field),
      price: line.purchase_price,
    })),
  )
}

export const ProductionService = {
  get_rapid_task_list: actionWithRight('production_task.show', ({ keyword, ...page }, context) => {
    const { book } = context
    const { rows, count } = book.list(quickTask, { keyword, page })
    return maskPrices(context, {
      TaskList: rows.map((task) => ({
        ...toTaskReply(task),
        quantity: sumBy(book.getOwned(task, quickProduct), (line) => line.quantity),
        production_costs: formatAmount(calculateTaskCost(book, task).total),
      })),
      RecordCount: count,
    })
  }),
  get_rapid_task_info: viewAction(quickTask, 'task_id', toQuickTaskReply),

  rapid_task_save: actionWithRight(addOrEditRight('production_task', 'task_id'), saveQuickTask),
  ...taskEndActions(quickTask, {
    complete: 'rapid_task_complete',
    cancel: 'rapid_task_cancel',
    remove: 'rapid_task_delete',
  }),

  /** With the maximum quantities that the warehouse can issue now. */
  get_rapid_task_material_list: actionWithRight(
    'production_task.show',
    ({ task_id, warehouse_id }, context) => {
      const { book } = context
      const warehouseId = Number(warehouse_id) || 0
      const lines = book.getOwned(book.get(quickTask, task_id), taskMaterial)
      const maxQuantity = maxMaterialQuantity(book, 1, warehouseId)
      return maskPrices(context, {
        MaterialList: lines.map((line) => ({
          ...withProductPicture(context)(line),
          stock_count: stockInLineUnit(book, line, warehouseId),
          remain_quantity: Math.max(0, round(line.quantity - line.issued, 6)),
          max_outbound: maxQuantity(line),
        })),
        RecordCount: lines.length,
      })
    },
  ),
  rapid_task_outbound: actionWithRight('production_task.edit', (fields, context) =>
    moveLines('material', fields, context),
  ),
  get_rapid_task_outbound_detail: viewAction(taskMove, 'outbound_id', (record, context) => {
    const { lines: OutboundList, ...rest } = toMoveReply(record, context)
    return maskPrices(context, { ...rest, OutboundList })
  }),
  rapid_task_outbound_delete: actionWithRight('production_task.delete', ({ outbound_id }, { book }) =>
    deleteTaskMove(book, outbound_id),
  ),

  get_rapid_task_product_list: actionWithRight('production_task.show', ({ task_id }, context) => {
    const lines = context.book.getOwned(context.book.get(quickTask, task_id), quickProduct)
    return maskPrices(context, {
      ProductList: lines.map((line) => ({
        ...withProductPicture(context)(line),
        sale_price: salePrice(context, line),
        remain_quantity: maxProductQuantity(1)(line),
      })),
      RecordCount: lines.length,
    })
  }),
  rapid_task_inbound: actionWithRight('production_task.edit', (fields, context) =>
    moveLines('product', fields, context),
  ),
  get_rapid_task_inbound_detail: viewAction(taskMove, 'inbound_id', (record, context) => {
    const { lines: InboundList, ...rest } = toMoveReply(record, context)
    return maskPrices(context, { ...rest, InboundList })
  }),
  rapid_task_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),
} satisfies Actions
