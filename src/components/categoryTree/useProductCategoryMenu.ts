import { computed, ref } from 'vue'
import { onReloadFlag } from '@/common/flags'
import type { FilterMenu } from '../filters/filterBar.vue'
import { type CategoryNode, toCategoryFilterOptions, type ProductCategoryType } from './categoryTree'
import { loadCategoryTree } from './loadCategoryTree'

/**
 * Returns a filter menu with the categories of products or services, as a computed ref. The menu filters by the request
 * field `category_id`, and reloads when the user has changed the categories.
 */
export function useProductCategoryMenu(type: ProductCategoryType = 'producttype') {
  const tree = ref<CategoryNode[]>([])
  const load = async () => (tree.value = (await loadCategoryTree(type)) ?? tree.value)
  void load()
  onReloadFlag('sync_Category', load)
  return computed((): FilterMenu => ({
    title: '产品分类',
    groups: [{ key: 'category_id', options: toCategoryFilterOptions(tree.value) }],
  }))
}
