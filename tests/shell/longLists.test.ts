import { expect, test } from '../app'
import { addGoods } from '../products/goods'

test('a list that others change meanwhile goes on with no row twice, and none left out', async ({
  app,
  page,
}) => {
  const change = (action: string, fields: Record<string, unknown>) =>
    app.ask('EmployeeService', action, fields)
  const names = Array.from({ length: 70 }, (_, index) => `部门${String(index + 1).padStart(2, '0')}`)
  const add = (department_name: string, sort_id: number) =>
    change('SaveDepartment', { departmentId: 0, department_name, sort_id })
  for (const [index, name] of names.entries()) await add(name, 100 + index)
  await app.open('department')
  const shown = () => page.getByText(/^部门\d\d$/).allTextContents()
  const scrollTo = (last: string) =>
    expect(async () => {
      await page.getByRole('status').scrollIntoViewIfNeeded()
      await expect(page.getByText(last)).toBeVisible({ timeout: 100 })
    }).toPass()
  await expect(page.getByText(names[0]!)).toBeVisible()

  const known = (await change('GetDepartmentList', { pageSize: 99 })).DepartmentList as any[]
  const remove = (name: string) =>
    change('DeleteDepartment', { departmentId: known.find((each) => each.department_name === name).id })
  for (const name of names.slice(0, 3)) await remove(name)
  await scrollTo(names[35]!)
  expect(await shown()).toEqual(names.slice(0, (await shown()).length))
  for (const place of [1, 2, 3]) await add(`新部${place}`, place)
  await scrollTo(names.at(-1)!)
  expect(await shown()).toEqual(names)
})

test('a list goes on by its own question while the next one is typed', async ({ app, page }) => {
  const names = Array.from({ length: 45 }, (_, index) => `花盆${String(index + 1).padStart(2, '0')}`)
  await addGoods(app, Object.fromEntries(names.map((name) => [name, { stock: 1 }])))
  await app.open('erpGoodsStockBalance')
  const rows = page.getByText(/花盆\d\d$/)
  await expect(rows.first()).toBeVisible()
  await page.getByPlaceholder('请输入搜索关键词').fill('花盆07')
  await expect(async () => {
    await page.getByRole('status').scrollIntoViewIfNeeded()
    await expect(rows).toHaveCount(45, { timeout: 100 })
  }).toPass()
  expect(app.sent('GetStockBalance')).toHaveLength(3)
})
