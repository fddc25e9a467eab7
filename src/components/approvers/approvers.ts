import { type AuditScope } from '@/shared/approvals'
import { useResultFields, onShow, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

type Code = number | string

/** A user who has to approve. `audit_user_group_id` is set if he was added with a group. */
export interface Approver {
  user_id: Code
  user_name: string
  audit_user_group_id?: Code
}
/** A user who can be selected as an approver. */
export interface UserAccount {
  id: Code
  user_name: string
  real_name?: string
}

/** How the approvers decide. The fields are 1 for yes, except for the first. */
export interface ApprovalRules {
  /** A code from `requiredApprovers`. */
  is_one_approve?: Code
  /** They decide one after another. */
  audit_in_order?: Code
  /** One approver of each group is enough. */
  is_audit_by_group?: Code
}

/** The approvers of a single department or project, with its id and name. */
export interface ScopedApprovers extends ApprovalRules {
  item_id: Code
  item_name: string
  user_list: Approver[]
}

/** Returns the login name of a user with the real name, for example "zhang(张伟)". */
export const userLabel = ({ user_name, real_name }: UserAccount) =>
  real_name ? `${user_name}(${real_name})` : user_name

/** What is passed to the page that edits the approvers, and back. */
interface EditorData extends ScopedApprovers {
  /** 1 a department, 2 a project. */
  type: AuditScope
  index: number
}

/**
 * Returns a function that opens the editor for the approvers of a department or project: `edit(type, index, rules)`.
 * - `type`: a code from `auditScopes`.
 * - `index`: position of the department or project in `getEntries(type)`. This entry is updated when the user saves.
 * - `rules`: the approval rules that the editor shows at first.
 *
 * By default, a save updates the approvers and the approval rules of the entry. With `changes` = 'approvers', it updates
 * only the approvers.
 */
export function useScopedApproversEditor(
  getEntries: (type: AuditScope) => ScopedApprovers[],
  changes: 'all' | 'approvers' = 'all',
) {
  const result = useResultFields({ auditItemData: undefined as EditorData | undefined, update_dp_data: 0 })
  onShow(() => {
    const { auditItemData: edited, update_dp_data: hasSaved } = result
    result.update_dp_data = 0
    const entry = hasSaved && edited && getEntries(edited.type)[edited.index]
    if (!entry) return
    entry.user_list = edited.user_list
    if (changes === 'approvers') return
    const { is_one_approve, is_audit_by_group, audit_in_order } = edited
    Object.assign(entry, { is_one_approve, is_audit_by_group, audit_in_order })
  })
  return (type: AuditScope, index: number, rules: ApprovalRules) => {
    const { item_id, item_name, user_list } = getEntries(type)[index]!
    // The editor reads its data from the storage, and returns them in the result field of the same name.
    storage.set('auditItemData', { type, index, item_id, item_name, user_list, ...rules })
    openPage('auditProjectUserSet')
  }
}
