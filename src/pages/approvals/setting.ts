import { reactive } from 'vue'
import type { Apart, Approver } from '@/components/approvers/approvers'

type Code = number | string

/** How a kind of record, or the forms of a template, are approved. */
export interface AuditSetting {
  has_dept_project_audit?: Code
  is_one_approve: Code
  audit_in_order: Code
  is_audit_by_group: Code
  /** 1: one list for the company; 2: apart by department or project. */
  audit_mode: Code
  audit_type: Code
  is_deptproject_alone: Code
  audit_user_list: Approver[]
  dept_audit_user_list: Apart[]
  project_audit_user_list: Apart[]
}

export const newSetting = () =>
  reactive<AuditSetting>({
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

/** Members of a group stand for each other only where all have to approve. */
export const groupsCount = ({ is_one_approve, is_audit_by_group }: AuditSetting) =>
  is_one_approve === 2 ? is_audit_by_group : 0
