import { ref } from 'vue'
import { categoryRows } from '@/common/companyRecords'
import type { Fields } from '@/common/serviceClient'

export interface Option {
  label: string
  value: number
}

/** The entries of one of the book's lists of names, to choose from; undefined when they could not be had. */
export async function categoryOptions(category_type: string, more?: Fields): Promise<Option[] | undefined> {
  const rows = await categoryRows(category_type, more)
  return rows?.map(({ category_id, category_name }) => ({ label: category_name, value: category_id }))
}

/** The same for a row; empty until they have arrived. `before` stands first: in a search form, what asks for all. */
export function useCategoryOptions(category_type: string, more?: Fields, before: Option[] = []) {
  const options = ref<Option[]>([])
  void categoryOptions(category_type, more).then((found) => {
    if (found) options.value = [...before, ...found]
  })
  return options
}
