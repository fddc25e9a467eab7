import { type Actions, type Context, signedInAction, actionWithRight, addOrEditRight } from '../../actions'
import { type Right, allowedActions, markAsRead, findReadIds, refuse } from '../../core'
import { makerOf, nameOf } from '../../records/office/people'
import {
  type Report,
  type ReportModule,
  report,
  reportMessage,
  reportModule,
} from '../../records/office/reports'
import { asked, questions } from '../../records/office/typedForms'
import { reportLibrary } from './reportLibrary'

// Work reports: the templates that the staff report by, and what they have reported, for those who get it.

/** The menu leads to reports by an entry for each template, and by one for them all. */
const readers: Right[] = ['report_list.show', 'report_module_list.show']

/** Whoever a template names gets its reports, and the administrator all. */
const gets = ({ user }: Context, { report_user_list }: ReportModule) =>
  user.user_type === 1 || report_user_list.some(({ user_id }) => user_id === user.id)

/** A report that the user gets. */
function received(context: Context, id: string | undefined): Report {
  const found = context.book.get(report, id)
  return gets(context, context.book.get(reportModule, found.module_id)) ? found : refuse('暂无该权限')
}

/** How many of the reports on each template the user has not read. */
function unread({ book }: Context): Map<number, number> {
  const counts = book.query<{ module_id: number; count: number }>(
    `select type as module_id, count(*) as count from records
     where book = @book and kind = 'report' and deleted = 0
       and not exists (select 1 from readings where user_id = @me and record = records.id)
     group by type`,
  )
  return new Map(counts.map(({ module_id, count }) => [module_id, count]))
}

/** What others have said about reports and the user has not read. */
const newMessages = ({ book }: Context, ...reports: number[]) =>
  book.query<{ id: number; report: number }>(
    `select id, owner_id as report from records
     where owner_id in (select value from json_each(@reports)) and owner_id > 0 and kind = 'reportMessage'
       and deleted = 0 and user_id <> @me
       and not exists (select 1 from readings where user_id = @me and record = records.id)`,
    { reports: JSON.stringify(reports) },
  )

const library = (id: string | undefined) =>
  reportLibrary.find((each) => each.id === Number(id)) ?? refuse('模板不存在')

export const ReportService = {
  GetReportModuleList: signedInAction((fields, context) => {
    const { status, ...page } = fields
    const { rows, count } = context.book.list(reportModule, { where: { status }, order: 'sort_id', page })
    const counts = unread(context)
    return {
      ReportModuleList: rows.map((row) => ({
        id: row.id,
        module_name: row.module_name,
        icon: row.icon,
        // The list tells a paused template by 2, the editor by 0.
        status: row.status === 1 ? 1 : 2,
        un_read_count: gets(context, row) ? (counts.get(row.id) ?? 0) : 0,
      })),
      RecordCount: count,
    }
  }),

  SelectSystemReportModuleList: actionWithRight('report_module_list.show', () => ({
    ReportModuleList: reportLibrary.map(({ id, module_name, icon }) => ({
      id,
      module_name,
      icon,
      status: 1,
    })),
    RecordCount: reportLibrary.length,
  })),

  CopyReportModule: actionWithRight('report_module_list.add', ({ module_id }, { book }) => {
    const { id: _, field_list, ...copied } = library(module_id)
    return { id: book.save(reportModule, { ...copied, field_list, status: 1 }).id }
  }),

  GetReportModuleInfo: actionWithRight(
    'report_module_list.show',
    ({ module_id }, { book, company, hasRight }) => {
      const found = book.get(reportModule, module_id)
      return {
        ReportModuleInfo: {
          ...found,
          user_name: makerOf(company, found),
          field_list: asked(found),
          action_list: allowedActions(book, reportModule, found, hasRight),
        },
      }
    },
  ),

  SaveReportModule: actionWithRight(
    addOrEditRight('report_module_list', 'module_id'),
    ({ module_id, field_list, ...fields }, { book }) => ({
      id: book.save(reportModule, { ...fields, field_list: questions(field_list) }, module_id).id,
    }),
  ),

  DeleteReportModule: actionWithRight('report_module_list.delete', ({ module_id }, { book }) => {
    const { id } = book.get(reportModule, module_id)
    if (book.isInUse(reportModule, id)) refuse('该模板已有汇报,不能删除。如不再使用,请将其停用。')
    book.remove(reportModule, id)
  }),

  GetReportList: actionWithRight(readers, ({ module_id, is_read, ...page }, context) => {
    const { book } = context
    const template = book.get(reportModule, module_id)
    if (!gets(context, template)) return { ReportList: [], RecordCount: 0 }
    const read = { 0: false, 1: true }[is_read ?? '']
    const { rows, count } = book.list(report, { where: { module_id: template.id }, isRead: read, page })
    const ids = rows.map(({ id }) => id)
    const known = findReadIds(book, ids)
    const news = newMessages(context, ...ids)
    return {
      ReportList: rows.map((row) => ({
        id: row.id,
        title: row.title,
        add_time: row.add_time,
        is_read: known.has(row.id) ? 1 : 0,
        message_to_read: news.filter(({ report: of }) => of === row.id).length,
      })),
      RecordCount: count,
    }
  }),

  /** Whoever opens a report has read it. */
  GetReportInfo: actionWithRight(readers, ({ reportId }, context) => {
    const { book, user, hasRight } = context
    const found = received(context, reportId)
    markAsRead(book, found.id)
    const messages = book.all(reportMessage, { where: { report_id: found.id }, order: 'id' })
    return {
      ReportInfo: {
        ...found,
        is_read: 1,
        message_count: messages.length,
        message_to_read: newMessages(context, found.id).length,
        message_list: messages.map((said) => ({
          ...said,
          is_self: said.user_id === user.id ? 1 : 0,
        })),
        action_list: allowedActions(book, report, found, hasRight),
      },
    }
  }),

  ReadReportMessage: actionWithRight(readers, ({ reportId }, context) =>
    markAsRead(context.book, ...newMessages(context, received(context, reportId).id).map(({ id }) => id)),
  ),

  SaveReportMessage: actionWithRight(readers, ({ reportId, ...fields }, context) => {
    const { id: report_id } = received(context, reportId)
    context.book.save(reportMessage, { ...fields, report_id, user_name: nameOf(context.user) })
  }),

  DeleteReport: actionWithRight('report_list.delete', ({ reportId }, context) =>
    context.book.remove(report, received(context, reportId).id),
  ),
} satisfies Actions
