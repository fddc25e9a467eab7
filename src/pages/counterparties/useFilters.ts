import { reactive } from 'vue'
import { isSameValue } from '@/common/numbers'
import type { FilterMenu } from '@/components/filters/filterBar.vue'
import { categoryOptions } from '@/components/rows/useCategoryOptions'

const everything = -1

/** The search text, the tag and the group that narrow a list of counterparties. */
export function useFilters({ all = ['全部', '全部'], tag = '' } = {}) {
  const filters = reactive({
    keyword: '',
    answers: { customer_type: everything, category_id: everything } as Record<string, string | number>,
    menus: [
      menu('身份标签', 'customer_type', '全部'),
      menu('来往单位分类', 'category_id', '全部分类'),
    ] as FilterMenu[],
    fields: () => ({
      keyword: filters.keyword || undefined,
      customer_type: chosen('customer_type'),
      category_id: chosen('category_id'),
    }),
  })
  const chosen = (key: string) =>
    isSameValue(filters.answers[key], everything) ? undefined : filters.answers[key]

  async function offer(index: number, category_type: string, key: string) {
    const options = await categoryOptions(category_type)
    if (!options) return
    filters.menus[index]!.groups[0]!.options = [{ value: everything, label: all[index]! }, ...options]
    const preselected = index === 0 && options.findLast(({ label }) => label === tag)
    if (preselected) filters.answers[key] = preselected.value
  }
  void offer(0, 'customertype', 'customer_type')
  void offer(1, 'customergroup', 'category_id')
  return filters
}

const menu = (title: string, key: string, label: string): FilterMenu => ({
  title,
  groups: [{ key, options: [{ value: everything, label }] }],
})
