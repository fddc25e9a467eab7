import { isDeepStrictEqual } from 'node:util'
import { type Actions, type Context, adminAction } from '../../actions'
import {
  type Book,
  type StoredRecord,
  auditSetting,
  reassignPendingDecisions,
  user as users,
} from '../../core'
import { userLabel, creatorName, displayName, getAccountBooks } from '../../records/office/users'
import { approverGroup } from '../../records/office/approvals'
import type { AuditSetting, ScopedApprovers } from '../../records/office/scopedApprovers'

type ApproverGroup = StoredRecord<(typeof approverGroup)['shape']>
type Approver = AuditSetting['audit_user_list'][number]

const action_list = { edit: '1', delete: '1' }

/** Returns the users of a group. Users who were deleted since are left out. */
const groupMembers = (company: Book, { audit_user_list }: Pick<ApproverGroup, 'audit_user_list'>) =>
  audit_user_list.flatMap(({ user_id }) => company.find(users, user_id) ?? [])

export const UserService = {
  GetAuditUserGroupList: adminAction((fields, { company }) => {
    const { rows, count } = company.list(approverGroup, { order: 'id', page: fields })
    return {
      GroupList: rows.map((group) => ({
        id: group.id,
        group_name: group.group_name,
        user_names: groupMembers(company, group).map(displayName).join('、'),
        user_name: creatorName(company, group),
        add_time: group.add_time,
        action_list,
      })),
      RecordCount: count,
    }
  }),

  GetAuditUserGroupInfo: adminAction(({ group_id }, { company }) => {
    const group = company.get(approverGroup, group_id)
    const audit_user_list = groupMembers(company, group).map((member) => ({
      user_id: member.id,
      user_name: userLabel(member),
    }))
    return { GroupInfo: { ...group, audit_user_list, action_list } }
  }),

  SaveAuditUserGroup: adminAction(({ group_id, ...fields }, context) => {
    const { company } = context
    const former = company.find(approverGroup, group_id)
    const group = company.save(approverGroup, fields, group_id)
    if (former) updateApprovers(context, former, group)
  }),

  DeleteAuditUserGroup: adminAction(({ group_id }, { company }) => company.remove(approverGroup, group_id)),
} satisfies Actions

/** Adds the new members of a changed group to the approval settings of all books, and removes its `former` ones. */
function updateApprovers(context: Context, former: ApproverGroup, group: ApproverGroup): void {
  const members = groupMembers(context.company, group).map((member) => ({
    user_id: member.id,
    user_name: `[${group.group_name}]${userLabel(member)}`,
    audit_user_group_id: group.id,
  }))
  const newMembers = members.filter((each) => !includes(former.audit_user_list, each))
  const update = (approvers: Approver[]) => updateGroup(approvers, group.id, members, newMembers)
  const updateEach = (entries: ScopedApprovers[]) =>
    entries.map((entry) => ({ ...entry, user_list: update(entry.user_list) }))
  for (const book of getAccountBooks(context)) {
    let isChanged = false
    for (const setting of book.all(auditSetting)) {
      const { id, audit_user_list, dept_audit_user_list, project_audit_user_list } = setting
      const lists = {
        audit_user_list: update(audit_user_list),
        dept_audit_user_list: updateEach(dept_audit_user_list),
        project_audit_user_list: updateEach(project_audit_user_list),
      }
      if (isDeepStrictEqual({ ...setting, ...lists }, setting)) continue
      book.patch(auditSetting, id, lists)
      isChanged = true
    }
    if (isChanged) reassignPendingDecisions(book)
  }
}

const includes = (users: { user_id: number }[], { user_id }: Approver) =>
  users.some((each) => each.user_id === user_id)

/**
 * Returns a list of approvers after a group has changed. It gets only the `newMembers`, because an administrator may have removed
 * others from it. If nobody of the group is left, it gets all `members`.
 */
function updateGroup(
  approvers: Approver[],
  groupId: number,
  members: Approver[],
  newMembers: Approver[],
): Approver[] {
  const isFromGroup = ({ audit_user_group_id }: Approver) => audit_user_group_id === groupId
  const position = approvers.findIndex(isFromGroup)
  if (position < 0) return approvers
  const remaining = approvers.filter((each) => !isFromGroup(each) || includes(members, each))
  const added = remaining.some(isFromGroup) ? newMembers : members
  return remaining.toSpliced(position, 0, ...added.filter((each) => !includes(remaining, each)))
}
