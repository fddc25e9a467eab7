import { type StoredRecord, attachments, int, idOf, defineKind, rows, text } from '../../core'
import { template } from './typedForms'

/** What the staff are to report, and who gets to read it. */
export const reportModule = defineKind(
  'reportModule',
  {
    ...template,
    report_user_list: rows({ user_id: int, user_name: text }),
    /** They read it in the staff's own program. */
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

/** What somebody has reported, in the staff's own program. */
export const report = defineKind(
  'report',
  {
    module_id: idOf('reportModule'),
    title: text,
    employee_id: idOf('employee'),
    employee_name: text,
    /** The questions as they were then, with their answers. */
    field_list: rows({ field_title: text, control_type: text, field_value: text }),
    attach_list: attachments,
  },
  { title: '工作汇报', dataset: 'report', module: 'report_list', type: 'module_id', nameField: 'title' },
)
export type Report = StoredRecord<(typeof report)['shape']>

/** What a user, or somebody of the staff, has said about a report. */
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
