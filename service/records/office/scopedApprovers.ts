import { auditModes, auditScopes, requiredApprovers } from '../../../src/shared/approvals'
import type { Book, StoredRecord, auditSetting } from '../../core'
import { approversOfUnlistedItem } from '../../core/approvals'
import { project } from '../masterData/projects'
import { department } from '../masterData/staff'

// Separate approvers for each department or project.

export type AuditSetting = StoredRecord<(typeof auditSetting)['shape']>
type ApproverLists = typeof auditSetting.defaults
/** A department or project (`item_id`) with its approvers. */
export type ScopedApprovers = AuditSetting['dept_audit_user_list'][number]

/** Returns which field of an approval setting applies: the list of departments, or of projects if `audit_type` is 2. */
export const scopedApproversField = ({ audit_type }: Pick<AuditSetting, 'audit_type'>) =>
  audit_type === auditScopes.project ? 'project_audit_user_list' : 'dept_audit_user_list'

/**
 * Returns all departments or all projects, each with its approvers. Those that are missing in the setting get the approvers
 * who decide on their records now.
 * - `field`: 'dept_audit_user_list' for departments, 'project_audit_user_list' for projects.
 * - `omitsPausedProjects`: leaves out paused projects.
 */
export function listScopedApprovers(
  book: Book,
  setting: ApproverLists,
  field: ReturnType<typeof scopedApproversField> = scopedApproversField(setting),
  { omitsPausedProjects = false } = {},
): ScopedApprovers[] {
  const items =
    field === 'project_audit_user_list'
      ? book
          .all(project, { where: { is_enabled: omitsPausedProjects ? 1 : undefined }, order: 'sort_id' })
          .map(({ id, project_name }) => ({ item_id: id, item_name: project_name }))
      : book
          .all(department, { order: 'id' })
          .map(({ id, department_name }) => ({ item_id: id, item_name: department_name }))
  const stored = setting[field]
  const isInUse = setting.audit_mode === auditModes.separate && field === scopedApproversField(setting)
  const defaults = {
    user_list: isInUse ? approversOfUnlistedItem(book.withHiddenRecords, setting, { isNew: true }) : [],
    is_one_approve: requiredApprovers.one,
    is_audit_by_group: 0,
    audit_in_order: 0,
  }
  const storedById = new Map(stored.map((entry) => [entry.item_id, entry]))
  return items.map((item) => ({ ...defaults, ...storedById.get(item.item_id), ...item }))
}

/**
 * Returns the `sent` approvers, plus the `stored` approvers of departments and projects that are missing in `sent`. Use it
 * when approvers are saved: pages don't send the approvers of paused projects.
 */
export function mergeScopedApprovers(sent: ScopedApprovers[], stored: ScopedApprovers[]): ScopedApprovers[] {
  const ids = new Set(sent.map(({ item_id }) => Number(item_id)))
  return [...sent, ...stored.filter(({ item_id }) => !ids.has(item_id))]
}
