import { computed, reactive, ref } from 'vue'
import { categoryTypes } from '@/shared/categoryTypes'
import { onFlag } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'
import type { FilterMenu, FilterOption } from '@/components/filters/filterBar.vue'
import { menu } from '@/components/filters/menu'
import { quickFields, quickFilter } from '@/components/filters/quickFilter'
import { categoryOptions } from '@/components/rows/useCategoryOptions'
import type { BillSide } from './billSides'

const options = (...labels: [FilterOption['value'], string][]) =>
  labels.map(([value, label]) => ({ value, label }))
const all = options(['', '全部'])

const status = options(['', '审核状态'], [1, '待审核'], [3, '已审核'], [2, '审核驳回'])
const sorting = menu(
  '默认排序',
  'sort_order',
  ['', '默认排序'],
  [1, '录入时间排序'],
  [2, '账单时间排序'],
  [3, '更新时间排序'],
)
/**
 * The seven choices that narrow a list of bills: what is offered, what is chosen, and how to ask for it. A `plain` list asks for
 * no days.
 */
export function useBillFilters(
  { what, categories, classifyType, advance, filterFlag }: BillSide,
  plain = false,
) {
  const answers = ref<Record<string, string | number>>({})
  /** The book's categories, handlers and accounts, as far as they have arrived. */
  const lists = reactive<Record<string, FilterOption[] | undefined>>({})

  const offer = async (category_type: string) => {
    lists[category_type] = (await categoryOptions(category_type, { status: 1 })) ?? lists[category_type]
  }
  const offerAll = () => [categories, 'sponsor', 'paytype'].forEach(offer)
  offerAll()
  onFlag(filterFlag, offerAll)
  onFlag(categoryTypes[classifyType]!.flags, () => offer(categories))

  const menus = computed<FilterMenu[]>(() => {
    const accounts = lists.paytype && [...lists.paytype, { value: advance.id, label: advance.name }]
    return [
      {
        title: `${what}分类`,
        groups: [{ key: 'category_id', options: [...all, ...(lists[categories] ?? [])] }],
      },
      {
        title: '经手人/账户',
        groups: [
          { key: 'status', title: '审核状态(单选)', options: status },
          { key: 'sponsor_id', title: '经手人(单选)', options: [...all, ...(lists.sponsor ?? [])] },
          { key: 'paytype_id', title: '支付账户(单选)', options: [...all, ...(accounts ?? [])] },
        ],
      },
      plain ? sorting : quickFilter,
    ]
  })

  function fields(): Fields {
    const { period: _, ...chosen } = answers.value
    const asked = plain ? chosen : { ...chosen, ...quickFields(answers.value) }
    return Object.fromEntries(Object.entries(asked).filter(([, value]) => value !== ''))
  }
  /** Nothing is narrowed or sorted. */
  const isOpen = () =>
    Object.entries(fields()).every(([name, value]) => name === 'time_type' || value === undefined)
  return { answers, menus, fields, isOpen }
}
