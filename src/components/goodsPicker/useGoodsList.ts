import { computed, reactive, watch } from 'vue'
import { type GoodsPick, productTypes, purposeOf } from '@/common/comeTypes'
import { onFlag } from '@/common/flags'
import { StockServiceUrl } from '@/common/services'
import { type CategoryNode, categoryOptions, type TreeType } from '../categoryTree/categoryTree'
import { loadCategoryTree } from '../categoryTree/loadCategoryTree'
import type { FilterMenu } from '../filters/filterBar.vue'
import { chosenIn, menu } from '../filters/menu'
import { type List, usePagedList } from '../pagedList/usePagedList'

interface GoodsList {
  type: GoodsPick
  /** What there is of them there; 0 for all warehouses. */
  warehouse_id?: number
  /** Whose prices are asked for. */
  payee_id?: number | string
  /** The sort of product; production doesn't ask for one. */
  product_type?: () => 1 | 4 | 5
}

/** The goods that a picker offers, narrowed by category, stock and words: `<GoodsFilters :goods />` asks for these. */
export function useGoodsList({ type, warehouse_id = 0, payee_id = 0, product_type }: GoodsList) {
  const trees = reactive<Partial<Record<TreeType, CategoryNode[]>>>({})
  const treeType = computed<TreeType>(() =>
    product_type?.() === productTypes.service ? 'servicetype' : 'producttype',
  )
  const loadTree = async (of = treeType.value) => (trees[of] = (await loadCategoryTree(of)) ?? trees[of])
  watch(treeType, (of) => trees[of] ?? loadTree(of), { immediate: true })
  onFlag('sync_Category', () => loadTree())

  const answers = reactive<Record<string, number | string>>({
    category_id: -1,
    stock_state: -1,
    sort_order: 1,
  })
  const menus = computed<FilterMenu[]>(() => [
    {
      title: '产品分类',
      groups: [{ key: 'category_id', options: categoryOptions(trees[treeType.value] ?? []) }],
    },
    menu('全部库存商品', 'stock_state', [-1, '全部库存商品'], [2, '库存不为零商品'], [3, '库存为零商品']),
    menu('库存排序', 'sort_order', [1, '默认排序'], [2, '库存低到高'], [3, '库存高到低']),
  ])

  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'SelectProduct',
    rows: 'ProductList',
    fields: () => ({
      warehouse_id,
      keyword: search.keyword || undefined,
      ...chosenIn(menus.value, answers),
      payee_id,
      sort_order: answers.sort_order,
      product_type: product_type?.(),
      ...purposeOf(type),
    }),
    flags: 'sync_goods',
  }) as List // its products become lines as they are chosen
  return reactive({ list, answers, menus, search, reload: () => list.load({ overlay: true }) })
}
