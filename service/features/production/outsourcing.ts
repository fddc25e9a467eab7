import { auditStatuses } from '../../../src/shared/approvals'
import { moveDirections } from '../../../src/shared/production'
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
  type Book,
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
import { taskRelationTypes } from '../../records/money/taskBills'
import { calculateTaskCost } from '../../records/costs/taskCosts'
import {
  flowCodesFor,
  maxProductQuantity,
  moveTaskGoods,
  taskMove,
  deleteTaskMove,
  parseDirection,
} from '../../records/production/taskMoves'
import {
  type OutTask,
  outProduct,
  outTask,
  requireRunningTask,
  taskMaterial,
} from '../../records/production/tasks'
import { acceptance } from '../../records/production/workReports'
import {
  allowedTaskActions,
  taskEndActions,
  toTaskReply,
  materialStepProgress,
  allowedTaskRecordActions,
  deleteInspection,
  saveTask,
  toStageProgress,
  completionProgress,
  sumBy,
  taskApprovalTrail,
  parseLineValues,
} from './taskBasics'
import { withProductPicture, maskPrices } from './lineReplies'

// Outsourced tasks: a supplier gets material and returns products, which are inspected and paid.

function saveOutTask(fields: RequestFields, context: Context) {
  const { book } = context
  const products = parseList(fields.product_data ?? '', 'product_data')
  if (!products.length) refuse('请选择委外加工产品')
  const amount = products.reduce((sum, line) => sum + Number(line.quantity) * Number(line.unit_price), 0)
  const task = saveTask(outTask, { ...fields, amount: formatAmount(amount || 0) }, context)
  book.replaceOwned(task, outProduct, products)
  return { id: task.id }
}

const getProducts = (book: Context['book'], task: Pick<OutTask, 'id'>) => book.getOwned(task, outProduct)

/**
 * Sums up the quantities of all products. For `accepted` and `stored`, a product counts up to its planned quantity only, so
 * that a surplus doesn't make up for another product.
 */
function sumProducts({ book }: Context, task: OutTask) {
  const products = getProducts(book, task)
  const sumUpToPlan = (field: 'qualified_quantity' | 'stock_in_quantity') =>
    sumBy(products, (line) => Math.min(line[field], line.quantity))
  return {
    quantity: sumBy(products, (line) => line.quantity),
    qualified_quantity: sumBy(products, (line) => line.qualified_quantity),
    stock_in_quantity: sumBy(products, (line) => line.stock_in_quantity),
    product_count: products.length,
    accepted: sumUpToPlan('qualified_quantity'),
    stored: sumUpToPlan('stock_in_quantity'),
  }
}

/** Returns how much was paid for a task, in yuan: its expense bills and the settled part of its payables. */
function paidTaskCost(book: Book, { id: relation_id }: OutTask): number {
  const approvedBills = ({ name }: Kind) => ({
    where: { relation_type: taskRelationTypes[name], relation_id, audit_status: auditStatuses.approved },
  })
  const { money } = book.totals(expenditure, approvedBills(expenditure), 'money')
  const { amount, amount_balance } = book.totals(payable, approvedBills(payable), 'amount', 'amount_balance')
  return round(money + amount - amount_balance)
}

function toRunningTaskReply(context: Context, task: OutTask) {
  const { book } = context
  const { id: task_id, amount: agreedAmount } = task
  const { accepted, stored, ...sums } = sumProducts(context, task)
  const { material, working, total } = calculateTaskCost(book, task)
  const materials = book.getOwned(task, taskMaterial)
  const paid = paidTaskCost(book.withHiddenRecords, task)
  return {
    ...toTaskReply(task),
    ...sums,
    material_amount: formatAmount(material),
    working_amount: formatAmount(working),
    total_amount: formatAmount(total),
    amount_balance: formatAmount(working - paid),
    material_count: materials.length,
    acceptance_count: book.totals(acceptance, { where: { task_id } }).count,
    inbound_count: book.totals(taskMove, {
      where: { task_id, flow: flowCodesFor('product', moveDirections.forward) },
    }).count,
    step_list: {
      material_step: materialStepProgress(materials),
      acceptance_step: toStageProgress(accepted, sums.quantity),
      inbound_step: toStageProgress(stored, sums.quantity),
      // The whole billed amount has to be paid, and at least the agreed amount.
      pay_step: toStageProgress(paid, Math.max(round(working), agreedAmount)),
      complete_step: completionProgress(task),
    },
    action_list: allowedTaskActions(context, outTask, task),
  }
}

/** Whether a fee of a task is an expense bill or a payable (`fee_type`). */
const feeTypes = { bill: 1, debt: 2 }

/** Lists the bills and debts of a task that the user can open, the latest first. The totals contain all of them. */
function listFees({ task_id, ...page }: RequestFields, context: Context) {
  const { book } = context
  const task = book.get(outTask, task_id)
  const visibleFees = ([expenditure, payable] as Kind[])
    .flatMap((kind) => {
      const ofTask = { relation_id: task.id, relation_type: taskRelationTypes[kind.name] }
      const records = book.all(kind, { where: ofTask }) as any[]
      return records
        .filter((record) => canOpen(context, kind, record))
        .map((record) => ({ ...record, isBill: kind.name === expenditure.name }))
    })
    .toSorted((a, b) => b.date.localeCompare(a.date) || b.id - a.id)
  const { size, offset } = parsePage(page)
  const { material, working } = calculateTaskCost(book, task)
  return maskPrices(context, {
    FeeList: visibleFees.slice(offset, offset + size).map(({ isBill, ...fee }) => ({
      fee_id: fee.id as number,
      fee_type: isBill ? feeTypes.bill : feeTypes.debt,
      fee_type_name: isBill ? '支出' : '应付款',
      fee: formatAmount(isBill ? fee.money : fee.amount),
      fee_date: fee.date as string,
      payee_name: fee.payee_name as string,
      remark: (isBill ? fee.detail : fee.remark) as string,
    })),
    RecordCount: visibleFees.length,
    material_amount: formatAmount(material),
    working_amount: formatAmount(working),
  })
}

/** Saves an inspection for each product that the supplier has returned. */
function saveInspections({ task_id, product_data }: RequestFields, { book, today }: Context) {
  const task = book.get(outTask, task_id)
  requireRunningTask(task)
  const products = getProducts(book, task)
  const valueOf = parseLineValues(book, products, product_data, 'product_data')
  const lines = products.flatMap(({ id: line_id, product_name }) => {
    const qualified_quantity = valueOf(line_id, 'qualified_quantity')
    const unqualified_quantity = valueOf(line_id, 'unqualified_quantity')
    if (qualified_quantity < 0 || unqualified_quantity < 0) refuse(`[${product_name}]验收数量不能小于0`)
    return qualified_quantity || unqualified_quantity
      ? [{ line_id, product_name, qualified_quantity, unqualified_quantity }]
      : []
  })
  if (!lines.length) refuse('验收总数不能等于0')
  for (const line of lines) book.save(acceptance, { ...line, task_id: task.id, acceptance_date: today })
}

/** Moves the products of a task into stock, or back to the supplier. */
function moveProducts(
  { task_id, op_type, product_data, warehouse_id, remark }: RequestFields,
  { book }: Context,
) {
  const task = book.get(outTask, task_id)
  const direction = parseDirection(op_type)
  const products = getProducts(book, task)
  const valueOf = parseLineValues(book, products, product_data, 'product_data')
  moveTaskGoods(
    book,
    { kind: outTask, task },
    { role: 'product', direction, warehouse_id, remark },
    products.map((line) => {
      const enteredPrice = valueOf(line.id, 'unit_price', price)
      return {
        line,
        quantity: valueOf(line.id, 'inbound_quantity'),
        maxQuantity: maxProductQuantity(line, direction),
        price: enteredPrice,
        has_entered_price: enteredPrice === line.unit_price && !line.has_entered_price ? 0 : 1,
      }
    }),
  )
}

export const ProductionService = {
  get_outsourcing_list: actionWithRight('production_task.show', ({ keyword, ...page }, context) => {
    const { rows, count } = context.book.list(outTask, { keyword, page })
    const TaskList = rows.map((task) => ({
      ...toTaskReply(task),
      quantity: sumProducts(context, task).quantity,
    }))
    return maskPrices(context, { TaskList, RecordCount: count })
  }),

  /** A task with its plan and its approval. */
  get_outsourcing_info2: viewAction(outTask, 'task_id', (task, context) =>
    maskPrices(context, {
      TaskInfo: {
        ...toTaskReply(task),
        product_list: getProducts(context.book, task).map(withProductPicture(context)),
        ...taskApprovalTrail(context, outTask, task),
        action_list: allowedTaskActions(context, outTask, task),
      },
    }),
  ),
  get_outsourcing_info: viewAction(outTask, 'task_id', (task, context) =>
    maskPrices(context, { TaskInfo: toRunningTaskReply(context, task) }),
  ),

  outsourcing_save: actionWithRight(addOrEditRight('production_task', 'task_id'), saveOutTask),
  ...approvalActions(outTask, 'task_id', { audit: 'outsourcing_audit' }),
  ...taskEndActions(outTask, {
    complete: 'outsourcing_complete',
    cancel: 'outsourcing_cancel',
    remove: 'outsourcing_delete',
  }),

  get_outsourcing_fee_list: actionWithRight('production_task.show', listFees),

  /** With `op_type`, each product contains the maximum quantity that can be moved. */
  get_outsourcing_product_list: actionWithRight('production_task.show', ({ task_id, op_type }, context) => {
    const lines = getProducts(context.book, context.book.get(outTask, task_id))
    const direction = op_type ? parseDirection(op_type) : undefined
    return maskPrices(context, {
      ProductList: lines.map((line) => ({
        ...withProductPicture(context)(line),
        ...(direction && { max_inbound: maxProductQuantity(line, direction) }),
      })),
      RecordCount: lines.length,
    })
  }),

  outsourcing_acceptance_save: actionWithRight('production_task.edit', saveInspections),
  get_outsourcing_acceptance_list: actionWithRight(
    'production_task.show',
    ({ task_id, ...page }, { book }) => {
      const { rows, count } = book.list(acceptance, { where: { task_id }, page })
      return { AcceptanceList: rows, RecordCount: count }
    },
  ),
  outsourcing_acceptance_delete: actionWithRight('production_task.delete', ({ acceptance_id }, context) =>
    deleteInspection(acceptance_id, context),
  ),

  outsourcing_inbound: actionWithRight('production_task.edit', moveProducts),
  get_outsourcing_inbound_list: actionWithRight(
    'production_task.show',
    ({ task_id, op_type, ...page }, { book }) => {
      const where = { task_id, flow: flowCodesFor('product', parseDirection(op_type)) }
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
    return maskPrices(context, {
      InboundInfo: { id, add_time, warehouse_name, remark },
      DetailList: lines.map(({ price: unit_price, ...line }) => ({ ...line, unit_price })),
      action_list: allowedTaskRecordActions(context, taskMove, record),
    })
  }),
  outsourcing_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),
} satisfies Actions
