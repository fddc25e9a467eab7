import { userTypes, roleTypes, scopeModes } from '../../../src/shared/users'
import { auditModes, auditScopes } from '../../../src/shared/approvals'
import { type Actions, type Context, adminAction, signedInAction } from '../../actions'
import {
  Book,
  companiesBookId,
  type Kind,
  type ScopeClass,
  type User,
  accountBook,
  auditSetting,
  company as companies,
  kinds,
  parseList,
  pickFields,
  refuse,
  reassignPendingDecisions,
  role,
  scopeClasses,
  sessions,
  user as users,
  userDefaults,
  isAdministrator,
} from '../../core'
import { toQrCodeUrl } from '../../records/masterData/qrCode'
import { userBookDefaults, getEditableBookDefaults } from '../../records/masterData/userBookDefaults'
import {
  type ScopedApprovers,
  scopedApproversField,
  listScopedApprovers,
  mergeScopedApprovers,
} from '../../records/office/scopedApprovers'
import {
  getManageableUser,
  changeAccessAndReassignApprovals,
  getFounder,
  displayName,
  logUserChange,
} from '../../records/office/users'
import { allRightsByBook, selectBooks } from './bookAccess'
import { parseRightsTree, buildRightsTree } from './rightsTree'

// The users of a company: their data, the books that they can open, and their rights and approvals in each book.

/** Page on which a phone subscribes to the notifications of a user. It is opened by a QR code. */
const subscriptionUrl = 'https://notice.orvenla.example/bind'

/** The built-in role that has all rights. */
const administratorRole = { id: 3, role_name: '系统管理员' }

/** Returns all books; those that a user can open are checked. If there is only one, it is always checked. */
function toBookOptions(company: Book, rights: Record<number, unknown>, canOpenAll: boolean) {
  const books = company.all(accountBook, { order: 'id' })
  return books.map(({ id, book_name }) => ({
    book_id: id,
    book_name,
    is_checked: canOpenAll || books.length === 1 || rights[id] !== undefined ? 1 : 0,
  }))
}

const roleFieldsOf = (company: Book, { user_type, role_id, role_name }: User) =>
  user_type === userTypes.administrator
    ? { role_id: administratorRole.id, role_name: administratorRole.role_name }
    : { role_id, role_name: company.find(role, role_id)?.role_name ?? role_name }

/**
 * Converts a user into a reply, without the password. Only administrators get the data permissions (those for `book_id`) and
 * the books that the user can't open.
 */
function toUserReply({ company, book, db, now, user }: Context, account: User, book_id = 0) {
  const { id, user_name, real_name, telephone, is_lock, user_type, revision } = account
  // Includes the rights of the role, if the company uses roles.
  const rights = { ...account.rights, ...sessions.personById(db, id, now)?.user.rights }
  const isForAdministrator = isAdministrator(user)
  const scope = isForAdministrator ? account.scopes[book_id] : undefined
  const scopeFields = Object.keys(scopeClasses).flatMap((name) => {
    const { items = [], mode = scopeModes.allowed } = scope?.classes[name as ScopeClass] ?? {}
    // Requests and replies have shorter names for the modes of these two.
    const modeName = { incometype: 'income', expendituretype: 'expenditure' }[name] ?? name
    return [
      [`${name}_data_list`, items],
      [`user_select_data_mode_${modeName}`, mode],
    ]
  })
  return {
    id,
    user_name,
    real_name,
    telephone,
    is_lock,
    user_type,
    revision,
    ...roleFieldsOf(company, account),
    book_list: toBookOptions(company, rights, user_type === userTypes.administrator).filter(
      ({ is_checked }) => isForAdministrator || is_checked,
    ),
    qrcodeimage: id ? toQrCodeUrl(`${subscriptionUrl}?user=${id}`) : '',
    is_bind_weixin: account.is_bind_weixin,
    is_subscribe_bill_audit: account.is_subscribe_bill_audit,
    is_subscribe_report: account.is_subscribe_report,
    is_subscribe_reimbursement_audited: account.is_subscribe_reimbursement_audited,
    ...pickFields(userDefaults, account),
    ...pickFields(userBookDefaults.shape, getEditableBookDefaults(book, id)),
    ...Object.fromEntries(scopeFields),
    is_restrict_project_data: scope?.is_restrict_project_data ?? 0,
    is_restrict_department_data: scope?.is_restrict_department_data ?? 0,
  }
}

function requireValidPassword(password = ''): void {
  if (password.length < 6) refuse('登录密码不能小于6位')
}

/**
 * Returns the fields that give a user the role of a request. An absent `role_id` changes nothing. The id 0 takes away the
 * role of a sub-account, but an administrator stays one.
 */
function parseRoleFields({ company }: Context, role_id: string | undefined, storedUser?: User) {
  if (role_id === undefined) return {}
  const id = Number(role_id) || 0
  if (id === administratorRole.id) return { user_type: userTypes.administrator, role_id: 0, role_name: '' }
  if (!id) return storedUser?.user_type === userTypes.administrator ? {} : { role_id: 0, role_name: '' }
  return { user_type: userTypes.subAccount, role_id: id, role_name: company.get(role, id).role_name }
}

export const UserService = {
  GetUserList: signedInAction((fields, { company, user }) => {
    const founderId = getFounder(company).id
    const { rows, count } = company.list(users, { order: 'id', page: fields })
    const totalBookCount = company.all(accountBook).length
    const canEdit = (id: number) => id === user.id || (isAdministrator(user) && id !== founderId)
    return {
      UserList: rows.map((row) => ({
        id: row.id,
        user_name: row.user_name,
        real_name: row.real_name,
        is_lock: row.is_lock,
        book_count: isAdministrator(row) ? totalBookCount : Object.keys(row.rights).length,
        role_name: roleFieldsOf(company, row).role_name,
        // The app shows no buttons for a user who is `fixed`.
        role_type: canEdit(row.id) ? roleTypes.editable : roleTypes.fixed,
        headimgurl: '',
        is_bind_weixin: row.is_bind_weixin,
        is_subscribe_bill_audit: row.is_subscribe_bill_audit,
        is_subscribe_report: row.is_subscribe_report,
      })),
      RecordCount: count,
    }
  }),

  /** With id 0, returns the default values of a new user, for administrators. */
  GetUserInfo: signedInAction(({ id, book_id }, context) => {
    const isNew = !(Number(id) > 0) && isAdministrator(context.user)
    const account = isNew ? ({ ...users.defaults, id: 0 } as User) : getManageableUser(context, id)
    return { UserInfo: toUserReply(context, account, Number(book_id) || 0) }
  }),

  SaveUser_Step1: signedInAction((fields, context) => {
    const { company, db, user } = context
    const { id, real_name, telephone, is_lock, password, role_id } = fields
    const user_name = (fields.user_name ?? '').trim()
    const storedUser = Number(id) > 0 ? getManageableUser(context, id) : undefined
    if (!storedUser && !isAdministrator(user)) refuse('本账号暂无权限')
    if (!user_name) refuse('登录账号不能为空')
    if (!real_name) refuse('姓名不能为空')
    if (!storedUser && sessions.isLoginNameTaken(db, user_name)) refuse('该登录账号已被使用,请换一个')
    if (!storedUser) requireValidPassword(password)

    const basicFields = { real_name, telephone }
    const isFounder = storedUser?.id === getFounder(company).id
    if (isFounder && is_lock === '1') refuse('主账号不能停用')
    if (storedUser?.id === user.id && is_lock === '1') refuse('不能停用正在使用的账号')
    // The founder always stays an enabled administrator.
    const canSetRole = isAdministrator(user) && !isFounder
    const adminFields = canSetRole ? { is_lock, ...parseRoleFields(context, role_id, storedUser) } : {}
    // A new user gets the default date setting of the administrator.
    const newUserFields = storedUser ? {} : { user_name, is_date_today: user.is_date_today }
    const saved = changeAccessAndReassignApprovals(context, () =>
      company.save(users, { ...basicFields, ...adminFields, ...newUserFields }, storedUser?.id),
    )
    if (!storedUser) sessions.setPassword(db, saved.id, sessions.digest(password!))
    return { UserInfo: toUserReply(context, saved) }
  }),

  SaveUser_Step2: adminAction(({ id, book_list }, context) => {
    const { company } = context
    const changes = selectBooks(company, company.get(users, id), book_list)
    logUserChange(company, Number(id), '修改可用账本')
    changeAccessAndReassignApprovals(context, () => void company.patch(users, Number(id), changes))
  }),

  /** Returns the rights of a user in the selected book, also if it was taken away from him. */
  GetRoleValueList: signedInAction(({ currentUserId }, context) => {
    const { user, book } = context
    const account = Number(currentUserId) === user.id ? user : getManageableUser(context, currentUserId)
    const rights = allRightsByBook(account)
    return { role_value_list: buildRightsTree(sessions.rightsInBook({ ...account, rights }, book.id)) }
  }),

  SaveUser_Step3: adminAction(({ id, role_values }, context) => {
    const { company, book } = context
    const { rights } = company.get(users, id)
    logUserChange(company, Number(id), '修改操作权限')
    const newRights = { ...rights, [book.id]: parseRightsTree(role_values) }
    changeAccessAndReassignApprovals(
      context,
      () => void company.patch(users, Number(id), { rights: newRights }),
    )
  }),

  /** Lists the kinds of record with approval. Those that the user approves in this book are checked. */
  GetAuditList: adminAction(({ currentUserId }, { book }) => ({
    audit_list: kindsWithApproval().map((kind) => {
      const { id, revision } = findSetting(book, kind.approvalCode) ?? {}
      return {
        workflow_type: kind.approvalCode,
        ...approverOption(book, kind, Number(currentUserId)),
        id,
        revision,
      }
    }),
  })),

  SaveUser_Step4: adminAction(({ id, audit_list }, { company, book }) => {
    const account = company.get(users, id)
    logUserChange(company, account.id, '修改审核权限')
    let isChanged = false
    for (const { workflow_type, is_checked, item_ids } of parseList(audit_list ?? '', 'audit_list')) {
      const kind =
        kindsWithApproval().find(({ approvalCode }) => approvalCode === Number(workflow_type)) ??
        refuse('没有这种审核类型')
      const isChecked = Number(is_checked) === 1
      const wasChecked = approverOption(book, kind, account.id).is_checked === 1
      if (isChecked === wasChecked) continue
      addOrRemoveApprover({ book, company }, kind.approvalCode, account, isChecked, item_ids)
      isChanged = true
    }
    if (isChanged) reassignPendingDecisions(book)
  }),

  DeleteUser: adminAction(({ id }, context) => {
    const { company, db, user } = context
    const account = company.get(users, id)
    if (account.id === getFounder(company).id) refuse('主账号不能删除')
    if (account.id === user.id) refuse('不能删除正在使用的账号')
    sessions.endSessions(db, account.id)
    changeAccessAndReassignApprovals(context, () => company.remove(users, account.id))
  }),

  ResetPassword: adminAction(({ resetUserId, password = '' }, context) => {
    const { company, db, user } = context
    const { id } = company.get(users, resetUserId)
    if (id === getFounder(company).id && id !== user.id) refuse('主账号密码不能重置')
    requireValidPassword(password)
    logUserChange(company, id, '重置密码')
    sessions.setPassword(db, id, sessions.digest(password))
    sessions.endSessions(db, id)
  }),

  SaveUserWxSetting: signedInAction(({ id, ...fields }, context) => {
    const { is_subscribe_bill_audit, is_subscribe_report, is_subscribe_reimbursement_audited } = fields
    const switches = { is_subscribe_bill_audit, is_subscribe_report, is_subscribe_reimbursement_audited }
    context.company.patch(users, getManageableUser(context, id).id, switches)
  }),

  WeiXinUnbindByManager: signedInAction(({ unbindUserId }, context) => {
    const { id } = getManageableUser(context, unbindUserId)
    logUserChange(context.company, id, '解绑微信订阅')
    context.company.patch(users, id, { is_bind_weixin: 0 })
  }),

  SaveWxNoticeInterval: adminAction(({ wx_notice_interval = '' }, { db, company }) => {
    if (!/^\d{1,4}$/.test(wx_notice_interval)) refuse('请输入0到9999之间的整数分钟')
    new Book(db, companiesBookId, company.actor).patch(companies, company.id, { wx_notice_interval })
  }),
} satisfies Actions

const kindsWithApproval = () =>
  [...kinds.values()]
    .filter(({ approvalCode, title, templateField }) => approvalCode && title && !templateField)
    .toSorted((a, b) => a.approvalCode - b.approvalCode)

/** `module_id` of settings for a kind of record. Templates of forms have settings of their own. */
const noTemplate = 0
const findSetting = (book: Book, workflow_type: number) =>
  book.first(auditSetting, { workflow_type, module_id: noTemplate })

const includesUser = (approvers: { user_id: number }[], user: number) =>
  approvers.some(({ user_id }) => user_id === user)

/**
 * Returns the departments or projects for which a user approves, if approvers are set for each. For a user who approves for
 * none, returns those that he gets when an administrator makes him an approver: all that have approvers, or else simply all.
 */
function findScopesOfApprover(
  book: Book,
  setting: typeof auditSetting.defaults,
  userId: number,
): ScopedApprovers[] {
  const allScopes = listScopedApprovers(book, setting)
  const ownScopes = allScopes.filter(({ user_list }) => includesUser(user_list, userId))
  if (ownScopes.length) return ownScopes
  const scopesWithApprovers = allScopes.filter(({ user_list }) => user_list.length)
  return scopesWithApprovers.length ? scopesWithApprovers : allScopes
}

/** Returns whether a user approves a kind of record, as an option to check, with the departments or projects concerned. */
function approverOption(book: Book, { approvalCode, title }: Kind, userId: number) {
  const setting = findSetting(book, approvalCode) ?? auditSetting.defaults
  const checkedFlag = (approvers: { user_id: number }[]) => (includesUser(approvers, userId) ? 1 : 0)
  if (setting.audit_mode !== auditModes.separate)
    return { workflow_name: title, is_checked: checkedFlag(setting.audit_user_list) }

  // Each department or project has its own approvers. The name of the option contains the first three.
  const scopes = findScopesOfApprover(book, setting, userId)
  const firstNames = scopes.slice(0, 3).map(({ item_name }) => item_name)
  const scopeTitle = setting.audit_type === auditScopes.project ? '项目' : '部门'
  const countText = scopes.length > 3 ? `等${scopes.length}个${scopeTitle}` : ''
  return {
    workflow_name: scopes.length ? `${title}(${firstNames.join('、')}${countText})` : title,
    is_checked: checkedFlag(scopes.flatMap(({ user_list }) => user_list)),
    /** The app sends these ids back, so that the option means the same departments or projects when it is saved. */
    item_ids: scopes.map(({ item_id }) => item_id),
  }
}

const toApprover = (account: User) => ({
  user_id: account.id,
  user_name: displayName(account),
  audit_user_group_id: 0,
})

/**
 * Adds a user to the approvers of a kind of record, or removes the user. If approvers are set for each department or project,
 * the user is added to those in `item_ids`, and removed from all. The founder takes the place of the last approver.
 */
function addOrRemoveApprover(
  { book, company }: Pick<Context, 'book' | 'company'>,
  workflow_type: number,
  account: User,
  isApprover: boolean,
  item_ids?: number[],
) {
  const setting = book.getOrCreate(auditSetting, { workflow_type, module_id: noTemplate })
  const newApprovers = (approvers: ReturnType<typeof toApprover>[]) => {
    const others = approvers.filter(({ user_id }) => user_id !== account.id)
    if (isApprover) return [...others, toApprover(account)]
    // Without any approver, records would need no approval.
    const wasLastApprover = !others.length && approvers.length > 0
    return wasLastApprover ? [toApprover(getFounder(company))] : others
  }
  if (setting.audit_mode !== auditModes.separate)
    return book.save(auditSetting, { audit_user_list: newApprovers(setting.audit_user_list) }, setting.id)

  const field = scopedApproversField(setting)
  const selectedIds = new Set(
    item_ids ?? findScopesOfApprover(book, setting, account.id).map(({ item_id }) => item_id),
  )
  const allScopes = mergeScopedApprovers(listScopedApprovers(book, setting), setting[field])
  const changedScopes = allScopes.map((scope) =>
    !isApprover || selectedIds.has(scope.item_id)
      ? { ...scope, user_list: newApprovers(scope.user_list) }
      : scope,
  )

  // `audit_user_list` contains the approvers of records without a department or project. A removed user is removed there, too.
  const audit_user_list = isApprover ? setting.audit_user_list : newApprovers(setting.audit_user_list)
  return book.save(auditSetting, { [field]: changedScopes, audit_user_list }, setting.id)
}
