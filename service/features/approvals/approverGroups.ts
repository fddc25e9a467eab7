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
    const group = company.save(approverGroup, fields, group_id)
    if (Number(group_id) > 0) updateApprovers(context, group)
  }),

  DeleteAuditUserGroup: adminAction(({ group_id }, { company }) => company.remove(approverGroup, group_id)),
} satisfies Actions

/** Replaces the members of a changed group in the approval settings of all books. */
function updateApprovers(context: Context, group: ApproverGroup): void {
  const members = groupMembers(context.company, group).map((member) => ({
    user_id: member.id,
    user_name: `[${group.group_name}]${userLabel(member)}`,
    audit_user_group_id: group.id,
  }))
  const update = (approvers: Approver[]) => replaceGroup(approvers, group.id, members)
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

/** Returns a list of approvers with the current `members` of a group, if it contains any of the group. */
function replaceGroup(approvers: Approver[], groupId: number, members: Approver[]): Approver[] {
  const isFromGroup = ({ audit_user_group_id }: Approver) => audit_user_group_id === groupId
  const position = approvers.findIndex(isFromGroup)
  if (position < 0) return approvers
  const others = approvers.filter((each) => !isFromGroup(each))
  const newMembers = members.filter(({ user_id }) => !others.some((each) => each.user_id === user_id))
  return others.toSpliced(position, 0, ...newMembers)
}
