import type { Flag } from '@/shared/flagNames'
import { ProductionServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { usePage } from '@/shell/pages'

/**
 * Loads the quick task (production without procedures) in the page's query. Returns the result of `useRecord`.
 * - `title` becomes the page's title.
 * - `flag` is a reload flag: the task reloads after it was raised.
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
