import { isSameValue } from '@/common/numbers'
import type { FilterMenu } from './filterBar.vue'

/** Builds a menu for `<FilterBar>` with one group of options. `key` is the request field. The first option means "all". */
export const filterMenu = (
  title: string,
  key: string,
  ...options: [value: number | string, label: string][]
): FilterMenu => ({
  title,
  groups: [{ key, options: options.map(([value, label]) => ({ value, label })) }],
})

/** Converts the values of a `<FilterBar>` into request fields, by the keys of its groups. Groups whose first option is selected are left out. */
export const filterRequestFields = (menus: FilterMenu[], values: Record<string, number | string>) =>
  Object.fromEntries(
    menus
      .flatMap(({ groups }) => groups)
      .map(({ key, options }) => [
        key,
        isSameValue(values[key] ?? options[0]?.value, options[0]?.value) ? undefined : values[key],
      ]),
  )
