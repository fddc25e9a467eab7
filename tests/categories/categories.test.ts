import { expect, test } from '../app'

test('adds a second-level category from the list of its parent', async ({ app, page }) => {
  await app.open('commonClassify', { classifyType: 1 })
  await expect(page.getByText('创建时间')).toBeHidden()
  await page.getByRole('button', { name: '利息收入的二级分类' }).click()
  await expect(app.top.getByText('一级分类名称: 利息收入')).toBeVisible()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await page.getByRole('button', { name: '新增收入二级分类' }).click()

  await expect(page.getByRole('heading', { name: '编辑二级收入分类' })).toBeVisible()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('名称不能为空')
  await page.getByLabel('名 称').fill('存款利息')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  expect(await app.stored('sync_incometype')).toBe(1)
  await app.skip()
  await expect(app.top.getByRole('button', { name: '99 存款利息' })).toBeVisible()
  await page.goBack()
  await expect(app.top.getByRole('button', { name: '3 利息收入' })).toBeVisible()
})

test('only the position of a system category can be changed', async ({ app, page }) => {
  await app.open('commonClassify', { classifyType: 1 })
  await page.getByRole('button', { name: '1 销售收入' }).click()
  await expect(app.top.getByText('该分类为系统固定分类')).toBeVisible()
  await expect(page.getByLabel('名 称')).toBeHidden()
  for (const name of ['合并', '移动', '删除']) await expect(page.getByRole('button', { name })).toBeHidden()
  await page.getByLabel('排 序').fill('')
  await page.getByRole('button', { name: '保存' }).click()
  await app.skip()
  await expect(app.top.getByRole('button', { name: '99 销售收入' })).toBeVisible()
  expect(app.sent('SaveCategory')).toMatchObject([{ category_name: '销售收入', sort_id: '', parent_id: '0' }])
})

test('a hidden handler is listed in the settings but not in the picker, which shows employees after the handlers', async ({
  app,
  page,
}) => {
  app.answer('GetEmployeeList', {
    EmployeeList: [
      { id: 7, real_name: '公司' },
      { id: 8, real_name: '周禾' },
    ],
  })
  await app.store('erpSetInfo', { is_sponsor_include_employee: 1 })
  await app.open('payTypeSearch')
  await page.getByRole('button', { name: /经手人/ }).click()
  const rows = app.top.locator('.row')
  await expect(rows).toHaveText(['1公司', '2周禾'])

  await page.getByRole('button', { name: '管理', exact: true }).click()
  await page.getByRole('button', { name: '1 公司' }).click()
  await page.getByRole('switch', { name: '经手人是否显示' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(rows).toContainText(['公司 (隐藏)'])

  await page.goBack()
  await expect(rows).toHaveText(['1公司', '2周禾']) // now the employee with this name
  await page.getByPlaceholder('请输入搜索关键词').fill('周')
  await page.getByRole('button', { name: '搜索' }).click()
  await expect.poll(() => app.sent('GetCategoryList').at(-1)).toMatchObject({ keyword: '周', status: '1' })
  await rows.filter({ hasText: '周禾' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'payTypeSearch')
  await expect(page.getByRole('button', { name: /经手人/ }).first()).toContainText('周禾')
})

test('merges a category into a second-level one, and removes it from all forms', async ({ app, page }) => {
  await app.open('addIncomeBill')
  const chip = page.getByRole('radio', { name: '其他收入' })
  await expect(chip).toBeVisible()
  await page.getByRole('button', { name: '全部分类' }).click()
  await page.getByRole('button', { name: '管理' }).click()
  await page.getByRole('button', { name: /^\d+ 其他收入/ }).click()
  await page.getByRole('button', { name: '合并' }).click()
  const choose = async (name: string) => {
    await page.getByRole('button', { name: /^目标分类/ }).click()
    await page.getByRole('dialog').getByRole('button', { name }).click()
  }
  const save = page.getByRole('button', { name: '保存' })
  await save.click()
  await expect(app.toast).toHaveText('目标分类不能为空')
  await choose('其他收入')
  await save.click()
  await expect(app.toast).toHaveText('待合并分类不能与目标分类一致')

  const second = page.getByRole('button', { name: /^目标二级分类/ })
  await expect(second).toBeHidden()
  await choose('服务收入')
  await second.click()
  await app.top.getByRole('button', { name: '安装维修' }).click()
  await expect(second).toContainText('安装维修')
  await choose('利息收入') // another first level clears the second level
  await expect(second).toBeHidden()
  await choose('服务收入')
  await second.click()
  await app.top.getByRole('button', { name: '活动布置' }).click()
  await save.click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'editorClassify')
  await page.goBack()
  await expect(app.top.getByRole('button', { name: '服务收入', exact: false }).first()).toBeVisible()
  await expect(app.top.getByText('其他收入')).toBeHidden()
  await page.goBack()
  await page.goBack()
  await expect(page.getByRole('radio', { name: '服务收入' })).toBeVisible()
  await expect(chip).toHaveCount(0)
})

test('rejects merging a category that was renamed meanwhile', async ({ app, page }) => {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'incometype',
  })
  const { category_id } = CategoryList.find((each: any) => each.category_name === '其他收入')
  await app.open('editorClassify', { classifyType: 1, category_id })
  await page.getByRole('button', { name: '合并' }).click()
  const named = { category_type: 'incometype', category_id, category_name: '押金' }
  await app.ask('CategoryService', 'SaveCategory', named)
  await page.getByRole('button', { name: /^目标分类/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: '服务收入' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'editorClassify')
  await expect(page.getByLabel('名 称')).toHaveValue('押金')
})

test('moves a category below another one, if the user has the right', async ({ app, page }) => {
  await app.open('commonClassify', { classifyType: 2 })
  await page.getByRole('button', { name: '4 办公费' }).click()
  await page.getByRole('button', { name: '移动' }).click()
  await page.getByRole('button', { name: /^目标分类/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: '房租水电' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await page.goBack()
  await page.getByRole('button', { name: '房租水电的二级分类' }).click()
  await expect(app.top.getByRole('button', { name: '办公费' })).toBeVisible()
})

test('users without edit permission can still see the categories', async ({ app, page }) => {
  await app.open('commonClassify', { classifyType: 1 }, { as: 'clerk' })
  await expect(app.top.getByText('销售收入')).toBeVisible()
  await expect(page.getByRole('button', { name: /^新增/ })).toBeHidden()
  await app.open('commonClassify', { classifyType: 12 })
  await expect(page.getByRole('button', { name: '新增受益人' })).toBeVisible()
})
