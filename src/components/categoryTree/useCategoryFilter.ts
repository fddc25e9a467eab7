import { computed, ref } from 'vue'
import { onFlag } from '@/common/flags'
import type { FilterMenu } from '../filters/filterBar.vue'
import { type CategoryNode, toCategoryFilterOptions, type ProductCategoryType } from './categoryTree'
import { loadCategoryTree } from './loadCategoryTree'

/**
 * Returns the filter menu "产品分类" (`category_id`) as a computed ref, for a list of products or services. It loads the
 * categories, and loads them again when the user has changed them.
 */
export function useCategoryFilter(type: ProductCategoryType = 'producttype') {
  const tree = ref<CategoryNode[]>([])
  const load = async () => (tree.value = (await loadCategoryTree(type)) ?? tree.value)
  void load()
  onFlag('sync_Category', load)
  return computed((): FilterMenu => ({
    title: '产品分类',
    groups: [{ key: 'category_id', options: toCategoryFilterOptions(tree.value) }],
  }))
}
