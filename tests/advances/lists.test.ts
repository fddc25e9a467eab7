import type { PageName } from '../../src/shell/pages'
import { auditSetting, Book } from '../../service/core'
import { type App, button, expect, test, today } from '../app'

const createAdvance = async (app: App, add_type: string, amount: number, more = {}) => {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword: '恒信纸业' })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const fields = { payee_id: CustomerList[0].id, paytype_id: CategoryList[0].category_id, date: '2026-03-02' }
  const { id } = await app.ask('FinanceService', 'SavePrePayable', { add_type, amount, ...fields, ...more })
  return { id: id as number, payee_id: CustomerList[0].id as number }
}

test('lists the advances of a counterparty by type, with its own order on each tab', async ({
  app,
  page,
}) => {
  await createAdvance(app, 'pre_pay', 500, { charge_amount: 2 })
  await createAdvance(app, 'refund_pre_pay', 120, { date: '2026-03-01' })
  await createAdvance(app, 'pay_deposit', 80)
  await app.open('prepayManage')
  await expect(app.top.getByText('预付货款: 380.00,押金: 80.00,借款: 0.00')).toBeVisible()
  await app.top.getByText('恒信纸业').click()

  const rows = app.top.getByRole('link')
  await expect(rows).toHaveText([/预付货款退回\s*￥-120\.00/, /预付货款\s*￥500\.00\s*\(手续费:2\.00\)/])
  await button(page, '账单时间').click()
  await expect(rows.first()).toContainText('￥500.00')
  await button(page, /^倒序/).click()
  await page.getByRole('tab', { name: '押金 80.00' }).click()
  await expect(rows).toHaveText([/付押金\s*￥80\.00/])
  expect(
    app.sent('GetPrePayableList').map(({ category_id, sort_order }) => `${category_id} ${sort_order}`),
  ).toEqual(['5 1', '5 2', '5 4', '3 1'])

  // The form opens empty, and the panel is closed when the user returns.
  await button(page, '操作账户').click()
  await button(page, '收回押金').click()
  await expect(button(page, '来往单位 请选择来往单位')).toBeVisible()
  await button(page, '返回').click()
  await expect(page.getByText('快速预付记账')).toBeHidden()

  // A deleted record disappears from the lists below.
  await rows.first().click()
  await button(page, '删除').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await button(page, '返回').click()
  await expect(app.top.getByText('预付货款: 380.00,押金: 0.00,借款: 0.00')).toBeVisible()
})

const session = ['userId', 'encryptKey', 'book_id', 'appAccount', 'appPassword', 'apptype', 'version']
const paging = ['action', 'service', 'pageSize', 'pageIndex']

for (const [name, query, sentFields] of [
  ['advanceAllDetailList', {}, { payee_id: '' }],
  [
    'prepayAllDetailList',
    { is_search: 1, selectKey: '纸', start_time: '2026-03-01', end_time: '', payee_id: 0, project_id: 7 },
    { keyword: '纸', start_time: '2026-03-01', project_id: '7' },
  ],
  ['searchAdvanceDetailList', { project_id: 0, payee_project_id: 9 }, { payee_project_id: '9' }],
  ['searchPrepayDetailList', { project_id: 0, payee_project_id: '' }, {}],
] as [PageName, Record<string, string | number>, object][])
  test(`${name} sends the criteria of its query`, async ({ app }) => {
    await app.open(name, query)
    const action = /advance/i.test(name) ? 'GetPreReceivableList' : 'GetPrePayableList'
    await expect.poll(() => app.sent(action).length).toBe(1)
    const sent = Object.entries(app.sent(action)[0]!)
    expect(Object.fromEntries(sent.filter(([key]) => ![...session, ...paging].includes(key)))).toEqual(
      sentFields,
    )
    await expect(app.top.getByText('暂无数据')).toBeVisible()
  })

test('approves an advance, and its creator requests the revocation', async ({ app, page }) => {
  const { UserId, book_id } = await app.signIn()
  const book = new Book(app.db, book_id, { user: { id: UserId, name: '' }, now: `${today} 09:00:00` })
  const approver = { user_id: UserId, user_name: '林青', audit_user_group_id: 0 }
  book.save(auditSetting, { workflow_type: 81, audit_user_list: [approver] })
  const { id } = await createAdvance(app, 'pre_pay', 500)
  await app.open('prepayDetail', { prepayableId: id })
  const decide = async (name: string, title: string) => {
    await button(page, name).click()
    await expect(page.getByText(title, { exact: true }).last()).toBeVisible()
    await button(page, '确定').click()
    await expect(app.toast).toHaveText('提交成功')
    await app.skip()
  }
  await decide('通过', '预付款审核操作')
  await expect(button(page, '编辑')).toHaveCount(0)
  await decide('申请撤销', '撤销申请')
  await decide('撤销通过', '撤销通过')
  await expect(app.top.getByText('审核驳回').first()).toBeVisible()
  expect(app.sent('AuditPrePayable')).toMatchObject([{ auditType: '1' }])
  expect(app.sent('ApplyRevokePrePayable')[0]).not.toHaveProperty('auditType')
  expect(await app.stored('sync_check_bill_list')).toBe(1)
})
