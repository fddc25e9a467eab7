import { reactive } from 'vue'
import { auditModes, auditScopes, requiredApprovers } from '@/shared/approvals'
import type { ScopedApprovers, Approver } from '@/components/approvers/approvers'

type Code = number | string

/** The approval setting of a kind of record or of a form template. */
export interface ApprovalSetting {
  has_dept_project_audit?: Code
  is_one_approve: Code
  audit_in_order: Code
  is_audit_by_group: Code
  /** A code from `auditModes`. */
  audit_mode: Code
  /** Who has separate approvers: a code from `auditScopes`. */
  audit_type: Code
  /** 1: each department or project has its own approval rules. */
  is_deptproject_alone: Code
  audit_user_list: Approver[]
  dept_audit_user_list: ScopedApprovers[]
  project_audit_user_list: ScopedApprovers[]
}

/** Returns an approval setting with default values, as a reactive object. */
export const emptyApprovalSetting = () =>
  reactive<ApprovalSetting>({
    has_dept_project_audit: 1,
    is_one_approve: requiredApprovers.one,
    audit_in_order: 0,
    is_audit_by_group: 0,
    audit_mode: auditModes.wholeBook,
    audit_type: auditScopes.department,
    is_deptproject_alone: 0,
    audit_user_list: [],
    dept_audit_user_list: [],
    project_audit_user_list: [],
  })

/**
 * Returns 1 if one approver of each group is enough. This rule only applies if all groups have to approve; otherwise returns
 * 0.
 */
export const groupApprovalFlag = ({ is_one_approve, is_audit_by_group }: ApprovalSetting) =>
  is_one_approve === requiredApprovers.all ? is_audit_by_group : 0
