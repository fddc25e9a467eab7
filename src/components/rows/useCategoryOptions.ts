import { ref } from 'vue'
import { fetchCategories } from '@/common/companyCache'
import { categoryTypes } from '@/shared/categoryTypes'
import { onReloadFlag } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'

export interface Option {
  label: string
  value: number
}

/**
 * Fetches the categories of a type, such as 'incometype', as options. `filter` contains additional request fields, such as
 * `{ status: categoryStatuses.shown }`. Returns undefined if the request fails.
 */
export async function fetchCategoryOptions(
  category_type: string,
  filter?: Fields,
): Promise<Option[] | undefined> {
  const rows = await fetchCategories(category_type, filter)
  return rows?.map(({ category_id, category_name }) => ({ label: category_name, value: category_id }))
}

/**
 * Returns the categories of a type, such as 'incometype', as a ref of options. The options reload when the user has changed
 * the categories. `filter` contains additional request fields. `firstOptions` come before the categories, such as "all".
 */
export function useCategoryOptions(category_type: string, filter?: Fields, firstOptions: Option[] = []) {
  const options = ref<Option[]>([])
  async function load() {
    const loaded = await fetchCategoryOptions(category_type, filter)
    if (loaded) options.value = [...firstOptions, ...loaded]
  }
  void load()
  const categoryType = Object.values(categoryTypes).find(({ type }) => type === category_type)
  if (categoryType) onReloadFlag(categoryType.flags, load)
  return options
}
