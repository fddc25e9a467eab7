import { stockFlows } from '../../../src/shared/stock'
import {
  type Book,
  type RequestFields,
  type StoredRecord,
  balance,
  balancesBy,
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
import { openingQuantity } from './openingStock'

// Each serial number is a record. The ledger `serial` contains its location: the item is the serial number, the party its
// warehouse. Most are moved by stock steps only. A serial number that was assigned to a piece already in stock adds its own
// posting (`brings_itself`). One without any posting counts as unknown.

/** How a serial number came into stock (`brings_itself`). Only the last two add a posting of their own. */
export const serialOrigins = { stockStep: 0, assignedInStock: 1, openingStock: 2 } as const
type SerialOrigin = (typeof serialOrigins)[keyof typeof serialOrigins]

export const serialNumber = defineKind(
  'serialNumber',
  {
    serial_number: text,
    product_id: idOf('product'),
    product_name: text,
    /** Warehouse for which it was entered. It may have moved since. */
    warehouse_id: idOf('warehouse'),
    warehouse_name: text,
    /** A code from `serialOrigins`. */
    brings_itself: int,
    /** 1 while it is in a warehouse. */
    in_stock: fromLedger('serial', 'quantity'),
  },
  {
    dataset: 'product',
    // Copies of a book contain no serial numbers.
    copyOverrides: () => undefined,
    nameField: 'serial_number',
    searchFields: ['serial_number', 'product_name'],
    // This makes the search use an index, since a product may have thousands.
    relation_id: 'product_id',
    type: 'serial_number',
    effects: ({ id, warehouse_id, brings_itself: origin }) =>
      origin !== serialOrigins.stockStep
        ? [{ ledger: 'serial', item: id, party: warehouse_id, quantity: 1, flow: stockFlows.opening }]
        : [],
  },
)
export type SerialNumber = StoredRecord<(typeof serialNumber)['shape']>

const serialNumberText = (book: Book, id: number) =>
  book.find(serialNumber, id, { includeDeleted: true })?.serial_number ?? ''

// A serial number is in stock once or not at all.
defineLedger('serial', ({ now, before, item, book }) => {
  if (now.quantity < 0 && now.quantity < before.quantity)
    return `序列号${serialNumberText(book, item)}已出库,请先撤回出库记录`
  if (now.quantity > before.quantity && balance(book, 'serial', { item }).quantity > 1)
    return `序列号${serialNumberText(book, item)}已在库存中`
})

/** Trims the serial numbers that a user has entered, and removes empty ones. Refuses duplicates. */
export function parseSerialNumbers(typed: string[] = []): string[] {
  const serials = typed.map((serial) => serial.trim()).filter(Boolean)
  const duplicate = serials.find((serial, index) => serials.indexOf(serial) !== index)
  return duplicate ? refuse(`序列号${duplicate}重复`) : serials
}

/**
 * Returns a serial number of a product, with the warehouse where it is now (`currentWarehouseId`, 0 if it isn't in stock).
 * Returns undefined if the serial number is unknown or has no stock movements.
 */
export function findSerialNumber(book: Book, product_id: number, serial_number: string) {
  const record = book.withHiddenRecords.first(serialNumber, { product_id, serial_number })
  if (!record) return undefined
  const warehouseBalances = balancesBy(book.withHiddenRecords, 'serial', 'party', { item: record.id })
  if (!warehouseBalances.size) return undefined
  return {
    ...record,
    currentWarehouseId: [...warehouseBalances].find(([, { quantity }]) => quantity > 0)?.[0] ?? 0,
  }
}

/**
 * Stores a serial number, and returns its record. Check before with `findSerialNumber` that it isn't in stock. If the
 * product had this serial number earlier, its old record is used again. If `brings_itself` is omitted, the serial number comes
 * into stock with a receipt, which the caller saves.
 */
export function addSerialNumber(
  book: Book,
  fields: { serial_number: string; product_id: number; warehouse_id: number; brings_itself?: SerialOrigin },
): SerialNumber {
  const { serial_number, product_id } = fields
  const existing = book.withHiddenRecords.first(serialNumber, { product_id, serial_number })
  return existing
    ? book.patch(serialNumber, existing.id, { brings_itself: serialOrigins.stockStep, ...fields })
    : book.save(serialNumber, fields)
}

/**
 * Returns a function that takes a warehouse id and returns the product's stock there. `stockQuantity` is the stock in base
 * units, `serialCount` the number of serial numbers.
 */
export function stockAndSerialLookup(book: Book, product_id: number) {
  const stock = balancesBy(book.withHiddenRecords, 'stock', 'party', { item: product_id })
  // SQLite finds the serial numbers by `relation_id`, their product. The plus signs keep it from using another index.
  const serialCounts = new Map(
    book.withHiddenRecords
      .query<{ party: number; count: number }>(
        `select party, units(total(quantity)) as count from records r cross join effects e on e.item = r.id
         where relation_id = @product_id and relation_id > 0 and +r.kind = 'serialNumber' and +r.book = @book
           and e.book = @book and ledger = 'serial' group by party`,
        { product_id },
      )
      .map(({ party, count }) => [party, count]),
  )
  return (warehouse_id: number) => ({
    stockQuantity: stock.get(warehouse_id)?.quantity ?? 0,
    serialCount: serialCounts.get(warehouse_id) ?? 0,
  })
}

/**
 * Returns how many serial numbers of a product were assigned to pieces in stock or to the opening stock, not by a stock
 * step.
 */
export const countSerialsAssignedInStock = (book: Book, product_id: number): number =>
  book.withHiddenRecords.totals(serialNumber, {
    where: { product_id, brings_itself: [serialOrigins.assignedInStock, serialOrigins.openingStock] },
  }).count

/**
 * Returns how many pieces of a product are in stock without a serial number, in all warehouses together. For one warehouse,
 * use `warehouseStockWithoutSerial`.
 */
export function countStockWithoutSerial(book: Book, product_id: number): number {
  const { quantity: pieces } = balance(book.withHiddenRecords, 'stock', { item: product_id })
  const { count: serials } = book.withHiddenRecords.totals(serialNumber, {
    where: { product_id, in_stock: 1 },
  })
  return Math.max(0, pieces - serials)
}

/**
 * Returns whether customers can return a product without entering serial numbers. This is so if customers have pieces of the
 * product, but none of its serial numbers has left the stock.
 */
export function canReturnWithoutSerials(book: Book, product_id: number): boolean {
  const soldMoreThanReturned = `(select total(quantity) from effects
    where book = @book and ledger = 'stock' and item = @product_id
      and flow in (${stockFlows.sale}, ${stockFlows.saleReturn})) < 0`
  const serialsOutOfStock = `select 1 from records r cross join effects e on e.item = r.id
    where relation_id = @product_id and relation_id > 0 and +r.kind = 'serialNumber' and +r.book = @book
      and e.book = @book and ledger = 'serial' group by r.id having total(quantity) = 0`
  const query = `select 1 where ${soldMoreThanReturned} and not exists (${serialsOutOfStock})`
  return book.withHiddenRecords.query(query, { product_id }).length > 0
}

/**
 * Returns the ids of the warehouses in which to look for the serial numbers of pieces in `warehouse_id`.
 * - The first is always `warehouse_id`.
 * - If this warehouse has more pieces than serial numbers, warehouses with more serial numbers than pieces follow. Transfers
 *   don't record which serial numbers they move, so the missing ones may be listed there.
 */
export function possibleSerialWarehouseIds(book: Book, product_id: number, warehouse_id: number): number[] {
  const countsIn = stockAndSerialLookup(book, product_id)
  const { stockQuantity, serialCount } = countsIn(warehouse_id)
  if (stockQuantity <= serialCount) return [warehouse_id]
  const withSurplusSerials = book.withHiddenRecords
    .all(warehouse)
    .filter(({ id }) => id !== warehouse_id && countsIn(id).serialCount > countsIn(id).stockQuantity)
  return [warehouse_id, ...withSurplusSerials.map(({ id }) => id)]
}

/** Returns whether a serial number can be shipped from a warehouse: it is there, or may have been transferred there. */
export const canLeaveWarehouse = (
  book: Book,
  { product_id, currentWarehouseId }: { product_id: number; currentWarehouseId: number },
  warehouse_id: number,
) =>
  currentWarehouseId === warehouse_id ||
  possibleSerialWarehouseIds(book, product_id, warehouse_id).includes(currentWarehouseId)

/**
 * Counts the pieces of a product in a warehouse that have no serial number.
 * - `count`: number of these pieces
 * - `isWithoutAnySerial`: true if the warehouse has such pieces, but no serial numbers of the product
 */
export function warehouseStockWithoutSerial(book: Book, product_id: number, warehouse_id: number) {
  const { stockQuantity, serialCount } = stockAndSerialLookup(book, product_id)(warehouse_id)
  const count = Math.max(0, Math.min(countStockWithoutSerial(book, product_id), stockQuantity - serialCount))
  return { count, isWithoutAnySerial: count > 0 && !serialCount }
}

/**
 * Assigns new serial numbers to pieces in a warehouse that have none. The stock doesn't change. Refuses existing serial
 * numbers, and more serial numbers than there are such pieces.
 */
export function assignSerialNumbers(
  book: Book,
  { id: product_id, product_name }: Product,
  warehouse_id: number,
  serials: string[],
): void {
  const existing = serials.find((serial) => findSerialNumber(book, product_id, serial))
  if (existing) refuse(`序列号${existing}已存在`)
  const { warehouse_name } = book.get(warehouse, warehouse_id)
  const { count: available } = warehouseStockWithoutSerial(book, product_id, warehouse_id)
  if (serials.length > available)
    refuse(
      `[${product_name}]在${warehouse_name}有${available}件库存未登记序列号,更多的请随入库单登记;盘亏的产品,请先删除其序列号`,
    )
  for (const serial_number of serials)
    addSerialNumber(book, {
      serial_number,
      product_id,
      warehouse_id,
      brings_itself: serialOrigins.assignedInStock,
    })
}

/** Returns whether a save of a product switches the use of serial numbers on or off. */
export const togglesSerialNumbers = (old: Product, { is_serial_number }: RequestFields) =>
  is_serial_number !== undefined && Number(is_serial_number) !== old.is_serial_number

/**
 * Saves the serial numbers of a product's opening stock from the product form. Call it after each save of the product.
 * - `saved`: the product after the save. If it doesn't use serial numbers, nothing happens.
 * - `fields`: the request. `product_sn_<warehouse id>` contains the serial numbers of a warehouse, separated by commas.
 * - `oldProduct`: the product before the save. Omit it for a new product.
 *
 * Refuses if the number of serial numbers for a warehouse differs from its opening stock. Two cases are accepted:
 * - The field is empty. The stored serial numbers are kept.
 * - The save switches on serial numbers, and doesn't change the opening stock. The field may contain fewer serial numbers.
 */
export function saveOpeningSerials(
  book: Book,
  saved: Product,
  fields: RequestFields,
  oldProduct?: Product,
): void {
  if (saved.is_serial_number !== 1) return
  const oldSerials = book.withHiddenRecords.all(serialNumber, {
    where: { product_id: saved.id, brings_itself: serialOrigins.openingStock },
  })
  for (const [name, typed] of Object.entries(fields)) {
    const [, warehouseId] = /^product_sn_(\d+)$/.exec(name) ?? []
    if (!warehouseId) continue
    const warehouse_id = Number(warehouseId)
    const serials = parseSerialNumbers(typed?.split(','))
    const openingCount = openingQuantity(saved, warehouse_id)
    if (!serials.length && openingCount) continue
    // If serial numbers have just been switched on, the field contains those of pieces in stock now, perhaps not of all.
    const containsCurrentStock =
      oldProduct &&
      togglesSerialNumbers(oldProduct, fields) &&
      openingQuantity(oldProduct, warehouse_id) === openingCount
    if (containsCurrentStock) {
      const newSerials = serials.filter(
        (serial) => findSerialNumber(book, saved.id, serial)?.currentWarehouseId !== warehouse_id,
      )
      if (newSerials.length) assignSerialNumbers(book, saved, warehouse_id, newSerials)
      continue
    }
    if (serials.length !== openingCount) refuse('初始库存数量与序列号数量不一致')
    const oldSerialsHere = oldSerials.filter((each) => each.warehouse_id === warehouse_id)
    replaceOpeningSerials(book, saved.id, warehouse_id, oldSerialsHere, serials)
  }
}

/** Makes the serial numbers of the opening stock in a warehouse match a list. Refuses a new one that is already in use. */
function replaceOpeningSerials(
  book: Book,
  product_id: number,
  warehouse_id: number,
  oldSerials: SerialNumber[],
  newSerials: string[],
): void {
  // Without a separate posting, a serial number is no longer in stock.
  for (const { id, serial_number } of oldSerials)
    if (!newSerials.includes(serial_number))
      book.patch(serialNumber, id, { brings_itself: serialOrigins.stockStep })
  for (const serial_number of newSerials) {
    if (oldSerials.some((old) => old.serial_number === serial_number)) continue
    if (findSerialNumber(book, product_id, serial_number)) refuse(`序列号${serial_number}已存在`)
    addSerialNumber(book, {
      serial_number,
      product_id,
      warehouse_id,
      brings_itself: serialOrigins.openingStock,
    })
  }
}

/**
 * Deletes the serial numbers of a product. Call it before the product is deleted. Serial numbers that came into stock with a
 * receipt are kept, since the receipt refers to them.
 */
export function removeSerialNumbers(book: Book, product_id: number): void {
  for (const { id, brings_itself: origin } of book.withHiddenRecords.all(serialNumber, {
    where: { product_id },
  })) {
    const hasReceipt =
      origin === serialOrigins.stockStep &&
      balancesBy(book.withHiddenRecords, 'serial', 'party', { item: id }).size > 0
    if (!hasReceipt) book.remove(serialNumber, id)
  }
}

/**
 * Returns how many more serial numbers than pieces each product has in stock, by product id. Products with enough pieces
 * have 0. Products without any serial numbers are left out.
 *
 * A stocktake can cause such a surplus, because it doesn't record which serial numbers are missing.
 */
export function countSurplusSerials(book: Book): Map<number, number> {
  const productId = `r.fields ->> ${jsonPath(serialNumber, 'product_id')}`
  const products = book.withHiddenRecords.query<{ id: number; serials: number; pieces: number }>(
    `select ${productId} as id, units(total(e.quantity)) as serials,
       (select units(total(stock.quantity)) from effects stock
        where stock.book = @book and stock.ledger = 'stock' and stock.item = ${productId}) as pieces
     from effects e join records r on r.id = e.item where e.book = @book and e.ledger = 'serial' group by 1`,
  )
  return new Map(products.map(({ id, serials, pieces }) => [id, Math.max(0, serials - pieces)]))
}

/**
 * Removes surplus serial numbers from stock: those of products with more serial numbers than pieces. Call it after documents
 * were cleared.
 * - `except`: the surplus that stays, by product id. Pass the result of `countSurplusSerials` before the clearing.
 * - The newest serial numbers are removed first, and only those that were assigned to pieces already in stock.
 */
export function removeSurplusSerials(book: Book, { except = new Map<number, number>() } = {}): void {
  for (const [product_id, surplus] of countSurplusSerials(book)) {
    const countToRemove = surplus - (except.get(product_id) ?? 0)
    if (countToRemove <= 0) continue
    const newestFirst = book.withHiddenRecords.all(serialNumber, {
      where: { product_id, brings_itself: serialOrigins.assignedInStock, in_stock: 1 },
      order: '-id',
    })
    // Without a separate posting, a serial number is no longer in stock.
    for (const { id } of newestFirst.slice(0, countToRemove))
      book.patch(serialNumber, id, { brings_itself: serialOrigins.stockStep })
  }
}

/** Returns the product with this id. Refuses a product that doesn't use serial numbers. */
export function requireProductWithSerials(book: Book, id: number | string | undefined): Product {
  const record = book.get(product, id)
  return record.is_serial_number === 1 ? record : refuse(`[${record.product_name}]没有启用序列号管理`)
}
