import type { Fields } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import type { NumericValue } from '@/components/moneyForm/moneyForm'
import { usePagedList } from '@/components/pagedList/usePagedList'

/** Custom field in lists. */
export interface CustomFieldRow {
  field_id: number
  field_title: string
  /** 'select' or 'single-text'. */
  control_type: string
  /** The options of a 'select', joined by commas. */
  item_option: string
  is_required: NumericValue
  is_showlist: NumericValue
  is_num: NumericValue
  is_unique: NumericValue
}

/**
 * Provides the list of the company's custom fields, see `usePagedList`. The list is loaded each time the page is shown.
 * `filter` returns request fields such as `channel_id`, `control_type` and `keyword`.
 */
export const useCustomFields = (filter: () => Fields) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: 'GetAttributeList',
    rows: 'AttributeList',
    size: Infinity,
    fields: filter,
    reloadOnShow: true,
    refused: { state: 'keep', toast: false },
    failed: 'silent',
  })
