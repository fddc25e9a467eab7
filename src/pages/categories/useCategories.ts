import { type CategoryType, categoryTypes } from '@/shared/categoryTypes'
import type { Fields } from '@/common/serviceClient'
import { CategoryServiceUrl } from '@/shared/services'
import { type List, usePagedList } from '@/components/pagedList/usePagedList'

export interface Category {
  /** What records keep of the category. */
  category_id: number
  category_name: string
  /** What its second level names as its parent. */
  id?: number
  have_child?: number | string
  sort_id?: number
  add_time?: string
  /** 2: hidden. */
  status?: number | string
}

/** The type that a page was opened for. */
export const categoryTypeOf = ({ classifyType }: Record<string, string>): CategoryType =>
  categoryTypes[Number(classifyType)] ?? categoryTypes[1]!

/** What the button that adds an entry to a list of this title is called. */
export const addLabel = (title: string) => `新增${title.replace(/管理$/, '')}`

/** One level of a type's categories, the first without a parent; a change of any reloads them. */
export const useCategories = (
  { type, levels }: CategoryType,
  parent_id?: number,
  more = (): Fields => ({}),
): List<Category> =>
  usePagedList({
    service: CategoryServiceUrl,
    action: 'GetCategoryList',
    rows: 'CategoryList',
    size: Infinity,
    fields: () => ({ category_type: type, ...(levels && { parent_id }), ...more() }),
    flags: 'sync_classify',
    overlay: false,
    refused: { state: 'keep', toast: false },
    failed: 'silent',
  })
