import { reactive } from 'vue'
import type { ScopedApprovers, Approver } from '@/components/approvers/approvers'

type Code = number | string

/** The approval setting of a kind of record or of a form template. */
export interface ApprovalSetting {
  has_dept_project_audit?: Code
  is_one_approve: Code
  audit_in_order: Code
  is_audit_by_group: Code
  /** 1: one list of approvers. 2: approvers for each department or project. */
  audit_mode: Code
  /** With `audit_mode` 2: 1 for departments, 2 for projects. */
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
    is_one_approve: 1,
    audit_in_order: 0,
    is_audit_by_group: 0,
    audit_mode: 1,
    audit_type: 1,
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
  is_one_approve === 2 ? is_audit_by_group : 0
