import { type Actions, type Context, adminAction, signedInAction } from '../../actions'
import {
  Book,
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
} from '../../core'
import { qrCode } from '../../records/basics/qrCode'
import { usual, usualOf } from '../../records/basics/usual'
import { type Place, apartIn, placesIn, withUntold } from '../../records/office/approvers'
import { accountFor, changeAccess, founderOf, nameOf, tellLog } from '../../records/office/people'
import { rightsOf, treeOf } from './rightsTree'

// The accounts that people sign in with: their data, their books, and what they may do and approve there.

/** Where a phone that scans the code lets somebody take the notices of an account. */
const binding = 'https://notice.orvenla.example/bind'

/** The fixed role of those who may do everything. */
const systemAdministrator = { id: 3, role_name: '系统管理员' }

/** The books of the company, and which of them somebody may use. Of a single one there is nothing to choose. */
const booksIn = (company: Book, rights: Record<number, unknown>, all: boolean) =>
  company.all(accountBook, { order: 'id' }).map(({ id, book_name }, _, { length }) => ({
    book_id: id,
    book_name,
    is_checked: all || length === 1 || rights[id] !== undefined ? 1 : 0,
  }))

const roleOf = (company: Book, { user_type, role_id, role_name }: User) =>
  user_type === 1
    ? { role_id: systemAdministrator.id, role_name: systemAdministrator.role_name }
    : { role_id, role_name: company.find(role, role_id)?.role_name ?? role_name }

/**
 * What of an account leaves: never how it signs in. Sub-accounts are told neither what their sight leaves out nor which
 * books there are besides theirs.
 */
function shown({ company, book, db, now, user }: Context, found: User, book_id = 0) {
  const { id, user_name, real_name, telephone, is_lock, user_type, revision } = found
  // Those of its role too, where the company works with roles.
  const books = { ...found.rights, ...sessions.personById(db, id, now)?.user.rights }
  const tellsAll = user.user_type === 1
  const scope = tellsAll ? found.scopes[book_id] : undefined
  const chosen = Object.keys(scopeClasses).flatMap((name) => {
    const { items = [], mode = 1 } = scope?.classes[name as ScopeClass] ?? {}
    const field = { incometype: 'income', expendituretype: 'expenditure' }[name] ?? name
    return [
      [`${name}_data_list`, items],
      [`user_select_data_mode_${field}`, mode],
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
    ...roleOf(company, found),
    book_list: booksIn(company, books, user_type === 1).filter(({ is_checked }) => tellsAll || is_checked),
    qrcodeimage: id ? qrCode(`${binding}?user=${id}`) : '',
    is_bind_weixin: found.is_bind_weixin,
    is_subscribe_bill_audit: found.is_subscribe_bill_audit,
    is_subscribe_report: found.is_subscribe_report,
    is_subscribe_reimbursement_audited: found.is_subscribe_reimbursement_audited,
    ...pickFields(userDefaults, found),
    ...pickFields(usual.shape, usualOf(book, id)),
    ...Object.fromEntries(chosen),
    is_restrict_project_data: scope?.is_restrict_project_data ?? 0,
    is_restrict_department_data: scope?.is_restrict_department_data ?? 0,
  }
}

const needPassword = (password = '') => void (password.length < 6 && refuse('登录密码不能小于6位'))

function roleFields({ company }: Context, role_id: string | undefined, old?: User) {
  if (role_id === undefined) return {}
  const id = Number(role_id) || 0
  if (id === systemAdministrator.id) return { user_type: 1, role_id: 0, role_name: '' }
  if (!id) return old?.user_type === 1 ? {} : { role_id: 0, role_name: '' }
  return { user_type: 0, role_id: id, role_name: company.get(role, id).role_name }
}

export const UserService = {
  GetUserList: signedInAction((fields, { company, user }) => {
    const founder = founderOf(company).id
    const { rows, count } = company.list(users, { order: 'id', page: fields })
    const all = company.all(accountBook).length
    const mayChange = (id: number) => id === user.id || (user.user_type === 1 && id !== founder)
    return {
      UserList: rows.map((each) => ({
        id: each.id,
        user_name: each.user_name,
        real_name: each.real_name,
        is_lock: each.is_lock,
        book_count: each.user_type === 1 ? all : Object.keys(each.rights).length,
        role_name: roleOf(company, each).role_name,
        // 2: the card offers nothing.
        role_type: mayChange(each.id) ? 1 : 2,
        headimgurl: '',
        is_bind_weixin: each.is_bind_weixin,
        is_subscribe_bill_audit: each.is_subscribe_bill_audit,
        is_subscribe_report: each.is_subscribe_report,
      })),
      RecordCount: count,
    }
  }),

  /** Id 0 is the account that the administrator is about to make. */
  GetUserInfo: signedInAction(({ id, book_id }, context) => {
    const isNew = !(Number(id) > 0) && context.user.user_type === 1
    const account = isNew ? ({ ...users.defaults, id: 0 } as User) : accountFor(context, id)
    return { UserInfo: shown(context, account, Number(book_id) || 0) }
  }),

  SaveUser_Step1: signedInAction((fields, context) => {
    const { company, db, user } = context
    const { id, real_name, telephone, is_lock, password, role_id } = fields
    const user_name = (fields.user_name ?? '').trim()
    const old = Number(id) > 0 ? accountFor(context, id) : undefined
    if (!old && user.user_type !== 1) refuse('本账号暂无权限')
    if (!user_name) refuse('登录账号不能为空')
    if (!real_name) refuse('姓名不能为空')
    if (!old && sessions.isLoginNameTaken(db, user_name)) refuse('该登录账号已被使用,请换一个')
    if (!old) needPassword(password)

    const own = { real_name, telephone }
    const founder = old?.id === founderOf(company).id
    if (founder && is_lock === '1') refuse('主账号不能停用')
    if (old?.id === user.id && is_lock === '1') refuse('不能停用正在使用的账号')
    const rest = user.user_type === 1 && !founder ? { is_lock, ...roleFields(context, role_id, old) } : {}
    // Its bills are dated as usual, until it says otherwise.
    const first = old ? {} : { user_name, is_date_today: user.is_date_today }
    const saved = changeAccess(context, () => company.save(users, { ...own, ...rest, ...first }, old?.id))
    if (!old) sessions.setPassword(db, saved.id, sessions.digest(password!))
    return { UserInfo: shown(context, saved) }
  }),

  SaveUser_Step2: adminAction(({ id, book_list }, context) => {
    const { company } = context
    const { rights } = company.get(users, id)
    const chosen = parseList(book_list ?? '', 'book_list')
      .filter(({ is_checked }) => Number(is_checked) === 1)
      .map(({ book_id }) => company.get(accountBook, book_id).id)
    if (!chosen.length) refuse('最少请选择一个账本')
    const kept = Object.fromEntries(chosen.map((book) => [book, rights[book] ?? {}]))
    tellLog(company, Number(id), '修改可用账本')
    changeAccess(context, () => void company.patch(users, Number(id), { rights: kept }))
  }),

  /** Without a book it is the one that the user works in. */
  GetRoleValueList: signedInAction(({ currentUserId }, context) => {
    const { user, book } = context
    const account = Number(currentUserId) === user.id ? user : accountFor(context, currentUserId)
    return { role_value_list: treeOf(sessions.rightsInBook(account, book.id)) }
  }),

  SaveUser_Step3: adminAction(({ id, role_values }, context) => {
    const { company, book } = context
    const { rights } = company.get(users, id)
    tellLog(company, Number(id), '修改操作权限')
    const changed = { ...rights, [book.id]: rightsOf(role_values) }
    changeAccess(context, () => void company.patch(users, Number(id), { rights: changed }))
  }),

  /** Which kinds of record an account approves in a book. */
  GetAuditList: adminAction(({ currentUserId }, { book }) => ({
    audit_list: approvedKinds().map((kind) => {
      const { id, revision } = settingFor(book, kind.approvalCode) ?? {}
      return {
        workflow_type: kind.approvalCode,
        ...tickFor(book, kind, Number(currentUserId)),
        id,
        revision,
      }
    }),
  })),

  SaveUser_Step4: adminAction(({ id, audit_list }, { company, book }) => {
    const account = company.get(users, id)
    tellLog(company, account.id, '修改审核权限')
    let changed = false
    for (const { workflow_type, is_checked, item_ids } of parseList(audit_list ?? '', 'audit_list')) {
      const kind =
        approvedKinds().find(({ approvalCode: approval }) => approval === Number(workflow_type)) ??
        refuse('没有这种审核类型')
      const checked = Number(is_checked) === 1
      if (checked === (tickFor(book, kind, account.id).is_checked === 1)) continue
      setApprover({ book, company }, kind.approvalCode, account, checked, item_ids)
      changed = true
    }
    if (changed) reassignPendingDecisions(book)
  }),

  DeleteUser: adminAction(({ id }, context) => {
    const { company, db, user } = context
    const account = company.get(users, id)
    if (account.id === founderOf(company).id) refuse('主账号不能删除')
    if (account.id === user.id) refuse('不能删除正在使用的账号')
    sessions.endSessions(db, account.id)
    changeAccess(context, () => company.remove(users, account.id))
  }),

  ResetPassword: adminAction(({ resetUserId, password = '' }, context) => {
    const { company, db, user } = context
    const { id } = company.get(users, resetUserId)
    if (id === founderOf(company).id && id !== user.id) refuse('主账号密码不能重置')
    needPassword(password)
    tellLog(company, id, '重置密码')
    sessions.setPassword(db, id, sessions.digest(password))
    sessions.endSessions(db, id)
  }),

  SaveUserWxSetting: signedInAction(({ id, ...fields }, context) => {
    const { is_subscribe_bill_audit, is_subscribe_report, is_subscribe_reimbursement_audited } = fields
    const switches = { is_subscribe_bill_audit, is_subscribe_report, is_subscribe_reimbursement_audited }
    context.company.patch(users, accountFor(context, id).id, switches)
  }),

  WeiXinUnbindByManager: signedInAction(({ unbindUserId }, context) => {
    const { id } = accountFor(context, unbindUserId)
    tellLog(context.company, id, '解绑微信订阅')
    context.company.patch(users, id, { is_bind_weixin: 0 })
  }),

  SaveWxNoticeInterval: adminAction(({ wx_notice_interval = '' }, { db, company }) => {
    if (!/^\d{1,4}$/.test(wx_notice_interval)) refuse('请输入0到9999之间的整数分钟')
    new Book(db, 0, company.actor).patch(companies, company.id, { wx_notice_interval })
  }),
} satisfies Actions

const approvedKinds = () =>
  [...kinds.values()]
    .filter(({ approvalCode: approval, title, templateField: template }) => approval && title && !template)
    .toSorted((a, b) => a.approvalCode - b.approvalCode)

const settingFor = (book: Book, workflow_type: number) =>
  book.first(auditSetting, { workflow_type, module_id: 0 })

const isAmong = (list: { user_id: number }[], user: number) => list.some(({ user_id }) => user_id === user)

/**
 * The departments or projects that a tick stands for, where approvers are set apart: those that somebody approves for, or
 * else would join. These are all that have approvers or, while none has any, all there are.
 */
function placesFor(book: Book, setting: typeof auditSetting.defaults, user: number): Place[] {
  const list = apartIn(setting)
  const places = placesIn(book, list, setting[list])
  const own = places.filter(({ user_list }) => isAmong(user_list, user))
  const approved = places.filter(({ user_list }) => user_list.length)
  return [own, approved].find(({ length }) => length) ?? places
}

/** Whether somebody approves a kind of record, and for which departments or projects that is, or would be. */
function tickFor(book: Book, { approvalCode: approval, title }: Kind, user: number) {
  const setting = settingFor(book, approval) ?? auditSetting.defaults
  const isChecked = (list: { user_id: number }[]) => (isAmong(list, user) ? 1 : 0)
  if (setting.audit_mode !== 2)
    return { workflow_name: title, is_checked: isChecked(setting.audit_user_list) }
  const places = placesFor(book, setting, user)
  const names = places.slice(0, 3).map(({ item_name }) => item_name)
  const rest = places.length > 3 ? `等${places.length}个${setting.audit_type === 2 ? '项目' : '部门'}` : ''
  return {
    workflow_name: places.length ? `${title}(${names.join('、')}${rest})` : title,
    is_checked: isChecked(places.flatMap(({ user_list }) => user_list)),
    /** They come back with the tick: it stands for the same as long as the page shows it. */
    item_ids: places.map(({ item_id }) => item_id),
  }
}

const approverOf = (account: User) => ({
  user_id: account.id,
  user_name: nameOf(account),
  audit_user_group_id: 0,
})

/** Where approvers are set apart, a new one joins those of the departments or projects that are named. */
function setApprover(
  { book, company }: Pick<Context, 'book' | 'company'>,
  workflow_type: number,
  account: User,
  checked: boolean,
  item_ids?: number[],
) {
  const setting = book.getOrCreate(auditSetting, { workflow_type, module_id: 0 })
  const approver = approverOf(account)
  const change = <L extends { user_id: number }[]>(users: L): L => {
    const rest = users.filter(({ user_id }) => user_id !== account.id)
    return (checked ? [...rest, approver] : rest) as L
  }
  if (setting.audit_mode !== 2)
    return book.save(auditSetting, { audit_user_list: change(setting.audit_user_list) }, setting.id)
  const list = apartIn(setting)
  const meant = new Set(item_ids ?? placesFor(book, setting, account.id).map(({ item_id }) => item_id))
  const places = withUntold(placesIn(book, list, setting[list]), setting[list]).map((place) =>
    !checked || meant.has(place.item_id) ? { ...place, user_list: change(place.user_list) } : place,
  )
  // Who is taken off decides on nothing any more, nor on what has no department. Nobody has said that this stands by itself.
  const left = checked ? setting.audit_user_list : change(setting.audit_user_list)
  const everywhere = left.length || !setting.audit_user_list.length ? left : [approverOf(founderOf(company))]
  return book.save(auditSetting, { [list]: places, audit_user_list: everywhere }, setting.id)
}
