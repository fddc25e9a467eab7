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
 * Returns the request fields for the options that the user has selected in a `<FilterBar>`. A field is undefined if its
 * first option ("all") is selected.
 * - `selectedOptions`: the selected value of each field, such as `{ status: 2 }`
 */
export const filterRequestFields = (menus: FilterMenu[], selectedOptions: Record<string, number | string>) =>
  Object.fromEntries(
    menus
      .flatMap(({ groups }) => groups)
      .map(({ key, options }) => {
        const allValue = options[0]?.value
        const selectedValue = selectedOptions[key] ?? allValue
        return [key, isSameValue(selectedValue, allValue) ? undefined : selectedValue]
      }),
  )
