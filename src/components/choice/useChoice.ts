import { computed, reactive } from 'vue'
import { numFilterSix } from '@/common/numbers'

/** How a row stands in a choice: its quantity, and whether it is ticked. */
interface Standing {
  value_num: number | string
  is_select: 0 | 1
}
export type Chosen<Row> = Row & Standing

export interface ChoiceOptions<Row> {
  /** What a row is known by; its `id` unless told otherwise. */
  id?: (row: Row) => unknown
  /** How many can be ticked. */
  most?: () => number
  /** A tick takes the place of the one before. */
  single?: boolean
}

/**
 * What is ticked in a list, and how much of it. It is kept by id, so that it outlives searches, further pages and a
 * list that loads anew; the list, the panel of chosen rows and the totals all read it:
 *
 *     const choice = useChoice<Product>()
 *     choice.toggle(row)                  // ticks or unticks; false when as many are ticked as may be
 *     choice.set(row, { value_num: 3 })   // its quantity, or whatever else was chosen of it
 *     choice.of(row)                      // the row as it stands: { …row, value_num, is_select }
 *     choice.rows, choice.count, choice.total
 *     choice.keep(list.rows)              // for a picker whose ticks end with a search
 */
export function useChoice<Row extends object>(options: ChoiceOptions<Row> = {}) {
  const { id = (row: Row) => (row as { id?: unknown }).id, most = () => Infinity, single } = options
  const key = (row: Row) => String(id(row))
  /** Every row that was touched, the last one ticked at the end: one that is not ticked keeps its quantity. */
  const touched = reactive(new Map<string, Chosen<Row>>()) as Map<string, Chosen<Row>>

  const rows = computed(() => [...touched.values()].filter(({ is_select }) => is_select === 1))
  const total = computed(() =>
    rows.value.reduce((sum, { value_num }) => numFilterSix(sum + (Number(value_num) || 0)), 0),
  )

  const of = (row: Row): Chosen<Row> => touched.get(key(row)) ?? { ...row, value_num: 0, is_select: 0 }
  const set = (row: Row, changes: Partial<Chosen<Row>>) =>
    void touched.set(key(row), { ...of(row), ...changes })

  function toggle(row: Row): boolean {
    const before = of(row)
    if (!before.is_select && rows.value.length >= most()) return false
    if (!before.is_select && single)
      for (const other of rows.value) set(other, { is_select: 0 } as Partial<Chosen<Row>>)
    if (!before.is_select) touched.delete(key(row))
    touched.set(key(row), { ...before, is_select: before.is_select ? 0 : 1 })
    return true
  }

  function keep(shown: Row[]) {
    const keys = new Set(shown.map(key))
    for (const id of touched.keys()) if (!keys.has(id)) touched.delete(id)
  }

  return reactive({
    /** The ticked rows, in the order in which they were ticked. */
    rows,
    count: computed(() => rows.value.length),
    /** The sum of their quantities. */
    total,
    has: (row: Row) => of(row).is_select === 1,
    of,
    set,
    toggle,
    /** Forgets whatever isn't among these rows. */
    keep,
    clear: () => touched.clear(),
  }) as Choice<Row>
}

export interface Choice<Row extends object = any> {
  readonly rows: Chosen<Row>[]
  readonly count: number
  readonly total: number
  has: (row: Row) => boolean
  of: (row: Row) => Chosen<Row>
  set: (row: Row, changes: Partial<Chosen<Row>>) => void
  toggle: (row: Row) => boolean
  keep: (shown: Row[]) => void
  clear: () => void
}
