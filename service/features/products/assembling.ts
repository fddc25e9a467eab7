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
import { goods, inStock } from '../../records/goods/goodsLines'
import { type Product, product, warehouse } from '../../records/goods/products'
import { stockFlows } from '../../records/goods/stock'
import { decimals } from '../../records/goods/units'
import { countsIn } from '../../records/goods/openings'

/** Products put together from others, or taken apart: both sides move in one record, warehouse by warehouse. */
export const assembly = defineKind(
  'assembly',
  {
    date,
    product_id: idOf('product'),
    product_name: text,
    /** 1 put together, 2 taken apart. */
    op_type: int,
    counts: rows({ warehouse_id: idOf('warehouse'), count: quantity }),
    /** What one of it was made of. */
    parts: rows(goods),
  },
  {
    title: '组装拆分',
    dataset: 'stock',
    module: 'stock_product_list',
    effects: ({ product_id, op_type, counts, parts }) => {
      const sign = op_type === 1 ? 1 : -1
      const flow = op_type === 1 ? stockFlows.assembled : stockFlows.split
      const move = (item: number, party: number, quantity: number) => ({
        ledger: 'stock',
        item,
        party,
        quantity,
        flow,
      })
      return counts.flatMap(({ warehouse_id, count }) => [
        move(product_id, warehouse_id, sign * count),
        ...parts.map((part) => move(part.product_id, warehouse_id, -sign * round(count * inStock(part), 6))),
      ])
    },
  },
)

const isAssembled = ({ product_type, assemble_list }: Product) =>
  (product_type === 2 || product_type === 3) && assemble_list.length > 0
const find = (book: Book, id: string | undefined) => {
  const found = book.get(product, id)
  if (!isAssembled(found) || found.is_recycle_bin) refuse('该产品不是组装产品')
  return found
}

/** How many can be put together or taken apart in each warehouse. Services are there without end. */
function most(book: Book, found: Product) {
  const wholes = decimals(book)(found.unit) !== 1
  const count = (number: number) => {
    const exact = Math.max(0, round(number, 6))
    return wholes ? Math.floor(exact) : exact
  }
  const own = balances(book, 'stock', 'party', { item: found.id })
  // A part may stand in several lines.
  const needed = new Map<number, number>()
  for (const part of found.assemble_list)
    if (inStock(part)) needed.set(part.product_id, (needed.get(part.product_id) ?? 0) + inStock(part))
  const parts = [...needed].map(([item, each]) => [each, balances(book, 'stock', 'party', { item })] as const)
  return (warehouse: number) => ({
    inbound_count_max: parts.length
      ? count(Math.min(...parts.map(([each, lying]) => (lying.get(warehouse)?.quantity ?? 0) / each)))
      : 999_999,
    split_count_max: count(own.get(warehouse)?.quantity ?? 0),
  })
}

function move(op_type: 1 | 2) {
  return actionWithRight('stock_product_list.edit', ({ productId, ...fields }, { book, today }) => {
    const found = find(book, productId)
    const maxima = most(book.unrestricted, found)
    const counts = countsIn(fields).filter(({ count }) => count)
    for (const { warehouse_id, count } of counts) {
      const { warehouse_name } = book.get(warehouse, warehouse_id)
      const { inbound_count_max, split_count_max } = maxima(warehouse_id)
      const max = op_type === 1 ? inbound_count_max : split_count_max
      if (count < 0) refuse(`${warehouse_name}操作库存数量不能小于0`)
      if (count > max) refuse(`${warehouse_name}操作库存数量不能大于${max}`)
    }
    if (!counts.length) refuse('请输入库存操作数量')
    const moved = { date: today, product_id: found.id, op_type, counts }
    return { id: book.save(assembly, moved, 0, { serverOnly: { parts: found.assemble_list } }).id }
  })
}

export const StockService = {
  GetAssembleInboundProduct: actionWithRight('stock_product_list.view', ({ productId }, { book }) => {
    const found = find(book, productId)
    const maxima = most(book.unrestricted, found)
    return {
      assemble_list: found.assemble_list.map(({ product_id, product_name, spec, unit, quantity }) => ({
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
          ...maxima(id),
        }))
        .filter(({ status, split_count_max }) => status === 1 || split_count_max > 0),
    }
  }),
  ProductAssembleInbound: move(1),
  SplitProduct: move(2),
} satisfies Actions
