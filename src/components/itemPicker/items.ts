import type { Flag } from '@/shared/flagNames'
import type { Fields } from '@/common/serviceClient'

/** Where the items come from, and what tells one from another. */
export interface Source {
  service: string
  action: string
  rows: string
  fields?: Fields
  /** Comes in pages of the usual size. */
  paged?: boolean
  id: string
  name: string
  /** They handle bills: where staff does so, too, it can be chosen as well. */
  handlers?: boolean
  /** Raised where one is added: the list then has it, too. */
  flags?: Flag
}

/** A chosen item. */
export interface DataItem {
  data_id: number | string
  data_name: string
}

/** As one reads them: a handler who is of the staff, too, has two ids and stands there once. */
export const namesOf = (items: DataItem[], { handlers }: Pick<Source, 'handlers'>): string[] => {
  const names = items.map(({ data_name }) => data_name)
  return handlers ? [...new Set(names)] : names
}
