import { type Actions, type Context, adminAction } from '../../actions'
import { type RequestFields, type Role, accountBook, refuse, role } from '../../core'
import { changeAccessAndReassignApprovals, creatorName } from '../../records/office/users'
import { allRightsByBook, selectBooks } from './bookAccess'
import { parseRightsTree, buildRightsTree } from './rightsTree'

// Roles and templates of rights. Both are records of the kind `role`. A role has rights for each book by its id, a template
// has one set of rights under the id 0.

/** Id under which a template stores its rights, since they belong to no book. */
const templateRightsId = 0

/** Converts a role into a reply. Without one, returns the default values for a new role. */
function toRoleReply(context: Context, storedRole: Role | undefined) {
  const { company } = context
  const { rights: _, former_rights: __, ...fields } = storedRole ?? { ...role.defaults, id: 0 }
  return {
    ...fields,
    user_name: storedRole ? creatorName(company, storedRole) : '',
    book_list: company.all(accountBook, { order: 'id' }).map(({ id, book_name }) => ({
      book_id: id,
      book_name,
      is_checked: storedRole?.rights[id] ? 1 : 0,
    })),
    role_value_list: buildRightsTree(storedRole?.rights[templateRightsId]),
  }
}

/** Returns undefined if the id is missing or 0, for a new role. */
const findRole = ({ company }: Context, { role_id }: RequestFields) =>
  Number(role_id) > 0 ? company.get(role, role_id) : undefined

export const UserService = {
  GetRoleList2: adminAction((fields, context) => {
    const where = { is_template: Number(fields.is_template) === 1 ? 1 : 0 }
    const { rows, count } = context.company.list(role, { where, order: 'id', page: fields })
    return {
      RoleList: rows.map((row) => ({
        id: row.id,
        role_name: row.role_name,
        remark: row.remark,
        user_name: creatorName(context.company, row),
        add_time: row.add_time,
        book_count: Object.keys(row.rights).filter((bookId) => Number(bookId) !== templateRightsId).length,
      })),
      RecordCount: count,
    }
  }),

  GetRoleInfo2: adminAction((fields, context) => ({
    RoleInfo: toRoleReply(context, findRole(context, fields)),
  })),

  /** Returns the rights of a role in the selected book, also if it was taken away, or those of a template. */
  GetRoleValueList2: adminAction(({ currentRoleId }, context) => {
    const storedRole = findRole(context, { role_id: currentRoleId })
    const bookId = storedRole?.is_template ? templateRightsId : context.book.id
    return { role_value_list: buildRightsTree(storedRole && allRightsByBook(storedRole)[bookId]) }
  }),

  SaveRole_Step1: adminAction((fields, context) => {
    const { role_id, role_name, remark, is_template } = fields
    const storedRole = findRole(context, fields)
    const newFields = storedRole ? {} : { is_template: Number(is_template) === 1 ? 1 : 0 }
    const saved = context.company.save(role, { role_name, remark, ...newFields }, role_id)
    return { RoleInfo: toRoleReply(context, saved) }
  }),

  SaveRole_Step2: adminAction((fields, context) => {
    const { company } = context
    const storedRole = findRole(context, fields) ?? refuse('角色不存在或已被删除')
    const changes = selectBooks(company, storedRole, fields.book_list)
    changeAccessAndReassignApprovals(context, () => void company.patch(role, storedRole.id, changes))
  }),

  SaveRole_Step3: adminAction((fields, context) => {
    const { id, rights, is_template } = findRole(context, fields) ?? refuse('角色不存在或已被删除')
    const bookId = is_template ? templateRightsId : context.book.id
    const newRights = { ...rights, [bookId]: parseRightsTree(fields.role_values) }
    changeAccessAndReassignApprovals(
      context,
      () => void context.company.patch(role, id, { rights: newRights }),
    )
  }),

  DeleteRole2: adminAction((fields, context) => context.company.remove(role, fields.role_id)),
} satisfies Actions
