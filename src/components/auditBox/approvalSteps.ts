/** An approver of a record, with the decision if there is one. */
export interface ApprovalStep {
  audit_name: string
  /** Whether this approver has decided. */
  audit_state: boolean
  /** Whether it is this approver's turn. */
  is_now: boolean
  /** The decision as text, or 待审核 (pending). */
  audit_content: string
  time: string
  /** The approver's remark. */
  mark: string
}

/** The approval fields in the reply of a record. */
export interface ApprovalFields {
  /** 1: its approvers decide one after another. */
  audit_in_order?: number | string
  /** Decisions, the oldest first. */
  audithistory_list?: Record<string, any>[] | null
  /** Approvers who still have to decide, in their order. */
  unaudit_list?: Record<string, any>[] | null
}

/**
 * Returns the approvers of a record for `<AuditBox>`: those who have decided, then those who still have to. `is_now` marks
 * the approver whose turn it is.
 */
export const approvalSteps = ({ audithistory_list, unaudit_list }: ApprovalFields): ApprovalStep[] => [
  ...(audithistory_list ?? []).map((entry) => ({
    audit_name: entry.audit_name,
    audit_state: true,
    is_now: false,
    audit_content: entry.operate_command,
    time: entry.audit_time,
    mark: entry.remark,
  })),
  ...(unaudit_list ?? []).map((entry, index) => ({
    audit_name: entry.audit_name,
    audit_state: false,
    is_now: index === 0,
    audit_content: '待审核',
    time: '',
    mark: '',
  })),
]
