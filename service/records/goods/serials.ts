import {
  type Book,
  type RequestFields,
  type StoredRecord,
  balance,
  balances,
  int,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  jsonPath,
  refuse,
  text,
} from '../../core'
import { type Product, product, warehouse } from './products'
import { stockFlows } from './stock'
import { openingAt } from './openings'

// A serial number is a record, and where it lies is a ledger: the item is the serial number, the party its warehouse.
// Most are moved by stock steps alone; one that was entered for goods that lay there already brings itself. One that
// nothing moves any more is as good as unknown.

export const serialNumber = defineKind(
  'serialNumber',
  {
    serial_number: text,
    product_id: idOf('product'),
    product_name: text,
    /** Where it was entered. */
    warehouse_id: idOf('warehouse'),
    warehouse_name: text,
    /** 1: it was given to a piece that lay there without one; 2: to one of the product's opening stock. */
    brings_itself: int,
    /** 1 while it lies somewhere. */
    in_stock: fromLedger('serial', 'quantity'),
  },
  {
    dataset: 'product',
    // The pieces stay in their book.
    copyOverrides: () => undefined,
    nameField: 'serial_number',
    searchFields: ['serial_number', 'product_name'],
    // Found by index, for there may be thousands.
    relation_id: 'product_id',
    type: 'serial_number',
    effects: ({ id, warehouse_id, brings_itself }) =>
      brings_itself
        ? [{ ledger: 'serial', item: id, party: warehouse_id, quantity: 1, flow: stockFlows.opening }]
        : [],
  },
)
export type SerialNumber = StoredRecord<(typeof serialNumber)['shape']>

const called = (book: Book, id: number) => book.find(serialNumber, id, true)?.serial_number ?? ''

// Each is there once, or not at all.
defineLedger('serial', ({ now, before, item, book }) => {
  if (now.quantity < 0 && now.quantity < before.quantity)
    return `序列号${called(book, item)}已出库,请先撤回出库记录`
  if (now.quantity > before.quantity && balance(book, 'serial', { item }).quantity > 1)
    return `序列号${called(book, item)}已在库存中`
})

/** Serial numbers as they were typed: without blanks, and each only once. */
export function serialsIn(typed: string[] = []): string[] {
  const found = typed.map((each) => each.trim()).filter(Boolean)
  const twice = found.find((each, index) => found.indexOf(each) !== index)
  return twice ? refuse(`序列号${twice}重复`) : found
}

/** A serial number of a product with the warehouse in which it lies, 0 for none; undefined when nobody knows it. */
export function findSerial(book: Book, product_id: number, serial_number: string) {
  const found = book.unrestricted.first(serialNumber, { product_id, serial_number })
  if (!found) return undefined
  const places = balances(book.unrestricted, 'serial', 'party', { item: found.id })
  if (!places.size) return undefined
  return { ...found, place: [...places].find(([, { quantity }]) => quantity > 0)?.[0] ?? 0 }
}

/** Enters a serial number, or takes up one that nobody knew any more. */
export function enterSerial(
  book: Book,
  fields: { serial_number: string; product_id: number; warehouse_id: number; brings_itself?: 1 | 2 },
): SerialNumber {
  const { serial_number, product_id } = fields
  const left = book.unrestricted.first(serialNumber, { product_id, serial_number })
  return left
    ? book.patch(serialNumber, left.id, { brings_itself: 0, ...fields })
    : book.save(serialNumber, fields)
}

/** How many pieces of a product lie in each warehouse, and how many serial numbers. */
export function namedPieces(book: Book, product_id: number) {
  const lying = balances(book.unrestricted, 'stock', 'party', { item: product_id })
  const named = new Map(
    book.unrestricted
      .query<{ party: number; count: number }>(
        `select party, units(total(quantity)) as count from records r cross join effects e on e.item = r.id
         where relation_id = @product_id and relation_id > 0 and +r.kind = 'serialNumber' and +r.book = @book
           and e.book = @book and ledger = 'serial' group by party`,
        { product_id },
      )
      .map(({ party, count }) => [party, count]),
  )
  return (warehouse_id: number) => ({
    pieces: lying.get(warehouse_id)?.quantity ?? 0,
    serials: named.get(warehouse_id) ?? 0,
  })
}

/** How many pieces of a product have got their serial numbers where they lay. */
export const namedLater = (book: Book, product_id: number): number =>
  book.unrestricted.totals(serialNumber, { where: { product_id, brings_itself: [1, 2] } }).count

/** How many lie somewhere without any. Transfers and stock takes don't tell which have gone. */
export function yetUnnamed(book: Book, product_id: number): number {
  const pieces = balance(book.unrestricted, 'stock', { item: product_id }).quantity
  return Math.max(
    0,
    pieces - book.unrestricted.totals(serialNumber, { where: { product_id, in_stock: 1 } }).count,
  )
}

/** Whether customers have pieces of a product, and no piece has ever gone with a serial number that could come back. */
export const soldUnnamed = (book: Book, product_id: number): boolean =>
  book.unrestricted.query(
    `select 1 where
       (select total(quantity) from effects where book = @book and ledger = 'stock' and item = @product_id
          and flow in (${stockFlows.sale}, ${stockFlows.saleReturn})) < 0
       and not exists (select 1 from records r cross join effects e on e.item = r.id
         where relation_id = @product_id and relation_id > 0 and +r.kind = 'serialNumber' and +r.book = @book
           and e.book = @book and ledger = 'serial' group by r.id having total(quantity) = 0)`,
    { product_id },
  ).length > 0

/**
 * The warehouses in which the serial numbers of a product may be listed that now lie in this one: itself, and those from
 * which goods have gone without anybody telling which, as transfers and stock takes do.
 */
export function placesFor(book: Book, product_id: number, warehouse_id: number): number[] {
  const named = namedPieces(book, product_id)
  const here = named(warehouse_id)
  if (here.pieces <= here.serials) return [warehouse_id]
  const left = book.unrestricted
    .all(warehouse)
    .filter(({ id }) => id !== warehouse_id && named(id).serials > named(id).pieces)
  return [warehouse_id, ...left.map(({ id }) => id)]
}

/** Whether a serial number that lies in one place may be taken out of another. */
export const liesIn = (
  book: Book,
  { product_id, place }: { product_id: number; place: number },
  warehouse_id: number,
) => place === warehouse_id || placesFor(book, product_id, warehouse_id).includes(place)

/** How many pieces of a product lie in a warehouse without a serial number; `none` where all of them do. */
export function unnamed(book: Book, product_id: number, warehouse_id: number) {
  const { pieces, serials } = namedPieces(book, product_id)(warehouse_id)
  const count = Math.max(0, Math.min(yetUnnamed(book, product_id), pieces - serials))
  return { count, none: count > 0 && !serials }
}

/** Gives serial numbers to pieces that lie in a warehouse without any. It brings no goods there. */
export function namePieces(
  book: Book,
  { id: product_id, product_name }: Product,
  warehouse_id: number,
  serials: string[],
): void {
  const known = serials.find((each) => findSerial(book, product_id, each))
  if (known) refuse(`序列号${known}已存在`)
  const { warehouse_name } = book.get(warehouse, warehouse_id)
  const { count: room } = unnamed(book, product_id, warehouse_id)
  if (serials.length > room)
    refuse(`[${product_name}]在${warehouse_name}有${room}件库存未登记序列号,更多的请随入库单登记`)
  for (const serial_number of serials)
    enterSerial(book, { serial_number, product_id, warehouse_id, brings_itself: 1 })
}

/** Whether a save of a product switches its serial numbers on or off. */
export const isSerialSwitch = (old: Product, { is_serial_number }: RequestFields) =>
  is_serial_number !== undefined && Number(is_serial_number) !== old.is_serial_number

/**
 * The serial numbers that the form of a product gives for its opening stock, as `product_sn_` and the warehouse's id. A
 * warehouse whose count came without any keeps its own. Those with which they are switched on name pieces that lie there by
 * now; switched off, they wait until they are wanted again.
 */
export function enterOpeningSerials(
  book: Book,
  saved: Product,
  fields: RequestFields,
  before?: Product,
): void {
  if (saved.is_serial_number !== 1) return
  const old = book.unrestricted.all(serialNumber, { where: { product_id: saved.id, brings_itself: 2 } })
  for (const [name, typed] of Object.entries(fields)) {
    const [, place] = /^product_sn_(\d+)$/.exec(name) ?? []
    if (!place) continue
    const warehouse_id = Number(place)
    const serials = serialsIn(typed?.split(','))
    const count = openingAt(saved, warehouse_id)
    if (!serials.length && count) continue
    if (before && isSerialSwitch(before, fields) && openingAt(before, warehouse_id) === count) {
      const fresh = serials.filter((each) => findSerial(book, saved.id, each)?.place !== warehouse_id)
      if (fresh.length) namePieces(book, saved, warehouse_id, fresh)
      continue
    }
    if (serials.length !== count) refuse('初始库存数量与序列号数量不一致')
    const here = old.filter((each) => each.warehouse_id === warehouse_id)
    for (const { id, serial_number } of here)
      if (!serials.includes(serial_number)) book.patch(serialNumber, id, { brings_itself: 0 })
    for (const serial_number of serials) {
      if (here.some((each) => each.serial_number === serial_number)) continue
      if (findSerial(book, saved.id, serial_number)) refuse(`序列号${serial_number}已存在`)
      enterSerial(book, { serial_number, product_id: saved.id, warehouse_id, brings_itself: 2 })
    }
  }
}

/** Forgets the serial numbers that a product has from the start; those that moved keep it in the books anyway. */
export function dropSerials(book: Book, product_id: number): void {
  for (const { id, brings_itself } of book.unrestricted.all(serialNumber, { where: { product_id } }))
    if (brings_itself || !balances(book.unrestricted, 'serial', 'party', { item: id }).size)
      book.remove(serialNumber, id)
}

/**
 * How many serial numbers each product has beyond its pieces: a stock take may have found some less without telling which.
 */
export function surplusSerials(book: Book): Map<number, number> {
  const products = book.unrestricted.query<{ id: number; named: number; pieces: number }>(
    `select r.fields ->> ${jsonPath(serialNumber, 'product_id')} as id, units(total(e.quantity)) as named,
       (select units(total(lying.quantity)) from effects lying
        where lying.book = @book and lying.ledger = 'stock' and lying.item = r.fields ->> ${jsonPath(serialNumber, 'product_id')}) as pieces
     from effects e join records r on r.id = e.item where e.book = @book and e.ledger = 'serial' group by 1`,
  )
  return new Map(products.map(({ id, named, pieces }) => [id, Math.max(0, named - pieces)]))
}

/**
 * Frees the serial numbers of pieces that have gone with the documents that brought them: where a product has more numbers than
 * pieces after a clearing, and had not `before`, those that were given last to pieces that lay there.
 */
export function freeSerials(book: Book, before = new Map<number, number>()): void {
  for (const [product_id, surplus] of surplusSerials(book)) {
    const over = surplus - (before.get(product_id) ?? 0)
    if (over <= 0) continue
    const given = book.unrestricted.all(serialNumber, {
      where: { product_id, brings_itself: 1, in_stock: 1 },
      order: '-id',
    })
    for (const { id } of given.slice(0, over)) book.patch(serialNumber, id, { brings_itself: 0 })
  }
}

/** A product whose pieces carry serial numbers. */
export function serialled(book: Book, id: number | string | undefined): Product {
  const found = book.get(product, id)
  return found.is_serial_number === 1 ? found : refuse(`[${found.product_name}]没有启用序列号管理`)
}
