import { ref } from 'vue'
import { approvalTargets } from '@/common/approvalTargets'
import { openRecord } from '@/common/recordPages'
import { callService } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { toast } from '@/shell/messages'
import { onShow } from '@/shell/pages'

type Code = number | string

/** A type of approval, and how much of it waits for the user. */
export interface ApprovalType {
  audit_type_id: Code
  audit_type_name: string
  todo_count: Code
}
export const allTypes = { audit_type_id: 0, audit_type_name: '全部审核列表' }

/** What waits for the user, by type: asked for anew whenever the page is shown. */
export function useApprovalTypes({ overlay = false } = {}) {
  const types = ref<ApprovalType[]>([])
  const total = ref<Code>(0)
  let first = overlay
  onShow(async () => {
    const reply = await callService(UserServiceUrl, 'GetAuditCenterNav', {}, { overlay: first })
    first = false
    if (!reply) return
    types.value = reply.AuditTypeNav ?? []
    total.value = reply.total_todo_count ?? 0
  })
  return { types, total }
}

/** Something that waits for approval, or did. */
export interface ApprovalItem {
  id: Code
  audit_type: Code
  audit_type_cn: string
  target_id: Code
  data_type?: Code
  date: string
  amount: Code
  remark?: string
  payee_name?: string
  sponsor_name?: string
  operate_command?: string
  status_cn?: string
}

const elsewhere: Record<string, string> = { 61: '请在电脑版查看工资条详情' }

export function goBillDetail({ audit_type, target_id, data_type }: ApprovalItem) {
  const target = approvalTargets[audit_type]
  if (!target) return toast(elsewhere[audit_type] ?? '请在电脑版或相应模块查看详情')
  const [kind, sort] = target
  openRecord(kind, target_id, sort?.(data_type === 1))
}
