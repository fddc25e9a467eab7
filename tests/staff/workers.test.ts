import { type App, expect, test } from '../app'

/** Opens a picker above a form, as if the form had a field for it. */
async function openPicker({ page }: App, picker: string) {
  await page.evaluate((name) => {
    const below = history.state ?? [{ name: 'billSearchDetail', query: {} }]
    history.pushState([...below, { name, query: {} }], '', `/pages/${name}/${name}`)
  }, picker)
  await page.goBack()
  await page.goForward()
}

test('the employee picker shows current employees first, and also returns the department', async ({
  app,
  page,
}) => {
  await app.open('billSearchDetail')
  const department = page.getByRole('button', { name: /^关联部门/ })
  const employees = app.top.getByRole('link')

  await openPicker(app, 'workerSelect')
  await expect(employees).toHaveCount(10)
  await expect(employees.first()).toHaveText(/周禾\s*女\s*在职\s*销售部\s*13700000001/)
  await page.getByRole('button', { name: '在职' }).click()
  await page.getByRole('option', { name: '在职' }).click()
  await page.getByRole('button', { name: '所属部门' }).click()
  await page.getByRole('option', { name: '行政部' }).click()
  await expect(employees).toHaveCount(3)
  await page.getByRole('button', { name: '在职' }).click()
  await page.getByRole('option', { name: '离职' }).click()
  await employees.filter({ hasText: '钟鸣' }).click()
  await expect(department).toHaveAccessibleName('关联部门 行政部')

  const list = app.sent('GetEmployeeList')
  expect(list.map(({ status, department_id, keyword }) => [status, !!department_id, keyword])).toEqual([
    ['1', false, ''],
    ['1', true, ''],
    ['2', true, ''],
  ])

  app.answer('GetEmployeeList', {
    RecordCount: 1,
    EmployeeList: [{ id: 9, real_name: '新人', status: 1, mobile: '' }],
  })
  await openPicker(app, 'workerSelect')
  await expect(employees).toHaveText(/未知部门\s*暂无联系电话/)
  await employees.click()
  await expect(department).toHaveAccessibleName('关联部门 请选择关联部门')
})

test('a refused search keeps the previous results', async ({ app, page }) => {
  await app.open('workerSelect', {}, { as: 'clerk' })
  const employees = app.top.getByRole('link')
  await expect(employees).toHaveCount(10)
  await expect(page.getByRole('button', { name: '新增员工' })).toBeHidden()

  app.refuse('GetEmployeeList', '系统繁忙')
  await page.getByPlaceholder('请输入搜索关键词').fill('林')
  await page.keyboard.press('Enter')
  await expect(app.toast).toHaveText('系统繁忙')
  await expect(employees).toHaveCount(10)
  await expect(page.getByText('暂无数据')).toBeHidden()
})

test('an employee is added, gets another permission, and is deleted', async ({ app, page }) => {
  await app.open('worker')
  await page.getByRole('button', { name: '新增员工' }).click()
  const save = page.getByRole('button', { name: '保存', exact: true })
  await save.click()
  await expect(app.toast).toHaveText('请选择部门')

  await page.getByLabel('员工名称').fill('苏木')
  await page.getByRole('button', { name: /^所属部门/ }).click()
  await page.getByRole('button', { name: '市场部' }).click()
  await page.getByRole('button', { name: /^性别/ }).click()
  await page.getByRole('button', { name: '女' }).click()
  await page.getByRole('button', { name: /^入职时间/ }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await save.click()
  await expect(app.toast).toHaveText('成功')
  await app.skip()
  expect(app.sent('SaveEmployee')[0]).toMatchObject({ login_mp: '1', assist_add_income: '0', password: '' })

  await page.getByPlaceholder('请输入搜索关键词').fill('苏木')
  await page.keyboard.press('Enter')
  await app.top.getByRole('link', { name: /苏木/ }).click()
  await page.getByRole('tab', { name: '小程序权限' }).click()
  await page.getByRole('button', { name: '编辑' }).click()
  await page.getByRole('switch', { name: '添加收入' }).click()
  await save.click()
  await app.skip()
  await expect(app.top.getByText('添加收入开')).toBeVisible()

  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
})
