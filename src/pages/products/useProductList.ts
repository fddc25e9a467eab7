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
 * Loads a `list` of products and shows its length in the page's title, after `title`. The user can search it: call
 * `reload()` after changing `search.keyword`. `fields` returns additional filters. The list also reloads when `flag` is
 * raised.
 */
export function useProductList(title: string, flag: Flag, fields: () => Fields) {
  const page = usePage()
  page.title = title
  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetProductList',
    rows: 'ProductList',
    fields: () => ({ add_type: '', keyword: search.keyword || undefined, ...fields() }),
    flags: flag,
    onFirstPage: ({ RecordCount }: Reply) => (page.title = `${title} (${RecordCount})`),
  })
  return { search, list, reload: () => list.load({ overlay: true }) }
}
