import { productTypes } from '../../../src/shared/comeTypes'
import { stockFlows, productStatuses, warehouseStatuses } from '../../../src/shared/stock'
import {
  type Book,
  type StoredRecord,
  type Values,
  customFieldValues,
  attachments,
  compactText,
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
import { goodsLineFields, resolveLineUnits } from './goodsLines'
import { pinyinSortKey } from './pinyin'
import { manualPricesOfCopy, productPriceHistory, mergeManualPrices, manualPriceRows } from './priceHistory'
import { isKeptInStock } from './stockLedger'

/** A unit of measure. Products and lines store its name, not its id. */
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
    status: { ...int, default: warehouseStatuses.inUse },
    sort_id: sortOrder,
  },
  {
    title: '仓库',
    dataset: 'warehouse',
    module: 'stock_warehouse',
    required: { warehouse_name: '名称不能为空' },
    nameField: 'warehouse_name',
    isActive: ({ status }) => status !== warehouseStatuses.stopped,
  },
)

/**
 * Returns empty prices for the units that a product doesn't use, because forms send 0 for them. Otherwise a unit that is
 * added later would start with the price 0.
 */
const clearUnusedUnitPrices = (product: Record<`vice_unit${1 | 2 | 3}`, string>) =>
  Object.fromEntries(
    ([1, 2, 3] as const)
      .filter((unitIndex) => !product[`vice_unit${unitIndex}`])
      .flatMap((unitIndex) => [
        [`vice_unit_sale_price${unitIndex}`, ''],
        [`vice_unit_purchase_price${unitIndex}`, ''],
      ]),
  )

type AssemblyPart = Values<typeof goodsLineFields>
/**
 * Fills in the units of a product's assembly parts. The form sends all parts again: a part that hasn't changed keeps its
 * ratio.
 */
function resolveAssemblyParts(
  { id, assemble_list }: { id: number; assemble_list: AssemblyPart[] },
  book: Book,
): AssemblyPart[] {
  if (!assemble_list.length) return []
  const oldParts = (book.withHiddenRecords.find(kinds.get('product')!, id)?.assemble_list ??
    []) as AssemblyPart[]
  return resolveLineUnits(book, assemble_list).map((part) => {
    const unchangedPart = oldParts.find(
      ({ product_id, unit, quantity }) =>
        product_id === part.product_id && unit === part.unit && quantity === part.quantity,
    )
    return { ...part, ratio: unchangedPart?.ratio ?? part.ratio }
  })
}

/** Goods, services, assembled products and packages. */
export const product = defineKind(
  'product',
  {
    product_name: text,
    /** Key that sorts products by the pinyin of their names. */
    name_key: text,
    product_type: { ...int, default: productTypes.goods },
    category_id: idOf(['category.producttype', 'category.servicetype']),
    category_name: text,
    bar_code: text,
    product_code: text,
    spec: text,
    remark: text,
    sort_id: sortOrder,
    status: { ...int, default: productStatuses.onSale },
    /**
     * 1: in the recycle bin, which has a right of its own. It isn't the bin of deleted records: the product keeps its stock.
     */
    is_recycle_bin: serverOnly(int),
    // The base unit, and up to three larger ones with the number of base units that each holds.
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
    /** Previous names of the units, with the current name of each. */
    renamed_units: serverOnly(rows({ unit: text, now: text })),
    // Prices are without tax, for one base unit.
    sale_price: price,
    sale_tax_rate: optional(rate),
    purchase_price: optional(price),
    purchase_tax_rate: optional(rate),
    /** Manual prices: purchase prices that users have typed, with their days. */
    typed_prices: serverOnly(manualPriceRows),
    /** Cost price and warehouses of the opening stock. */
    cost_price: optional(price),
    opening: rows({ warehouse_id: idOf('warehouse'), count: quantity }),
    stock_count: fromLedger('stock', 'quantity'),
    open_stock_forewarn: int,
    stock_min: optional(quantity),
    stock_max: optional(quantity),
    is_serial_number: int,
    /** The default supplier. */
    payee_id: idOf('counterparty', { whenCleared: 'emptied' }),
    payee_name: text,
    // Commission and installation fee for employees. If both an amount and a rate are given, the amount counts.
    sales_commission_amount: optional(price),
    sales_commission_rate: optional(rate),
    technical_installation_fee: optional(price),
    technical_installation_fee_rate: optional(rate),
    technical_erector_id: idOf('employee', { whenCleared: 'emptied' }),
    technical_erector_name: text,
    /** Parts of one assembled product, or the items of a package. */
    assemble_list: rows(goodsLineFields),
    /** Number of days for which a package can be used. 0: without limit. */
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
    // Two products may have the same name, but different units, such as boxes and bottles.
    matchFields: ['product_type', 'spec', 'unit'],
    copyOverrides: (product, { target }) => ({
      opening: [],
      typed_prices: manualPricesOfCopy(product),
      // A scan finds only one of two products with the same barcode, so the product of the target book keeps it.
      bar_code: takeBarcode(target, product.bar_code),
    }),
    searchFields: ['product_name', 'bar_code', 'product_code', 'spec'],
    type: 'product_type',
    payee_id: false,
    deriveFields(product, book) {
      const prices = clearUnusedUnitPrices(product)
      return {
        typed_prices: mergeManualPrices({ ...product, ...prices }, book),
        name_key: pinyinSortKey(product.product_name),
        assemble_list: resolveAssemblyParts(product, book),
        ...prices,
      }
    },
    costPrices: productPriceHistory,
    effects: ({ id, product_type, cost_price, opening }) =>
      isKeptInStock(product_type)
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

/** Returns the product that a record contains, also if it was deleted since or is hidden from the user. */
export const getProduct = (book: Book, id: number): Product =>
  book.withHiddenRecords.get(product, id, { includeDeleted: true })

interface ProductWithBarcode {
  id: number
  product_name: string
  spec: string
  bar_code: string
}

/** Returns the products with this barcode, except for those in the recycle bin. Spaces, dashes and capitals may differ. */
export function findProductsByBarcode(book: Book, barcode: string): ProductWithBarcode[] {
  const keyword = compactText(barcode)
  if (!keyword) return []
  // The keyword search uses the index, so not every product has to be read.
  return book
    .selectFields(
      product,
      { where: { is_recycle_bin: 0 }, keyword },
      'id',
      'product_name',
      'spec',
      'bar_code',
    )
    .filter(({ bar_code }) => compactText(bar_code) === keyword)
}

/**
 * Returns whether a text is a barcode. Every code has a digit other than 0. Placeholders such as "无", "0" or "N/A", which users
 * enter for goods without a barcode, have none.
 */
const isBarcode = (text: string) => /[1-9]/.test(compactText(text))

/**
 * Returns another product that has the same barcode, unless that is in the recycle bin. Returns undefined for placeholders,
 * which many products may have.
 */
export const findBarcodeOwner = (
  book: Book,
  { id, bar_code }: Pick<ProductWithBarcode, 'id' | 'bar_code'>,
): ProductWithBarcode | undefined =>
  isBarcode(bar_code)
    ? findProductsByBarcode(book.withHiddenRecords, bar_code).find((other) => other.id !== id)
    : undefined

/** The barcodes in the target book of a copy. A search for each product would take minutes for 20,000 of them. */
const barcodesByTarget = new WeakMap<Book, Set<string>>()
function takeBarcode(target: Book, barcode: string): string {
  if (!isBarcode(barcode)) return barcode
  let used = barcodesByTarget.get(target)
  if (!used) {
    const products = target.withHiddenRecords.selectFields(
      product,
      { where: { is_recycle_bin: 0 } },
      'bar_code',
    )
    barcodesByTarget.set(target, (used = new Set(products.map(({ bar_code }) => compactText(bar_code)))))
  }
  if (used.has(compactText(barcode))) return ''
  used.add(compactText(barcode))
  return barcode
}
