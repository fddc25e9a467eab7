import { button, expect, test } from '../app'

test('adds, edits, disables and deletes a counterparty, and updates the lists', async ({ app, page }) => {
  await app.open('customer')
  await page.getByRole('button', { name: '新增来往单位' }).click()
  const save = page.getByRole('button', { name: '保存' })

  await save.click()
  await expect(app.toast).toHaveText('请填写来往单位名称')
  await page.getByLabel('单位名称').fill('安心五金')
  await save.click()
  await expect(app.toast).toHaveText('请选择来往单位身份标签')
  await page.getByRole('button', { name: '身份标签' }).click()
  await app.top.getByText('供应商').click()
  await page.getByRole('button', { name: '分类' }).click()
  await app.top.getByText('重点').click()
  await page.getByRole('button', { name: '账期设置' }).click()
  await page.getByRole('radiogroup', { name: '应付款账期规则' }).getByText('固定某一天').click()
  await page.getByLabel('应付款每月几日到期').fill('45')
  await save.click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveCustomer')).toHaveLength(1)
  expect(app.sent('SaveCustomer')[0]).toMatchObject({
    customerId: '0',
    customer_type_name: '供应商',
    status: '1',
    payable_account_period_rule: '2',
    payable_account_period_rule2: '31',
    receivable_account_period_rule: '',
    allow_view_order_days: '90',
    is_allow_login: '1',
    is_show_payable: '0',
    attach_filepath: '',
  })
  await app.skip()

  await page.getByPlaceholder('请输入搜索关键词').fill('五金')
  await page.getByPlaceholder('请输入搜索关键词').press('Enter')
  await page.getByRole('link', { name: '安心五金' }).getByText('安心五金').click()
  await expect(page.getByText('31日')).toBeVisible()
  await page.getByRole('button', { name: '编辑' }).click()
  await page.getByRole('switch', { name: '正常往来' }).click()
  await save.click()
  await app.skip()
  await expect(page.getByText('状态: 停用')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(page.getByText('暂无数据')).toBeVisible()

  await page.getByRole('button', { name: '已停用' }).click()
  await page.getByRole('link', { name: '安心五金' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'stopCustomer')
  await expect(page.getByRole('link', { name: '安心五金' })).toBeHidden()
})

test("a counterparty with bills can't be deleted and shows the reason", async ({ app, page }) => {
  await app.open('customer')
  await page.getByRole('link', { name: '云杉咖啡' }).getByRole('button', { name: '查看详情' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('删除来往单位失败!')).toBeVisible()
  await expect(page.getByText('已有账单记录')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()

  // The login is bound to an account. After unbinding it, the page offers the QR code again.
  await page.getByRole('button', { name: '去解绑' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('解除绑定成功')
  await page.getByRole('button', { name: '登录二维码' }).click()
  await expect(app.top.getByText('云杉咖啡')).toBeVisible()
  const code = page.getByRole('img', { name: '登录二维码' })
  await expect
    .poll(() => code.evaluate((picture: HTMLImageElement) => picture.naturalWidth))
    .toBeGreaterThan(0)
})

test('hidden totals are shown as masked', async ({ app, page }) => {
  await app.open('customer', {}, { as: 'clerk' })
  await page.getByRole('link', { name: '云杉咖啡' }).getByRole('button', { name: '财务明细' }).click()
  await expect(button(page, '汇总明细')).toHaveText(/\*{4}\s*总流入\(元\)\s*\*{4}\s*总流出/)
  await button(page, '汇总明细').click()
  const parts = page.getByRole('dialog')
  await expect(parts).toContainText(/\d\.\d\d账单收入/)
  await expect(parts).toContainText('****应收款(元)')
})

test('saves pictures before other files, each with its id', async ({ app, page }) => {
  const file = (attach_id: number, file_name: string) => ({
    attach_id,
    file_name,
    file_path: `/files/${file_name}`,
    file_size: 3,
    file_ext: file_name.split('.')[1],
  })
  app.answer('GetCustomerInfo', {
    CustomerInfo: {
      id: 9,
      customer_name: '甲',
      status: 1,
      customer_type_name: '客户',
      category_name: '普通',
      attach_list: [file(1, 'a.pdf'), file(2, 'b.png'), file(3, 'c.jpg')],
    },
  })
  app.answer('SaveCustomer', {})
  await app.open('editorCustomer', { id: 9 })
  await page.getByRole('button', { name: '保存' }).click()
  await expect.poll(() => app.sent('SaveCustomer')).toHaveLength(1)
  expect(app.sent('SaveCustomer')[0]).toMatchObject({
    attach_id: '2,3,1',
    attach_filename: 'b.png,c.jpg,a.pdf',
  })
})

test('adds, edits and deletes sub-units', async ({ app, page }) => {
  await app.open('customer')
  await page.getByRole('link', { name: '海棠花艺' }).getByText('海棠花艺').click()
  await page.getByRole('button', { name: '子单位列表' }).click()
  await page.getByRole('button', { name: '新增子单位' }).click()
  await expect(app.top.getByText('海棠花艺')).toBeVisible()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('请填写子单位名称')
  await page.getByLabel('子单位名称').fill('花市摊位')
  await page.getByRole('button', { name: '保存' }).click()
  await app.skip()
  expect(app.sent('SaveProject')[0]).toMatchObject({ status: '', sort_id: '' })

  await page.getByRole('link', { name: '花市摊位' }).click()
  await page.getByRole('button', { name: '编辑' }).click()
  await expect(page.getByLabel('子单位名称')).toHaveValue('花市摊位')
  await page.getByRole('switch', { name: '是否启用' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await app.skip()
  await expect(page.getByRole('switch', { name: '是否启用' })).toBeChecked()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(page.getByText('状态 : 开启')).toBeVisible()

  await page.getByRole('link', { name: '花市摊位' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await app.skip()
  await expect(page.getByText('暂无数据')).toBeVisible()
})

test("users who can only list counterparties don't get an empty form", async ({ app, page }) => {
  app.answer('GetCustomerInfo', { CustomerInfo: { id: 9, customer_name: '甲' } })
  await app.open('editorCustomer', { id: 9 })
  await expect(app.top.getByText('暂无该权限')).toBeVisible()
  await expect(page.getByRole('button', { name: '保存' })).toBeHidden()
})
