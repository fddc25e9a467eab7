import { isDeepStrictEqual } from 'node:util'
import { type CategoryType, categoryTypes } from '../../../src/shared/categoryTypes'
import { type Actions, type Context, signedInAction, actionWithRight } from '../../actions'
import { type Book, type Right, allowedActions, refuse, user } from '../../core'
import { nameFieldFor, rewriteReferences } from '../../core/references'
import { type Category, category, tag } from '../../records/basics/categories'
import { payTypes, removePayType } from '../../records/basics/payTypes'
import { usualOf } from '../../records/basics/usual'

const byType = new Map(Object.values(categoryTypes).map((each) => [each.type, each]))
const typeOf = (category_type?: string): CategoryType =>
  byType.get(category_type ?? '') ?? refuse('没有这种分类')

/** Whoever may enter the records that use a category may add one; the rest belongs to those who keep the list. */
function may(context: Context, type: CategoryType, operation: 'add' | 'edit' | 'delete'): boolean {
  if (!type.module || context.hasRight(`${type.module}.${operation}`)) return true
  return operation === 'add' && !!type.usedIn && context.hasRight(`${type.usedIn}.add`)
}
const need = (...asked: Parameters<typeof may>) => void (may(...asked) || refuse('暂无该权限'))

const find = (book: Book, { type }: CategoryType, id: string | undefined): Category => {
  const found = book.get(category, id)
  return found.category_type === type ? found : refuse('数据不存在或已被删除')
}
/** Those below one, also where the user may not see them. */
const childrenOf = (book: Book, { category_type, branch_id }: Category) =>
  book.unrestricted.all(category, { where: { category_type, parent_id: branch_id } })

/** Where the records of a category are filed: the first level and, for a second-level one, the second. */
const placeOf = (book: Book, each: Category): [Category, Category?] =>
  each.parent_id ? [book.unrestricted.first(category, { branch_id: each.parent_id })!, each] : [each]

/** Files every record of a category where another one stands now; also after the category itself was changed. */
function refile(book: Book, from: Category, to: Category): void {
  const [first, second] = placeOf(book, to)
  const put = (part: Record<string, unknown>, key: string, chosen?: Category) => {
    if (!(key in part)) return
    part[key] = chosen?.id ?? 0
    if (nameFieldFor(key) in part) part[nameFieldFor(key)] = chosen?.category_name ?? ''
  }
  rewriteReferences(book.unrestricted, from.id, (part, key) => {
    if (key === 'data_id') return void Object.assign(part, { data_id: to.id, data_name: to.category_name })
    const [level1, level2] = key.endsWith('2') ? [key.slice(0, -1), key] : [key, `${key}2`]
    const keeps = key === level1 && part[level2] // a second level, which has moved along
    put(part, level1, first)
    if (!keeps) put(part, level2, second)
  })
}

/** Whoever works with a category alone works with the one that took its place. */
function followInScopes({ company, book }: Context, from: Category, to: Category): void {
  for (const { id, scopes } of company.all(user)) {
    const scope = scopes[book.id]
    if (!scope) continue
    const classes = Object.entries(scope.classes).map(([name, chosen]) => {
      const rest = chosen.items.filter(({ data_id }) => data_id !== from.id && data_id !== to.id)
      const isFor = chosen.mode !== 2 && chosen.items.some(({ data_id }) => data_id === from.id)
      return [
        name,
        isFor ? { ...chosen, items: [...rest, { data_id: to.id, data_name: to.category_name }] } : chosen,
      ]
    })
    const followed = { ...scope, classes: Object.fromEntries(classes) }
    if (!isDeepStrictEqual(followed, scope))
      company.patch(user, id, { scopes: { ...scopes, [book.id]: followed } })
  }
}

const shown = (each: Category, parents: Set<number>) => ({
  ...each,
  id: each.branch_id,
  category_id: each.id,
  have_child: parents.has(each.branch_id) ? 1 : 0,
})

export const CategoryService = {
  GetCategoryList: signedInAction(({ category_type, status, keyword, parent_id }, { book, user }) => {
    if (category_type === 'paytype') return { CategoryList: payTypes(book, user, keyword) }

    const { levels } = typeOf(category_type)
    const level = levels && { parent_id: Number(parent_id) || 0 }
    const parents = levels ? book.all(category, { where: { category_type } }) : []
    const withChild = new Set(parents.map((each) => each.parent_id))
    const { income_category_id, expenditure_category_id, sponsor_id } = usualOf(book, user.id)
    const chosen = [income_category_id, expenditure_category_id, sponsor_id]
    return {
      CategoryList: book
        .all(category, { where: { category_type, status, ...level }, keyword, order: 'sort_id' })
        .map((each) => ({ ...shown(each, withChild), is_default: chosen.includes(each.id) ? 1 : 0 })),
    }
  }),

  GetCategoryInfo: signedInAction(({ category_type, category_id }, context) => {
    const type = typeOf(category_type)
    const found = find(context.book, type, category_id)
    const children = childrenOf(context.book, found).length > 0
    const flag = (open: unknown) => (open ? '1' : '0')
    const open = allowedActions(context.book, category, found, context.hasRight, type.module)
    const [edit, own] = [open.edit === '1', !found.is_sys]
    return {
      CategoryInfo: {
        ...shown(found, new Set(children ? [found.branch_id] : [])),
        action_list: {
          delete: flag(own && !children && open.delete === '1'),
          edit: flag(edit),
          merge: flag(own && edit),
          move: flag(own && edit && type.levels && !children),
          child: flag(type.levels && !found.parent_id),
        },
      },
    }
  }),

  SaveCategory: signedInAction((fields, context) => {
    const { book } = context
    const type = typeOf(fields.category_type)
    const old = Number(fields.category_id) > 0 ? find(book, type, fields.category_id) : undefined
    need(context, type, old ? 'edit' : 'add')
    const { category_name = old?.category_name, sort_id, status = old?.status ?? 1 } = fields
    if (!category_name?.trim()) refuse('名称不能为空')

    if (!old) {
      const parent_id = (type.levels && Number(fields.parent_id)) || 0
      if (
        parent_id &&
        !book.first(category, { category_type: type.type, branch_id: parent_id, parent_id: 0 })
      )
        refuse('一级分类不存在或已被删除')
      book.save(category, { category_type: type.type, parent_id, category_name, sort_id, status })
      return
    }
    // Its level is changed by moving it, never by saving what a form still remembers.
    const name = old.is_sys ? old.category_name : category_name
    book.save(category, { category_name: name, sort_id, status }, old.id)
  }),

  DeleteCategory: signedInAction(({ category_type, category_id }, context) => {
    const { book } = context
    if (category_type === 'paytype') {
      context.requireRight('payment_account.add')
      return removePayType(book, category_id)
    }
    const type = typeOf(category_type)
    need(context, type, 'delete')
    const old = find(book, type, category_id)
    if (old.is_sys) refuse('系统固定分类不能删除')
    if (childrenOf(book, old).length) refuse('请先删除该分类下的二级分类')
    book.remove(category, old.id)
  }),

  MergeCategory: signedInAction(({ category_type, category_id, to_category_id }, context) => {
    const { book } = context
    const type = typeOf(category_type)
    need(context, type, 'edit')
    const [from, to] = [find(book, type, category_id), find(book, type, to_category_id)]
    const [first] = placeOf(book, to)
    if (from.is_sys) refuse('系统固定分类不能合并')
    if (from.id === to.id || from.id === first.id) refuse('待合并分类不能与目标分类一致')
    for (const child of childrenOf(book, from)) book.patch(category, child.id, { parent_id: first.branch_id })
    refile(book, from, to)
    followInScopes(context, from, to)
    book.remove(category, from.id)
  }),

  MoveCategory: signedInAction(({ category_type, category_id, to_category_id }, context) => {
    const { book } = context
    const type = typeOf(category_type)
    need(context, type, 'edit')
    const [from, to] = [find(book, type, category_id), find(book, type, to_category_id)]
    if (from.is_sys) refuse('系统固定分类不能移动')
    if (!type.levels || to.parent_id) refuse('只能移动到一级分类下')
    if (from.id === to.id) refuse('待移动分类不能与目标分类一致')
    if (childrenOf(book, from).length) refuse('该分类下有二级分类,不能移动')
    refile(book, from, book.patchAsUser(category, from.id, { parent_id: to.branch_id }))
  }),
} satisfies Actions

/** Whoever enters bills keeps their tags. */
const ofBills: Right[] = ['income_list.add', 'expenditure_list.add']

export const FinanceService = {
  GetTagsList: signedInAction((fields, { book }) => {
    const { rows, count } = book.list(tag, { order: 'sort_id', page: fields })
    return { TagsList: rows, RecordCount: count }
  }),
  GetTagsInfo: signedInAction(({ tag_id }, { book }) => ({ TagInfo: book.get(tag, tag_id) })),
  SaveTags: actionWithRight(ofBills, (fields, { book }) => {
    const { title } = book.save(tag, fields, fields.tag_id)
    if (title.includes(',')) refuse('名称不能包含逗号')
  }),
  DeleteTags: actionWithRight(ofBills, ({ tag_id }, { book }) => book.remove(tag, tag_id)),
} satisfies Actions
