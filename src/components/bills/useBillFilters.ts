import { computed, reactive, ref } from 'vue'
import { categoryTypes, categoryStatuses } from '@/shared/categoryTypes'
import { auditStatuses } from '@/shared/approvals'
import { sortOrderCodes } from '@/shared/reports'
import { onReloadFlag } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'
import type { FilterMenu, FilterOption } from '@/components/filters/filterBar.vue'
import { filterMenu } from '@/components/filters/filterMenu'
import { quickFilterRequestFields, quickFilterMenu } from '@/components/filters/quickFilterMenu'
import { fetchCategoryOptions } from '@/components/rows/useCategoryOptions'
import type { BillSide } from './billSides'

const options = (...labels: [FilterOption['value'], string][]) =>
  labels.map(([value, label]) => ({ value, label }))
const all = options(['', '全部'])

const status = options(
  ['', '审核状态'],
  [auditStatuses.pending, '待审核'],
  [auditStatuses.approved, '已审核'],
  [auditStatuses.rejected, '审核驳回'],
)
const sorting = filterMenu(
  '默认排序',
  'sort_order',
  ['', '默认排序'],
  [sortOrderCodes.entryTime, '录入时间排序'],
  [sortOrderCodes.date, '账单时间排序'],
  [sortOrderCodes.lastChange, '更新时间排序'],
)
/**
 * Returns the filters for a list of income or expense bills.
 * - `menus` and `selectedOptions` (as `v-model`) are for `<FilterBar>`.
 * - `requestFields()` returns the fields to send when the list is loaded.
 * - `isUnfiltered()` returns whether the list is neither filtered nor sorted.
 */
export function useBillFilters(
  { label, categoryType, classifyType, advanceAccount, filterFlag }: BillSide,
  hidesPeriodFilter = false,
) {
  const selectedOptions = ref<Record<string, string | number>>({})
  /** The company's categories, handlers and accounts. Undefined until they are loaded. */
  const options = reactive<Record<string, FilterOption[] | undefined>>({})

  const loadOptions = async (category_type: string) => {
    options[category_type] =
      (await fetchCategoryOptions(category_type, { status: categoryStatuses.shown })) ??
      options[category_type]
  }
  const loadAllOptions = () => [categoryType, 'sponsor', 'paytype'].forEach(loadOptions)
  loadAllOptions()
  onReloadFlag(filterFlag, loadAllOptions)
  onReloadFlag(categoryTypes[classifyType]!.flags, () => loadOptions(categoryType))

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
    const { period: _, ...chosen } = selectedOptions.value
    const values = hidesPeriodFilter
      ? chosen
      : { ...chosen, ...quickFilterRequestFields(selectedOptions.value) }
    return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== ''))
  }
  /** Whether nothing is filtered or sorted. The type of date (`time_type`) alone filters nothing. */
  const isUnfiltered = () =>
    Object.entries(requestFields()).every(([name, value]) => name === 'time_type' || value === undefined)
  return { selectedOptions, menus, requestFields, isUnfiltered }
}
