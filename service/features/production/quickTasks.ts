import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { type Book, type Kind, type RequestFields, parseList, refuse, round, formatAmount } from '../../core'
import { unitOf } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import { asTexts, masked, offeredPrice, unitPrices } from '../../records/goods/shown'
import { taskCost, eachOf } from '../../records/making/costs'
import {
  type TaskMove,
  flowsOf,
  mostMaterial,
  mostProduct,
  moveGoods,
  stockOf,
  taskMove,
  undoMove,
} from '../../records/making/moves'
import {
  type QuickProduct,
  type QuickTask,
  quickProduct,
  quickTask,
  taskMaterial,
} from '../../records/making/tasks'
import {
  actionsOf,
  endings,
  head,
  keepMoved,
  makerOf,
  partActions,
  saveTask,
  sumOf,
  typedIn,
} from './planning'
import { pictured, readable } from './shownLines'

// Quick tasks: raw materials go out, products come in, without procedures, approval and checks.

/** The lines as a form sends them. Of one that runs, what has moved already stays. */
function keepLines(
  book: Context['book'],
  saved: QuickTask,
  kind: typeof quickProduct | typeof taskMaterial,
  lines: object[],
): void {
  const before = book.getOwned(saved, kind as Kind)
  const after = new Map(book.setOwned(saved, kind as Kind, lines).map((line) => [line.id, line]))
  for (const line of before) keepMoved(line as never, after.get(line.id) as never)
  for (const line of after.values()) {
    const { product_name, quantity, stock_in_quantity = 0 } = line as Partial<QuickProduct>
    if (quantity! < stock_in_quantity) refuse(`[${product_name}]计划数量不能小于已入库数${stock_in_quantity}`)
  }
}

type PricedLine = Record<'purchase_price' | 'quantity' | 'product_id' | 'unit', number | string>

/** What all the material of a plan costs. */
const planned = (materials: PricedLine[]) =>
  materials.reduce((sum, { purchase_price, quantity }) => sum + Number(purchase_price) * Number(quantity), 0)

/**
 * The products of a plan. The only one costs what it is made of, until somebody prices it: the price that it `had` by the
 * plan so far is no such one, nor is what the parts of a product cost that has no price of its own.
 */
function priced(book: Book, products: PricedLine[], materials: PricedLine[], had: number): PricedLine[] {
  const [{ purchase_price, product_id, unit }] = products as [PricedLine]
  const offered = offeredPrice(book, book.unrestricted.get(product, product_id, true), `${unit ?? ''}`)
  const unsaid = [0, had, offered.ofParts ? offered.price : 0]
  if (!unsaid.includes(Number(purchase_price) || 0)) return products
  const price = eachOf(planned(materials) || 0, products)
  return price
    ? products.map((line) => ({ ...line, purchase_price: price, amount: price * Number(line.quantity) }))
    : products
}

function save(fields: RequestFields, context: Context) {
  const [materials, products] = [fields.material_data, fields.product_data].map((list) =>
    parseList(list ?? '', 'product_data'),
  ) as [PricedLine[], PricedLine[]]
  if (!materials.length) refuse('请选择物料信息')
  if (!products.length) refuse('请选择生产成品')
  const { book } = context
  const old = Number(fields.task_id) ? book.get(quickTask, fields.task_id) : undefined
  const had = old ? eachOf(planned(book.getOwned(old, taskMaterial)), book.getOwned(old, quickProduct)) : 0
  const saved = saveTask(quickTask, fields, context) as QuickTask
  keepLines(book, saved, taskMaterial, materials)
  keepLines(book, saved, quickProduct, priced(book, products, materials, had))
  return { id: saved.id }
}

const cost = ({ price, quantity }: { price: number; quantity: number }) => price * quantity

/** One movement as its list shows it. */
const shownMove = ({ id, add_time, warehouse_name, remark, lines }: TaskMove) => ({
  id,
  add_time,
  warehouse_name,
  remark,
  quantity: sumOf(lines, (line) => line.quantity),
  amount: formatAmount(lines.reduce((sum, line) => sum + cost(line), 0)),
})

function info(found: QuickTask, context: Context) {
  const { book } = context
  const [materials, products] = [book.getOwned(found, taskMaterial), book.getOwned(found, quickProduct)]
  const moves = (moved: 'material' | 'product') =>
    book
      .all(taskMove, { where: { task_id: found.id, flow: flowsOf(moved, 1, quickTask.name) } })
      .map(shownMove)
  return readable(context, {
    TaskInfo: {
      ...head(found),
      user_name: makerOf(context)(found),
      quantity: sumOf(products, (line) => line.quantity),
      stock_in_quantity: sumOf(products, (line) => line.stock_in_quantity),
      material_quantity: sumOf(materials, (line) => line.quantity),
      stock_out_quantity: sumOf(materials, (line) => line.issued),
      production_costs: formatAmount(taskCost(book, found).total),
      material_amount: formatAmount(planned(materials)),
      product_list: products.map(pictured(context)),
      material_list: materials.map(({ issued: stock_out_quantity, ...line }) => ({
        ...pictured(context)(line),
        stock_out_quantity,
      })),
      inbound_list: moves('product'),
      outbound_list: moves('material'),
      action_list: actionsOf(context, quickTask, found),
    },
  })
}

/** What one of a line's unit sells for. */
function salePrice(context: Context, { product_id, unit }: QuickProduct) {
  const found = masked(context.book.unrestricted.get(product, product_id, true), context)
  const of = unitOf(found, unit)
  return asTexts(unitPrices(found, of?.place ?? 0, of?.ratio ?? 1)).sale_price
}

const detail = (record: TaskMove, context: Context) => {
  const { id, warehouse_name, add_time, remark, lines } = record
  return {
    id,
    warehouse_name,
    add_time,
    remark,
    lines: lines.map(({ price: purchase_price, ...line }) => ({ ...line, purchase_price })),
    action_list: partActions(context, taskMove, record),
  }
}

/** Both ways move the lines of a task by the quantities of a form. */
function move(moved: 'material' | 'product', fields: RequestFields, { book }: Context) {
  const found = { kind: quickTask, task: book.get(quickTask, fields.task_id) }
  const { warehouse_id, remark } = fields
  const isMaterial = moved === 'material'
  const [list, field] = isMaterial
    ? [fields.material_data, 'outbound_quantity']
    : [fields.product_data, 'inbound_quantity']
  const [most, mostMade] = [mostMaterial(book, 1, Number(warehouse_id) || 0), mostProduct(1)]
  const lines = isMaterial
    ? book.getOwned(found.task, taskMaterial).map((line) => ({ line, most: most(line) }))
    : book.getOwned(found.task, quickProduct).map((line) => ({ line, most: mostMade(line) }))
  const typed = typedIn(
    book,
    lines.map(({ line }) => line),
    list,
    `${moved}_data`,
  )
  moveGoods(
    book,
    found,
    { moved, way: 1, warehouse_id, remark },
    lines.map((each) => ({
      ...each,
      quantity: typed(each.line.id, field),
      price: each.line.purchase_price,
    })),
  )
}

export const ProductionService = {
  get_rapid_task_list: actionWithRight('production_task.show', ({ keyword, ...page }, context) => {
    const { book } = context
    const { rows, count } = book.list(quickTask, { keyword, page })
    return readable(context, {
      TaskList: rows.map((each) => ({
        ...head(each),
        quantity: sumOf(book.getOwned(each, quickProduct), (line) => line.quantity),
        production_costs: formatAmount(taskCost(book, each).total),
      })),
      RecordCount: count,
    })
  }),
  get_rapid_task_info: viewAction(quickTask, 'task_id', info),

  rapid_task_save: actionWithRight(addOrEditRight('production_task', 'task_id'), save),
  ...endings(quickTask, {
    complete: 'rapid_task_complete',
    cancel: 'rapid_task_cancel',
    remove: 'rapid_task_delete',
  }),

  /** What may go out of a warehouse now. */
  get_rapid_task_material_list: actionWithRight(
    'production_task.show',
    ({ task_id, warehouse_id }, context) => {
      const { book } = context
      const place = Number(warehouse_id) || 0
      const lines = book.getOwned(book.get(quickTask, task_id), taskMaterial)
      const most = mostMaterial(book, 1, place)
      return readable(context, {
        MaterialList: lines.map((line) => ({
          ...pictured(context)(line),
          stock_count: stockOf(book, line, place),
          remain_quantity: Math.max(0, round(line.quantity - line.issued, 6)),
          max_outbound: most(line),
        })),
        RecordCount: lines.length,
      })
    },
  ),
  rapid_task_outbound: actionWithRight('production_task.edit', (fields, context) =>
    move('material', fields, context),
  ),
  get_rapid_task_outbound_detail: viewAction(taskMove, 'outbound_id', (record, context) => {
    const { lines: OutboundList, ...rest } = detail(record, context)
    return readable(context, { ...rest, OutboundList })
  }),
  rapid_task_outbound_delete: actionWithRight('production_task.delete', ({ outbound_id }, { book }) =>
    undoMove(book, outbound_id),
  ),

  get_rapid_task_product_list: actionWithRight('production_task.show', ({ task_id }, context) => {
    const lines = context.book.getOwned(context.book.get(quickTask, task_id), quickProduct)
    return readable(context, {
      ProductList: lines.map((line) => ({
        ...pictured(context)(line),
        sale_price: salePrice(context, line),
        remain_quantity: mostProduct(1)(line),
      })),
      RecordCount: lines.length,
    })
  }),
  rapid_task_inbound: actionWithRight('production_task.edit', (fields, context) =>
    move('product', fields, context),
  ),
  get_rapid_task_inbound_detail: viewAction(taskMove, 'inbound_id', (record, context) => {
    const { lines: InboundList, ...rest } = detail(record, context)
    return readable(context, { ...rest, InboundList })
  }),
  rapid_task_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    undoMove(book, inbound_id),
  ),
} satisfies Actions
