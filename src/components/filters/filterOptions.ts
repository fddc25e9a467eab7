import { isSameValue } from '@/common/numbers'

export interface FilterOption {
  label: string
  value: string | number
  /** Options of the next level. They open in a column beside this one, with "全部" (all) for this option itself. */
  children?: FilterOption[]
}

/**
 * Returns the path to the option with this value: its parents from the outermost, then the option itself. Returns [] if no
 * option has this value.
 */
export function findOptionPath(value: unknown, options: FilterOption[] = []): FilterOption[] {
  for (const option of options) {
    const path = findOptionPath(value, option.children)
    if (path.length || isSameValue(option.value, value)) return [option, ...path]
  }
  return []
}

/**
 * Returns the columns of a nested menu, from left to right: the first level, then the children of each opened option.
 * - `openPath`: the opened options, from the outermost.
 * - Each column of children begins with "全部" (all), which selects the parent.
 */
export const optionColumns = (options: FilterOption[], openPath: FilterOption[] = []) => [
  options,
  ...openPath.flatMap(({ value, children }) =>
    children?.length ? [[{ value, label: '全部' }, ...children]] : [],
  ),
]
