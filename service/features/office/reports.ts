import { templateStatuses } from '../../../src/shared/office'
import { type Actions, type Context, signedInAction, actionWithRight, addOrEditRight } from '../../actions'
import { type Right, allowedActions, markAsRead, findReadIds, refuse, isAdministrator } from '../../core'
import { creatorName, displayName } from '../../records/office/users'
import {
  type Report,
  type ReportModule,
  report,
  reportMessage,
  reportModule,
} from '../../records/office/reports'
import { toFieldReplies, parseTemplateFields } from '../../records/office/formTemplates'
import { reportLibrary } from './reportLibrary'

// Work reports: templates, and the reports that employees have sent.

/** The app's menu has an entry for each template and one for all reports, so either right is enough. */
const reportRights: Right[] = ['report_list.show', 'report_module_list.show']

/** Returns whether the user reads the reports of a template. The administrator reads all. */
const isReader = ({ user }: Context, { report_user_list }: ReportModule) =>
  isAdministrator(user) || report_user_list.some(({ user_id }) => user_id === user.id)

/** Returns a report. Refuses if the user isn't a reader of its template. */
function getReadableReport(context: Context, id: string | undefined): Report {
  const record = context.book.get(report, id)
  return isReader(context, context.book.get(reportModule, record.module_id)) ? record : refuse('暂无该权限')
}

/** Returns the number of unread reports by the id of their template. */
function countUnreadReports({ book }: Context): Map<number, number> {
  const counts = book.query<{ module_id: number; count: number }>(
    `select type as module_id, count(*) as count from records
     where book = @book and kind = 'report' and deleted = 0
       and not exists (select 1 from readings where user_id = @me and record = records.id)
     group by type`,
  )
  return new Map(counts.map(({ module_id, count }) => [module_id, count]))
}

/** Returns the comments of others on these reports that the user hasn't read. */
const findUnreadMessages = ({ book }: Context, ...reportIds: number[]) =>
  book.query<{ id: number; report: number }>(
    `select id, owner_id as report from records
     where owner_id in (select value from json_each(@reports)) and owner_id > 0 and kind = 'reportMessage'
       and deleted = 0 and user_id <> @me
       and not exists (select 1 from readings where user_id = @me and record = records.id)`,
    { reports: JSON.stringify(reportIds) },
  )

const getLibraryTemplate = (id: string | undefined) =>
  reportLibrary.find((each) => each.id === Number(id)) ?? refuse('模板不存在')

export const ReportService = {
  GetReportModuleList: signedInAction((fields, context) => {
    const { status, ...page } = fields
    const { rows, count } = context.book.list(reportModule, { where: { status }, order: 'sort_id', page })
    const unreadCounts = countUnreadReports(context)
    return {
      ReportModuleList: rows.map((row) => ({
        id: row.id,
        module_name: row.module_name,
        icon: row.icon,
        // A paused template has another status in the list than in the editor.
        status: row.status === templateStatuses.inUse ? templateStatuses.inUse : templateStatuses.paused,
        un_read_count: isReader(context, row) ? (unreadCounts.get(row.id) ?? 0) : 0,
      })),
      RecordCount: count,
    }
  }),

  SelectSystemReportModuleList: actionWithRight('report_module_list.show', () => ({
    ReportModuleList: reportLibrary.map(({ id, module_name, icon }) => ({
      id,
      module_name,
      icon,
      status: templateStatuses.inUse,
    })),
    RecordCount: reportLibrary.length,
  })),

  CopyReportModule: actionWithRight('report_module_list.add', ({ module_id }, { book }) => {
    const { id: _, field_list, ...template } = getLibraryTemplate(module_id)
    return { id: book.save(reportModule, { ...template, field_list, status: templateStatuses.inUse }).id }
  }),

  GetReportModuleInfo: actionWithRight(
    'report_module_list.show',
    ({ module_id }, { book, company, hasRight }) => {
      const record = book.get(reportModule, module_id)
      return {
        ReportModuleInfo: {
          ...record,
          user_name: creatorName(company, record),
          field_list: toFieldReplies(record),
          action_list: allowedActions(book, reportModule, record, hasRight),
        },
      }
    },
  ),

  SaveReportModule: actionWithRight(
    addOrEditRight('report_module_list', 'module_id'),
    ({ module_id, field_list, ...fields }, { book }) => ({
      id: book.save(reportModule, { ...fields, field_list: parseTemplateFields(field_list) }, module_id).id,
    }),
  ),

  DeleteReportModule: actionWithRight('report_module_list.delete', ({ module_id }, { book }) => {
    const { id } = book.get(reportModule, module_id)
    if (book.isInUse(reportModule, id)) refuse('该模板已有汇报,不能删除。如不再使用,请将其停用。')
    book.remove(reportModule, id)
  }),

  GetReportList: actionWithRight(reportRights, ({ module_id, is_read, ...page }, context) => {
    const { book } = context
    const template = book.get(reportModule, module_id)
    if (!isReader(context, template)) return { ReportList: [], RecordCount: 0 }
    const isRead = { 0: false, 1: true }[is_read ?? ''] // other values show all reports
    const { rows, count } = book.list(report, { where: { module_id: template.id }, isRead, page })
    const ids = rows.map(({ id }) => id)
    const readIds = findReadIds(book, ids)
    const unreadMessages = findUnreadMessages(context, ...ids)
    return {
      ReportList: rows.map((row) => ({
        id: row.id,
        title: row.title,
        add_time: row.add_time,
        is_read: readIds.has(row.id) ? 1 : 0,
        message_to_read: unreadMessages.filter((message) => message.report === row.id).length,
      })),
      RecordCount: count,
    }
  }),

  /** Returns a report and marks it as read. */
  GetReportInfo: actionWithRight(reportRights, ({ reportId }, context) => {
    const { book, user, hasRight } = context
    const record = getReadableReport(context, reportId)
    markAsRead(book, record.id)
    const messages = book.all(reportMessage, { where: { report_id: record.id }, order: 'id' })
    return {
      ReportInfo: {
        ...record,
        is_read: 1,
        message_count: messages.length,
        message_to_read: findUnreadMessages(context, record.id).length,
        message_list: messages.map((message) => ({
          ...message,
          is_self: message.user_id === user.id ? 1 : 0,
        })),
        action_list: allowedActions(book, report, record, hasRight),
      },
    }
  }),

  ReadReportMessage: actionWithRight(reportRights, ({ reportId }, context) =>
    markAsRead(
      context.book,
      ...findUnreadMessages(context, getReadableReport(context, reportId).id).map(({ id }) => id),
    ),
  ),

  SaveReportMessage: actionWithRight(reportRights, ({ reportId, ...fields }, context) => {
    const { id: report_id } = getReadableReport(context, reportId)
    context.book.save(reportMessage, { ...fields, report_id, user_name: displayName(context.user) })
  }),

  DeleteReport: actionWithRight('report_list.delete', ({ reportId }, context) =>
    context.book.remove(report, getReadableReport(context, reportId).id),
  ),
} satisfies Actions
