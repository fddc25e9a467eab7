import { callService } from '@/common/serviceClient'
import { CategoryServiceUrl } from '@/shared/services'
import type { CategoryNode, TreeType } from './categoryTree'

/** The categories to choose from, with those that nobody can change; undefined when they could not be had. */
export async function loadCategoryTree(category_type: TreeType, overlay = false) {
  const fields = { category_type, unclassified: 1 }
  const reply = await callService(CategoryServiceUrl, 'GetMultiCategoryList', fields, {
    overlay,
    failed: 'silent',
  })
  return reply ? ((reply.MultiCategoryList || []) as CategoryNode[]) : undefined
}
