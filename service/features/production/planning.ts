import { isPicture } from '../../../src/shared/attachments'
import { type Action, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  type BaseRecord,
  allowedActions,
  attachments,
  parseList,
  logOperation,
  quantity,
  refuse,
  approvalTrail,
  user as users,
} from '../../core'
import { inOrder, shownProcedure } from '../../records/making/boms'
import { stockOf } from '../../records/making/moves'
import {
  type MadeTask,
  type Task,
  type TaskKind,
  type TaskMaterial,
  findTask,
  outTask,
  quickTask,
  refuseUnlessRunning,
  stateOf,
  taskStates,
  task,
  taskProcess,
} from '../../records/making/tasks'
import { acceptance } from '../../records/making/work'
import { pictured } from './shownLines'

// What the three kinds of task have in common: how they are saved, shown, ended and deleted.

const names = { [task.name]: 'SC', [outTask.name]: 'WW', [quickTask.name]: 'KS' }

const stateNames = ['', '', '待审核', '加工中', '已完工', '已作废']

/** A task with its state; a plan that nobody has submitted yet goes by another name in each list. */
export const head = <T extends Task>(each: T, draft = '草稿') => {
  const status = stateOf(each)
  const status_cn = each.audit_status === 2 ? '已驳回' : stateNames[status] || draft
  return { ...each, status, status_cn }
}

/** Forms send the pictures of a task alone: its other files stay. */
function filesOf(old: Task | undefined, fields: RequestFields) {
  const given = attachments.fromRequest!(fields) as Task['attach_list'] | undefined
  const others = old?.attach_list.filter(
    (file) => !isPicture(file) && !given?.some(({ file_path }) => file_path === file.file_path),
  )
  return given && [...given, ...(others ?? [])]
}

/**
 * Saves the head of a task, as a draft (`status` 1) or to be made. One that runs would wait again, and all that was issued
 * lie in its warehouse: it stays as it is, but for quick ones, which nobody approves.
 */
export function saveTask<K extends TaskKind>(kind: K, fields: RequestFields, { book }: Context) {
  const id = fields.task_id
  const old = Number(id) > 0 ? (book.get(kind as Kind, id) as Task) : undefined
  const runs = !!old && stateOf(old) >= taskStates.running
  if (runs && kind !== quickTask) refuse('该任务已开始生产,不能修改')
  if (runs) refuseUnlessRunning(old)
  const given = { ...fields, attach_list: filesOf(old, fields) }
  return book.save(kind as Kind, given, id, {
    draft: fields.status === '1' && !runs,
    serverOnly: old ? {} : { task_no: book.nextNumber(names[kind.name]!) },
  }) as Task
}

/** What was booked on a task holds it: that may be put right, or the task made void. */
function isBooked({ book }: Context, { id }: Task): boolean {
  const [found] = book.unrestricted.query<{ found: number }>(
    `select exists (select 1 from records where owner_id = @id and owner_id > 0 and deleted = 0
         and kind in ('taskMove', 'materialUse', 'acceptance', 'execution'))
       or exists (select 1 from effects where book = @book and ledger = 'taskBills' and item = @id) as found`,
    { id },
  )
  return !!found!.found
}

const flag = (open: boolean) => (open ? '1' : '0')

/** The operations that are open on a task. */
export function actionsOf(context: Context, kind: TaskKind, each: Task) {
  const { book, hasRight } = context
  const can = allowedActions(book, kind as Kind, each, hasRight)
  const [state, stands] = [stateOf(each), !each.is_recyclebin]
  const isRunning = state === taskStates.running && stands
  // Everybody works in a task; to end it is its maker's, where the company leaves that to him.
  const runs = flag(isRunning && hasRight('production_task.edit'))
  const ends = flag(isRunning && can.edit === '1')
  return {
    audit: can.audit,
    edit: flag(
      can.edit === '1' &&
        (state < taskStates.running || (kind === quickTask && state === taskStates.running)),
    ),
    delete: flag(can.delete === '1' && !isBooked(context, each)),
    complete: ends,
    cancel: ends,
    task_inbound: runs,
    task_outbound: runs,
    working: runs,
  }
}

/** The operations on a record of a task: none once that is completed, or where the user sees no more of it than this. */
export function partActions({ book, hasRight }: Context, kind: Kind, record: BaseRecord) {
  const can = allowedActions(book, kind, record, hasRight)
  const whole = book.parentOrSelf(kind, record)
  const seen = book.find(whole.kind, whole.record.id) as Task | undefined
  const stands = (...open: number[]) => !!seen && open.includes(stateOf(seen))
  return {
    edit: flag(can.edit === '1' && stands(taskStates.running)),
    delete: flag(can.delete === '1' && stands(taskStates.running, taskStates.void)),
  }
}

function deleteTask(kind: TaskKind, id: string | undefined, context: Context): void {
  const found = context.book.get(kind as Kind, id) as Task
  if (isBooked(context, found)) refuse('该任务已有生产记录或关联账单,不能删除,可以作废')
  context.book.remove(kind as Kind, found.id)
}

/** Ends a running task, completed or void: nothing moves by that. */
function endTask(
  kind: TaskKind,
  id: string | undefined,
  { book, today }: Context,
  ended: typeof taskStates.completed | typeof taskStates.void,
): void {
  const found = book.get(kind as Kind, id) as Task
  refuseUnlessRunning(found)
  const completed = ended === taskStates.completed
  if (completed && kind === task && (found as MadeTask).stock_in_quantity < (found as MadeTask).quantity)
    refuse('【成品入库数】少于【计划数】，暂时无法进行完工操作 !')
  book.patchAsUser(kind as Kind, found.id, { ended, ...(completed && { completion_date: today }) })
  logOperation(book, `${completed ? '完工' : '作废'}${kind.title}`, found.task_no)
}

/** The actions by which tasks of a kind are completed, made void and deleted. */
export const endings = <const N extends Record<'complete' | 'cancel' | 'remove', string>>(
  kind: TaskKind,
  names: N,
) =>
  ({
    [names.complete]: actionWithRight('production_task.edit', ({ task_id }, context) =>
      endTask(kind, task_id, context, taskStates.completed),
    ),
    [names.cancel]: actionWithRight('production_task.edit', ({ task_id }, context) =>
      endTask(kind, task_id, context, taskStates.void),
    ),
    [names.remove]: actionWithRight('production_task.delete', ({ task_id }, context) =>
      deleteTask(kind, task_id, context),
    ),
  }) as Record<N[keyof N] & string, Action<void>>

/** A material as the pages of running tasks show it, with what there is of it. */
export const shownMaterial =
  (context: Context, warehouse_id?: number) =>
  ({ issued, returned, used, scrapped, ...line }: TaskMaterial) => ({
    ...pictured(context)(line),
    received_quantity: issued,
    returned_quantity: -returned + 0,
    used_quantity: -used + 0,
    waste_quantity: scrapped,
    stock_count: stockOf(context.book, line, warehouse_id),
  })

/** The procedures of a task, as they are worked through. */
export const proceduresOf = ({ book }: Context, each: Pick<Task, 'id'>) =>
  inOrder(book.getOwned(each, taskProcess)).map(shownProcedure)

export const sumOf = <Row>(rows: Row[], of: (row: Row) => number) =>
  Math.round(rows.reduce((sum, row) => sum + of(row), 0) * 1e6) / 1e6

/** A stage: 0 not begun, 1 under way, 2 done. */
export const stage = (done: number, whole: number) => (done <= 0 ? 0 : done < whole ? 1 : 2)

/** How far the materials of a task have been issued: what was spoilt is wanted again. */
export function issuedStep(materials: TaskMaterial[]): number {
  const there = materials.map((each) => each.issued + each.returned - each.scrapped)
  const whole = materials.filter(({ quantity }, index) => there[index]! >= quantity)
  const begun = materials.some(({ issued, returned }) => issued + returned > 0)
  return begun ? stage(whole.length || 0.5, materials.length) : 0
}

/**
 * What a form sends for the lines of a task, by their ids: 0 where a box was left empty. Nobody moves what he hasn't seen,
 * such as a line that has gone since, or stands for other goods.
 */
export function typedIn(
  book: Book,
  lines: Pick<TaskMaterial, 'id' | 'revision'>[],
  list: string | undefined,
  name: string,
) {
  const rows = new Map(parseList(list ?? '', name).map((each) => [Number(each.id), each]))
  for (const id of rows.keys()) {
    const line = lines.find((each) => each.id === id)
    if (!line || (book.actor.seenRevisions?.get(id) ?? line.revision) !== line.revision)
      refuse('物料或产品已被修改,请重新加载', { changed: id })
  }
  return (id: number, field: string, as = quantity) => as.parse(rows.get(id)?.[field] ?? '', '数量')
}

/** Takes a check back, while its task runs or is void. */
export function removeCheck(id: string | undefined, { book }: Context): void {
  const record = book.get(acceptance, id)
  refuseUnlessRunning(findTask(book, record.task_id).task, { removes: true })
  book.remove(acceptance, record.id)
}

export const trailOf = ({ book }: Context, kind: TaskKind, each: Task) =>
  approvalTrail(book.approval(kind as Kind, each.id))

interface Movable {
  product_id: number
  product_name: string
  unit: string
  issued?: number
  scrapped?: number
  stock_in_quantity?: number
}
/** A line of which something has moved keeps its product and its unit, and stays. */
export function keepMoved(old: Movable, line?: Movable): void {
  const moved = old.issued || old.scrapped || old.stock_in_quantity
  if (!moved || (line?.product_id === old.product_id && line.unit === old.unit)) return
  refuse(`[${old.product_name}]已有出入库记录,不能${line ? '更换产品或单位' : '删除'}`)
}

/** Who has made a record. */
export const makerOf =
  ({ company }: Context) =>
  ({ user_id }: { user_id: number }) => {
    const maker = company.find(users, user_id, true)
    return maker?.real_name || maker?.user_name || ''
  }
