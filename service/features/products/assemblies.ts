import { type Actions, actionWithRight } from '../../actions'
import {
  type Book,
  balances,
  int,
  date,
  idOf,
  defineKind,
  quantity,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { goodsLineFields, stockMovementQuantity } from '../../records/goods/goodsLines'
import { type Product, product, warehouse } from '../../records/goods/products'
import { stockFlows } from '../../records/goods/stockLedger'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import { parseOpeningStock } from '../../records/goods/openingStock'

/** Assembly or splitting of products. One record changes the stock of the product and of its parts in each warehouse. */
export const assembly = defineKind(
  'assembly',
  {
    date,
    product_id: idOf('product'),
    product_name: text,
    /** 1: assembled. 2: split. */
    op_type: int,
    counts: rows({ warehouse_id: idOf('warehouse'), count: quantity }),
    /** Parts of one product at that time. */
    parts: rows(goodsLineFields),
  },
  {
    title: '组装拆分',
    dataset: 'stock',
    module: 'stock_product_list',
    effects: ({ product_id, op_type, counts, parts }) => {
      const sign = op_type === 1 ? 1 : -1
      const flow = op_type === 1 ? stockFlows.assembled : stockFlows.split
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

const isAssembled = ({ product_type, assemble_list }: Product) =>
  (product_type === 2 || product_type === 3) && assemble_list.length > 0
const getAssembledProduct = (book: Book, id: string | undefined) => {
  const record = book.get(product, id)
  if (!isAssembled(record) || record.is_recycle_bin) refuse('该产品不是组装产品')
  return record
}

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
  const own = balances(book, 'stock', 'party', { item: assembled.id })
  // Several lines may contain the same part.
  const needed = new Map<number, number>()
  for (const part of assembled.assemble_list)
    if (stockMovementQuantity(part))
      needed.set(part.product_id, (needed.get(part.product_id) ?? 0) + stockMovementQuantity(part))
  const parts = [...needed].map(
    ([item, quantity]) => [quantity, balances(book, 'stock', 'party', { item })] as const,
  )
  return (warehouse: number) => ({
    inbound_count_max: parts.length
      ? roundDown(
          Math.min(...parts.map(([quantity, stock]) => (stock.get(warehouse)?.quantity ?? 0) / quantity)),
        )
      : 999_999,
    split_count_max: roundDown(own.get(warehouse)?.quantity ?? 0),
  })
}

function assemblyAction(op_type: 1 | 2) {
  return actionWithRight('stock_product_list.edit', ({ productId, ...fields }, { book, today }) => {
    const assembled = getAssembledProduct(book, productId)
    const maxQuantitiesOf = maxQuantitiesLookup(book.unrestricted, assembled)
    const counts = parseOpeningStock(fields).filter(({ count }) => count)
    for (const { warehouse_id, count } of counts) {
      const { warehouse_name } = book.get(warehouse, warehouse_id)
      const { inbound_count_max, split_count_max } = maxQuantitiesOf(warehouse_id)
      const max = op_type === 1 ? inbound_count_max : split_count_max
      if (count < 0) refuse(`${warehouse_name}操作库存数量不能小于0`)
      if (count > max) refuse(`${warehouse_name}操作库存数量不能大于${max}`)
    }
    if (!counts.length) refuse('请输入库存操作数量')
    const fieldsToSave = { date: today, product_id: assembled.id, op_type, counts }
    return { id: book.save(assembly, fieldsToSave, 0, { serverOnly: { parts: assembled.assemble_list } }).id }
  })
}

export const StockService = {
  GetAssembleInboundProduct: actionWithRight('stock_product_list.view', ({ productId }, { book }) => {
    const assembled = getAssembledProduct(book, productId)
    const maxQuantitiesOf = maxQuantitiesLookup(book.unrestricted, assembled)
    return {
      assemble_list: assembled.assemble_list.map(({ product_id, product_name, spec, unit, quantity }) => ({
        id: product_id,
        product_name,
        spec,
        unit,
        quantity,
      })),
      WarehouseList: book
        .all(warehouse, { order: 'sort_id' })
        .map(({ id, warehouse_name, status }) => ({
          warehouse_id: id,
          warehouse_name,
          status,
          ...maxQuantitiesOf(id),
        }))
        .filter(({ status, split_count_max }) => status === 1 || split_count_max > 0),
    }
  }),
  ProductAssembleInbound: assemblyAction(1),
  SplitProduct: assemblyAction(2),
} satisfies Actions
