import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  canOpen,
  addOrEditRight,
  viewAction,
} from '../../actions'
import {
  type Kind,
  type RequestFields,
  parseList,
  price,
  refuse,
  round,
  parsePage,
  formatAmount,
} from '../../core'
import { expenditure } from '../../records/money/bills'
import { payable } from '../../records/money/debts'
import { taskCodes } from '../../records/money/taskBills'
import { taskCost, eachOf, paidOf } from '../../records/making/costs'
import { flowsOf, mostProduct, moveGoods, taskMove, undoMove } from '../../records/making/moves'
import {
  type OutProduct,
  type OutTask,
  isOffered,
  outProduct,
  outTask,
  refuseUnlessRunning,
  stateOf,
  taskStates,
  taskMaterial,
} from '../../records/making/tasks'
import { acceptance } from '../../records/making/work'
import {
  actionsOf,
  endings,
  head,
  issuedStep,
  partActions,
  removeCheck,
  saveTask,
  stage,
  sumOf,
  trailOf,
  typedIn,
} from './planning'
import { pictured, readable } from './shownLines'

// Tasks that a supplier works on: material goes out, products come back, are checked and paid.

function save(fields: RequestFields, context: Context) {
  const { book } = context
  const products = parseList(fields.product_data ?? '', 'product_data')
  if (!products.length) refuse('请选择委外加工产品')
  const amount = products.reduce((sum, each) => sum + Number(each.quantity) * Number(each.unit_price), 0)
  const saved = saveTask(outTask, { ...fields, amount: formatAmount(amount || 0) }, context)
  book.setOwned(saved, outProduct, products)
  return { id: saved.id }
}

const productsOf = (book: Context['book'], each: Pick<OutTask, 'id'>) => book.getOwned(each, outProduct)

/** How much is planned, good and in stock, over all products. What one has too much of makes up for no other. */
function figures({ book }: Context, each: OutTask) {
  const products = productsOf(book, each)
  const reached = (of: 'qualified_quantity' | 'stock_in_quantity') =>
    sumOf(products, (one) => Math.min(one[of], one.quantity))
  return {
    quantity: sumOf(products, (one) => one.quantity),
    qualified_quantity: sumOf(products, (one) => one.qualified_quantity),
    stock_in_quantity: sumOf(products, (one) => one.stock_in_quantity),
    product_count: products.length,
    accepted: reached('qualified_quantity'),
    stored: reached('stock_in_quantity'),
  }
}

function running(context: Context, found: OutTask) {
  const { book } = context
  const { id: task_id, amount } = found
  const { accepted, stored, ...sums } = figures(context, found)
  const { material, working, total } = taskCost(book, found)
  const materials = book.getOwned(found, taskMaterial)
  const paid = paidOf(book, found)
  const state = stateOf(found)
  return {
    ...head(found),
    ...sums,
    material_amount: formatAmount(material),
    working_amount: formatAmount(working),
    total_amount: formatAmount(total),
    amount_balance: formatAmount(working - paid),
    material_count: materials.length,
    acceptance_count: book.totals(acceptance, { where: { task_id } }).count,
    inbound_count: book.totals(taskMove, { where: { task_id, flow: flowsOf('product', 1) } }).count,
    step_list: {
      material_step: issuedStep(materials),
      acceptance_step: stage(accepted, sums.quantity),
      inbound_step: stage(stored, sums.quantity),
      // All that was billed has to be paid, and at least what was agreed.
      pay_step: stage(paid, Math.max(round(working), amount)),
      complete_step: state === taskStates.completed ? 1 : state === taskStates.void ? 5 : 0,
    },
    action_list: actionsOf(context, outTask, found),
  }
}

/** The bills and debts of a task that the user may open, the latest first. What they come to counts all. */
function fees({ task_id, ...page }: RequestFields, context: Context) {
  const { book } = context
  const found = book.get(outTask, task_id)
  const seen = ([expenditure, payable] as Kind[])
    .flatMap((kind) => {
      const where = { relation_id: found.id, relation_type: taskCodes[kind.name] }
      const all = book.all(kind, { where }) as any[]
      return all.filter((each) => canOpen(context, kind, each)).map((each) => ({ ...each, kind: kind.name }))
    })
    .toSorted((a, b) => b.date.localeCompare(a.date) || b.id - a.id)
  const { size, offset } = parsePage(page)
  const { material, working } = taskCost(book, found)
  return readable(context, {
    FeeList: seen.slice(offset, offset + size).map((each) => {
      const isBill = each.kind === expenditure.name
      return {
        fee_id: each.id as number,
        fee_type: isBill ? 1 : 2,
        fee_type_name: isBill ? '支出' : '应付款',
        fee: formatAmount(isBill ? each.money : each.amount),
        fee_date: each.date as string,
        payee_name: each.payee_name as string,
        remark: (isBill ? each.detail : each.remark) as string,
      }
    }),
    RecordCount: seen.length,
    material_amount: formatAmount(material),
    working_amount: formatAmount(working),
  })
}

/** Checks what came back, line by line. */
function check({ task_id, product_data }: RequestFields, { book, today }: Context) {
  const whole = book.get(outTask, task_id)
  refuseUnlessRunning(whole)
  const products = productsOf(book, whole)
  const typed = typedIn(book, products, product_data, 'product_data')
  const lines = products.flatMap(({ id: line_id, product_name }) => {
    const [qualified_quantity, unqualified_quantity] = ['qualified_quantity', 'unqualified_quantity'].map(
      (name) => typed(line_id, name),
    ) as [number, number]
    if (qualified_quantity < 0 || unqualified_quantity < 0) refuse(`[${product_name}]验收数量不能小于0`)
    return qualified_quantity || unqualified_quantity
      ? [{ line_id, product_name, qualified_quantity, unqualified_quantity }]
      : []
  })
  if (!lines.length) refuse('验收总数不能等于0')
  for (const line of lines) book.save(acceptance, { ...line, task_id: whole.id, acceptance_date: today })
}

const wayOf = (op_type: string | undefined) => (op_type === '2' ? 2 : 1)

function store({ task_id, op_type, product_data, warehouse_id, remark }: RequestFields, { book }: Context) {
  const whole = book.get(outTask, task_id)
  const way = wayOf(op_type)
  const products = productsOf(book, whole)
  const typed = typedIn(book, products, product_data, 'product_data')
  // The supplier's price is for his work; the material that he got comes on top. A price that the plan has taken over from
  // the product holds that already.
  const material = eachOf(taskCost(book, whole).material, products)
  const costs = (line: OutProduct, unit_price: number) => {
    const isPlanned = unit_price === line.unit_price
    const holdsIt = isPlanned ? line.holds_material : isOffered(book, line, unit_price)
    return holdsIt ? unit_price : unit_price + material
  }
  moveGoods(
    book,
    { kind: outTask, task: whole },
    { moved: 'product', way, warehouse_id, remark },
    products.map((line) => {
      const unit_price = typed(line.id, 'unit_price', price)
      return {
        line,
        quantity: typed(line.id, 'inbound_quantity'),
        most: mostProduct(way)(line),
        price: unit_price,
        cost: costs(line, unit_price),
      }
    }),
  )
}

export const ProductionService = {
  get_outsourcing_list: actionWithRight('production_task.show', ({ keyword, ...page }, context) => {
    const { rows, count } = context.book.list(outTask, { keyword, page })
    const TaskList = rows.map((each) => ({ ...head(each), quantity: figures(context, each).quantity }))
    return readable(context, { TaskList, RecordCount: count })
  }),

  /** A task as it is planned, with its approval. */
  get_outsourcing_info2: viewAction(outTask, 'task_id', (found, context) =>
    readable(context, {
      TaskInfo: {
        ...head(found),
        product_list: productsOf(context.book, found).map(pictured(context)),
        ...trailOf(context, outTask, found),
        action_list: actionsOf(context, outTask, found),
      },
    }),
  ),
  get_outsourcing_info: viewAction(outTask, 'task_id', (found, context) =>
    readable(context, { TaskInfo: running(context, found) }),
  ),

  outsourcing_save: actionWithRight(addOrEditRight('production_task', 'task_id'), save),
  ...approvalActions(outTask, 'task_id', { audit: 'outsourcing_audit' }),
  ...endings(outTask, {
    complete: 'outsourcing_complete',
    cancel: 'outsourcing_cancel',
    remove: 'outsourcing_delete',
  }),

  get_outsourcing_fee_list: actionWithRight('production_task.show', fees),

  /** With a way (`op_type`) it tells of each product how much may come in, or go back out. */
  get_outsourcing_product_list: actionWithRight('production_task.show', ({ task_id, op_type }, context) => {
    const lines = productsOf(context.book, context.book.get(outTask, task_id))
    const most = op_type && mostProduct(wayOf(op_type))
    return readable(context, {
      ProductList: lines.map((line) => ({
        ...pictured(context)(line),
        ...(most && { max_inbound: most(line) }),
      })),
      RecordCount: lines.length,
    })
  }),

  outsourcing_acceptance_save: actionWithRight('production_task.edit', check),
  get_outsourcing_acceptance_list: actionWithRight(
    'production_task.show',
    ({ task_id, ...page }, { book }) => {
      const { rows, count } = book.list(acceptance, { where: { task_id }, page })
      return { AcceptanceList: rows, RecordCount: count }
    },
  ),
  outsourcing_acceptance_delete: actionWithRight('production_task.delete', ({ acceptance_id }, context) =>
    removeCheck(acceptance_id, context),
  ),

  outsourcing_inbound: actionWithRight('production_task.edit', store),
  get_outsourcing_inbound_list: actionWithRight(
    'production_task.show',
    ({ task_id, op_type, ...page }, { book }) => {
      const where = { task_id, flow: flowsOf('product', wayOf(op_type)) }
      const { rows, count } = book.list(taskMove, { where, page })
      return {
        InboundList: rows.map(({ id, add_time, warehouse_name, remark }) => ({
          id,
          add_time,
          warehouse_name,
          remark,
        })),
        RecordCount: count,
      }
    },
  ),
  get_outsourcing_inbound_detail: viewAction(taskMove, 'inbound_id', (record, context) => {
    const { id, add_time, warehouse_name, remark, lines } = record
    return readable(context, {
      InboundInfo: { id, add_time, warehouse_name, remark },
      DetailList: lines.map(({ price: unit_price, ...line }) => ({ ...line, unit_price })),
      action_list: partActions(context, taskMove, record),
    })
  }),
  outsourcing_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    undoMove(book, inbound_id),
  ),
} satisfies Actions
