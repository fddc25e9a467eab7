import { reviveCodes } from '@/common/reviveCodes'
import type { GoodsLine } from '@/components/lines/mergeLines'

// Lines of stock takes and transfers, which are about goods alone.

/** The lines of a stored take, which services send as a list or as its text. */
export const countedLines = (sent?: Record<string, any>[] | string): Record<string, any>[] =>
  typeof sent === 'string' ? JSON.parse(sent || '[]', reviveCodes) : (sent ?? [])

/** What a stored line and one of the form have in common. */
export const movedLine = ({
  id: gid,
  product_id: id,
  product_name,
  spec,
  unit,
  ratio,
  sale_price,
  allow_decimal,
}: Record<string, any>) => ({ gid, id, product_name, spec, unit, ratio, sale_price, allow_decimal })

/** What is saved of a line besides its figures. */
export const movedProduct = ({
  gid,
  id: product_id,
  product_name,
  spec,
  unit,
  allow_decimal,
}: GoodsLine) => ({
  id: gid || 0,
  product_id,
  product_name,
  spec,
  unit,
  allow_decimal,
  remark: '',
})
