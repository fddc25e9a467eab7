import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { ReportServiceUrl, WorkflowServiceUrl } from '@/shared/services'
import type { PageName } from '@/shell/pages'
import type { FormField } from './formFields'

// What differs between the templates of approval forms and of work reports. They share the components in this folder.

type Code = number | string

/** A form template, as it is stored. */
export interface Template {
  id: Code
  module_name: string
  icon: string
  status: Code
  sort_id: Code
  field_list: FormField[]
}

export interface TemplateConfig {
  /** What a form is called in texts: 审批 or 汇报. */
  formName: string
  service: string
  actions: Record<'list' | 'library' | 'info' | 'save' | 'remove', string>
  /** Action that adds a template of the library to the company's own. Without it, the editor opens with a copy. */
  copyAction?: string
  /** Field of the replies that contains the list of templates. */
  rows: string
  /** Field of the reply that contains a single template. */
  info: string
  /** Heading of the library. */
  libraryTitle: string
  /** `draft` shows the template that is being edited, with its unsaved changes. */
  pages: Record<'editor' | 'preview' | 'draft', PageName>
  /** Additional query of the editor for a stored template. */
  query?: Record<string, Code>
  /** Module whose right to add is required. Without it, every user may add templates. */
  module?: ModuleKey
  /** Shows a warning for templates without approvers. */
  needsApprovers?: boolean
  /** Title of a row that the preview shows below the fields. */
  closingRow?: string
  /** Reload flags that a save raises. */
  flags?: Flag[]
}

export const templateConfigs = {
  approval: {
    formName: '审批',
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
    libraryTitle: '模板库',
    pages: { editor: 'workflowModuleEditor', preview: 'workflowPreview', draft: 'workflowModulePreview' },
    query: { is_sys: 0 },
    module: 'workflow_module_list',
    needsApprovers: true,
    flags: ['more_is_workflow'],
  },
  report: {
    formName: '汇报',
    service: ReportServiceUrl,
    actions: {
      list: 'GetReportModuleList',
      library: 'SelectSystemReportModuleList',
      info: 'GetReportModuleInfo',
      save: 'SaveReportModule',
      remove: 'DeleteReportModule',
    },
    copyAction: 'CopyReportModule',
    rows: 'ReportModuleList',
    info: 'ReportModuleInfo',
    libraryTitle: '系统可选择模板',
    pages: { editor: 'reportModuleEditor', preview: 'reportPreview', draft: 'reportModulePreview' },
    closingRow: '附件',
  },
} satisfies Record<string, TemplateConfig>
