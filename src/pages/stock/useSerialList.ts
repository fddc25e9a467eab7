import { reactive } from 'vue'
import { StockServiceUrl } from '@/shared/services'
import type { Flag } from '@/shared/flagNames'
import { usePagedList } from '@/components/pagedList/usePagedList'

/**
 * Loads a `list` of serial numbers: those of a product or, without `product_id`, all.
 * - To search, change `search.keyword` and call `list.load()`.
 * - `flag` is a reload flag: the list reloads after it was raised.
 */
export function useSerialList(product_id?: string, flag?: Flag) {
  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetProductSNList',
    rows: 'ProductSNList',
    fields: () => ({ product_id, keyword: search.keyword || undefined }),
    flags: flag,
  })
  return { search, list }
}
