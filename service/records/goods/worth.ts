import { type Book, path, round } from '../../books'
import { ofProduct } from './prices'
import { type Product, product } from './products'

// What goods cost, and are worth: one answer for whoever asks, as SQL for reports and as a number for everybody else.

/** Whose prices count: of all, or of those which the company wants its products to show. */
type Whose = '' | 'and shown = 1'

/** What was said of an item by a day, or else what was said first after it. */
const saidOn = (item: string, day: string, whose: Whose) => `coalesce(
  (select each from ${ofProduct(item)} and each is not null and day <= ${day} and until > ${day} ${whose}
   order by day desc, said desc, ratio limit 1),
  (select each from ${ofProduct(item)} and each is not null and day > ${day} ${whose} order by day, said, ratio limit 1))`
const part = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${path(product, 'assemble_list', name)}`

/**
 * What one of a product's smallest unit costs on a day. What is put together from others, and priced by nobody, costs what
 * they do.
 */
export const priceOn = (
  item: string,
  day: string,
  whose: Whose = '',
) => `coalesce(${saidOn(item, day, whose)}, (
  with recursive parts (item, needed, level) as (
    select ${item}, 1.0, 0
    union all
    select ${part('product_id')}, needed * (${part('quantity')}) * (${part('ratio')}), level + 1
    from parts join main.records made on made.id = parts.item,
      json_each(made.fields, ${path(product, 'assemble_list')}) line
    where level < 9 and ${saidOn('parts.item', day, whose)} is null)
  select sum(needed * ${saidOn('parts.item', day, whose)}) from parts), 0)`

const today = (book: Book) => book.actor.now.slice(0, 10)
const asked = `select ${priceOn('@id', '@day')} as price`
/** The same as a number: today's, or that of another day. */
export const priceOf = (book: Book, id: number, day = today(book)): number =>
  book.whole.ask<{ price: number }>(asked, { id, day })[0]!.price

const shown = `select ${priceOn('@id', '@day', 'and shown = 1')} as price`
/** A product as it is shown: one without a price of its own costs what its parts do. */
export function valued<Shown extends Pick<Product, 'id' | 'purchase_price'>>(
  book: Book,
  found: Shown,
): Shown {
  if (found.purchase_price !== '') return found
  const [{ price }] = book.whole.ask<{ price: number }>(shown, { id: found.id, day: today(book) }) as [
    { price: number },
  ]
  return { ...found, purchase_price: round(price, 8) || '' }
}
