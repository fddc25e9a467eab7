import type { Flag } from '@/shared/flagNames'
import { StockServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { useReview } from '@/components/record/useReview'

/** A document about goods, or a line of one, as the stock service tells of it. */
export type Row = Record<string, any>

interface GoodsRecord {
  get: string
  /** The reply's field that holds it. */
  info: string
  /** Names it in requests. */
  fields: () => Record<string, string>
  /** Raised by whatever changes it. */
  flag: Flag
}

/** A document about goods on its detail page: loaded whenever that is shown, with what may be done to it. */
export function useGoodsRecord({ get: action, info, fields, flag }: GoodsRecord) {
  const service = StockServiceUrl
  const record = useRecord({ service, action, info, fields, everyShow: true, overlay: 'first' })
  return { record, review: useReview(record, { service, fields, flags: [flag] }) }
}
