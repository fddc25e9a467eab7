import type { Flag } from '@/shared/flagNames'
import { StockServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { useReviewActions } from '@/components/record/useReviewActions'

/** A record of the stock service, or one of its lines. */
export type Row = Record<string, any>

interface StockRecordOptions {
  action: string
  /** Field of the reply that contains the record. */
  infoField: string
  /** Returns the request field with the id of the record. */
  idFields: () => Record<string, string>
  /** Flag that is raised when the record changes. */
  flag: Flag
}

/**
 * Loads a record of the stock service for its detail page, such as a stocktake.
 * - `record`: the record with its loading state.
 * - `review`: builds the buttons to approve or delete the record, see `useReviewActions`.
 *
 * Options:
 * - `action` loads the record. The reply contains the record as `infoField`.
 * - `idFields` returns the request field with the record's id.
 * - `flag` is the reload flag to raise when the record changes.
 */
export function useStockRecord({ action, infoField, idFields, flag }: StockRecordOptions) {
  const service = StockServiceUrl
  const record = useRecord({
    service,
    action,
    info: infoField,
    fields: idFields,
    reloadOnShow: true,
    overlay: 'first',
  })
  return { record, review: useReviewActions(record, { service, fields: idFields, flags: [flag] }) }
}
