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
  approvalStatusText,
  approvalTrail,
} from '../../core'
import { employee } from '../../records/basics/staff'
import { makerOf, nameOf } from '../../records/office/people'
import { workflowInstance, workflowModule } from '../../records/office/approvals'
import { type Template, asked, inOrder, questions, toAnswer } from '../../records/office/typedForms'
import { library } from './library'
import { counted, saveSetting, settingOf, settingsOf } from './settings'

// Approval forms: templates of typed questions, and the forms that people file from them.

const code = workflowInstance.approvalCode

/** Whether somebody approves the forms of a template. */
function approvedTemplates(book: Book): (template: { id: number }) => boolean {
  const settingFor = settingsOf(book)
  return ({ id }) => counted(book, settingFor(code, id)) > 0
}

/** One of the templates that come with the app, for a company to begin with. */
const fromLibrary = ({ module_id }: RequestFields) =>
  library.find(({ id }) => id === Number(module_id)) ?? refuse('模板不存在')

/** Where a user works: accounts and staff are kept apart, and tell the same person by telephone or name. */
function departmentOf(book: Book, { user_name, telephone, real_name }: User): number {
  const staff = book.unrestricted.all(employee, { where: { status: 1 } })
  const numbers = [telephone, user_name].map(normalizePhoneOrName).filter(Boolean)
  const called = staff.filter(({ mobile }) => numbers.includes(normalizePhoneOrName(mobile)))
  const found = called.length ? called : staff.filter((person) => person.real_name === real_name)
  return found.length === 1 ? found[0]!.department_id : 0
}

function save({ book }: Context, { module_id, field_list, audit_setting_list, ...fields }: RequestFields) {
  const { id } = book.save(workflowModule, { ...fields, field_list: questions(field_list) }, module_id)
  saveSetting(book, audit_setting_list, code, id)
  return { id }
}

export const WorkflowService = {
  /** What the function menu lists: forms that can be filed, for somebody approves them. */
  GetWorkflowModuleMenu: signedInAction((fields, { book }) => {
    const approved = approvedTemplates(book)
    const rows = book
      .all(workflowModule, { where: { status: fields.status }, order: 'sort_id' })
      .filter(approved)
      .map(({ id, module_name, icon }) => ({ id, module_name, icon }))
    return { WorkflowModuleList: rows, RecordCount: rows.length }
  }),

  GetWorkflowModuleList: actionWithRight('workflow_module_list.show', (fields, { book }) => {
    const approved = approvedTemplates(book)
    const { rows, count } = book.list(workflowModule, { order: 'sort_id', page: fields })
    return {
      WorkflowModuleList: rows.map(({ id, module_name, icon, status }) => ({
        id,
        module_name,
        icon,
        // The list tells a paused template by 2, the editor by 0.
        status: status === 1 ? 1 : 2,
        has_audit_setting: approved({ id }) ? 1 : 0,
      })),
      RecordCount: count,
    }
  }),

  SelectSystemWorkflowModuleList: actionWithRight('workflow_module_list.show', () => ({
    WorkflowModuleList: library.map(({ id, module_name, icon }) => ({ id, module_name, icon, status: 1 })),
    RecordCount: library.length,
  })),

  GetWorkflowModuleInfo: actionWithRight(
    'workflow_module_list.show',
    (fields, { book, hasRight, company }) => {
      if (fields.is_sys === '1') {
        const template = fromLibrary(fields)
        const field_list = asked(template)
        return { WorkflowModuleInfo: { ...template, field_list, audit_setting: settingOf(book, code, -1) } }
      }
      const template = book.get(workflowModule, fields.module_id)
      return {
        WorkflowModuleInfo: {
          ...template,
          user_name: makerOf(company, template),
          field_list: asked(template),
          audit_setting: settingOf(book, code, template.id),
          action_list: allowedActions(book, workflowModule, template, hasRight),
        },
      }
    },
  ),

  SaveWorkflowModule: actionWithRight(
    addOrEditRight('workflow_module_list', 'module_id'),
    (fields, context) => save(context, fields),
  ),

  DeleteWorkflowModule: actionWithRight('workflow_module_list.delete', ({ module_id }, { book }) => {
    const { id } = book.get(workflowModule, module_id)
    if (book.isInUse(workflowModule, id)) refuse('该模板已有审批单,不能删除。如不再使用,请将其停用。')
    book.remove(workflowModule, id)
  }),

  GetWorkflowFieldList: signedInAction(({ module_id }, { book }) => {
    return { WorkflowFieldList: toAnswer(book.get(workflowModule, module_id)) }
  }),

  GetWorkflowInstanceList: actionWithRight('workflow_instance_list.show', (fields, { book }) => {
    const { rows, count } = book.list(workflowInstance, {
      where: {
        module_id: fields.module_id,
        audit_status: fields.status === '99' ? undefined : fields.status,
      },
      page: fields,
    })
    return {
      WorkflowInstanceList: rows.map((form) => ({
        id: form.id,
        module_name: form.module_name,
        employee_name: form.employee_name,
        add_time: form.add_time,
        status: form.audit_status,
        status_cn: approvalStatusText(form),
      })),
      RecordCount: count,
    }
  }),

  GetWorkflowInstanceInfo: viewAction(workflowInstance, 'instance_id', (form, { book, hasRight }) => ({
    WorkflowInstanceInfo: {
      ...form,
      employee_id: form.user_id,
      status: form.audit_status,
      status_cn: form.is_recyclebin ? '已删除' : approvalStatusText(form),
      ...approvalTrail(book.approval(workflowInstance, form.id)),
      action_list: allowedActions(book, workflowInstance, form, hasRight),
    },
  })),

  SaveWorkflowInstance: actionWithRight(
    addOrEditRight('workflow_instance_list', 'instance_id'),
    ({ instance_id, module_id, field_list = '' }, { book, user }) => {
      const template = book.get(workflowModule, module_id)
      // Answers of several values, such as files, are kept as the text that pages read again.
      const answers = parseList(field_list, 'field_list').map(
        (field: { field_id?: unknown; field_value?: unknown }) => ({
          ...field,
          field_value:
            typeof field.field_value === 'object'
              ? JSON.stringify(field.field_value ?? '')
              : `${field.field_value ?? ''}`,
        }),
      )
      const maker = {
        employee_name: nameOf(user),
        department_id: departmentOf(book, user),
      }
      const before = book.find(workflowInstance, instance_id)
      const form = {
        module_id: template.id,
        field_list: JSON.stringify(before ? answeredAnew(template, answers, before.field_list) : answers),
        ...(!(Number(instance_id) > 0) && maker),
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

interface Answer {
  field_id?: unknown
}
/**
 * The answers of a form that is filled in again, in the order of its template. What its user wasn't asked stays answered,
 * be it switched off by now or since he has opened the form; what the template has lost goes.
 */
function answeredAnew(template: Template, answers: Answer[], before: Answer[]): Answer[] {
  const places = new Map(inOrder(template).map(({ field_id }, index) => [field_id, index]))
  const placeOf = ({ field_id }: Answer) => places.get(Number(field_id)) ?? -1
  const given = new Set(answers.map(placeOf))
  return [...answers, ...before.filter((answer) => !given.has(placeOf(answer)))]
    .filter((answer) => placeOf(answer) >= 0)
    .toSorted((a, b) => placeOf(a) - placeOf(b))
}

/** The pictures that templates choose their icon from. */
export const templateIcons = Array.from({ length: 12 }, (_, index) => `/static/navbar/hb_${index + 1}.png`)

export const ReportService = {
  GetIconList: signedInAction(() => ({ icon_list: templateIcons.map((icon) => ({ icon })) })),
} satisfies Actions
