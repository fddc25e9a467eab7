import { ref } from 'vue'
import { type Fields, ask } from '@/common/serviceClient'
import { CategoryServiceUrl } from '@/common/settings'

export interface Option {
  label: string
  value: number
}

/** The entries of one of the book's lists of names; undefined when they could not be had. */
export async function categoryOptions(
  category_type: string,
  more: Fields = {},
): Promise<Option[] | undefined> {
  const quiet = { refused: 'silent', failed: 'silent' } as const
  const reply = await ask(CategoryServiceUrl, 'GetCategoryList', { category_type, ...more }, quiet)
  const rows: { category_id: number; category_name: string }[] | undefined =
    reply && (reply.CategoryList || [])
  return rows?.map(({ category_id, category_name }) => ({ label: category_name, value: category_id }))
}

/** The same to choose from, after "全部"; empty until it has arrived. */
export function useCategoryOptions(category_type: string, more?: Fields) {
  const options = ref<Option[]>([])
  void categoryOptions(category_type, more).then((found) => {
    if (found) options.value = [{ label: '全部', value: 0 }, ...found]
  })
  return options
}
