import { computed } from 'vue'
import type { FilterMenu } from '@/components/filters/filterBar.vue'
import { useCategoryOptions } from '@/components/rows/useCategoryOptions'

/**
 * Returns a filter menu with all categories of a type, as a computed ref. The menu filters by the request field
 * `category_id`.
 */
export function useCategoryMenu(category_type: string) {
  const categories = useCategoryOptions(category_type, undefined, [{ label: '全部', value: 0 }])
  return computed((): FilterMenu => {
    const options = categories.value.length ? categories.value : [{ label: '全部分类', value: 0 }]
    return { title: '全部分类', groups: [{ key: 'category_id', options }] }
  })
}
