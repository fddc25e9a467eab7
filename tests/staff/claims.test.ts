import { expect, test } from '../app'

test('a new claim gets the department of its employee', async ({ app, page }) => {
  await app.store('customDataInfo', (await app.ask('UserService', 'GetBookInfo')).BookInfo)
  await app.open('declare')
  await expect(app.top.getByText('报销数据只能通过微信小程序员工版添加数据')).toBeVisible()
  await page.getByRole('button', { name: '新增报销' }).click()
  const save = page.getByRole('button', { name: '保 存' })

  await page.getByRole('button', { name: '完成' }).click()
  await save.click()
  await expect(app.toast).toHaveText('输入金额不能为0')
  await page.getByLabel('金额').fill('260.5')
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByRole('button', { name: /^关联部门/ }).click()
  await page.getByRole('button', { name: '行政部' }).click()
  await page.getByRole('button', { name: /^报销员工/ }).click()
  await page.getByRole('link', { name: /周禾/ }).click()
  await expect(page.getByRole('button', { name: '关联部门 销售部' })).toBeVisible()
  await page.getByRole('button', { name: /^报销时间/ }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('button', { name: /^支出分类/ }).click()
  await page.getByText('差旅费').click()
  // The category has subcategories, which are optional.
  await expect(page.getByRole('button', { name: /^二级分类/ })).toBeVisible()
  await save.click()
  await expect(app.toast).toHaveText('操作成功')
  await app.skip()
  const [claim] = app.sent('SaveReimbursementByUserId')
  expect(claim).toMatchObject({ reimbursementId: '0', data_type: '1', money: '260.5', category_id2: '0' })
  await expect(app.top.getByRole('link')).toHaveText(/周禾.*260\.50.*待报销.*同意报销/s)
})

test('a claim is paid by an expense and is open again when that is deleted, and the lists are updated', async ({
  app,
  page,
}) => {
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList')
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'expendituretype',
  })
  await app.ask('EmployeeService', 'SaveReimbursementByUserId', {
    employee_id: EmployeeList[0].id,
    category_id: CategoryList.find((each: any) => each.category_name === '办公费').category_id,
    money: 80,
    date: '2026-03-17',
  })
  await app.open('declare')
  const row = app.top.getByRole('link')
  await row.click()
  await page.getByRole('button', { name: '转为支出' }).click()
  await expect(page.getByLabel('支出金额')).toHaveValue('80.00')
  await page.getByRole('button', { name: /^支付账户/ }).click()
  await page.getByText('对公账号').click()
  await page.getByRole('button', { name: /^经手人/ }).click()
  await page.getByRole('button', { name: /公司/ }).click()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('添加账单成功')
  await app.skip()
  await expect(app.top.getByText('关联支出账单')).toBeVisible()
  await expect(page.getByRole('button', { name: '转为支出' })).toBeHidden()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(row).toHaveText(/已报销/)

  await row.click()
  await app.top.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('账单删除成功')
  await page.getByRole('button', { name: '返回' }).click()
  await expect(row).toHaveText(/待报销/)
})

test('approvers decide with a remark, and only the actions that the service allows are shown', async ({
  app,
  page,
}) => {
  const action_list = { audit: '1', edit: '0', delete: '0', change_status: 1 }
  app.answer('GetReimbursementInfo', {
    reimbursementInfo: {
      id: 7,
      money: '20.00',
      employee_name: '周禾',
      status: 0,
      audit_status: 1,
      action_list,
    },
  })
  app.answer('AuditReimbursement', {})
  app.answer('ReimbursementChangeStatus', {})
  await app.open('declareDetail', { id: 7 })
  await expect(page.getByText('暂无账单描述')).toBeVisible()
  await expect(page.getByRole('button', { name: '编辑' })).toBeHidden()
  await page.getByRole('button', { name: '驳回' }).click()
  await expect(page.getByText('报销驳回操作')).toBeVisible()
  await page.getByPlaceholder('请输入备注信息').fill('请补发票')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作账单成功')
  expect(app.sent('AuditReimbursement')[0]).toMatchObject({
    reimbursementId: '7',
    auditType: '2',
    remark: '请补发票',
  })
  expect(await app.stored('sync_check_bill_list')).toBe(1)

  await page.getByRole('button', { name: '变更审核状态' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('更改状态成功')
})

test('a search sends only the selected filters', async ({ app, page }) => {
  await app.open('declareSearch')
  await page.getByRole('button', { name: '搜索报销' }).click()
  await expect.poll(() => app.sent('GetReimbursementList').length).toBe(1)
  await page.getByRole('button', { name: '返回' }).click()

  await page.getByRole('button', { name: /^报销状态/ }).click()
  await page.getByRole('button', { name: '待报销' }).click()
  await page.getByRole('button', { name: /^审核状态/ }).click()
  await page.getByRole('dialog', { name: '审核状态' }).getByRole('button', { name: '全部' }).click()
  await page.getByPlaceholder('请输入报销关键词').fill('打车 & 过路')
  await page.getByRole('button', { name: '搜索报销' }).click()
  await expect.poll(() => app.sent('GetReimbursementList').length).toBe(2)
  const sentFilters = app
    .sent('GetReimbursementList')
    .map(({ status, audit_status, keyword, payee_id, data_type }) => ({
      status,
      audit_status,
      keyword,
      payee_id,
      data_type,
    }))
  expect(sentFilters).toEqual([{ data_type: '1' }, { data_type: '1', status: '0', keyword: '打车 & 过路' }])
})

test('the bill of a claim can be deleted, and the claim paid, with only the required fields of the reply', async ({
  app,
  page,
}) => {
  const bill = { id: 12, category_name: '差旅费', amount: '100.00', date: '2026-03-11', remark: '车票' }
  const reimbursementInfo = {
    id: 7,
    voucher_no: 'BX1',
    employee_id: 9,
    employee_name: '周禾',
    money: '342.00',
    date: '2026-03-10',
    detail: '展会',
    category_id: 3,
    category_name: '差旅费',
    category_id2: 0,
    category_name2: '',
    payee_id: 0,
    payee_name: '',
    project_id: 0,
    project_name: '',
    department_id: 0,
    department_name: '',
    status: 0,
    status_cn: '待报销',
    audit_status: 3,
    audit_status_cn: '同意报销',
    attach_list: [],
    expenditure_list: [bill],
    expenditure_id: 12,
    petty_cash_amount: '0.00',
    action_list: { transfer_expenditure: '1' },
  }
  app.answer('GetReimbursementInfo', { reimbursementInfo })
  app.answer('DeleteExpenditure', {})
  await app.open('declareDetail', { id: 7 })
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('账单删除成功')
  const [deletion] = app.sent('DeleteExpenditure')
  expect(deletion).toMatchObject({ expenditureId: '12' })
  expect(deletion).not.toHaveProperty('reimbursementId')

  await page.getByRole('button', { name: '转为支出' }).click()
  await expect(page.getByLabel('支出金额')).toHaveValue('342.00')
})
