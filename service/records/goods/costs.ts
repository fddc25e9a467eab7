import { type Book, endOfDay, jsonPath, type Moment } from '../../core'
import { product } from './products'

// Reads the table `product_costs`. It contains the cost of a base unit of each product since each moment, in yuan, and is calculated in
// `records/costs/productCosts.ts`.

const partSql = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${jsonPath(product, 'assemble_list', name)}`

/**
 * Returns an SQL expression for the cost of a product's base unit at a moment, in yuan. An unknown cost is 0. The cost of a set without
 * a price is the sum of its parts. `item`, `day` and `position` are SQL expressions for the id of the product and the moment. The
 * `column` is `material_cost` for goods that are used as material.
 */
export function costSql(item: string, day: string, position = `${endOfDay}`, column = 'cost'): string {
  const storedCost = (id: string) =>
    `nullif((select ${column} from product_costs where record = ${id} and (day, position) < (${day}, ${position})
       order by day desc, position desc limit 1), 0)`
  return `coalesce(${storedCost(item)}, (
    with recursive parts (item, needed, level) as (
      select ${item}, 1.0, 0
      union all
      select ${partSql('product_id')}, needed * (${partSql('quantity')}) * (${partSql('ratio')}), level + 1
      from parts join main.records made on made.id = parts.item,
        json_each(made.fields, ${jsonPath(product, 'assemble_list')}) line
      where level < 9 and ${storedCost('parts.item')} is null)
    select sum(needed * ${storedCost('parts.item')}) from parts), 0)`
}

/** Returns what a product's base unit costs at a moment, by default today, in yuan. An unknown cost is 0. */
export function findCost(
  { withHiddenRecords: book }: Book,
  id: number,
  { day = book.actor.now.slice(0, 10), position = endOfDay }: Partial<Moment> = {},
  column?: 'material_cost',
): number {
  const query = `select ${costSql('@id', '@day', '@position', column)} as cost`
  return book.query<{ cost: number }>(query, { id, day, position })[0]!.cost
}

/** Returns what a product's base unit costs that is used as material at a moment, by default now, in yuan. An unknown cost is 0. */
export const findMaterialCost = (book: Book, id: number, moment?: Moment): number =>
  findCost(book, id, moment, 'material_cost')
