import type { Flag } from '@/shared/flagNames'
import type { Fields } from '@/common/serviceClient'

/** The action that returns the items of an `<ItemPicker>`, and the names of their fields. */
export interface ItemSource {
  service: string
  action: string
  /** Field of the reply that contains the items. */
  rows: string
  fields?: Fields
  /** Whether the action returns the items page by page. */
  isPaged?: boolean
  /** Field of an item that contains its id. */
  idField: string
  /** Field of an item that contains its name. */
  nameField: string
  /** For handlers of bills: also lists the employees, if the book's settings let them handle bills. */
  includesStaff?: boolean
  /** Reload flag that is raised when an item is added. */
  flags?: Flag
}

/** A selected item. */
export interface DataItem {
  data_id: number | string
  data_name: string
}

/**
 * Returns the names of `items`. With `includesStaff`, a repeated name is listed only once, because the same person can be
 * selected as handler and as employee.
 */
export const itemNames = (
  items: DataItem[],
  { includesStaff }: Pick<ItemSource, 'includesStaff'>,
): string[] => {
  const names = items.map(({ data_name }) => data_name)
  return includesStaff ? [...new Set(names)] : names
}
