import { type CategoryType, categoryTypes, categoryTypeCodes } from '@/shared/categoryTypes'
import type { Fields } from '@/common/serviceClient'
import { CategoryServiceUrl } from '@/shared/services'
import { type List, usePagedList } from '@/components/pagedList/usePagedList'

export interface Category {
  /** Id that records store. */
  category_id: number
  category_name: string
  /** Id that its second-level categories have as `parent_id`. */
  id?: number
  have_child?: number | string
  sort_id?: number
  add_time?: string
  /** A code from `categoryStatuses`. */
  status?: number | string
}

/** Returns the category type of a page by its query (`classifyType`), or the income categories. */
export const getCategoryType = ({ classifyType }: Record<string, string>): CategoryType =>
  categoryTypes[Number(classifyType)] ?? categoryTypes[categoryTypeCodes.income]!

/** Returns the label of the button that adds an entry, by the title of the list. */
export const addLabel = (title: string) => `新增${title.replace(/管理$/, '')}`

/**
 * Loads the categories of a type, for `<PagedList>`.
 * - `parent_id`: loads the subcategories of this category. By default, loads the first level.
 * - `moreFields` returns further request fields, such as a search keyword.
 */
export const useCategories = (
  { type, levels }: CategoryType,
  parent_id?: number,
  moreFields = (): Fields => ({}),
): List<Category> =>
  usePagedList({
    service: CategoryServiceUrl,
    action: 'GetCategoryList',
    rows: 'CategoryList',
    size: Infinity,
    fields: () => ({ category_type: type, ...(levels && { parent_id }), ...moreFields() }),
    flags: 'sync_classify',
    overlay: false,
    refused: { state: 'keep', toast: false },
    failed: 'silent',
  })
