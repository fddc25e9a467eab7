import { same } from '@/common/numbers'
import type { Category } from '../useCategories'

/** How a page asked for a category: the picker's query. */
export interface Asked {
  classifyType?: string
  /** 1: the first level of income or expense categories; else the second. */
  type_layer?: string
  /** The page keeps income and expense apart. */
  come_type?: string
  /** Which pair of second-level fields a new first level empties. */
  second_index?: string
  /** 1: the second level belongs to the third pair of fields. */
  second_type?: string
}

const pair = (name: string, { category_id, category_name }: Category) => ({
  [`${name}_id`]: category_id,
  [`${name}_name`]: category_name,
})
const second = (third: boolean, category_id: number | string, category_name: string) =>
  third
    ? { category_id3: category_id, category_name3: category_name }
    : { category_id2: category_id, category_name2: category_name }

const prefixes: Record<string, string> = {
  4: 'sponsor',
  7: 'category',
  8: 'receivable_type',
  9: 'receivable_pay_type',
  14: 'category',
}

/** The fields in which the page that opened the picker takes the choice. */
export function writeBack(row: Category, asked: Asked): Record<string, unknown> {
  const { classifyType = '', type_layer, come_type = '', second_index = '', second_type } = asked
  const side = { 1: 'income', 2: 'spend' }[classifyType]
  if (!side) {
    if (same(classifyType, 6))
      return { customer_type: row.category_id, customer_type_name: row.category_name }
    return prefixes[classifyType] ? pair(prefixes[classifyType], row) : {}
  }
  if (!same(type_layer, 1)) return second(same(second_type, 1), row.category_id, row.category_name)

  const apart = same(come_type, 1) ? `${side}_` : ''
  if (!apart && !same(come_type || 0, 0)) return {}
  return {
    ...pair(`${side}_type`, row),
    [`${apart}parent_id`]: row.id,
    [`${apart}have_child`]: row.have_child,
    ...second(!same(second_index || 0, 0), 0, ''),
  }
}

/** The handlers, and after them the staff whose names are not among them yet. */
export function withStaff(handlers: Category[], staff: { id: number; real_name: string }[]): Category[] {
  const all = [...handlers]
  for (const { id, real_name } of staff)
    if (!all.some(({ category_name }) => category_name === real_name))
      all.push({ category_id: id, category_name: real_name })
  return all
}
