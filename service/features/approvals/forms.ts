import { employeeStatuses } from '../../../src/shared/staff'
import { templateStatuses } from '../../../src/shared/office'
import {
  type Actions,
  type Context,
  signedInAction,
  actionWithRight,
  addOrEditRight,
  viewAction,
} from '../../actions'
import {
  type Book,
  type RequestFields,
  type User,
  allowedActions,
  attachments,
  approveOrReject,
  parseList,
  normalizePhoneOrName,
  refuse,
  approvalStatusReply,
  approvalTrail,
} from '../../core'
import { employee } from '../../records/masterData/staff'
import { creatorName, displayName } from '../../records/office/users'
import { workflowInstance, workflowModule } from '../../records/office/approvals'
import {
  type FormTemplate,
  toFieldReplies,
  sortedFieldReplies,
  parseTemplateFields,
  enabledFieldReplies,
} from '../../records/office/formTemplates'
import { templateLibrary } from './templateLibrary'
import {
  countApprovers,
  saveApprovalSetting,
  getOrCreateApprovalSetting,
  newTemplateId,
  createApprovalSettingFinder,
} from './approvalSettings'

// Approval forms: their templates, and the forms that users fill in and submit.

/** `workflow_type` of the approval settings of form templates. */
const workflowType = workflowInstance.approvalCode

/** Returns a function that checks if a template has approvers. */
function createApproverCheck(book: Book): (template: { id: number }) => boolean {
  const findSetting = createApprovalSettingFinder(book)
  return ({ id }) => countApprovers(book, findSetting(workflowType, id)) > 0
}

/** Returns a built-in template, or refuses the request. */
const getLibraryTemplate = ({ module_id }: RequestFields) =>
  templateLibrary.find(({ id }) => id === Number(module_id)) ?? refuse('模板不存在')

/**
 * Returns the id of the department in which a user works, or 0. Users aren't linked to employees, so the employee is found by
 * the phone number or else by the name.
 */
function findDepartment(book: Book, { user_name, telephone, real_name }: User): number {
  const employees = book.withHiddenRecords.all(employee, { where: { status: employeeStatuses.employed } })
  // Many users sign in with their phone number.
  const phoneNumbers = [telephone, user_name].map(normalizePhoneOrName).filter(Boolean)
  const withSamePhone = employees.filter(({ mobile }) => phoneNumbers.includes(normalizePhoneOrName(mobile)))
  const matches = withSamePhone.length
    ? withSamePhone
    : employees.filter((person) => person.real_name === real_name)
  const isUnique = matches.length === 1
  return isUnique ? matches[0]!.department_id : 0
}

function saveTemplate(
  { book }: Context,
  { module_id, field_list, audit_setting_list, ...fields }: RequestFields,
) {
  const { id } = book.save(
    workflowModule,
    { ...fields, field_list: parseTemplateFields(field_list) },
    module_id,
  )
  saveApprovalSetting(book, audit_setting_list, workflowType, id)
  return { id }
}

export const WorkflowService = {
  /** For the function menu: the templates that have approvers, so that forms can be submitted. */
  GetWorkflowModuleMenu: signedInAction((fields, { book }) => {
    const hasApprovers = createApproverCheck(book)
    const rows = book
      .all(workflowModule, { where: { status: fields.status }, order: 'sort_id' })
      .filter(hasApprovers)
      .map(({ id, module_name, icon }) => ({ id, module_name, icon }))
    return { WorkflowModuleList: rows, RecordCount: rows.length }
  }),

  GetWorkflowModuleList: actionWithRight('workflow_module_list.show', (fields, { book }) => {
    const hasApprovers = createApproverCheck(book)
    const { rows, count } = book.list(workflowModule, { order: 'sort_id', page: fields })
    return {
      WorkflowModuleList: rows.map(({ id, module_name, icon, status }) => ({
        id,
        module_name,
        icon,
        // A paused template has another status in the list than in the editor.
        status: status === templateStatuses.inUse ? templateStatuses.inUse : templateStatuses.paused,
        has_audit_setting: hasApprovers({ id }) ? 1 : 0,
      })),
      RecordCount: count,
    }
  }),

  SelectSystemWorkflowModuleList: actionWithRight('workflow_module_list.show', () => ({
    WorkflowModuleList: templateLibrary.map(({ id, module_name, icon }) => ({
      id,
      module_name,
      icon,
      status: templateStatuses.inUse,
    })),
    RecordCount: templateLibrary.length,
  })),

  GetWorkflowModuleInfo: actionWithRight(
    'workflow_module_list.show',
    (fields, { book, hasRight, company }) => {
      if (fields.is_sys === '1') {
        const template = getLibraryTemplate(fields)
        const field_list = toFieldReplies(template)
        return {
          WorkflowModuleInfo: {
            ...template,
            field_list,
            audit_setting: getOrCreateApprovalSetting(book, workflowType, newTemplateId),
          },
        }
      }
      const template = book.get(workflowModule, fields.module_id)
      return {
        WorkflowModuleInfo: {
          ...template,
          user_name: creatorName(company, template),
          field_list: toFieldReplies(template),
          audit_setting: getOrCreateApprovalSetting(book, workflowType, template.id),
          action_list: allowedActions(book, workflowModule, template, hasRight),
        },
      }
    },
  ),

  SaveWorkflowModule: actionWithRight(
    addOrEditRight('workflow_module_list', 'module_id'),
    (fields, context) => saveTemplate(context, fields),
  ),

  DeleteWorkflowModule: actionWithRight('workflow_module_list.delete', ({ module_id }, { book }) => {
    const { id } = book.get(workflowModule, module_id)
    if (book.isInUse(workflowModule, id)) refuse('该模板已有审批单,不能删除。如不再使用,请将其停用。')
    book.remove(workflowModule, id)
  }),

  GetWorkflowFieldList: signedInAction(({ module_id }, { book }) => {
    return { WorkflowFieldList: enabledFieldReplies(book.get(workflowModule, module_id)) }
  }),

  GetWorkflowInstanceList: actionWithRight('workflow_instance_list.show', (fields, { book }) => {
    const { rows, count } = book.list(workflowInstance, {
      where: {
        module_id: fields.module_id,
        audit_status: fields.status === '99' ? undefined : fields.status, // 99 selects all forms
      },
      page: fields,
    })
    return {
      WorkflowInstanceList: rows.map((form) => ({
        id: form.id,
        module_name: form.module_name,
        employee_name: form.employee_name,
        add_time: form.add_time,
        ...approvalStatusReply(form),
      })),
      RecordCount: count,
    }
  }),

  GetWorkflowInstanceInfo: viewAction(workflowInstance, 'instance_id', (form, { book, hasRight }) => ({
    WorkflowInstanceInfo: {
      ...form,
      employee_id: form.user_id,
      ...approvalStatusReply(form),
      ...(form.is_recyclebin && { status_cn: '已删除' }),
      ...approvalTrail(book.approval(workflowInstance, form.id)),
      action_list: allowedActions(book, workflowInstance, form, hasRight),
    },
  })),

  SaveWorkflowInstance: actionWithRight(
    addOrEditRight('workflow_instance_list', 'instance_id'),
    ({ instance_id, module_id, field_list = '' }, { book, user }) => {
      const template = book.get(workflowModule, module_id)
      const sentValues = parseFieldValues(field_list)
      const storedForm = book.find(workflowInstance, instance_id)
      const values = storedForm ? mergeFieldValues(template, sentValues, storedForm.field_list) : sentValues
      const isNew = !(Number(instance_id) > 0)
      const form = {
        module_id: template.id,
        field_list: JSON.stringify(values),
        ...(isNew && { employee_name: displayName(user), department_id: findDepartment(book, user) }),
      }
      return { id: book.save(workflowInstance, form, instance_id).id }
    },
  ),

  DeleteWorkflowInstance: actionWithRight('workflow_instance_list.delete', ({ instance_id }, { book }) =>
    book.remove(workflowInstance, instance_id),
  ),

  AuditWorkflowInstance: signedInAction((fields, { book }) => {
    const attach_list = attachments.parse(attachments.fromRequest!(fields) ?? [], 'attach_list')
    approveOrReject(book, workflowInstance, fields.instance_id, { ...fields, attach_list })
  }),
} satisfies Actions

interface FieldValue {
  field_id?: unknown
}

/** Parses the values that a user has entered in a form. Values that aren't texts, such as files, are stored as JSON. */
const parseFieldValues = (json: string): FieldValue[] =>
  parseList(json, 'field_list').map((field: FieldValue & { field_value?: unknown }) => ({
    ...field,
    field_value:
      typeof field.field_value === 'object'
        ? JSON.stringify(field.field_value ?? '')
        : `${field.field_value ?? ''}`,
  }))

/**
 * Merges the new values of an edited form with the stored ones, in the order of the template's fields. Fields that the form
 * didn't show, because they were disabled, keep their values. Values of deleted fields are removed.
 */
function mergeFieldValues(
  template: FormTemplate,
  values: FieldValue[],
  storedValues: FieldValue[],
): FieldValue[] {
  const positions = new Map(sortedFieldReplies(template).map(({ field_id }, index) => [field_id, index]))
  const positionOf = ({ field_id }: FieldValue) => positions.get(Number(field_id)) ?? -1
  const sentPositions = new Set(values.map(positionOf))
  return [...values, ...storedValues.filter((value) => !sentPositions.has(positionOf(value)))]
    .filter((value) => positionOf(value) >= 0)
    .toSorted((a, b) => positionOf(a) - positionOf(b))
}

/** Paths of the icons that a form template can have. */
export const templateIcons = Array.from({ length: 12 }, (_, index) => `/static/navbar/hb_${index + 1}.png`)

export const ReportService = {
  GetIconList: signedInAction(() => ({ icon_list: templateIcons.map((icon) => ({ icon })) })),
} satisfies Actions
