import { Book } from '../../service/core'
import { employee } from '../../service/records/masterData/staff'
import { report, reportMessage } from '../../service/records/office/reports'
import { type App, button, expect, expectChecks, test, today } from '../app'

/** Saves a report as the employee app does. `comment` adds a comment by the employee. */
async function saveReport(app: App, module_id: number, fields: object = {}, comment = '') {
  const { book_id } = await app.session()
  const book = new Book(app.db, book_id, { user: { id: 0, name: '陆远' }, now: `${today} 08:00:00` })
  const { id: employee_id } = book.first(employee, { real_name: '陆远' })!
  const { id } = book.save(report, { module_id, title: '陆远的日报', employee_id, ...fields })
  if (comment) book.save(reportMessage, { report_id: id, user_name: '陆远', content: comment })
}
const copyTemplate = async (app: App) =>
  (await app.ask('ReportService', 'CopyReportModule', { module_id: 1 })).id as number

test('a template is built, previewed and gets readers', async ({ app, page }) => {
  await app.open('reportManage')
  await expect(page.getByText('还没有启用的汇报模板')).toBeVisible()
  await button(page, '模板管理').click()
  await button(page, '添加模板').click()
  await button(page, '下一步').click()
  await expectChecks(app, page, '保存', [
    [
      '汇报名称不能为空',
      async () => {
        await button(page, '上一步').click()
        await page.getByLabel('汇报名称').fill('交接班')
        await button(page, '下一步').click()
      },
    ],
    [
      '汇报图片不能为空',
      async () => {
        await button(page, '上一步').click()
        await button(page, /汇报图标/).click()
        await button(page, '图标3').click()
        await button(page, /添加内容/).click()
        await page.getByText('单选', { exact: true }).click()
        await button(page, '下一步').click()
      },
    ],
    ['单选选项不能为空', () => button(page, '上一步').click()],
  ])
  await button(page, '设置').click()
  await page.getByPlaceholder('请输入选项').fill('早班')
  await button(page, '保存').click()
  await button(page, '预览').click()
  await expect(app.top.getByText('附件', { exact: true })).toBeVisible()
  await button(page, '确定').click()
  await button(page, '下一步').click()

  await expect(page.getByText('员工数据为空')).toBeVisible()
  await button(page, '＋添加员工').click()
  await page.getByRole('checkbox', { name: '许念' }).click()
  await page.getByRole('checkbox', { name: '陆远' }).click()
  await button(page, '确认').click()
  await button(page, '删除许念').click()
  await button(page, '＋添加管理员').click()
  await page.getByRole('checkbox', { name: '13800000002(周禾)' }).click()
  await button(page, '确认').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  const [sent] = app.sent('SaveReportModule')
  expect(JSON.parse(sent!.report_user_list!)).toEqual([{ user_id: expect.any(Number), user_name: '周禾' }])
  expect(JSON.parse(sent!.report_employee_list!)).toMatchObject([{ employee_name: '陆远' }])
  await app.skip()

  // A tap copies a template that comes with the app.
  await app.top.getByText('周报').click()
  await expect(app.toast).toHaveText('添加成功')
  await expect(app.top.getByText('周报')).toHaveCount(2)
  await app.top.getByText('交接班').click()
  await button(page, '删除').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('交接班')).toBeHidden()
})

test('readers can’t be changed before the users are loaded', async ({ app, page }) => {
  const arrive = app.hold('GetUserList')
  await app.open('reportModuleEditor', { module_id: await copyTemplate(app) })
  await button(page, '下一步').click()
  await button(page, '＋添加管理员').click()
  await expect(button(page, '确认')).toBeDisabled()
  arrive()
  await expect(button(page, '确认')).toBeEnabled()
})

test('a report is read, commented on and deleted', async ({ app, page }) => {
  const module_id = await copyTemplate(app)
  const picture = JSON.stringify([{ name: 'a.jpg', size: 3, url: '/static/demo/shop.jpg' }])
  const field = (field_title: string, control_type: string, field_value: string) => ({
    field_title,
    control_type,
    field_value,
  })
  const field_list = [
    field('今日完成', 'textarea', '盘点'),
    field('需要协助', 'textarea', ''),
    field('照片', 'multi-pic', picture),
    field('附表', 'file', '坏了'),
  ]
  await saveReport(app, module_id, { field_list }, '照片够吗')
  await saveReport(app, module_id, { title: '另一份' })

  await app.open('reportManage')
  await expect(app.top.getByText('2', { exact: true })).toBeVisible()
  await app.top.getByText('日报').click()
  await page.getByRole('tab', { name: '未读' }).click()
  const row = app.top.getByRole('link').filter({ hasText: '陆远的日报' })
  await expect(row).toHaveText(/未读.*留言1条/s)
  await row.click()
  await expect(app.top.getByText('空', { exact: true })).toHaveCount(1)
  await expect(button(page, '查看图片1')).toBeVisible()

  await page.getByRole('tab', { name: /^留言/ }).click()
  await expect(page.getByText('陆远的回复')).toBeVisible()
  await expect(page.getByText('有新留言')).toBeHidden()
  await button(page, '提交留言信息').click()
  await expect(app.toast).toHaveText('留言内容不能为空')
  await page.getByLabel('留言内容').fill('够了')
  await button(page, '提交留言信息').click()
  await expect(app.toast).toHaveText('回复成功')
  await expect(page.getByText('我的回复')).toBeVisible()
  await expect(page.getByLabel('留言内容')).toHaveValue('')
  await expect(page.getByRole('tab', { name: '留言(2)' })).toBeVisible()

  await button(page, '返回').click()
  await expect(row).toContainText('已读')
  expect(app.sent('GetReportList')).toHaveLength(2)
  await row.click()
  await button(page, '删除').click()
  await expect(page.getByText('确定删除吗？删除后将无法恢复!')).toBeVisible()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除汇报成功')
  await app.skip()
  await expect(row).toHaveCount(0)
  await expect(app.top.getByRole('link')).toHaveText(/另一份/)
  expect(app.sent('GetReportList').at(-1)).toMatchObject({ is_read: '0', pageIndex: '1' })
})
