import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { ReportServiceUrl, WorkflowServiceUrl } from '@/shared/services'
import type { PageName } from '@/shell/pages'
import type { FormField } from './typedForm'

// The templates of approval forms and of work reports: one list, one editor and one preview, which differ in this.

type Code = number | string

export interface Template {
  id: Code
  module_name: string
  icon: string
  status: Code
  sort_id: Code
  field_list: FormField[]
}

export interface TemplateSide {
  /** What the forms are called. */
  noun: string
  service: string
  actions: Record<'list' | 'library' | 'info' | 'save' | 'remove', string>
  /** Takes a template of the library over at once; without it the editor opens with a copy. */
  copy?: string
  /** The fields of the replies that hold the templates, and one of them. */
  rows: string
  info: string
  library: string
  pages: Record<'editor' | 'preview' | 'draft', PageName>
  /** What the editor of a stored template is told besides. */
  query?: Record<string, Code>
  /** Whose right to add is asked for. */
  module?: ModuleKey
  /** Who decides belongs to a template, and one that nobody decides on is no use yet. */
  needsApprovers?: boolean
  /** What every form of this kind ends with. */
  closing?: string
  flags?: Flag[]
}

export const templateSides = {
  approval: {
    noun: '审批',
    service: WorkflowServiceUrl,
    actions: {
      list: 'GetWorkflowModuleList',
      library: 'SelectSystemWorkflowModuleList',
      info: 'GetWorkflowModuleInfo',
      save: 'SaveWorkflowModule',
      remove: 'DeleteWorkflowModule',
    },
    rows: 'WorkflowModuleList',
    info: 'WorkflowModuleInfo',
    library: '模板库',
    pages: { editor: 'workflowModuleEditor', preview: 'workflowPreview', draft: 'workflowModulePreview' },
    query: { is_sys: 0 },
    module: 'workflow_module_list',
    needsApprovers: true,
    flags: ['more_is_workflow'],
  },
  report: {
    noun: '汇报',
    service: ReportServiceUrl,
    actions: {
      list: 'GetReportModuleList',
      library: 'SelectSystemReportModuleList',
      info: 'GetReportModuleInfo',
      save: 'SaveReportModule',
      remove: 'DeleteReportModule',
    },
    copy: 'CopyReportModule',
    rows: 'ReportModuleList',
    info: 'ReportModuleInfo',
    library: '系统可选择模板',
    pages: { editor: 'reportModuleEditor', preview: 'reportPreview', draft: 'reportModulePreview' },
    closing: '附件',
  },
} satisfies Record<string, TemplateSide>
