import { isPicture } from '../../../src/shared/attachments'
import type { Context } from '../../actions'
import { type Attachment, jsonPath } from '../../core'
import { product } from '../../records/goods/products'
import { priced } from '../../records/goods/shown'

/** What tells the prices of goods. Whoever may not know them gets these fields empty, also those of rows inside. */
const prices = [
  'price',
  'cost',
  'purchase_price',
  'unit_price',
  'priced',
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

/** Lines of goods with the pictures of their products: read by themselves, for what there is of a product takes adding up. */
export function pictured({ book }: Context) {
  const known = new Map<number, string>()
  const find = (id: number) => {
    const [found] = book.unrestricted.query<{ files: string | null }>(
      `select fields -> ${jsonPath(product, 'attach_list')} as files from records where id = @id and kind = 'product'`,
      { id },
    )
    const files: Attachment[] = JSON.parse(found?.files ?? '[]')
    return files.find(isPicture)?.file_path ?? ''
  }
  return <Line extends { product_id: number }>(line: Line) => {
    const { product_id: id } = line
    if (!known.has(id)) known.set(id, find(id))
    return { ...line, product_img: known.get(id)! }
  }
}
