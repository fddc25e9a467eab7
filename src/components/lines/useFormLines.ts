import { onUnmounted, reactive } from 'vue'
import { type Page, onHide, onShow, pageStack, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { LinesStorageKey, LinesMemoryKey } from '@/shared/comeTypes'
import type { GoodsLine } from './mergeLines'
import { useMrpData } from './mrpData'
import { useSmemberData } from './smemberData'

// While a form is open, its lines are also stored under a key. Pickers add their goods to that list, and the form reads it
// when it is shown again. If several forms with the same key are open, the key belongs to the top one, and each keeps its
// own lines. Some keys are those of the browser's storage, others name a list in a store, which is kept in memory only.

type LinesKey = LinesStorageKey | LinesMemoryKey

const memoryLists: Record<LinesMemoryKey, { list: () => object[]; set: (rows: any[]) => void }> = {
  bomMaterialList: {
    list: () => useMrpData().bomMaterialList,
    set: (rows) => useMrpData().setMrpBomMaterialList(rows),
  },
  outProductData: {
    list: () => useMrpData().outProductData,
    set: (rows) => useMrpData().setMrpOutProductList(rows),
  },
  taskProcessList: {
    list: () => useMrpData().taskProcessList,
    set: (rows) => useMrpData().setMrpTaskProcessList(rows),
  },
  employeeWageList: {
    list: () => useMrpData().employeeWageList,
    set: (rows) => useMrpData().setMrpEmployeeWageList(rows),
  },
  packageConsumeList: {
    list: () => useSmemberData().packageConsumeList,
    set: (rows) => useSmemberData().setMemberPackageConsumeMutations(rows),
  },
}
const isMemoryKey = (key: string): key is LinesMemoryKey => key in memoryLists
const writeLines = (key: string, rows: object[] | '') =>
  isMemoryKey(key) ? memoryLists[key].set(rows || []) : storage.set(key, rows)
const readLines = (key: string): object[] =>
  (isMemoryKey(key) ? memoryLists[key].list() : storage.get<object[]>(key)) || []
/** False if another window has written to this storage key. */
const isFromThisWindow = (key: string) => isMemoryKey(key) || storage.isFromThisWindow(key)

interface OpenForm {
  page: Page
  rows: object[]
}
const openForms = new Map<string, Set<OpenForm>>()
/** The form whose lines are stored under each key. */
const activeForms = new Map<string, OpenForm | undefined>()

/** Stores the lines of the top form that uses a key. Returns false if they are already there. */
function activateTopForm(key: string): boolean {
  const visibleForms = [...(openForms.get(key) ?? [])].filter(({ page }) => pageStack.includes(page))
  const topForm = visibleForms.sort((a, b) => pageStack.indexOf(a.page) - pageStack.indexOf(b.page)).at(-1)
  if (activeForms.has(key) && activeForms.get(key) === topForm) return false
  activeForms.set(key, topForm)
  writeLines(key, topForm?.rows ?? '')
  return true
}

/** Keys that a picker has written for a form below it that isn't loaded yet, after a reload of the page. */
const pickedForUnloadedPages = new WeakMap<Page, Set<string>>()

/**
 * Replaces the lines of the form that has opened the current picker. `key` is the key that the form has passed to
 * `useFormLines`.
 */
export function setFormLines(key: LinesKey, lines: object[]) {
  writeLines(key, lines)
  const below = pageStack.at(-2)
  if (below && !below.isMounted)
    pickedForUnloadedPages.set(below, (pickedForUnloadedPages.get(below) ?? new Set()).add(key))
}
/**
 * Returns the lines of the form below a picker. They come from the form itself, since another window may have written to the
 * same storage key.
 */
export const getFormLines = <Line extends object = GoodsLine>(key: LinesKey) =>
  (activeForms.get(key)?.rows ?? readLines(key)) as Line[]

/**
 * Holds the lines of goods in a form, and lets pickers change them.
 * - `key` connects the form to its pickers, which use the same key.
 * - `onPicked(lines)` is called when a picker has changed the lines. To complete or replace lines, change this array itself.
 *
 *     const lines = useFormLines('sales_order_select_goods')
 *     lines.set(order.product_list.map(toLine))   // replaces all lines, for example when a record is loaded
 *     lines.change(index, { value_num })          // changes fields of one line
 *     lines.remove(index)
 *     lines.rows                                  // the current lines
 */
export function useFormLines<Line extends object = GoodsLine>(
  key: LinesKey,
  onPicked?: (lines: Line[]) => void,
) {
  const page = usePage()
  const lines = reactive({ rows: [] as object[], set, change, remove }) as {
    rows: Line[]
    set: typeof set
    change: typeof change
    remove: typeof remove
  }
  const form: OpenForm = {
    page,
    get rows() {
      return lines.rows
    },
  }
  openForms.set(key, (openForms.get(key) ?? new Set()).add(form))
  // Lines that were picked before the form was loaded take precedence over those of the record.
  const pickedLines = pickedForUnloadedPages.get(page)?.delete(key) && (readLines(key) as Line[])
  if (pickedLines) lines.rows = pickedLines
  activateTopForm(key)

  /** Stores the lines for pickers. A form below another one with the same key stores them only when it is on top again. */
  function storeLines() {
    const isStored = activateTopForm(key)
    if (!isStored && activeForms.get(key) === form) writeLines(key, lines.rows)
  }

  function set(rows: Line[]) {
    const isLoadingRecord = page.pendingLoads > 0
    if (pickedLines && isLoadingRecord) {
      if (!isMemoryKey(key)) return onPicked?.(lines.rows)
      rows = [...rows, ...pickedLines] // After a reload, the picker didn't know the other lines.
    }
    lines.rows = rows
    storeLines()
  }
  function change(index: number, fields: Partial<Line>) {
    Object.assign(lines.rows[index]!, fields)
    storeLines()
  }
  function remove(index: number) {
    lines.rows.splice(index, 1)
    storeLines()
  }

  onShow(() => {
    const hasStoredOwnLines = activateTopForm(key)
    if (hasStoredOwnLines || !isFromThisWindow(key)) return
    const storedLines = readLines(key) as Line[]
    if (!storedLines.length) return
    onPicked?.(storedLines)
    lines.rows = storedLines
  })
  // Another window may have overwritten the lines, and the picker that opens now reads them.
  onHide(storeLines)
  onUnmounted(() => {
    openForms.get(key)!.delete(form)
    activateTopForm(key)
  })
  return lines
}
export type FormLines<Line extends object = GoodsLine> = ReturnType<typeof useFormLines<Line>>
