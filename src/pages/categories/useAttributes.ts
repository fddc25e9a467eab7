import type { Fields } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { usePagedList } from '@/components/pagedList/usePagedList'

type Code = number | string

/** A field of the company's own, as lists show it. */
export interface AttributeRow {
  field_id: number
  field_title: string
  control_type: '' | 'select' | 'single-text'
  /** The options of a 'select', joined by commas. */
  item_option: string
  is_required: Code
  is_showlist: Code
  is_num: Code
  is_unique: Code
}

/** The company's own fields, asked for anew at every show. */
export const useAttributes = (fields: () => Fields) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: 'GetAttributeList',
    rows: 'AttributeList',
    size: Infinity,
    fields,
    everyShow: true,
    refused: { state: 'keep', toast: false },
    failed: 'silent',
  })
