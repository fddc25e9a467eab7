import { computed } from 'vue'
import type { FilterMenu } from '@/components/filters/filterBar.vue'
import { useCategoryOptions } from '@/components/rows/useCategoryOptions'

/** A menu of the book's categories of a type: all of them, or one. */
export function useCategoryMenu(category_type: string) {
  const found = useCategoryOptions(category_type, undefined, [{ label: '全部', value: 0 }])
  return computed((): FilterMenu => {
    const options = found.value.length ? found.value : [{ label: '全部分类', value: 0 }]
    return { title: '全部分类', groups: [{ key: 'category_id', options }] }
  })
}
