import { callService } from '@/common/serviceClient'
import { CategoryServiceUrl } from '@/shared/services'
import type { CategoryNode, ProductCategoryType } from './categoryTree'

/**
 * Loads the category tree of products ('producttype') or services ('servicetype'). Returns undefined if the request fails.
 * `overlay`: blocks the screen until the tree is loaded.
 */
export async function loadCategoryTree(category_type: ProductCategoryType, { overlay = false } = {}) {
  const fields = { category_type, unclassified: 1 }
  const reply = await callService(CategoryServiceUrl, 'GetMultiCategoryList', fields, {
    overlay,
    failed: 'silent',
  })
  return reply ? ((reply.MultiCategoryList || []) as CategoryNode[]) : undefined
}
