import type { Context } from '../../actions'

/** Goods are listed together with what is put together from them. */
export const sorts: Record<string, number[]> = {
  1: [1, 2, 3],
  2: [2, 3],
  4: [4],
  5: [5],
}

/** The order that the company has chosen for lists of products. */
export const usualOrder = ({ settings }: Context) => {
  const field = settings.product_sort_field === 2 ? 'sort_id' : 'name_key'
  return settings.product_sort_type === 2 ? (`-${field}` as const) : field
}

/** 2: there is some, 3: there is none. */
export const stockState = (state: string | undefined) =>
  state === '2' ? { not: 0 } : state === '3' ? 0 : undefined
