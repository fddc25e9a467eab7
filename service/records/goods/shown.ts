import { isPicture } from '../../../src/shared/attachments'
import type { Context } from '../../actions'
import { type Book, type Right, round } from '../../core'
import { pathsOf } from './categoryTree'
import { unitOf, unitsOf } from './goodsLines'
import { type Product, product } from './products'
import { decimals } from './units'
import { valued } from './worth'

/** A figure in plain digits, also a tiny one; '' where none was given. */
const plain = (value: number | '') =>
  value && Math.abs(value) < 1e-6 ? value.toFixed(8).replace(/0+$/, '') : String(value)

/** Forms take the number 0 for a field left open, so the figures of a product leave as texts. */
export const asTexts = <T extends object>(
  record: T,
): { [K in keyof T]: T[K] extends number | string ? string : T[K] } =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [name, typeof value === 'number' ? plain(value) : value]),
  ) as never

/** Documents that need a price: whoever enters them gets it. */
const uses = {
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

/** Which prices of products a user learns wherever they are told, as in reports. */
export const seesPrices = ({ hasRight }: Context) => {
  const edits = hasRight('stock_product_list.add') || hasRight('stock_product_list.edit')
  return {
    sale: edits || hasRight('stock_product_list.viewsaleprice'),
    purchase: edits || hasRight('stock_product_list.viewpurchaseprice'),
  }
}

/** Which ones he learns also because his forms need them. */
export const priced = (context: Context) => {
  const { hasRight } = context
  const needs = (side: keyof typeof uses) =>
    uses[side].some((module) => hasRight(`${module}.add` as Right) || hasRight(`${module}.edit` as Right))
  const sees = seesPrices(context)
  return { sale: sees.sale || needs('sale'), purchase: sees.purchase || needs('purchase') }
}

const figures = {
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

/** The product without the prices that the user may not know. */
export function masked(product: Product, context: Context): Product {
  const sees = priced(context)
  const hidden = (['sale', 'purchase'] as const).flatMap((side) => (sees[side] ? [] : figures[side]))
  return { ...product, ...Object.fromEntries(hidden.map((name) => [name, ''])) }
}

/** What one unit of a product costs: its own price, else so many times that of the smallest. */
export function unitPrices(product: Product, place: 0 | 1 | 2 | 3, ratio: number) {
  const times = (price: number | '') => (price === '' ? '' : round(price * ratio, 8))
  const own = place && {
    sale_price: product[`vice_unit_sale_price${place}`],
    purchase_price: product[`vice_unit_purchase_price${place}`],
  }
  return {
    sale_price: own && own.sale_price !== '' ? own.sale_price : times(product.sale_price),
    purchase_price: own && own.purchase_price !== '' ? own.purchase_price : times(product.purchase_price),
  }
}

/** What a line begins with, in whatever unit, before somebody prices it; `ofParts` where only the product's parts tell it. */
export function offeredPrice(book: Book, found: Product, name: string) {
  const { place = 0, ratio = 1 } = unitOf(found, name) ?? {}
  const [own, price] = [found, valued(book, found)].map((each) =>
    Number(unitPrices(each, place, ratio).purchase_price),
  ) as [number, number]
  return { price, ofParts: !own }
}

export const statusText = (status: number) => (status === 2 ? '已下架' : '已上架')

/** Products as pickers show them: in their usual unit, with its price and what there is of it. Lists keep to the smallest. */
export function productRows(context: Context, products: Product[], { smallest = false } = {}) {
  const { book } = context
  const [path, allows] = [pathsOf(book), decimals(book)]
  return products.map((each) => {
    const product = masked(valued(book, each), context)
    const { id, category_id, unit, stock_count, status, attach_list } = product
    const unit_list = unitsOf(product).map(({ unit: vice_unit, ratio, place }) => ({
      vice_unit,
      ratio,
      allow_decimal: allows(vice_unit, unit),
      stock_count: round(stock_count / ratio, 6),
      ...unitPrices(product, place, ratio),
      is_default: place ? product[`vice_unit_is_default${place}`] : 0,
    }))
    const usual = (!smallest && unit_list.find(({ is_default }) => is_default === 1)) || unit_list[0]!
    const { vice_unit, allow_decimal, sale_price, purchase_price } = usual
    return {
      ...asTexts({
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
        stock_count: usual.stock_count,
      }),
      id,
      product_name: product.product_name,
      product_img: attach_list.find(isPicture)?.file_path ?? '',
      category_name: path(category_id),
      bar_code: product.bar_code,
      product_code: product.product_code,
      spec: product.spec,
      remark: product.remark,
      unit: vice_unit,
      allow_decimal,
      is_multi_unit: unit_list.length > 1 ? 1 : 0,
      is_serial_number: product.is_serial_number,
      technical_erector_id: product.technical_erector_id,
      technical_erector_name: product.technical_erector_name,
      payee_id: product.payee_id,
      payee_name: product.payee_name,
      unit_list: unit_list.map(asTexts),
      status,
      status_cn: statusText(status),
    }
  })
}

/** What a product is put together from, or good for, each part with its price of today. */
export const components = ({ assemble_list }: Product, context: Context) => {
  const { book } = context
  const allows = decimals(book)
  return assemble_list.map(({ product_id, unit, ratio, quantity }) => {
    const part = masked(valued(book, book.unrestricted.get(product, product_id, true)), context)
    const place = unitOf(part, unit)?.place ?? 0
    return {
      id: product_id,
      product_name: part.product_name,
      product_type: part.product_type,
      spec: part.spec,
      unit,
      allow_decimal: allows(unit, part.unit),
      ...asTexts({
        ...unitPrices(part, place, ratio),
        stock_count: round(part.stock_count / ratio, 6),
        quantity,
      }),
    }
  })
}
