import { type Actions, adminAction } from '../../actions'
import { type Book, type StoredRecord, user as users } from '../../core'
import { userLabel, creatorName, displayName } from '../../records/office/users'
import { approverGroup } from '../../records/office/approvals'

const action_list = { edit: '1', delete: '1' }

/** Returns the users of a group. Users who were deleted since are left out. */
const groupMembers = (company: Book, { audit_user_list }: StoredRecord<(typeof approverGroup)['shape']>) =>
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

  SaveAuditUserGroup: adminAction(({ group_id, ...fields }, { company }) => {
    company.save(approverGroup, fields, group_id)
  }),

  DeleteAuditUserGroup: adminAction(({ group_id }, { company }) => company.remove(approverGroup, group_id)),
} satisfies Actions
