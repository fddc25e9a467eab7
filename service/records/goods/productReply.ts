import { isPicture } from '../../../src/shared/attachments'
import { productStatuses } from '../../../src/shared/stock'
import type { Context } from '../../actions'
import { type Book, type Right, round } from '../../core'
import { findCost } from './costs'
import { omitUnavailableReferences } from '../../core/references'
import { categoryPathLookup } from './productCategories'
import { findProductUnit, productUnits, quantityInBaseUnit } from './goodsLines'
import { type Product, product, getProduct } from './products'
import { unitDecimalsLookup } from './unitDecimals'

/** Writes a number without an exponent, which JavaScript uses for tiny ones. '' stays ''. */
const formatPlainNumber = (value: number | '') =>
  value && Math.abs(value) < 1e-6 ? value.toFixed(8).replace(/0+$/, '') : String(value)

/** Converts the numbers of a record into texts, because forms treat the number 0 as an empty field. */
export const numbersToTexts = <T extends object>(
  record: T,
): { [K in keyof T]: T[K] extends number | string ? string : T[K] } =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [
      name,
      typeof value === 'number' ? formatPlainNumber(value) : value,
    ]),
  ) as never

/** Modules whose documents need a price. Users who enter such documents may see it. */
const modulesWithPrices = {
  sale: [
    'stock_sale_list',
    'stock_sale_refund_list',
    'stock_quotation_list',
    'contract_list1',
    'package_list',
    'billing_cashier',
    'member_sale_list',
  ],
  purchase: [
    'stock_purchase_list',
    'stock_purchase_refund_list',
    'stock_purchase_bill',
    'stock_inbound_list',
    'stock_outbound_list',
    'contract_list2',
    'production_task',
    'production_bom',
  ],
} as const

/**
 * Returns whether the user can see the `sale` and `purchase` prices of products in stock reports, as two booleans.
 * Everywhere else, use `priceVisibility`.
 */
export const stockReportPriceVisibility = ({ hasRight }: Context) => ({
  sale: hasRight('stock_product_list.viewsaleprice'),
  purchase: hasRight('stock_product_list.viewpurchaseprice'),
})

/**
 * Returns whether the user can see the `sale` and `purchase` prices of products, as two booleans. Users who can enter
 * documents with these prices can see them. Stock reports are stricter: use `stockReportPriceVisibility` there.
 */
export const priceVisibility = (context: Context) => {
  const { hasRight } = context
  const entersDocuments = (side: keyof typeof modulesWithPrices) =>
    modulesWithPrices[side].some(
      (module) => hasRight(`${module}.add` as Right) || hasRight(`${module}.edit` as Right),
    )
  const visible = stockReportPriceVisibility(context)
  return {
    sale: visible.sale || entersDocuments('sale'),
    purchase: visible.purchase || entersDocuments('purchase'),
  }
}

const priceFields = {
  sale: [
    'sale_price',
    'vice_unit_sale_price1',
    'vice_unit_sale_price2',
    'vice_unit_sale_price3',
    'sales_commission_amount',
    'technical_installation_fee',
  ],
  purchase: [
    'purchase_price',
    'cost_price',
    'vice_unit_purchase_price1',
    'vice_unit_purchase_price2',
    'vice_unit_purchase_price3',
  ],
} as const

/**
 * Returns a copy of the product in which all prices that the user can't see are ''. Users who edit products get all prices:
 * the product form sends them back, also those that it doesn't show.
 */
export function hidePrices(product: Product, context: Context): Product {
  const { hasRight } = context
  if (hasRight('stock_product_list.add') || hasRight('stock_product_list.edit')) return product
  const visible = priceVisibility(context)
  const hidden = (['sale', 'purchase'] as const).flatMap((side) => (visible[side] ? [] : priceFields[side]))
  return { ...product, ...Object.fromEntries(hidden.map((name) => [name, ''])) }
}

/**
 * Returns the `sale_price` and the `purchase_price` of a product's unit, in yuan. `unitIndex` and `ratio` come from
 * `productUnits`. A unit without its own price costs `ratio` times the price of the base unit. If the base unit has no price
 * either, the price is ''.
 */
export function unitPrices(product: Product, unitIndex: 0 | 1 | 2 | 3, ratio: number) {
  const priceOfPieces = (basePrice: number | '') => (basePrice === '' ? '' : round(basePrice * ratio, 8))
  const fromBaseUnit = {
    sale_price: priceOfPieces(product.sale_price),
    purchase_price: priceOfPieces(product.purchase_price),
  }
  if (!unitIndex) return fromBaseUnit
  const ownSalePrice = product[`vice_unit_sale_price${unitIndex}`]
  const ownPurchasePrice = product[`vice_unit_purchase_price${unitIndex}`]
  return {
    sale_price: ownSalePrice === '' ? fromBaseUnit.sale_price : ownSalePrice,
    purchase_price: ownPurchasePrice === '' ? fromBaseUnit.purchase_price : ownPurchasePrice,
  }
}

/** Returns the product with a purchase price to show: a set without one has today's cost of its parts, or '' if that is unknown. */
export function withPurchasePrice<ShownProduct extends Pick<Product, 'purchase_price' | 'assemble_list'>>(
  book: Book,
  product: ShownProduct,
): ShownProduct {
  if (Number(product.purchase_price) || !product.assemble_list.length) return product
  const price = product.assemble_list.reduce(
    (sum, part) => sum + quantityInBaseUnit(part) * findCost(book, part.product_id),
    0,
  )
  return { ...product, purchase_price: round(price, 8) || '' }
}

/**
 * Returns the default purchase price of a product on a new document line. `unitName` is the unit of the line.
 * - `price`: in yuan, 0 if unknown.
 * - `isFromParts`: true if the product has no price of its own. `price` is then the cost of its assembly parts, or 0
 *   without parts.
 */
export function defaultPurchasePrice(book: Book, product: Product, unitName: string) {
  const { unitIndex = 0, ratio = 1 } = findProductUnit(product, unitName) ?? {}
  const ownPrice = Number(unitPrices(product, unitIndex, ratio).purchase_price)
  const { purchase_price } = unitPrices(withPurchasePrice(book, product), unitIndex, ratio)
  return { price: Number(purchase_price), isFromParts: !ownPrice }
}

export const productStatusText = (status: number) =>
  status === productStatuses.withdrawn ? '已下架' : '已上架'

/**
 * Converts products into rows for lists and pickers. Prices that the user can't see are ''. Price and stock are for the
 * default unit, or with `useBaseUnit` for the base unit. The default supplier is left out if he isn't available any more.
 */
export function toProductRows(context: Context, products: Product[], { useBaseUnit = false } = {}) {
  const { book } = context
  const categoryPath = categoryPathLookup(book)
  const allowDecimal = unitDecimalsLookup(book)
  const { payee_id } = product.shape
  return products.map((record) => {
    const withSupplier = omitUnavailableReferences(book, { payee_id }, record)
    const product = hidePrices(withPurchasePrice(book, withSupplier), context)
    const { id, category_id, unit, stock_count, status, attach_list } = product
    const unit_list = productUnits(product).map(({ unit: vice_unit, ratio, unitIndex }) => ({
      vice_unit,
      ratio,
      allow_decimal: allowDecimal(vice_unit, unit),
      stock_count: round(stock_count / ratio, 6),
      ...unitPrices(product, unitIndex, ratio),
      is_default: unitIndex ? product[`vice_unit_is_default${unitIndex}`] : 0,
    }))
    const defaultUnit =
      (!useBaseUnit && unit_list.find(({ is_default }) => is_default === 1)) || unit_list[0]!
    const { vice_unit: defaultUnitName, allow_decimal, sale_price, purchase_price } = defaultUnit
    return {
      ...numbersToTexts({
        product_type: product.product_type,
        category_id,
        sale_tax_rate: product.sale_tax_rate,
        purchase_tax_rate: product.purchase_tax_rate,
        sales_commission_amount: product.sales_commission_amount,
        sales_commission_rate: product.sales_commission_rate,
        technical_installation_fee: product.technical_installation_fee,
        technical_installation_fee_rate: product.technical_installation_fee_rate,
        sale_price,
        purchase_price,
        stock_count: defaultUnit.stock_count,
      }),
      id,
      product_name: product.product_name,
      product_img: attach_list.find(isPicture)?.file_path ?? '',
      category_name: categoryPath(category_id),
      bar_code: product.bar_code,
      product_code: product.product_code,
      spec: product.spec,
      remark: product.remark,
      unit: defaultUnitName,
      allow_decimal,
      is_multi_unit: unit_list.length > 1 ? 1 : 0,
      is_serial_number: product.is_serial_number,
      technical_erector_id: product.technical_erector_id,
      technical_erector_name: product.technical_erector_name,
      payee_id: product.payee_id,
      payee_name: product.payee_name,
      unit_list: unit_list.map(numbersToTexts),
      status,
      status_cn: productStatusText(status),
    }
  })
}

/** Returns the parts of an assembled product, or the items of a package, with their current prices and stock. */
export const toAssemblyPartRows = ({ assemble_list }: Product, context: Context) => {
  const { book } = context
  const allowDecimal = unitDecimalsLookup(book)
  return assemble_list.map(({ product_id, unit, ratio, quantity }) => {
    const part = hidePrices(withPurchasePrice(book, getProduct(book, product_id)), context)
    const unitIndex = findProductUnit(part, unit)?.unitIndex ?? 0
    return {
      id: product_id,
      product_name: part.product_name,
      product_type: part.product_type,
      spec: part.spec,
      unit,
      allow_decimal: allowDecimal(unit, part.unit),
      ...numbersToTexts({
        ...unitPrices(part, unitIndex, ratio),
        stock_count: round(part.stock_count / ratio, 6),
        quantity,
      }),
    }
  })
}
