import { dateTypes, sortOrderCodes } from '@/shared/reports'
import { getEndData, getStartData } from '@/common/dates'
import type { FilterMenu } from './filterBar.vue'

/** Filter menu for the period and the order of bills. `quickFilterRequestFields` converts its values. */
export const quickFilterMenu: FilterMenu = {
  title: '快速筛选',
  groups: [
    {
      key: 'time_type',
      title: '时间筛选类型(单选)',
      options: [
        { value: dateTypes.recordDate, label: '账单时间' },
        { value: dateTypes.entryTime, label: '添加时间' },
      ],
    },
    {
      key: 'period',
      title: '时间返回(单选)',
      options: [
        { value: '', label: '全部' },
        { value: 'jt', label: '今天' },
        { value: 'zt', label: '昨天' },
        { value: 'bz', label: '本周' },
        { value: 'by', label: '本月' },
        { value: 'jn', label: '今年' },
      ],
    },
    {
      key: 'sort_order',
      title: '排序筛选',
      options: [
        { value: '', label: '默认排序' },
        { value: sortOrderCodes.entryTime, label: '按录入时间' },
        { value: sortOrderCodes.date, label: '按账单时间' },
        { value: sortOrderCodes.lastChange, label: '按更新时间' },
      ],
    },
  ],
}

/**
 * Returns the request fields for the options that the user has selected in `quickFilterMenu`.
 * - `start_time`, `end_time`: first and last day of the selected period, or undefined.
 * - `sort_order`: the selected order, or undefined.
 * - `time_type`: the selected type of date, by default that of the record.
 */
export const quickFilterRequestFields = ({
  time_type = dateTypes.recordDate,
  period = '',
  sort_order,
}: Record<string, number | string>) => ({
  time_type,
  start_time: getStartData(`${period}`) || undefined,
  end_time: getEndData(`${period}`) || undefined,
  sort_order: sort_order || undefined,
})
