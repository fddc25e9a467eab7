import { type Actions, type Context, signedInAction } from '../../actions'
import { type Right, parseList, refuse } from '../../core'
import { rewriteReferences } from '../../core/references'
import { type Category, category } from '../../records/basics/categories'
import { modules, type TreeType, typeOf, all, below, defaultCategory } from '../../records/goods/categoryTree'

interface Node {
  category_id?: number | string
  category_name?: string
  sort_id?: number | string
  is_delete?: number | string
  child_data?: unknown
}

interface Shown {
  category_id: number
  category_name: string
  sort_id: number
  is_delete: 0
  is_select: 0
  child_data: Shown[]
}
const shown = (rows: Category[], parent_id = 0): Shown[] =>
  below(rows, parent_id).map(({ id, branch_id, category_name, sort_id }) => ({
    category_id: id,
    category_name,
    sort_id,
    is_delete: 0,
    is_select: 0,
    child_data: shown(rows, branch_id),
  }))

const inOneList = (nodes: Shown[], above = ''): Pick<Shown, 'category_id' | 'category_name'>[] =>
  nodes.flatMap(({ category_id, category_name, child_data }) => {
    const path = above + category_name
    return [{ category_id, category_name: path }, ...inOneList(child_data, `${path}->`)]
  })

/** Whoever keeps products may add to their categories; the rest belongs to those who keep either. */
const need = (type: TreeType, { hasRight }: Context, operation: 'add' | 'edit' | 'delete') => {
  const rights: Right[] = [`${modules[type]}.${operation}`, `stock_product_list.${operation}`]
  if (!rights.some(hasRight)) refuse('暂无该权限')
}

export const CategoryService = {
  GetMultiCategoryList: signedInAction(({ category_type, unclassified }, { book }) => {
    const rows = all(book, typeOf(category_type))
    const own = rows.filter(({ is_sys }) => !is_sys)
    const rest = unclassified === '1' ? rows.filter(({ is_sys }) => is_sys) : []
    return { MultiCategoryList: [...shown(own), ...shown(rest)] }
  }),

  /** The same in one list, each by its path. */
  SelectMultiCategory: signedInAction(({ category_type }, { book }) => ({
    MultiCategoryList: inOneList(shown(all(book, typeOf(category_type)))),
  })),

  /** Stores the whole tree. A node that it lacks stays: somebody else may have added it meanwhile. */
  SaveMultiCategory: signedInAction(({ category_type, category_list }, context) => {
    const { book } = context
    const type = typeOf(category_type)
    const gone: Category[] = []
    const save = (list: unknown, parent_id: number, level: number): void => {
      const nodes: Node[] = parseList(list, '分类')
      if (nodes.length && level > 3) refuse('分类最多三级')
      for (const { category_id, category_name = '', sort_id = '', is_delete, child_data = [] } of nodes) {
        const old = Number(category_id) > 0 ? book.get(category, category_id) : undefined
        if (old && (old.category_type !== type || old.is_sys)) refuse('数据不存在或已被删除')
        if (Number(is_delete) === 1) {
          save(child_data, old?.branch_id ?? 0, level + 1)
          if (old) gone.push(old)
          continue
        }
        const place = {
          category_type: type,
          parent_id,
          branch_id: old?.branch_id ?? book.nextId(),
          status: 1,
        }
        const same = old?.category_name === category_name && `${old.sort_id}` === `${sort_id}`
        if (!same) {
          need(type, context, old ? 'edit' : 'add')
          book.save(category, { category_name, sort_id, ...(!old && place) }, old?.id)
        }
        save(child_data, place.branch_id, level + 1)
      }
    }
    save(category_list, 0, 1)

    for (const old of gone) {
      need(type, context, 'delete')
      // What others have added below it meanwhile moves up.
      for (const child of below(all(book, type), old.branch_id))
        book.patch(category, child.id, { parent_id: old.parent_id })
      const { id, category_name } = defaultCategory(book, type)
      rewriteReferences(book.unrestricted, old.id, (part, key) => {
        part[key] = id
        if ('category_name' in part) part.category_name = category_name
      })
      book.remove(category, old.id)
    }
  }),
} satisfies Actions
