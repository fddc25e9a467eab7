import { isPicture } from '../../../src/shared/attachments'
import type { Context } from '../../actions'
import { type Attachment, jsonPath } from '../../core'
import { product } from '../../records/goods/products'
import { priceVisibility } from '../../records/goods/productReply'

/** Fields that contain purchase prices, or amounts from which these can be calculated. */
const priceFields = [
  'price',
  'cost',
  'purchase_price',
  'unit_price',
  'amount',
  'amout',
  'fee',
  'total_amount',
  'material_amount',
  'working_amount',
  'production_costs',
]

function clearPriceFields(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(clearPriceFields)
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [
      name,
      priceFields.includes(name) ? '' : clearPriceFields(field),
    ]),
  )
}
/** Empties all price fields in a reply, at any depth, if the user can't see purchase prices. */
export const maskPrices = <Reply extends object>(context: Context, reply: Reply): Reply =>
  priceVisibility(context).purchase ? reply : (clearPriceFields(reply) as Reply)

/**
 * Returns a function that adds the path of the product's first picture to a line, as `product_img`. The path is '' if there
 * is no picture. Example: `lines.map(withProductPicture(context))`.
 */
export function withProductPicture({ book }: Context) {
  const pathsById = new Map<number, string>()
  const findPicture = (id: number) => {
    const [row] = book.withHiddenRecords.query<{ files: string | null }>(
      `select fields -> ${jsonPath(product, 'attach_list')} as files from records where id = @id and kind = 'product'`,
      { id },
    )
    const files: Attachment[] = JSON.parse(row?.files ?? '[]')
    return files.find(isPicture)?.file_path ?? ''
  }
  return <Line extends { product_id: number }>(line: Line) => {
    const { product_id: id } = line
    if (!pathsById.has(id)) pathsById.set(id, findPicture(id))
    return { ...line, product_img: pathsById.get(id)! }
  }
}
