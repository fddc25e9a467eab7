import { ref } from 'vue'
import { CustomerServiceUrl } from '@/shared/services'
import { usePagedList } from '@/components/pagedList/usePagedList'

export interface SubUnit {
  id: number
  project_name: string
  payee_id: number
  /** 1 active, otherwise hidden. */
  status: number | string
  sort_id: number | string
  remark: string
  action_list?: Record<'edit' | 'delete', number>
}

/**
 * Loads the sub-units of a counterparty as a `list`. Without `payee_id`, the list is empty. To search, change the ref
 * `keyword` and call `list.load()`.
 */
export function useSubUnits(payee_id: string | undefined) {
  const keyword = ref('')
  const list = usePagedList({
    service: CustomerServiceUrl,
    action: 'GetProjectList',
    rows: 'ProjectList',
    fields: () => ({ payee_id, keyword: keyword.value || undefined }),
    flags: 'sync_project',
  })
  return { keyword, list }
}
