import { computed, reactive, watch } from 'vue'
import { type GoodsPickerSettings, productTypes, purposeFields } from '@/shared/comeTypes'
import { onFlag } from '@/common/flags'
import { StockServiceUrl } from '@/shared/services'
import { type CategoryNode, categoryOptions, type TreeType } from '../categoryTree/categoryTree'
import { loadCategoryTree } from '../categoryTree/loadCategoryTree'
import type { FilterMenu } from '../filters/filterBar.vue'
import { chosenIn, menu } from '../filters/menu'
import { type List, usePagedList } from '../pagedList/usePagedList'
import { usePage } from '@/shell/pages'

/**
 * The goods that a picker offers, narrowed by category, stock and words: `<GoodsFilters :goods />` asks for these. Whoever
 * opens the page tells the warehouse whose stock shows, and whose prices count. Production asks for no sort of product.
 */
export function useGoodsList(
  type: GoodsPickerSettings,
  product_type?: () => 1 | 4 | 5,
  /** Services are filed like products. */
  { together = false } = {},
) {
  const page = usePage()
  page.title = type.title
  const { payee_id, warehouse_name } = page.query
  const warehouse_id = Number(page.query.warehouse_id) || 0

  const trees = reactive<Partial<Record<TreeType, CategoryNode[]>>>({})
  const treeType = computed<TreeType>(() =>
    !together && product_type?.() === productTypes.service ? 'servicetype' : 'producttype',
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
      payee_id: payee_id || 0,
      sort_order: answers.sort_order,
      product_type: product_type?.(),
      ...purposeFields(type),
    }),
    flags: 'sync_goods',
  }) as List // its products become lines as they are chosen
  return reactive({
    list,
    answers,
    menus,
    search,
    reload: () => list.load({ overlay: true }),
    warehouse_id,
    /** Its name, where there is one. */
    warehouse: warehouse_id ? warehouse_name : undefined,
  })
}
