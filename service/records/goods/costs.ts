import { type Book, endOfDay, jsonPath, type Moment } from '../../core'
import { product } from './products'

// Reads the table `product_costs`. It contains the cost of a base unit of each product since each moment, in yuan, and is calculated in
// `records/costs/productCosts.ts`.

const partSql = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${jsonPath(product, 'assemble_list', name)}`

/**
 * Returns an SQL expression for the cost of a product's base unit at a moment, in yuan. An unknown cost is 0. The cost of a set without
 * a price is the sum of its parts. `item`, `day` and `position` are SQL expressions for the id of the product and the moment.
 */
export function costSql(item: string, day: string, position = `${endOfDay}`): string {
  const storedCost = (id: string) =>
    `nullif((select cost from product_costs where record = ${id} and (day, position) < (${day}, ${position})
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

/** Returns the cost of a product's base unit that is sold at a moment, by default today, in yuan. An unknown cost is 0. */
export function findCost(
  { withHiddenRecords: book }: Book,
  id: number,
  { day = book.actor.now.slice(0, 10), position = endOfDay }: Partial<Moment> = {},
): number {
  const query = `select ${costSql('@id', '@day', '@position')} as cost`
  return book.query<{ cost: number }>(query, { id, day, position })[0]!.cost
}

/**
 * Returns the cost of a product's base unit that is used as material at a moment, by default now, in yuan. An unknown cost is 0.
 *
 * The invoice may arrive after the use, also that for a service. So the first price counts before, too. But material can't contain what was
 * only produced later: products may be made of each other, and their costs would grow for ever.
 */
export function findMaterialCost(
  { withHiddenRecords: book }: Book,
  id: number,
  { day, position }: Moment = { day: book.actor.now.slice(0, 10), position: endOfDay },
): number {
  const [first] = book.query<{ price: number; isMadeLater: number }>(
    `select coalesce(each, price / ratio) as price, kind = 'taskMove' and (day, said) >= (@day, @position) as isMadeLater
     from prices join main.records source on source.id = record
     where prices.book = @book and product = @id and until > @day order by day, said limit 1`,
    { id, day, position },
  )
  return first?.isMadeLater ? 0 : findCost(book, id, { day, position }) || (first?.price ?? 0)
}
