import { type App, expect, test, today } from '../app'

const tap = (app: App, name: string | RegExp) =>
  app.top.getByRole('button', { name, exact: typeof name === 'string' }).click()

test('an approver sees pending records by type, and approves several at once with one remark @remote', async ({
  app,
}) => {
  await app.open('checkBillNumberManage')
  await tap(app, /收入账单/)
  await tap(app, '通过')
  await expect(app.toast).toHaveText('请选择待审核账单')
  await app.top.getByRole('checkbox', { name: '全选' }).click()
  await expect(app.top.getByText('选中金额共')).not.toContainText('共 0 元')
  await tap(app, '通过')
  await app.top.getByPlaceholder('请输入备注信息').fill('核对无误')
  await app.top.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作成功')
  const [sent] = app.sent('AccountBatchAudit')
  expect(sent).toMatchObject({ op_type: '1', remark: '核对无误' })
  const todo = JSON.parse(sent!.todo_list!)
  expect(todo.length).toBeGreaterThan(1)
  expect(Object.keys(todo[0])).toEqual(['audit_type', 'target_id'])
  await app.skip()
  await expect(app.top.getByText('共 0 条审核记录')).toBeVisible()

  // The list of past decisions opens the record.
  await app.top.getByRole('tab', { name: '已审核', exact: true }).click()
  await app.top
    .getByRole('button', { name: /收入账单.*通过/ })
    .first()
    .click()
  await expect(app.top.getByText('核对无误')).toBeVisible()
})

test('a bill that was changed since the list was loaded can’t be approved', async ({ app }) => {
  const { TodoList } = await app.ask('UserService', 'GetTodoList', { audit_type: 1 })
  await app.open('checkBillList', { audit_type_id: 1, audit_type_name: '收入账单' })
  await app.top.getByRole('checkbox', { name: '全选' }).click()
  await app.ask('FinanceService', 'SaveIncome', { incomeId: TodoList[0].id, money: 99_999 })
  await tap(app, '通过')
  await app.top.getByRole('button', { name: '确定' }).click()
  const dialog = app.page.getByRole('dialog').filter({ hasText: '该数据已被修改' })
  await dialog.getByRole('button', { name: '重新加载' }).click()
  await expect(app.top.getByText(/99,?999/).first()).toBeVisible()
  await tap(app, '通过')
  await app.top.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作成功')
})

test('the selection is kept on all pages, without records on which others have decided', async ({ app }) => {
  const { userId } = await app.session()
  const rules = { is_one_approve: 1, audit_mode: 1, audit_user_list: [{ user_id: userId, user_name: '' }] }
  const audit_setting_list = [{ workflow_type: 1, ...rules }]
  await app.ask('UserService', 'SaveAuditSettingWithDeptProject', { audit_setting_list })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const bill = { income_date: today, paytype_id: CategoryList[0].category_id }
  for (let money = 1; money <= 25; money++) await app.ask('FinanceService', 'SaveIncome', { ...bill, money })
  const { TodoList } = await app.ask('UserService', 'GetTodoList', { audit_type: 1, pageSize: 99 })
  const expectSelected = (count: number) =>
    expect(app.top.getByText('已选')).toContainText(`已选 ${count} 条`)

  await app.open('checkBillList', { audit_type_id: 1, audit_type_name: '收入账单' })
  const rows = app.top.getByRole('checkbox', { name: /^选择/ })
  await expect(rows).toHaveCount(20)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(rows).toHaveCount(TodoList.length)
  await app.top.getByRole('checkbox', { name: '全选' }).click()
  await app.top.getByRole('tab', { name: '已审核', exact: true }).click()
  await expect(rows).toHaveCount(0)
  await app.top.getByRole('tab', { name: '待审核', exact: true }).click()
  await expectSelected(TodoList.length)

  await app.ask('FinanceService', 'AuditIncome', { incomeId: TodoList.at(-1).id, auditType: 1 })
  await tap(app, '通过')
  await app.top.getByRole('button', { name: '确定' }).click()
  await app.page.getByRole('dialog').getByRole('button', { name: '重新加载' }).click()
  await expectSelected(TodoList.length - 1)
  await tap(app, '通过')
  await app.top.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作成功')
  await expectSelected(0)
})

test('a form that was changed since it was opened can’t be approved', async ({ app }) => {
  const field = { field_id: 0, control_type: 'digit', field_title: '金额', is_enabled: 1, sort_id: 1 }
  const template = { module_name: '付款', icon: '/static/navbar/hb_6.png', status: 1, field_list: [field] }
  const { id: module_id } = await app.ask('WorkflowService', 'SaveWorkflowModule', template)
  const { WorkflowFieldList } = await app.ask('WorkflowService', 'GetWorkflowFieldList', { module_id })
  const submitForm = (field_value: string, instance_id = 0) =>
    app.ask('WorkflowService', 'SaveWorkflowInstance', {
      instance_id,
      module_id,
      field_list: WorkflowFieldList.map((field: object) => ({ ...field, field_value })),
    })
  const { id: reportId } = await submitForm('500')
  await app.open('workflowDetail', { reportId })
  await tap(app, '审批通过')
  await app.top.getByLabel('审核备注').fill('同意')
  await submitForm('50000', reportId)
  await tap(app, '提 交')
  await app.page.getByRole('dialog').getByRole('button', { name: '重新加载' }).click()
  await expect(app.top.getByText('50000')).toBeVisible()
  await tap(app, '审批通过')
  await tap(app, '提 交')
  await expect(app.toast).toHaveText('提交成功')
})

test('selecting another type reloads the list and clears the selection', async ({ app }) => {
  await app.open('checkBillList', { audit_type_id: 0, audit_type_name: '全部审核列表' })
  await app.top.getByRole('checkbox', { name: '全选' }).click()
  await tap(app, '切换类型')
  await tap(app, /支出账单/)
  await expect(app.top.getByText('选中金额共 0 元')).toBeVisible()
  expect(app.sent('GetTodoList').at(-1)).toMatchObject({ audit_type: '2' })
})

test('a deleted record disappears from the list', async ({ app }) => {
  const { RecordCount: count } = await app.ask('UserService', 'GetTodoList', { audit_type: 1 })
  await app.open('checkBillList', { audit_type_id: 1, audit_type_name: '收入账单' })
  await app.top
    .getByRole('button', { name: /收入账单/ })
    .first()
    .click()
  await tap(app, '更多')
  await app.page.getByRole('button', { name: '删除' }).click()
  await app.page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await app.skip()
  await expect(app.top.getByText(`共 ${count - 1} 条审核记录`)).toBeVisible()
})

test('changing the approvers of a department keeps the other settings', async ({ app }) => {
  await app.open('auditList')
  await tap(app, /收入账单/)
  await tap(app, /市场部/)
  await tap(app, '＋添加审核人')
  await app.top.getByRole('checkbox', { name: /周禾/ }).click()
  await tap(app, '确认')
  await tap(app, '保存')
  await expect(app.top.getByRole('button', { name: /市场部\(共2人\)/ })).toBeVisible()
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存配置成功')
  await app.skip()
  await expect(app.top.getByRole('button', { name: /收入账单/ })).toContainText('2人')
  await expect(app.top.getByRole('button', { name: /支出账单/ })).toContainText('1人')
})

test('a form is created from a library template, filled in, and approved', async ({ app, page }) => {
  test.slow()
  await app.open('workflowModuleManage')
  await tap(app, /请假申请/)
  await tap(app, /添加内容/)
  await app.top.getByText('文本', { exact: true }).click()
  await app.top.getByLabel('单行文本名称').last().fill('紧急联系人')
  await app.top.getByRole('button', { name: '设置' }).last().click()
  await app.top.getByRole('switch', { name: '必选' }).click()
  await tap(app, '保存')
  await tap(app, '下一步')
  await tap(app, '＋添加审核人')
  await app.top.getByRole('checkbox', { name: /林青/ }).click()
  await tap(app, '确认')
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存成功')
  const { WorkflowModuleList } = await app.ask('WorkflowService', 'GetWorkflowModuleMenu', { status: 1 })
  const { id: module_id, module_name } = WorkflowModuleList[0]

  await app.open('auditList')
  await app.top.getByText('OA审批').click()
  await tap(app, /请假申请/)
  await expect(app.top.getByText(/林青/)).toBeVisible()

  await app.open('workflowWrite', { module_id, module_name })
  await tap(app, '保存')
  await expect(app.toast).toHaveText('请假类型不能为空')
  await tap(app, /^请假类型/)
  await tap(app, '病假')
  for (const side of ['开始', '结束']) {
    await app.top.getByRole('button', { name: '请输入时间' }).first().click()
    await page
      .getByRole('dialog', { name: `${side}时间` })
      .getByRole('button', { name: '确认' })
      .click()
  }
  await app.top.getByLabel('请假天数').fill('1')
  await app.top.getByLabel('请假事由').fill('发烧')
  await tap(app, '保存')
  await expect(app.toast).toHaveText('紧急联系人不能为空')
  await app.top.getByLabel('紧急联系人').fill('周禾')
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存成功')

  const { WorkflowInstanceList } = await app.ask('WorkflowService', 'GetWorkflowInstanceList', { status: 1 })
  const reportId = WorkflowInstanceList[0].id
  // A form that can't be loaded can't be saved.
  app.refuse('GetWorkflowInstanceInfo', '网络繁忙')
  await app.open('workflowWrite', { reportId, module_id })
  await expect(app.top.getByText('网络繁忙')).toBeVisible()
  await expect(app.top.getByRole('button', { name: '保存' })).toHaveCount(0)
  app.restore('GetWorkflowInstanceInfo')
  await tap(app, '重新加载')
  await expect(app.top.getByLabel('紧急联系人')).toHaveValue('周禾')

  await app.open('workflowDetail', { reportId })
  await expect(app.top.getByText('2026-03-18~2026-03-18')).toBeVisible()
  await tap(app, '审批通过')
  await app.top.getByLabel('审核备注').fill('好好休息')
  await tap(app, '提 交')
  await app.skip()
  await expect(app.top.getByText('备注: 好好休息')).toBeVisible()
  await expect(app.top.getByRole('button', { name: '审批通过' })).toHaveCount(0)
})

test('an edited form keeps its pictures, and selected options that the template no longer contains', async ({
  app,
  page,
}) => {
  const { id: module_id } = await app.ask('WorkflowService', 'SaveWorkflowModule', {
    module_name: '报修',
    icon: '/static/navbar/hb_6.png',
    status: 1,
    field_list: ['select:新楼,旧楼', 'checkbox:水,电', 'multi-pic:'].map((text, index) => {
      const [control_type, item_option] = text.split(':')
      return {
        field_id: 0,
        control_type,
        item_option,
        field_title: `问题${index}`,
        is_enabled: 1,
        sort_id: index,
      }
    }),
  })
  const { WorkflowFieldList } = await app.ask('WorkflowService', 'GetWorkflowFieldList', { module_id })
  const values = ['东楼', '水,灯', [{ name: '一.png', size: 1, url: '/static/navbar/hb_1.png' }]]
  const { id: reportId } = await app.ask('WorkflowService', 'SaveWorkflowInstance', {
    module_id,
    field_list: WorkflowFieldList.map((field: object, index: number) => ({
      ...field,
      field_value: values[index],
    })),
  })

  await app.open('workflowWrite', { reportId, module_id })
  await expect(app.top.getByRole('button', { name: /^问题0/ })).toContainText('东楼')
  await tap(app, /^问题1/)
  await page.getByRole('checkbox', { name: '电' }).click()
  await tap(app, '确认')
  const chooser = page.waitForEvent('filechooser')
  await tap(app, '添加图片')
  await (await chooser).setFiles('public/static/navbar/hb_2.png')
  await expect(app.top.getByRole('button', { name: '查看图片2' })).toBeVisible()
  await expect(app.top.getByText('上传中')).toBeHidden()
  await tap(app, '保存')
  await expect(app.toast).toHaveText('保存成功')
  const saved = JSON.parse(app.sent('SaveWorkflowInstance')[0]!.field_list!)
  expect(saved.map(({ field_value }: { field_value: unknown }) => field_value)).toMatchObject([
    '东楼',
    '水,电,灯',
    [{ name: 'hb_2.png' }, { name: '一.png' }],
  ])
})

test('approvers of a template that were changed by another user can’t be overwritten', async ({ app }) => {
  const template = { module_name: '外出', icon: '/static/navbar/hb_6.png', status: 1, field_list: [] }
  const { id: module_id } = await app.ask('WorkflowService', 'SaveWorkflowModule', template)
  await app.open('workflowModuleEditor', { module_id })
  await tap(app, '下一步')
  await expect(app.top.getByText('审核人列表')).toBeVisible()
  const audit_setting_list = [{ module_id, is_one_approve: 2, audit_mode: 1, audit_user_list: [] }]
  await app.ask('WorkflowService', 'SaveAuditSettingWithDept', { audit_setting_list })
  await tap(app, '保存')
  await expect(app.page.getByRole('dialog')).toContainText('该数据已被修改')
})

test('replies with only the required fields work', async ({ app }) => {
  const item = { audit_type: '2', audit_type_cn: '支出账单', date: '2026-03-18', remark: '', payee_name: '' }
  const TodoList = [
    { ...item, id: '7', target_id: '70', amount: 0 },
    { ...item, id: '8', target_id: '80', amount: '12.50' },
  ]
  app.answer('GetTodoList', { RecordCount: '2', TodoList })
  app.answer('AccountBatchAudit', {})
  await app.open('checkBillList', { audit_type_id: 2, audit_type_name: '支出账单' })
  for (const amount of ['12.50', '0'])
    await app.top.getByRole('checkbox', { name: `选择支出账单${amount}` }).click()
  await expect(app.top.locator('.money', { hasText: /^0$/ })).toBeVisible()
  await tap(app, '通过')
  await app.top.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('AccountBatchAudit')[0]!.todo_list).toBe(
    '[{"audit_type":2,"target_id":70},{"audit_type":2,"target_id":80}]',
  )

  const field = { field_id: '1', field_name: 'f1', control_type: 'multi-pic', field_title: '证明材料' }
  const form = { id: '9', module_id: '3', module_name: '请假', employee_name: '周禾', status_cn: '' }
  const action_list = { audit: '0', revoke_audit: '1', edit: '1', delete: '0' }
  app.answer('GetWorkflowInstanceInfo', {
    WorkflowInstanceInfo: {
      ...form,
      add_time: '2026-03-18 09:00',
      field_list: [{ ...field, field_value: '[]' }],
      unaudit_list: [],
      audithistory_list: [],
      action_list,
    },
  })
  await app.open('workflowDetail', { reportId: 9 })
  await expect(app.top.getByText('证明材料')).toBeVisible()
  await expect(app.top.getByText('空', { exact: true })).toHaveCount(0)
  await expect(app.top.getByRole('button')).toHaveText(['', '撤销驳回', '撤销通过', '编辑'])
  await tap(app, '撤销通过')
  await expect(app.toast).toHaveText('撤销申请请到pc后台处理')
})
