import { approvalCodes, auditModes, auditScopes } from '../../../src/shared/approvals'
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
  isAdministrator,
} from '../../core'
import { companyUsers } from '../../core/approvals'
import { project } from '../../records/masterData/projects'
import { department } from '../../records/masterData/staff'
import { workflowInstance, workflowModule } from '../../records/office/approvals'
import {
  type AuditSetting,
  type ScopedApprovers,
  scopedApproversField,
  listScopedApprovers,
  mergeScopedApprovers,
} from '../../records/office/scopedApprovers'

// The settings that determine who approves each kind of record, and the forms of each template. A setting is found by
// `workflow_type`, the kind's approval code, and `module_id`, the template of a form or 0.

/** The tabs of the list of settings, with the approval codes of the kinds in them. */
const tabs: [string, number[]][] = [
  [
    '财务',
    [
      approvalCodes.income,
      approvalCodes.expense,
      approvalCodes.receivable,
      approvalCodes.payable,
      approvalCodes.advanceReceived,
      approvalCodes.advancePaid,
      approvalCodes.investment,
      approvalCodes.dividend,
    ],
  ],
  ['进销存', [approvalCodes.sales, approvalCodes.purchase]],
  [
    '员工',
    [
      approvalCodes.expenseClaim,
      approvalCodes.payroll,
      approvalCodes.loan,
      approvalCodes.pettyCash,
      approvalCodes.fundRequest,
    ],
  ],
  ['合同', [approvalCodes.salesContract, approvalCodes.purchaseContract]],
  ['生产', [approvalCodes.productionTask, approvalCodes.outsourcingTask]],
]

/** Returns the kinds that have one setting each. Approval forms have one for each template instead. */
const kindsWithApproval = () =>
  [...kinds.values()].filter((kind) => kind.approvalCode && kind.title && !kind.templateField)

/**
 * Returns the function `findSetting`, which returns an approval setting, or undefined if there is none. Deleted approvers
 * are left out. If none remains, the administrator takes their place.
 * - `findSetting(approvalCode)` returns the setting of a kind of record.
 * - `findSetting(approvalCode, templateId)` returns the setting of a form template.
 */
export function createApprovalSettingFinder(
  book: Book,
): (approvalCode: number, templateId?: number) => AuditSetting | undefined {
  const users = companyUsers(book) ?? []
  const userIds = new Set(users.map(({ id }) => id))
  const administrator = users.find(isAdministrator)
  const replaceDeleted = <U extends { user_id: number }>(approvers: U[]) => {
    // An entry without a user (id 0) keeps its place in the list.
    const remaining = approvers.filter(({ user_id }) => user_id <= 0 || userIds.has(user_id))
    const areAllDeleted = approvers.length > 0 && !remaining.length
    if (!areAllDeleted || !administrator) return remaining
    // Without any approver, records would need no approval.
    const { id: user_id, name: user_name } = administrator
    return [{ ...approvers[0]!, user_id, user_name, audit_user_group_id: 0 }]
  }
  const replaceDeletedInEach = (entries: ScopedApprovers[]) =>
    entries.map((entry) => ({ ...entry, user_list: replaceDeleted(entry.user_list) }))
  return (approvalCode, templateId = 0) => {
    const setting = book.first(auditSetting, { workflow_type: approvalCode, module_id: templateId })
    return (
      setting && {
        ...setting,
        audit_user_list: replaceDeleted(setting.audit_user_list),
        dept_audit_user_list: replaceDeletedInEach(setting.dept_audit_user_list),
        project_audit_user_list: replaceDeletedInEach(setting.project_audit_user_list),
      }
    )
  }
}

/**
 * Returns how many different approvers a setting has, or 0 without a setting. Approvers of deleted departments and projects
 * don't count.
 */
export function countApprovers(book: Book, setting: AuditSetting | undefined): number {
  if (!setting) return 0
  let approvers = setting.audit_user_list
  if (setting.audit_mode === auditModes.separate) {
    // Each department or project (`item_id`) has separate approvers.
    const entries = setting[scopedApproversField(setting)].filter(({ user_list }) => user_list.length)
    const scopeKind: Kind = setting.audit_type === auditScopes.project ? project : department
    const id = entries.map(({ item_id }) => item_id)
    const existingIds = new Set(id.length ? book.withHiddenRecords.ids(scopeKind, { where: { id } }) : [])
    approvers = entries.flatMap(({ item_id, user_list }) => (existingIds.has(item_id) ? user_list : []))
  }
  return new Set(approvers.map(({ user_id }) => user_id).filter((id) => id > 0)).size
}

const toSettingRow = (book: Book, setting: AuditSetting | undefined) => {
  const { is_one_approve, audit_in_order, audit_mode, audit_type } = setting ?? auditSetting.defaults
  return {
    is_one_approve,
    audit_in_order,
    audit_mode,
    audit_type,
    audit_user_count: countApprovers(book, setting),
  }
}

/** Id of a form template that isn't saved yet. */
export const newTemplateId = -1

/**
 * Returns an approval setting for editing, with an entry for each department and each active project. Creates the setting if
 * it doesn't exist yet. `templateId` means:
 * - 0: the setting of a kind of record
 * - above 0: the setting of the form template with this id
 * - `newTemplateId`: the default setting for a new form template. Nothing is created.
 */
export function getOrCreateApprovalSetting(book: Book, approvalCode: number, templateId = 0) {
  const key = { workflow_type: approvalCode, module_id: templateId }
  if (templateId >= 0) book.getOrCreate(auditSetting, key)
  const setting = createApprovalSettingFinder(book)(approvalCode, templateId) ?? {
    ...auditSetting.defaults,
    ...key,
  }
  return {
    ...setting,
    dept_audit_user_list: listScopedApprovers(book, setting, 'dept_audit_user_list'),
    project_audit_user_list: listScopedApprovers(book, setting, 'project_audit_user_list', {
      omitsPausedProjects: true,
    }),
  }
}

/** Parses a setting from a request: a JSON object, or a list with one. Returns {} for an empty text. */
const parseSetting = (json = '') =>
  parseList(json.trim().startsWith('{') ? `[${json}]` : json, 'audit_setting_list')[0] ?? {}

/**
 * Changes an approval setting, and assigns pending approvals to the new approvers. Creates the setting if it doesn't exist.
 * - `changesJson`: a JSON object with the changed fields. Without it, all fields keep their values.
 * - `approvalCode`: the approval code of the kind of record. For a form template, it is that of `workflowInstance`.
 * - `templateId`: the id of the form template, or 0 for the setting of a kind of record.
 */
export function saveApprovalSetting(
  book: Book,
  changesJson: string | undefined,
  approvalCode: number,
  templateId = 0,
): void {
  const { deptproject_audit_user_list, ...setting } = parseSetting(changesJson)
  // The request contains the approvers either by department or by project. The other list stays.
  const listField = scopedApproversField({ audit_type: Number(setting.audit_type) })
  const sentApprovers = deptproject_audit_user_list ?? setting[listField]
  const key = { workflow_type: approvalCode, module_id: templateId }
  const storedSetting = book.getOrCreate(auditSetting, key)
  const scopedApprovers = sentApprovers && {
    [listField]: mergeScopedApprovers(
      parseList(sentApprovers, listField) as ScopedApprovers[],
      storedSetting[listField],
    ),
  }
  book.save(auditSetting, { ...setting, ...scopedApprovers, ...key }, storedSetting.id)
  reassignPendingDecisions(book)
}

/** Returns the kind with an approval code, or refuses the request. */
const requireKind = (workflow_type?: string): Kind =>
  kindsWithApproval().find(({ approvalCode }) => approvalCode === Number(workflow_type)) ??
  refuse('没有这种审核类型')

const otherTab = '其他'

export const UserService = {
  GetAuditSettingWithDeptProject: adminAction((_, { book }) => {
    const tabOf = ({ approvalCode }: Kind) =>
      tabs.find(([, codes]) => codes.includes(approvalCode))?.[0] ?? otherTab
    const workflows = kindsWithApproval().toSorted((a, b) => a.approvalCode - b.approvalCode)
    const findSetting = createApprovalSettingFinder(book)
    return {
      AuditSettingList: [...tabs.map(([title]) => title), otherTab]
        .map((type) => ({
          type,
          workflow_list: workflows
            .filter((kind) => tabOf(kind) === type)
            .map((kind) => ({
              workflow_type: kind.approvalCode,
              workflow_type_cn: kind.title,
              ...toSettingRow(book, findSetting(kind.approvalCode)),
            })),
        }))
        .filter(({ workflow_list }) => workflow_list.length),
    }
  }),

  GetAuditSetting: adminAction(({ workflow_type }, { book }) => {
    const { approvalCode, shape } = requireKind(workflow_type)
    const canBeScoped = 'department_id' in shape || 'project_id' in shape
    return {
      AuditSettingList: [
        { ...getOrCreateApprovalSetting(book, approvalCode), has_dept_project_audit: canBeScoped ? 1 : 0 },
      ],
    }
  }),

  SaveAuditSettingWithDeptProject: adminAction(({ audit_setting_list }, { book }) => {
    const { approvalCode, title } = requireKind(parseSetting(audit_setting_list).workflow_type)
    saveApprovalSetting(book, audit_setting_list, approvalCode)
    logOperation(book, '修改审核设置', title)
  }),
} satisfies Actions

export const WorkflowService = {
  GetAuditSettingWithDept: adminAction((_, { book }) => {
    const findSetting = createApprovalSettingFinder(book)
    const workflow_list = book.all(workflowModule, { order: 'sort_id' }).map(({ id, module_name }) => ({
      module_id: id,
      module_name,
      ...toSettingRow(book, findSetting(workflowInstance.approvalCode, id)),
    }))
    return { AuditSettingList: [{ workflow_list }] }
  }),

  GetAuditSetting: adminAction(({ module_id }, { book }) => ({
    AuditSettingList: [
      getOrCreateApprovalSetting(book, workflowInstance.approvalCode, book.get(workflowModule, module_id).id),
    ],
  })),

  SaveAuditSettingWithDept: adminAction(({ audit_setting_list }, { book }) => {
    const { id, module_name } = book.get(workflowModule, parseSetting(audit_setting_list).module_id)
    saveApprovalSetting(book, audit_setting_list, workflowInstance.approvalCode, id)
    logOperation(book, '修改审核设置', module_name)
  }),
} satisfies Actions
