import { expect, test } from '../app'

test('creates a custom field for expense claims and lists it', async ({ app, page }) => {
  await app.open('incomeAttribute', { channel_id: 5 })
  await expect(page.getByRole('heading', { name: '报销账单自定义属性' })).toBeVisible()
  await page.getByRole('button', { name: '添加属性' }).click()
  await page.getByRole('button', { name: '新增属性' }).click()

  const save = async (text: string) => {
    await page.getByRole('button', { name: '保存' }).click()
    await expect(app.toast).toHaveText(text)
  }
  await save('请输入属性名称')
  await page.getByLabel('属性名称').fill('交通工具')
  await save('请选择属性类型')
  await page.getByRole('button', { name: /^属性类型/ }).click()
  await page.getByRole('button', { name: '下拉单选项' }).click()
  await save('请添加单选项')
  await page.getByRole('button', { name: '添加单选项' }).click()
  await page.getByRole('textbox', { name: '单选项1' }).fill('火车')
  await page.getByRole('button', { name: '添加单选项' }).click()
  await save('单选项不能为空')
  await page.getByRole('textbox', { name: '单选项1' }).fill('飞机')
  await page.getByRole('checkbox', { name: '报销' }).click()
  await save('保存成功')
  expect(app.sent('SaveAttribute')).toMatchObject([
    {
      channel_id: '2',
      item_option: '飞机,火车',
      sort_id: '',
      show_in_reimbursement: '1',
      show_in_expenditure: '0',
    },
  ])
  expect(app.sent('SaveAttribute')[0]).not.toHaveProperty('field_id')
  expect(await app.stored('sync_income_attribute')).toBe(1)

  await app.skip()
  await expect(app.top.getByText('属性名称: 交通工具')).toBeVisible()
  await page.goBack()
  await expect(app.top.locator('.list-item')).toContainText(['选项: 飞机,火车'])
})

test('the list of custom fields reloads only after a filter change, and keeps the filter while a field is edited', async ({
  app,
  page,
}) => {
  await app.open('allAttribute')
  const fields = app.top.locator('.list-item strong')
  await expect(fields).toHaveCount(4)
  const choose = async (menu: string, option: string) => {
    await page.getByText(menu, { exact: true }).first().click()
    await page.getByRole('option', { name: option, exact: true }).click()
  }
  await choose('全部使用模块', '全部使用模块')
  expect(app.sent('GetAttributeList')).toHaveLength(1)
  await choose('全部使用模块', '销售')
  await expect(fields).toHaveText(['属性名称: 送货方式'])

  await fields.click()
  await expect(page.getByRole('textbox', { name: '单选项2' })).toHaveValue('快递')
  await expect(page.getByRole('checkbox', { checked: true })).toHaveText('销售')
  await page.getByRole('button', { name: '删除单选项2' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(app.top.getByText('选项: 自提,送货上门')).toBeVisible()
  await expect(fields).toHaveCount(1)

  await choose('销售', '收入')
  await expect(fields).toHaveText(['属性名称: 收据编号'])
  await fields.click()
  await expect(page.getByRole('checkbox', { checked: true })).toHaveText('收入')
})
