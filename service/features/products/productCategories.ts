import { categoryStatuses } from '../../../src/shared/categoryTypes'
import { type Actions, type Context, signedInAction } from '../../actions'
import { type Book, type Right, parseList, refuse } from '../../core'
import { rewriteReferences } from '../../core/references'
import { type Category, category } from '../../records/masterData/categories'
import {
  categoryModules,
  type ProductCategoryType,
  requireCategoryType,
  listCategories,
  childCategories,
  findOrCreateDefaultCategory,
} from '../../records/goods/productCategories'

interface SentNode {
  category_id?: number | string
  category_name?: string
  sort_id?: number | string
  is_delete?: number | string
  child_data?: unknown
}

interface CategoryNode {
  category_id: number
  category_name: string
  sort_id: number
  is_delete: 0
  is_select: 0
  child_data: CategoryNode[]
}
const toTree = (rows: Category[], parent_id = 0): CategoryNode[] =>
  childCategories(rows, parent_id).map(({ id, branch_id, category_name, sort_id }) => ({
    category_id: id,
    category_name,
    sort_id,
    is_delete: 0,
    is_select: 0,
    child_data: toTree(rows, branch_id),
  }))

const flattenTree = (
  nodes: CategoryNode[],
  parentPath = '',
): Pick<CategoryNode, 'category_id' | 'category_name'>[] =>
  nodes.flatMap(({ category_id, category_name, child_data }) => {
    const path = parentPath + category_name
    return [{ category_id, category_name: path }, ...flattenTree(child_data, `${path}->`)]
  })

/** Refuses users without the right to these categories or to products. */
const requireCategoryRight = (
  type: ProductCategoryType,
  { hasRight }: Context,
  operation: 'add' | 'edit' | 'delete',
) => {
  const rights: Right[] = [`${categoryModules[type]}.${operation}`, `stock_product_list.${operation}`]
  if (!rights.some(hasRight)) refuse('暂无该权限')
}

/** Deletes a category. Its products move to the default category. */
function deleteCategory(book: Book, type: ProductCategoryType, deleted: Category): void {
  // Children that other users have added meanwhile move up one level.
  for (const child of childCategories(listCategories(book, type), deleted.branch_id))
    book.patch(category, child.id, { parent_id: deleted.parent_id })
  const { id: defaultId, category_name: defaultName } = findOrCreateDefaultCategory(book, type)
  rewriteReferences(book.withHiddenRecords, deleted.id, (part, key) => {
    part[key] = defaultId
    if ('category_name' in part) part.category_name = defaultName
  })
  book.remove(category, deleted.id)
}

export const CategoryService = {
  GetMultiCategoryList: signedInAction(({ category_type, unclassified }, { book }) => {
    const rows = listCategories(book, requireCategoryType(category_type))
    const custom = rows.filter(({ is_sys }) => !is_sys)
    const defaults = unclassified === '1' ? rows.filter(({ is_sys }) => is_sys) : []
    return { MultiCategoryList: [...toTree(custom), ...toTree(defaults)] }
  }),

  /** The same categories as one list, each with its path as its name. */
  SelectMultiCategory: signedInAction(({ category_type }, { book }) => ({
    MultiCategoryList: flattenTree(toTree(listCategories(book, requireCategoryType(category_type)))),
  })),

  /**
   * Saves a whole tree. Only nodes marked with `is_delete` are deleted: one that is missing may have been added by another
   * user meanwhile.
   */
  SaveMultiCategory: signedInAction(({ category_type, category_list }, context) => {
    const { book } = context
    const type = requireCategoryType(category_type)
    const categoriesToDelete: Category[] = []
    /** Saves the categories of one level, each followed by its children. Collects those to delete. */
    const saveLevel = (list: unknown, { parent_id, level }: { parent_id: number; level: number }): void => {
      const nodes: SentNode[] = parseList(list, '分类')
      if (nodes.length && level > 3) refuse('分类最多三级')
      for (const { category_id, category_name = '', sort_id = '', is_delete, child_data = [] } of nodes) {
        const old = Number(category_id) > 0 ? book.get(category, category_id) : undefined
        if (old && (old.category_type !== type || old.is_sys)) refuse('数据不存在或已被删除')
        if (Number(is_delete) === 1) {
          saveLevel(child_data, { parent_id: old?.branch_id ?? 0, level: level + 1 })
          if (old) categoriesToDelete.push(old)
          continue
        }
        // Children refer to their parent by its `branch_id`.
        const branch_id = old?.branch_id ?? book.nextId()
        const isUnchanged = old?.category_name === category_name && `${old.sort_id}` === `${sort_id}`
        if (!isUnchanged) {
          requireCategoryRight(type, context, old ? 'edit' : 'add')
          const newCategoryFields = {
            category_type: type,
            parent_id,
            branch_id,
            status: categoryStatuses.shown,
          }
          book.save(category, { category_name, sort_id, ...(!old && newCategoryFields) }, old?.id)
        }
        saveLevel(child_data, { parent_id: branch_id, level: level + 1 })
      }
    }
    saveLevel(category_list, { parent_id: 0, level: 1 })
    for (const old of categoriesToDelete) {
      requireCategoryRight(type, context, 'delete')
      deleteCategory(book, type, old)
    }
  }),
} satisfies Actions
