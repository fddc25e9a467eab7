import type { Flag } from '@/shared/flagNames'
import { taskStates } from '@/shared/taskStates'
import { isSameValue } from '@/common/numbers'
import type { PageName } from '@/shell/pages'
import type { LineTexts } from '../documents/lineTexts'
import type { PlannedLine } from '../lines/plannedLines'
import type { Action } from '../record/actionBar.vue'
import type { Fact } from '../record/recordView'
import type { Check } from '../save/useSave'

// Tasks come in three kinds: those of the own workshop, those that a supplier works on, and quick ones. Their pages are
// the same, and each kind says in a table what is its own: `productionTask`, `outTask`, `quickTask`.

export type Task = Record<string, any>

export { taskStates }
/** Completed or void: nothing more is entered. */
export const hasEnded = (status: unknown) =>
  isSameValue(status, taskStates.completed) || isSameValue(status, taskStates.void)

/** A task in its list. */
export interface TaskCard {
  title: string
  /** The path of its product's picture; without the field it shows none. */
  picture?: string
  lines: string[]
  figures: [value: unknown, label: string][]
}

/** The rows above the lines of a plan, with their labels, in this order. */
export interface HeadRows {
  task_name?: string
  /** The one product that it makes, with its unit. */
  product?: string
  quantity?: string
  payee?: string
  planned_completion_date?: string
  date?: string
  is_in_order?: string
}

/** A list of goods in a plan. */
export interface PlannedList {
  /** As services know it: `material` comes as `material_list` and is saved as `material_data`. */
  name: 'material' | 'product'
  /** The code with which the picker of goods is opened for it. */
  comeType: 20 | 21 | 22 | 23
  tab: string
  /** What stands over its lines. */
  title: string | ((count: number) => string)
  add: string
  texts: (line: PlannedLine) => LineTexts
  /** The same where it waits for approval. */
  shown?: (line: PlannedLine) => LineTexts
  /** What the panel of a line is called. */
  panel?: string
  /** Services know the price of a line by this name. */
  price?: 'unit_price'
}

export interface TaskSide {
  /** What a task of this kind is called. */
  what: string
  /** Raised by whatever changes it: its list reloads. */
  changed: Flag
  editor: PageName
  /** Shows a task on the page that goes with its state. */
  open: (task: Task) => unknown

  list: {
    action: 'get_task_list' | 'get_outsourcing_list' | 'get_rapid_task_list'
    /** Has menus for the period and the state, and can be pulled down. */
    filtered?: boolean
    card: (task: Task) => TaskCard
  }

  plan: {
    get: 'get_task_info2' | 'get_outsourcing_info2' | 'get_rapid_task_info'
    save: 'task_save' | 'outsourcing_save' | 'rapid_task_save'
    head: HeadRows
    /** Its goods, in the order of their tabs. */
    goods: PlannedList[]
    /** Has procedures, and follows the bill of materials of its product. */
    steps?: boolean
    pictures?: boolean
    /** What stops the save, in order, out of the checks of the rows and lists. */
    checks: (checks: Record<PlanCheck, Check>) => Check[]
    /** What "提交" makes of it. */
    submitted: typeof taskStates.awaitingApproval | typeof taskStates.running
    /** Raised beside `changed` when it was saved. */
    flag: Flag
  }

  /** Where a plan waits for its approval. Quick tasks need none. */
  review?: {
    audit: 'task_audit' | 'outsourcing_audit'
    remove: 'task_delete' | 'outsourcing_delete'
    done: string
    facts: (task: Task) => Fact[]
  }

  hub: {
    get: 'get_task_info' | 'get_outsourcing_info' | 'get_rapid_task_info'
    complete: 'task_complete' | 'outsourcing_complete' | 'rapid_task_complete'
    cancel: 'task_cancel' | 'outsourcing_cancel' | 'rapid_task_cancel'
    remove: 'task_delete' | 'outsourcing_delete' | 'rapid_task_delete'
    flags: Flag[]
    stages?: { steps: [code: string, name: string][]; end: (code: unknown) => Stage | undefined }
    /** Its product, where it makes only one. */
    product?: boolean
    about: (task: Task) => Fact[]
    figures: (task: Task) => Fact[]
    links: (task: Task) => HubLink[]
    /** What comes before completing and voiding it, and after. Where it returns nothing, nothing can be done any more. */
    actions?: (task: Task) => { first?: Action[]; last?: Action[] } | undefined
    /** What less in stock than planned does to its completion. */
    short: 'refuses' | 'warns'
  }
}

/** A kind of task whose plans are approved. */
export type ReviewedSide = TaskSide & Required<Pick<TaskSide, 'review'>>

export type PlanCheck =
  | 'task_name'
  | 'product_id'
  | 'quantity'
  | 'payee'
  | 'planned_completion_date'
  | 'date'
  | 'material'
  | 'process'
  | 'product'
  | 'project'
  | 'department'

/** A way on, with what its page has to know besides `task_id`. */
export type HubLink = [label: string, hint: string, page: PageName, query?: Record<string, string | number>]

/** How far a stage of a task is. */
export interface Stage {
  name: string
  look: 'waits' | 'runs' | 'done' | 'void'
}

/** A stage by its code; one that nobody knows has no name. */
export function stageOf(code: unknown, name: string): Stage | undefined {
  if (isSameValue(code, 0)) return { name, look: 'waits' }
  if (isSameValue(code, 1)) return { name: `${name}中`, look: 'runs' }
  return isSameValue(code, 2) ? { name, look: 'done' } : undefined
}
