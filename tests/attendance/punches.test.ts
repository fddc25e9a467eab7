import { punch, punchStaff } from '../../service/records/office/attendance'
import { type App, expect, test } from '../app'
import { bookOf } from './company'

const photos = (...urls: string[]) => JSON.stringify(urls.map((url) => ({ url })))

/** Three enrolled employees: two have punched today, one yesterday. */
async function openPunches(app: App) {
  const { book, idOf } = await bookOf(app, '2026-03-01 08:00:00')
  for (const name of ['周禾', '陆远', '江晚']) book.save(punchStaff, { employee_id: idOf(name) })
  for (const [name, date, status_int, more] of [
    ['周禾', '2026-03-17 08:40', 1, {}],
    ['周禾', '2026-03-18 08:50', 1, { pictures: photos('/icon.svg', '/icon-192.png'), videos: '[]' }],
    ['陆远', '2026-03-18 09:10', 2, { remark: '堵车' }],
  ] as const)
    book.save(punch, { employee_id: idOf(name), date, status_int, address: '南山路18号', ...more })
  await app.open('outClockManage')
}

test('shows the counts of each day, and marks opened punches as read', async ({ app, page }) => {
  await openPunches(app)
  const figures = page.locator('dl')
  const rows = page.locator('.list-item')
  await expect(page.getByText('2026-3-18日')).toBeVisible()
  await expect(figures).toHaveText('3应打卡人数1已打卡人数2未打卡人数')
  await expect(rows.first()).toContainText('备注: 堵车未读')
  expect(app.sent('GetFieldPunchList')).toMatchObject([{ start_time: '2026-3-18', end_time: '2026-3-18' }])

  await rows.nth(1).click()
  await expect(page.getByText('视频打卡')).toBeHidden()
  await page.getByRole('button', { name: '查看图片2' }).click()
  await expect(page.getByText('2 / 2')).toBeVisible()
  await page.locator('.van-image-preview__close-icon').click()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(rows.nth(1)).toContainText('已读')

  await page.getByRole('button', { name: '上一日' }).click()
  await expect(figures).toHaveText('3应打卡人数1已打卡人数2未打卡人数')
  await expect(rows).toHaveCount(1)

  await page.getByRole('tab', { name: '全部' }).click()
  await expect(rows).toHaveCount(3)
  await expect(figures).toBeHidden()
  expect(app.sent('GetFieldPunchList').at(-1)).not.toHaveProperty('start_time')
  await page.getByText('员工筛选').click()
  await page.getByRole('option', { name: '陆远' }).click()
  await expect(rows).toHaveCount(1)
  await page.getByRole('tab', { name: '按天' }).click()
  await expect(page.getByText('2026-3-17日')).toBeVisible()
  await expect(rows).toHaveCount(0)
})

test('shows the punches of an employee by month', async ({ app, page }) => {
  await openPunches(app)
  const { idOf } = await bookOf(app)
  await app.open('outClockRecords', { employee_id: idOf('周禾') })
  await expect(page.locator('dl')).toHaveText('2本月有效打卡0本月无效打卡')
  await page.getByRole('button', { name: '选择月份 2026-3' }).click()
  await page.getByRole('button', { name: '02', exact: true }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await expect(page.locator('dl')).toHaveText('0本月有效打卡0本月无效打卡')
  expect(app.sent('GetFieldPunchList').at(-1)).toMatchObject({ start_time: '2026-2', is_employee: '1' })
})

test('a punch with invalid file lists still shows its other fields', async ({ app, page }) => {
  const record = { employee_name: '周禾', address: '南山路18号', longitude: '120.15', latitude: '30.27' }
  app.answer('GetFieldPunchInfo', { FieldPunchInfo: { ...record, pictures: '', videos: '[null]' } })
  await app.open('outClockDetail', { punch_id: 7 })
  await expect(page.getByText('周禾')).toBeVisible()
  await expect(page.getByText(/现场拍照|附件|视频打卡/)).toHaveCount(0)
  await page.getByText('南山路18号').click()
  await expect(page.frameLocator('iframe').getByText('120.15')).toBeVisible()
})
