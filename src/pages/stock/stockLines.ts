import { normalizeReplyField } from '@/common/normalizeReplyField'
import type { GoodsLine } from '@/components/lines/mergeLines'

// Lines of stocktakes and transfers, which have no prices.

/**
 * Returns the lines of a stored stocktake, which the service sends as a list or as JSON. Missing lines become an empty list.
 */
export const parseStocktakeLines = (lines?: Record<string, any>[] | string): Record<string, any>[] =>
  typeof lines === 'string' ? JSON.parse(lines || '[]', normalizeReplyField) : (lines ?? [])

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

/** Converts a form line of a stocktake or transfer into a request line. The caller adds the quantities. */
export const toStockRequestLine = ({
  gid: lineId,
  id: product_id,
  product_name,
  spec,
  unit,
  allow_decimal,
}: GoodsLine) => ({
  id: lineId || 0,
  product_id,
  product_name,
  spec,
  unit,
  allow_decimal,
  remark: '',
})
