import type { Actions } from './actions'
import { refuse } from './books'
import { category } from './kinds/categories'
import { payTypes, removePayType } from './payTypes'

export const CategoryService: Actions = {
  GetCategoryList: ({ category_type, status, keyword, parent_id }, { book, user }) => {
    if (category_type === 'paytype') return { CategoryList: payTypes(book, user, keyword) }

    const levels = category_type === 'incometype' || category_type === 'expendituretype'
    const all = book.all(category, { where: { category_type, status }, keyword, order: 'sort_id' })
    const parents = new Set(all.map((each) => each.parent_id))
    const chosen = [user.income_category_id, user.expenditure_category_id, user.sponsor_id]
    return {
      CategoryList: all
        .filter((each) => !levels || each.parent_id === (Number(parent_id) || 0))
        .map((each) => ({
          ...each,
          id: each.branch_id,
          category_id: each.id,
          have_child: parents.has(each.branch_id) ? 1 : 0,
          is_default: chosen.includes(each.id) ? 1 : 0,
        })),
    }
  },

  DeleteCategory: ({ category_type, category_id }, { book, need }) => {
    if (category_type !== 'paytype') refuse('本地服务暂不支持该操作')
    need('payment_account', 'add')
    removePayType(book, category_id)
  },
}
