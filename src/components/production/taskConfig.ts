import type { Flag } from '@/shared/flagNames'
import { taskStates } from '@/shared/taskStates'
import { productionPickers } from '@/shared/comeTypes'
import { stageProgress } from '@/shared/production'
import { isSameValue } from '@/common/numbers'
import type { PageName } from '@/shell/pages'
import type { LineTexts } from '../documents/lineTexts'
import type { PlannedLine } from '../lines/plannedLines'
import type { Action } from '../record/actionBar.vue'
import type { DetailRow } from '../record/recordView'
import type { SaveCheck } from '../save/useSave'

// There are three kinds of task: in the company's own workshop, outsourced to a supplier, and quick ones. They share their
// pages. What differs is in a configuration for each: `productionTask`, `outTask`, `quickTask`.

export type Task = Record<string, any>

export { taskStates }
/** Returns whether a task is completed or void. `status`: a code in `taskStates`. */
export const hasEnded = (status: unknown) =>
  isSameValue(status, taskStates.completed) || isSameValue(status, taskStates.void)

/** Texts of a task in its list. */
export interface TaskCard {
  title: string
  /** Path of the product's picture, may be empty. Undefined hides the picture. */
  picture?: string
  lines: string[]
  figures: [value: unknown, label: string][]
}

/** Labels of the fields above the lists of a plan. A field without a label is hidden. */
export interface PlanRowLabels {
  task_name?: string
  /** The product that the task makes, with its unit. */
  product?: string
  quantity?: string
  payee?: string
  planned_completion_date?: string
  date?: string
  is_in_order?: string
}

/** A list of goods in a plan. */
export interface PlannedGoodsList {
  /** `material` is loaded from `material_list` and sent as `material_data`. */
  name: 'material' | 'product'
  /** Opens the goods picker with the settings for this list, see `comeTypes.ts`. */
  comeType: keyof typeof productionPickers
  tab: string
  /** Heading above the lines. */
  title: string | ((count: number) => string)
  addLabel: string
  texts: (line: PlannedLine) => LineTexts
  /** Texts in a plan that awaits approval, if they differ from `texts`. */
  reviewTexts?: (line: PlannedLine) => LineTexts
  /** Title of the panel that edits a line. */
  panelTitle?: string
  /** Name of the price in requests and replies, if it isn't `purchase_price`. */
  priceField?: 'unit_price'
}

/** What differs between the kinds of task. */
export interface TaskConfig {
  title: string
  /** Raised when a task changes, so that the list reloads. */
  changeFlag: Flag
  formPage: PageName
  /** Opens the page of a task that fits its state. */
  open: (task: Task) => unknown

  list: {
    action: 'get_task_list' | 'get_outsourcing_list' | 'get_rapid_task_list'
    /** Shows menus for period and state, and reloads when the list is pulled down. */
    hasFilters?: boolean
    toCard: (task: Task) => TaskCard
  }

  plan: {
    loadAction: 'get_task_info2' | 'get_outsourcing_info2' | 'get_rapid_task_info'
    saveAction: 'task_save' | 'outsourcing_save' | 'rapid_task_save'
    rowLabels: PlanRowLabels
    /** In the order of their tabs. */
    goodsLists: PlannedGoodsList[]
    /** Shows procedures. Materials and procedures are loaded from the product's bill of materials. */
    hasProcedures?: boolean
    hasPictures?: boolean
    /** Selects the checks before saving, in their order. */
    selectChecks: (checks: Record<PlanCheckName, SaveCheck>) => SaveCheck[]
    /** State after the button "提交". */
    submittedStatus: typeof taskStates.awaitingApproval | typeof taskStates.running
    /** Raised together with `changeFlag` when the plan was saved. */
    flag: Flag
  }

  /** Page of a plan that awaits approval. Quick tasks need none. */
  review?: {
    auditAction: 'task_audit' | 'outsourcing_audit'
    deleteAction: 'task_delete' | 'outsourcing_delete'
    doneMessage: string
    infoRows: (task: Task) => DetailRow[]
  }

  detail: {
    loadAction: 'get_task_info' | 'get_outsourcing_info' | 'get_rapid_task_info'
    completeAction: 'task_complete' | 'outsourcing_complete' | 'rapid_task_complete'
    cancelAction: 'task_cancel' | 'outsourcing_cancel' | 'rapid_task_cancel'
    deleteAction: 'task_delete' | 'outsourcing_delete' | 'rapid_task_delete'
    flags: Flag[]
    /**
     * Progress of the task. `steps` are shown by `toStage`. `finalStage` gets 0 for a task that isn't completed, and
     * `taskStates.void` for a void one.
     */
    stages?: { steps: [code: string, name: string][]; finalStage: (progress: unknown) => Stage | undefined }
    /** Shows the product, for tasks that make only one. */
    showsProduct?: boolean
    infoRows: (task: Task) => DetailRow[]
    progressRows: (task: Task) => DetailRow[]
    links: (task: Task) => DetailLink[]
    /** Buttons before and after those that complete and cancel the task. Undefined hides all buttons. */
    extraActions?: (task: Task) => { first?: Action[]; last?: Action[] } | undefined
    /** What happens if the user completes a task with fewer products in stock than planned. */
    whenIncomplete: 'refuses' | 'warns'
  }
}

/** Configuration of a kind of task that needs approval. */
export type ReviewedTaskConfig = TaskConfig & Required<Pick<TaskConfig, 'review'>>

export type PlanCheckName =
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

/** A link to another page. `query` is added to the id of the task. */
export type DetailLink = [
  label: string,
  hint: string,
  page: PageName,
  query?: Record<string, string | number>,
]

/** Progress of one stage of a task. */
export interface Stage {
  name: string
  look: 'waits' | 'runs' | 'done' | 'void'
}

/**
 * Returns how the page of a task shows one of its stages. `progress` is a code from `stageProgress`. Returns
 * undefined for any other value.
 */
export function toStage(progress: unknown, name: string): Stage | undefined {
  if (isSameValue(progress, stageProgress.notStarted)) return { name, look: 'waits' }
  if (isSameValue(progress, stageProgress.started)) return { name: `${name}中`, look: 'runs' }
  return isSameValue(progress, stageProgress.done) ? { name, look: 'done' } : undefined
}
