import { reactive } from 'vue'
import { isSameValue } from '@/common/numbers'
import type { FilterMenu } from '@/components/filters/filterBar.vue'
import { fetchCategoryOptions } from '@/components/rows/useCategoryOptions'

const allValue = -1

/**
 * Returns the filters for a list of counterparties, as a reactive object:
 * - `keyword` is the search text.
 * - `menus` are the drop-down menus for tag and group, `selectedOptions` the selected values.
 * - `fields()` returns the request fields.
 *
 * Parameters:
 * - `all` contains the labels for "all tags" and "all groups".
 * - `tag` is the name of the tag to select at first.
 */
export function useCounterpartyFilters({ all = ['全部', '全部'], tag = '' } = {}) {
  const filters = reactive({
    keyword: '',
    selectedOptions: { customer_type: allValue, category_id: allValue } as Record<string, string | number>,
    menus: [
      menu('身份标签', 'customer_type', '全部'),
      menu('来往单位分类', 'category_id', '全部分类'),
    ] as FilterMenu[],
    fields: () => ({
      keyword: filters.keyword || undefined,
      customer_type: selectedValue('customer_type'),
      category_id: selectedValue('category_id'),
    }),
  })
  const selectedValue = (key: string) =>
    isSameValue(filters.selectedOptions[key], allValue) ? undefined : filters.selectedOptions[key]

  /** Loads the options of a menu and adds one for all counterparties. Returns undefined if that fails. */
  async function loadOptions(menuIndex: number, category_type: string) {
    const options = await fetchCategoryOptions(category_type)
    const allOption = { value: allValue, label: all[menuIndex]! }
    if (options) filters.menus[menuIndex]!.groups[0]!.options = [allOption, ...options]
    return options
  }
  async function loadTags() {
    const tags = await loadOptions(0, 'customertype')
    const preselected = tags?.findLast(({ label }) => label === tag)
    if (preselected) filters.selectedOptions.customer_type = preselected.value
  }
  void loadTags()
  void loadOptions(1, 'customergroup')
  return filters
}

const menu = (title: string, key: string, label: string): FilterMenu => ({
  title,
  groups: [{ key, options: [{ value: allValue, label }] }],
})
