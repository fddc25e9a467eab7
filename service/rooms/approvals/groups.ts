import { administrator, type Actions } from '../../actions'
import { user as users } from '../../books'
import { approverGroup } from './kinds'

const action_list = { edit: '1', delete: '1' }

export const UserService: Actions = {
  GetAuditUserGroupList: administrator((fields, { company }) => {
    const { rows, count } = company.list(approverGroup, { order: 'id', page: fields })
    const maker = (id: number) => {
      const found = company.find(users, id, true)
      return found?.real_name || found?.user_name || ''
    }
    return {
      GroupList: rows.map(({ id, group_name, audit_user_list, user_id, add_time }) => ({
        id,
        group_name,
        user_names: audit_user_list.map(({ user_name }) => user_name).join('、'),
        user_name: maker(user_id),
        add_time,
        action_list,
      })),
      RecordCount: count,
    }
  }),

  GetAuditUserGroupInfo: administrator(({ group_id }, { company }) => ({
    GroupInfo: { ...company.get(approverGroup, group_id), action_list },
  })),

  SaveAuditUserGroup: administrator(({ group_id, ...fields }, { company }) => {
    company.save(approverGroup, fields, group_id)
  }),

  DeleteAuditUserGroup: administrator(({ group_id }, { company }) => company.remove(approverGroup, group_id)),
}
