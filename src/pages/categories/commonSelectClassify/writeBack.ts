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

/** The fields that take the choice of a type with one level; those of no other type are kept anywhere. */
const oneLevel: Record<string, [id: string, name: string]> = {
  4: ['sponsor_id', 'sponsor_name'],
  6: ['customer_type', 'customer_type_name'],
  7: ['category_id', 'category_name'],
  8: ['receivable_type_id', 'receivable_type_name'],
  9: ['receivable_pay_type_id', 'receivable_pay_type_name'],
  14: ['category_id', 'category_name'],
}

/** The fields in which the page that opened the picker takes the choice. */
export function writeBack(row: Category, asked: Asked): Record<string, unknown> {
  const { category_id, category_name, id, have_child } = row
  const { classifyType = '', type_layer, come_type, second_index, second_type } = asked
  const side = { 1: 'income', 2: 'spend' }[classifyType]
  if (!side) {
    const fields = oneLevel[classifyType]
    return fields ? { [fields[0]]: category_id, [fields[1]]: category_name } : {}
  }

  if (type_layer !== '1')
    return second_type === '1'
      ? { category_id3: category_id, category_name3: category_name }
      : { category_id2: category_id, category_name2: category_name }

  const way = Number(come_type) || 0
  if (way > 1) return {}
  return {
    [`${side}_type_id`]: category_id,
    [`${side}_type_name`]: category_name,
    ...(way
      ? { [`${side}_parent_id`]: id, [`${side}_have_child`]: have_child }
      : { parent_id: id, have_child }),
    ...(Number(second_index)
      ? { category_id3: 0, category_name3: '' }
      : { category_id2: 0, category_name2: '' }),
  }
}
