import { reactive } from 'vue'
import { StockServiceUrl } from '@/shared/services'
import type { Flag } from '@/shared/flagNames'
import { usePagedList } from '@/components/pagedList/usePagedList'

/** Serial numbers with a search: of one product, or of all. */
export function useSerialList(product_id?: string, flags?: Flag) {
  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetProductSNList',
    rows: 'ProductSNList',
    fields: () => ({ product_id, keyword: search.keyword || undefined }),
    flags,
  })
  return { search, list, reload: () => list.load({ overlay: true }) }
}
