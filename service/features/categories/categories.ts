import { isDeepStrictEqual } from 'node:util'
import { type CategoryType, categoryTypes, categoryStatuses } from '../../../src/shared/categoryTypes'
import { scopeModes } from '../../../src/shared/users'
import { type Actions, type Context, signedInAction, actionWithRight } from '../../actions'
import { type Book, type Right, allowedActions, refuse, user } from '../../core'
import { nameFieldFor, rewriteReferences } from '../../core/references'
import { type Category, category, tag } from '../../records/masterData/categories'
import { listAccountsAsCategories, removeAccount } from '../../records/masterData/accountList'
import { employee } from '../../records/masterData/staff'
import { getUserBookDefaults } from '../../records/masterData/userBookDefaults'

const categoryTypesByName = new Map(Object.values(categoryTypes).map((type) => [type.type, type]))
const requireCategoryType = (category_type?: string): CategoryType =>
  categoryTypesByName.get(category_type ?? '') ?? refuse('没有这种分类')

/**
 * Returns whether the user can change the categories of a type. To add one, the right to enter records that use it is
 * enough.
 */
function canChangeCategories(
  context: Context,
  type: CategoryType,
  operation: 'add' | 'edit' | 'delete',
): boolean {
  if (!type.module || context.hasRight(`${type.module}.${operation}`)) return true
  return operation === 'add' && !!type.usedIn && context.hasRight(`${type.usedIn}.add`)
}
const requireCategoryRight = (...args: Parameters<typeof canChangeCategories>) =>
  void (canChangeCategories(...args) || refuse('暂无该权限'))

/** Finds a category of a type, or refuses. */
const getCategory = (book: Book, { type }: CategoryType, id: string | undefined): Category => {
  const record = book.get(category, id)
  return record.category_type === type ? record : refuse('数据不存在或已被删除')
}
/** Returns the second-level categories of a category, also those that the user can't see. */
const listChildren = (book: Book, { category_type, branch_id }: Category) =>
  book.withHiddenRecords.all(category, { where: { category_type, parent_id: branch_id } })

/**
 * Returns the first and second level under which the records of a category are stored. The second is missing for a
 * first-level category.
 */
const categoryPath = (book: Book, record: Category): [Category, Category?] =>
  record.parent_id
    ? [book.withHiddenRecords.first(category, { branch_id: record.parent_id })!, record]
    : [record]

/**
 * Changes all references to a category into references to another one, with names and both levels. Also used after a
 * category has moved (`from` and `to` are the same one then).
 */
function reassignRecords(book: Book, from: Category, to: Category): void {
  const [firstLevel, secondLevel] = categoryPath(book, to)
  const setReference = (fields: Record<string, unknown>, key: string, target?: Category) => {
    if (!(key in fields)) return
    fields[key] = target?.id ?? 0
    if (nameFieldFor(key) in fields) fields[nameFieldFor(key)] = target?.category_name ?? ''
  }
  // Calls the function for each field that contains the id of the category, such as `category_id`.
  rewriteReferences(book.withHiddenRecords, from.id, (fields, key) => {
    if (key === 'data_id') {
      fields.data_id = to.id
      fields.data_name = to.category_name
      return
    }
    // The field of the second level has the same name with a 2 at the end.
    const firstLevelKey = key.endsWith('2') ? key.slice(0, -1) : key
    const secondLevelKey = `${firstLevelKey}2`
    // A record in a child of the category keeps its second level, since the child has moved along.
    const belongsToChild = key === firstLevelKey && fields[secondLevelKey]
    setReference(fields, firstLevelKey, firstLevel)
    if (!belongsToChild) setReference(fields, secondLevelKey, secondLevel)
  })
}

/**
 * If users are restricted to a merged category, replaces it by the remaining one. A merged category that was hidden from a
 * user doesn't hide the remaining one.
 */
function updateUserScopes({ company, book }: Context, from: Category, to: Category): void {
  for (const { id, scopes } of company.all(user)) {
    const scope = scopes[book.id]
    if (!scope) continue
    const classes = Object.entries(scope.classes).map(([name, selection]) => {
      const allowsMerged =
        selection.mode !== scopeModes.forbidden && selection.items.some(({ data_id }) => data_id === from.id)
      if (!allowsMerged) return [name, selection]
      const otherItems = selection.items.filter(({ data_id }) => data_id !== from.id && data_id !== to.id)
      const remainingItem = { data_id: to.id, data_name: to.category_name }
      return [name, { ...selection, items: [...otherItems, remainingItem] }]
    })
    const newScope = { ...scope, classes: Object.fromEntries(classes) }
    if (!isDeepStrictEqual(newScope, scope))
      company.patch(user, id, { scopes: { ...scopes, [book.id]: newScope } })
  }
}

const toCategoryReply = (record: Category, parentIds: Set<number>) => ({
  ...record,
  id: record.branch_id,
  category_id: record.id,
  have_child: parentIds.has(record.branch_id) ? 1 : 0,
})

/**
 * Returns the default handler as a category if he is an employee, else an empty list. Forms look for him in the list of
 * handlers. The other employees aren't in this list: pickers load them separately.
 */
function listDefaultEmployee({ book, settings }: Context, sponsor_id: number): Category[] {
  const handler = settings.is_sponsor_include_employee === 1 && book.find(employee, sponsor_id)
  if (!handler) return []
  const { id, real_name: category_name } = handler
  return [{ ...category.defaults, id, branch_id: id, category_name } as Category]
}

export const CategoryService = {
  GetCategoryList: signedInAction(({ category_type, status, keyword, parent_id }, context) => {
    const { book, user } = context
    if (category_type === 'paytype') return { CategoryList: listAccountsAsCategories(book, user, keyword) }

    const { levels: hasSubcategories } = requireCategoryType(category_type)
    const level = hasSubcategories && { parent_id: Number(parent_id) || 0 }
    const sameType = hasSubcategories ? book.all(category, { where: { category_type } }) : []
    const parentIds = new Set(sameType.map((record) => record.parent_id))
    const { income_category_id, expenditure_category_id, sponsor_id } = getUserBookDefaults(book, user.id)
    const defaultIds = [income_category_id, expenditure_category_id, sponsor_id]
    const where = { category_type, status, ...level }
    const categories = book.all(category, { where, keyword, order: 'sort_id' })
    const isForForm = status === String(categoryStatuses.shown) && !keyword
    if (category_type === 'sponsor' && isForForm) categories.push(...listDefaultEmployee(context, sponsor_id))
    return {
      CategoryList: categories.map((record) => ({
        ...toCategoryReply(record, parentIds),
        is_default: defaultIds.includes(record.id) ? 1 : 0,
      })),
    }
  }),

  GetCategoryInfo: signedInAction(({ category_type, category_id }, context) => {
    const type = requireCategoryType(category_type)
    const record = getCategory(context.book, type, category_id)
    const hasChildren = listChildren(context.book, record).length > 0
    const flag = (isAllowed: unknown) => (isAllowed ? '1' : '0')
    const allowed = allowedActions(context.book, category, record, context.hasRight, type.module)
    const canEdit = allowed.edit === '1'
    const isBuiltIn = record.is_sys
    return {
      CategoryInfo: {
        ...toCategoryReply(record, new Set(hasChildren ? [record.branch_id] : [])),
        action_list: {
          delete: flag(!isBuiltIn && !hasChildren && allowed.delete === '1'),
          edit: flag(canEdit),
          merge: flag(!isBuiltIn && canEdit),
          move: flag(!isBuiltIn && canEdit && type.levels && !hasChildren),
          child: flag(type.levels && !record.parent_id),
        },
      },
    }
  }),

  SaveCategory: signedInAction((fields, context) => {
    const { book } = context
    const type = requireCategoryType(fields.category_type)
    const existing = Number(fields.category_id) > 0 ? getCategory(book, type, fields.category_id) : undefined
    requireCategoryRight(context, type, existing ? 'edit' : 'add')
    const {
      category_name = existing?.category_name,
      sort_id,
      status = existing?.status ?? categoryStatuses.shown,
    } = fields
    if (!category_name?.trim()) refuse('名称不能为空')

    if (!existing) {
      const parent_id = (type.levels && Number(fields.parent_id)) || 0
      const parent = { category_type: type.type, branch_id: parent_id, parent_id: 0 }
      if (parent_id && !book.first(category, parent)) refuse('一级分类不存在或已被删除')
      book.save(category, { category_type: type.type, parent_id, category_name, sort_id, status })
      return
    }
    // The level isn't changed here, only by `MoveCategory`, since the form may be outdated.
    const name = existing.is_sys ? existing.category_name : category_name // built-in categories keep their names
    book.save(category, { category_name: name, sort_id, status }, existing.id)
  }),

  DeleteCategory: signedInAction(({ category_type, category_id }, context) => {
    const { book } = context
    if (category_type === 'paytype') {
      context.requireRight('payment_account.add')
      return removeAccount(book, category_id)
    }
    const type = requireCategoryType(category_type)
    requireCategoryRight(context, type, 'delete')
    const old = getCategory(book, type, category_id)
    if (old.is_sys) refuse('系统固定分类不能删除')
    if (listChildren(book, old).length) refuse('请先删除该分类下的二级分类')
    book.remove(category, old.id)
  }),

  MergeCategory: signedInAction(({ category_type, category_id, to_category_id }, context) => {
    const { book } = context
    const type = requireCategoryType(category_type)
    requireCategoryRight(context, type, 'edit')
    const [from, to] = [getCategory(book, type, category_id), getCategory(book, type, to_category_id)]
    const [firstLevel] = categoryPath(book, to) // its parent, or `to` itself
    if (from.is_sys) refuse('系统固定分类不能合并')
    if (from.id === to.id || from.id === firstLevel.id) refuse('待合并分类不能与目标分类一致')
    // Subcategories refer to their parent by its `branch_id`.
    for (const child of listChildren(book, from))
      book.patch(category, child.id, { parent_id: firstLevel.branch_id })
    reassignRecords(book, from, to)
    updateUserScopes(context, from, to)
    book.remove(category, from.id)
  }),

  MoveCategory: signedInAction(({ category_type, category_id, to_category_id }, context) => {
    const { book } = context
    const type = requireCategoryType(category_type)
    requireCategoryRight(context, type, 'edit')
    const [from, to] = [getCategory(book, type, category_id), getCategory(book, type, to_category_id)]
    if (from.is_sys) refuse('系统固定分类不能移动')
    if (!type.levels || to.parent_id) refuse('只能移动到一级分类下')
    if (from.id === to.id) refuse('待移动分类不能与目标分类一致')
    if (listChildren(book, from).length) refuse('该分类下有二级分类,不能移动')
    const moved = book.patchAsUser(category, from.id, { parent_id: to.branch_id })
    reassignRecords(book, from, moved)
  }),
} satisfies Actions

/** Users who enter bills can change the tags. */
const billEntryRights: Right[] = ['income_list.add', 'expenditure_list.add']

export const FinanceService = {
  GetTagsList: signedInAction((fields, { book }) => {
    const { rows, count } = book.list(tag, { order: 'sort_id', page: fields })
    return { TagsList: rows, RecordCount: count }
  }),
  GetTagsInfo: signedInAction(({ tag_id }, { book }) => ({ TagInfo: book.get(tag, tag_id) })),
  SaveTags: actionWithRight(billEntryRights, (fields, { book }) => {
    const { title } = book.save(tag, fields, fields.tag_id)
    if (title.includes(',')) refuse('名称不能包含逗号')
  }),
  DeleteTags: actionWithRight(billEntryRights, ({ tag_id }, { book }) => book.remove(tag, tag_id)),
} satisfies Actions
