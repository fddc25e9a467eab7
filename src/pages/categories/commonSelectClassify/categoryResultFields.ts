import type { Category } from '../useCategories'

/** Query of the category picker. */
export interface CategoryPickerQuery {
  classifyType?: string
  /** 1: first level of the income or expense categories, otherwise second level. */
  type_layer?: string
  /** 1: the page has separate fields for income and expense. */
  come_type?: string
  /** Whether selecting a first level clears the third pair of fields instead of the second. */
  second_index?: string
  /** 1: the page stores the second level in its third pair of fields. */
  second_type?: string
}

/** Result fields of the types with one level. */
const singleLevelFields: Record<string, [id: string, name: string]> = {
  4: ['sponsor_id', 'sponsor_name'],
  6: ['customer_type', 'customer_type_name'],
  7: ['category_id', 'category_name'],
  8: ['receivable_type_id', 'receivable_type_name'],
  9: ['receivable_pay_type_id', 'receivable_pay_type_name'],
  14: ['category_id', 'category_name'],
}

/**
 * Returns the selected category as the fields that the page below the picker stores. `query` decides the names:
 * - Most types have one pair, such as `sponsor_id` and `sponsor_name`.
 * - A first level of income or expense also contains its parent, and clears the page's second level.
 * - A second level is `category_id2` and `category_name2`, or `category_id3` and `category_name3`.
 * Returns {} if `query` has an unknown type.
 */
export function categoryResultFields(row: Category, query: CategoryPickerQuery): Record<string, unknown> {
  const { category_id, category_name, id, have_child } = row
  const { classifyType = '', type_layer, come_type, second_index, second_type } = query
  const side = { 1: 'income', 2: 'spend' }[classifyType]
  if (!side) {
    const fields = singleLevelFields[classifyType]
    return fields ? { [fields[0]]: category_id, [fields[1]]: category_name } : {}
  }

  if (type_layer !== '1')
    return second_type === '1'
      ? { category_id3: category_id, category_name3: category_name }
      : { category_id2: category_id, category_name2: category_name }

  const comeType = Number(come_type) || 0
  if (comeType > 1) return {}
  return {
    [`${side}_type_id`]: category_id,
    [`${side}_type_name`]: category_name,
    ...(comeType
      ? { [`${side}_parent_id`]: id, [`${side}_have_child`]: have_child }
      : { parent_id: id, have_child }),
    ...(Number(second_index)
      ? { category_id3: 0, category_name3: '' }
      : { category_id2: 0, category_name2: '' }),
  }
}
