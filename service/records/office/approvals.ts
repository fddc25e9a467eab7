import { approvalCodes } from '../../../src/shared/approvals'
import { attachments, int, idOf, defineKind, rows, text } from '../../core'
import { formField, formTemplate } from './formTemplates'

/**
 * Users of a company who approve as a group: one decision counts for all. All account books of the company share the groups.
 */
export const approverGroup = defineKind(
  'approverGroup',
  { group_name: text, audit_user_list: rows({ user_id: int, user_name: text }) },
  {
    title: '审核分组',
    dataset: false,
    required: { group_name: '名称不能为空', audit_user_list: '审核人不能为空' },
    nameField: 'group_name',
    searchFields: ['group_name'],
  },
)

/** Template of an approval form that a company has built, such as a request for leave. */
export const workflowModule = defineKind('workflowModule', formTemplate, {
  title: '审批模板',
  dataset: 'form',
  module: 'workflow_module_list',
  required: { module_name: '汇报名称不能为空' },
  nameField: 'module_name',
  searchFields: ['module_name'],
})

/** Types of field whose values are files. */
const fileControlTypes = ['single-pic', 'multi-pic', 'file']

/** A filled-in approval form. It has copies of the template's fields as they were at that time, with their values. */
export const workflowInstance = defineKind(
  'workflowInstance',
  {
    module_id: idOf('workflowModule'),
    module_name: text,
    employee_name: text,
    /** Department of the employee who filed the form. Departments may have separate approvers. */
    department_id: idOf('department', { isWeak: true }),
    field_list: rows({ field_id: int, field_name: text, module_id: int, ...formField, field_value: text }),
    /** The first 100 characters of all values, except files. */
    detail: text,
    attach_list: attachments,
  },
  {
    title: '审批单',
    dataset: 'form',
    type: 'module_id',
    module: 'workflow_instance_list',
    nameField: 'module_name',
    searchFields: ['module_name', 'employee_name'],
    approvalCode: approvalCodes.form,
    templateField: 'module_id',
    deriveFields: ({ field_list }) => ({
      detail: field_list
        .filter(({ control_type, field_value }) => field_value && !fileControlTypes.includes(control_type))
        .map(({ field_value }) => field_value)
        .join('；')
        .slice(0, 100),
    }),
  },
)
