import type { Flag } from '@/shared/flagNames'
import { ProductionServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import { usePage } from '@/shell/pages'

/** The quick task that a page shows a part of. */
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
