import { computed, reactive, ref } from 'vue'
import { categoryTypes } from '@/shared/categoryTypes'
import { onFlag } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'
import type { FilterMenu, FilterOption } from '@/components/filters/filterBar.vue'
import { filterMenu } from '@/components/filters/filterMenu'
import { quickFilterRequestFields, quickFilterMenu } from '@/components/filters/quickFilterMenu'
import { fetchCategoryOptions } from '@/components/rows/useCategoryOptions'
import type { BillSide } from './billSides'

const options = (...labels: [FilterOption['value'], string][]) =>
  labels.map(([value, label]) => ({ value, label }))
const all = options(['', '全部'])

const status = options(['', '审核状态'], [1, '待审核'], [3, '已审核'], [2, '审核驳回'])
const sorting = filterMenu(
  '默认排序',
  'sort_order',
  ['', '默认排序'],
  [1, '录入时间排序'],
  [2, '账单时间排序'],
  [3, '更新时间排序'],
)
/**
 * Returns the filters for a list of income or expense bills.
 * - `menus` and `selected` (as `v-model`) are for `<FilterBar>`.
 * - `requestFields()` returns the fields to send when the list is loaded.
 * - `isUnfiltered()` returns whether the list is neither filtered nor sorted.
 */
export function useBillFilters(
  { label, categoryType, classifyType, advanceAccount, filterFlag }: BillSide,
  hidesPeriodFilter = false,
) {
  const selected = ref<Record<string, string | number>>({})
  /** The company's categories, handlers and accounts. Undefined until they are loaded. */
  const options = reactive<Record<string, FilterOption[] | undefined>>({})

  const loadOptions = async (category_type: string) => {
    options[category_type] =
      (await fetchCategoryOptions(category_type, { status: 1 })) ?? options[category_type]
  }
  const loadAllOptions = () => [categoryType, 'sponsor', 'paytype'].forEach(loadOptions)
  loadAllOptions()
  onFlag(filterFlag, loadAllOptions)
  onFlag(categoryTypes[classifyType]!.flags, () => loadOptions(categoryType))

  const menus = computed<FilterMenu[]>(() => {
    const accounts = options.paytype && [
      ...options.paytype,
      { value: advanceAccount.id, label: advanceAccount.name },
    ]
    return [
      {
        title: `${label}分类`,
        groups: [{ key: 'category_id', options: [...all, ...(options[categoryType] ?? [])] }],
      },
      {
        title: '经手人/账户',
        groups: [
          { key: 'status', title: '审核状态(单选)', options: status },
          { key: 'sponsor_id', title: '经手人(单选)', options: [...all, ...(options.sponsor ?? [])] },
          { key: 'paytype_id', title: '支付账户(单选)', options: [...all, ...(accounts ?? [])] },
        ],
      },
      hidesPeriodFilter ? sorting : quickFilterMenu,
    ]
  })

  function requestFields(): Fields {
    const { period: _, ...chosen } = selected.value
    const values = hidesPeriodFilter ? chosen : { ...chosen, ...quickFilterRequestFields(selected.value) }
    return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== ''))
  }
  /** Whether nothing is filtered or sorted. */
  const isUnfiltered = () =>
    Object.entries(requestFields()).every(([name, value]) => name === 'time_type' || value === undefined)
  return { selected, menus, requestFields, isUnfiltered }
}
