import type { Book } from './book'
import { sql } from './database'

// The table `costs` contains what a base unit of each product has cost since each moment. Whatever needs the cost of goods reads it
// here. `records/costs/productCosts.ts` calculates it.

/** When goods have moved. */
export interface Moment {
  day: string
  /** Id of the record that has moved them. By default, they move at the end of the day. */
  record?: number
}
/** Comes after every record of a day. */
export const endOfDay = Number.MAX_SAFE_INTEGER

/** Whether goods were sold, or used as material. The latter can't cost what is only known later. */
export type Purpose = 'sold' | 'used'

/**
 * Returns an SQL expression for what a base unit of a product costs at a moment, in yuan. 0: unknown. `item`, `day` and `record` are
 * SQL expressions for the id of the product and the moment.
 */
export const costSql = (item: string, day: string, record = `${endOfDay}`, purpose: Purpose = 'sold') =>
  `coalesce((select ${purpose} from costs where record = ${item} and (day, said) < (${day}, ${record})
     order by day desc, said desc limit 1), 0)`

const queries = {
  sold: `select ${costSql('?', '?', '?', 'sold')}`,
  used: `select ${costSql('?', '?', '?', 'used')}`,
}

/** Returns what a base unit of a product costs, in yuan, by default today. 0: unknown. */
export function findCost(
  { db, actor }: Book,
  productId: number,
  purpose: Purpose,
  { day, record = endOfDay }: Moment = { day: actor.now.slice(0, 10) },
): number {
  return sql(db, queries[purpose]).pluck().get(productId, day, record) as number
}
