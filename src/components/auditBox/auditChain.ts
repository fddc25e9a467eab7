/** One step of an approval chain. */
export interface AuditStep {
  audit_name: string
  /** This approver has decided. */
  audit_state: boolean
  /** This approver decides now. */
  is_now: boolean
  audit_content: string
  time: string
  mark: string
}

/** What a record's reply tells of its approval. */
export interface Audited {
  /** 1: its approvers decide one after another. */
  audit_in_order?: number | string
  audithistory_list?: Record<string, any>[] | null
  unaudit_list?: Record<string, any>[] | null
}

/** The approval chain of a record: those who have decided, then those who still wait, the first of them now. */
export const auditChain = ({ audithistory_list, unaudit_list }: Audited): AuditStep[] => [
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
