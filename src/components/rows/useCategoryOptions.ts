import { ref } from 'vue'
import { fetchCategories } from '@/common/companyCache'
import { categoryTypes } from '@/shared/categoryTypes'
import { onFlag } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'

export interface Option {
  label: string
  value: number
}

/** The entries of one of the book's lists of names, to choose from; undefined when they could not be had. */
export async function categoryOptions(category_type: string, more?: Fields): Promise<Option[] | undefined> {
  const rows = await fetchCategories(category_type, more)
  return rows?.map(({ category_id, category_name }) => ({ label: category_name, value: category_id }))
}

/**
 * The same for a row; empty until they have arrived, and asked for again when the user comes back from changing them.
 * `before` stands first: in a search form, what asks for all.
 */
export function useCategoryOptions(category_type: string, more?: Fields, before: Option[] = []) {
  const options = ref<Option[]>([])
  async function list() {
    const found = await categoryOptions(category_type, more)
    if (found) options.value = [...before, ...found]
  }
  void list()
  const changed = Object.values(categoryTypes).find(({ type }) => type === category_type)
  if (changed) onFlag(changed.flags, list)
  return options
}
