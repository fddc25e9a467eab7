/**
 * Approval status of a record (`audit_status`). A record is also `rejected` if its approval was revoked, and also `approved`
 * if it needs no approval. Deleted records keep their status.
 */
export const auditStatuses = { draft: 0, pending: 1, rejected: 2, approved: 3 } as const

/** Whether a record is approved or needs no approval. Deleted records may be, too. */
export const isApproved = ({ audit_status }: { audit_status: number }) =>
  audit_status === auditStatuses.approved

/** Whether a record awaits approval. Deleted records may, too. */
export const isPending = ({ audit_status }: { audit_status: number }) =>
  audit_status === auditStatuses.pending

/** Whether an approved version of a record is in effect, also if this is the correction that awaits approval beside it. */
export const hasApprovedVersion = (record: { audit_status: number; has_correction: number }) =>
  isApproved(record) || record.has_correction === 1

/** What an approval is for (`workflow_type` in the settings, `audit_type` in the approval centre). */
export const approvalCodes = {
  income: 1,
  expense: 2,
  sales: 11,
  purchase: 12,
  productionTask: 15,
  receivable: 16,
  payable: 17,
  form: 21,
  expenseClaim: 51,
  payroll: 61,
  advanceReceived: 71,
  advancePaid: 81,
  investment: 1001,
  dividend: 1002,
  outsourcingTask: 1501,
  loan: 2002,
  pettyCash: 2102,
  fundRequest: 2302,
  salesContract: 3001,
  purchaseContract: 3002,
} as const

/** What a request to revoke an approval is for (`workflow_type` and `audit_type`, like `approvalCodes`). */
export const revocationCodes = {
  income: 43,
  expense: 44,
  advanceReceived: 73,
  advancePaid: 83,
  investment: 1043,
  dividend: 1044,
  loan: 2044,
  pettyCash: 2144,
} as const

/** Whether the approvers are the same for the whole book, or separate for each department or project (`audit_mode`). */
export const auditModes = { wholeBook: 1, separate: 2 } as const

/** What has separate approvers (`audit_type` in the settings of approvals). */
export const auditScopes = { department: 1, project: 2 } as const
export type AuditScope = (typeof auditScopes)[keyof typeof auditScopes]

/** How many of the approvers have to approve (`is_one_approve`). */
export const requiredApprovers = { one: 1, all: 2 } as const

/** What an approver decides (`auditType`, for several records at once `op_type`). */
export const auditDecisions = { approve: 1, reject: 2 } as const
export type AuditDecision = (typeof auditDecisions)[keyof typeof auditDecisions]

/** The latest request to revoke an approval (`revoke_status`). 0 if there is none, or a later decision. */
export const revocationStatuses = { open: 1, rejected: 2 } as const
