import { type Stored, attachments, code, idOf, kind, rows, text } from '../../books'
import { template } from './typedForms'

/** What the staff are to report, and who gets to read it. */
export const reportModule = kind(
  'reportModule',
  {
    ...template,
    report_user_list: rows({ user_id: code, user_name: text }),
    /** They read it in the staff's own program. */
    report_employee_list: rows({ employee_id: code, employee_name: text }),
  },
  {
    title: '汇报模板',
    data: 'report',
    module: 'report_module_list',
    required: { module_name: '汇报名称不能为空', icon: '汇报图片不能为空' },
    called: 'module_name',
    search: ['module_name'],
  },
)
export type ReportModule = Stored<(typeof reportModule)['shape']>

/** What somebody has reported, in the staff's own program. */
export const report = kind(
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
  { title: '工作汇报', data: 'report', module: 'report_list', type: 'module_id', called: 'title' },
)
export type Report = Stored<(typeof report)['shape']>

/** What a user, or somebody of the staff, has said about a report. */
export const reportMessage = kind(
  'reportMessage',
  { report_id: idOf('report'), user_name: text, content: text, attach_list: attachments },
  {
    title: '汇报留言',
    data: 'report',
    belongsTo: 'report_id',
    called: 'content',
    required: { content: '留言内容不能为空' },
  },
)
