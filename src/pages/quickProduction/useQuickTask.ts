import type { Flag } from '@/shared/flagNames'
import { ProductionServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { usePage } from '@/shell/pages'

/**
 * Loads the quick task whose id is in the page's query (`task_id`), and sets the page's title. The task loads again when one
 * of the reload flags is raised.
 */
export function useQuickTask(title: string, flags?: Flag) {
  const page = usePage()
  page.title = title
  return useRecord({
    service: ProductionServiceUrl,
    action: 'get_rapid_task_info',
    info: 'TaskInfo',
    fields: () => ({ task_id: page.query.task_id }),
    flags,
    overlay: false,
  })
}
