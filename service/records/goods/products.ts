import { productTypes } from '../../../src/shared/comeTypes'
import {
  type Book,
  type StoredRecord,
  type Values,
  customFieldValues,
  attachments,
  int,
  fromLedger,
  idOf,
  defineKind,
  kinds,
  optional,
  serverOnly,
  sortOrder,
  price,
  quantity,
  rate,
  round,
  rows,
  text,
} from '../../core'
import { goods, measured } from './goodsLines'
import { pinyinKey } from './pinyin'
import { copiedPrices, formerPrices, ownPrices, showPrices, typedBy, typedPrices } from './prices'
import { hasStock, stockFlows } from './stock'

/** A unit of measure. Products keep its name. */
export const unit = defineKind(
  'unit',
  { unit_name: text, allow_decimal: { ...int, default: 1 }, sort_order: sortOrder, remark: text },
  {
    title: '单位',
    dataset: 'product',
    module: 'stock_product_list',
    required: { unit_name: '名称不能为空' },
    nameField: 'unit_name',
    searchFields: ['unit_name'],
  },
)

export const warehouse = defineKind(
  'warehouse',
  {
    warehouse_name: text,
    /** 1 in use, 2 stopped: no longer offered. */
    status: { ...int, default: 1 },
    sort_id: sortOrder,
  },
  {
    title: '仓库',
    dataset: 'warehouse',
    module: 'stock_warehouse',
    required: { warehouse_name: '名称不能为空' },
    nameField: 'warehouse_name',
  },
)

/** Forms send 0 for the prices of a unit that isn't in use: it has none, and whoever adds one there begins anew. */
const unpriced = (product: Record<`vice_unit${1 | 2 | 3}`, string>) =>
  Object.fromEntries(
    ([1, 2, 3] as const)
      .filter((place) => !product[`vice_unit${place}`])
      .flatMap((place) => [
        [`vice_unit_sale_price${place}`, ''],
        [`vice_unit_purchase_price${place}`, ''],
      ]),
  )

type Part = Values<typeof goods>
/** The parts of a product. Its form gives all of them anew: those that it leaves as they were hold as much as they did. */
function partsOf({ id, assemble_list }: { id: number; assemble_list: Part[] }, book: Book): Part[] {
  if (!assemble_list.length) return []
  const had = (book.unrestricted.find(kinds.get('product')!, id)?.assemble_list ?? []) as Part[]
  const isSame = (part: Part) => (old: Part) =>
    old.product_id === part.product_id && old.unit === part.unit && old.quantity === part.quantity
  return measured(book, assemble_list).map((part) => ({
    ...part,
    ratio: had.find(isSame(part))?.ratio ?? part.ratio,
  }))
}

/** Goods, services, and what is put together from others. */
export const product = defineKind(
  'product',
  {
    product_name: text,
    /** Its place among the names. */
    name_key: text,
    product_type: { ...int, default: productTypes.goods },
    category_id: idOf(['category.producttype', 'category.servicetype']),
    category_name: text,
    bar_code: text,
    product_code: text,
    spec: text,
    remark: text,
    sort_id: sortOrder,
    /** 1 on the shelf, 2 off it. */
    status: { ...int, default: 1 },
    /** In the recycle bin a product keeps its stock, so it lies in one of its own. A right of its own leads there. */
    is_recycle_bin: serverOnly(int),
    // Its units: up to three others beside the smallest, each worth so many of it.
    unit: text,
    is_multi_unit: int,
    vice_unit1: text,
    vice_unit_ratio1: rate,
    vice_unit_is_default1: int,
    vice_unit_sale_price1: optional(price),
    vice_unit_purchase_price1: optional(price),
    vice_unit2: text,
    vice_unit_ratio2: rate,
    vice_unit_is_default2: int,
    vice_unit_sale_price2: optional(price),
    vice_unit_purchase_price2: optional(price),
    vice_unit3: text,
    vice_unit_ratio3: rate,
    vice_unit_is_default3: int,
    vice_unit_sale_price3: optional(price),
    vice_unit_purchase_price3: optional(price),
    /** The names that its units had before, each with the one that it has now. */
    renamed_units: serverOnly(rows({ unit: text, now: text })),
    // Without tax, for one of its smallest unit.
    sale_price: price,
    sale_tax_rate: optional(rate),
    purchase_price: optional(price),
    purchase_tax_rate: optional(rate),
    /** What somebody has typed as the purchase prices of its units, and since when. */
    typed_prices: serverOnly(typedPrices),
    /** What the opening stock has cost, and where it lies. */
    cost_price: optional(price),
    opening: rows({ warehouse_id: idOf('warehouse'), count: quantity }),
    stock_count: fromLedger('stock', 'quantity'),
    open_stock_forewarn: int,
    stock_min: optional(quantity),
    stock_max: optional(quantity),
    is_serial_number: int,
    /** The usual supplier. */
    payee_id: idOf('counterparty', { whenCleared: 'emptied' }),
    payee_name: text,
    // What selling and installing it brings to staff: the amount counts where there are both.
    sales_commission_amount: optional(price),
    sales_commission_rate: optional(rate),
    technical_installation_fee: optional(price),
    technical_installation_fee_rate: optional(rate),
    technical_erector_id: idOf('employee', { whenCleared: 'emptied' }),
    technical_erector_name: text,
    /** What one of it is put together from, or the uses that a package is good for. */
    assemble_list: rows(goods),
    /** For how many days a package can be used; 0 for good. */
    valid_days: int,
    attach_list: attachments,
    answers: customFieldValues,
  },
  {
    title: '产品',
    dataset: 'product',
    module: 'stock_product_list',
    required: {
      product_name: '请填写产品名称',
      category_id: '请选择产品分类',
      unit: '请选择产品单位',
    },
    nameField: 'product_name',
    // One that is counted in boxes is another one than that of the same name in bottles.
    matchFields: ['product_type', 'spec', 'unit'],
    copyOverrides: (product) => ({ opening: [], typed_prices: copiedPrices(product) }),
    searchFields: ['product_name', 'bar_code', 'product_code', 'spec'],
    type: 'product_type',
    payee_id: false,
    deriveFields(product, book) {
      const prices = unpriced(product)
      return {
        typed_prices: typedBy({ ...product, ...prices }, book),
        name_key: pinyinKey(product.product_name),
        assemble_list: partsOf(product, book),
        ...prices,
      }
    },
    migrateFields: formerPrices,
    costPrices: ownPrices,
    updatePrices: showPrices,
    effects: ({ id, product_type, cost_price, opening }) =>
      hasStock(product_type)
        ? opening.map(({ warehouse_id, count }) => ({
            ledger: 'stock',
            item: id,
            party: warehouse_id,
            quantity: count,
            amount: round(count * (Number(cost_price) || 0)),
            flow: stockFlows.opening,
          }))
        : [],
  },
)
export type Product = StoredRecord<(typeof product)['shape']>
