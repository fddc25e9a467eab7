import { type StoredRecord, attachments, int, idOf, defineKind, rows, text } from '../../core'
import { formTemplate } from './formTemplates'

/** Template of a work report, with those who can read the reports. */
export const reportModule = defineKind(
  'reportModule',
  {
    ...formTemplate,
    report_user_list: rows({ user_id: int, user_name: text }),
    /** Readers among the employees, who use the employee app. */
    report_employee_list: rows({ employee_id: int, employee_name: text }),
  },
  {
    title: '汇报模板',
    dataset: 'report',
    module: 'report_module_list',
    required: { module_name: '汇报名称不能为空', icon: '汇报图片不能为空' },
    nameField: 'module_name',
    searchFields: ['module_name'],
  },
)
export type ReportModule = StoredRecord<(typeof reportModule)['shape']>

/** A work report that an employee has sent from the employee app. */
export const report = defineKind(
  'report',
  {
    module_id: idOf('reportModule'),
    title: text,
    employee_id: idOf('employee'),
    employee_name: text,
    /** Copies of the template's fields as they were at that time, with their values. */
    field_list: rows({ field_title: text, control_type: text, field_value: text }),
    attach_list: attachments,
  },
  { title: '工作汇报', dataset: 'report', module: 'report_list', type: 'module_id', nameField: 'title' },
)
export type Report = StoredRecord<(typeof report)['shape']>

/** A comment of a user or an employee on a work report. */
export const reportMessage = defineKind(
  'reportMessage',
  { report_id: idOf('report'), user_name: text, content: text, attach_list: attachments },
  {
    title: '汇报留言',
    dataset: 'report',
    belongsTo: 'report_id',
    nameField: 'content',
    required: { content: '留言内容不能为空' },
  },
)
