import { reactive } from 'vue'
import { StockServiceUrl } from '@/shared/services'
import type { Flag } from '@/shared/flagNames'
import { usePagedList } from '@/components/pagedList/usePagedList'

/** Loads a searchable list of serial numbers: those of one product, or all. `flags` make the list reload. */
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
