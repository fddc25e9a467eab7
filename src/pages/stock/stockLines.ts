import { reviveCodes } from '@/common/reviveCodes'
import type { GoodsLine } from '@/components/lines/mergeLines'

// Lines of stocktakes and transfers, which have no prices.

/**
 * Returns the lines of a stored stocktake, which the service sends as a list or as JSON. Missing lines become an empty list.
 */
export const parseStocktakeLines = (lines?: Record<string, any>[] | string): Record<string, any>[] =>
  typeof lines === 'string' ? JSON.parse(lines || '[]', reviveCodes) : (lines ?? [])

/** Converts a stored line into a line of the form, without its quantities. */
export const toStockFormLine = ({
  id: gid,
  product_id: id,
  product_name,
  spec,
  unit,
  ratio,
  sale_price,
  allow_decimal,
}: Record<string, any>) => ({ gid, id, product_name, spec, unit, ratio, sale_price, allow_decimal })

/** Converts a line of the form for stocktakes or transfers into a line for the request. The caller adds the quantities. */
export const toStockRequestLine = ({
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
