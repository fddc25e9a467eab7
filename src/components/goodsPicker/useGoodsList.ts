import { computed, reactive, watch } from 'vue'
import { type GoodsPickerSettings, productTypes, purposeFields, type ProductTab } from '@/shared/comeTypes'
import { onReloadFlag } from '@/common/flags'
import { StockServiceUrl } from '@/shared/services'
import { stockStates } from '@/shared/stock'
import {
  type CategoryNode,
  toCategoryFilterOptions,
  type ProductCategoryType,
} from '../categoryTree/categoryTree'
import { loadCategoryTree } from '../categoryTree/loadCategoryTree'
import type { FilterMenu } from '../filters/filterBar.vue'
import { filterRequestFields, filterMenu } from '../filters/filterMenu'
import { type List, usePagedList } from '../pagedList/usePagedList'
import { usePage } from '@/shell/pages'

/**
 * Loads the products for a goods picker, with filters for category, stock and keyword, which `<GoodsFilters :goods />`
 * shows. The query of the page contains the warehouse whose stock is shown, and the counterparty whose prices are offered.
 * `product_type` is the current tab; production has none.
 */
export function useGoodsList(
  type: GoodsPickerSettings,
  product_type?: () => ProductTab,
  /** Whether services have the same categories as goods. */
  { sharesCategories = false } = {},
) {
  const page = usePage()
  page.title = type.title
  const { payee_id, warehouse_name } = page.query
  const warehouse_id = Number(page.query.warehouse_id) || 0

  const treesByType = reactive<Partial<Record<ProductCategoryType, CategoryNode[]>>>({})
  const treeType = computed<ProductCategoryType>(() =>
    !sharesCategories && product_type?.() === productTypes.service ? 'servicetype' : 'producttype',
  )
  const loadTree = async (of = treeType.value) =>
    (treesByType[of] = (await loadCategoryTree(of)) ?? treesByType[of])
  watch(treeType, (of) => treesByType[of] ?? loadTree(of), { immediate: true })
  onReloadFlag('sync_Category', () => loadTree())

  const selectedOptions = reactive<Record<string, number | string>>({
    category_id: -1,
    stock_state: stockStates.all,
    sort_order: 1,
  })
  const menus = computed<FilterMenu[]>(() => [
    {
      title: '产品分类',
      groups: [{ key: 'category_id', options: toCategoryFilterOptions(treesByType[treeType.value] ?? []) }],
    },
    filterMenu(
      '全部库存商品',
      'stock_state',
      [stockStates.all, '全部库存商品'],
      [stockStates.inStock, '库存不为零商品'],
      [stockStates.outOfStock, '库存为零商品'],
    ),
    filterMenu('库存排序', 'sort_order', [1, '默认排序'], [2, '库存低到高'], [3, '库存高到低']),
  ])

  const search = reactive({ keyword: '' })
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'SelectProduct',
    rows: 'ProductList',
    fields: () => ({
      warehouse_id,
      keyword: search.keyword || undefined,
      ...filterRequestFields(menus.value, selectedOptions),
      payee_id: payee_id || 0,
      sort_order: selectedOptions.sort_order,
      product_type: product_type?.(),
      ...purposeFields(type),
    }),
    flags: 'sync_goods',
  }) as List // Rows become lines when they are selected.
  return reactive({
    list,
    selectedOptions,
    menus,
    search,
    warehouse_id,
    /** Name of the warehouse, if the query contains one. */
    warehouse: warehouse_id ? warehouse_name : undefined,
  })
}
