import { onUnmounted, reactive } from 'vue'
import { type Page, onHide, onShow, pageStack, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { LinesStorageKey, LinesMemoryKey } from '@/shared/comeTypes'
import type { GoodsLine } from './mergeLines'
import { useMrpData } from './mrpData'
import { useSmemberData } from './smemberData'

// While a document is open, its lines also lie under a key: pickers merge theirs into that list, and the form takes it up
// when it is shown again. Forms that lie above each other under one key each have their own lines. Some keys are those of
// the phone's storage, others name a list of a store, which lives in memory alone.

type Key = LinesStorageKey | LinesMemoryKey

const memory: Record<LinesMemoryKey, { list: () => object[]; set: (rows: any[]) => void }> = {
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
const inMemory = (key: string): key is LinesMemoryKey => key in memory
const put = (key: string, rows: object[] | '') =>
  inMemory(key) ? memory[key].set(rows || []) : storage.set(key, rows)
const lying = (key: string): object[] =>
  (inMemory(key) ? memory[key].list() : storage.get<object[]>(key)) || []
/** Another window may use the same key of the storage. */
const isOurs = (key: string) => inMemory(key) || storage.isFromThisWindow(key)

interface Form {
  page: Page
  rows: object[]
}
const forms = new Map<string, Set<Form>>()
/** Whose lines lie under a key now. */
const holders = new Map<string, Form | undefined>()

/** Gives a key to the form that is in front of all that use it; true when it was another's. */
function settle(key: string): boolean {
  const open = [...(forms.get(key) ?? [])].filter(({ page }) => pageStack.includes(page))
  const front = open.sort((a, b) => pageStack.indexOf(a.page) - pageStack.indexOf(b.page)).at(-1)
  if (holders.has(key) && holders.get(key) === front) return false
  holders.set(key, front)
  put(key, front?.rows ?? '')
  return true
}

/** Forms that a reload has put to sleep, with the keys under which a picker above has stored lines meanwhile. */
const awaited = new WeakMap<Page, Set<string>>()

/** Puts what a picker has collected into the document below it. */
export function storeLines(key: Key, lines: object[]) {
  put(key, lines)
  const below = pageStack.at(-2)
  if (below && !below.isMounted) awaited.set(below, (awaited.get(below) ?? new Set()).add(key))
}
/** The lines of the document below a picker. Another window may use the same key: what this one shows counts. */
export const storedLines = <Line extends object = GoodsLine>(key: Key) =>
  (holders.get(key)?.rows ?? lying(key)) as Line[]

/**
 * The lines of a document under the key of its pickers:
 *
 *     const lines = useLines('sales_order_select_goods')
 *     lines.set(order.product_list.map(toLine))      // when the document has been loaded
 *     lines.rows, lines.change(index, { value_num }), lines.remove(index)
 *
 * `taken` is told of the list that pickers have made, and may complete its lines.
 */
export function useLines<Line extends object = GoodsLine>(key: Key, taken?: (lines: Line[]) => void) {
  const page = usePage()
  const lines = reactive({ rows: [] as object[], set, change, remove }) as {
    rows: Line[]
    set: typeof set
    change: typeof change
    remove: typeof remove
  }
  const form: Form = {
    page,
    get rows() {
      return lines.rows
    },
  }
  forms.set(key, (forms.get(key) ?? new Set()).add(form))
  // What was picked before the form was there counts more than the record that it still waits for.
  const picked = awaited.get(page)?.delete(key) && (lying(key) as Line[])
  if (picked) lines.rows = picked
  settle(key)

  /** A form further down keeps its changes to itself until it is in front again. */
  const mirror = () => void (settle(key) || (holders.get(key) === form && put(key, lines.rows)))

  function set(rows: Line[]) {
    if (picked && page.pendingLoads) {
      if (!inMemory(key)) return taken?.(lines.rows)
      rows = [...rows, ...picked] // after the reload the picker knew no others
    }
    lines.rows = rows
    mirror()
  }
  function change(index: number, fields: Partial<Line>) {
    Object.assign(lines.rows[index]!, fields)
    mirror()
  }
  function remove(index: number) {
    lines.rows.splice(index, 1)
    mirror()
  }

  onShow(() => {
    if (settle(key) || !isOurs(key)) return
    const stored = lying(key) as Line[]
    if (!stored.length) return
    taken?.(stored)
    lines.rows = stored
  })
  // Pickers find this document's lines, whatever another window has put there meanwhile.
  onHide(() => mirror())
  onUnmounted(() => {
    forms.get(key)!.delete(form)
    settle(key)
  })
  return lines
}
export type Lines<Line extends object = GoodsLine> = ReturnType<typeof useLines<Line>>
