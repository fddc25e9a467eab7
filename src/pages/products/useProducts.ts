import { reactive } from 'vue'
import { type Fields, type Reply } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import type { Flag } from '@/shared/flagNames'
import { usePagedList } from '@/components/pagedList/usePagedList'
import { usePage } from '@/shell/pages'

/** A product as lists show it. */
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

/** A searched list of products. Its title tells how many there are. */
export function useProducts(title: string, flag: Flag, fields: () => Fields) {
  const page = usePage()
  page.title = title
  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetProductList',
    rows: 'ProductList',
    fields: () => ({ add_type: '', keyword: search.keyword || undefined, ...fields() }),
    flags: flag,
    loaded: ({ RecordCount }: Reply) => (page.title = `${title} (${RecordCount})`),
  })
  return { search, list, reload: () => list.load({ overlay: true }) }
}
