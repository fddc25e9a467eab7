import { assembledProductTypes } from '../../../src/shared/comeTypes'
import { stockFlows, type AssemblyType, assemblyTypes, warehouseStatuses } from '../../../src/shared/stock'
import { type Actions, actionWithRight } from '../../actions'
import {
  type Book,
  type StoredRecord,
  balancesBy,
  int,
  date,
  idOf,
  defineCostUpdate,
  defineKind,
  findPeriodLock,
  price,
  quantity,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { findMaterialCost } from '../../records/goods/costs'
import { goodsLineFields, quantityInBaseUnit, stockMovementQuantity } from '../../records/goods/goodsLines'
import { priceModes, toPriceEntries } from '../../records/goods/priceHistory'
import { type Product, product, warehouse } from '../../records/goods/products'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import { parseOpeningStock } from '../../records/goods/openingStock'

/** Assembly or splitting of products. One record changes the stock of the product and of its parts in each warehouse. */
export const assembly = defineKind(
  'assembly',
  {
    date,
    product_id: idOf('product'),
    product_name: text,
    /** A code from `assemblyTypes`. */
    op_type: int,
    counts: rows({ warehouse_id: idOf('warehouse'), count: quantity }),
    /** Parts of one product at that time. */
    parts: rows(goodsLineFields),
    /** What the parts of one product have cost on that day, in yuan. */
    cost: price,
  },
  {
    title: '组装拆分',
    dataset: 'stock',
    module: 'stock_product_list',
    costPrices: (record) =>
      record.op_type === assemblyTypes.assemble
        ? toPriceEntries({ ...record, price_mode: priceModes.onlyRecord }, [
            {
              product_id: record.product_id,
              quantity: record.counts.reduce((sum, { count }) => sum + count, 0),
              ratio: 1,
              price: record.cost,
            },
          ])
        : [],
    effects: ({ product_id, op_type, counts, parts }) => {
      // Assembling adds the product to the stock and takes out its parts. Splitting does the opposite.
      const sign = op_type === assemblyTypes.assemble ? 1 : -1
      const flow = op_type === assemblyTypes.assemble ? stockFlows.assembled : stockFlows.split
      const toEffect = (item: number, party: number, quantity: number) => ({
        ledger: 'stock',
        item,
        party,
        quantity,
        flow,
      })
      return counts.flatMap(({ warehouse_id, count }) => [
        toEffect(product_id, warehouse_id, sign * count),
        ...parts.map((part) =>
          toEffect(part.product_id, warehouse_id, -sign * round(count * stockMovementQuantity(part), 6)),
        ),
      ])
    },
  },
)

function updateAssemblyCost(record: StoredRecord<(typeof assembly)['shape']>, book: Book): void {
  const moment = { day: record.date, position: record.id }
  const cost = round(
    record.parts.reduce(
      (sum, part) => sum + quantityInBaseUnit(part) * findMaterialCost(book, part.product_id, moment),
      0,
    ),
    8,
  )
  if (cost !== record.cost && !findPeriodLock(book, assembly, record))
    book.patch(assembly, record.id, { cost }, { keepsRevision: true })
}
defineCostUpdate(assembly, updateAssemblyCost)

const isAssembled = ({ product_type, assemble_list }: Product) =>
  assembledProductTypes.includes(product_type) && assemble_list.length > 0
const getAssembledProduct = (book: Book, id: string | undefined) => {
  const record = book.get(product, id)
  if (!isAssembled(record) || record.is_recycle_bin) refuse('该产品不是组装产品')
  return record
}

/** Maximum for a product whose parts are all services. */
const withoutLimit = 999_999

/**
 * Returns a function that gives the largest quantities that can be assembled and split in a warehouse, by its id. Parts that
 * are services don't limit them.
 */
function maxQuantitiesLookup(book: Book, assembled: Product) {
  const isWhole = unitDecimalsLookup(book)(assembled.unit) !== 1
  const roundDown = (quantity: number) => {
    const exact = Math.max(0, round(quantity, 6))
    return isWhole ? Math.floor(exact) : exact
  }
  // Several lines may contain the same part.
  const neededPerPiece = new Map<number, number>()
  for (const line of assembled.assemble_list) {
    const quantity = stockMovementQuantity(line)
    if (quantity) neededPerPiece.set(line.product_id, (neededPerPiece.get(line.product_id) ?? 0) + quantity)
  }
  const parts = [...neededPerPiece].map(([item, needed]) => ({
    needed,
    stockByWarehouse: balancesBy(book, 'stock', 'party', { item }),
  }))
  const assembledStock = balancesBy(book, 'stock', 'party', { item: assembled.id })
  return (warehouseId: number) => {
    const possibleByPart = parts.map(
      ({ needed, stockByWarehouse }) => (stockByWarehouse.get(warehouseId)?.quantity ?? 0) / needed,
    )
    return {
      inbound_count_max: possibleByPart.length ? roundDown(Math.min(...possibleByPart)) : withoutLimit,
      split_count_max: roundDown(assembledStock.get(warehouseId)?.quantity ?? 0),
    }
  }
}

/**
 * Returns the parts of one set that is assembled now, or taken apart. Sets that are taken apart return the parts that they were
 * assembled from. New sets may have other parts now.
 */
function partsToMove(book: Book, { id: product_id, assemble_list }: Product, op_type: number) {
  if (op_type !== assemblyTypes.split) return assemble_list
  const lastAssembly = book.withHiddenRecords.first(assembly, { product_id, op_type: assemblyTypes.assemble })
  return lastAssembly?.parts ?? assemble_list
}

/** Returns the action that assembles products from their parts, or splits them, in one or several warehouses. */
function assemblyAction(op_type: AssemblyType) {
  return actionWithRight('stock_product_list.edit', ({ productId, ...fields }, { book, today }) => {
    const assembled = getAssembledProduct(book, productId)
    const maxQuantitiesOf = maxQuantitiesLookup(book.withHiddenRecords, assembled)
    // The form sends the quantities of the warehouses in the same way as the opening stock of a product.
    const counts = parseOpeningStock(fields).filter(({ count }) => count)
    for (const { warehouse_id, count } of counts) {
      const { warehouse_name } = book.get(warehouse, warehouse_id)
      const { inbound_count_max, split_count_max } = maxQuantitiesOf(warehouse_id)
      const max = op_type === assemblyTypes.assemble ? inbound_count_max : split_count_max
      if (count < 0) refuse(`${warehouse_name}操作库存数量不能小于0`)
      if (count > max) refuse(`${warehouse_name}操作库存数量不能大于${max}`)
    }
    if (!counts.length) refuse('请输入库存操作数量')
    const saved = book.create(
      assembly,
      { date: today, product_id: assembled.id, op_type, counts },
      { serverOnly: { parts: partsToMove(book, assembled, op_type) } },
    )
    updateAssemblyCost(saved, book.withHiddenRecords)
    return { id: saved.id }
  })
}

export const StockService = {
  GetAssembleInboundProduct: actionWithRight('stock_product_list.view', (fields, { book }) => {
    const assembled = getAssembledProduct(book, fields.productId)
    const maxQuantitiesOf = maxQuantitiesLookup(book.withHiddenRecords, assembled)
    const parts = partsToMove(book, assembled, Number(fields.op_type))
    return {
      assemble_list: parts.map(({ product_id, product_name, spec, unit, quantity }) => ({
        id: product_id,
        product_name,
        spec,
        unit,
        quantity,
      })),
      // A stopped warehouse is only offered while it has products that can be split.
      WarehouseList: book
        .all(warehouse, { order: 'sort_id' })
        .map(({ id, warehouse_name, status }) => ({
          warehouse_id: id,
          warehouse_name,
          status,
          ...maxQuantitiesOf(id),
        }))
        .filter(({ status, split_count_max }) => status === warehouseStatuses.inUse || split_count_max > 0),
    }
  }),
  ProductAssembleInbound: assemblyAction(assemblyTypes.assemble),
  SplitProduct: assemblyAction(assemblyTypes.split),
} satisfies Actions
