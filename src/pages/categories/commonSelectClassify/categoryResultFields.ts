import { categoryTypeCodes } from '@/shared/categoryTypes'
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
  [categoryTypeCodes.handler]: ['sponsor_id', 'sponsor_name'],
  [categoryTypeCodes.counterpartyTag]: ['customer_type', 'customer_type_name'],
  [categoryTypeCodes.counterpartyGroup]: ['category_id', 'category_name'],
  [categoryTypeCodes.receivable]: ['receivable_type_id', 'receivable_type_name'],
  [categoryTypeCodes.payable]: ['receivable_pay_type_id', 'receivable_pay_type_name'],
  [categoryTypeCodes.service]: ['category_id', 'category_name'],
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
  const { classifyType = '' } = query
  const isFirstLevel = query.type_layer === '1'
  const prefix = { [categoryTypeCodes.income]: 'income', [categoryTypeCodes.expense]: 'spend' }[classifyType]
  if (!prefix) {
    const fields = singleLevelFields[classifyType]
    return fields ? { [fields[0]]: category_id, [fields[1]]: category_name } : {}
  }

  const usesThirdPair = query.second_type === '1'
  if (!isFirstLevel)
    return usesThirdPair
      ? { category_id3: category_id, category_name3: category_name }
      : { category_id2: category_id, category_name2: category_name }

  const comeType = Number(query.come_type) || 0
  if (comeType > 1) return {} // no page uses other codes
  const hasFieldsPerSide = comeType !== 0
  const clearsThirdPair = Number(query.second_index) > 0
  return {
    [`${prefix}_type_id`]: category_id,
    [`${prefix}_type_name`]: category_name,
    ...(hasFieldsPerSide
      ? { [`${prefix}_parent_id`]: id, [`${prefix}_have_child`]: have_child }
      : { parent_id: id, have_child }),
    ...(clearsThirdPair ? { category_id3: 0, category_name3: '' } : { category_id2: 0, category_name2: '' }),
  }
}
