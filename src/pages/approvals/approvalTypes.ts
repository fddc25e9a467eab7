import { ref } from 'vue'
import { approvalTargets } from '@/common/approvalTargets'
import { openRecord } from '@/common/recordPages'
import { callService } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { approvalCodes } from '@/shared/approvals'
import { toast } from '@/shell/messages'
import { onShow } from '@/shell/pages'

type Code = number | string

/** A type of approval, with the number of records on which the user has to decide. */
export interface ApprovalType {
  audit_type_id: Code
  audit_type_name: string
  todo_count: Code
}
/** The entry for all types together. */
export const allApprovalTypes = { audit_type_id: 0, audit_type_name: '全部审核列表' }

/**
 * Loads how many records wait for the user's approval, each time the page is shown. Returns two refs:
 * - `types`: the types of approval, each with its number of records.
 * - `total`: the sum of these numbers.
 * With `overlay`, the first load shows the loading overlay.
 */
export function useApprovalTypes({ overlay = false } = {}) {
  const types = ref<ApprovalType[]>([])
  const total = ref<Code>(0)
  let showOverlay = overlay
  onShow(async () => {
    const reply = await callService(UserServiceUrl, 'GetAuditCenterNav', {}, { overlay: showOverlay })
    showOverlay = false
    if (!reply) return
    types.value = reply.AuditTypeNav ?? []
    total.value = reply.total_todo_count ?? 0
  })
  return { types, total }
}

/** A row of the approval center: a record with a pending or a past decision. */
export interface ApprovalItem {
  id: Code
  audit_type: Code
  audit_type_cn: string
  target_id: Code
  /** Variant of the record, such as a code from `documentTypes` or `loanTypes`. 0 if its kind has no variants. */
  data_type?: Code
  date: string
  amount: Code
  remark?: string
  payee_name?: string
  sponsor_name?: string
  operate_command?: string
  status_cn?: string
}

/** Messages for types whose records can't be shown in the app. */
const unsupportedTypes: Record<string, string> = { [approvalCodes.payroll]: '请在电脑版查看工资条详情' }

/**
 * Opens the detail page of any record in the approval center, not only of a bill. Shows a message if the app has no page for
 * the record.
 */
export function goBillDetail({ audit_type, target_id, data_type }: ApprovalItem) {
  const target = approvalTargets[audit_type]
  if (!target) return toast(unsupportedTypes[audit_type] ?? '请在电脑版或相应模块查看详情')
  const [kind, variant] = target
  openRecord(kind, target_id, variant?.(data_type))
}
