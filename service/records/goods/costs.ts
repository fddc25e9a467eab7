import { type Book, endOfDay, jsonPath, type Moment } from '../../core'
import { product } from './products'

// Reads the table `costs`. It contains the cost of a base unit of each product since each moment, in yuan, and is calculated in
// `records/costs/productCosts.ts`.

/** Cost of sold goods, or of material. They differ if a price was entered later. */
type CostColumn = 'sale_cost' | 'material_cost'

const partSql = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${jsonPath(product, 'assemble_list', name)}`

/**
 * Returns an SQL expression for the cost of a product's base unit at a moment, in yuan. An unknown cost is 0. The cost of a set without
 * a price is the sum of its parts. `item`, `day` and `record` are SQL expressions for the id of the product and the moment.
 */
export function costSql(
  item: string,
  day: string,
  record = `${endOfDay}`,
  column: CostColumn = 'sale_cost',
): string {
  const storedCost = (id: string) =>
    `nullif((select ${column} from costs where record = ${id} and (day, position) < (${day}, ${record})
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

function queryCost(
  { withHiddenRecords: book }: Book,
  id: number,
  column: CostColumn,
  { day, record = endOfDay }: Moment = { day: book.actor.now.slice(0, 10) },
): number {
  const query = `select ${costSql('@id', '@day', '@record', column)} as cost`
  return book.query<{ cost: number }>(query, { id, day, record })[0]!.cost
}

/** Returns the cost of a product's base unit that is sold at a moment, by default today, in yuan. An unknown cost is 0. */
export const findCost = (book: Book, id: number, moment?: Moment) => queryCost(book, id, 'sale_cost', moment)

/** Returns the cost of a product's base unit that is used as material at a moment, by default now, in yuan. An unknown cost is 0. */
export const findMaterialCost = (book: Book, id: number, moment?: Moment) =>
  queryCost(book, id, 'material_cost', moment)
