import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type Component, createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'

const { openPage, toast } = vi.hoisted(() => ({ openPage: vi.fn(), toast: vi.fn() }))
vi.mock('@/shell/pages', () => ({ openPage }))
vi.mock('@/shell/messages', () => ({ toast }))

const components = import.meta.glob<Component>('./*Item.vue', { eager: true, import: 'default' })

/**
 * Renders a row with the component `incomeItem.vue` if `name` is 'income'. Returns its HTML, its text with a bar at the
 * beginning and end of elements, and its tap handler.
 */
async function renderRow(name: string, record: object, posSort?: number) {
  const prop = { income: 'incomeInfo', spend: 'spendInfo' }[name] ?? 'item'
  const app = createSSRApp(components[`./${name}Item.vue`]!, { [prop]: record, posNum: 0, posSort })
  let tap: (() => void) | undefined
  app.mixin({
    created() {
      tap = this.$props.onTap ?? tap
    },
  })
  const html = await renderToString(app)
  return { html, tap, text: html.replace(/(\s*<[^>]*>\s*)+/g, '|') }
}

beforeAll(() => {
  vi.stubGlobal('localStorage', { getItem: () => '{"amount_thounsand_symbol":1}' })
})
beforeEach(() => vi.clearAllMocks())

const bill = {
  category_name: '货款',
  money: '1234.50',
  charge_amount: '0.00',
  sponsor_name: '张伟',
  income_date: 'D',
  expenditure_date: 'E',
  add_time: 'T',
}
const debt = { category_name: '货款', date: 'D', amount: '900', amount_balance: '0', add_time: 'T' }
const advance = { category_name: '定金', amount: '5', sponsor_name: '李娜', date: 'D', add_time: 'T' }
const order = { amount: '7', order_no: 'N', date: 'D', payee_name: '晨光', remark: 'R', add_time: 'T' }
const sale = {
  payee_name: '王芳',
  total_amount: '8',
  order_no: 'N',
  date: 'D',
  order_status_cn: 'S',
  add_time: 'T',
}
const claim = { employee_name: '赵敏', money: '9', date: 'D', add_time: 'T', status_cn: 'S', detail: '' }
const work = { employee_name: '赵敏', date: 'D', unit_price: '2', amount: '6', remark: '' }

test.each<[string, object, string, number?]>([
  ['income', bill, '|1|货款|￥1,234.50|经手人:张伟|账单时间: D|备注: 暂无备注|添加时间: T|'],
  [
    'income',
    {
      ...bill,
      employee_id: 3,
      receive_debt: 1,
      charge_amount: '1000.5',
      attribute: '颜色:红',
      payee_name: '晨光',
      detail: 'R',
      status: 2,
      status_cn: '已驳回',
    },
    '|1|员|收|货款|￥1,234.50|手续费: 1000.5|经手人:张伟|账单时间: D|颜色:红|来往单位: 晨光|备注: R|已驳回|添加时间: T|',
  ],
  [
    'income',
    { ...bill, status: 4, status_cn: 'S' },
    '|1|货款|￥1,234.50|经手人:张伟|账单时间: D|备注: 暂无备注|添加时间: T|',
  ],
  [
    'spend',
    { ...bill, pay_debt: 1 },
    '|1|偿|货款|￥1,234.50|经手人:张伟|账单时间: E|备注: 暂无备注|添加时间: T|',
  ],
  [
    'receivable',
    { ...debt, attribute: '<b>' },
    '|1|货款|账单时间: D|应收总额 : 900|应收剩余 : 0|&lt;b&gt;|备注: 暂无备注|添加时间: T|',
  ],
  [
    'pay',
    { ...debt, employee_id: 1, payee_project_name: '分部', audit_status: 1, audit_status_cn: 'S', status: 3 },
    '|1|员|货款|账单时间: D|应付总额 : 900|应付剩余 : 0|子单位 : 分部|审核状态:|S|处理状态:|备注: 暂无备注|添加时间: T|',
  ],
  [
    'prereceivable',
    { ...advance, status: 3, status_cn: 'S' },
    '|1|定金|￥5|经手人:李娜|账单时间: D|备注: 暂无备注|添加时间: T|',
  ],
  [
    'prepay',
    { ...advance, status: 3, status_cn: 'S' },
    '|1|定金|￥5|经手人:李娜|账单时间: D|备注: 暂无备注|S|添加时间: T|',
  ],
  ['bad', { amount: '5', add_time: 'T', remark: '' }, '|1|坏账金额: 5|提交时间: T|备注: 暂无备注|'],
  [
    'sales',
    { ...sale, is_stock_out: 0 },
    '|1|王芳|出货金额 : 8|单号 : N|账单时间 : D|订单状态 :|S|待出库|添加时间: T|',
  ],
  [
    'sales',
    { ...sale, is_stock_out: 1, is_employee_add: 1 },
    '|1|员|王芳|出货金额 : 8|单号 : N|账单时间 : D|订单状态 :|S|添加时间: T|',
  ],
  ['inother', order, '|1|入库金额 : 7|单号 : N|账单时间 : D|单位: 晨光|备注: R|添加时间: T|'],
  ['outother', order, '|1|出库金额 : 7|单号 : N|账单时间 : D|单位:晨光|备注: R|添加时间: T|'],
  [
    'declare',
    { ...claim, audit_status: 0, audit_status_cn: 'A' },
    '|1|赵敏|￥9|提交时间: T|报销状态: S|备注: 暂无备注|',
    -1,
  ],
  [
    'declare',
    { ...claim, audit_status: 2, audit_status_cn: 'A' },
    '|1|赵敏|￥9|账单时间: D|报销状态: S|备注: 暂无备注|A|',
    2,
  ],
  [
    'commission',
    { employee_name: '赵敏', amount: '9', data_type_cn: 'K', date: 'D', remark: '' },
    '|1|赵敏|金额: 9|提成类别: K|日期: D|备注 :暂无备注|',
  ],
  [
    'wage',
    {
      employee_name: '赵敏',
      year_month: 'M',
      pay_status_cn: 'S',
      paid_amount: 1,
      amount_balance: 2,
      name: 'N',
      add_time: 'T',
    },
    '|1|员工 : 赵敏|年月 : M|状态 : S|已发金额 : 1|待发金额 : 2|工资表名称: N|添加时间: T|',
  ],
  [
    'jjwage',
    { ...work, product_name: 'P', piece_quantity: 3, remark: 'R' },
    '|1|员工 : 赵敏|产品名称 : P|计件日期 : D|计件数量 : 3|单价 : 2|金额 : 6|备注: R|',
  ],
  ['jswage', { ...work, work_hour: 3 }, '|1|员工 : 赵敏|计时日期 : D|计时时长 : 3|单价 : 2|金额 : 6|'],
])('%sItem shows %o', async (name, record, text, posSort) => {
  expect((await renderRow(name, record, posSort)).text).toBe(text)
})

test.each([
  ['income', { ...bill, money: '-0.5' }, 'red money'],
  ['income', { ...bill, status: 0, status_cn: 'S' }, 'state awaiting'],
  ['income', { ...bill, status: 3, status_cn: 'S' }, 'state approved'],
  ['pay', { ...debt, amount_balance: '-10' }, 'red money'],
  ['prereceivable', advance, 'red money'],
  ['prepay', { ...advance, amount: '0' }, 'red money'],
  ['prepay', { ...advance, status: 0, status_cn: 'S' }, 'state rejected'],
  ['prepay', { ...advance, status: 1, status_cn: 'S' }, 'state awaiting'],
  ['declare', { ...claim, audit_status: 3, audit_status_cn: 'S' }, 'state approved'],
])('%sItem %o has the class %s', async (name, record, className) => {
  expect((await renderRow(name, record)).html).toContain(className)
  expect((await renderRow(name, { ...bill, ...debt, amount: name === 'prepay' ? 1 : 0 })).html).not.toContain(
    className,
  )
})

test.each([
  ['income', { relation_type: 3 }, 'addBill', { bill_type: 0, declare_id: 5, relation_type: 2 }],
  ['income', { relation_type: 4 }, 'billDetail', { bill_type: 0, id: 5 }],
  ['spend', { relation_type: 4 }, 'addBill', { bill_type: 1, declare_id: 5, relation_type: 3 }],
  ['spend', { relation_type: 3 }, 'billDetail', { bill_type: 1, id: 5 }],
  ['receivable', {}, 'rapBillDetail', { id: 5, billType: 0 }],
  ['pay', {}, 'rapBillDetail', { id: 5, billType: 1 }],
  ['prereceivable', {}, 'advanceDetail', { prereceivableId: 5 }],
  ['prepay', {}, 'prepayDetail', { prepayableId: 5 }],
  ['bad', {}, 'badInfoDetail', { badId: 5 }],
  ['sales', {}, 'erpSalesOrderDetail', { id: 5, op_type: 1 }],
  ['inother', {}, 'erpOtherOrderDetail', { id: 5, op_type: 1 }],
  ['outother', {}, 'erpOtherOrderDetail', { id: 5, op_type: 2 }],
  ['declare', {}, 'declareDetail', { id: 5 }],
])('a tap on %sItem %o opens %s', async (name, record, page, query) => {
  const { html, tap } = await renderRow(name, { id: 5, ...record })
  expect(html).toContain('role="link"')
  tap!()
  expect(openPage.mock.calls).toEqual([[page, query]])
})

test("a tap on a wage row points to the desktop version, and commissions can't be tapped", async () => {
  for (const name of ['wage', 'jjwage', 'jswage']) (await renderRow(name, work)).tap!()
  expect(toast.mock.calls).toEqual(Array.from({ length: 3 }, () => ['请到PC版查看详情']))
  expect(openPage).not.toHaveBeenCalled()
  const commission = await renderRow('commission', work)
  expect(commission.tap).toBeUndefined()
  expect(commission.html).not.toMatch(/role=|tabindex/)
})
