import { expect, test } from 'vitest'
import { Book, rightsFor } from '../../core'
import { employee } from '../../records/masterData/staff'
import { report, reportMessage } from '../../records/office/reports'
import { openCompany } from '../../testing'

const textField = { field_id: 0, control_type: 'textarea', field_title: '今日完成', sort_id: 1 }

function open() {
  const company = openCompany()
  const reader = company.addUser(rightsFor(['report_list'], ['show']))
  const saveTemplate = (fields = {}): number =>
    company.ask('ReportService.SaveReportModule', {
      module_id: 0,
      module_name: '日报',
      icon: '/i.png',
      status: 1,
      field_list: [textField],
      report_user_list: [{ user_id: reader.id, user_name: '测试' }],
      ...fields,
    }).id
  const { db, book } = company
  /** Saves records as the employee app does. */
  const employeeBook = new Book(db, book.id, { user: { id: 0, name: '陆远' }, now: '2026-03-15 17:00:00' })
  const fileReport = (module_id: number, title = '日报') =>
    employeeBook.save(report, {
      module_id,
      title,
      employee_id: book.first(employee, { real_name: '陆远' })!.id,
      field_list: [{ field_title: '今日完成', control_type: 'textarea', field_value: '盘点' }],
    }).id
  return { ...company, reader, saveTemplate, fileReport, employeeBook }
}

test('only readers of a template see its reports, and each has unread reports of their own', () => {
  const { ask, addUser, reader, saveTemplate, fileReport } = open()
  const module_id = saveTemplate()
  const reportId = fileReport(module_id)
  fileReport(module_id)
  const stranger = addUser(rightsFor(['report_list'], ['show']))

  const unreadCount = (askAs: typeof ask) =>
    askAs('ReportService.GetReportModuleList', { status: 1 }).ReportModuleList[0].un_read_count
  const countReports = (askAs: typeof ask, is_read: number) =>
    askAs('ReportService.GetReportList', { module_id, is_read }).RecordCount
  expect([ask, reader.ask, stranger.ask].map(unreadCount)).toEqual([2, 2, 0])
  reader.ask('ReportService.GetReportInfo', { reportId })
  expect([ask, reader.ask].map(unreadCount)).toEqual([2, 1])
  expect([99, 0, 1].map((state) => countReports(reader.ask, state))).toEqual([2, 1, 1])
  expect(countReports(stranger.ask, 99)).toBe(0)
  expect(() => stranger.ask('ReportService.GetReportInfo', { reportId })).toThrow('暂无该权限')
  expect(() => reader.ask('ReportService.DeleteReport', { reportId })).toThrow('暂无该权限')

  // The current readers of the template count, also for older reports.
  ask('ReportService.SaveReportModule', { module_id, report_user_list: [] })
  expect([unreadCount(reader.ask), countReports(reader.ask, 99)]).toEqual([0, 0])
})

test('comments are unread for everybody except their author', () => {
  const { ask, reader, saveTemplate, fileReport, employeeBook, book } = open()
  const reportId = fileReport(saveTemplate())
  // New comments change the report's revision. The user can still add a comment then, but can't delete the report.
  const before = `${reportId}:${book.get(report, reportId).revision}`
  employeeBook.save(reportMessage, { report_id: reportId, user_name: '陆远', content: '在吗' })
  expect(() => ask('ReportService.DeleteReport', { reportId, seen: before })).toThrow('该数据已被修改')
  const commentState = (askAs: typeof ask) => {
    const { message_count, message_to_read, message_list } = askAs('ReportService.GetReportInfo', {
      reportId,
    }).ReportInfo
    return [message_count, message_to_read, message_list.map((each: { is_self: number }) => each.is_self)]
  }
  expect(() => ask('ReportService.SaveReportMessage', { reportId, content: ' ' })).toThrow('留言内容不能为空')
  ask('ReportService.SaveReportMessage', {
    reportId,
    content: '辛苦',
    attach_filepath: '/a.png',
    attach_filename: 'a.png',
    seen: before,
  })
  expect(commentState(ask)).toEqual([2, 1, [0, 1]])
  expect(commentState(reader.ask)).toEqual([2, 2, [0, 0]])
  reader.ask('ReportService.ReadReportMessage', { reportId })
  expect([commentState(reader.ask)[1], commentState(ask)[1]]).toEqual([0, 1])
  const { message_list } = ask('ReportService.GetReportInfo', { reportId }).ReportInfo
  expect(message_list[1]).toMatchObject({ user_name: '林青', attach_list: [{ file_path: '/a.png' }] })
})

test('changing a template doesn’t change its reports, and a template with reports can’t be deleted', () => {
  const { ask, saveTemplate, fileReport } = open()
  const module_id = saveTemplate()
  const reportId = fileReport(module_id)
  const [field] = ask('ReportService.GetReportModuleInfo', { module_id }).ReportModuleInfo.field_list
  ask('ReportService.SaveReportModule', {
    module_id,
    status: 0,
    field_list: [
      { ...field, is_delete: 1 },
      { ...textField, field_title: '明日计划' },
    ],
  })
  const { field_list, status } = ask('ReportService.GetReportModuleInfo', { module_id }).ReportModuleInfo
  expect([status, field_list.map((each: { field_title: string }) => each.field_title)]).toEqual([
    0,
    ['明日计划'],
  ])
  expect(ask('ReportService.GetReportInfo', { reportId }).ReportInfo.field_list[0].field_title).toBe(
    '今日完成',
  )
  // The list shows a paused template with status 2. The filter for status 1 leaves it out.
  const list = (more = {}) =>
    ask('ReportService.GetReportModuleList', more).ReportModuleList.map(
      (each: { status: number }) => each.status,
    )
  expect([list(), list({ status: 1 })]).toEqual([[2], []])

  expect(() => ask('ReportService.DeleteReportModule', { module_id })).toThrow('该模板已有汇报')
  ask('ReportService.DeleteReport', { reportId })
  ask('ReportService.DeleteReportModule', { module_id })
  const { ReportModuleList } = ask('ReportService.SelectSystemReportModuleList')
  ask('ReportService.CopyReportModule', { module_id: ReportModuleList[0].id })
  expect(list()).toEqual([1])
})
