import { computed, reactive } from 'vue'
import { roundTo6Digits } from '@/common/numbers'

/** The state of a row in a selection: its quantity, and 1 if it is selected. */
interface SelectionState {
  value_num: number | string
  is_select: 0 | 1
}
export type SelectableRow<Row> = Row & SelectionState

export interface SelectionOptions<Row> {
  /** Returns what identifies a row. By default its `id`. */
  getId?: (row: Row) => unknown
  /** Returns how many rows can be selected. */
  getMaxCount?: () => number
  /** Whether selecting a row deselects the previous one. */
  isSingle?: boolean
}

/**
 * Holds the rows that a user selects in a list, with their quantities. Selected rows stay selected when the list loads other
 * rows, for example after a search.
 *
 *     const selection = useSelection<Product>()
 *     selection.toggle(row)                    // selects or deselects the row; false if the maximum is reached
 *     selection.update(row, { value_num: 3 })  // changes the quantity or other fields, but doesn't select the row
 *     selection.rowState(row)                  // { …row, value_num, is_select }
 *     selection.rows                           // the selected rows
 *     selection.count                          // their number
 *     selection.total                          // the sum of their quantities
 *     selection.keepOnly(list.rows)            // deselects all other rows and forgets their quantities
 */
export function useSelection<Row extends object>(options: SelectionOptions<Row> = {}) {
  const {
    getId = (row: Row) => (row as { id?: unknown }).id,
    getMaxCount = () => Infinity,
    isSingle,
  } = options
  const key = (row: Row) => String(getId(row))
  /** State of every row that was changed, the last selected one at the end. Deselected rows keep their quantity. */
  const rowStates = reactive(new Map<string, SelectableRow<Row>>()) as Map<string, SelectableRow<Row>>

  const rows = computed(() => [...rowStates.values()].filter(({ is_select }) => is_select === 1))
  const total = computed(() =>
    rows.value.reduce((sum, { value_num }) => roundTo6Digits(sum + (Number(value_num) || 0)), 0),
  )

  const rowState = (row: Row): SelectableRow<Row> =>
    rowStates.get(key(row)) ?? { ...row, value_num: 0, is_select: 0 }
  const update = (row: Row, changes: Partial<SelectableRow<Row>>) =>
    void rowStates.set(key(row), { ...rowState(row), ...changes })

  function toggle(row: Row): boolean {
    const state = rowState(row)
    if (!state.is_select && rows.value.length >= getMaxCount()) return false
    if (!state.is_select && isSingle)
      for (const other of rows.value) update(other, { is_select: 0 } as Partial<SelectableRow<Row>>)
    if (!state.is_select) rowStates.delete(key(row))
    rowStates.set(key(row), { ...state, is_select: state.is_select ? 0 : 1 })
    return true
  }

  function keepOnly(rowsToKeep: Row[]) {
    const keys = new Set(rowsToKeep.map(key))
    for (const id of rowStates.keys()) if (!keys.has(id)) rowStates.delete(id)
  }

  return reactive({
    /** The selected rows, in the order of their selection. */
    rows,
    count: computed(() => rows.value.length),
    /** Sum of the quantities of the selected rows. */
    total,
    isSelected: (row: Row) => rowState(row).is_select === 1,
    rowState,
    update,
    toggle,
    /** Drops the state of all rows except these. */
    keepOnly,
    clear: () => rowStates.clear(),
  }) as RowSelection<Row>
}

export interface RowSelection<Row extends object = any> {
  readonly rows: SelectableRow<Row>[]
  readonly count: number
  readonly total: number
  isSelected: (row: Row) => boolean
  rowState: (row: Row) => SelectableRow<Row>
  update: (row: Row, changes: Partial<SelectableRow<Row>>) => void
  toggle: (row: Row) => boolean
  keepOnly: (rowsToKeep: Row[]) => void
  clear: () => void
}
