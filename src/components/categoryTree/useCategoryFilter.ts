import { computed, ref } from 'vue'
import { onFlag } from '@/common/flags'
import type { FilterMenu } from '../filters/filterBar.vue'
import { type CategoryNode, categoryOptions, type TreeType } from './categoryTree'
import { loadCategoryTree } from './loadCategoryTree'

/** The menu of a list of products that narrows it to a category, as they are now. */
export function useCategoryFilter(type: TreeType = 'producttype') {
  const tree = ref<CategoryNode[]>([])
  const load = async () => (tree.value = (await loadCategoryTree(type)) ?? tree.value)
  void load()
  onFlag('sync_Category', load)
  return computed((): FilterMenu => ({
    title: '产品分类',
    groups: [{ key: 'category_id', options: categoryOptions(tree.value) }],
  }))
}
