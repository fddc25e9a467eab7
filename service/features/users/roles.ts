import { type Actions, type Context, adminAction } from '../../actions'
import { type RequestFields, type Role, accountBook, parseList, refuse, role } from '../../core'
import { changeAccess, makerOf } from '../../records/office/people'
import { rightsOf, treeOf } from './rightsTree'

// Roles, and templates of rights: the same record, of which a template belongs to no book.

function shown(context: Context, found: Role | undefined) {
  const { company } = context
  const { rights: _, ...rest } = found ?? { ...role.defaults, id: 0 }
  return {
    ...rest,
    user_name: found ? makerOf(company, found) : '',
    book_list: company.all(accountBook, { order: 'id' }).map(({ id, book_name }) => ({
      book_id: id,
      book_name,
      is_checked: found?.rights[id] ? 1 : 0,
    })),
    role_value_list: treeOf(found?.rights[0]),
  }
}

const find = ({ company }: Context, { role_id }: RequestFields) =>
  Number(role_id) > 0 ? company.get(role, role_id) : undefined

export const UserService = {
  GetRoleList2: adminAction((fields, context) => {
    const where = { is_template: Number(fields.is_template) === 1 ? 1 : 0 }
    const { rows, count } = context.company.list(role, { where, order: 'id', page: fields })
    return {
      RoleList: rows.map((each) => ({
        id: each.id,
        role_name: each.role_name,
        remark: each.remark,
        user_name: makerOf(context.company, each),
        add_time: each.add_time,
        book_count: Object.keys(each.rights).filter((book) => book !== '0').length,
      })),
      RecordCount: count,
    }
  }),

  GetRoleInfo2: adminAction((fields, context) => ({ RoleInfo: shown(context, find(context, fields)) })),

  /** A template has one tree, whatever book is asked for. */
  GetRoleValueList2: adminAction(({ currentRoleId }, context) => {
    const found = find(context, { role_id: currentRoleId })
    return { role_value_list: treeOf(found?.rights[found.is_template ? 0 : context.book.id]) }
  }),

  SaveRole_Step1: adminAction((fields, context) => {
    const { role_id, role_name, remark, is_template } = fields
    const old = find(context, fields)
    const kept = old ? {} : { is_template: Number(is_template) === 1 ? 1 : 0 }
    const saved = context.company.save(role, { role_name, remark, ...kept }, role_id)
    return { RoleInfo: shown(context, saved) }
  }),

  SaveRole_Step2: adminAction((fields, context) => {
    const { id, rights } = find(context, fields) ?? refuse('角色不存在或已被删除')
    const chosen = parseList(fields.book_list ?? '', 'book_list')
      .filter(({ is_checked }) => Number(is_checked) === 1)
      .map(({ book_id }) => context.company.get(accountBook, book_id).id)
    if (!chosen.length) refuse('最少请选择一个账本')
    const kept = Object.fromEntries(chosen.map((book) => [book, rights[book] ?? {}]))
    changeAccess(context, () => void context.company.patch(role, id, { rights: kept }))
  }),

  SaveRole_Step3: adminAction((fields, context) => {
    const { id, rights, is_template } = find(context, fields) ?? refuse('角色不存在或已被删除')
    const book = is_template ? 0 : context.book.id
    const changed = { ...rights, [book]: rightsOf(fields.role_values) }
    changeAccess(context, () => void context.company.patch(role, id, { rights: changed }))
  }),

  DeleteRole2: adminAction((fields, context) => context.company.remove(role, fields.role_id)),
} satisfies Actions
