import { isSameValue } from '@/common/numbers'

export interface FilterOption {
  label: string
  value: string | number
  /** Options of the next level. They open in a column beside this one, with "全部" (all) for this option itself. */
  children?: FilterOption[]
}

/**
 * Returns the path to the option with this value: the options that contain it, the outermost first, and then the option
 * itself. Returns [] if there is no such option.
 */
export function findOptionPath(value: unknown, options: FilterOption[] = []): FilterOption[] {
  for (const option of options) {
    const path = findOptionPath(value, option.children)
    if (path.length || isSameValue(option.value, value)) return [option, ...path]
  }
  return []
}

/**
 * Returns the options of a nested menu as columns, from left to right: the first level, then the children of each option in
 * `openPath`. These are the options that the user has opened, the outermost first. A column of children begins with "全部"
 * (all), which selects their parent.
 */
export const optionColumns = (options: FilterOption[], openPath: FilterOption[] = []) => [
  options,
  ...openPath.flatMap(({ value, children }) =>
    children?.length ? [[{ value, label: '全部' }, ...children]] : [],
  ),
]
