import type { Flag } from '@/shared/flagNames'
import { ProductionServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { usePage } from '@/shell/pages'

/**
 * Loads the quick task whose `task_id` is in the page's query. Returns the result of `useRecord`.
 * - `title`: title of the page.
 * - `flag`: reload flag that other pages raise when they have changed the task. The task then loads again.
 */
export function useQuickTask(title: string, flag?: Flag) {
  const page = usePage()
  page.title = title
  return useRecord({
    service: ProductionServiceUrl,
    action: 'get_rapid_task_info',
    info: 'TaskInfo',
    fields: () => ({ task_id: page.query.task_id }),
    flags: flag,
    overlay: false,
  })
}
