import { attachments, int, idOf, defineKind, rows, text } from '../../core'
import { formField, template } from './typedForms'

/** Accounts of a company of which any one approves for all. Kept outside the books: all of them use it. */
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

/** A form of the company's own that people file to have something approved, such as leave. */
export const workflowModule = defineKind('workflowModule', template, {
  title: '审批模板',
  dataset: 'form',
  module: 'workflow_module_list',
  required: { module_name: '汇报名称不能为空' },
  nameField: 'module_name',
  searchFields: ['module_name'],
})

/** The types of question whose answers are files. */
const holdFiles = ['single-pic', 'multi-pic', 'file']

/** A filed form: the template's questions as they were then, each with its answer. */
export const workflowInstance = defineKind(
  'workflowInstance',
  {
    module_id: idOf('workflowModule'),
    module_name: text,
    employee_name: text,
    /** Where its maker works: approvers may be set for each department. */
    department_id: idOf('department', { isWeak: true }),
    field_list: rows({ field_id: int, field_name: text, module_id: int, ...formField, field_value: text }),
    /** What was answered, in a line. */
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
    approvalCode: 21,
    templateField: 'module_id',
    deriveFields: ({ field_list }) => ({
      detail: field_list
        .filter(({ control_type, field_value }) => field_value && !holdFiles.includes(control_type))
        .map(({ field_value }) => field_value)
        .join('；')
        .slice(0, 100),
    }),
  },
)
