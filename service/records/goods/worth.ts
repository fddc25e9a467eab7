import { type Book, jsonPath, round } from '../../core'
import { ofProduct, priceMode } from './prices'
import { type Product, product } from './products'

// What goods cost, and are worth: one answer for whoever asks, as SQL for reports and as a number for everybody else.

/** Whose prices count: all, those which the company wants its products to show, or what was paid before what was typed. */
type Whose = 'all' | 'shown' | 'paid'
/** What sales and reports go by. Where purchases aren't to set prices, a typed one is no cost once something was paid. */
export const costsIn = (book: Book): Whose => (priceMode(book) === 2 ? 'paid' : 'all')

/** What was said of an item by a day, or else what was said first after it. */
function saidOn(item: string, day: string, whose: Whose): string {
  const each = `select each from ${ofProduct(item)} and each is not null ${whose === 'shown' ? 'and shown = 1' : ''}`
  const latest = (more = '') =>
    `(${each} ${more} and day <= ${day} and until > ${day} order by day desc, said desc, ratio limit 1)`
  const paid = whose === 'paid' ? `${latest('and record <> product')},` : ''
  return `coalesce(${paid} ${latest()}, (${each} and day > ${day} order by day, said, ratio limit 1))`
}
const part = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${jsonPath(product, 'assemble_list', name)}`

/**
 * What one of a product's smallest unit costs on a day. What is put together from others, and priced by nobody, costs what
 * they do.
 */
export const priceOn = (
  item: string,
  day: string,
  whose: Whose = 'all',
) => `coalesce(${saidOn(item, day, whose)}, (
  with recursive parts (item, needed, level) as (
    select ${item}, 1.0, 0
    union all
    select ${part('product_id')}, needed * (${part('quantity')}) * (${part('ratio')}), level + 1
    from parts join main.records made on made.id = parts.item,
      json_each(made.fields, ${jsonPath(product, 'assemble_list')}) line
    where level < 9 and ${saidOn('parts.item', day, whose)} is null)
  select sum(needed * ${saidOn('parts.item', day, whose)}) from parts), 0)`

const today = (book: Book) => book.actor.now.slice(0, 10)
const asked = (whose: Whose) => `select ${priceOn('@id', '@day', whose)} as price`
const questions = { all: asked('all'), shown: asked('shown'), paid: asked('paid') }
/** The same as a number: today's, or that of another day. */
export const priceOf = (book: Book, id: number, day = today(book)): number =>
  book.unrestricted.query<{ price: number }>(questions[costsIn(book)], { id, day })[0]!.price

/** A product as it is shown: one without a price of its own costs what its parts do. */
export function valued<Shown extends Pick<Product, 'id' | 'purchase_price'>>(
  book: Book,
  found: Shown,
): Shown {
  if (Number(found.purchase_price)) return found
  const [{ price }] = book.unrestricted.query<{ price: number }>(questions.shown, {
    id: found.id,
    day: today(book),
  }) as [{ price: number }]
  return { ...found, purchase_price: round(price, 8) || '' }
}
