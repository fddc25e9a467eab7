import { type Actions, adminAction } from '../../actions'
import {
  type Book,
  type Kind,
  auditSetting,
  kinds,
  parseList,
  logOperation,
  refuse,
  reassignPendingDecisions,
} from '../../core'
import { companyUsers } from '../../core/approvals'
import { project } from '../../records/basics/projects'
import { department } from '../../records/basics/staff'
import { workflowInstance, workflowModule } from '../../records/office/approvals'
import { type AuditSetting, type Place, apartIn, placesIn, withUntold } from '../../records/office/approvers'

// Who approves each kind of record, and the forms of each template.

/** The tabs of the settings list, by the codes of the kinds in them. */
const areas: [string, number[]][] = [
  ['财务', [1, 2, 16, 17, 71, 81, 1001, 1002]],
  ['进销存', [11, 12]],
  ['员工', [51, 61, 2002, 2102, 2302]],
  ['合同', [3001, 3002]],
  ['生产', [15, 1501]],
]

/** The kinds whose approvers are set here: those of templates are set for each. */
const approved = () =>
  [...kinds.values()].filter((kind) => kind.approvalCode && kind.title && !kind.templateField)

/** The settings of a kind, or of its templates, by their template: without the accounts that have been deleted since. */
export function settingsOf(
  book: Book,
): (workflow_type: number, module_id?: number) => AuditSetting | undefined {
  const people = companyUsers(book) ?? []
  const there = new Set(people.map(({ id }) => id))
  const chief = people.find(({ user_type }) => user_type === 1)
  // Whose last approver has gone, that is up to the administrator: it doesn't stand by itself.
  const left = <U extends { user_id: number }>(users: U[]) => {
    const rest = users.filter(({ user_id }) => user_id <= 0 || there.has(user_id))
    return rest.length || !users.length || !chief
      ? rest
      : [{ ...users[0]!, user_id: chief.id, user_name: chief.name, audit_user_group_id: 0 }]
  }
  const apart = (entries: Place[]) => entries.map((entry) => ({ ...entry, user_list: left(entry.user_list) }))
  return (workflow_type, module_id = 0) => {
    const setting = book.first(auditSetting, { workflow_type, module_id })
    return (
      setting && {
        ...setting,
        audit_user_list: left(setting.audit_user_list),
        dept_audit_user_list: apart(setting.dept_audit_user_list),
        project_audit_user_list: apart(setting.project_audit_user_list),
      }
    )
  }
}

/** How many people a setting names, where it is set apart for the departments or projects that are still there. */
export function counted(book: Book, setting: AuditSetting | undefined): number {
  if (!setting) return 0
  let users = setting.audit_user_list
  if (setting.audit_mode === 2) {
    const places = setting[apartIn(setting)].filter(({ user_list }) => user_list.length)
    const of: Kind = setting.audit_type === 2 ? project : department
    const id = places.map(({ item_id }) => item_id)
    const there = new Set(id.length ? book.unrestricted.ids(of, { where: { id } }) : [])
    users = places.flatMap(({ item_id, user_list }) => (there.has(item_id) ? user_list : []))
  }
  return new Set(users.map(({ user_id }) => user_id).filter((id) => id > 0)).size
}

const line = (book: Book, setting: AuditSetting | undefined) => {
  const { is_one_approve, audit_in_order, audit_mode, audit_type } = setting ?? auditSetting.defaults
  return { is_one_approve, audit_in_order, audit_mode, audit_type, audit_user_count: counted(book, setting) }
}

/** A template that isn't saved yet has none. */
export function settingOf(book: Book, workflow_type: number, module_id = 0) {
  const of = { workflow_type, module_id }
  if (module_id >= 0) book.getOrCreate(auditSetting, of)
  const setting = settingsOf(book)(workflow_type, module_id) ?? { ...auditSetting.defaults, ...of }
  return {
    ...setting,
    dept_audit_user_list: placesIn(book, 'dept_audit_user_list', setting.dept_audit_user_list),
    project_audit_user_list: placesIn(book, 'project_audit_user_list', setting.project_audit_user_list, 1),
  }
}

/** A setting as pages send it: one record in a list, or by itself. */
const sent = (json = '') =>
  parseList(json.trim().startsWith('{') ? `[${json}]` : json, 'audit_setting_list')[0] ?? {}

/** Keeps a setting as a page sends it. */
export function saveSetting(
  book: Book,
  json: string | undefined,
  workflow_type: number,
  module_id = 0,
): void {
  const { deptproject_audit_user_list, ...setting } = sent(json)
  // What is set apart arrives for departments or for projects; the other list stays.
  const list = apartIn({ audit_type: Number(setting.audit_type) })
  const apart = deptproject_audit_user_list ?? setting[list]
  const old = book.getOrCreate(auditSetting, { workflow_type, module_id })
  const entries = apart && { [list]: withUntold(parseList(apart, list) as Place[], old[list]) }
  book.save(auditSetting, { ...setting, ...entries, workflow_type, module_id }, old.id)
  reassignPendingDecisions(book)
}

const kindOf = (workflow_type?: string): Kind =>
  approved().find(({ approvalCode: approval }) => approval === Number(workflow_type)) ??
  refuse('没有这种审核类型')

const others = '其他'

export const UserService = {
  GetAuditSettingWithDeptProject: adminAction((_, { book }) => {
    const areaOf = ({ approvalCode: approval }: Kind) =>
      areas.find(([, codes]) => codes.includes(approval))?.[0] ?? others
    const workflows = approved().toSorted((a, b) => a.approvalCode - b.approvalCode)
    const settingFor = settingsOf(book)
    return {
      AuditSettingList: [...areas.map(([area]) => area), others]
        .map((type) => ({
          type,
          workflow_list: workflows
            .filter((kind) => areaOf(kind) === type)
            .map((kind) => ({
              workflow_type: kind.approvalCode,
              workflow_type_cn: kind.title,
              ...line(book, settingFor(kind.approvalCode)),
            })),
        }))
        .filter(({ workflow_list }) => workflow_list.length),
    }
  }),

  GetAuditSetting: adminAction(({ workflow_type }, { book }) => {
    const { approvalCode: approval, shape } = kindOf(workflow_type)
    const apart = 'department_id' in shape || 'project_id' in shape
    return { AuditSettingList: [{ ...settingOf(book, approval), has_dept_project_audit: apart ? 1 : 0 }] }
  }),

  SaveAuditSettingWithDeptProject: adminAction(({ audit_setting_list }, { book }) => {
    const { approvalCode: approval, title } = kindOf(sent(audit_setting_list).workflow_type)
    saveSetting(book, audit_setting_list, approval)
    logOperation(book, '修改审核设置', title)
  }),
} satisfies Actions

export const WorkflowService = {
  GetAuditSettingWithDept: adminAction((_, { book }) => {
    const settingFor = settingsOf(book)
    const workflow_list = book.all(workflowModule, { order: 'sort_id' }).map(({ id, module_name }) => ({
      module_id: id,
      module_name,
      ...line(book, settingFor(workflowInstance.approvalCode, id)),
    }))
    return { AuditSettingList: [{ workflow_list }] }
  }),

  GetAuditSetting: adminAction(({ module_id }, { book }) => ({
    AuditSettingList: [
      settingOf(book, workflowInstance.approvalCode, book.get(workflowModule, module_id).id),
    ],
  })),

  SaveAuditSettingWithDept: adminAction(({ audit_setting_list }, { book }) => {
    const { id, module_name } = book.get(workflowModule, sent(audit_setting_list).module_id)
    saveSetting(book, audit_setting_list, workflowInstance.approvalCode, id)
    logOperation(book, '修改审核设置', module_name)
  }),
} satisfies Actions
