import { isPicture } from '../../../src/common/attachments'
import type { Context } from '../../actions'
import { product } from '../../records/goods/products'
import { priced } from '../../records/goods/shown'

/** What tells the prices of goods. Whoever may not know them gets these fields empty, also those of rows inside. */
const prices = [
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

function emptied(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(emptied)
  if (!value || typeof value !== 'object') return value
  return Object.fromEntries(
    Object.entries(value).map(([name, each]) => [name, prices.includes(name) ? '' : emptied(each)]),
  )
}
/** A reply as its reader may see it. */
export const readable = <Reply extends object>(context: Context, reply: Reply): Reply =>
  priced(context).purchase ? reply : (emptied(reply) as Reply)

/** Lines of goods with the pictures of their products. */
export const pictured =
  ({ book }: Context) =>
  <Line extends { product_id: number }>(line: Line) => {
    const picture = book.whole.find(product, line.product_id, true)?.attach_list.find(isPicture)
    return { ...line, product_img: picture?.file_path ?? '' }
  }
