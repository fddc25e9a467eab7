import { type Book, endOfDay, jsonPath, type Moment } from '../../core'
import { product } from './products'

// Reads what goods cost from the table `costs`, which `records/costs/productCosts.ts` calculates.

/** Whether goods were sold, or used as material. The latter can't cost what is only known later. */
type Purpose = 'sold' | 'used'

const partSql = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${jsonPath(product, 'assemble_list', name)}`

/**
 * Returns an SQL expression for what a base unit of a product costs at a moment, in yuan. 0: unknown. A set without a price of its own
 * costs what its parts do. `item`, `day` and `record` are SQL expressions for the id of the product and the moment.
 */
export function costSql(
  item: string,
  day: string,
  record = `${endOfDay}`,
  purpose: Purpose = 'sold',
): string {
  const ownCost = (id: string) =>
    `nullif((select ${purpose} from costs where record = ${id} and (day, said) < (${day}, ${record})
       order by day desc, said desc limit 1), 0)`
  return `coalesce(${ownCost(item)}, (
    with recursive parts (item, needed, level) as (
      select ${item}, 1.0, 0
      union all
      select ${partSql('product_id')}, needed * (${partSql('quantity')}) * (${partSql('ratio')}), level + 1
      from parts join main.records made on made.id = parts.item,
        json_each(made.fields, ${jsonPath(product, 'assemble_list')}) line
      where level < 9 and ${ownCost('parts.item')} is null)
    select sum(needed * ${ownCost('parts.item')}) from parts), 0)`
}

/** Returns what a base unit of a product costs, in yuan, by default today. 0: unknown. */
export function findCost(
  { withHiddenRecords: book }: Book,
  id: number,
  purpose: Purpose,
  { day, record = endOfDay }: Moment = { day: book.actor.now.slice(0, 10) },
): number {
  const query = `select ${costSql('@id', '@day', '@record', purpose)} as cost`
  return book.query<{ cost: number }>(query, { id, day, record })[0]!.cost
}
