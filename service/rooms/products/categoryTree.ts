import { type Actions, type Context, everybody } from '../../actions'
import { listOf, refuse, type Book, type Right } from '../../books'
import { rewriteReferences } from '../../books/references'
import { category, type Category } from '../categories/kinds'

// Products and services are filed on up to three levels.

const modules = {
  producttype: 'producttype_category_list',
  servicetype: 'servicetype_category_list',
} as const
type TreeType = keyof typeof modules
const typeOf = (type = ''): TreeType => (type in modules ? (type as TreeType) : refuse('没有这种分类'))

const all = (book: Book, category_type: TreeType) =>
  book.all(category, { where: { category_type }, order: 'sort_id' })
const below = (rows: Category[], parent_id: number) => rows.filter((each) => each.parent_id === parent_id)

/** A category with all that lie below it, for lists that are filtered by it. */
export function withBelow(book: Book, id: string | number | undefined): number[] | undefined {
  const top = Number(id) > 0 && book.find(category, id)
  if (!top) return
  const rows = all(book, typeOf(top.category_type))
  const ids = (each: Category): number[] => [each.id, ...below(rows, each.branch_id).flatMap(ids)]
  return ids(top)
}

/** The names from the first level down to a category: 食品->饮料->茶. */
export function pathsOf(book: Book): (id: number) => string {
  const rows = (Object.keys(modules) as TreeType[]).flatMap((type) => all(book, type))
  const pathOf = (each?: Category): string[] =>
    each ? [...pathOf(rows.find(({ branch_id }) => branch_id === each.parent_id)), each.category_name] : []
  return (id) => pathOf(rows.find((each) => each.id === id)).join('->')
}

/** Where products are filed whose category was deleted. Every book has it; nobody can change it. */
export const defaultCategory = (book: Book, category_type: TreeType): Category =>
  book.first(category, { category_type, is_sys: 1 }) ??
  book.save(category, {
    category_type,
    category_name: '默认分类',
    is_sys: 1,
    branch_id: book.nextId(),
    status: 1,
  })

interface Node {
  category_id?: number | string
  category_name?: string
  sort_id?: number | string
  is_delete?: number | string
  child_data?: unknown
}

const shown = (rows: Category[], parent_id = 0): object[] =>
  below(rows, parent_id).map(({ id, branch_id, category_name, sort_id }) => ({
    category_id: id,
    category_name,
    sort_id,
    is_delete: 0,
    is_select: 0,
    child_data: shown(rows, branch_id),
  }))

/** Whoever keeps products may add to their categories; the rest belongs to those who keep either. */
const need = (type: TreeType, { may }: Context, operation: 'add' | 'edit' | 'delete') => {
  const rights: Right[] = [`${modules[type]}.${operation}`, `stock_product_list.${operation}`]
  if (!rights.some(may)) refuse('暂无该权限')
}

export const CategoryService: Actions = {
  GetMultiCategoryList: everybody(({ category_type, unclassified }, { book }) => {
    const rows = all(book, typeOf(category_type))
    const own = rows.filter(({ is_sys }) => !is_sys)
    const rest = unclassified === '1' ? rows.filter(({ is_sys }) => is_sys) : []
    return { MultiCategoryList: [...shown(own), ...shown(rest)] }
  }),

  /** Stores the whole tree. A node that it lacks stays: somebody else may have added it meanwhile. */
  SaveMultiCategory: everybody(({ category_type, category_list }, context) => {
    const { book } = context
    const type = typeOf(category_type)
    const gone: Category[] = []
    const save = (list: unknown, parent_id: number, level: number): void => {
      const nodes: Node[] = listOf(list, '分类')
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
      rewriteReferences(book.whole, old.id, (part, key) => {
        part[key] = id
        if ('category_name' in part) part.category_name = category_name
      })
      book.remove(category, old.id)
    }
  }),
}
