import { expect, test } from '../app'

test('a department is added, changed and deleted, and the list is updated', async ({ app, page }) => {
  await app.open('department')
  await page.getByRole('button', { name: '新增部门' }).click()

  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('名称不能为空')
  expect(app.sent('SaveDepartment')).toEqual([])

  await page.getByLabel('名 称').fill('仓储部')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await page.getByRole('button', { name: '仓储部' }).click()

  await page.getByLabel('备 注').fill('北门')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await page.getByRole('button', { name: '仓储部' }).click()
  await expect(page.getByLabel('备 注')).toHaveValue('北门')

  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'department')
  await expect(page.getByText('仓储部')).toBeHidden()
})

test('a department with employees can’t be deleted', async ({ app, page }) => {
  await app.open('department')
  await page.getByRole('button', { name: '行政部' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('该部门已有员工或账单,不能删除')
  await page.getByRole('button', { name: '返回' }).click()
  await expect.poll(() => app.sent('GetDepartmentList').length).toBe(2)
})

test('a department that can’t be loaded can’t be saved', async ({ app, page }) => {
  app.refuse('GetDepartmentInfo', '部门不存在')
  await app.open('editorDepartment', { id: 7 })
  await expect(page.getByText('部门不存在')).toBeVisible()
  await expect(page.getByRole('button', { name: '保存' })).toBeHidden()
})
