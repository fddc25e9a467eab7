import { isSameValue } from '@/common/numbers'

export interface FilterOption {
  label: string
  value: string | number
  /** A further level, chosen in a column beside this one; the option itself then stands for all of them. */
  children?: FilterOption[]
}

/** The options that lead to a value, the outermost first. */
export function wayTo(value: unknown, options: FilterOption[] = []): FilterOption[] {
  for (const option of options) {
    const inner = wayTo(value, option.children)
    if (inner.length || isSameValue(option.value, value)) return [option, ...inner]
  }
  return []
}

/** The columns that show: the first level, and one for each opened option that has more below it. */
export const levels = (options: FilterOption[], opened: FilterOption[] = []) => [
  options,
  ...opened.flatMap(({ value, children }) =>
    children?.length ? [[{ value, label: '全部' }, ...children]] : [],
  ),
]
