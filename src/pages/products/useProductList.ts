import { reactive } from 'vue'
import { type Fields, type Reply } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import type { Flag } from '@/shared/flagNames'
import { usePagedList } from '@/components/pagedList/usePagedList'
import { usePage } from '@/shell/pages'

/** A row of a product list. */
export interface ProductRow {
  id: number
  product_img: string
  product_type: number | string
  product_name: string
  spec: string
  unit: string
  status_cn: string
  purchase_price: number | string
  sale_price: number | string
}

/**
 * Loads a list of products, and shows their number in the page's title, after `title`.
 * - `flag`: the list reloads after `raiseReloadFlags(flag)` was called.
 * - `filter` returns the request fields that filter the list.
 *
 * Result:
 * - `list`: the list for `<PagedList>`. Call `list.load()` after the search text has changed.
 * - `search.keyword`: the search text
 */
export function useProductList(title: string, flag: Flag, filter: () => Fields) {
  const page = usePage()
  page.title = title
  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetProductList',
    rows: 'ProductList',
    // `add_type` is always empty for products.
    fields: () => ({ add_type: '', keyword: search.keyword || undefined, ...filter() }),
    flags: flag,
    onFirstPage: ({ RecordCount }: Reply) => (page.title = `${title} (${RecordCount})`),
  })
  return { search, list }
}
