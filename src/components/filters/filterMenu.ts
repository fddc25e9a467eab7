import { isSameValue } from '@/common/numbers'
import type { FilterMenu } from './filterBar.vue'

/**
 * Builds a menu for `<FilterBar>` with one group of options. `key` is the request field for the selected value. The first
 * option has to be "all".
 */
export const filterMenu = (
  title: string,
  key: string,
  ...options: [value: number | string, label: string][]
): FilterMenu => ({
  title,
  groups: [{ key, options: options.map(([value, label]) => ({ value, label })) }],
})

/**
 * Converts the selected values of a `<FilterBar>` to request fields. `values` contains the selected value of each group by
 * the group's `key`. The first option ("all") gives undefined.
 */
export const filterRequestFields = (menus: FilterMenu[], values: Record<string, number | string>) =>
  Object.fromEntries(
    menus
      .flatMap(({ groups }) => groups)
      .map(({ key, options }) => [
        key,
        isSameValue(values[key] ?? options[0]?.value, options[0]?.value) ? undefined : values[key],
      ]),
  )
