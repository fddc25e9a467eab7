import { employee } from '../../service/records/masterData/staff'
import { punchPlace, punchStaff } from '../../service/records/office/attendance'
import { expect, test } from '../app'
import { bookOf } from './company'

test('enrols employees, links them to places from both sides, and removes them', async ({ app, page }) => {
  const { book } = await bookOf(app)
  for (const address of ['门店', '仓库']) book.save(punchPlace, { address, longitude: 120, latitude: 30 })
  const save = async () => {
    await page.getByRole('button', { name: '保存' }).click()
    await expect(app.toast).toHaveText('成功')
    await app.skip()
  }
  const remove = async (name: string) => {
    await page.getByRole('button', { name }).first().click()
    await page.getByRole('button', { name: '确定' }).click()
  }

  await app.open('outClockWorders')
  await page.getByRole('button', { name: '添加打卡员工' }).click()
  await expect(page.getByText('共 10 条数据')).toBeVisible()
  await page.getByRole('checkbox', { name: '周禾' }).click()
  await page.getByRole('checkbox', { name: '江晚' }).click()
  await save()
  const cards = app.top.locator('.list-item')
  await expect(cards).toHaveCount(2)

  await cards.first().getByRole('button', { name: '打卡地址' }).click()
  await expect(page.getByText('暂无数据')).toBeVisible()
  await page.getByRole('button', { name: '选择打卡地址' }).click()
  await page.getByRole('checkbox', { name: '全选' }).click()
  await expect(page.getByText('已选 2 条')).toBeVisible()
  await save()
  await remove('删除')
  await expect(app.toast).toHaveText('删除成功')
  await expect(app.top.getByRole('button', { name: '删除' })).toHaveCount(1)
  await page.getByRole('button', { name: '返回' }).click()
  await expect(cards.first()).toContainText('关联地址: 1')

  await app.open('outClockAddress')
  await page.getByText('门店').click()
  await page.getByRole('button', { name: '关联员工' }).click()
  await page.getByRole('button', { name: '选择关联员工' }).click()
  await expect(page.getByText('共 2 条数据')).toBeVisible()
  await page.getByRole('checkbox', { name: '江晚' }).click()
  await save()
  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(cards.filter({ hasText: '门店' })).toContainText('关联员工: 2')

  await app.open('outClockWorders')
  await remove('删除账号')
  await expect(app.toast).toHaveText('删除员工成功')
  await expect(cards).toHaveCount(1)
  await expect(cards).toContainText('江晚')
})

test("employees on pages that weren't loaded stay enrolled", async ({ app, page }) => {
  const { book, idOf } = await bookOf(app)
  for (let count = 1; count <= 130; count++) {
    const { id } = book.save(employee, { real_name: `外勤${count}`, status: 1, sort_id: 100 + count })
    book.save(punchStaff, { employee_id: id })
  }
  await app.open('outClockWorders')
  await page.getByRole('button', { name: '添加打卡员工' }).click()
  await expect(page.getByText('共 140 条数据')).toBeVisible()
  await expect(page.getByText('已选 130 条')).toBeVisible()
  await page.getByRole('checkbox', { name: '周禾' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('成功')
  const ids = app.sent('SaveFieldPunchEmployee')[0]!.employee_id!.split(',')
  expect([ids.length, ids.includes(`${idOf('周禾')}`)]).toEqual([131, true])
  expect(book.totals(punchStaff, {}).count).toBe(131)
})
