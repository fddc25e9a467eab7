import type { PageName } from '../../src/shell/pages'
import { button, expect, expectChecks, test } from '../app'
import { addMember } from './member'

test('a member of a new shop and level is added, found by the cashier, changed and deleted', async ({
  app,
  page,
}) => {
  await app.open('memberManage')
  await button(page, '门店管理').click()
  await button(page, '添加门店').click()
  await expectChecks(app, page, '保存', [
    ['请输入门店名称', () => page.getByLabel('门店名称').fill('翠湖店')],
  ])
  await button(page, '保存').click()
  await app.skip()
  await expect(app.top.getByText('翠湖店')).toBeVisible()
  await page.goBack()

  await button(page, '会员等级').click()
  await button(page, '添加会员等级').click()
  await page.getByLabel('优惠折扣').fill('10.5')
  await expectChecks(app, page, '保存', [
    ['请输入会员名称', () => page.getByLabel('等级名称').fill('银卡')],
    ['会员折扣不能大于10', () => page.getByLabel('优惠折扣').fill('-9.5')],
    ['会员折扣不能小于0', () => page.getByLabel('优惠折扣').fill('9.5')],
  ])
  await button(page, '保存').click()
  await app.skip()
  await expect(app.top.getByText('优惠折扣 : 9.5折')).toBeVisible()
  await page.goBack()

  await button(page, '新增会员').click()
  await expect(button(page, /^门店\(项目\) 翠湖店/)).toBeVisible()
  await expectChecks(app, page, '保存', [
    ['会员姓名不能为空', () => page.getByLabel('会员姓名').fill('温悦')],
    ['会员电话不能为空', () => page.getByLabel('联系电话').fill('13700000009')],
    [
      '请选择会员等级',
      async () => {
        await button(page, /^会员等级/).click()
        await button(page, /添加会员等级/).click()
        await page.getByLabel('等级名称').fill('金卡')
        await button(page, '保存').click()
        await app.skip()
        await button(page, /^会员等级/).click()
        await expect(button(page, '金卡')).toBeVisible()
        await button(page, '银卡').click()
      },
    ],
  ])
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('新增会员成功')
  await app.skip()

  await button(page, /请输入会员手机、姓名/).click()
  const search = page.getByRole('searchbox').or(page.getByPlaceholder('请输入会员手机、姓名'))
  await expect(search.last()).toBeFocused()
  await search.last().fill('0009')
  await page.keyboard.press('Enter')
  await app.top.getByRole('link', { name: /温悦/ }).click({ position: { x: 60, y: 12 } })
  await expect(app.top.getByText('9.5 折')).toBeVisible()
  await button(page, '编辑').click()
  await page.getByRole('radio', { name: '隐藏' }).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('编辑会员成功')
  expect(app.sent('SaveMember').at(-1)).toMatchObject({ status: '2', sex: '男', level_name: '银卡' })
  await app.skip()
  await button(page, '删除').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await app.skip()

  // Without a member, the cashier page is ready for the next one, and sends no requests.
  const asked = app.sent('GetMemberList').length
  await page.locator('.van-field__clear:visible').tap()
  await expect(app.top.getByText('温悦')).toBeHidden()
  expect(app.sent('GetMemberList')).toHaveLength(asked)
  await app.top.getByText('搜索', { exact: true }).click()
  await expect.poll(() => app.sent('GetMemberList').length).toBe(asked + 1)
})

test('the cashier page passes a selected member with balance and points to the next page', async ({
  app,
  page,
}) => {
  const { payee_id } = await addMember(app, { balance: 120, points: 40 })
  await app.open('memberManage')
  await button(page, '快速收款').click()
  await app.top.getByText('温悦').click()
  await expect(app.top).toHaveAttribute('data-page', 'memberFastPayment')
  expect(Object.fromEntries(new URL(page.url()).searchParams)).toEqual({
    payee_id: `${payee_id}`,
    payee_name: '温悦',
    balance: '120.00',
    integral: '40',
  })
  await page.goBack()
  await page.goBack()
  await button(page, '销售开单').first().click()
  await app.top.getByText('温悦').click()
  await expect(app.top.getByText('银卡(折扣：9折)')).toBeVisible()
})

test('points are switched on with their rates, and a tap on 是 switches them off', async ({ app, page }) => {
  await app.open('memberCreditSet')
  await page.getByRole('switch', { name: '积分产生开关' }).click()
  const recharge = page.getByRole('radiogroup', { name: '充值是否产生积分:' })
  await recharge.getByRole('radio', { name: '是' }).click()
  await recharge.getByRole('radio', { name: '是' }).click()
  await page.getByRole('radiogroup', { name: '现金消费产生积分:' }).getByRole('radio', { name: '否' }).click()
  await page.getByLabel('消费1元产生').fill('2')
  await page.getByRole('switch', { name: '积分产生开关' }).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('SaveMemberSetting')[0]).toMatchObject({
    is_made_integral: '0',
    one_yuan_to_integral: '2',
    is_recharge_made_integral: '0',
    is_cash_made_integral: '1',
    one_integral_to_yuan: '0',
  })
})

test('a user is given shops and a default shop', async ({ app, page }) => {
  const { ask } = await addMember(app)
  await app.open('memberShopPermissManage')
  const clerk = app.top.locator('.list-item', { hasText: '周禾' })
  await expect(clerk).toContainText('管理门店数: 0 个')
  await clerk.getByRole('button', { name: '门店权限设置' }).click()
  await page.getByRole('checkbox', { name: '翠湖店' }).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(clerk).toContainText('管理门店数: 1 个')

  // A change that another user has made meanwhile isn't overwritten.
  await clerk.getByRole('button', { name: '门店权限设置' }).click()
  await page.getByRole('checkbox', { name: '翠湖店' }).click()
  const { id } = app.sent('SaveShopAuthority')[0]!
  await ask('SaveShopAuthority', { id, is_shop_manager: 1, project_list: '[]' })
  await button(page, '保存').click()
  await button(page, '重新加载').click()
  await expect(page.getByRole('switch', { name: '是否门店管理员' })).toBeChecked()
  await page.goBack()

  await clerk.getByRole('button', { name: '默认门店设置' }).click()
  await button(page, /^默认门店/).click()
  await button(page, '翠湖店').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('设置成功')
  await app.skip()
  await clerk.getByRole('button', { name: '默认门店设置' }).click()
  await button(page, '清除默认门店').click()
  await button(page, '保存').click()
  await app.skip()
  expect(app.sent('SaveShopDefault').map(({ project_id }) => Number(project_id) > 0)).toEqual([true, false])
})

/** Each detail page with the minimal reply that it needs. All values are texts. */
const lean = {
  memberDetail: [
    { memberId: 5 },
    'GetMemberInfo',
    {
      MemberInfo: {
        customer_name: '温悦',
        sex: '女',
        level_name: '银卡',
        discount_rate: '',
        mobile: '13700000009',
        balance: '12.50',
        package_count: '0',
        integral: '3',
        has_bind_wx: '0',
        birthday: '',
        birthday_type: '1',
        address: '',
        employee_name: '',
        add_time: '2026-03-01',
        remark: '',
        action_list: { edit: '1', delete: '0' },
      },
    },
    ['12.50', '推荐人', '公历', '重置密码'],
  ],
  memberCreditDetail: [
    { integralId: 6 },
    'GetIntegralInfo',
    {
      IntegralInfo: {
        payee_name: '温悦',
        flow_type: '1',
        flow_type_cn: '充值赠送',
        date: '2026-03-01',
        integral: '20',
        project_name: '',
        remark: '',
        add_time: '2026-03-01',
        action_list: { delete: '1' },
        attach_list: [],
      },
    },
    ['充值赠送', '积分值', '暂无备注信息', '删除'],
  ],
  memberSalesOrderDetail: [
    { id: 7, op_type: 1 },
    'GetSalesInfo',
    {
      salesInfo: {
        order_no: 'XS1',
        payee_name: '温悦',
        warehouse_name: '主仓',
        date: '2026-03-01',
        add_time: '2026-03-01',
        total_amount: '20.00',
        amount: '5.00',
        amount_balance: '15.00',
        order_status_cn: '已成交',
        product_list: [
          {
            product_name: '花盆',
            spec: '',
            tax_rate: '0',
            sale_price: '10',
            quantity: '2',
            unit: '个',
            amount: '20',
          },
        ],
        action_list: { payment: '0', revoke: '1', stock_out: '1' },
      },
    },
    ['应收余额', '15.00', '10 * 2 个', '变更订单状态', '出库'],
  ],
  investmentBillDetail: [
    { id: 8, bill_type: 1 },
    'GetBonusInfo',
    {
      BonusInfo: {
        id: '8',
        date: '2026-03-01',
        money: '50.00',
        paytype_name: '现金',
        sponsor_name: '甲',
        detail: '',
        charge_amount: '0',
        user_name: '沈',
        status: '3',
        status_cn: '已审核',
        revoke_status: '1',
        is_recyclebin: '0',
        action_list: { audit: '0', edit: '0', delete: '0', revoke_apply: '0', revoke_audit: '1' },
      },
    },
    ['50.00', '撤销状态', '撤销驳回', '撤销通过'],
  ],
  projectDetail: [
    { id: 9 },
    'GetProjectInfo',
    {
      ProjectInfo: {
        id: '9',
        project_name: '花房',
        begin_date: '',
        end_date: '',
        director_id: '0',
        director_name: '',
        is_enabled: '1',
        status: '1',
        sort_id: '99',
        remark: '',
      },
      profit_sum: '8.00',
      income_sum: '9.00',
      expenditure_sum: '1.00',
    },
    ['花房', '暂无负责人', '8.00', '删除', '编辑'],
  ],
} satisfies Partial<Record<PageName, [object, string, object, string[]]>>

test('pages of members, shareholders and projects work with minimal replies', async ({ app }) => {
  for (const [name, [query, action, reply, told]] of Object.entries(lean)) {
    app.answer(action, { ReturnValue: 'true', ...reply })
    await app.open(name as PageName, query as Record<string, number>)
    for (const text of told) await expect(app.top.getByText(text).first()).toBeVisible()
    expect(await app.top.innerText()).not.toMatch(/undefined|NaN|null/)
  }
})
