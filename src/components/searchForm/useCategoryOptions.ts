import { ref } from 'vue'
import { type Fields, ask } from '@/common/serviceClient'
import { CategoryServiceUrl } from '@/common/settings'

export interface Option {
  label: string
  value: number
}

/** A list of categories to choose from, after "全部"; empty until it has arrived. */
export function useCategoryOptions(category_type: string, more: Fields = {}) {
  const options = ref<Option[]>([])
  async function load() {
    const quiet = { refused: 'silent', failed: 'silent' } as const
    const reply = await ask(CategoryServiceUrl, 'GetCategoryList', { category_type, ...more }, quiet)
    if (!reply) return
    const rows: { category_id: number; category_name: string }[] = reply.CategoryList || []
    options.value = [
      { label: '全部', value: 0 },
      ...rows.map(({ category_id, category_name }) => ({ label: category_name, value: category_id })),
    ]
  }
  void load()
  return options
}
