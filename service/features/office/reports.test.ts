import { expect, test } from 'vitest'
import { Book, grant } from '../../core'
import { employee } from '../../records/basics/staff'
import { report, reportMessage } from '../../records/office/reports'
import { openCompany } from '../../testing'

const question = { field_id: 0, control_type: 'textarea', field_title: '今日完成', sort_id: 1 }

function open() {
  const company = openCompany()
  const reader = company.addUser(grant(['report_list'], ['show']))
  const module = (fields = {}): number =>
    company.ask('ReportService.SaveReportModule', {
      module_id: 0,
      module_name: '日报',
      icon: '/i.png',
      status: 1,
      field_list: [question],
      report_user_list: [{ user_id: reader.id, user_name: '测试' }],
      ...fields,
    }).id
  const { db, book } = company
  /** What the staff's own program does. */
  const staff = new Book(db, book.id, { user: { id: 0, name: '陆远' }, now: '2026-03-15 17:00:00' })
  const file = (module_id: number, title = '日报') =>
    staff.save(report, {
      module_id,
      title,
      employee_id: book.first(employee, { real_name: '陆远' })!.id,
      field_list: [{ field_title: '今日完成', control_type: 'textarea', field_value: '盘点' }],
    }).id
  return { ...company, reader, module, file, staff }
}

test('each receiver reads for themselves, and whoever is none sees no report', () => {
  const { ask, addUser, reader, module, file } = open()
  const module_id = module()
  const reportId = file(module_id)
  file(module_id)
  const stranger = addUser(grant(['report_list'], ['show']))

  const unread = (who: typeof ask) =>
    who('ReportService.GetReportModuleList', { status: 1 }).ReportModuleList[0].un_read_count
  const listed = (who: typeof ask, is_read: number) =>
    who('ReportService.GetReportList', { module_id, is_read }).RecordCount
  expect([ask, reader.ask, stranger.ask].map(unread)).toEqual([2, 2, 0])
  reader.ask('ReportService.GetReportInfo', { reportId })
  expect([ask, reader.ask].map(unread)).toEqual([2, 1])
  expect([99, 0, 1].map((state) => listed(reader.ask, state))).toEqual([2, 1, 1])
  expect(listed(stranger.ask, 99)).toBe(0)
  expect(() => stranger.ask('ReportService.GetReportInfo', { reportId })).toThrow('暂无该权限')
  expect(() => reader.ask('ReportService.DeleteReport', { reportId })).toThrow('暂无该权限')

  // Who gets them is up to the template as it is now.
  ask('ReportService.SaveReportModule', { module_id, report_user_list: [] })
  expect([unread(reader.ask), listed(reader.ask, 99)]).toEqual([0, 0])
})

test('replies are news to everybody but the one who has sent them', () => {
  const { ask, reader, module, file, staff, book } = open()
  const reportId = file(module())
  // Whoever has the report open while others talk may still say something, but not delete what they have said.
  const before = `${reportId}:${book.get(report, reportId).revision}`
  staff.save(reportMessage, { report_id: reportId, user_name: '陆远', content: '在吗' })
  expect(() => ask('ReportService.DeleteReport', { reportId, seen: before })).toThrow('该数据已被修改')
  const talk = (who: typeof ask) => {
    const { message_count, message_to_read, message_list } = who('ReportService.GetReportInfo', {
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
  expect(talk(ask)).toEqual([2, 1, [0, 1]])
  expect(talk(reader.ask)).toEqual([2, 2, [0, 0]])
  reader.ask('ReportService.ReadReportMessage', { reportId })
  expect([talk(reader.ask)[1], talk(ask)[1]]).toEqual([0, 1])
  const { message_list } = ask('ReportService.GetReportInfo', { reportId }).ReportInfo
  expect(message_list[1]).toMatchObject({ user_name: '林青', attach_list: [{ file_path: '/a.png' }] })
})

test('a template changes without its reports, and stays as long as there are any', () => {
  const { ask, module, file } = open()
  const module_id = module()
  const reportId = file(module_id)
  const [field] = ask('ReportService.GetReportModuleInfo', { module_id }).ReportModuleInfo.field_list
  ask('ReportService.SaveReportModule', {
    module_id,
    status: 0,
    field_list: [
      { ...field, is_delete: 1 },
      { ...question, field_title: '明日计划' },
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
  // Lists tell a paused template by 2, and who asks for those in use doesn't get it.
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
